// Finds the rules of a bag that an element may match, by the rarest name that their last compound asks for.
#pragma once

#include "dom/element.h"
#include "style/ancestor_names.h"
#include "style/style_rule.h"

namespace html {

class rule_index {
public:
    // Without names, every rule is a candidate for every element: tests and benchmarks compare the two.
    explicit rule_index(tool::slice<tool::handle<style_def>> rules, bool by_names = true);

    // Calls with the position of every rule that may match, in no order.
    template <class Callback>
    void for_each_candidate(const element& e, const ancestor_names& above, Callback&& found) const {
        auto offer = [&](const tool::array<int>* positions) {
            if (!positions) return;
            for (int position : *positions) {
                if (may_match(position, above)) found(position);
            }
        };
        offer(&unnamed_);
        offer_named(e, offer);
        // The names of a generated element are its owner's.
        if (const element* owner = e.pseudo_kind() ? e.layout_parent() : nullptr) offer_named(*owner, offer);
    }

private:
    // The names that ancestors must have; 0 ends them.
    struct needs {
        uint32_t names[4] = {};
    };

    template <class Offer>
    void offer_named(const element& e, Offer& offer) const {
        offer(by_name_.find(ancestor_names::hash_of_tag(e.tag)));
        if (e.attributes().is_empty()) return;
        const attribute_item* id = has_ids_ ? e.attributes().find(attr::id) : nullptr;
        if (id) offer(by_name_.find(ancestor_names::hash_of_id(id->value)));
        if (has_classes_) {
            for (tool::wchars name : e.attributes().classes()) offer(by_name_.find(ancestor_names::hash_of_class(name)));
        }
        for (const attribute_item& item : e.attributes().items()) offer(by_name_.find(hash_of_attribute(item.id)));
    }
    static uint32_t hash_of_attribute(int id) { return tool::hash_uint32(uint32_t(id)) * 5; }
    bool may_match(int position, const ancestor_names& above) const {
        for (uint32_t name : needs_[position].names) {
            if (!name) return true;
            if (!above.may_have(name)) return false;
        }
        return true;
    }

    bool has_ids_ = false, has_classes_ = false;  // the built-in sheet has neither, and is asked for every element
    tool::dictionary<uint32_t, tool::array<int>> by_name_;
    tool::array<int> unnamed_;
    tool::array<needs> needs_;
};

}  // namespace html

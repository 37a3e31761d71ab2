// Finds the rules of a bag that an element may match, by the rarest name that their last compound asks for.
#pragma once

#include "dom/made_elements.h"
#include "style/ancestor_names.h"
#include "style/content_questions.h"
#include "style/style_rule.h"

namespace html {

class rule_index {
public:
    // Without names, every rule is a candidate for every element: tests and benchmarks compare the two.
    explicit rule_index(bool by_names = true) : by_names_(by_names) {}
    void add(tool::slice<tool::handle<style_def>>);  // which the caller keeps alive
    void remove(tool::slice<tool::handle<style_def>>);
    // The name that the element right before must have, as in "legend + *"; 0 when there is none.
    static uint32_t neighbour_of(const style_def&);
    // A name that whoever matches the last compound must have; 0 when there is none.
    static uint32_t name_of(const style_def&);

    // Calls with every rule that may match, in no order, and with some twice. The scope is the root of its rules.
    template <class Callback>
    void for_each_candidate(const element& e, const element* scope, Callback&& found) const {
        const ancestor_names above = ancestor_names::above(e);
        const element* const before = has_neighbours_ ? e.prev_element() : nullptr;
        const ancestor_names names_before = before ? ancestor_names::of_alone(*before) : ancestor_names();
        auto has_neighbour = [&](uint32_t name) {
            return names_before.may_have(name) &&
                   ancestor_names::is_named(*before, [name](uint32_t own) { return own == name; });
        };
        auto offer = [&](const tool::array<entry>* entries) {
            if (!entries) return;
            for (const entry& one : *entries) {
                if (one.neighbour && !e.pseudo_kind() && !has_neighbour(one.neighbour)) continue;
                if (one.may_match(above)) found(*one.rule);
            }
        };
        offer(&unnamed_);
        offer_named(e, offer);
        // The names of a generated element are its owner's.
        const element* const owner = maker_of(e);
        const element& named = owner ? *owner : e;
        if (owner) offer_named(named, offer);
        if (scope ? &named == scope : named.is_document()) offer(&of_roots_);
        const element* const parent = has_parents_ ? named.parent_in_view() : nullptr;
        if (parent)
            ancestor_names::is_named(*parent, [&](uint32_t name) { return offer(by_parent_.find(name)), false; });
        if (!content_.is_empty()) content_.for_each_answer(e, [&](uint32_t key) { offer(by_content_.find(key)); });
    }

private:
    struct entry {
        const style_def* rule;
        uint32_t needs[4] = {};  // the names that ancestors must have; 0 ends them
        uint32_t neighbour = 0;  // … and the element right before
        bool may_match(const ancestor_names& above) const {
            return std::all_of(std::begin(needs), std::end(needs), [&](uint32_t n) { return !n || above.may_have(n); });
        }
    };

    template <class Offer>
    void offer_named(const element& e, Offer& offer) const {
        offer(by_name_.find(ancestor_names::hash_of_tag(e.tag)));
        if (e.attributes().is_empty()) return;
        const attribute_item* id = has_ids_ ? e.attributes().find(attr::id) : nullptr;
        if (id) offer(by_name_.find(ancestor_names::hash_of_id(id->value)));
        if (has_classes_) {
            for (tool::wchars name : e.attributes().classes())
                offer(by_name_.find(ancestor_names::hash_of_class(name)));
        }
        for (const attribute_item& item : e.attributes().items()) offer(by_name_.find(hash_of_attribute(item.id)));
    }
    static uint32_t hash_of_attribute(int id) { return tool::hash_uint32(uint32_t(id)) * 5; }

    bool has_ids_ = false, has_classes_ = false;  // the built-in sheet has neither, and is asked for every element
    bool has_neighbours_ = false, has_parents_ = false;
    const bool by_names_;
    tool::dictionary<uint32_t, tool::array<entry>> by_name_;
    tool::dictionary<uint32_t, tool::array<entry>> by_parent_;  // the others, as ".row > *"
    content_questions content_;
    tool::dictionary<uint32_t, tool::array<entry>> by_content_;  // … and as "p:has(.note)"
    tool::array<entry> unnamed_, of_roots_;
    tool::dictionary<uint32_t, int> uses_;
};

}  // namespace html

// Whose styles a change to the page can touch: the selectors of its sheets tell. Whatever changes reports here.
#pragma once

#include "dom/document.h"
#include "style/style_rule.h"

#include <bitset>
#include <climits>

namespace html {

class restyle_scope final : public tool::resource {
public:
    struct nothing {};
    using name_set = tool::dictionary<uint32_t, nothing>;  // a sheet may name thousands below one class

    void add_rules(tool::slice<tool::handle<style_def>>);
    // Whether the styles of two elements may differ because their attributes do. Where they can't, the hashes are
    // equal.
    bool can_tell_apart(const attribute_bag&, const attribute_bag&) const;
    uint32_t hash_of(const attribute_bag&) const;
    // Whether a rule begins with such an element and a "+".
    bool may_style_next(const element&) const;

    // Each drops the styles that the change can touch, and asks the view to resolve them again.
    static void attribute_changed(view&, element&, int id, tool::wchars before, tool::wchars now);
    static void states_changed(view&, element&, uint64_t changed);
    static void content_changed(view&, element&);                  // which children it has, or their text
    static void places_changed(view&, element& parent, int from);  // of its children
    // Who stands right behind whom: of the next child that has a style, or of all from there on.
    static void neighbours_changed(view&, element& parent, int from, bool of_all);
    static void rules_changed(view&, document&, tool::slice<tool::handle<style_def>> came_or_went);

private:
    // What styles may depend on, of an attribute; of "class", the words that selectors know.
    enum class relevance { none, presence, words, value };
    relevance relevance_of(const attribute_item&) const;

    static constexpr int all_siblings = INT_MAX;
    // What a selector that has the name somewhere can match, seen from the element with the name.
    struct reach {
        bool self = false, descendants = false;
        int siblings = 0;  // how many of those behind it
        bool below_siblings = false;
        bool above = false;     // ":has()": who stands above the element, and what is below those
        bool anything = false;  // below or beside the element: the selector names nobody
        name_set names;         // otherwise, one of these
        void merge(const reach&);
        void add_name_of(const style_def& subject);
    };
    static tool::handle<const restyle_scope> of(document&);  // held: the sheets may change meanwhile
    void add_attribute(int id, bool reads_value, const reach&);
    void add_tests(const style_def& compound, const reach&, const style_def& rule);
    void add_attributes_read_by(const tool::value&, reach readers);
    reach of_states(uint64_t) const;
    static void drop(view&, element&, const reach&);
    static bool drop_in(view&, element&, const reach&, bool also_below);
    static bool drop_below(view&, element&, const reach&);
    void inherited_changed(view&, element&, int attribute) const;

    tool::dictionary<uint32_t, reach> by_name_;  // ids and classes
    tool::dictionary<int, reach> by_attribute_;
    // Of the built-in attributes: those that somebody asks for, and those of which more than the presence counts.
    std::bitset<attr::built_in_count> tested_attributes_, read_attributes_;
    tool::dictionary<int, reach> by_state_;  // by the number of the bit
    reach by_content_, by_place_, by_language_, by_theme_;
    name_set neighbours_;
};

}  // namespace html

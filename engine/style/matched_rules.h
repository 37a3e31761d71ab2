// The declarations that apply to one element, weakest first.
#pragma once

#include "foundation/array.h"
#include "style/computed_style.h"

namespace html {

class style_set_holder;

// Made for one resolution, whose caller keeps the holders alive: rules live in their bags.
class matched_rules {
public:
    matched_rules();
    ~matched_rules();
    matched_rules(const matched_rules&) = delete;

    struct item {
        const style_prop_bag* holder = nullptr;
        int parts = merge_parts::all;
        bool important_only = false;
        int layer = 0;  // of a rule, where those without one have the highest number; 0 for all else
        friend bool operator==(const item&, const item&) = default;
    };

    // What comes down from the parent by itself.
    void add_inherited(const style& parent);
    void add_rule(const style_prop_bag&, bool important_only = false, int layer = 0);
    void add_marked(const style_prop_bag&);
    void merge(const matched_rules&);

    // The normal declarations, then the important ones.
    void apply_to(element_context&, style&) const;
    // They come before all declarations, which may name them. `own` are those that a script has given the element.
    void apply_variables_to(element_context&, style&, const named_value_list* own) const;
    // What marks change; answers whether anything did.
    bool apply_marked(element_context&, style&, mark_set) const;

    tool::slice<item> items() const { return items_; }
    bool has_marked() const { return !marked_.is_empty(); }

    tool::string style_set, style_set_base;
    int content_isolate = -1;  // −1 where nobody declared it
    int appearance = 0;
    bool resets_appearance = false;
    // The generated elements that rules ask for. The lower bits are others when those for marked text are.
    unsigned pseudo_elements = 0;

private:
    void take_settings(const style_prop_bag&);
    template <class Function>
    void each_important(Function) const;

    tool::array<item> items_, marked_;
    int important_count_ = 0;
};

// The sets that "styleset" attributes give to the element and its ancestors, the outermost first.
int collect_enclosing_set_rules(document&, element&, style_set_holder*, matched_rules&);

}  // namespace html

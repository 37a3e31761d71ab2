// Cascades that have been resolved before: elements with the same parent style and the same lists get the same style.
#pragma once

#include "foundation/dictionary.h"
#include "style/declared_properties.h"
#include "style/matched_rules.h"

namespace html {

class element;
class view;

class cascade_cache {
public:
    struct resolved {
        tool::handle<const style> result;
        bool took_box;  // properties from the parent's
    };
    // Null when the cascade is a new one. Lengths were resolved for a view as it was; a changed one empties the cache.
    const resolved* find(view&, int tag, const matched_rules&);
    // To be called after a find that failed, for the same cascade.
    void add(int tag, const matched_rules&, resolved);
    void clear();
    // One object for equal lists, so that the styles of the cells of a table are found again.
    tool::handle<const style_prop_list> intern(const style_prop_list&);

    // Whether equal lists mean equal styles: variables come down with the parent's, but behaviors may have others.
    static bool is_shareable(const element&, const matched_rules&);
    // The behaviors of an element may answer for variables that styles use, unless they want to hear nothing of styles.
    static bool may_change_styles(const element&);

private:
    struct entry {
        int tag;
        unsigned pseudo_elements;
        tool::array<matched_rules::item> items;
        tool::array<tool::handle<const style_prop_bag>> owners;  // so that no list is freed and its address used again
        resolved found;
    };
    struct circumstances {
        size_v root_font_size;
        gool::size viewport, resolution;
        friend bool operator==(const circumstances&, const circumstances&) = default;
    };
    static uint32_t hash(int tag, const matched_rules&);

    tool::array<entry> entries_;
    tool::hash_index index_, list_index_;
    tool::array<tool::handle<const style_prop_list>> lists_;
    circumstances made_for_;
};

}  // namespace html

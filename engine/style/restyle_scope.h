// Whose style a changed class, attribute or state can change: the selectors of the document tell.
#pragma once

#include "dom/document.h"
#include "style/style_rule.h"

#include <climits>

namespace html {

class restyle_scope {
public:
    struct nothing {};
    using name_set = tool::dictionary<uint32_t, nothing>;  // a sheet may name thousands below one class

    void add_rules(tool::slice<tool::handle<style_def>>);

    // Drops the styles that the change can touch, and asks the view to resolve them again.
    static void attribute_changed(view&, element&, int id, tool::wchars before, tool::wchars now);
    static void states_changed(view&, element&, uint64_t changed);

private:
    static constexpr int all_siblings = INT_MAX;
    // What a selector that has the name somewhere can match, seen from the element with the name.
    struct reach {
        bool self = false, descendants = false;
        int siblings = 0;                   // how many of those behind it
        bool below_siblings = false;
        bool anything = false;              // below or beside the element: the selector names nobody
        name_set names;                     // otherwise, one of these
        void merge(const reach&);
    };
    static const restyle_scope& of(document&);
    void add_attributes_read_by(const tool::value&, reach readers);
    static void drop(view&, element&, const reach&);

    tool::dictionary<uint32_t, reach> by_name_;      // ids and classes
    tool::dictionary<int, reach> by_attribute_;
    tool::dictionary<int, reach> by_state_;          // by the number of the bit
};

}  // namespace html

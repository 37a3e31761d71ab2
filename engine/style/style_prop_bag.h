// What computed styles, declared lists and style rules have in common: they write properties into a style.
#pragma once

#include "foundation/byte_set.h"
#include "foundation/value.h"

namespace html {

class element_context;
class style;

using mark_set = tool::byte_set8;

// Which parts of a computed style are merged.
struct merge_parts {
    enum : int {
        text = 1,
        paragraph = 2,
        box = 4,
        box_without_background = 8,
        transitions = 0x20,
        transform = 0x40,
        all = 127
    };
};

class style_prop_bag : public tool::resource_x<style_prop_bag> {
public:
    // Writes the normal declarations, or only the important ones.
    virtual void apply(element_context&, style&, int parts, bool important) const = 0;
    virtual void apply_variables(element_context&, style&, bool important) const = 0;
    // For rules that select marks: only when all of the rule's marks are in the set.
    virtual void apply_if_marked(element_context&, style&, int /*parts*/, mark_set) const {}

    // Each leaves its target as it is when nothing is declared.
    virtual void get_style_set(tool::string&) const {}
    virtual void get_style_set_base(tool::string&) const {}
    virtual void get_content_isolate(int&) const {}
    virtual void get_appearance(int&) const {}
    virtual bool has_important() const { return false; }
    // What the same values may mean something else by to another element: the behaviors of those above may answer for
    // variables, and a text that people edit has pictures of its own.
    enum : int8_t { to_variables = 1, to_element = 2, to_pictures = 4 };
    virtual int references() const { return 0; }

    // For scripts.
    virtual tool::value definition() const = 0;
};

}  // namespace html

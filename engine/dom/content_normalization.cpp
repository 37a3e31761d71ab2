// Editors want blocks to hold either blocks or lines of text, not both.
#include "dom/element.h"

namespace html {

namespace {

bool stands_in_line(const node& n) {
    const element* e = const_cast<node&>(n).as_element();
    return !e || tag::get_kind(e->tag) == tag::kind::inline_ || tag::get_kind(e->tag) == tag::kind::inline_block;
}

}  // namespace

bool element::normalize_content() {
    if (tag::get_content_model(tag) != tag::content_model::blocks || !has_children()) return false;
    if (child_count() == 1) {
        element* only = first_element();
        return only && only->normalize_content();
    }
    bool any = false;
    for (int i = 0; i < child_count(); ++i) {
        int end = i;
        bool is_space = true;
        for (; end < child_count() && stands_in_line(*children()[end]); ++end)
            is_space = is_space && children()[end]->is_space();
        if (end == i) {
            any |= children()[i]->as_element()->normalize_content();
        } else if (is_space) {
            i = end - 1;
        } else {
            tool::handle<element> line = create_synthetic(tag::text);
            line->insert_children_at(0, children().sub(i, end - i));
            insert_child(i, line);
            any = true;
        }
    }
    if (any) drop_layout();
    return any;
}

}  // namespace html

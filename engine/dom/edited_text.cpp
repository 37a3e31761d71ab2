#include "dom/edited_text.h"

#include "dom/document.h"
#include "dom/element_walker.h"
#include "dom/fragment.h"
#include "dom/page_changes.h"

namespace html {

// What rules have made for an element stands with it.
static const element* element_around(const element& e) { return e.is_made_for_layout() ? e.owner() : e.parent(); }

bool is_edited_markup(const element& e) {
    for (const element* above = element_around(e); above && !above->is_document(); above = element_around(*above)) {
        if (is_editor(*above)) return true;
    }
    return false;
}

bool is_in_editor(const element& e) {
    const document* page = e.get_document();
    return is_edited_markup(e) || (page && is_edited_page(*page));
}

element* find_editor_between(const element& asking, const element& e) {
    if (&e == &asking) return nullptr;
    for (element* above = e.parent(); above && above != &asking; above = above->parent()) {
        if (is_editor(*above)) return is_in_template(e) ? nullptr : above;
    }
    return nullptr;
}

element* seen_from(const element& asking, element* named) {
    const document* page = named ? named->get_document() : nullptr;
    while (page && page != asking.get_document()) {
        element* frame = frame_of(*page);
        if (!page->parent() && frame && frame->get_document()) named = frame;
        page = frame ? frame->get_document() : nullptr;
    }
    element* editor = named ? find_editor_between(asking, *named) : nullptr;
    return editor ? editor : named;
}

void fill_empty_paragraphs(element& top) {
    auto fill = [](element& e) {
        const tag::kind kind = tag::get_kind(e.tag);
        // Others write a blank line so.
        const element* only = e.child_count() == 1 ? e.children()[0]->as_element() : nullptr;
        if (kind == tag::kind::block && only && only->tag == tag::br) e.clear(e.view());
        const bool holds_text = kind == tag::kind::block || kind == tag::kind::table_cell;
        if (!e.has_children() && holds_text && tag::get_content(e.tag) == tag::content::normal)
            e.append_child(new text);
    };
    element_walker walk(top);
    while (element* e = walk.next()) fill(*e);
    if (!top.parent()) fill(top);  // nobody has put it anywhere yet
}

}  // namespace html

// Searches end at the frames of strangers; tests look into them.
#pragma once

#include "dom/element.h"
#include "dom/selector_match.h"

namespace tests {

// "#frame p" finds the paragraph in that frame, and "p" one in any, unless the page has one itself.
inline html::element* find_in_frames(const html::element& top, tool::wchars selectors) {
    if (html::element* found = top.select_first(selectors)) return found;
    const int space = selectors.index_of(u' ');
    const tool::wchars frame = space > 0 ? selectors.sub_range(0, space) : tool::wchars();
    const tool::array<tool::handle<html::element>> frames = top.select_all(u"iframe, frame");
    for (const bool is_named : {true, false}) {
        for (const tool::handle<html::element>& e : frames) {
            const html::element* page = e->first_element();
            if (!page || !page->is_document()) continue;
            if (is_named && (frame.is_empty() || !html::matches_selectors(*e, frame))) continue;
            const tool::wchars wanted = is_named ? selectors.skip(size_t(space + 1)) : selectors;
            if (html::element* found = find_in_frames(*page, wanted)) return found;
        }
    }
    return nullptr;
}

}  // namespace tests

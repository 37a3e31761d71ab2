// Pages of others have views of their own; tests look into their frames.
#pragma once

#include "dom/document.h"
#include "dom/selector_match.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace tests {

// "#frame p" finds the paragraph in that frame, and "p" one in any, unless the page has one itself.
inline html::element* find_in_frames(const html::element& top, tool::wchars selectors) {
    if (html::element* found = top.select_first(selectors)) return found;
    const int space = selectors.index_of(u' ');
    const tool::wchars frame = space > 0 ? selectors.sub_range(0, space) : tool::wchars();
    const tool::array<tool::handle<html::element>> frames = top.select_all(u"iframe, frame");
    for (const bool is_named : {true, false}) {
        for (const tool::handle<html::element>& e : frames) {
            const html::document* page = html::page_in(*e);
            if (!page) continue;
            if (is_named && (frame.is_empty() || !html::matches_selectors(*e, frame))) continue;
            const tool::wchars wanted = is_named ? selectors.skip(size_t(space + 1)) : selectors;
            if (html::element* found = find_in_frames(*page, wanted)) return found;
        }
    }
    return nullptr;
}

// Where the keys go.
inline html::element* find_focus(const html::view& v) {
    html::element* focus = v.focus_element();
    const html::view* inner = focus ? html::view_in(*focus) : nullptr;
    html::element* within = inner ? find_focus(*inner) : nullptr;
    return within ? within : focus;
}

// Also those of the pages in its frames.
inline tool::array<tool::handle<html::popup>> shown_popups(const html::view& v) {
    tool::array<tool::handle<html::popup>> all(v.popups().shown());
    for (const tool::handle<html::view>& inner : v.framed_views()) {
        for (const tool::handle<html::popup>& p : shown_popups(*inner)) all.push(p);
    }
    return all;
}

}  // namespace tests

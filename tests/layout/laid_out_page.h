// A page in a view, for tests that ask where its boxes stand.
#pragma once

#include "dom/element_walker.h"
#include "dom/selector_match.h"
#include "foundation/text_format.h"
#include "layout/layout_record.h"
#include "view/view.h"

#include <string>

namespace tests {

class laid_out_page {
public:
    // A body without margins around the markup.
    explicit laid_out_page(std::string_view markup, gool::size size = {400, 300},
                           tool::handle<html::view> shown_in = new html::view)
        : view(shown_in) {
        view->on_size(size);
        std::string page = "<html><body style='margin:0'>" + std::string(markup);
        view->load_markup({reinterpret_cast<const tool::byte*>(page.data()), page.size()}, "");
        view->update();
    }
    ~laid_out_page() { view->close(); }

    // Also in the text of an editor.
    html::element* find(tool::wchars selector) {
        return html::find_below(*view->root(), [&](auto& e) { return html::matches_selectors(e, selector); });
    }

    // Border boxes in the view's coordinates: "0,0 10x20 / 10,0 …".
    std::string boxes(tool::wchars selector, bool only_shown = false) {
        view->update();
        std::string all;
        for (const tool::handle<html::element>& e : view->root()->select_all(selector)) {
            const bool has_own = e->has_box() && (e->has_layout() || !e->is_inline(*view));
            if (only_shown && !(has_own && e->is_visible_up_to(*view))) continue;
            const gool::insets outer = e->layout().outer_insets();
            const gool::point at = e->position_in_view(*view);
            const gool::size size = e->layout().border_box().size();
            if (!all.empty()) all += " / ";
            all += tool::format("%d,%d %dx%d", at.x - outer.left, at.y - outer.top, size.width, size.height).c_str();
        }
        return all;
    }

    const tool::handle<html::view> view;
};

}  // namespace tests

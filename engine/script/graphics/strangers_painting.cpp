/*
 * Remembers what scripts painted for each layer of an element, so that an unchanged element
 * needn't run them again. The store hangs on the document and is made by around on first use. A
 * painter asks find first; when that returns null, it paints and hands the result to keep.
 */
#include "script/graphics/strangers_painting.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "layout/layout_record.h"
#include "view/view.h"

namespace qjs {

tool::handle<strangers_painting> strangers_painting::around(html::element& e) {
    if (!e.view() || !e.view()->view_around()) return nullptr;
    html::element_extras& page = e.get_document()->extras();
    // The flag is set by the first call for a document, so the refresh is posted once. It holds
    // the element weakly, as that may be gone when the task runs.
    if (!std::exchange(page.keeps_painting, true)) {
        // Until now, changes have gone unnoticed.
        e.view()->post([e = tool::weak_handle<html::element>(&e)] {
            const tool::handle<html::element> painted = e.lock();
            if (painted && painted->view()) painted->view()->refresh_element(*painted);
        });
    }
    if (!page.painting) page.painting = new strangers_painting;
    return tool::as<strangers_painting>(page.painting.get());
}

const strangers_painting::layer* strangers_painting::find(const html::element& e, html::painted_layer which) {
    const gool::size size = e.layout().border_box().size();
    const auto [place, is_new] = layers_.try_emplace({e.uid(), which});
    layer& known = place->second;
    // A known layer counts only at the same border box size: recorded at 100 by 50, it is dropped
    // at 100 by 60.
    if (!is_new && known.size == size) return &known;
    known = {nullptr, false, size};
    return nullptr;
}

void strangers_painting::keep(const html::element& e, html::painted_layer which,
                              tool::handle<xskia::measured_drawing> drawing, bool is_all) {
    // The size stays as find stored it, so find has to come before keep.
    layer& known = layers_[{e.uid(), which}];
    known.drawing = std::move(drawing), known.is_all = is_all;
}

}  // namespace qjs

// States, boxes and sizes of an element.
#include "dom/element_state.h"
#include "api/elements/node_call.h"
#include "layout/layout_record.h"
#include "layout/used_sizes.h"

using namespace api;
using html::element;
using html::view;

// Reads and changes an element's states, and tells where its boxes lie. Reading states goes
// straight to the element and must happen on its own thread; changing them goes through call_node,
// which needs no view. Boxes and visibility depend on layout, so they go through call_element and
// flush the view's updates before looking.
fenlow_result FenlowGetElementStateImp(fenlow_element* e, uint32_t* state) {
    if (!state) return FENLOW_BAD_PARAMETER;
    if (!e) return FENLOW_NULL_HANDLE;
    assert(is_here(own(e)));
    *state = uint32_t(own(e).effective_state().word(0));
    return FENLOW_OK;
}

fenlow_result FenlowSetElementStateImp(fenlow_element* e, uint32_t set, uint32_t clear, fenlow_bool) {
    if (!e) return FENLOW_NULL_HANDLE;
    auto change = [](element* e, uint32_t set, uint32_t clear) -> fenlow_result {
        // May be null: then the bits are only stored in the element, with no view involved.
        view* v = e->view();
        // One by one: a state that is there already leaves the others alone.
        for (uint32_t bit = 1; bit; bit <<= 1) {
            if (set & bit) v ? void(e->set_state(v, bit)) : e->set_stored_state(bit, true);
        }
        // Clearing runs after setting, so a bit given in both masks ends up cleared: set 0x3 with
        // clear 0x1 leaves 0x2 on. Each loop ends when the shift pushes the last bit out and
        // leaves zero.
        for (uint32_t bit = 1; bit; bit <<= 1) {
            if (clear & bit) v ? void(e->clear_state(v, bit)) : e->set_stored_state(bit, false);
        }
        return FENLOW_OK;
    };
    return call_node(lateness::allowed, change, &own(e), set, clear);
}

namespace {

gool::rect read_box(view& v, element& e, uint32_t which, html::origin from) {
    const gool::rect content = e.get_content_box(v, from);
    // The last two special boxes are measured from the content corner and have to be moved there.
    // With content at (10, 20), a box {0, 0, 50, 30} becomes {10, 20, 60, 50}.
    const gool::point corner{content.left, content.top};
    switch (which) {
        case FENLOW_PADDING_BOX: return e.get_padding_box(v, from);
        case FENLOW_BORDER_BOX: return e.get_border_box(v, from);
        case FENLOW_MARGIN_BOX: return e.get_margin_box(v, from);
        case FENLOW_FOREGROUND_IMAGE_BOX: return e.layout().foreground_image_box.translated(corner);
        case FENLOW_SCROLLABLE_BOX: return html::layout::get_client_box(v, e).translated(corner);
        // Unknown box numbers get the content box too.
        default: return content;
    }
}

}  // namespace

fenlow_result FenlowGetElementLocationImp(fenlow_element* e, fenlow_rect* out, uint32_t box_and_origin) {
    if (!out) return FENLOW_BAD_PARAMETER;
    auto locate = [](view& v, element& e, uint32_t wanted, fenlow_rect* out) -> fenlow_result {
        // The order is part of the interface: the host's low four bits index this table.
        constexpr html::origin origins[] = {html::origin::root, html::origin::document, html::origin::self,
                                            html::origin::container, html::origin::view};
        v.flush_updates();
        // The low four bits choose the origin and the next four the box. 0x12 asks for box 0x10
        // from origins[2], which is self; an index of 5 or more falls back to self as well.
        const uint32_t from = wanted & 0xF;
        const gool::rect box =
            read_box(v, e, wanted & 0xF0, from < std::size(origins) ? origins[from] : html::origin::self);
        *out = {box.left, box.top, box.right, box.bottom};
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, locate, e, box_and_origin, out);
}

fenlow_result FenlowIsElementVisibleImp(fenlow_element* e, fenlow_bool* out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    auto test = [](view& v, element& e) -> fenlow_result {
        v.flush_updates();
        // The answer travels as a result code, so `out` isn't touched inside the call and a late
        // end does no harm.
        return e.is_visible_up_to(v) ? FENLOW_OK : FENLOW_NOT_FOUND;
    };
    const fenlow_result result = call_element(test, e);
    // Real errors leave `out` as it was.
    if (result != FENLOW_OK && result != FENLOW_NOT_FOUND) return result;
    *out = result == FENLOW_OK;
    return FENLOW_OK;
}

fenlow_result FenlowIsElementEnabledImp(fenlow_element* e, fenlow_bool* out) {
    if (!out) return FENLOW_BAD_PARAMETER;
    // Needs no flush, as it reads a state and not layout. It writes `out` directly, which is why
    // lateness is forbidden here and not in FenlowIsElementVisibleImp.
    auto test = [](view&, element& e, fenlow_bool* out) -> fenlow_result {
        *out = !e.has_state(html::element_state::disabled);
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, test, e, out);
}

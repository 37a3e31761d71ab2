/*
 * Lets a host drive a view that has no window by passing records. dispatch_proc_x() reads the code
 * at the start of a record, which tells the record's type, finds the view by the host's handle and
 * calls it. A create record has to come first, as the other codes answer 0 until a view is
 * registered under the handle.
 */
#include "platform/windowless/records.h"

#include "foundation/thread_stack.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/windowless/windowless_view.h"
#include "script/script_view.h"
#include "view/window_params.h"
#include "view/window_registry.h"

#include <new>

namespace api {

namespace {

using windowless_view = lite::view<qjs::xview>;

int32_t create(void* handle, const fenlow_view_create& r) try {
    // A handle that already has a view isn't given a second one, and a thread whose stack is too
    // small for pages gets none.
    if (html::window_registry::find_window(handle) || !tool::has_stack_for_pages()) return 0;
    tool::handle<windowless_view> v = new windowless_view(lite::surface_kind(r.surface_kind), r.host_device);
    v->set_native_handle(handle);
    v->setup({});
    return 1;
} catch (const std::bad_alloc&) {
    // Frees the handle, or a later attempt to create would be refused by the check above.
    html::window_registry::unregister_window(handle);
    return 0;
}

// The view outlives these steps even when it leaves the registry, as dispatch_proc_x() holds a
// handle to it.
int32_t destroy(windowless_view& v) {
    v.close();
    v.release_device();
    v.set_native_handle(nullptr);
    return 1;
}

int32_t render(windowless_view& v, const fenlow_view_render& r) {
    // A host's framebuffer keeps nothing from frame to frame.
    const gool::rect area = v.surface() == lite::surface_kind::pixels
                                ? gool::rect{r.area.left, r.area.top, r.area.right, r.area.bottom}
                                : gool::rect::at({}, v.client_size());
    if (area.is_empty()) return 0;
    if (!r.element) return v.paint_rect(area);
    // Must point to a living element, since it is asked for its view at once. One of another view
    // answers 0.
    auto& e = *reinterpret_cast<html::element*>(r.element);
    return e.view() == &v && v.render_element(e, r.include_popups);
}

// Only a platform has popups with windows of their own: here, the focus has gone for good.
int32_t focus(windowless_view& v, bool has_focus) {
    const bool is_done = v.on_activate(has_focus);
    if (!has_focus) v.update();
    return is_done;
}

}  // namespace

int32_t dispatch_proc_x(void* handle, const void* record) {
    if (!handle || !record) return 0;
    const uint32_t code = *static_cast<const uint32_t*>(record);
    // Handled before the lookup, because there is no view to find yet.
    if (code == FENLOW_VIEW_CREATE) return create(handle, *static_cast<const fenlow_view_create*>(record));

    tool::handle<html::view> found = html::window_registry::find_window(handle);
    // A view of another kind under this handle is treated like none.
    auto* v = tool::as<windowless_view>(found.get());
    if (!v) return 0;
    html::current_view_scope scope(*v);
    switch (code) {
        case FENLOW_VIEW_DESTROY: return destroy(*v);
        case FENLOW_VIEW_SIZE: {
            const auto& r = *static_cast<const fenlow_view_size*>(record);
            v->set_host_pixels({r.pixels, {r.width, r.height}, r.stride});
            return 1;
        }
        case FENLOW_VIEW_RENDER: return render(*v, *static_cast<const fenlow_view_render*>(record));
        case FENLOW_VIEW_RESOLUTION: {
            const int ppi = static_cast<const fenlow_view_resolution*>(record)->pixels_per_inch;
            v->on_resolution_changed({ppi, ppi});
            return 1;
        }
        case FENLOW_VIEW_HEARTBEAT:
            v->update();
            // The host's heartbeat is also the moment at which other programs get their answers
            // from the clipboard.
            html::clipboard::answer_other_programs();
            return 1;
        case FENLOW_VIEW_MOUSE: {
            const auto& r = *static_cast<const fenlow_view_mouse*>(record);
            return v->on_mouse(int(r.event), r.buttons, r.modifiers, {r.x, r.y});
        }
        case FENLOW_VIEW_KEY: {
            const auto& r = *static_cast<const fenlow_view_key*>(record);
            return v->on_key(int(r.event), int(r.key), r.modifiers);
        }
        case FENLOW_VIEW_FOCUS: return focus(*v, static_cast<const fenlow_view_focus*>(record)->has_focus);
        default: return 0;
    }
}

}  // namespace api

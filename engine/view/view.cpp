#include "view/view.h"

#include "dom/element_walker.h"
#include "foundation/thread_calls.h"
#include "layout/paint/whole_areas.h"
#include "net/request.h"
#include "platform/application.h"
#include "platform/engine_options.h"
#include "platform/system_services.h"
#include "style/computed_style.h"
#include "view/host_callback.h"
#include "view/page_rights.h"
#include "view/scrolling/scroll_context.h"
#include "view/view_parts.h"
#include "view/window_params.h"
#include "view/window_registry.h"

namespace html {

namespace {

thread_local view* current_view;

}  // namespace

view::view(html::application* application) : parts_(std::make_unique<parts>(*this, application)) {
    tool::async::thread_calls::current().join();
    init_media_vars();
}
view::~view() = default;

void view::finalize() { close(); }

html::application& view::application() const { return *parts_->application; }

document* view::root() const { return parts_->root.get(); }
tool::async::dispatch& view::dispatch() const { return *parts_->dispatch; }
gool::size view::client_size() const { return parts_->client_size; }

void view::on_size(gool::size size) {
    if (size == parts_->client_size) return;
    parts_->client_size = size;
    parts_->animations.is_view_resized = true;
    gool::pointf dips = pixels_to_dips(float(size.width), float(size.height));
    parts_->media_vars.set(u"width", tool::value::make_length(int(length_unit::px), dips.x));
    parts_->media_vars.set(u"height", tool::value::make_length(int(length_unit::px), dips.y));
    invalidate();
    document* page = root();
    if (!page) return;
    reevaluate_media();
    request_relayout(*page);
    for (tool::handle<ctl> c = parts_->behaviors; c; c = tool::handle<ctl>(c->next)) {
        if (c->subscription & ctl::size) c->on_size(*this, *page);
    }
}

// What is scrolled goes on showing the same part of its content.
static void scale_scrolling(view& v, element& page, gool::size from, gool::size to) {
    element_walker walk(page);
    for (element* e = &page; e; e = walk.next()) {
        const gool::point at = get_scroll_position(*e);
        show_scroll_position(v, *e, {at.x * to.width / from.width, at.y * to.height / from.height});
    }
}

void view::on_resolution_changed(gool::size ppi) {
    const gool::size before = pixels_per_inch();
    set_pixels_per_inch(ppi);
    if (root() && before.width && before.height) scale_scrolling(*this, *root(), before, pixels_per_inch());
    const gool::size size = std::exchange(parts_->client_size, {});
    fonts_changed();
    on_size(size);
    announce(u"resolutionchange");
}

bool view::setup(const window_params& params) {
    set_kind(params.kind);
    set_parent_view(params.parent.get());
    is_main_window = params.is_main;
    outlives_parent = params.outlives_parent;
    set_debug(params.parent ? params.parent->is_debug() : params.debug.value_or(is_debug()));
    return load_initial_content(params);
}

bool view::load_initial_content(const window_params& params) {
    if (params.page) return load_document(*params.page);
    if (params.markup.is_empty()) return !params.url.is_empty() && load_url(params.url, params.asked_by.get());
    const tool::handle<request> given = new request(params.url, request::data_type::html);
    given->data = tool::array<tool::byte>(params.markup);
    given->is_markup_given = true;
    if (params.asked_by) given->asked_by = origin_of(*params.asked_by);
    return load_document(*given);
}

// ---- As a window

void view::register_window(void* handle) { window_registry::register_window(*this, handle); }
void view::unregister_window(void* handle) { window_registry::unregister_window(handle); }
void view::schedule_attributes() { post_function(tool::delegate(this, &view::apply_attributes), true); }

bool view::has_opaque_background() const {
    constexpr int opaque = 255;
    const document* page = root();
    if (!page || !page->has_style()) return true;
    const int alpha = page->used_style().background_color.to_color().alpha();
    // Many style sheets take all backgrounds away. Who wants to see the desktop there asks for another frame.
    return alpha == opaque || (!alpha && get_frame_type() == standard);
}

void view::show_window_state() {
    constexpr const char16_t* words[] = {nullptr, u"hidden", u"shown", u"minimized", u"maximized", u"full-screen"};
    const char16_t* word = words[int(get_window_state())];
    if (root() && word) root()->set_attribute(attr::window_state, word, this);
    is_out_of_sight() ? cancel_cancellable_animations() : wake();
}

bool view::is_closing() const { return parts_->closing; }

void view::close() {
    if (!std::exchange(parts_->closing, true) && !is_page_in_use()) tear_down();
}

// Listeners that hear of the end of their page may measure it once more.
void view::tear_down() {
    if (std::exchange(parts_->is_torn_down, true)) return;
    tool::handle<view> keep(this);
    while (ctl* behavior = window_behaviors()) detach_window_behavior(*behavior);
    unload_document(true);
    forget_whole_areas(*this, {});
    set_host(*this, nullptr);
    parts_->posted->close();
    parts_->dispatch->close();
    tool::async::thread_calls::current().leave();
}

// ---- The resolution provider

void view::set_pixels_per_inch(gool::size ppi) { parts_->pixels_per_inch = ppi; }

gool::size view::pixels_per_inch() const {
    if (parts_->pixels_per_inch.width <= 0) const_cast<view*>(this)->refresh_resolution();
    return parts_->pixels_per_inch;
}

void view::refresh_resolution() { parts_->pixels_per_inch = application().pixels_per_inch(*this); }
bool view::scales_values() const {
    return platform::options().scales_sizes && platform::system().scales_by_resolution();
}
int view::system_metric(int length_keyword) const { return platform::system().system_metric(length_keyword); }
gool::size view::viewport_size() const { return parts_->client_size; }

// ---- The current view

view* view::current() { return current_view; }

current_view_scope::current_view_scope(view& v) : previous_(current_view), previous_output_(thread_debug_output()) {
    current_view = &v;
    set_thread_debug_output(&v.window().parts_->debug_output);
}

current_view_scope::~current_view_scope() {
    // A view that only this scope still holds has died meanwhile.
    current_view = previous_ && previous_->ref_count() > 1 ? previous_.get() : nullptr;
    set_thread_debug_output(current_view ? previous_output_ : nullptr);
}

}  // namespace html

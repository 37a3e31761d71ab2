// From a change to the area that has to be painted, and from the tree to pixels.
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/replaced_parts.h"
#include "foundation/scope.h"
#include "graphics/drawing_interface.h"
#include "graphics/filter_work.h"
#include "layout/layout_flow.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/painted_boxes.h"
#include "layout/paint/pending_outlines.h"
#include "layout/paint/transform_painting.h"
#include "layout/paint/whole_areas.h"
#include "layout/painted_alone.h"
#include "platform/application.h"
#include "style/computed_style.h"
#include "view/host_callback.h"
#include "view/strangers_work.h"
#include "view/view.h"
#include "view/view_parts.h"

namespace html {

// ---- The dirty area

void view::invalidate(gool::rect area) {
    gool::rect all = gool::rect::at({}, parts_->client_size);
    gool::rect& dirty = parts_->updates.dirty_area;
    const gool::rect added = area.is_empty() ? all : include_whole_areas(*this, area).intersect(all);
    dirty = dirty.unite(added);
    if (const tool::handle<host_callback> told = host_of(*this); told && !added.is_empty())
        told->invalidated(*this, added);
}

gool::rect view::dirty_area() const { return parts_->updates.dirty_area; }

namespace {

// In the page, or in the popup that it lies in.
element* above(const element& e) { return e.is_shown_as_popup() ? nullptr : e.layout_parent(); }

// What lies deep in a hidden panel keeps the box that it had.
bool is_in_hidden(const element& e) {
    for (const element* at = above(e); at; at = above(*at)) {
        if (at->is_style_hidden() && !at->is_shown_as_popup()) return true;
    }
    return false;
}

}  // namespace

void view::refresh_element(element& e, gool::rect area) {
    if (is_closing() || !e.is_connected()) return;
    const tool::handle<element> keep(&e);  // to know where it is, layout may run, and drop a block that it has made
    // Where a stranger's scripts paint, all that is seen of the frame is painted anew; until the next change, what they
    // have painted stays. Were they called for each part that is painted, they would learn where the program changes
    // what lies above them: the letters that people type there.
    document& page = *e.get_document();
    if (view* around = view_around(); around && page.extras().keeps_painting) {
        page.extras().painting = nullptr;
        around->repaint_element(*frame());
    }
    repaint_element(e, area);
}

// What it touched before, and what it touches now. Filters may spread a change anywhere.
void view::repaint_element(element& e, gool::rect area) {
    if (is_closing() || !e.is_connected()) return;
    const tool::handle<element> keep(&e);
    e.refresh_layer_cache();  // also for inline elements, which have no box of their own
    const bool is_known = e.has_layout() || (e.has_box() && !area.is_empty());
    if (!is_known) return;
    if (element& shown = e.flow().painted_with(*this, e); &shown != &e) return repaint_element(shown);
    if (is_in_hidden(e)) return;
    // What it was painted with, also when a change within it has made that forgotten.
    const gool::rect before = e.layout().paint_box;
    forget_paint_boxes(e);
    if (area.is_empty()) area = get_paint_box(*this, e).unite(before);
    area = get_shown_area(*this, e, area);
    bool is_all = false;
    const element* top = &e;
    for (const element* at = &e; at; at = above(*at)) {
        top = at;
        is_all |= at->has_style() && (at->used_style().filter || at->used_style().backdrop_filter);
    }
    if (area.is_empty() && !is_all) return;
    if (is_all) area = {};
    const popup* shown = top->is_shown_as_popup() ? popups().find(*top) : nullptr;
    if (shown && shown->window)
        shown->window->invalidate(area);
    else
        invalidate(area);
}

// ---- Pixels

namespace {

// Nobody around it paints its outline.
void draw_alone(view& v, gool::graphics& g, element& e, gool::point at) {
    pending_outlines outlines;
    const painted_alone scope(e);
    e.draw(v, g, at);
    outlines.paint(v, g);
}

}  // namespace

// Those of framed pages may reach out of their frames.
static void draw_popups(view& v, gool::graphics& g, const gool::rect& area) {
    const tool::array<tool::handle<popup>> above_page(v.popups().shown());
    for (const tool::handle<popup>& p : above_page) {
        if (p->window || p->is_in_frame || p->root->view() != &v) continue;
        gool::clip_guard within(g, p->limits.value_or(area));
        draw_alone(v, g, *p->root, p->position);
    }
    for (const tool::handle<view>& inner : v.framed_views()) draw_popups(*inner, g, area);
}

bool view::can_render() const { return root() && !is_waiting(*root()) && !is_page_in_use(); }

void view::render(gool::graphics& g, gool::rect area) {
    if (is_page_in_use()) return;
    tool::handle<view> keep(this);
    current_view_scope scope(*this);
    flush_updates();
    tool::handle<document> page = root();
    const work_on_page work(page.get());
    parts_->updates.dirty_area = {};
    forget_whole_areas(*this, area);
    if (!page) return;
    {
        const replaced_parts replaced;
        const painted_boxes held;
        const gool::filter_work filters;
        tool::handle<gool::graphics> device(&g);
        tool::auto_state drawing(parts_->current_graphics, &g);
        tool::auto_state element(g.current_element, page.get());
        gool::clip_guard clip(g, area.is_empty() ? gool::rect::at({}, client_size()) : area);
        page->draw(*this, g, page->position_in_view(*this));
        draw_popups(*this, g, gool::rect::at({}, client_size()));
    }
    page_is_free();
}

void view::render(gool::graphics& g, element& e, std::optional<gool::point> at) {
    if (is_page_in_use()) return;
    tool::handle<view> keep(this);
    tool::handle<element> keep_element(&e);
    current_view_scope scope(*this);
    flush_updates();
    if (e.view() != this || !e.has_layout()) return;
    const work_on_page work(root());
    {
        const replaced_parts replaced;
        const painted_boxes held;
        const gool::filter_work filters;
        tool::handle<gool::graphics> device(&g);
        tool::auto_state drawing(parts_->current_graphics, &g);
        draw_alone(*this, g, e, at.value_or(e.position_in_view(*this)));
    }
    page_is_free();
}

bool view::render_to_image(gool::image& picture) {
    if (!can_render()) return false;
    on_size(picture.get_size());
    auto g = application().create_graphics_for_image(picture, gool::application::keep_pixels);
    if (g) render(*g, {});
    return g != nullptr;
}

gool::graphics* view::current_graphics() const { return parts_->current_graphics; }
html::shadow_cache& view::shadow_cache() { return parts_->shadows; }

}  // namespace html

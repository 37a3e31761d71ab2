/*
 * Finds the picture that an element shows at the moment, draws parts of such pictures, and renders
 * an element into a new bitmap. Each picture travels with the size in which its users count, and
 * draw turns that size into real pixels. A snapshot lays the element out at the wanted size,
 * paints it and then puts the old size back, so it works on the live page and can't run while the
 * view is painted.
 */
#include "script/graphics/element_snapshot.h"

#include "dom/script_picture.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "graphics/decoded_image.h"
#include "graphics/drawing_interface.h"
#include "layout/layout_flow.h"
#include "layout/layout_record.h"
#include "layout/paint/backgrounds.h"
#include "platform/application.h"
#include "script/graphics/canvas_element.h"
#include "script/script_errors.h"
#include "script/webgl/gl_element.h"
#include "view/page_rights.h"
#include "view/strangers_work.h"
#include "view/view.h"

namespace qjs {

using html::element, html::view;

// No image gives a size of zero, which draw takes as nothing to do.
shown_picture picture_of(gool::image* image) {
    const gool::size size = image ? image->get_size() : gool::size();
    return {image, {float(size.width), float(size.height)}};
}

// The sources are tried in a fixed order and the first that has a picture wins, so an earlier one
// hides those after it. The layout comes first because later steps ask the flow.
shown_picture picture_of(element& e) {
    const tool::handle<view> v = e.view();
    if (v) e.ensure_layout(*v);  // it is only then what it is
    // The size is the canvas's own and not that of the bitmap; draw relies on the difference.
    if (tool::handle<gool::bitmap> drawn = canvas_element::picture(e)) return {drawn, canvas_size(e), true};
    if (gl_element* canvas = gl_element::of(e)) return picture_of(canvas->picture().get());
    shown_picture frame;  // of a film
    html::any_behavior(e.behaviors(), [&](html::ctl& c) {
        if (v) frame = picture_of(c.get_image(*v, e).get());
        return bool(frame.image);
    });
    frame.goes_on = true;
    if (frame.image) return frame;
    if (gool::image* shown = e.flow().get_picture(e)) return picture_of(shown);
    if (const auto* known = html::script_picture::of(e); known && known->source.is_set())
        return picture_of(known->source.image());
    // One that has left its page is still known there.
    const view* asker = v ? v.get() : view::current();
    // An img without a document resolves its src against the root of its view, or else of the
    // current one. With neither there is no base for the address, and the branch below is passed
    // over.
    html::document* page = e.get_document() ? e.get_document() : asker ? asker->root() : nullptr;
    if (e.tag == html::tag::img && page && !e.get_attribute(html::attr::src).is_empty()) {
        const tool::string address = page->resolve_url(tool::utf8::from_wchars(e.get_attribute(html::attr::src)));
        // A program that looks through a mail before it shows it tells nobody of that.
        const bool is_unseen = html::is_from_anybody(e) && !e.is_connected();
        return picture_of((is_unseen ? page->image_record(address) : page->get_image(address)).image());
    }
    if (!v) return {};
    return picture_of(html::get_shown_image(*v, e, html::image_place::background).get());
}

// Swaps edges that are the wrong way round: left 10, top 8, right 2, bottom 3 becomes 2, 3, 10, 8.
static gool::rectf in_order(const gool::rectf& r) {
    return {std::min(r.left, r.right), std::min(r.top, r.bottom), std::max(r.left, r.right), std::max(r.top, r.bottom)};
}

// What isn't a number, or lies far outside, leads to no pixel.
static int to_pixel(float n) {
    // Converting a float that doesn't fit in an int is undefined, so both ends are cut at
    // 268435456, which a float holds exactly. NaN fails the comparison and takes the negative end.
    constexpr float furthest = 1 << 28;
    return n > -furthest ? int(std::min(n, furthest)) : int(-furthest);
}

void shown_picture::draw(gool::graphics& g, gool::rectf to, gool::rectf part, int opacity) const {
    // Written as "not above zero" so that NaN is refused as well; the size is divided by below.
    if (!image || !(size.width > 0) || !(size.height > 0)) return;
    const gool::size pixels = image->get_size();
    // Pixels for one unit of the shown size. For a canvas 300 wide with 600 pixels x is 2, and a
    // part from 10 to 20 reads pixels 20 to 40.
    const float x = float(pixels.width) / size.width, y = float(pixels.height) / size.height;
    part = in_order(part);
    g.draw_image(*image, in_order(to),
                 gool::rect{to_pixel(part.left * x), to_pixel(part.top * y), to_pixel(part.right * x),
                            to_pixel(part.bottom * y)},
                 opacity);
}

bool has_room_for_picture(int64_t width, int64_t height) {
    // Asked first, so an impossible size is never counted against a stranger and the product below
    // is of possible sides only.
    if (!gool::is_possible_size(width, height)) return false;
    return !html::is_strangers_doing() || html::strangers_work::take(size_t(width * height) * sizeof(uint32_t));
}

gool::size shown_size(view& v, element& e) {
    if (v.can_render()) v.flush_updates();
    return e.get_border_box(v).size();
}

// The size is that of the border box, so the insets come off before width and height are set: 100
// with insets of 12 in all sets 88, and never less than 0. A view's root is laid out to the whole
// size.
static void resize(view& v, element& e, gool::size size) {
    const gool::insets around = e.layout().outer_insets();
    if (e.is_view_root()) return e.layout_to_size(v, size.width, size.height);
    e.set_width(v, std::max(0, size.width - around.horizontal()));
    e.set_height(v, std::max(0, size.height - around.vertical()));
}

tool::handle<gool::bitmap> take_snapshot(view& v, element& e, gool::size size, float scale, gool::color background) {
    if (!v.can_render()) throw om::type_error("operation disabled");
    const gool::size before = shown_size(v, e);
    // Without a box there is nothing to resize, and nothing to put back later.
    const bool is_resized = size != before && e.has_box();
    if (is_resized) resize(v, e, size);

    // A side has at least one pixel: 5 at a scale of 0.1 would otherwise be cut to 0.
    auto scaled = [scale](int length) { return std::max(1, int(float(length) * scale)); };
    tool::handle<gool::bitmap> picture = new gool::bitmap({scaled(size.width), scaled(size.height)}, true);
    {
        // The inner block lets go of the surface before the page is put back and the picture is
        // handed out.
        const tool::handle<gool::graphics> g = v.application().create_graphics_for_image(*picture, background);
        const gool::rect box = e.get_border_box(v, html::origin::view);
        g->scale(scale, scale);
        // The box's corner in the view is moved to the picture's corner. This follows the scale,
        // so the offset is in units of the view and not in pixels of the picture.
        g->translate(float(-box.left), float(-box.top));
        g->clip_box = gool::rect::at(box.origin(), size);
        element* const painted = e.has_box() ? &e : e.text_block();
        if (painted) v.render(*g, *painted);
    }
    if (is_resized) {
        v.flush_updates();  // scripts that paint may have changed the page
        // The box is asked for again, since the flush may have taken it away. A root returns to
        // the client area as it is now, other elements to the border box measured at the start.
        if (e.has_box()) resize(v, e, e.is_view_root() ? v.client_size() : before);
        v.request_relayout(e);
    }
    return picture;
}

}  // namespace qjs

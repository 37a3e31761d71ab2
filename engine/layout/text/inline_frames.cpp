/*
 * Paints shadows, backgrounds and borders of inline elements under their text, and tells how much
 * room those need at both ends. paint_inline_frames takes the rectangle of each line from
 * inline_box and has a synthetic element with the same look painted around it. Where an element is
 * broken, that frame is made wider than the line's part and clipped, so that the pieces look like
 * cuts from one long box. The frame is made once for an element and resized for each line.
 */
#include "layout/text/inline_frames.h"

#include "graphics/drawing_interface.h"
#include "graphics/skia/skia_access.h"
#include "layout/paint/backgrounds.h"
#include "layout/paint/borders.h"
#include "layout/paint/box_shadows.h"
#include "layout/text/inline_boxes.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_inks.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

namespace {

using layout::axis;
using layout::end_side;
using layout::start_side;

bool counts(const size_v& length) { return length.is_defined() && !length.is_zero(); }

// Adds up margin, padding and border of one side: 4, 3 and 1 pixels give 8. A border without a
// style adds nothing.
int room_at(view& v, element& e, int side) {
    const style& s = e.used_style(v);
    int room = 0;
    if (counts(s.margin[size_t(side)]))
        room += layout::inset_to_pixels(v, e, s.margin[size_t(side)], axis::horizontal, 0);
    if (counts(s.padding[size_t(side)]))
        room += layout::inset_to_pixels(v, e, s.padding[size_t(side)], axis::horizontal, 0);
    if (s.border_style[size_t(side)].or_default())
        room += layout::to_pixels(v, e, s.border_width_or_default(side), axis::horizontal, 0);
    return room;
}

const tool::handle<const style>& edge_style() {
    // One style for each thread, made at the first call and shared by the edges, so a change to it
    // would reach them all.
    static thread_local const tool::handle<const style> shared = [] {
        tool::handle<style> s = new style;
        s->display = display::inline_block;
        return s;
    }();
    return shared;
}

// A box with the look of the element, to be put around each part of its text.
tool::handle<element> make_frame(view& v, element& e) {
    // A copy, because the sizes are changed below and the element must keep its own style.
    tool::handle<style> look = new style(e.used_style());
    look->display = display::inline_block;
    look->box_sizing = box_sizing::content_box;
    // The size comes from the text: paint_part writes width and height into the layout, and with
    // content-box they mean the content alone.
    look->width = look->height = size_v();
    tool::handle<element> frame = element::create_synthetic(tag::span);
    frame->set_owner(&e);
    frame->fix_style(look);
    frame->ensure_layout(v);
    // The insets are the same for each line, so they are computed once here and not in paint_part.
    layout::compute_horizontal_insets(v, *frame, {});
    layout::compute_vertical_insets(v, *frame, {});
    return frame;
}

}  // namespace

// Margins above and below don't count, as they take no room in a line.
bool has_inline_box(const style& s) { return counts(s.margin[0]) || counts(s.margin[2]) || has_frame(s); }

// A plain background color alone makes no frame, unless the text is moved. Padding and rounded
// corners do make one, even if nothing of it can be seen; is_frame_seen sorts those out before
// painting.
bool has_frame(const style& s) {
    for (int side = 0; side < 4; ++side) {
        if (s.border_style[size_t(side)].or_default() || counts(s.padding[size_t(side)])) return true;
    }
    // Where "top" moves the text, its background goes along.
    const bool is_moved =
        s.position == position::relative && !(s.top.is_undefined_or_auto() && s.bottom.is_undefined_or_auto());
    return s.has_rounded_corners() || s.box_shadow || !s.background_layers.is_empty() ||
           (is_moved && !s.background_color.is_transparent());
}

// Padding alone takes room, and shows nothing.
static bool is_frame_seen(const style& s) {
    const bool has_border =
        std::ranges::any_of(s.border_style, [](const auto& one) { return one.or_default() != border_style::none; });
    return has_border || s.box_shadow || !s.background_layers.is_empty() || !s.background_color.is_transparent();
}

// Goes by these two marks alone, so a frame from make_frame passes as well.
bool is_inline_edge(const element& e) { return e.is_synthetic() && e.tag == tag::span; }

int find_room_at_edge(view& v, element& e, bool at_start) {
    const bool is_rtl = e.used_style(v).direction == direction::rtl;
    // In right-to-left text the sides change places: the start of the element takes end_side, and
    // its end takes start_side.
    return room_at(v, e, at_start == is_rtl ? end_side(axis::horizontal) : start_side(axis::horizontal));
}

tool::handle<element> make_inline_edge(element& e) {
    tool::handle<element> edge = element::create_synthetic(tag::span);
    edge->set_owner(&e);
    // The shared style has none of the element's margins or paddings; find_room_at_edge works out
    // their width from the element itself.
    edge->fix_style(edge_style());
    return edge;
}

namespace {

// How much more of the element lies in other lines, as if they were to the left and to the right of a part.
struct other_parts {
    int left = 0, right = 0;
};

// Around the part of the element's text that lies in one line: its piece of a frame around all of them.
void paint_part(view& v, element& frame, gool::graphics& g, const gool::rect& content, const other_parts& others,
                const std::function<void()>& paint_letters) {
    gool::rect whole = content, seen = g.clip_box;
    // With content from 100 to 160 and 50 more on the left, the frame runs from 50 to 160 but
    // shows only from 100 on. Its left border, corners and shadow fall outside of the clip.
    if (others.left) whole.left -= others.left, seen.left = std::max(seen.left, content.left);
    if (others.right) whole.right += others.right, seen.right = std::min(seen.right, content.right);
    const gool::clip_guard clip(g, seen, others.left || others.right);
    // The painters below get the frame and an origin but no size, so it has to be in the layout
    // before they run.
    frame.layout().width = whole.width(), frame.layout().height = whole.height();
    // Each step covers the ones before it: the inner shadow lies on the background, and the
    // borders on both.
    paint_box_shadows(v, frame, g, whole.origin(), shadow_side::outside);
    paint_background(v, frame, g, whole.origin(), paint_letters);
    paint_box_shadows(v, frame, g, whole.origin(), shadow_side::inside);
    paint_borders(v, frame, g, whole.origin());
}

other_parts find_other_parts(view& v, const shaped_text& text, const inline_box& box,
                             const text_flow::inline_element& f, const placed_line& at) {
    const style& s = f.of->used_style(v);
    constexpr int enough_for_corners = 50;
    // Without pictures it is enough to push the ends of the frame out of sight, which saves
    // measuring the other lines.
    int before = at.start > f.start ? enough_for_corners : 0, behind = at.end < f.end ? enough_for_corners : 0;
    // Pictures and gradients go on from line to line.
    if ((before || behind) && !s.background_layers.is_empty()) {
        // Here the true widths are needed. With parts of 200, 300 and 120 pixels, the middle one
        // gets 200 before and 120 behind, and the background is laid out over 620.
        before = behind = 0;
        // Goes through all lines of the text, also those that aren't painted now, or the picture
        // would shift with the clip.
        for (const placed_line& line : box.lines(text.lines())) {
            gool::rect part;
            if (line.start == at.start || !box.find_text(line, part)) continue;
            (line.start < at.start ? before : behind) += part.width();
        }
    }
    other_parts found{before, behind};
    // In right-to-left text the earlier lines continue the part on its right.
    if (s.direction == direction::rtl) std::swap(found.left, found.right);
    return found;
}

}  // namespace

void paint_inline_frames(view& v, element& block, text_flow& flow, tool::slice<placed_line> lines, gool::graphics& g,
                         gool::point at) {
    for (const text_flow::inline_element& f : flow.inline_elements) {
        if (!f.is_framed || !f.of->is_visible(v) || !is_frame_seen(f.of->used_style(v))) continue;
        const inline_box box(v, block, flow, f);
        tool::handle<element> frame;
        for (const placed_line& line : box.lines(lines)) {
            constexpr int farthest = 50;  // that shadows reach around it
            gool::rect text;
            // The cheap tests come first: top and bottom need only the font, while find_text has
            // to ask for the boxes of the letters.
            if (at.y + box.bottom(line) + farthest < g.clip_box.top ||
                at.y + box.top(line) - farthest > g.clip_box.bottom || !line.is_on_page(v.current_page) ||
                !box.find_text(line, text))
                continue;
            // Made only when a first line is to be painted, so elements out of sight cost no
            // layout.
            if (!frame) frame = make_frame(v, *f.of);
            // The layer lasts until the end of this turn of the loop, so shadow, background and
            // border fade as one picture.
            std::optional<gool::layer> faded;
            if (const int opacity = opacity_in_line(f.of.get()); opacity < 255)
                faded.emplace(g, g.clip_box.to_rectf(), opacity);
            auto paint_letters = [&] {
                constexpr uint32_t opaque = 0xFF000000;
                // The index counts from the paragraph's first line, so the lines passed in must be
                // a slice of that same array, and the loop must not copy them.
                const int number = int(&line - flow.paragraph->lines().begin());
                if (SkCanvas* canvas = xskia::canvas_of(g))
                    flow.paragraph->paint_line(v, number, *canvas, float(at.x), float(at.y), opaque);
            };
            paint_part(v, *frame, g, text.translated(at), find_other_parts(v, *flow.paragraph, box, f, line),
                       paint_letters);
        }
    }
}

}  // namespace html

// Lines between the floats, and the boxes that stand in them.
#include "layout/baselines.h"
#include "layout/floats.h"
#include "layout/margin_collapsing.h"
#include "layout/paint/borders.h"
#include "layout/positioned_elements.h"
#include "layout/text/first_letter.h"
#include "layout/text/inline_frames.h"
#include "layout/text/lost_width.h"
#include "layout/text/paragraph_building.h"
#include "layout/text/text_block.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

#include <optional>

namespace html {

namespace {

// Outer insets and margins together, which the layout's width and height don't contain. The room
// that a box takes in a line is its size plus this, and its position is the corner of that room
// moved by the left and top of this.
gool::insets outside_of(const element& e) { return e.layout().outer_insets() + e.layout().margins; }

// How far the box reaches above the baseline of the text around it.
float height_above_baseline(view& v, element& block, const inline_object& o, float height) {
    const bool has_rows =
        o.box->used_style().display == display::inline_table || o.box->flow().code() == flow_code::w3grid;
    // The result counts upwards from the baseline. For "middle", a box 20 high beside an x-height
    // of 8 reaches (20 + 8) / 2 = 14 above it and 6 below, so its centre lies 4 above the
    // baseline, at half the x-height. font_above is negated, as it counts downwards like
    // font_below.
    switch (o.box->used_style().vertical_align.or_default()) {
        case vertical_align::middle:
        case vertical_align::text_middle: return (height + o.x_height) / 2;
        case vertical_align::text_top: return -o.font_above;
        case vertical_align::text_bottom: return height - o.font_below;
        default: {
            // Tables and grids stand by their first row.
            const int ascent = layout::get_line_box(v, *o.box, has_rows ? text_line::first : text_line::last).ascent;
            // In buttons, text stands in the middle.
            const layout_record& l = o.box->layout();
            // An offset of the content moves its baseline too, but it is left out where the box
            // scrolls or has no content.
            const int moved = l.scroll || l.content_extent.is_empty() ? 0 : l.content_offset.y;
            return float(ascent - moved) - layout::get_baseline_shift(v, block, *o.box);
        }
    }
}

// What percentages of boxes in the text refer to.
gool::size get_room(view& v, const element& block) {
    // A shared height of 0 means that there is none, and then the fixed height of the block
    // counts.
    const int known = block.layout().text ? block.layout().text->shared_height : 0;
    return {layout::get_client_size(block).width, known ? known : layout::get_fixed_height(v, block)};
}

// Boxes are whole pixels wide. A line of text that nobody sees the box of stands as if it were in the text around it:
// how much of its last pixel it doesn't need.
float unneeded_width(view& v, element& box) {
    // This holds for auto width without background, frame or outline, where nobody can see that
    // the box ends a little early. One line of 40.3 in a box 41 wide leaves 0.7. With several
    // lines, or a spare of a whole pixel or more, the answer is 0 and the box keeps its full
    // width.
    const style& s = box.used_style();
    if (!box.is_text_block() || !s.width.is_undefined_or_auto() || !s.background_color.is_transparent() ||
        has_frame(s) || has_outline(s))
        return 0;
    const text_flow* flow = ensure_lines(v, box);
    if (!flow || !flow->paragraph) return 0;
    const tool::array<placed_line>& lines = flow->paragraph->lines();
    const float spare = lines.size() == 1 ? float(box.layout().width) - lines[0].width : 0;
    return spare > 0 && spare < 1 ? spare : 0;
}

// A line has no height to share out: a box with a spring is as high there as without.
int height_in_line(view& v, element& e, gool::size room) {
    // For a flexible height, the used height may be less than the box needs, so it is raised to
    // its own or its least content height. The limits of the style come last and therefore win.
    const int height = layout::get_used_height(v, e, room);
    if (!e.used_style().height.is_flex()) return height;
    const int own = layout::get_behavior_size(v, e, layout::axis::vertical);
    const int wanted = gool::is_set(own) ? own : layout::get_min_content_height(v, e);
    return layout::clamp_to_limits(v, e, layout::axis::vertical, std::max(height, wanted), room.height);
}

// Gives an object its size and tells the paragraph about it. The width has to be set before the
// height, which depends on how the content wraps in it, and both before unneeded_width(), which
// compares the finished width with the line inside. The baseline is asked for last, when the
// content has its final layout.
void lay_out_object(view& v, element& block, shaped_text& text, int index, gool::size room) {
    inline_object& o = text.objects()[index];
    element& e = *o.box;
    e.ensure_layout(v);
    layout::compute_child_width(v, block, e, gool::unset_int, room);
    e.set_width(v, e.layout().width);
    e.set_height(v, height_in_line(v, e, room));
    const gool::insets outside = outside_of(e);
    const float height = float(e.layout().height + outside.vertical()), unneeded = unneeded_width(v, e);
    o.is_seamless = unneeded > 0;
    text.resize_object(index, float(e.layout().width + outside.horizontal()) - unneeded, height,
                       height_above_baseline(v, block, o, height));
}

// Answers what the paragraph asks while it places lines: where one starts, how wide it is, and
// what floats and blocks in it change. The calls share what is known of the current line.
// start_line() sets the count of items back and end_line() the rest, so a guide serves one pass
// from top to bottom.
class float_guide final : public line_guide {
public:
    float_guide(view& v, element& block, const text_flow& flow, const line_rules& rules)
        : view_(v), block_(block), flow_(flow), space_(v, block), inner_(block.layout().inner_insets()) {
        const style& s = block.used_style();
        // Text that doesn't wrap is not moved down in search of room beside floats, and its lines
        // get the width of the whole block.
        fills_bands_ = rules.wraps;
        indent_ = text_indent_of(v, block, block.layout().width);
        begins_block_ = begins_block(block);
        indented_ = s.rare_text->indented_lines.or_default();
        is_rtl_ = rules.from_right;
    }

    float first_line_y() override { return float(inner_.top); }

    void start_line(line_start behind, float first_word, float& y, float& x, float& width) override {
        const bool is_first = (behind == line_start::first && begins_block_) ||
                              (behind == line_start::behind_break && indented_ & indented_lines::each);
        // The two sides differ in the cases that get an indent: a first line without all_others,
        // or a later line with it. With all_others set, the first line stands at the edge and
        // those behind it are indented, as in a hanging indent.
        const float indent = is_first != bool(indented_ & indented_lines::all_others) ? indent_ : 0;
        items_ = 0;
        // A block met earlier may have to stay clear of floats, so its line can't start above
        // their end.
        y = std::max(y, float(cleared_));
        int top = int(std::floor(y));
        if (fills_bands_) {
            // The line goes down until its first word and the indent fit. Both are rounded up,
            // since the bands are whole pixels. If it can stay, y keeps its fraction; otherwise it
            // becomes the whole pixel that was found.
            int free = space_.find_room(top, int(std::ceil(first_word + indent)), line_height_);
            if (free != top) y = float(top = free);
        }
        line_y_ = top;
        const layout::float_space::band band = space_.free_band(top, line_height_);
        // From the right, x stays at the left end of the band and the indent is taken from the
        // width alone, which leaves it free at the right. A band narrower than the indent gives a
        // width of 0, not a negative one.
        x = float(band.left) + (is_rtl_ ? 0 : indent);
        width = fills_bands_ ? std::max(0.0f, float(band.width()) - indent)
                             : float(layout::get_client_size(block_).width) - indent;
    }

    void item_placed() override { ++items_; }

    // It gets the room beside the floats where that is enough.
    void block_met(int object, float y) override {
        // place_text() has laid the block out in the full room already. With floats about, it is
        // done again for the free band: in a room of 300 with a band of 180, a block that needs
        // 120 becomes 180 wide. One that needs 200, or has a width of its own, keeps the layout it
        // had.
        if (!fills_bands_ || !space_.has_floats()) return;
        element& e = *flow_.paragraph->objects()[object].box;
        // Kept for start_line(), which must not put the line above this place if it is asked
        // again.
        cleared_ = space_.clear(e.used_style().clear.or_default());
        y = std::max(y, float(cleared_));
        gool::size room = get_room(view_, block_);
        const int width = space_.free_band(int(std::floor(y))).width();
        const int least = layout::get_min_used_width(view_, e, width) + outside_of(e).horizontal();
        if (width >= room.width || width < least || !e.used_style().width.is_undefined_or_auto()) return;
        room.width = width;
        lay_out_object(view_, block_, *flow_.paragraph, object, room);
    }

    bool is_beside_floats() const override { return fills_bands_ && !has_met_float_ && space_.has_floats(); }

    // Looked up when first asked for and then kept, as the search may climb through several
    // parents.
    float lost_room() override {
        if (!lost_room_) lost_room_ = find_lost_width(view_, block_);
        return *lost_room_;
    }

    // A line starts with a height of 1 and grows with what stands in it. If it becomes 18.4 high,
    // the band over 19 pixels must equal the one over the height known so far. If a float further
    // down makes it differ, the 19 is kept and the answer is false, so that start_line() looks for
    // a place that high. Asked again with the same height, this says true, so it can't go on for
    // ever.
    bool has_room(float y, float height) override {
        const int top = int(std::floor(y)), needed = int(std::ceil(height));
        if (needed <= line_height_ || space_.free_band(top, needed) == space_.free_band(top, line_height_)) return true;
        line_height_ = needed;
        return false;
    }

    // Returns how much narrower the line has become: 100 if its band shrinks from 300 to 200, and
    // 0 if the float has to wait. The float needs its size before anything is compared.
    float float_met(element& e, float room) override {
        has_met_float_ = true;
        layout::size_float(view_, e, get_room(view_, block_));
        // What goes to the far side has its place in the line while there is room. Nothing in the line moves by it.
        const bool is_far = e.float_side(view_) == (is_rtl_ ? float_side::left : float_side::right);
        // Once a float waits, those behind it wait too, since a float may not stand higher than
        // one that comes before it in the text.
        const bool fits =
            is_far && deferred_.is_empty() && float(e.layout().width + outside_of(e).horizontal()) <= room;
        if (items_ && !fits) {
            deferred_.push(&e);
            return 0;
        }
        // The band has to be measured before the float takes its place, or there is no difference
        // to return.
        const int width = space_.free_band(line_y_).width();
        space_.place(e, line_y_);
        return float(width - space_.free_band(line_y_).width());
    }

    float end_line(int end, float next_y) override {
        // Waiting floats go below the line, first those of the left side and then those of the
        // right, in the order they were met on each. The place is rounded up so that they don't
        // reach into the line.
        for (int side : {int(float_side::left), int(float_side::right)}) {
            for (element* e : deferred_) {
                if (e->float_side(view_) == side) space_.place(*e, int(std::ceil(next_y)));
            }
        }
        deferred_.clear();
        line_height_ = 1, has_met_float_ = false, cleared_ = 0;
        // Two blocks that follow each other share the margins between them.
        if (const element *above = find_block(end - 1), *below = above ? find_block(end) : nullptr; below) {
            // The room of both boxes contains their margins in full. With 20 below one and 12
            // above the next, 32 lie between them where 20 should remain, so the next line moves
            // up by 12.
            const int over = above->layout().margins.bottom, under = below->layout().margins.top;
            next_y -= float(over + under - layout::collapse_margins(over, under));
        }
        if (!flow_.clears_floats || !end) return next_y;
        // The character of a br is the last one in the line that it ends, hence the run at end -
        // 1. Its "clear" can move the next line down, never up.
        const text_run* run = flow_.run_at(end - 1);
        const element* line_break = run ? run->source->as_element() : nullptr;
        if (!line_break || line_break->tag != tag::br) return next_y;
        return std::max(next_y, float(space_.clear(line_break->used_style().clear.or_default())));
    }

private:
    // A binary search, which needs the objects in the order of their positions. Objects that
    // aren't blocks give null, like places without an object.
    const element* find_block(int position) const {
        const tool::array<inline_object>& objects = flow_.paragraph->objects();
        const inline_object* found = std::partition_point(
            objects.begin(), objects.end(), [&](const inline_object& o) { return o.position < position; });
        return found != objects.end() && found->position == position && found->is_block ? found->box : nullptr;
    }

    view& view_;
    element& block_;
    const text_flow& flow_;
    layout::float_space space_;
    const gool::insets inner_;
    bool fills_bands_ = false, is_rtl_ = false, begins_block_ = true;
    float indent_ = 0;
    std::optional<float> lost_room_;
    int indented_ = 0;  // bits of indented_lines
    // line_y_ is the top of the line in whole pixels, where floats that are met in it are placed.
    int items_ = 0, line_y_ = 0;
    int line_height_ = 1;             // as far as it is known
    bool has_met_float_ = false;      // in this line
    int cleared_ = 0;                 // where the floats end that it stays clear of
    tool::array<element*> deferred_;  // met in mid-line: they stand below it
};

// Where the text goes on. Blocks begin below the line that they stand in, unless nothing comes before them there.
gool::point find_static_position(view& v, element& block, const text_flow& flow, const text_flow::out_of_line& item) {
    const int length = flow.characters.length();
    const bool is_rtl = block.used_style().direction == direction::rtl;
    const gool::insets inner = block.layout().inner_insets();
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    if (!length || lines.is_empty()) return {inner.left, inner.top};
    // The comparison relies on the order of the display codes: those up to inline_block stay in
    // the line, as inline_table does, and the others count as blocks.
    const int kind = item.box->used_style(v).display;
    if (kind > display::inline_block && kind != display::inline_table) {
        // The search stops before the last line, so a position behind all the text finds that one
        // and not the end of the array. The check above has made sure that there is a line.
        const placed_line* line = std::partition_point(
            lines.begin(), lines.end() - 1, [&](const placed_line& l) { return l.end_with_break < item.position; });
        const float y = line->start < item.position ? line->y + line->height : line->y;
        return {is_rtl ? block.layout().width - inner.right : inner.left, int(std::lround(y))};
    }
    glyph_box glyph;
    // A position at the end has no glyph of its own, so the last one is taken, and its far side
    // instead of its near one: the right of a glyph that runs from left to right, the left of one
    // that runs the other way.
    if (!flow.paragraph->glyph_at(v, std::min(item.position, length - 1), glyph)) return {inner.left, inner.top};
    const float x = (item.position < length) != glyph.is_rtl ? glyph.box.left() : glyph.box.right();
    return {int(x), int(lines.at(glyph.line).y)};
}

// Needs the lines in their places, since an element without a position of its own stands where the
// text has come to. The insets are computed first, as outside_of() reads the layout of the box.
void place_positioned(view& v, element& block, const text_flow& flow) {
    for (const text_flow::out_of_line& item : flow.positioned) {
        element& box = *item.box;
        box.ensure_layout(v);
        if (box.has_box()) {
            layout::compute_horizontal_insets(v, box, layout::get_client_size(block));
            layout::compute_vertical_insets(v, box, layout::get_client_size(block));
        }
        const gool::insets outside = box.has_box() ? outside_of(box) : gool::insets();
        const gool::point at = find_static_position(v, block, flow, item);
        layout::meet_positioned(v, box, {at.x + outside.left, at.y + outside.top});
    }
}

}  // namespace

// Returns the height of the block down to its bottom inset; the top one is in it through
// first_line_y(). Objects get their sizes before the lines are placed, as their widths decide
// where lines end, and their positions afterwards.
static int place_text(view& v, element& block, text_flow& flow) {
    shaped_text& text = *flow.paragraph;
    for (int i = 0; i < text.objects().size(); ++i) {
        if (text.objects()[i].has_box()) lay_out_object(v, block, text, i, get_room(v, block));
    }

    line_rules rules = make_line_rules(v, block);
    rules.wraps |= text.wraps();
    rules.first_line_end = flow.first_line_end;
    if (text.has_soft_hyphens()) rules.hyphen_width = hyphen_width_of(v, block);
    float_guide guide(v, block, flow, rules);
    const float bottom = text.place_lines(v, guide, rules);

    for (const inline_object& o : text.objects()) {
        if (!o.has_box()) continue;
        gool::insets outside = outside_of(*o.box);
        // What an ellipsis stands for lies out of sight.
        const int left = o.is_cut_off ? block.layout().border_box().width() : int(std::lround(o.placed.left()));
        const float top = o.placed.top() + (o.around ? layout::get_relative_shift(v, block, *o.around) : 0);
        o.box->set_layout_position(left + outside.left, int(std::lround(top)) + outside.top);
        // The lines are no wider than their block, whatever stands in them.
        const gool::rect box = o.box->layout().border_box();
        block.layout().holds_hanging |= !o.is_cut_off && (box.left < 0 || box.right > block.layout().width);
        // Its container paints it.
        if (o.box->is_positioned(v)) o.box->positioned_container(v);
    }
    place_positioned(v, block, flow);
    return int(std::lround(bottom)) + block.layout().inner_insets().bottom;
}

// With a style for the first line, this may take two passes. If all 100 characters had that style
// and the first line ends at 34, first_line_end becomes 34, the paragraph is built again with the
// style up to there, and its lines are placed anew. If the first line holds all of the styled
// text, the first pass stands.
int place_lines(view& v, element& block, text_flow& flow) {
    const int text_end = flow.characters.length();
    // What a first line in a style of its own has room for is known when all of the text has had this style.
    if (flow.first_line_end && flow.first_line_end < text_end) build_paragraph(v, block, flow);
    int height = place_text(v, block, flow);
    const tool::array<placed_line>& lines = flow.paragraph->lines();
    if (!flow.first_line_end || lines.is_empty() || lines[0].end_with_break >= flow.first_line_end) return height;
    flow.first_line_end = lines[0].end_with_break;
    build_paragraph_again(v, block, flow);
    return place_text(v, block, flow);
}

// The height that get_room() prefers to the fixed one. It is 0, for none, unless an object has a
// share as its height and the sized block around has a definite height that isn't a fixed one.
int find_shared_height(view& v, const element& block, const text_flow& flow) {
    if (!flow.paragraph || flow.in_layout) return 0;
    const tool::array<inline_object>& objects = flow.paragraph->objects();
    const bool shares = std::ranges::any_of(
        objects, [](const inline_object& o) { return o.has_box() && o.box->used_style().height.is_share(); });
    const element& around = layout::get_sized_block(block);
    if (!shares || layout::get_fixed_height(v, around) || !layout::has_definite_height(around)) return 0;
    return std::max(0, layout::get_client_size(around).height);
}

// Exchanges the lines that a change touches and returns the new height, counted as in
// place_text(). Objects are not all sized and positioned again here, nor are positioned elements.
int place_change(view& v, element& block, text_flow& flow, const text_change& change) {
    line_rules rules = make_line_rules(v, block);
    rules.wraps |= flow.paragraph->wraps();
    float_guide guide(v, block, flow, rules);
    const float bottom = flow.paragraph->exchange_lines(v, change, guide, rules);
    return int(std::lround(bottom)) + block.layout().inner_insets().bottom;
}

}  // namespace html

/*
 * Keeps the inline content of a block as one shaped paragraph, and measures, places, paints and
 * paginates it. ensure_text gathers the nodes and shapes them, again after a change of style or
 * fonts; ensure_lines also has them broken into lines, by a relayout. The width passes measure the
 * paragraph and place its lines, and the height pass repeats the placing when a box in the text
 * takes a share of the height. What they find out is left in the element's layout record, where
 * the next pass reads it.
 */
#include "layout/text/text_block.h"

#include "dom/element_extras.h"
#include "foundation/scope.h"
#include "graphics/skia/paragraph_fonts.h"
#include "layout/floats.h"
#include "layout/flow_factory.h"
#include "layout/paint/element_painting.h"
#include "layout/svg/svg_root.h"
#include "layout/text/first_letter.h"
#include "layout/text/lost_width.h"
#include "layout/text/paragraph_building.h"
#include "layout/text/text_styles.h"
#include "layout/used_sizes.h"
#include "style/change_needs.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html {

text_flow::text_flow() = default;
text_flow::~text_flow() = default;

// Needs the runs in the order of text_start. With runs from 0 to 5 and from 5 to 8, position 5
// gives the second one; 8 and negative positions give null.
const text_run* text_flow::run_at(int position) const {
    const text_run* after = std::upper_bound(runs.begin(), runs.end(), position,
                                             [](int p, const text_run& run) { return p < run.text_start; });
    if (after == runs.begin()) return nullptr;
    const text_run& run = after[-1];
    return position < run.text_end() ? &run : nullptr;
}

text_flow* ensure_text(view& v, element& block) {
    if (block.ensure_layout(v) != flow_code::text) return nullptr;
    if (!block.layout().text) {
        auto nodes = layout::content_of(v, block);  // may bring new styles, and with them another record
        // Asks again, since new styles may have given the block another flow. The record is looked
        // up after that for the same reason.
        if (block.ensure_layout(v) != flow_code::text) return nullptr;
        layout_record& l = block.layout();
        if (!l.text) l.text = std::make_unique<text_flow>();
        l.text->nodes = std::move(nodes);
    }
    text_flow* flow = block.layout().text.get();
    // Whoever comes here in the middle of a pass gets the flow as it is, maybe still without a
    // paragraph.
    if (flow->in_layout) return flow;
    block.used_style(v);
    // A new style whose changes don't concern the text keeps the paragraph; comparing the handles
    // alone would have it shaped again.
    bool is_current = flow->paragraph && flow->built_fonts == xskia::assets().generation() &&
                      (flow->built_style == block.used_style_handle() ||
                       !has_any(needs_of_change(block.used_style(), *flow->built_style), need::text));
    if (!is_current) {
        const bool was_measured = flow->paragraph != nullptr;
        tool::auto_state building(flow->in_layout, true);
        build_paragraph(v, block, *flow);
        // The widths came from the paragraph before. After a first build they are kept, as a line
        // that was put aside still has its own.
        if (was_measured) block.drop_intrinsic_sizes();
    }
    return flow;
}

text_flow* ensure_lines(view& v, element& block) {
    text_flow* flow = ensure_text(v, block);
    if (!flow || !flow->paragraph || flow->in_layout) return flow;
    // Empty text is let go as it is: waiting for its lines would mean a relayout at each call.
    if (!flow->paragraph->lines().is_empty() || flow->characters.is_empty()) return flow;
    block.drop_intrinsic_sizes();
    const layout::later_floats_aside aside(v, block);
    block.relayout(v);
    // The relayout may have replaced the flow, so the pointer from above isn't handed out.
    return ensure_text(v, block);
}

void put_line_aside(view& v, element& line) {
    if (line.tag != tag::text || line.is_synthetic() || !line.is_text_block()) return;
    layout_record& l = line.layout();
    text_flow* flow = l.text.get();
    const bool is_measured = flow && flow->paragraph && !flow->in_layout && l.has_intrinsic_widths();
    // A text that has its lines already, or takes more than one, is left as it is.
    if (!is_measured || !flow->paragraph->lines().is_empty() || !flow->paragraph->is_single_line()) return;
    if (const line_rules rules = make_line_rules(v, line); rules.wraps || rules.ellipsis) return;
    layout::compute_vertical_insets(v, line, {});
    // Placing the line once gives its height. layout_width answers with that as long as the record
    // has no text, and needs no shaping for it.
    l.height_aside = place_lines(v, line, *flow);
    l.text.reset();
}

bool is_blank_text(view& v, element& e) {
    if (!e.is_synthetic() || e.pseudo_kind() || !e.is_text_block()) return false;
    const text_flow* flow = ensure_text(v, e);
    return flow && flow->characters.is_empty();
}

namespace {

void set_object_limits(view& v, shaped_text& text) {
    for (int i = 0; i < text.objects().size(); ++i) {
        const inline_object& o = text.objects()[i];
        if (o.edge_of != inline_object::edge::none) continue;
        o.box->ensure_layout(v);
        const layout::width_range range = layout::get_width_range(v, *o.box);
        // A least width above the most wins: 50 and 30 become 50 and 50.
        text.set_object_limits(i, float(range.least), float(std::max(range.least, range.most)));
    }
}

// Where a pass comes back to a block that it is in, through an element in the text, it changes nothing.
class text_layout final : public layout_flow {
public:
    int code() const override { return flow_code::text; }
    std::string_view class_name() const override { return "html.text_block"; }

    void compute_intrinsic_widths(view& v, element& e) const override {
        text_flow* flow = ensure_text(v, e);
        if (!flow || flow->in_layout) return;
        tool::auto_state measuring(flow->in_layout, true);
        layout_record& l = e.layout();
        // The paragraph learns of its boxes and its indent before it is asked for widths, which
        // depend on them.
        set_object_limits(v, *flow->paragraph);
        flow->paragraph->set_first_indent(begins_block(e) ? text_indent_of(v, e, 0) : 0);
        // A width that passes a whole pixel by less than unseen_width doesn't cost another pixel.
        int min = int(std::ceil(flow->paragraph->min_content_width() - unseen_width));
        int max = int(std::ceil(flow->paragraph->max_content_width() - unseen_width));
        const style& s = e.used_style();
        // Text that stays on one line can't be narrower than the whole of it. Where lines may
        // break inside words, the widest character sets the least width instead.
        if (!s.text_wraps() && !flow->paragraph->wraps())
            min = max = std::max(min, max);
        else if (s.word_wrap == overflow_wrap::anywhere || s.word_break.or_default() >= word_break::break_all ||
                 s.rare_text->line_break == line_break::anywhere)
            min = int(std::ceil(flow->paragraph->widest_character(v) - unseen_width));
        layout::compute_horizontal_insets(v, e, {});
        const int inside = l.inner_insets().horizontal();
        l.min_content_width = min + inside;
        l.max_content_width = std::max(min, max) + inside;
        // What rounding up has added: where 40.25 became 41, 0.75 is left. layout_width looks for
        // the pixel that this may cost.
        l.spare_width = std::max(0.0f, float(std::max(min, max)) - flow->paragraph->max_content_width());
    }

    int layout_width(view& v, element& e, int width) const override {
        // A line that was put aside answers with its stored height, so that its text isn't made
        // again for this.
        const bool is_aside = !e.layout().text && gool::is_set(e.layout().height_aside);
        text_flow* flow = is_aside ? nullptr : ensure_text(v, e);
        if (!is_aside && (!flow || flow->in_layout)) return 0;
        layout_record& l = e.layout();
        if (!l.has_intrinsic_widths()) {
            // Measuring it forgets what its container has given it.
            tool::auto_state padding(l.padding, gool::insets(l.padding)), margins(l.margins, gool::insets(l.margins)),
                inner(l.inner_padding, gool::insets(l.inner_padding));
            layout::get_min_content_width(v, e);
        }
        const int shares = layout::get_horizontal_inner_shares(v, e);
        // Text that doesn't wrap makes its own room, and so do boxes that grow with their content.
        line_rules rules = make_line_rules(v, e);
        rules.wraps |= flow && flow->paragraph->wraps();
        // A box one pixel short of its rounded text gets that pixel for its lines: with a content
        // width of 41 and shares of 10, a width of 50 is treated as 51. The extent below leaves
        // the pixel out again.
        const int missing = l.spare_width > 0 && width == l.max_content_width + shares - 1 && is_made_for_text(e);
        width += missing;
        int room = width;
        // Makes room for the longest word: with a least width of 130 and no shares, a width of 100
        // gives a room of 130. Where this doesn't apply, holds_hanging notes that the word sticks
        // out.
        if (!rules.ellipsis && e.used_style().overflow_x.or_default() != overflow::none)
            room = std::max(room, l.min_content_width + shares);
        if (!rules.ellipsis && !rules.wraps) room = std::max(room, l.max_content_width + shares);
        l.holds_hanging |= !rules.ellipsis && l.min_content_width + shares > room;  // a long word

        int height = l.height_aside;
        if (flow) {
            tool::auto_state placing(flow->in_layout, true);
            // Lines that don't wrap are aligned in their box, however long one of them is.
            tool::auto_state given(l.width, rules.wraps ? room : width);
            height = place_lines(v, e, *flow);
        }
        // The block reaches at least to the lower edge of its own floats.
        if (l.floats && !l.floats->is_empty()) height = std::max(height, l.floats->lowest_edge(clear::both));
        const gool::insets inner = l.inner_insets();
        // Text that begins at the right sticks out at the left: a room of 150 in a width of 100
        // moves the left edge of the extent by 50.
        const int beyond_left = rules.from_right && !rules.wraps ? room - width : 0;
        l.content_extent = {inner.left - beyond_left, inner.top,
                            room - beyond_left - missing - l.scrollbar_room().horizontal() - inner.right,
                            height - inner.bottom};
        l.min_content_height = l.max_content_height = height;
        return height;
    }

    int layout_height(view& v, element& e, int height) const override {
        layout_record& l = e.layout();
        l.height = height;
        l.laid_out_height = height;
        // The height around such boxes is known by now, so the lines are placed a second time with
        // it. Afterwards shared_height is what it was before.
        if (const int room = l.text ? find_shared_height(v, e, *l.text) : 0) {
            tool::auto_state shared(l.text->shared_height, room);
            const int content = l.min_content_height;
            layout_width(v, e, l.width);
            l.min_content_height = l.max_content_height = content;  // which hasn't asked for that height
        }
        return l.width;
    }

    bool get_baseline(view& v, element& e, text_line line, int& baseline) const override {
        const text_flow* flow = ensure_lines(v, e);
        // Without lines the caller's value stays untouched.
        if (!flow || !flow->paragraph || flow->paragraph->lines().is_empty()) return false;
        const tool::array<placed_line>& lines = flow->paragraph->lines();
        baseline = int(std::lround((line == text_line::first ? lines.front() : lines.back()).baseline));
        return true;
    }

    // The text of a drawing may stand anywhere in it.
    element& painted_with(view&, element& e) const override {
        element* drawing = e.tag == tag::text && !e.is_synthetic() ? find_svg_root(e) : nullptr;
        return drawing ? *drawing : e;
    }
    void attribute_changed(view& v, element& e, int) const override {
        if (e.tag == tag::text) v.refresh_element(e);
    }

    element* find_element_at(view& v, element& e, gool::point p, int mode) const override {
        if (element* found = layout_flow::find_element_at(v, e, p, mode)) return found;
        // What stands in boxes of its own comes first. The text is then searched in content
        // coordinates, which are the element's plus the content offset.
        return find_in_text(v, e, p + e.layout().content_offset, mode);
    }

    int paginate_content(view& v, element& e, page_break& page) const override {
        text_flow* flow = ensure_lines(v, e);
        return flow && flow->paragraph ? paginate_lines(*flow, page) : 0;
    }

    void draw_content(view& v, element& e, gool::graphics& g, gool::point origin) const override {
        paint_contained(v, e, g, origin, [&](gool::point at) { draw_text(v, e, g, at); });
    }
};

// One object without fields serves the text blocks; what differs between them lies in their layout
// records.
constinit text_layout text_flow_instance;

}  // namespace

const layout_flow& text_flow_object() { return text_flow_instance; }

}  // namespace html

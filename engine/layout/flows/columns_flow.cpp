// "columns": a long text in columns of the same height, side by side.
#include "graphics/drawing_interface.h"
#include "layout/box_fitting.h"
#include "layout/flows/arranged_flow.h"
#include "layout/flows/column_sheets.h"
#include "layout/hit_testing.h"
#include "layout/margin_collapsing.h"
#include "layout/pagination.h"
#include "layout/paint/line_stripes.h"
#include "layout/paint/paint_box.h"
#include "layout/paint/relief_borders.h"
#include "style/length_resolution.h"
#include "style/rare_style.h"
#include "style/style_codes.h"
#include "view/view.h"

#include <climits>

namespace html {

using namespace layout;

namespace {

// Items of the container are either sheets, which are synthetic, or boxes that span all columns.
// Layout cuts the sheets and keeps the pieces in the flow state; drawing, hit testing and paint
// boxes read them from there, because the position of a sheet itself only tells where its first
// piece would start from the left.
class columns_flow final : public arranged_flow {
public:
    int code() const override { return flow_code::columns; }
    std::string_view class_name() const override { return "html.block_columns"; }

    void compute_intrinsic_widths(view&, element&) const override;
    int layout_width(view&, element&, int width) const override;
    int layout_height(view&, element&, int height) const override;
    void draw_items(view&, element&, gool::graphics&, gool::point at) const override;
    element* find_in_item(view&, element& container, element& item, gool::point, int mode) const override;
    gool::rect get_item_paint_box(view&, element& container, element& item) const override;
    int paginate_content(view&, element&, page_break&) const override;
};

// More than anybody can read.
constexpr int most_columns = 1000;

int declared_count(const element& e) {
    // 0 means that no count is declared. Callers turn it into one column or leave the choice to
    // the column width.
    return std::clamp(e.used_style().rare->column_count.or_default(), 0, most_columns);
}

int gap_of(view& v, const element& e, int room) {
    const size_v& gap = e.used_style().border_spacing_x;
    // Without a declared gap it is as wide as the font size.
    return gap.is_defined() ? to_pixels(v, e, gap, axis::horizontal, room)
                            : pixels(v, e, e.used_style().font_size).get_px_x();
}

column_style choose_columns(view& v, const element& e, int room) {
    const rare_box_style& s = *e.used_style().rare;
    const int declared = to_pixels(v, e, s.column_width, axis::horizontal, 0), count = declared_count(e);
    column_style c;
    c.gap = gap_of(v, e, room);
    if (s.column_width.is_definite_length()) {
        // One gap is added to the room because the last column has none after it. Room 700, width
        // 200 and gap 20: 720 / 220 is 3 columns. The divisor is kept at 1 or more for widths and
        // gaps of 0.
        c.count = std::clamp((room + c.gap) / std::max(1, declared + c.gap), 1, most_columns);
        // With both declared, the count is only an upper limit.
        if (count) c.count = std::min(c.count, count);
    } else {
        c.count = std::max(1, count);
    }
    // The columns take up the whole room: (700 - 40) / 3 makes them 220 wide instead of the
    // declared 200. Gaps wider than the room give a width of 0.
    c.width = int(std::max<int64_t>(0, (room - int64_t(c.count - 1) * c.gap) / c.count));
    return c;
}

void columns_flow::compute_intrinsic_widths(view& v, element& e) const {
    layout_record& l = e.layout();
    if (l.has_intrinsic_widths()) return;
    // The base class measures the content as if in one column; below, that is turned into the
    // widths of all columns. The insets are taken off first, so that they aren't multiplied by the
    // count.
    arranged_flow::compute_intrinsic_widths(v, e);
    const rare_box_style& s = *e.used_style().rare;
    const int inner = l.inner_insets().horizontal();
    const int count = std::max(1, declared_count(e));
    const int64_t gaps = int64_t(count - 1) * gap_of(v, e, 0);
    int least = l.min_content_width - inner, most = l.max_content_width - inner;
    if (s.column_width.is_definite_length()) {
        const int width = to_pixels(v, e, s.column_width, axis::horizontal, 0);
        // A declared column width lowers the minimum, since longer content may stick out, and
        // raises the maximum.
        least = std::min(least, width), most = std::max(most, width);
    }
    // What is too narrow for its columns isn't widened by them: they reach out of it.
    l.min_content_width = inner + least;
    constexpr int64_t widest = INT32_MAX / 4;
    // A content width of 200 in 3 columns with gaps of 20 makes 640. The sum is done in 64 bits
    // and capped, so that insets can still be added to it in an int.
    l.max_content_width = inner + std::max(least, int(std::min(int64_t(most) * count + gaps, widest)));
}

// One pass down the container: sheets, and what spans the columns between them.
class column_pass {
public:
    column_pass(view& v, element& e, int room, int room_height)
        : view_(v), element_(e), l_(e.layout()), room_(room), room_height_(room_height), top_(l_.inner_insets().top) {
        sheets_ = new column_sheets;
        // A pass with a given height forgets the paper; one where the content decides takes it
        // over from the record before, which is how paginate_content gets its room to the next
        // layout. The old record stays in the flow state until run() ends.
        if (const column_sheets* before = room_height ? nullptr : column_sheets::of(e)) sheets_->paper = before->paper;
        sheets_->columns = choose_columns(v, e, room);
        sheets_->room_height = room_height;
        // One entry per item, also for those that span the columns, so that the item's index finds
        // its sheet. Theirs stay without pieces.
        sheets_->sheets.resize(size_t(l_.items.size()));
    }

    // Answers the height of everything.
    int run() {
        // Goes through the items from top to bottom. The bottom margin of a spanning box stays out
        // of y until it is known what follows: it collapses with the next spanning box, but is
        // added in full before a sheet or at the end.
        int y = top_;
        element* above = nullptr;
        for (int i = 0; i < l_.items.size(); ++i) {
            tool::handle<element> item = l_.items[i];
            if (!item->has_box()) continue;
            if (!item->is_synthetic()) {
                y = add_spanning(*item, above, y);
                above = item.get();
                continue;
            }
            // A negative margin doesn't pull the sheet up over the spanning box.
            if (above) y += std::max(0, above->layout().margins.bottom);
            above = nullptr;
            y += add_sheet(*item, sheets_->sheets[size_t(i)], y);
        }
        if (above) y += std::max(0, above->layout().margins.bottom);
        // Replaces the record of the last pass only now that all pieces are in the new one.
        l_.flow_state = sheets_;
        l_.content_extent = {l_.inner_insets().left, top_, across_, y};
        return y - top_;
    }

private:
    int add_spanning(element& item, const element* above, int y) {
        layout_record& c = item.layout();
        compute_vertical_insets(view_, item, {room_, 0});
        y += above ? collapse_margins(above->layout().margins.bottom, c.margins.top) : c.margins.top;
        // The width has to be settled before the height is asked for, as the content wraps to it.
        fit_child_horizontally(view_, item, {l_.inner_insets().left, room_}, text_align::left);
        c.y = y + c.outer_insets().top;
        item.set_height(view_, get_used_height(view_, item, {room_, 0}));
        across_ = std::max(across_, c.margin_box().right);
        // Without the bottom margin, which run() deals with.
        return c.border_box().bottom;
    }

    int add_sheet(element& item, column_sheets::sheet& sheet, int y) {
        const column_style& c = sheets_->columns;
        // The sheet is first laid out uncut, one column wide and as high as its content, because
        // the cuts are looked for in the finished layout.
        item.set_width(view_, c.width);
        item.set_height(view_, get_used_height(view_, item, {c.width, 0}));
        item.set_layout_position(l_.inner_insets().left, y);
        // What the boxes above have left of a given height, at least 1 even if they used up
        // everything. Without a given height there is no limit.
        const int height = item.layout().height, left = room_height_ ? std::max(1, room_height_ - (y - top_)) : INT_MAX;
        // An empty sheet gets no pieces and takes no height.
        if (height <= 0) return 0;
        const column_cuts cuts(view_, item, height);
        int used = 0;
        // Without paper the loop is skipped; with it, it ends only by the return below. Each round
        // fills the columns down to the end of one sheet of paper and goes on at the next from
        // where the last column stopped.
        for (int from = 0; sheets_->paper.first;) {
            // With 300 left on the first sheet of paper and 1000 on the others, 200 are left at
            // 100, 1000 at 300 and 800 at 500.
            const int room_on_page = std::max(1, sheets_->paper.below(y + used - top_));
            const column_run run = cuts.fill(room_on_page, from, c.count);
            // If even the first piece is too high for the rest of this paper, the columns start on
            // the next one. On a full sheet of paper it is accepted anyway, or the loop would skip
            // forever.
            const bool has_room =
                run.columns.front().height() <= room_on_page || room_on_page == sheets_->paper.further;
            if (!has_room) {
                used += room_on_page;
                continue;
            }
            // The last of the paper: what remains is spread evenly over the columns instead of
            // filling the first ones to the bottom.
            if (run.end >= height) return used + add_pieces(sheet, cuts.balance(c.count, room_on_page, from), y + used);
            add_pieces(sheet, run, y + used);
            used += room_on_page;
            from = run.end;
        }
        const bool fills = element_.used_style().rare->column_fill == column_fill::auto_;
        // Filling needs a height to fill; where the content decides, the height of the whole sheet
        // is used. Otherwise the columns are balanced within what is left.
        column_run run = fills ? cuts.fill(room_height_ ? left : height) : cuts.balance(c.count, left);
        // The lines between columns are as long as the box is high.
        const int own_height = run.height;
        const bool is_last = l_.items.back() == &item;
        const bool is_given = room_height_ && !element_.used_style().height.is_undefined_or_auto();
        // Only the height stored with the pieces is stretched, which paint_rules uses. The answer
        // stays the content's own height, so the container's extent doesn't grow.
        if (is_last && is_given) run.height = left;
        add_pieces(sheet, run, y);
        return own_height;
    }

    int add_pieces(column_sheets::sheet& sheet, const column_run& run, int y) {
        const column_style& c = sheets_->columns;
        const bool from_right = element_.used_style().direction == direction::rtl;
        int before = 0;
        for (const stretch& part : run.columns) {
            // In a room of 640 with columns of 200 and gaps of 20, the pieces stand at 0, 220 and
            // 440, or from right to left at 440, 220 and 0. More pieces than columns simply go on
            // in the same direction, outside the room.
            const int x = l_.inner_insets().left + (from_right ? room_ - c.width - before : before);
            sheet.pieces.push_back({part, {x, y}, run.height});
            across_ = std::max(across_, x + c.width);
            before += c.width + c.gap;
        }
        return run.height;
    }

    view& view_;
    element& element_;
    layout_record& l_;
    const int room_, room_height_;  // 0 where the content decides
    const int top_;
    int across_ = 0;
    tool::handle<column_sheets> sheets_;
};

// Of the content, as far as the style tells; 0 where it doesn't.
int get_room_height(view& v, element& e) {
    const style& s = e.used_style();
    int height = get_fixed_height(v, e);
    // A maximum height alone limits the columns just like a fixed one, and the smaller of both
    // counts. The insets are subtracted here, so they must have been computed before.
    if (s.max_height.is_definite_length()) {
        const int most = to_pixels(v, e, s.max_height, axis::vertical, 0) - e.layout().inner_insets().vertical();
        height = height ? std::min(height, most) : most;
    }
    return std::max(0, height);
}

int columns_flow::layout_width(view& v, element& e, int) const {
    layout_record& l = e.layout();
    compute_intrinsic_widths(v, e);
    compute_horizontal_insets(v, e, get_container_size(v, e));
    const int room = get_client_box(v, e).width() - l.inner_insets().horizontal();
    // Has to come before get_room_height, which takes these insets off the maximum height.
    compute_vertical_insets(v, e, {room, 0});
    const int height = column_pass(v, e, room, get_room_height(v, e)).run();
    return l.min_content_height = l.max_content_height = l.inner_insets().vertical() + height;
}

int columns_flow::layout_height(view& v, element& e, int height) const {
    layout_record& l = e.layout();
    l.height = height;
    const int client_height = get_client_box(v, e).height();
    // The same height as last time needs no new cuts.
    if (client_height == l.laid_out_height) return l.width;
    l.laid_out_height = client_height;
    // A share of the container's height is known only now.
    const style& s = e.used_style();
    const int room = client_height - l.inner_insets().vertical();
    const column_sheets* sheets = column_sheets::of(e);
    // The columns are cut again only if the height is a share or a spring, or leaves less than the
    // content needs. A box that just got higher keeps its pieces.
    const bool is_given = s.height.is_share() || s.height.is_flex() || height < gool::or_zero(l.min_content_height);
    if (sheets && is_given && room != sheets->room_height)
        column_pass(v, e, get_client_box(v, e).width() - l.inner_insets().horizontal(), room).run();
    return l.width;
}

// Only now it is known where the sheets of paper end: all is laid out once more for them.
int columns_flow::paginate_content(view& v, element& e, page_break& page) const {
    column_sheets* all = column_sheets::of(e);
    const layout_record& l = e.layout();
    // The content begins below the upper insets; the bottom is that of the whole box.
    const int top = page.content_top + l.inner_insets().top, bottom = page.content_top + l.height;
    // Only the page on which the content begins decides, and only where the content sets the
    // height.
    const bool begins_here = all && !all->room_height && top >= page.top && top < page.end;
    // Nothing to do if all fits on this page and was never cut for paper. Once it was, the room is
    // checked again, because the container may have moved since.
    if (!begins_here || (bottom <= page.bottom + 1 && !all->paper.first)) return 1;
    // On a page from 0 to 999, content that begins at 700 gets 300 first and 1000 on each further
    // page.
    const paper_room room = {page.bottom + 1 - top, page.bottom + 1 - page.top};
    // Asks for a new layout only if the room differs from the one already used; otherwise layout
    // and pagination would call for each other endlessly.
    if (std::exchange(all->paper, room) == room) return 1;
    v.request_relayout(e);
    page.has_moved = true;
    return 1;
}

// ---- What is seen of it

void paint_rules(view& v, const element& e, gool::graphics& g, gool::point at, const column_sheets& all) {
    const rare_box_style& s = *e.used_style().rare;
    // Without a style there is no line, whatever width or color is declared.
    if (const int style = s.column_rule_style.or_default(); !style || style == border_style::hidden) return;
    const size_v& declared = s.column_rule_width;
    const int width = pixels(v, e, declared.is_defined() ? declared : size_v(length_keyword::medium)).get_px_x();
    const bool has_color = s.column_rule_color.is_defined() && !s.column_rule_color.is_current();
    const gool::color color = (has_color ? s.column_rule_color : e.used_style().color).to_color();
    for (const column_sheets::sheet& sheet : all.sheets) {
        for (size_t i = 1; i < sheet.pieces.size(); ++i) {
            if (sheet.pieces[i].at.y != sheet.pieces[i - 1].at.y) continue;  // on another sheet of paper
            // The smaller x is the left one of the two columns in either direction. With columns
            // of 200 at 0 and 220 and a line of 2, it starts at 200 + (20 - 2) / 2 = 209, in the
            // middle of the gap. A line wider than the gap reaches into both columns.
            const int left = std::min(sheet.pieces[i - 1].at.x, sheet.pieces[i].at.x) + all.columns.width;
            const int x = at.x + left + (all.columns.gap - width) / 2, y = at.y + sheet.pieces[i].at.y;
            const gool::rect rule = {x, y, x + width, y + sheet.pieces[i].height};
            if (!is_relief(s.column_rule_style)) {
                paint_stripe(g, color.to_argb(), rule, true, s.column_rule_style);
                continue;
            }
            // Styles with light and shade are drawn as the one border of a box that is just as
            // wide as the line.
            paint_relief(g, {border_look{s.column_rule_style, color}}, rule, {width, 0, 0, 0}, {});
        }
    }
}

void columns_flow::draw_items(view& v, element& e, gool::graphics& g, gool::point at) const {
    // The handle holds on to this record while the items draw, even if the flow state gets another
    // one meanwhile.
    const tool::handle<column_sheets> all(column_sheets::of(e));
    if (!all) return;
    paint_rules(v, e, g, at, *all);
    for (const tool::handle<element>& item : tool::array<tool::handle<element>>(e.layout().items)) {
        if (!is_column_sheet(*item)) {
            item->draw(v, g, at + gool::point{item->layout().x, item->layout().y});
            continue;
        }
        // The whole sheet is drawn once for each piece, moved so that the part stands in its
        // column, and clipped to that part. If the second piece shows 400 to 800 at x 220, the
        // sheet is drawn 220 to the right and 400 up.
        all->each_piece(*item, [&](const gool::rect& part, gool::point place) {
            // Pieces outside the current clip are skipped, which saves drawing the sheet again for
            // columns out of view.
            const gool::rect visible = part.translated(at + place).intersect(g.clip_box);
            if (visible.is_empty()) return;
            gool::clip_guard clip(g, visible);
            item->draw(v, g, at + place);
        });
    }
}

element* columns_flow::find_in_item(view& v, element& e, element& item, gool::point p, int mode) const {
    if (!is_column_sheet(item)) return arranged_flow::find_in_item(v, e, item, p, mode);
    element* found = nullptr;
    const tool::handle<column_sheets> all(column_sheets::of(e));
    if (!all) return found;
    all->each_piece(item, [&](const gool::rect& part, gool::point place) {
        // The parts are very wide bands, so a point can lie in those of several columns; the first
        // piece in which something is found wins. Subtracting the place turns the point into one
        // on the sheet.
        if (!found && is_pixel_of(part, p - place)) found = find_in_child(v, item, place, p, mode);
    });
    return found;
}

gool::rect columns_flow::get_item_paint_box(view& v, element& e, element& item) const {
    if (!is_column_sheet(item)) return arranged_flow::get_item_paint_box(v, e, item);
    const gool::point scrolled = e.layout().content_offset;
    // place_in_columns works in scrolled coordinates, so the scroll offset is applied before it
    // and taken back after.
    const gool::rect box = get_placed_paint_box(v, item).translated(gool::point() - scrolled);
    return place_in_columns(e, item, box).translated(scrolled);
}

}  // namespace

const layout_flow& columns_flow_object() {
    // One object serves all containers. It has no fields; what belongs to a container is in its
    // layout record.
    static constinit columns_flow flow;
    return flow;
}

}  // namespace html

/*
 * Ties a terminal screen to an element of the page. Output goes through take_output to the parser,
 * which changes the screen, and show_soon is called after such changes. Rows and columns come from
 * the page's settings, or on_size derives them from the room and hands them to fit. The caret is
 * no part of the text: caret_box finds its place from the cells before the cursor, and
 * draw_foreground paints it over the line, while focus and a timer switch caret_. Without a
 * screen, calls that would change it answer false.
 */
#include "controls/terminal/terminal_control.h"

#include "controls/shared/settings.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/text_lines.h"
#include "graphics/drawing_interface.h"
#include "graphics/font.h"
#include "layout/layout_record.h"
#include "layout/text/caret_geometry.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "style/style_bag.h"
#include "view/events/script_members.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

#include <cmath>

namespace html::behavior {

namespace {

constexpr int most_lines = 3000, usual_rows = 24, usual_columns = 80, least_columns = 40, caret_timer = 0;
constexpr int earlier_lines = 512;  // that can be scrolled to, unless the page says how many rows there are

int count_setting(const element& e, const char* name, int otherwise) {
    return int(std::clamp<double>(number_setting(e, attr::id_of_name(name)).value_or(otherwise), 0, most_lines));
}

}  // namespace

bool terminal_ctl::fit(view& v, element& e, int rows, int columns) {
    screen_.keep_earlier(e.has_attribute(attr::rows) ? 0 : earlier_lines);
    if (!screen_.resize(rows, columns)) return false;
    show_soon(v);
    return true;
}

bool terminal_ctl::attached(view& v, element& e) {
    element_ = &e;
    // Posted, so that handlers of the bell don't run while the parser is in the middle of its
    // bytes.
    parser_.bell = [this, &v] {
        event_behavior rings(element_, element_, behavior_code::named);
        rings.custom_name = u"bell";
        v.post_event(rings, true);
    };
    fit(v, e, count_setting(e, "rows", usual_rows), count_setting(e, "columns", usual_columns));
    return true;
}

void terminal_ctl::detached(view*, element&) {
    element_ = nullptr;
    screen_ = {};
    shown_.clear();
}

// ---- The caret

// Wide characters come from other fonts, and have widths of their own.
gool::rect terminal_ctl::caret_box(view& v) const {
    if (!has_screen()) return {};
    element* line = line_element(screen_.earlier() + screen_.cursor.row);
    if (!line || !line->has_children()) return {};
    std::u16string before;
    const auto& cells = screen_.at(screen_.cursor.row).cells;
    // A column is no index into the text: how many characters a cell adds is up to append_cell.
    for (int i = 0; i < screen_.cursor.column; ++i) append_cell(before, cells[size_t(i)]);
    node& text = *line->children()[0];
    // The line's text may end before the cursor. With 5 characters and the cursor at column 8,
    // missing is 3: the edge is taken behind the 5th character, and 3 widths of a zero are added.
    const int missing = std::max(0, int(before.size()) - int(text.chars().length()));
    const float width = v.get_font(line->used_style(v)).get_zero_width();
    const gool::point corner = element_->position_in_view(v), start = line->position_in_view(v) - corner;
    const gool::rect edge = html::get_caret_rect(v, {&text, int(before.size()) - missing});
    const int left = (edge.is_empty() ? start.x : edge.left - corner.x) + int(std::lround(width * float(missing)));
    return {left, start.y, left + int(std::lround(width)), start.y + line->layout().height};
}

void terminal_ctl::refresh_caret(view& v) { v.refresh_element(*element_, caret_box(v)); }

bool terminal_ctl::handle_focus(view& v, element& e, event_focus& f) {
    if (f.is_sinking() || !element_) return false;
    // A request for something within the terminal is turned to the terminal itself.
    if (f.code() == focus_code::request && f.target != &e) return f.target = &e, true;
    if (f.target != &e || (f.code() != focus_code::got && f.code() != focus_code::lost)) return false;
    // A read-only terminal shows its caret too, but takes no text and gets no blinking.
    const bool is_live = f.code() == focus_code::got && !e.is_read_only();
    constexpr int blink_ms = 500;
    caret_ = f.code() == focus_code::got ? caret::on : caret::none;
    f.takes_text = is_live && !e.has_attribute(attr::noime);
    e.set_timer(is_live ? blink_ms : 0, caret_timer);
    refresh_caret(v);
    return false;
}

bool terminal_ctl::on_timer(view& v, element&, int id) {
    // A tick that comes after the focus has gone must not bring the caret back.
    if (id != caret_timer || caret_ == caret::none) return false;
    caret_ = caret_ == caret::on ? caret::off : caret::on;
    refresh_caret(v);
    return true;
}

// The room that is too low for another row would show a part of the last earlier line.
void terminal_ctl::cover_cut_line(view& v, gool::graphics& g, gool::point at) const {
    const element* first = screen_.earlier() ? line_element(screen_.earlier()) : nullptr;
    if (!first || reads_earlier_lines(v)) return;
    const gool::rect room = layout::get_client_box(v, *element_);
    // With 100 pixels of room, 6 rows of 16 and the view scrolled to the end, the first row of the
    // screen begins at 4, and the 4 pixels above it are filled.
    const int top = first->layout().y - get_scroll_position(*element_).y;
    const gool::color background = element_->used_style(v).background_color.to_color();
    if (top > 0) g.fill_rect(background.to_argb(), gool::rect{room.left, room.top, room.right, top}.translated(at));
}

// In the contrary colours: the letter below it shows.
bool terminal_ctl::draw_foreground(view& v, element&, gool::graphics& g, gool::point at) {
    if (has_screen()) cover_cut_line(v, g, at);
    if (caret_ != caret::on || !has_screen()) return false;
    g.push_state();
    // Difference with white turns a channel c into 255 - c, so a black letter on white becomes
    // white on black. The state is pushed and popped, as the mode would stay on for later drawing.
    g.set_composite(gool::composite::difference);
    g.set_fill_color(gool::color(255, 255, 255).to_argb());
    // Cut to the client box, as a caret that is scrolled out of sight would otherwise be painted
    // outside it.
    const gool::rect seen = caret_box(v).intersect(layout::get_client_box(v, *element_));
    g.rectangle(seen.translated(at).to_rectf(), gool::paint_mode::fill);
    g.pop_state();
    return false;
}

// ---- Sizes

bool terminal_ctl::intrinsic_width(view& v, element& e, int& width) {
    const int columns = count_setting(e, "columns", usual_columns);
    // Rounded up, or on_size would lose a column: 80 columns of 7.23 need 578.4 pixels, and 578
    // would hold only 79.
    width = gool::whole_pixels(std::ceil(v.get_font(e.used_style(v)).get_zero_width() * float(columns)));
    return true;
}

// Of one line. They are all alike, if not by the page's own style.
static int line_height(view& v, element& e) {
    // A line that is laid out gives its real height; before that, the style has to do. The result
    // is never 0, as on_size divides by it.
    if (const element* first = e.first_element(); first && first->layout().height) return first->layout().height;
    const int font_size = int(v.get_font(e.used_style(v)).description().size);
    return std::max(1, pixels(v, e, e.used_style(v).line_height, font_size, font_size).get_px_y());
}

bool terminal_ctl::intrinsic_height(view& v, element& e, int& height) {
    height = gool::whole_pixels(double(count_setting(e, "rows", usual_rows)) * line_height(v, e));
    return true;
}

// As many rows and columns as there is room for, unless the page says how many.
void terminal_ctl::on_size(view& v, element& e) {
    if (!has_screen()) return;
    // Pending changes come first, as the sizes below are read from the layout.
    v.flush_updates();
    if (!e.has_box()) return;
    const gool::rect room = layout::get_client_box(v, e).deflated(e.layout().inner_insets());
    const float width = std::max(1.f, v.get_font(e.used_style(v)).get_zero_width());
    // A room 400 pixels high with lines of 16 gives 25 rows; 300 pixels at a width of 8 would give
    // 37 columns, which are raised to 40.
    const int rows = count_setting(e, "rows", std::max(2, room.height() / line_height(v, e)));
    const int columns = count_setting(e, "columns", std::max(least_columns, int(float(room.width()) / width)));
    if (rows != screen_.rows() || columns != screen_.columns()) fit(v, e, rows, columns);
}

// ---- Scripts

bool terminal_ctl::take_output(view& v, tool::bytes bytes) {
    if (!has_screen()) return false;
    parser_.read({bytes.data(), bytes.size()});
    show_soon(v);
    return true;
}

tool::value terminal_ctl::write(view& v, element&, arguments given) {
    const tool::value data = given.is_empty() ? tool::value() : given[0];
    const tool::string text = data.to_string_utf8();
    const tool::bytes bytes = data.is_string() ? bytes_of(text) : data.get_bytes();
    // An empty string is accepted, while anything else without bytes answers false.
    return (data.is_string() || bytes.data()) && take_output(v, bytes);
}

// Whoever starts a program tells it how much room there is, at once.
tool::value terminal_ctl::get_rows(view& v, element& e) { return on_size(v, e), screen_.rows(); }
tool::value terminal_ctl::get_columns(view& v, element& e) { return on_size(v, e), screen_.columns(); }

tool::value terminal_ctl::read(view&, element&, arguments given) {
    auto number = [&](size_t i, int otherwise) { return i < given.size() ? given[i].get_int(otherwise) : otherwise; };
    // Without arguments it reads from the cursor to the end of its row.
    const int row = number(0, screen_.cursor.row), column = number(1, screen_.cursor.column);
    if (row < 0 || row >= screen_.rows() || column < 0 || column >= screen_.columns()) return {};
    std::u16string characters;
    const auto& cells = screen_.at(row).cells;
    for (size_t i = size_t(column); i < cells.size(); ++i) append_cell(characters, cells[i]);
    // The third argument counts characters of the result, not cells.
    return tool::ustring(tool::wchars(characters).sub_range(0, number(2, int(characters.size()))));
}

tool::value terminal_ctl::resize(view& v, element& e, arguments given) {
    if (!has_screen() || given.size() < 2) return false;
    const int rows = std::min(given[0].get_int(), most_lines), columns = std::min(given[1].get_int(), most_lines);
    if (rows < 2 || columns < 2) return false;
    // Written to the attributes, so that on_size finds 30 and 100 after resize(30, 100) and
    // doesn't go back to what the room allows. With the rows given, fit also keeps no earlier
    // lines.
    e.set_attribute(attr::rows, tool::wformat("%d", rows), &v);
    e.set_attribute(attr::id_of_name("columns"), tool::wformat("%d", columns), &v);
    return fit(v, e, rows, columns);
}

tool::value terminal_ctl::clear(view& v, element&, arguments) {
    if (!has_screen()) return false;
    // Through the parser, so that a sequence that is half read is forgotten as well.
    parser_.reset();
    show_soon(v);
    return true;
}

tool::value terminal_ctl::move_caret(view& v, element&, arguments given) {
    if (!has_screen() || given.size() < 2) return false;
    // Counted from 0, unlike in sequences: moveCaret(4, 9) goes where ESC [ 5;10H does.
    screen_.move_to(given[0].get_int(), given[1].get_int());
    show_soon(v);
    return true;
}

const script_members* terminal_ctl::members() const {
    // Both tables are static, as the caller gets a pointer to them that outlives this call.
    static constexpr script_member rows[] = {
        script_method<&terminal_ctl::write>("write"),
        script_method<&terminal_ctl::read>("read"),
        script_method<&terminal_ctl::resize>("resize"),
        script_method<&terminal_ctl::clear>("clear"),
        script_method<&terminal_ctl::move_caret>("moveCaret"),
        script_property<&terminal_ctl::get_rows>("rows"),
        script_property<&terminal_ctl::get_columns>("columns"),
        script_property<&terminal_ctl::get_caret_row>("caretRow"),
        script_property<&terminal_ctl::get_caret_column>("caretColumn"),
    };
    static constexpr script_members all{"terminal", {rows, std::size(rows)}};
    return &all;
}

}  // namespace html::behavior

// The elements in which a terminal shows its screen and the lines above it.
#include "controls/terminal/terminal_control.h"
#include "foundation/text_convert.h"
#include "foundation/text_lines.h"
#include "layout/layout_record.h"
#include "style/style_bag.h"
#include "view/scrolling/scroll_commands.h"
#include "view/scrolling/scroll_context.h"
#include "view/view.h"

namespace html::behavior {

// However many pieces come meanwhile.
void terminal_ctl::show_soon(view& v) {
    if (std::exchange(will_show_, true)) return;
    v.post([this, keep = tool::handle<ctl>(this), &v] {
        const call_scope call(*this);  // a new line may bring another style, without this behavior
        will_show_ = false;
        if (element_ && has_screen()) show(v);
    });
}

namespace {

// What is none becomes U+FFFD.
void append_character(std::u16string& text, char32_t c) {
    constexpr char32_t broken = 0xFFFD, last = 0x10FFFF;
    const bool is_one = c <= last && (c < 0xD800 || c > 0xDFFF) && (c & 0xFFFE) != 0xFFFE;
    tool::append_codepoint(text, is_one ? c : broken);
}

// Up to the last cell that differs from an empty one.
int used_length(const terminal_screen::line& l) {
    size_t length = l.cells.size();
    while (length && l.cells[length - 1] == terminal_screen::cell()) --length;
    return int(length);
}

// A cell that looks like no other has no mark.
mark_set marks_of(cell_look look) {
    static constexpr const char* colors[cell_look::color_count] = {"",     "black",   "red",  "green", "yellow",
                                                                   "blue", "magenta", "cyan", "white"};
    static constexpr struct {
        uint32_t bit;
        const char* name;
    } switches[] = {{cell_look::blink, "blink"},
                    {cell_look::bold, "bold"},
                    {cell_look::dim, "dim"},
                    {cell_look::invisible, "invisible"},
                    {cell_look::underline, "underline"},
                    {cell_look::strikethrough, "strikethrough"},
                    {cell_look::inverse, "inverse"}};
    mark_set marks;
    for (const auto& s : switches) {
        if (look.has(s.bit)) marks.add(mark_registry::id_of(s.name));
    }
    constexpr uint8_t black = 1, white = 8;
    if (look.has(cell_look::inverse))
        look = {0, look.background ? look.background : black, look.foreground ? look.foreground : white};
    if (look.foreground) marks.add(mark_registry::id_of(colors[look.foreground]));
    if (look.background) marks.add(mark_registry::id_of(tool::string("background-") + colors[look.background]));
    return marks;
}

}  // namespace

void terminal_ctl::append_cell(std::u16string& text, const terminal_screen::cell& cell) {
    if (cell.character) append_character(text, cell.character);
    if (cell.accent) append_character(text, cell.accent);
}

void terminal_ctl::show_line(view& v, element& shown, const terminal_screen::line& line, int length) {
    std::u16string characters;
    std::vector<mark_set> marks;
    cell_look look;
    mark_set its_marks;
    for (int i = 0; i < length; ++i) {
        const terminal_screen::cell& cell = line.cells[size_t(i)];
        if (!(cell.look == look)) its_marks = marks_of(look = cell.look);
        append_cell(characters, cell);
        marks.resize(characters.size(), its_marks);
    }
    node& text = *shown.children()[0];
    text.set_text(characters, &v);
    for (size_t i = 0; i < marks.size(); ++i) text.set_marks(&v, int(i), marks[i]);
    v.request_full_relayout(shown);
}

// Scripts can change the elements, too.
bool terminal_ctl::has_its_lines() const {
    const auto is_line = [](const tool::handle<node>& n) {
        const element* e = n->as_element();
        return e && e->child_count() == 1 && e->children()[0]->is_text();
    };
    const auto lines = element_->children();
    return lines.size() == shown_.size() && std::all_of(lines.begin(), lines.end(), is_line);
}

// Lines that have moved take their elements along; of the others, only those that have changed are written.
void terminal_ctl::show(view& v) {
    const bool follows = std::exchange(has_typed_, false) || !reads_earlier_lines(v);
    const int earlier = screen_.earlier();
    if (!has_its_lines()) {
        element_->remove_children(0, element_->child_count(), &v);
        shown_.clear();
    }
    // The screen fills the room, so that none of the earlier lines is seen with it.
    int rows = screen_.rows();
    while (!earlier && rows > 1 && !used_length(screen_.at(rows - 1))) --rows;
    const int count = earlier + std::min(screen_.rows(), std::max(rows, screen_.cursor.row) + 1);
    for (int i = 0; i < count; ++i) {
        terminal_screen::line& line = screen_.at(i - earlier);
        const auto known = std::find(shown_.begin() + std::min(size_t(i), shown_.size()), shown_.end(), line.number);
        if (known == shown_.end()) {
            const tool::handle<element> fresh = new element(tag::text);
            fresh->append_child(new text);
            element_->insert_child(i, fresh, &v);
            shown_.insert(shown_.begin() + i, line.number);
            line.has_changed = true;
        } else if (const int at = int(known - shown_.begin()); at > i) {
            element_->remove_children(i, at, &v);
            shown_.erase(shown_.begin() + i, known);
        }
        if (std::exchange(line.has_changed, false))
            show_line(v, *line_element(i), line, std::min(used_length(line), screen_.columns()));
    }
    element_->remove_children(count, element_->child_count(), &v);
    shown_.resize(size_t(count));
    v.post_event(event_behavior(element_, element_, behavior_code::change, 0), true);

    const terminal_screen::place caret{earlier + screen_.cursor.row, screen_.cursor.column};
    if (follows) {
        bring_into_view(v, *line_element(earlier ? count - 1 : caret.row), false, false);
        if (!element_) return;
        // What people see there isn't to go up with the lines that are dropped above it.
        set_scroll_position(v, *element_, get_scroll_position(*element_));
    }
    if (std::exchange(shown_caret_, caret) == caret) return;
    v.refresh_element(*element_);  // where the caret was, nothing else may have changed
    constexpr int moved_by_terminal = 45037;
    v.post_event(event_behavior(element_, element_, behavior_code::selection_change, moved_by_terminal), true);
}

element* terminal_ctl::line_element(int index) const {
    const auto lines = element_->children();
    return size_t(index) < lines.size() ? lines[size_t(index)]->as_element() : nullptr;
}

// People have scrolled up: new lines don't scroll the terminal down until somebody types. While it still glides, the
// place counts to which it goes.
bool terminal_ctl::reads_earlier_lines(view& v) const {
    if (!screen_.earlier()) return false;
    const scroll_info all = get_scroll_info(v, *element_);
    const element* last = line_element(element_->child_count() - 1);
    const int below = all.content.bottom - get_scroll_target(*element_).y - all.page.height;
    return last && below > last->layout().height;
}

bool terminal_ctl::handle_key(view&, element&, event_key& k) {
    if (k.code_word == event_key::down) has_typed_ = true;
    return false;
}

}  // namespace html::behavior

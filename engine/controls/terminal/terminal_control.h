// An element as the screen of a terminal: scripts write to it what a program has written.
#pragma once

#include "controls/selection/blinking_caret.h"
#include "controls/terminal/escape_parser.h"
#include "view/events/behavior.h"

namespace html::behavior {

// Each line is a TEXT element. Looks are marks on its characters, so that style sheets choose fonts and colours.
class terminal_ctl final : public ctl {
public:
    terminal_ctl() : ctl(all_but_size | size) {}
    tool::string name() const override { return "terminal"; }
    int control_type() const override { return 40; }
    const script_members* members() const override;

    // What a program has written, in pieces of any length. It is seen with the next update.
    bool take_output(view&, tool::bytes);

    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool on_timer(view&, element&, int id) override;
    void on_size(view&, element&) override;
    bool intrinsic_width(view&, element&, int&) override;
    bool intrinsic_height(view&, element&, int&) override;
    bool draw_foreground(view&, element&, gool::graphics&, gool::point) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_key(view&, element&, event_key&) override;
    bool get_value(view&, element&, tool::value&) override { return true; }
    bool set_value(view&, element&, const tool::value&) override { return true; }

private:
    using arguments = tool::slice<tool::value>;
    tool::value write(view&, element&, arguments);
    tool::value read(view&, element&, arguments);
    tool::value resize(view&, element&, arguments);
    tool::value clear(view&, element&, arguments);
    tool::value move_caret(view&, element&, arguments);
    tool::value get_rows(view&, element&);
    tool::value get_columns(view&, element&);
    tool::value get_caret_row(view&, element&) { return screen_.cursor.row; }
    tool::value get_caret_column(view&, element&) { return screen_.cursor.column; }

    bool has_screen() const { return screen_.rows(); }
    bool fit(view&, element&, int rows, int columns);

    // ---- terminal_lines.cpp
    static void append_cell(std::u16string&, const terminal_screen::cell&);
    void show_soon(view&);
    bool has_its_lines() const;
    element* line_element(int index) const;  // the earlier ones first
    bool reads_earlier_lines(view&) const;
    void show(view&);
    void show_line(view&, element&, const terminal_screen::line&, int length);

    void cover_cut_line(view&, gool::graphics&, gool::point) const;
    gool::rect caret_box(view&) const;
    void refresh_caret(view&);

    element* element_ = nullptr;
    terminal_screen screen_;
    escape_parser parser_{screen_};
    std::vector<unsigned> shown_;  // the numbers of the lines whose elements are there
    terminal_screen::place shown_caret_;
    bool will_show_ = false;
    bool has_typed_ = false;  // since it was shown
    enum class caret { none, off, on } caret_ = caret::none;
};

}  // namespace html::behavior

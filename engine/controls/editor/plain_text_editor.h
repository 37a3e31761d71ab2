// Editors for plain text: each line is an element of its own, with one text.
#pragma once

#include "controls/editor/rich_text_editor.h"
#include "controls/editor/text_file.h"
#include "net/request.h"

namespace html::behavior {

class plaintext_ctl final : public htmlarea_ctl {
public:
    tool::string name() const override { return "plaintext"; }
    int control_type() const override { return 40; }
    bool is_rich_text() const override { return false; }
    const script_members* members() const override;

    // ---- plain_text_editor.cpp: the lines
    bool attached(view&, element&) override;
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool get_text(element&, tool::ustring&) override;  // with CR LF between the lines
    bool set_text(view&, element&, tool::wchars) override;
    bool set_html(view&, element&, tool::bytes) override;  // the markup is the text
    bool is_empty(element&, bool&) override;

    // ---- plain_text_files.cpp
    // False when there is nothing. What a server has comes later: the element hears of it as "load" or "error".
    bool load(view&, element&, const tool::string& url);
    // False, or an error text, when the file is as it was.
    tool::value save(view&, element&, const tool::string& url);
    bool on_data_arrived(view&, element&, request&) override;

    // ---- plain_text_members.cpp: what scripts and hosts call
    bool on_method_call(view&, element&, method_call&) override;

protected:
    bool put_text(view&, range_action&, const bookmark_range&, tool::wchars) override;
    bool put_break(view&, range_action&, const bookmark_range&) override;
    bool put_data(view&, range_action&, const bookmark_range&, clipboard::data&) override;
    bool is_spell_checked() const override;
    bool press_tab(view&, unsigned modifiers) override;  // line_indentation.cpp
    tool::handle<clipboard::data> selected_data(view&) override;
    void load_source(view&, element&) override {}

private:
    using lines = tool::array<tool::handle<node>>;

    int line_count() const;
    text* line_at(int index) const;  // null where a script has put something else
    bookmark place_in_line(int index, int offset) const;
    bookmark find_place(tool::wchars text, int offset) const;
    tool::value offset_of(const bookmark&) const;
    lines make_lines(tool::wchars) const;
    lines lines_of(const tool::array<tool::ustring>&) const;
    tool::ustring joined_lines(bool as_in_file) const;
    tool::ustring selected_lines() const;  // also the empty ones
    bookmark make_place(view&, range_action&, const bookmark&);
    bookmark cut_line(view&, range_action&, const bookmark&);
    bool indent_lines(view&, int first, int last, bool outwards);
    bool change_lines(view&, const char16_t* step, int from, int removed, const lines& inserted);

    tool::value select_everything(view&, element&, arguments);
    tool::value select_range(view&, element&, arguments);
    tool::value insert_line(view&, element&, arguments);
    tool::value remove_line(view&, element&, arguments);
    tool::value append_line(view&, element&, arguments);
    tool::value load_file(view&, element&, arguments);
    tool::value save_file(view&, element&, arguments);
    tool::value get_content(view&, element&);
    void set_content(view&, element&, const tool::value&);
    tool::value get_line_count(view&, element&);
    tool::value get_selection_start(view&, element&);
    tool::value get_selection_end(view&, element&);
    tool::value get_selection_text(view&, element&);
    static tool::value get_line(ctl&, view&, element&, int index);
    static void set_line(ctl&, view&, element&, int index, const tool::value&);
    tool::value place_as_value(const bookmark&) const;

    text_file_form form_;
    tool::handle<request> load_;  // the last one that was asked for
};

}  // namespace html::behavior

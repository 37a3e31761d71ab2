// Editors for rich text: people write, format and paste in what an element holds, and take it back.
#pragma once

#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/commands/span_formatting.h"
#include "controls/editor/core/undo_history.h"
#include "controls/frames/document_replacement.h"
#include "controls/selection/blinking_caret.h"
#include "controls/selection/direction_keys.h"
#include "controls/selection/selectable.h"
#include "platform/exchange/clipboard_items.h"

namespace html::behavior {

// What is edited is the element's own content, or a page of its own that the element holds.
class htmlarea_ctl : public html_selection_ctl {
public:
    // ---- rich_text_editor.cpp: the control and its content
    tool::string name() const override { return "htmlarea"; }
    int control_type() const override { return 20; }
    bool attached(view&, element&) override;
    void detached(view*, element&) override;
    bool get_value(view&, element&, tool::value&) override;  // the markup
    bool set_value(view&, element&, const tool::value&) override;
    bool get_text(element&, tool::ustring&) override;
    bool set_text(view&, element&, tool::wchars) override;
    bool set_html(view&, element&, tool::bytes) override;
    bool is_empty(element&, bool&) override;
    bool handle_behavior_event(view&, element&, event_behavior&) override;

    virtual bool is_rich_text() const { return true; }  // or else lines of plain text
    bool is_editable() const;
    // Where writing begins. An element that holds nothing gets a line for it.
    virtual bookmark find_first_place(view&);

    undo_history history{*this};
    pending_spans pending;  // formats that were chosen for what is typed next

    // ---- content_loading.cpp: a page of its own
    void on_attribute_change(view&, element&, int attribute) override;
    bool on_request(view&, element&, request&) override;
    bool on_data_arrived(view&, element&, request&) override;

    // ---- script_interface.cpp
    const script_members* members() const override;

    // ---- command_table.cpp
    bool handle_command(view&, element&, event_command&) override;

    // ---- typing.cpp. Whatever changes the text does it as a step of the history, by a function that gets the range to
    // work on: what is selected, or the caret. What is to take the place of selected cells finds them empty, and the
    // first one as its range.
    using change = std::function<bool(range_action&, const bookmark_range&)>;
    bool edit(view&, const char16_t* step, const change&);
    bool replace(view&, const char16_t* step, const change&);
    bool undo(view&);
    bool redo(view&);
    bool write(view&, tool::wchars);
    bool begin_paragraph(view&);
    bool delete_next(view&);
    bool delete_previous(view&);
    bool delete_up_to(view&, caret_move first, caret_move then);
    bool handle_key(view&, element&, event_key&) override;

    // ---- selection_walkers.cpp: of each selected node, the nearest element around it that is accepted
    tool::array<tool::handle<element>> find_around_selection(view&, const std::function<bool(const element&)>& test,
                                                             bool only_first);
    tool::array<tool::handle<element>> select_around(view&, tool::wchars selectors, bool only_first) override;

    // ---- clipboard_and_drop.cpp
    bool can_paste() const;
    bool cut(view&);
    bool paste(view&, bool only_text);
    bool handle_exchange(view&, element&, event&) override;

    // ---- caret_and_focus.cpp
    bool accepts_text_input(view&, element&) override { return is_editable(); }
    bool delete_around_caret(view&, element&, int before, int after) override;
    bool get_caret_rect(view&, element&, gool::rect&) override;
    bool on_timer(view&, element&, int id) override;
    bool handle_focus(view&, element&, event_focus&) override;
    void draw_caret(view&, gool::graphics&, const caret_info&) override;
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;
    bool select(view&, const bookmark& caret, const bookmark& anchor = {}) override;

    void content_removed(element&, int) override {}  // whoever changes the text places the caret

    // editing_ctx
    element* root() const override;  // the BODY of the page that it holds, or the element itself
    element* control() const override { return root_element(); }

protected:
    // What comes in the place of the range: typed text, Enter, and what is pasted or dropped.
    virtual bool put_text(view&, range_action&, const bookmark_range&, tool::wchars);
    virtual bool put_break(view&, range_action&, const bookmark_range&);
    virtual bool put_data(view&, range_action&, const bookmark_range&, clipboard::data&);
    virtual bool is_spell_checked() const;
    virtual bool press_tab(view&, unsigned modifiers);

    // As a new text, which has no history and counts as saved.
    void replace_content(view&, const std::function<void(element&)>& fill);
    void show_caret(view&, bool) override;
    int drag_effects() const override;
    void dragged_away(view&) override;

    virtual void load_source(view&, element&);  // of the attribute "src"

    // ---- script_interface.cpp
    using arguments = tool::slice<tool::value>;
    tool::value update(view&, element&, arguments);
    tool::value get_is_modified(view&, element&) { return history.is_modified(); }

private:
    void prepare_page(view&);
    bool load_page(view&, request&);
    // The encoding is that of the markup, or what the markup itself says.
    bool load_markup(view&, tool::bytes, const tool::string& address, const char* encoding);
    void note_own_text();

    tool::value load(view&, element&, arguments);
    tool::value load_empty(view&, element&, arguments);
    tool::value content_to_source(view&, element&, arguments);
    tool::value source_to_content(view&, element&, arguments);
    tool::value content_to_bytes(view&, element&, arguments);
    tool::value bytes_to_content(view&, element&, arguments);
    tool::value save(view&, element&, arguments);
    tool::value get_url(view&, element&);
    void set_url(view&, element&, const tool::value&);
    tool::value get_body(view&, element&) { return tool::value::make_resource(root()); }
    tool::value get_page(view&, element&);

    bookmark_range empty_selected_cells(view&, range_action&);
    bool delete_selected(view&);
    bool delete_character(view&, bool forwards);
    void turn(view&, element&, const char16_t* side);
    bool handle_key_down(view&, element&, event_key&);

    // composition.cpp
    bool uses_input_method() const;
    bool compose(view&, const event_key&);
    void drop_composition(view&);
    bool end_word(view&);  // before anything else changes the text; false when that is gone since

    bool accepts(clipboard::clipboard_format) const;
    bool was_cut_here() const;  // what was cut last, and nothing has changed since
    bool drop(view&, event_exchange&, const bookmark& at);

    void check_spelling_soon();
    void check_spelling_now(view&);
    void prepare_menu(view&, event_behavior& setup);

    static constexpr int spelling_timer = 6;

    awaited_page awaited_;
    int own_text_ = 0;  // the number of the text that its page began as, if that is no text of others
    blinking_caret caret_{*this};
    direction_keys direction_keys_;
    bool is_composing_ = false;
    bookmark_range before_composing_;  // anchor and caret
    bool has_moved_within_ = false;    // what was dragged out of the text
    cut_text cut_;
};

}  // namespace html::behavior

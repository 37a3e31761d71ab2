// The fields that people type in: one line of text, or several.
#pragma once

#include "controls/selection/blinking_caret.h"
#include "controls/selection/direction_keys.h"
#include "controls/text_input/edit_history.h"
#include "view/events/behavior.h"

namespace html::behavior {

// What has changed the text, as the events around an edit tell it.
struct edit_reason {
    enum : int { inserted = 0, composed = 1, character_deleted = 2, selection_deleted = 3, undone = 4 };
};

// The first text node of the element holds what is shown. Positions are places in the value, in UTF-16 units.
class text_input : public ctl, public selection_model {
public:
    // ---- text_input.cpp: the control and its value
    bool attached(view&, element&) override;
    // Forgets the element along with every place and the history, since these refer to its nodes.
    // From then on text() is empty, while value_node() must not be called.
    void detached(view*, element&) override;
    // Only the value attribute matters here. A change of it replaces what has been typed and
    // clears the undo history, unless the field shows that text already.
    void on_attribute_change(view&, element&, int attribute) override;
    // False for a caption whose parent control can take the focus itself, so that the two do not
    // both take it.
    bool is_focusable(element&) override;
    bool is_empty(element&, bool& empty) override { return empty = text().is_empty(), true; }
    // Not a pure read: in a field of several lines, markup that a script has put in is first
    // turned into plain text, which resets the caret and the history.
    bool get_value(view&, element&, tool::value&) override;
    bool set_value(view&, element&, const tool::value&) override;
    bool get_text(element&, tool::ustring& out) override { return out = text(), true; }
    bool set_text(view&, element&, tool::wchars) override;
    // The markup is not parsed. It is decoded from UTF-8 and shown as it stands, so `<b>` appears
    // as three characters.
    bool set_html(view&, element&, tool::bytes) override;
    // Answers false when it is called again while it is painting, so that the content is then
    // drawn in the ordinary way rather than without end. While it paints, this field is the view's
    // current selection.
    bool draw_content(view&, element&, gool::graphics&, gool::point) override;

    // ---- caret.cpp
    bool on_timer(view&, element&, int id) override;
    bool handle_focus(view&, element&, event_focus&) override;
    bool handle_key(view&, element&, event_key&) override;
    element* root_element() const override { return element_; }
    bool select(view&, const bookmark& caret, const bookmark& anchor = {}) override;
    int highlight() const override;
    void draw_caret(view&, gool::graphics&, const caret_info&) override;

    // ---- mouse_selection.cpp, dragging.cpp
    bool handle_mouse(view&, element&, event_mouse&) override;
    bool handle_exchange(view&, element&, event&) override;

    // ---- commands.cpp
    enum class action { undo, redo, cut, copy, paste, select_all };
    bool can(action) const;
    bool run(view&, action);
    bool handle_command(view&, element&, event_command&) override;
    bool on_method_call(view&, element&, method_call&) override;

    // ---- script_members.cpp
    tool::value select_all_text(view&, element&, tool::slice<tool::value>);
    tool::value select_text(view&, element&, tool::slice<tool::value>);
    tool::value remove_selected_text(view&, element&, tool::slice<tool::value>);
    tool::value write_text(view&, element&, tool::slice<tool::value>);
    tool::value append_text(view&, element&, tool::slice<tool::value>);
    tool::value get_selection_start(view&, element&);
    tool::value get_selection_end(view&, element&);
    tool::value get_selection_text(view&, element&);

    // ---- spelling.cpp
    bool handle_behavior_event(view&, element&, event_behavior&) override;

    // ---- composition.cpp: what an input method asks of the field
    bool accepts_text_input(view&, element&) override { return is_editable(); }
    bool get_caret_rect(view&, element&, gool::rect&) override;
    tool::ustring text_before_caret(view&, element&, int most) override;
    tool::ustring text_after_caret(view&, element&, int most) override;
    tool::ustring selected_text(view&, element&) override;
    bool is_caret_before_selection(view&, element&) override { return position(caret) < position(anchor); }
    bool delete_around_caret(view&, element&, int before, int after) override;
    bool set_selection_range(view&, element&, int start, int end) override;

protected:
    // Decides more than the look: how line ends in a value are treated, whether a second text node
    // with a line break follows the value, and whether a text that was there from the start is
    // checked for spelling.
    virtual bool is_multiline() const = 0;
    virtual bool is_standalone() const = 0;  // keeps the keys that lead nowhere in it
    virtual bool is_spell_checked() const;   // spelling.cpp
    virtual tool::ustring initial_text(view&) const = 0;
    virtual tool::wchars text() const;
    // Without asking or telling anybody.
    virtual void replace_text(view&, int from, int to, tool::wchars with);
    virtual bool is_secret() const { return false; }  // nobody gets to copy, drag or read it
    // The same place in what is shown, and back.
    virtual int to_shown(int position) const { return position; }
    // Has to undo to_shown. place() converts before it clamps to the shown text, and position()
    // clamps before it converts back, so a class that overrides one needs the other as well.
    virtual int from_shown(int position) const { return position; }

    // Needs element_. If a script has removed all text nodes, an empty one is inserted, so even
    // the const methods that come through here can change the document.
    node& value_node() const;
    bool read_setting(int attribute, tool::ustring&) const;  // editing.cpp

    edit_history history_;

private:
    // One text node, or for several lines two, of which the second is exactly a line break.
    // Anything else means that a script has changed the children.
    bool holds_only_text() const;
    void hold_text(view&, tool::wchars markup);
    void take_over_markup(view&);
    // To be called after the text was replaced. It restyles only when the field becomes empty or
    // stops being so, which it learns by comparing with was_empty_.
    void text_changed(view&);
    // In "ab", a line break and "cd", place 2 is stored as "behind character 1", but place 3, just
    // after the break, as "before character 3". Without that exception the caret would stay on the
    // upper line.
    bookmark place(int position) const;
    // Accepts any bookmark. One outside the text node counts as the end of the text if it lies
    // behind the node's start, and as 0 if it lies before it or is not valid. A field whose caret
    // was never set therefore reports 0.
    int position(const bookmark&) const;
    int selection_start() const { return std::min(position(anchor), position(caret)); }
    int selection_end() const { return std::max(position(anchor), position(caret)); }
    tool::wchars selected() const { return text().sub_range(selection_start(), selection_end()); }
    // Mind the order: select() wants the caret first, so the end of the range is passed before its
    // start.
    bool select_range(view& v, int from, int to) { return select(v, place(to), place(from)); }
    bool show_selection(view&, const bookmark& to, const bookmark& from);

    static element& focus_holder(element&);

    // caret.cpp
    bool has_focus() const;
    bool has_menu() const;
    void show_caret(view&);
    void scroll_to_caret(view&);
    void show_beginning(view&);
    bool move(view&, caret_move, bool extend);
    bookmark next_word(view&, bool forwards) const;
    bool handle_key_down(view&, const event_key&);

    // mouse_selection.cpp
    void press(view&, const event_mouse&, const bookmark& at);
    void drag_selection(view&);
    void mark_selection() const;
    void insert_from_outside(view&, const tool::ustring&);
    bool drop(view&, event_exchange&, const bookmark& at);

    // editing.cpp
    bool is_editable() const;
    int length_limit() const;
    tool::ustring acceptable(tool::wchars typed, int room) const;
    bool ask(view&, int reason, tool::ustring* text = nullptr);
    void tell(view&, int reason);
    bool refuse() const;
    // Known: the whole text that the page has heard of already.
    bool insert(view&, tool::wchars, int reason, tool::wchars known = {});
    bool paste(view&, tool::wchars);
    bool remove_range(view&, int from, int to, int reason);  // and nobody hears of it yet
    bool delete_range(view&, int from, int to, int reason);
    bool delete_selection(view&);
    bool delete_character(view&, bool forwards);
    bool delete_word(view&, bool forwards);
    bool walk_history(view&, bool back);

    // composition.cpp
    tool::ustring text_for_others(int from, int to) const;
    bool uses_input_method() const;
    bool compose(view&, const event_key&);
    bool shows(tool::wchars value) const;
    int find_composed(tool::wchars in) const;
    void hold_composed(view&, int from, int length, int cursor);
    bool drop_composition(view&);
    bool end_word(view&);  // before anything else changes the text; false when that is gone since

    // spelling.cpp
    void note_unchecked(int from, int removed, int inserted);
    void check_spelling_soon();
    void check_spelling_after(char32_t typed);
    void check_spelling_now(view&);
    void prepare_menu(view&, event_behavior& setup);

    static constexpr int spelling_timer = 6;

    // Set in attached() and null again after detached(). Timers and scripts may ask in between,
    // which is why text() and check_spelling_soon() test it.
    element* element_ = nullptr;
    bool was_empty_ = true, is_drawing_ = false;
    bool has_moved_within_ = false;              // what was dragged out of the field
    bool has_composed_over_ = false;             // a selection, which is gone since
    // From the first up to, but not including, the second. Nothing is pending when the first is
    // not below the second.
    int unchecked_from_ = 0, unchecked_to_ = 0;  // whose spelling nobody has looked at
    direction_keys direction_keys_;
    blinking_caret caret_{*this};
    enum class pressed { none, selecting, on_selection } pressed_ = pressed::none;
};

class textarea_ctl final : public text_input {
public:
    tool::string name() const override { return "textarea"; }
    int control_type() const override { return 11; }
    const script_members* members() const override;
    // With `cols` 20 and a font size of 16 this is 20 * 16 * 3 / 4 = 240. Without columns, or with
    // 0, it is 300.
    bool intrinsic_width(view&, element&, int&) override;
    // A declared line height is multiplied by the rows. Otherwise a row counts as 4/3 of the font
    // size: 3 rows at 15 give 60. Without rows it is 150.
    bool intrinsic_height(view&, element&, int&) override;

protected:
    bool is_multiline() const override { return true; }
    bool is_standalone() const override { return true; }
    // Joins the text of all children but leaves out a last node that is only a line break, if
    // others precede it. That node is the field's own, and counting it would add a line each time
    // the text is taken over.
    tool::ustring initial_text(view&) const override;
};

class edit_ctl : public text_input {
public:
    tool::string name() const override { return "edit"; }
    int control_type() const override { return 2; }
    const script_members* members() const override;
    // An element that says nothing gets 18 characters. The width of a zero is rounded before it is
    // multiplied, so 8.4 gives 18 * 8 = 144. A size of 0 gives 150.
    bool intrinsic_width(view&, element&, int&) override;
    // The natural line is 1.2 times the font size, rounded up in whole numbers: 16 gives (96 + 4)
    // / 5 = 20, and 13 gives 82 / 5 = 16.
    bool intrinsic_height(view&, element&, int&) override;
    tool::value get_standalone(view&, element&) { return is_standalone_; }
    void set_standalone(view&, element&, const tool::value& on) { is_standalone_ = on.to_bool(); }

protected:
    bool is_multiline() const override { return false; }
    bool is_standalone() const override { return is_standalone_; }
    // The attribute wins where it exists, even if it is empty. Without one, a text node in first
    // place is kept as the value.
    tool::ustring initial_text(view&) const override;

private:
    bool is_standalone_ = false;
};

}  // namespace html::behavior

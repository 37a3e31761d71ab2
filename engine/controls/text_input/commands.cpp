// The commands of menus and keys, and the calls of scripts, that a field carries out.
#include "controls/text_input/text_input.h"
#include "platform/exchange/system_clipboard.h"
#include "view/document_events.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using what = text_input::action;

// A script calls "undo" with false to ask and with true to do it, or "canUndo" and "doUndo".
constexpr struct {
    what action;
    const char16_t *command, *method, *in_method;
} actions[] = {
    {what::undo, u"edit:undo", u"undo", u"Undo"},     {what::redo, u"edit:redo", u"redo", u"Redo"},
    {what::cut, u"edit:cut", u"cut", u"Cut"},         {what::copy, u"edit:copy", u"copy", u"Copy"},
    {what::paste, u"edit:paste", u"paste", u"Paste"}, {what::select_all, u"edit:selectall", u"selectAll", u"SelectAll"},
};

constexpr struct {
    const char16_t* command;
    bool whole_word, forwards;
} deletions[] = {
    {u"edit:delete-next", false, true},
    {u"edit:delete-prev", false, false},
    {u"edit:delete-word-next", true, true},
    {u"edit:delete-word-prev", true, false},
};

}  // namespace

// Commands and scripts that only ask get their answer here, and nothing changes by asking. run()
// doesn't call this but checks for itself, so a changed condition concerns both.
bool text_input::can(action a) const {
    switch (a) {
        case action::undo: return is_editable() && history_.can_undo();
        case action::redo: return is_editable() && history_.can_redo();
        case action::cut: return is_editable() && is_range() && !is_secret();
        case action::copy: return is_range() && !is_secret();
        case action::paste: return is_editable() && clipboard::has_format(clipboard::clipboard_format::text);
        case action::select_all: return !text().is_empty();
    }
    return false;
}

bool text_input::run(view& v, action a) {
    switch (a) {
        case action::undo: return walk_history(v, true);
        case action::redo: return walk_history(v, false);
        // A secret field gets as far as the copy even where it can't be edited, so that refuse()
        // is called there, too. Otherwise the selection goes only after the clipboard has it:
        // where put_text fails, the text stays.
        case action::cut: return (is_secret() || is_editable()) && run(v, action::copy) && delete_selection(v);
        case action::copy: return is_secret() ? refuse() : is_range() && clipboard::put_text(selected());
        case action::paste: {
            tool::ustring pasted;
            return clipboard::get_text(pasted) && paste(v, pasted);
        }
        case action::select_all:  // people go on reading where they are
            // Closes the open step, so that a later edit doesn't join the typing before it.
            history_.end_step();
            set_selection(v, place(int(text().length())), place(0));
            return true;
    }
    return false;
}

bool text_input::handle_command(view& v, element&, event_command& c) {
    if (c.is_sinking() || c.is_handled()) return false;
    const bool asks = c.code() == event_command::check;
    for (const auto& row : actions) {
        if (c.command != row.command) continue;
        // A command that brings its own string has that pasted, and the clipboard isn't read.
        if (!asks && row.action == action::paste && c.data.is_string()) return paste(v, c.data.get_chars());
        if (!asks) return run(v, row.action);
        // The answer to a question stands in the data, 0 or disabled. The return value is true for
        // both, since the command is known here.
        c.data = can(row.action) ? 0 : command_state::disabled;
        return true;
    }
    for (const auto& row : deletions) {
        if (c.command != row.command) continue;
        // Deletions have no test of their own: whoever asks gets true, and the data stays as it
        // was.
        if (!asks) row.whole_word ? delete_word(v, row.forwards) : delete_character(v, row.forwards);
        return true;
    }
    return false;
}

bool text_input::on_method_call(view& v, element& e, method_call& call) {
    const tool::ustring& name = call.name;
    const tool::array<tool::value>& given = call.arguments;
    for (const auto& row : actions) {
        // The plain name counts only with exactly one argument. "canUndo" and "doUndo" are put
        // together from in_method, and their arguments aren't looked at.
        const bool is_call = name == row.method && given.size() == 1;
        const bool asks = is_call ? !given[0].to_bool() : name == tool::ustring(u"can") + row.in_method;
        if (!is_call && !asks && name != tool::ustring(u"do") + row.in_method) continue;
        call.result = asks ? can(row.action) : run(v, row.action);
        // Once an action was called for, the field gets the focus, even when run() returned false.
        // A question or "selectAll" leaves the focus where it is.
        if (!asks && row.action != action::select_all) v.set_focus(&e, focus_cause::code);
        return true;
    }
    // The rest goes by name and number of arguments. "appendText" first puts the caret behind the
    // last character, and inserts only if that succeeds.
    if (name == u"insertText" && given.size() == 1)
        call.result = insert(v, given[0].to_string(), edit_reason::inserted);
    else if (name == u"appendText" && given.size() == 1)
        call.result = select_range(v, int(text().length()), int(text().length())) &&
                      insert(v, given[0].to_string(), edit_reason::inserted);
    else if (name == u"setSelection" && given.size() == 2)
        call.result = select_range(v, given[0].get_int(), given[1].get_int());
    else if (name == u"clearSelection" && given.is_empty())
        call.result = select(v, {});
    else if (name == u"selectionStart" && given.is_empty())
        call.result = selection_start();
    else if (name == u"selectionEnd" && given.is_empty())
        call.result = selection_end();
    else if (name == u"selectionText" && given.is_empty())
        call.result = tool::ustring(selected());
    else
        return false;
    // True says that the method is known here; how it went stands in call.result.
    return true;
}

}  // namespace html::behavior

/*
 * Ties an editor to its element: sets it up and takes it down, reacts to events, and lets programs
 * read or replace the content as markup or text. Both set_html and set_text hand a filling
 * function to replace_content, which drops the selection and the history, puts in the new content
 * and declares it saved. It then asks find_first_place for a caret position, which adds a line if
 * the content is empty.
 */
#include "controls/editor/rich_text_editor.h"

#include "controls/editor/core/positions.h"
#include "controls/shared/corrections.h"
#include "dom/edited_text.h"
#include "dom/given_values.h"
#include "dom/markup.h"
#include "dom/range_writer.h"
#include "foundation/encodings.h"
#include "foundation/text_convert.h"
#include "foundation/text_lines.h"
#include "view/events/event_way.h"
#include "view/input/keyboard.h"
#include "view/view.h"

namespace html::behavior {

// Fails for an element without a document. Loading is posted rather than done here, so the
// attached of a derived class can finish first.
bool htmlarea_ctl::attached(view& v, element& e) {
    html_selection_ctl::attached(v, e);
    if (!e.get_document()) return false;
    e.set_stored_state(element_state::content_editable, true);
    fill_empty_paragraphs(e);
    check_spelling_soon();
    v.post([this, keep = tool::handle<ctl>(this), &v, e = tool::handle<element>(&e)] {
        const call_scope call(*this);
        // By the time this runs, the element may have left or moved to another view. The two
        // handles keep the control and the element alive until then.
        if (!has_left && e->view() == &v) load_source(v, *e);
    });
    return true;
}

void htmlarea_ctl::detached(view* v, element& e) {
    // Dropping a composition needs a view, and there may be none here.
    if (v) drop_composition(*v);
    history.clear();
    e.set_stored_state(element_state::content_editable, false);
    if (v) v->request_restyle(e);
    html_selection_ctl::detached(v, e);
}

bool htmlarea_ctl::handle_behavior_event(view& v, element& e, event_behavior& what) {
    constexpr int input_language_changed = 25;
    if (what.is_sinking()) return false;
    if (what.code() == behavior_code::document_parsed && what.target == page_of(e)) prepare_page(v);
    // While text is being composed, changes do not start a spelling check.
    if (what.code() == behavior_code::change && what.target == &e && !is_composing_) check_spelling_soon();
    if (what.code() == input_language_changed) check_spelling_now(v);
    if (what.code() == behavior_code::context_menu_setup && what.source()) prepare_menu(v, what);
    // A chosen correction is written like typed text, and the focus then returns to the editor.
    if (is_correction(what) && write(v, what.target->get_text_content())) return v.set_focus(&e), true;
    return html_selection_ctl::handle_behavior_event(v, e, what);
}

// The control's own element decides, even when the text is in a page that it holds.
bool htmlarea_ctl::is_editable() const {
    const element* e = root_element();
    return e && !e->is_disabled() && !e->is_read_only();
}

// ---- What it holds, for programs

bool htmlarea_ctl::get_value(view&, element& e, tool::value& value) { return value = inner_markup(e), true; }

bool htmlarea_ctl::set_value(view& v, element& e, const tool::value& value) {
    return set_html(v, e, bytes_of(tool::utf8::from_wchars(shown_text(value))));
}

// A line for each block.
bool htmlarea_ctl::get_text(element& e, tool::ustring& out) {
    // Without a view there is no answer, as the text is gathered through it.
    if (!e.view()) return false;
    return out = range_text(*e.view(), first_place(*root()), last_place(*root())), true;
}

bool htmlarea_ctl::is_empty(element&, bool& empty) {
    const tool::slice<tool::handle<node>> held = root()->children();
    const node* only = held.length() == 1 ? held[0].get() : nullptr;
    // A single child still counts as empty if it is an empty element or a text of white space.
    empty = held.is_empty() || (only && (only->is_element() ? only->as_element()->is_empty() : only->is_space()));
    return true;
}

// Nobody is told: who sets a content knows of it.
void htmlarea_ctl::replace_content(view& v, const std::function<void(element&)>& fill) {
    const tool::handle<ctl> keep(this);
    element& e = *root_element();
    // Asked before the content goes, because the focus may be on something inside it.
    const bool had_focus = v.focus_element() && is_inside_in_view(*v.focus_element(), e);
    if (is_composing_) v.keyboard().drop_composition(true);
    drop_composition(v);
    set_selection(v, {});
    // The steps so far belong to nodes that are about to be removed.
    history.clear();
    unload_page(v, e);
    e.clear(&v);
    fill(e);
    // Has to follow fill, so that the new content is what counts as saved.
    history.set_saved(v);
    v.flush_updates();
    // The updates may have detached the control; then there is no element to place a caret in.
    if (!root_element()) return;
    set_selection(v, find_first_place(v));
    if (had_focus) v.set_focus(&e);
    check_spelling_soon();
}

bool htmlarea_ctl::set_html(view& v, element&, tool::bytes markup) {
    replace_content(v, [&](element& e) {
        // Empty markup adds nothing here; find_first_place then supplies the line to write in.
        if (!markup.is_empty()) v.set_element_html(e, markup, {});
    });
    return true;
}

bool htmlarea_ctl::set_text(view& v, element&, tool::wchars characters) {
    replace_content(v, [&](element& e) {
        tool::array<tool::handle<node>> lines;
        do {  // an empty text is a line, too
            tool::wchars line;
            tool::next_line(characters, line);
            const tool::handle<element> one = new element(tag::text);
            one->append_child(new html::text(line));
            lines.push(one);
        } while (!characters.is_empty());
        e.insert_children_at(0, lines, &v);
    });
    return true;
}

bookmark htmlarea_ctl::find_first_place(view& v) {
    element& all = *root();
    if (!all.has_children()) {
        const tool::handle<element> line = new element(tag::text);
        const tool::handle<node> characters = new html::text;
        // This line is added outside the history, so there is no step to undo for it.
        line->set_stored_state(element_state::synthetic | element_state::content_editable, true);
        line->append_child(characters);
        all.append_child(line, &v);
        return characters->start_position();
    }
    bookmark first = all.start_position();
    // Moves from the very start of the content to a place the caret can take; if there is none,
    // the bookmark is invalid.
    return all.move_position(v, first, caret_move::start, {}) ? first : bookmark();
}

}  // namespace html::behavior

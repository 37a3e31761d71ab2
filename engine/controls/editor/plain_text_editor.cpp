/*
 * Keeps plain text as one child element per line under the editor's root, each holding a single
 * text node, and turns strings into such lines and back. next_line does the splitting for
 * make_lines, find_place and put_text, which take an empty end as the sign of the last line and so
 * agree on where lines begin. Setting the whole text starts a new history, whereas put_text,
 * put_break and change_lines record their work in a range_action. Writing needs a place inside a
 * line's text, so after a deletion make_place has to run before cut_line or an insertion.
 */
#include "controls/editor/plain_text_editor.h"

#include "controls/editor/core/range_deletion.h"
#include "controls/editor/core/text_actions.h"
#include "controls/editor/core/tree_actions.h"
#include "controls/shared/corrections.h"
#include "dom/given_values.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// Only lines that end otherwise than most of their file have it.
int line_end_attribute() {
    static const int id = attr::id_of_name("line-end");
    return id;
}

// Cuts off the next line, and answers how it ended.
tool::wchars next_line(tool::wchars& rest, tool::wchars& line) {
    // "a\r\nb" gives "a" with the end CR LF, then "b" with an empty end. A lone CR or LF ends a
    // line as well.
    size_t length = 0;
    while (length < rest.length() && rest[length] != '\r' && rest[length] != '\n') ++length;
    line = rest.sub_range(0, int(length));
    rest = rest.skip(length);
    // Taken as two ends, CR LF would add an empty line after each line.
    const bool is_pair = rest.length() > 1 && rest[0] == '\r' && rest[1] == '\n';
    const tool::wchars end = rest.sub_range(0, is_pair ? 2 : 1);
    rest = rest.skip(end.length());
    return end;
}

// What stands there before it is lines. A behavior that is asked for its text tells only of those.
tool::ustring written_text(view& v, const element& e) {
    if (e.child_count() == 1 && e.children()[0]->is_text()) return tool::ustring(e.children()[0]->chars());
    tool::array<char16_t> all;
    for (const tool::handle<node>& child : e.children()) child->collect_text(all, &v, true);
    return tool::ustring(all.to_slice());
}

// line_at relies on this shape when it casts the only child to a text.
bool is_line(const node& n) {
    const element* e = n.as_element();
    return e && e->tag == tag::text && e->child_count() == 1 && e->children()[0]->is_text();
}

}  // namespace

// ---- The lines

int plaintext_ctl::line_count() const { return root() ? root()->child_count() : 0; }

// An index out of range gives null as well, so callers may pass one unchecked.
text* plaintext_ctl::line_at(int index) const {
    const node* line = index >= 0 && index < line_count() ? root()->children()[size_t(index)].get() : nullptr;
    return line && is_line(*line) ? static_cast<text*>(line->as_element()->children()[0].get()) : nullptr;
}

// There is always one; behind a line end at the very end, it is empty.
plaintext_ctl::lines plaintext_ctl::make_lines(tool::wchars characters) const {
    // For "a\n" the first pass makes "a"; the second finds nothing left, makes the empty line and
    // ends the loop. Patience is looked at only once there is a line, so the result is never
    // empty.
    lines all;
    for (tool::wchars line, end = u"\n"; !end.is_empty() && !(all.size() && tool::patience::is_over());) {
        end = next_line(characters, line);
        const tool::handle<element> one = new element(tag::text);
        one->append_child(new text(line));
        // Where this is not set, joined_lines falls back on form_.line_end. The last line has no
        // end to note.
        if (!end.is_empty() && !(form_.line_end == end)) one->set_attribute(line_end_attribute(), end);
        all.push(one);
    }
    return all;
}

// Line ends go between lines only, so the attribute has no effect on the last one. A child that is
// no line adds no characters but still gets its line end, and offset_of counts it the same way.
tool::ustring plaintext_ctl::joined_lines(bool as_in_file) const {
    tool::array<char16_t> all;
    for (int i = 0, count = line_count(); i < count; ++i) {
        if (const text* line = line_at(i)) all.push_range(line->chars());
        if (i + 1 == count) break;
        const element* e = root()->children()[size_t(i)]->as_element();
        const tool::ustring own = e && as_in_file ? e->get_attribute(line_end_attribute()) : tool::ustring();
        all.push_range(!as_in_file ? tool::ustring(u"\r\n") : own.is_empty() ? form_.line_end : own);
    }
    return all.to_slice();
}

// Offsets are held within the line: in "abc", -1 gives the start and 9 the end. Where there is no
// line, the bookmark is invalid.
bookmark plaintext_ctl::place_in_line(int index, int offset) const {
    const text* line = line_at(index);
    if (!line) return {};
    return offset < int(line->chars().length()) ? bookmark(line, std::max(offset, 0)) : line->end_position();
}

// Of a text that the lines were made of.
bookmark plaintext_ctl::find_place(tool::wchars made_of, int offset) const {
    int index = 0;
    for (tool::wchars line, end = u"\n"; !end.is_empty(); ++index) {
        end = next_line(made_of, line);
        if (offset <= int(line.length()) || end.is_empty()) return place_in_line(index, offset);
        offset = std::max(0, offset - int(line.length() + end.length()));
    }
    return {};
}

// ---- The whole content

bool plaintext_ctl::attached(view& v, element& e) {
    if (!htmlarea_ctl::attached(v, e)) return false;
    const tool::ustring& value = e.get_attribute(attr::value);
    // Children that already have the form of lines stay as they are, unless a value attribute
    // takes precedence.
    const bool are_lines = e.has_children() && std::all_of(e.children().begin(), e.children().end(),
                                                           [](const auto& n) { return is_line(*n); });
    if (are_lines && value.is_empty()) return true;
    // The text has to be read before clear removes the nodes it comes from. If it is nothing but
    // white space, a single empty line takes its place; any other text keeps the white space
    // around it.
    const tool::ustring held = value.is_empty() ? written_text(v, e) : value;
    e.clear(&v);
    e.insert_children_at(0, make_lines(held.to_slice().trim().is_empty() ? tool::ustring() : held), &v);
    return true;
}

bool plaintext_ctl::get_text(element&, tool::ustring& out) { return out = joined_lines(false), true; }
bool plaintext_ctl::get_value(view&, element&, tool::value& value) { return value = joined_lines(false), true; }

bool plaintext_ctl::set_text(view& v, element&, tool::wchars characters) {
    replace_content(v, [&](element& e) { e.insert_children_at(0, make_lines(characters), &v); });
    return true;
}

bool plaintext_ctl::set_value(view& v, element& e, const tool::value& value) {
    return set_text(v, e, shown_text(value));
}

bool plaintext_ctl::set_html(view& v, element& e, tool::bytes utf8) {
    return set_text(v, e, tool::utf8::to_wide_string(utf8));
}

// Two empty lines do not count as empty, since a line end stands between them.
bool plaintext_ctl::is_empty(element&, bool& empty) {
    const text* only = line_at(0);
    empty = line_count() < 2 && (!only || only->chars().is_empty());
    return true;
}

// ---- Writing

// In a line, whatever was deleted before.
bookmark plaintext_ctl::make_place(view& v, range_action& entry, const bookmark& near) {
    // A place in a text can be used as it is; an invalid one goes back for the caller to reject.
    if (!near.is_valid() || near.node->is_text()) return near;
    element& all = *root();
    const node* line = near.node.get();
    while (line != &all && line->parent() != &all) line = line->parent();
    // A place on the root itself is held to the last child. Without children this gives -1, so
    // line_at finds nothing and the fresh line goes in at 0.
    const int index = line == &all ? std::min(near.normalized().linear(), all.child_count() - 1) : line->index();
    if (const text* there = line_at(index)) return line == &all ? there->end_position() : there->start_position();
    const lines fresh = make_lines({});
    insert_nodes(v, entry, all, std::max(index, 0), fresh);
    return fresh[0]->as_element()->children()[0]->start_position();
}

// Expects a place in the text of a line directly under the root. "abcd" cut at 2 keeps "ab", and
// "cd" goes into a new line after it, whose start is the answer.
bookmark plaintext_ctl::cut_line(view& v, range_action& entry, const bookmark& at) {
    const tool::handle<text> first = static_cast<text*>(at.node.get());
    const tool::handle<element> line = first->parent();
    const int place = at.normalized().linear(), length = int(first->chars().length());
    const tool::handle<element> next = new element(tag::text);
    // Copied before replace_text takes these characters out of the first line.
    const tool::handle<text> rest = new text(first->chars().skip(size_t(place)));
    // The line end attribute is copied too, so both parts are written to a file with the same end.
    next->init_attributes(line->attributes());
    next->append_child(rest);
    replace_text(v, entry, *first, place, length, {});
    insert_node(v, entry, *root(), line->index() + 1, next);
    return rest->start_position();
}

bool plaintext_ctl::put_text(view& v, range_action& entry, const bookmark_range& range, tool::wchars characters) {
    bookmark at = make_place(v, entry, delete_range(v, *this, entry, range.start, range.end));
    if (!at.is_valid()) return false;
    entry.reason = characters.length() == 1 ? 0 : 1;
    for (tool::wchars line, end = u"\n"; !end.is_empty();) {
        // Putting "x\ny" between the letters of "ab" first makes "axb", cuts it behind the x, and
        // then writes y before the b: "ax" and "yb", with the caret behind the y. The kind of line
        // end in the given characters is not kept; new lines take theirs from the line that was
        // cut.
        end = next_line(characters, line);
        text& into = static_cast<text&>(*at.node);
        const int place = at.normalized().linear();
        replace_text(v, entry, into, place, place, line);
        const int behind = place + int(line.length());
        // Names the place behind the last character written. At offset 0 there is no such
        // character.
        at = behind ? bookmark(&into, behind - 1, true) : into.start_position();
        if (!end.is_empty()) at = cut_line(v, entry, at);
    }
    entry.caret = at;
    return true;
}

bool plaintext_ctl::put_break(view& v, range_action& entry, const bookmark_range& range) {
    const bookmark at = make_place(v, entry, delete_range(v, *this, entry, range.start, range.end));
    if (!at.is_valid()) return false;
    entry.caret = cut_line(v, entry, at);
    return true;
}

// Without a text item put_text is not reached, so the selected text stays.
bool plaintext_ctl::put_data(view& v, range_action& entry, const bookmark_range& range, clipboard::data& data) {
    const tool::handle<clipboard::text_item> text = data.find_text();
    return text && put_text(v, entry, range, text->text);
}

tool::handle<clipboard::data> plaintext_ctl::selected_data(view&) {
    if (!is_range()) return nullptr;
    const tool::handle<clipboard::data> data = new clipboard::data;
    data->add_item(new clipboard::text_item(selected_lines()));
    return data;
}

bool plaintext_ctl::is_spell_checked() const { return root() && wants_spelling(*root(), false); }

// ---- Whole lines, as one step

bool plaintext_ctl::change_lines(view& v, const char16_t* step, int from, int removed, const lines& inserted) {
    return history.run_transaction(v, step, [&](range_action& entry) {
        element& all = *root();
        delete_nodes_range(v, entry, all, from, from + removed);
        insert_nodes(v, entry, all, from, inserted);
        // Keeps the rule that there is at least one line to write in.
        if (!all.has_children()) insert_nodes(v, entry, all, 0, make_lines({}));
        if (caret.node && !caret.is_inside(all)) entry.caret = place_in_line(std::min(from, line_count() - 1), 0);
        return true;
    });
}

}  // namespace html::behavior

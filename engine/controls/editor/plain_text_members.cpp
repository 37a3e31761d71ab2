// What scripts and hosts call on a plain-text editor.
#include "controls/editor/plain_text_editor.h"
#include "controls/shared/control_codes.h"
#include "view/events/script_members.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// A missing argument reads as an undefined value, so methods need not check the count first.
tool::value argument(tool::slice<tool::value> all, size_t index) {
    return index < all.size() ? all[index] : tool::value();
}

// A text, or a list of them; nothing for anything else.
std::optional<tool::array<tool::ustring>> texts_in(const tool::value& value) {
    tool::array<tool::ustring> all;
    // A single text becomes a list of one, which leaves callers one form to handle.
    if (value.is_string()) return all.push(value.to_string()), all;
    if (!value.is_array()) return std::nullopt;
    // Elements are converted whatever their type; only the outer value can be refused.
    for (int i = 0; i < value.size(); ++i) all.push(value.get_element(i).to_string());
    return all;
}

}  // namespace

// ---- Selection

tool::value plaintext_ctl::select_everything(view& v, element&, arguments) { return select_all(v), true; }

// Takes line and offset of the start, then line and offset of the end. Offsets are clamped, but a
// line index out of range makes the answer false. The start becomes the anchor and the end the
// caret, as select takes the caret first.
tool::value plaintext_ctl::select_range(view& v, element&, arguments given) {
    const bookmark start = place_in_line(argument(given, 0).get_int(), argument(given, 1).get_int());
    const bookmark end = place_in_line(argument(given, 2).get_int(), argument(given, 3).get_int());
    return start.is_valid() && end.is_valid() && select(v, end, start);
}

// Answers a pair of line index and offset in that line, or undefined when the place is not in this
// editor's content.
tool::value plaintext_ctl::place_as_value(const bookmark& at) const {
    // Scripts may have put other lines there, and asked before the selection has heard of it.
    if (!at.is_valid() || !root() || !at.node->is_descendant_of(*root(), true)) return {};
    // The check above guarantees that this climb ends at the root or at one of its children.
    const node* line = at.node.get();
    while (line != root() && line->parent() != root()) line = line->parent();
    tool::value pair = tool::value::make_array();
    // A place on the root itself has no line around it, so its own position stands in for the
    // index, with offset 0.
    pair.append(line == root() ? at.linear() : line->index());
    pair.append(at.node->is_text() ? at.normalized().linear() : 0);
    return pair;
}

// This is the anchor, not the earlier place: after selecting backwards, the start lies behind the
// end.
tool::value plaintext_ctl::get_selection_start(view&, element&) { return place_as_value(anchor); }
tool::value plaintext_ctl::get_selection_end(view&, element&) { return place_as_value(caret); }
tool::value plaintext_ctl::get_selection_text(view&, element&) { return selected_lines(); }

// ---- Lines

plaintext_ctl::lines plaintext_ctl::lines_of(const tool::array<tool::ustring>& texts) const {
    // Each text may hold several lines and gives at least one: "a\nb" and "" make three. An empty
    // list makes none.
    lines all;
    for (const tool::ustring& text : texts) all.push_range(make_lines(text));
    return all;
}

tool::value plaintext_ctl::insert_line(view& v, element&, arguments given) {
    const auto texts = texts_in(argument(given, 1));
    // An index below 0 inserts at the top, and one past the end appends.
    const int index = std::clamp(argument(given, 0).get_int(), 0, line_count());
    return texts && change_lines(v, u"insert line", index, 0, lines_of(*texts));
}

tool::value plaintext_ctl::append_line(view& v, element&, arguments given) {
    const auto texts = texts_in(argument(given, 0));
    return texts && change_lines(v, u"insert line", line_count(), 0, lines_of(*texts));
}

tool::value plaintext_ctl::remove_line(view& v, element&, arguments given) {
    // A count below 1 removes one line.
    const int index = argument(given, 0).get_int(), count = std::max(argument(given, 1).get_int(), 1);
    // A line that is not there counts as removed, so the answer is true and the history gets no
    // step.
    if (index < 0 || index >= line_count()) return true;
    // With five lines, index 3 and count 10, only two are removed. If none would remain,
    // change_lines puts in an empty one.
    return change_lines(v, u"remove line", index, std::min(count, line_count() - index), {});
}

tool::value plaintext_ctl::get_line(ctl& c, view&, element&, int index) {
    const text* line = static_cast<plaintext_ctl&>(c).line_at(index);
    return line ? tool::value(line->chars()) : tool::value();
}

// Does nothing for a value that is not a string or an index without a line. A string with line
// ends in it puts several lines in the place of the one.
void plaintext_ctl::set_line(ctl& c, view& v, element&, int index, const tool::value& value) {
    auto& self = static_cast<plaintext_ctl&>(c);
    if (self.line_at(index) && value.is_string())
        self.change_lines(v, u"change line", index, 1, self.make_lines(value.to_string()));
}

tool::value plaintext_ctl::get_line_count(view&, element&) { return line_count(); }

// ---- The whole text

tool::value plaintext_ctl::get_content(view&, element&) { return joined_lines(false); }

// A string goes through set_text, which clears the history and counts as saved. A list replaces
// the lines as one step of the history instead. Other values are ignored.
void plaintext_ctl::set_content(view& v, element& e, const tool::value& value) {
    if (value.is_string())
        set_text(v, e, value.to_string());
    else if (const auto texts = texts_in(value))
        change_lines(v, u"change lines", 0, line_count(), lines_of(*texts));
}

// Without an address nothing is loaded and the answer is true.
tool::value plaintext_ctl::load_file(view& v, element& e, arguments given) {
    return !given.size() || load(v, e, given[0].to_string_utf8());
}

// The answer is true, false or an error value, just as save gives it; saveDocument turns false
// into an error.
tool::value plaintext_ctl::save_file(view& v, element& e, arguments given) {
    return save(v, e, argument(given, 0).to_string_utf8());
}

const script_members* plaintext_ctl::members() const {
    using self = plaintext_ctl;
    // These have to be static, because the table below points to them and its address is handed
    // out.
    static constexpr script_member rows[] = {
        script_method<&self::select_everything>("selectAll"),
        script_method<&self::select_range>("selectRange"),
        script_method<&self::insert_line>("insertLine"),
        script_method<&self::remove_line>("removeLine"),
        script_method<&self::append_line>("appendLine"),
        script_method<&self::load_file>("load"),
        script_method<&self::save_file>("save"),
        script_method<&self::update>("update"),
        script_property<&self::get_content, &self::set_content>("content"),
        script_property<&self::get_line_count>("lines"),
        script_property<&self::get_selection_start>("selectionStart"),
        script_property<&self::get_selection_end>("selectionEnd"),
        script_property<&self::get_selection_text>("selectionText"),
        script_property<&self::get_is_modified>("isModified"),
    };
    static constexpr script_members all{"plaintext", {rows, std::size(rows)}, script_items<get_line, set_line>()};
    return &all;
}

// ---- Hosts

// Counted in the text as `getContent` answers it.
tool::value plaintext_ctl::offset_of(const bookmark& at) const {
    // For the lines "ab", "c" and "def", the place [2, 1] gives 1, plus 1 + 2 for "c" and 2 + 2
    // for "ab": 8.
    const tool::value place = place_as_value(at);
    if (!place.is_defined()) return {};
    // joined_lines(false) puts CR LF between lines, whatever ends the file has. The two must
    // agree, or selected_lines would cut at the wrong places.
    constexpr int line_end = 2;
    int offset = place.get_element(1).get_int();
    for (int i = place.get_element(0).get_int(); i-- > 0;)
        offset += line_end + (line_at(i) ? int(line_at(i)->chars().length()) : 0);
    return offset;
}

// Cuts the selection out of the joined text by offsets, so line ends inside it come as CR LF.
// Empty when nothing is selected or an end lies outside the content.
tool::ustring plaintext_ctl::selected_lines() const {
    const auto [start, end] = ordered_range();
    const tool::value from = offset_of(start), to = offset_of(end);
    if (!is_range() || !from.is_defined() || !to.is_defined()) return {};
    return tool::ustring(joined_lines(false).to_slice().sub_range(from.get_int(), to.get_int()));
}

bool plaintext_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name) return htmlarea_ctl::on_method_call(v, e, call);
    const arguments given = call.arguments;
    const size_t count = given.size();
    // The number of arguments is part of the match; a known name with another count goes on to the
    // base class.
    if (call.name == u"loadDocument" && count == 1) {
        if (given[0].is_defined()) load(v, e, given[0].to_string_utf8());
        // Tells only that the call was understood. Whether loading worked is told by the event
        // that on_data_arrived posts.
        call.result = true;
    } else if (call.name == u"setContent" && (count == 1 || count == 3)) {
        const tool::ustring text = given[0].to_string();
        call.result = set_text(v, e, text);
        // Places are looked up after set_text, since they have to lie in the new lines. Offsets
        // count in the text as given: in "a\nb", 2 is the start of "b", for which getContent
        // answers 3.
        const bookmark from = count == 3 ? find_place(text, given[1].get_int()) : bookmark();
        const bookmark to = count == 3 ? find_place(text, given[2].get_int()) : bookmark();
        if (from.is_valid() && to.is_valid()) select(v, to, from);
    } else if (call.name == u"saveDocument" && count == 1) {
        call.result = save(v, e, given[0].to_string_utf8());
        if (call.result.is(tool::value::kind::boolean) && !call.result.to_bool())
            call.result = tool::value::make_error("failed to save document");
    } else if (call.name == u"getContent" && !count) {
        call.result = tool::value::make_array();
        // The text comes first, then anchor and caret; either offset is undefined if that place is
        // not in the content.
        for (const tool::value& item : {tool::value(joined_lines(false)), offset_of(anchor), offset_of(caret)})
            call.result.append(item);
    } else if (call.name == u"emptyDocument" && !count) {
        // Unlike setContent, this is a step of the history.
        call.result = change_lines(v, u"empty document", 0, line_count(), make_lines({}));
    } else {
        return htmlarea_ctl::on_method_call(v, e, call);
    }
    return true;
}

}  // namespace html::behavior

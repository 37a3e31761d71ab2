/*
 * Lets people choose a file in the window's dialog and keeps its path as the value of the field. A
 * click leads through do_click to choose, which stores the path and shows the file's name, and
 * then the change is told. Code can read the path by get_value, but by set_value it can do no more
 * than empty the field.
 */
#include "controls/forms/file_input.h"

#include "foundation/mime_types.h"
#include "foundation/text_convert.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// "accept" names endings and types: ".txt, image/*". People may still choose another file.
tool::ustring make_filter(const element& e) {
    static const int accept = attr::id_of_name("accept");
    const tool::string wanted = tool::utf8::from_wchars(e.get_attribute(accept)).to_lower();
    tool::string patterns;
    tool::tokens<char> items(wanted, ",");
    for (tool::chars item; items.next(item);) {
        item = item.trim();
        // Each pattern brings its own semicolon in front: ".txt" adds ";*.txt", and a type adds
        // one for each of its endings.
        if (item.starts_with(".")) patterns += ";*" + tool::string(item);
        for (tool::chars ending : tool::extensions_of(item)) patterns += ";*." + tool::string(ending);
    }
    const tool::ustring all = u"All files|*.*";
    if (patterns.is_empty()) return all;
    // The first semicolon is skipped. Where ".txt" gives one pattern, the filter is
    // ".txt|*.txt|All files|*.*".
    return tool::utf8::to_wide_string(wanted + "|" + tool::string(patterns.to_slice().skip(1)) + "|") + all;
}

}  // namespace

// Scripts can't press it, nor strangers by events that they make: a page would open dialogs by itself.
void file_input_ctl::do_click(view& v, element& e, int reason) {
    if (reason == by_code || is_strangers_doing()) return;
    // The control and the element have to outlast the dialog, while which the page may change.
    const tool::handle<ctl> keep(this);
    const tool::handle<element> keep_element(&e);
    file_question question;
    question.caption = u"Select file";
    question.filter = make_filter(e);
    const tool::array<tool::ustring> chosen = v.window().file_dialog(question);
    // Nothing was chosen, or the field has gone from this view in the meantime.
    if (chosen.is_empty() || has_left || e.view() != &v) return;
    choose(v, e, chosen[0]);
    tell(v, e, behavior_code::change, reason);
}

void file_input_ctl::choose(view& v, element& e, const tool::ustring& path) {
    path_ = path;
    e.clear(&v);
    // The part after the last slash: "/a/b.txt" shows "b.txt". Without a slash it is the whole
    // path.
    if (!path.is_empty()) e.append_child(new text(path.view().substr(path.view().rfind(u'/') + 1)), &v);
}

bool file_input_ctl::get_value(view&, element&, tool::value& value) {
    value = path_.is_empty() ? tool::value() : tool::value(path_, tool::value::file);
    return true;
}

bool file_input_ctl::set_value(view& v, element& e, const tool::value& value) {
    const bool empties = value.is_undefined() || value.is(tool::value::kind::null) || value.get_string().is_empty();
    // Other values are ignored, though the answer is true. Emptying it this way tells no change.
    if (empties && !path_.is_empty()) choose(v, e, {});
    return true;
}

}  // namespace html::behavior

#include "controls/forms/file_input.h"

#include "view/view.h"

namespace html::behavior {

// Scripts can't press it: a page would open dialogs by itself.
void file_input_ctl::do_click(view& v, element& e, int reason) {
    if (reason == by_code) return;
    const tool::handle<ctl> keep(this);
    const tool::handle<element> keep_element(&e);
    const tool::array<tool::ustring> chosen = v.file_dialog({});
    if (chosen.is_empty() || has_left || e.view() != &v) return;
    choose(v, e, chosen[0]);
    tell(v, e, behavior_code::change, reason);
}

void file_input_ctl::choose(view& v, element& e, const tool::ustring& path) {
    path_ = path;
    e.clear(&v);
    if (!path.is_empty()) e.append_child(new text(path.view().substr(path.view().rfind(u'/') + 1)), &v);
}

bool file_input_ctl::get_value(view&, element&, tool::value& value) {
    value = path_.is_empty() ? tool::value() : tool::value(path_, tool::value::file);
    return true;
}

bool file_input_ctl::set_value(view& v, element& e, const tool::value& value) {
    const bool empties = value.is_undefined() || value.is(tool::value::kind::null) || value.get_string().is_empty();
    if (empties && !path_.is_empty()) choose(v, e, {});
    return true;
}

}  // namespace html::behavior

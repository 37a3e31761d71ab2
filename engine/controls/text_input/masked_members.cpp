// What scripts find at a masked field: its groups, their values, and its mask.
#include "controls/shared/control_codes.h"
#include "controls/text_input/masked_input.h"
#include "platform/exchange/system_clipboard.h"
#include "view/events/script_members.h"
#include "view/view.h"

namespace html::behavior {

namespace {

using field = masked_edit_ctl;

// A property row with one function has no setter, so scripts can read groupsCount but not set it.
constexpr script_member rows[] = {
    script_method<&field::select_all>("selectAll", 0),
    script_method<&field::select_group>("selectGroup", 1),
    script_method<&field::set_group_value>("setGroupValue", 2),
    script_method<&field::get_group_value>("getGroupValue", 1),
    script_method<&field::group_type>("groupType", 1),
    script_property<&field::get_groups_count>("groupsCount"),
    script_property<&field::get_current_group, &field::set_current_group>("currentGroup"),
    script_property<&field::get_mask, &field::set_mask>("mask"),
    script_property<&field::get_values, &field::set_values>("value"),
};
constinit const script_members field_members{"masked", rows};

}  // namespace

const script_members* masked_edit_ctl::members() const { return &field_members; }

tool::value masked_edit_ctl::select_all(view& v, element& e, arguments) {
    make_current(v, e, none);
    return true;
}

// Without an index it does the same as select_all.
tool::value masked_edit_ctl::select_group(view& v, element& e, arguments a) {
    make_current(v, e, a.is_empty() ? int(none) : a[0].get_int());
    return true;
}

tool::value masked_edit_ctl::set_group_value(view& v, element& e, arguments a) {
    // An index left out means the current group, so a script can act on the group people are in.
    const int index = a.is_empty() ? current_ : a[0].get_int(current_);
    if (index < 0 || index >= mask_.groups.size()) return false;
    // A missing second argument sets the group to undefined. The field is shown again even where
    // the group refuses the value.
    const bool is_set = mask_.groups[index].set_value(a.size() > 1 ? a[1] : tool::value());
    show(v, e);
    return is_set;
}

tool::value masked_edit_ctl::get_group_value(view&, element&, arguments a) {
    const int index = a.is_empty() ? current_ : a[0].get_int(current_);
    return index >= 0 && index < mask_.groups.size() ? mask_.groups[index].get_value() : tool::value();
}

tool::value masked_edit_ctl::group_type(view&, element&, arguments a) {
    // Unlike in the two value methods, a missing index doesn't mean the current group here.
    const int index = a.is_empty() ? int(none) : a[0].get_int();
    if (index < 0 || index >= mask_.groups.size()) return {};
    constexpr char16_t signs[] = u"_@#0|";
    // The kinds are numbered from 1 in the order of the signs, so kind 3 gives signs[2], "#". A
    // new kind needs its sign at the same place.
    return tool::ustring(size_t(1), signs[int(mask_.groups[index].what) - 1]);
}

// One without any group is refused.
void masked_edit_ctl::set_mask(view& v, element& e, const tool::value& wanted) {
    edit_mask fresh = wanted.is_array() ? edit_mask(wanted) : edit_mask(wanted.to_string().to_slice());
    // Leaving before anything is assigned keeps the old mask, its value and the text as they were.
    if (fresh.groups.is_empty()) return;
    fresh.set_text(text(e), placeholder(e));
    mask_ = std::move(fresh);
    // Only a mask given as an array is remembered, so the method "mask" called without arguments
    // gives undefined after a text mask.
    mask_value_ = wanted.is_array() ? wanted : tool::value();
    build(v, e);
}

void masked_edit_ctl::set_values(view& v, element& e, const tool::value& values) {
    // With three groups, an array of two values changes nothing, and the script isn't told.
    if (values.is_undefined() || (values.is_array() && values.size() == mask_.groups.size())) set_value(v, e, values);
}

bool masked_edit_ctl::on_method_call(view& v, element& e, method_call& call) {
    if (call.id != by_name) return false;
    // For selectAll, copy and paste the first argument must be true for anything to happen;
    // without it the call only asks whether it could.
    const bool does_it = !call.arguments.is_empty() && call.arguments[0].get_bool();
    const tool::slice<tool::value> given = call.arguments.to_slice();
    call.result = true;
    // The returned value can be dropped, because select_group returns true in every case and the
    // result is already true.
    if (call.name == u"selectGroup") return select_group(v, e, given), true;
    if (call.name == u"mask") {
        if (given.is_empty())
            call.result = mask_value_;
        else
            set_mask(v, e, given[0]);
        return true;
    }
    if (call.name == u"selectAll") {
        if (does_it) make_current(v, e, none);
        return true;
    }
    if (call.name != u"copy" && call.name != u"paste") return false;
    // Copying is always possible by this answer, pasting only where the field is editable.
    if (!does_it) return call.result = call.name == u"copy" || is_editable(e), true;
    if (call.name == u"copy")
        clipboard::put_text(text(e));
    else
        paste(v, e);
    v.set_focus(&e, focus_cause::code);
    return true;
}

}  // namespace html::behavior

#include "controls/forms/form.h"

#include "controls/forms/form_submission.h"
#include "controls/forms/form_values.h"
#include "controls/shared/control_codes.h"
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/writers.h"
#include "foundation/scope.h"
#include "view/events/script_members.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/popups/popups.h"
#include "view/view.h"

namespace html::behavior {

namespace {

// A button that says nothing of its type sends its form, as on the web.
bool submits(const element& e) {
    const tool::ustring& type = e.get_attribute(attr::type);
    const bool cancels = e.get_attribute(attr::role) == u"cancel-button";
    return type == u"submit" || (e.tag == tag::button && type.is_empty() && !cancels && e.find_behavior("button"));
}

void tell_change(view& v, element& form) { v.post_event({&form, &form, behavior_code::change}, true); }

void ask_to_reset(view& v, element& form, element& source, const tool::value& initial) {
    event_behavior question(&source, &form, behavior_code::reset);
    question.data = initial;
    v.send_event(question);
}

}  // namespace

// All around the form hear of that before it is sent, and may keep it.
void form_ctl::ask_to_submit(view& v, element& form, element& submitter) {
    const tool::handle<form_ctl> keep(this);
    const tool::handle<view> shown_in = form.view();  // the view may be that of the page around its frame
    event_behavior question(&submitter, &form, behavior_code::submit);
    question.data = collect_submitted_values(v, form, shown_, submitter);
    const tool::auto_state asking(asked_, &question);
    const bool is_settled = v.send_event(question) || question.is_default_prevented();
    if (!is_settled && shown_in && form.view() == shown_in) send_form(*shown_in, form, &submitter, question.data);
}

// ---- Values

// Later: its controls have no behaviors yet.
bool form_ctl::attached(view& v, element& form) {
    v.post([self = tool::handle<form_ctl>(this), &v, form = tool::handle<element>(&form)] {
        if (!self->has_left && form->view() == &v) self->initial_values(v, *form);
    });
    return true;
}

const tool::value& form_ctl::initial_values(view& v, element& form) {
    if (!initial_) initial_ = collect_values(v, form, {});
    return *initial_;
}

// Components give their name to what they render, and their field has it as well.
void form_ctl::check_groups(const tool::value& values) {
    values.for_each([&](const tool::value& name, const tool::value& item) {
        has_warned_ = item.is_map() && item.size() == 1 && item.get_item(name).is_defined();
        if (has_warned_)
            debug_printf(debug_subsystem::markup, debug_severity::ignored,
                         "the form has a group \"%S\" with nothing but a field \"%S\": is its name one of a component? "
                         "Properties of components are also attributes of the element that they render\n",
                         name.to_string(), name.to_string());
        return !has_warned_;
    });
}

bool form_ctl::get_value(view& v, element& form, tool::value& value) {
    value = collect_values(v, form, shown_);
    if (!has_warned_) check_groups(value);
    return true;
}

bool form_ctl::set_value(view& v, element& form, const tool::value& value) {
    const bool is_nothing = value.is_undefined() || value.is(tool::value::kind::null);
    if (!is_nothing && !is_map(value)) {  // as the value of an element without one it would replace the fields
        debug_printf(debug_subsystem::markup, debug_severity::rejected,
                     "a form takes an object with a value for each "
                     "name, not \"%S\"\n",
                     value.to_string());
        return true;
    }
    if (!is_nothing) {
        initial_ = value;
        initial_->isolate();
    }
    shown_ = assign_values(v, form, initial_values(v, form));
    return true;
}

// ---- Events

bool form_ctl::handle_behavior_event(view& v, element& form, event_behavior& what) {
    switch (what.code_word) {
        case behavior_code::click: {
            const tool::handle<element> pressed = seen_from(form, what.target.get());
            if (pressed->get_attribute(attr::type) == u"reset") {
                ask_to_reset(v, form, *pressed, initial_values(v, form));
                return true;
            }
            if (submits(*pressed)) ask_to_submit(v, form, *pressed);
            return submits(*pressed);
        }
        case behavior_code::change:
            if (what.target != &form) tell_change(v, form);
            return false;
        // Others, as hosts, may tell it so. Without a server, it is up to the program. A form in it has its own.
        case behavior_code::submit:
            return what.target == &form && &what != asked_ && send_form(v, form, what.source(), what.data);
        case behavior_code::reset:
            if (what.target != &form) return false;
            forget_half_typed(v, form);
            shown_ = assign_values(v, form, what.data.is_defined() ? what.data : initial_values(v, form));
            tell_change(v, form);
            return true;
        default: return false;
    }
}

// What stands in an editor of the form is no part of it.
template <class Test>
static element* find_control(element& form, Test&& test) {
    return find_below(form, [&](element& e) { return test(e) && !is_edited_markup(e); });
}

// Escape and Enter press the buttons that have these parts. Without one, Enter in a field presses what submits, and if
// there is no other field, it needs no button.
bool form_ctl::handle_key(view& v, element& form, event_key& k) {
    const bool cancels = k.key_code == key::escape;
    if (k.code_word != event_key::down || !(cancels || k.key_code == key::enter || k.key_code == key::keypad_enter))
        return false;
    // A mail's fields are its own, and Escape leaves the dialog that shows it.
    const bool is_in_mail = !cancels && view_in(*k.target);
    // Nor are those of the program, in a remark that is a form, a part of that.
    const bool is_in_remark = !is_open_to(k.target.get(), form);
    if (v.keyboard().is_shortcut(k) || is_in_mail || is_in_remark) return false;
    const char16_t* role = cancels ? u"cancel-button" : u"default-button";
    tool::handle<element> button = find_control(form, [&](const element& e) {
        return e.get_attribute(attr::role) == role && !e.is_disabled() && reaches(e, attr::role, k.target.get());
    });
    if (!button && (cancels || k.target->tag != tag::input)) return false;
    const auto sends = [&](const element& e) {
        const int says_so = e.tag == tag::button ? attr::command : attr::type;  // buttons do so by themselves
        return submits(e) && reaches(e, says_so, k.target.get());
    };
    if (!button) button = find_control(form, [&](const element& e) { return sends(e) && !is_of_record(e); });
    if (cancels && v.popups().close_above(button.get())) return true;
    v.focus().finish_typing();
    if (button) {
        method_call click;
        return !button->is_disabled() && button->call_behavior_method(v, click);
    }
    // What a record says of a button may be that it deletes something: the form is sent without it.
    const auto is_other_field = [&](element& e) { return e.tag == tag::input && &e != k.target && e.is_focusable(v); };
    const element* const described = find_control(form, sends);
    if (described ? described->is_disabled() : bool(find_control(form, is_other_field))) return false;
    ask_to_submit(v, form, form);
    return true;
}

// ---- For scripts

tool::value form_ctl::submit(view& v, element& form, tool::slice<tool::value>) {
    ask_to_submit(v, form, form);
    return true;
}

tool::value form_ctl::reset(view& v, element& form, tool::slice<tool::value>) {
    ask_to_reset(v, form, form, initial_values(v, form));
    return true;
}

const script_members* form_ctl::members() const {
    static constexpr script_member rows[] = {script_method<&form_ctl::submit>("submit", 0),
                                             script_method<&form_ctl::reset>("reset", 0)};
    static constexpr script_members all{"form", {rows, std::size(rows)}};
    return &all;
}

bool form_ctl::on_method_call(view& v, element& form, method_call& call) {
    if (call.id != by_name || !call.arguments.is_empty()) return false;
    if (call.name == u"submit") return submit(v, form, {}), true;
    return call.name == u"reset" && (reset(v, form, {}), true);
}

}  // namespace html::behavior

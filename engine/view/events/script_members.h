// What scripts find at an element under the name of a control's class: `e.form.submit()`, `e.slider.max = 10`.
#pragma once

#include "foundation/value.h"

namespace html {

class ctl;
class element;
class view;

// A method has a call; a property has a getter, and a setter unless it is read-only. A value that is an error text is
// thrown.
struct script_member {
    using method = tool::value (*)(ctl&, view&, element&, tool::slice<tool::value> arguments);
    using getter = tool::value (*)(ctl&, view&, element&);
    using setter = void (*)(ctl&, view&, element&, const tool::value&);

    std::string_view name;
    method call = nullptr;
    getter get = nullptr;
    setter set = nullptr;
};

// One static table for each class of controls, answered by ctl::members():
//     constinit const script_member rows[] = {script_method<&form_ctl::submit>("submit"),
//                                             script_property<&form_ctl::size>("size")};
//     constinit const script_members form_members{"form", rows};
struct script_members {
    // What scripts reach by number, and pass in a loop: `e.plaintext[0] = "first line"`. Undefined behind the last one.
    struct items {
        tool::value (*get)(ctl&, view&, element&, int index) = nullptr;
        void (*set)(ctl&, view&, element&, int index, const tool::value&) = nullptr;
    };

    std::string_view class_name;
    tool::slice<script_member> rows;
    items by_number = {};
};

namespace script_members_detail {

template <class T>
struct owner;
template <class Control, class Result, class... Arguments>
struct owner<Result (Control::*)(Arguments...)> {
    using type = Control;
};
template <auto Member>
using owner_of = typename owner<decltype(Member)>::type;

}  // namespace script_members_detail

// tool::value Control::name(view&, element&, tool::slice<tool::value> arguments)
template <auto Call>
constexpr script_member script_method(std::string_view name) {
    using control = script_members_detail::owner_of<Call>;
    return {.name = name, .call = [](ctl& c, view& v, element& e, tool::slice<tool::value> arguments) {
                return (static_cast<control&>(c).*Call)(v, e, arguments);
            }};
}

// tool::value Control::get_name(view&, element&), and void Control::set_name(view&, element&, const tool::value&)
template <auto Get, auto Set = nullptr>
constexpr script_member script_property(std::string_view name) {
    using control = script_members_detail::owner_of<Get>;
    script_member row{.name = name,
                      .get = [](ctl& c, view& v, element& e) { return (static_cast<control&>(c).*Get)(v, e); }};
    if constexpr (Set != nullptr)
        row.set = [](ctl& c, view& v, element& e, const tool::value& value) {
            (static_cast<control&>(c).*Set)(v, e, value);
        };
    return row;
}

}  // namespace html

// What scripts and hosts find at a control: `e.form.submit()`, `e.slider.max = 10`. The table is ctl::members():
//     constinit const script_member rows[] = {script_method<&form_ctl::submit>("submit", 0),
//                                             script_property<&form_ctl::size>("size")};
//     constinit const script_members form_members{"form", rows};
#pragma once

#include "view/events/behavior.h"

namespace html {

using script_member = tool::asset_member;

namespace script_members_detail {

// Called while the control belongs to an element that a view shows. Any other one answers nothing.
using control_call = tool::value(ctl&, view&, element&, tool::slice<tool::value> arguments);
fenlow_bool call_control(fom_asset_t*, control_call*, uint32_t count, const fenlow_value* arguments, fenlow_value* out);
inline tool::value& own(fenlow_value* v) { return *reinterpret_cast<tool::value*>(v); }
inline const tool::value& own(const fenlow_value* v) { return *reinterpret_cast<const tool::value*>(v); }
inline fenlow_value* lent(tool::value* v) { return reinterpret_cast<fenlow_value*>(v); }
inline const fenlow_value* lent(const tool::value* v) { return reinterpret_cast<const fenlow_value*>(v); }
fenlow_bool set_at_control(fom_asset_t*, control_call*, fenlow_value*);

template <auto Get>
fenlow_bool get_item(fom_asset_t* asset, const fenlow_value* key, fenlow_value* out) {
    auto get = [](ctl& c, view& v, element& e, tool::slice<tool::value> key) {
        return key[0].is_number() ? Get(c, v, e, key[0].get_int()) : tool::value();
    };
    return call_control(asset, get, 1, key, out);
}
template <auto Set>
fenlow_bool set_item(fom_asset_t* asset, const fenlow_value* key, const fenlow_value* item) {
    auto set = [](ctl& c, view& v, element& e, tool::slice<tool::value> given) {
        if (given[0].is_number()) Set(c, v, e, given[0].get_int(), given[1]);
        return tool::value(given[0].is_number());
    };
    const tool::value given[] = {own(key), own(item)};
    tool::value is_set;
    return call_control(asset, set, 2, lent(given), lent(&is_set)) && is_set.get_bool();
}
template <auto Get>
fenlow_bool next_item(fom_asset_t* asset, fenlow_value* state, fenlow_value* out) {
    const tool::value index = own(state).get_int();
    own(state) = index.get_int() + 1;
    return get_item<Get>(asset, lent(&index), out) && own(out).is_defined();
}

}  // namespace script_members_detail

// tool::value Control::name(view&, element&, tool::slice<tool::value> arguments), which are at most so many. A value
// that is an error text is thrown.
template <auto Call>
constexpr script_member script_method(std::string_view name, uint32_t parameters = 16) {
    using namespace script_members_detail;
    return {.name = name,
            .call =
                [](fom_asset_t* asset, uint32_t count, const fenlow_value* arguments, fenlow_value* out) {
                    auto call = [](ctl& c, view& v, element& e, tool::slice<tool::value> given) {
                        return (static_cast<tool::owner_of<Call>&>(c).*Call)(v, e, given);
                    };
                    return call_control(asset, call, count, arguments, out);
                },
            .parameters = parameters};
}

// tool::value Control::get_name(view&, element&), and void Control::set_name(view&, element&, const tool::value&)
template <auto Get, auto Set = nullptr>
constexpr script_member script_property(std::string_view name) {
    using namespace script_members_detail;
    script_member row{.name = name, .get = [](fom_asset_t* asset, fenlow_value* out) {
                          auto get = [](ctl& c, view& v, element& e, tool::slice<tool::value>) {
                              return (static_cast<tool::owner_of<Get>&>(c).*Get)(v, e);
                          };
                          return call_control(asset, get, 0, nullptr, out);
                      }};
    if constexpr (Set != nullptr)
        row.set = [](fom_asset_t* asset, fenlow_value* value) {
            auto set = [](ctl& c, view& v, element& e, tool::slice<tool::value> given) {
                (static_cast<tool::owner_of<Set>&>(c).*Set)(v, e, given[0]);
                return tool::value();
            };
            return set_at_control(asset, set, value);
        };
    return row;
}

// What scripts reach by number, and pass in a loop: `e.plaintext[0] = "first line"`. Undefined behind the last one.
//     tool::value get(ctl&, view&, element&, int index)
//     void set(ctl&, view&, element&, int index, const tool::value&)
template <auto Get, auto Set>
constexpr tool::asset_items script_items() {
    using namespace script_members_detail;
    return {get_item<Get>, set_item<Set>, next_item<Get>};
}

}  // namespace html

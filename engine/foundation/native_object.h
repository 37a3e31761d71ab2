// The engine's own objects as assets. A static table for each class says what scripts and hosts find at them.
#pragma once

#include "foundation/value.h"

#include <atomic>

struct JSContext;  // of the script engine
struct JSValue;

namespace tool {

// What scripts call for a method in place of its `call`. The number is that of the method in the passport.
using script_method_call = JSValue (*)(JSContext*, JSValue self, int count, JSValue* arguments, int number);

// A method has a call, a property a getter, and a setter unless it is read-only. What has none of them is a number.
struct asset_member {
    std::string_view name;
    fom_method call = nullptr;
    uint32_t parameters = 0;  // a method gets no more arguments than these
    fom_getter get = nullptr;
    fom_setter set = nullptr;
    int32_t number = 0;
    script_method_call direct = nullptr;  // of a method that is called too often for values
};

// What has no row: items by numbers and other keys, and the next one of a loop.
struct asset_items {
    decltype(fom_passport_t::get_item) get = nullptr;
    decltype(fom_passport_t::set_item) set = nullptr;
    decltype(fom_passport_t::next_item) next = nullptr;
};

struct asset_members {
    std::string_view class_name;
    slice<asset_member> rows;
    asset_items items = {};
    uint32_t flags = 0;  // FOM_EXTENSIBLE

    mutable std::atomic<const fom_passport_t*> passport = nullptr;  // passport_of has made it
};

const fom_passport_t* passport_of(const asset_members&);
// The table that a passport was made from; null for those of hosts.
const asset_members* members_of(const fom_passport_t&);

bool is_asset_interface(const char* name);
// False when its getter has nothing to say.
bool read_property(fom_asset_t*, const fom_property_t&, value& out);

// Makes a counted class an asset. The class answers `const fom_passport_t* passport()`, null when it has none.
template <class T>
class asset_of : public fom_asset_t {
public:
    // Null when the asset is of another class.
    static T* from(fom_asset_t* a) { return a && a->isa == &operations ? &self(a) : nullptr; }

protected:
    asset_of() : fom_asset_t{&operations} {}

private:
    static T& self(fom_asset_t* a) { return *static_cast<T*>(static_cast<asset_of*>(a)); }

    static constexpr fom_asset_class_t operations{
        [](fom_asset_t* a) -> int32_t { return self(a).add_ref(); },
        [](fom_asset_t* a) -> int32_t { return self(a).release(); },
        [](fom_asset_t* a, const char* name, void** out) -> fenlow_bool {
            if (!is_asset_interface(name)) return false;
            if (out) self(a).add_ref(), *out = a;
            return true;
        },
        [](fom_asset_t* a) -> const fom_passport_t* { return self(a).passport(); },
    };
};

// ---- Rows

// What a member does, as scripts and hosts call it. An exception becomes an error text, which scripts throw again.
template <class Work>
fenlow_bool answer_member(fenlow_value* out, const Work& work) noexcept {
    value& result = *reinterpret_cast<value*>(out);
    try {
        result = work();
    } catch (const std::exception& e) {
        result = value::make_error(e.what());
    }
    return true;
}

template <class Function>
struct member_owner;
template <class T, class Result, class... Arguments>
struct member_owner<Result (T::*)(Arguments...)> {
    using type = T;
};
template <auto Member>
using owner_of = typename member_owner<decltype(Member)>::type;

// value T::name(slice<value> arguments), which are at most so many
template <auto Call>
constexpr asset_member asset_method(std::string_view name, uint32_t parameters) {
    return {
        .name = name,
        .call = [](fom_asset_t* asset, uint32_t count, const fenlow_value* given, fenlow_value* out) -> fenlow_bool {
            return answer_member(out, [&] {
                return (owner_of<Call>::from(asset)->*Call)({reinterpret_cast<const value*>(given), count});
            });
        },
        .parameters = parameters};
}

// value T::get_name(), and void T::set_name(const value&)
template <auto Get, auto Set = nullptr>
constexpr asset_member asset_property(std::string_view name) {
    asset_member row{.name = name, .get = [](fom_asset_t* asset, fenlow_value* out) -> fenlow_bool {
                         return answer_member(out, [&] { return (owner_of<Get>::from(asset)->*Get)(); });
                     }};
    if constexpr (Set != nullptr)
        row.set = [](fom_asset_t* asset, fenlow_value* given) -> fenlow_bool {
            (owner_of<Set>::from(asset)->*Set)(*reinterpret_cast<const value*>(given));
            return true;
        };
    return row;
}

}  // namespace tool

/*
 * Holds a value of any kind as a type, a units field and one payload, which is a number or a
 * pointer. The make_ methods build values, owning() and add_ref() take the reference that a kind
 * needs, and release() gives it back. The get_ methods read a value as another type. Arrays and
 * maps are shared and not copied, so what set_element() or set_item() writes shows in each value
 * that holds the same object. equals() and hash() belong together: values that are equal must hash
 * alike, so a change in one needs a look at the other.
 */
#include "foundation/value.h"

#include "foundation/flag_text.h"
#include "foundation/native_function.h"
#include "foundation/outside_holds.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"

#include <cmath>

namespace tool {
namespace {

constexpr int unset_int = int(0x80000000);

// An immutable block of bytes, shared by values. Who wants to write takes a copy.
class shared_bytes final : public resource_x<shared_bytes> {
public:
    explicit shared_bytes(bytes content) : content(content) {}
    const array<byte> content;
};

int saturate(double n) {
    // Converting a double that an int can't hold is undefined, so the limits come first: 3e9 gives
    // INT32_MAX. NaN fails both comparisons and becomes 0 in the third test. Otherwise the
    // fraction is cut: -2.7 gives -2.
    return n >= 2147483647.0 ? INT32_MAX : n <= -2147483648.0 ? INT32_MIN : std::isnan(n) ? 0 : int(n);
}

constexpr uint32_t bit(int i) { return 1u << i; }
// em ex % fr, px to dip, width() and height(), vw to ppx, ch
constexpr uint32_t numeric_units = 0b1'1111'1111'0011'1111'1001'1110 & ~bit(6);
// The bound comes before the shift, which is undefined from 32 on. A negative unit, cast to
// unsigned, is huge and fails here too.
constexpr bool takes_number(uint32_t unit) { return unit < 25 && numeric_units >> unit & 1; }

}  // namespace

value::value(ustring text, uint32_t units) : type_(kind::string), units_(units) {
    if (units == secure) text.make_secure();
    // The block changes hands together with its reference. text is left with the empty block, so
    // its destructor doesn't release what this value now holds.
    payload_.pointer = std::exchange(text.data_, ustring::empty_data());
}

value value::make_utf8(chars text, uint32_t units) { return value(utf8::to_wide_string(text), units); }
value value::make_symbol(std::string_view name) { return value(widen_ascii(name), symbol); }

value value::make_length(int unit, double number) {
    const double longest = longest_length(unit);
    // std::clamp lets NaN through, and converting that to a whole number is undefined.
    const bool is_kept = takes_number(uint32_t(unit)) && !std::isnan(number);
    // Lengths are kept in thousandths: 72.5 is 72500, and what is finer is cut off. The longest
    // px, 1 << 25 or 33554432, makes 33554432000, which needs more than 32 bits.
    return make_length_raw(unit, is_kept ? int64_t(std::clamp(number, -longest, longest) * 1000) : 0);
}

double value::longest_length(int unit) {
    constexpr int px = 7, dip = 13, ppx = 23;
    return unit == px || unit == dip || unit == ppx ? 1 << 25 : INT32_MAX / 1000.0;
}

value value::make_enumeration(int code, const keyword_table& table) {
    // The code goes into the units and the table into the payload, as a bare pointer: a table must
    // outlive the values made with it.
    value v = raw(kind::enumeration, uint32_t(code), 0);
    v.payload_.table = &table;
    return v;
}

value value::owning(kind type, uint32_t units, tool::resource* object) {
    value v = raw(type, units, 0);
    v.payload_.object = object;
    // add_ref() goes by the type and the payload, so both must be set before.
    v.add_ref();
    return v;
}

value value::make_array(slice<value> items, uint32_t units) {
    auto* list = new array_value;
    list->items.push_range(items);
    return wrap_array(list, units);
}
value value::make_array_of_size(int count) {
    auto* list = new array_value;
    list->items.resize(std::max(count, 0));
    return wrap_array(list, plain_list);
}
value value::wrap_array(array_value* list, uint32_t units) { return owning(kind::array, units, list); }
value value::make_map(function_value* map) { return owning(kind::map, 0, map ? map : new function_value); }
value value::make_function(function_value* call) { return owning(kind::function, 0, call ? call : new function_value); }
value value::make_function(std::u16string_view name, std::initializer_list<value> parameters) {
    auto* call = new function_value(name);
    for (const value& parameter : parameters) call->add_param(parameter);
    return make_function(call);
}
value value::make_bytes(tool::bytes content, uint32_t units) {
    // Without bytes there is no block. The null payload is expected by add_ref(), release() and
    // get_bytes(), and makes two empty values of the same units equal.
    return content.is_empty() ? raw(kind::bytes, units, 0) : owning(kind::bytes, units, new shared_bytes(content));
}
value value::make_script_object(object_proxy* proxy, script_kind k) { return owning(kind::script_object, k, proxy); }
value value::make_object(tool::resource* object) { return object ? owning(kind::object, 0, object) : make_null(); }
value value::make_resource(tool::resource* object, uint32_t units) {
    return object ? owning(kind::resource, units, object) : make_null();
}
value value::make_asset(fom_asset_t* asset) {
    value v = raw(kind::asset, 0, 0);
    v.payload_.pointer = asset;
    v.add_ref();
    return v;
}

namespace {

// Values go from thread to thread.
void hold(resource& object) { outside_holds::is_covered(object) ? outside_holds::add(object) : void(object.add_ref()); }
// The test must answer as it did in hold(), or the reference is given back to another count than
// it was taken from.
void let_go(resource& object) {
    outside_holds::is_covered(object) ? outside_holds::drop(object) : void(object.release());
}

}  // namespace

void value::add_ref() const noexcept {
    // Numbers, colors and enumerations count nothing, and assets are counted by the functions they
    // bring along. A kind that gets a case here needs its counterpart in release(), or its objects
    // leak.
    switch (type_) {
        case kind::string: ustring::add_ref(static_cast<ustring::block*>(payload_.pointer)); break;
        case kind::array:
        case kind::map:
        case kind::function:
        case kind::bytes:
        case kind::script_object:
            if (payload_.object) payload_.object->add_ref();
            break;
        case kind::object:
        case kind::resource:
            if (payload_.object) hold(*payload_.object);
            break;
        case kind::asset:
            if (auto* asset = get_asset()) asset->isa->add_ref(asset);
            break;
        default: break;
    }
}

// Type and payload stay as they were, so the caller must overwrite the value or be done with it: a
// second call would give back a reference that belongs to somebody else.
void value::release() noexcept {
    switch (type_) {
        case kind::string: ustring::release(static_cast<ustring::block*>(payload_.pointer)); break;
        case kind::array:
        case kind::map:
        case kind::function:
        case kind::bytes:
        case kind::script_object:
            if (payload_.object) payload_.object->release();
            break;
        case kind::object:
        case kind::resource:
            if (payload_.object) let_go(*payload_.object);
            break;
        case kind::asset:
            if (auto* asset = get_asset()) asset->isa->release(asset);
            break;
        default: break;
    }
}

int value::length_to_int() const {
    // rem and ch have no whole number of their own
    return takes_number(units_) && units_ != 22 && units_ != 24 ? int(length_thousandths() / 1000) : 0;
}
double value::length_to_double() const { return takes_number(units_) ? double(length_thousandths()) / 1000 : 0; }

// The substitute is for kinds without a whole number, such as arrays and dates. A string goes
// through to_int() instead, and a length whose unit takes no number gives 0.
int value::get_int(int otherwise) const {
    switch (type_) {
        case kind::boolean:
        case kind::integer:
        case kind::color: return int(payload_.integer);
        // Limited and not cut: 2^32 gives INT32_MAX, where a plain cast would leave 0.
        case kind::int64: return int(std::clamp<int64_t>(payload_.integer, INT32_MIN, INT32_MAX));
        case kind::real: return saturate(payload_.real);
        case kind::string: return to_int(get_chars());
        case kind::length: return length_to_int();
        case kind::enumeration: return int(units_);
        default: return otherwise;
    }
}
int value::get_int_rounded() const { return is(kind::real) ? saturate(std::round(payload_.real)) : get_int(); }
int value::get_int_or_unset() const { return is_number() ? get_int() : unset_int; }

int64_t value::get_int64() const {
    switch (type_) {
        case kind::boolean:
        case kind::integer:
        case kind::date:
        case kind::int64: return payload_.integer;
        case kind::real:
            // The bound is a little below 2^63, about 9.223e18, so that the cast stays defined;
            // beyond it, the sign picks the limit.
            return std::abs(payload_.real) < 9.2e18 ? int64_t(payload_.real)
                   : payload_.real < 0              ? INT64_MIN
                                                    : INT64_MAX;
        default: return get_int();
    }
}

double value::get_double(double otherwise) const {
    switch (type_) {
        case kind::real:
        case kind::duration:
        case kind::angle: return payload_.real;
        case kind::integer:
        case kind::int64: return double(payload_.integer);
        case kind::length: return length_to_double();
        default: return otherwise;
    }
}
double value::get_duration(double otherwise) const {
    return is(kind::duration) || is_number() ? get_double() : otherwise;
}
double value::get_angle(double otherwise) const {
    if (is(kind::angle)) return payload_.real;
    // A bare number counts as degrees: 180 gives about 3.1416.
    return is_number() ? get_double() * angle::radians_per(angle_unit::deg) : otherwise;
}

bool value::get_bool(bool otherwise) const {
    switch (type_) {
        case kind::boolean:
        case kind::integer:
        case kind::length:
        case kind::object: return payload_.integer != 0;
        // The fraction is cut first, so 0.5 is false and -1.5 is true.
        case kind::real:
        case kind::duration:
        case kind::angle: return std::trunc(payload_.real) != 0;
        case kind::string: return !get_chars().is_empty() && !equals_ascii(get_chars(), "false");
        case kind::array:
        case kind::map: return size() > 0;
        default: return otherwise;
    }
}
bool value::to_bool() const {
    if (is(kind::boolean)) return payload_.integer != 0;
    return says_yes(get_chars());
}

const keyword_table* value::enumeration_table() const { return is(kind::enumeration) ? payload_.table : nullptr; }
// A view into the block that this value holds, good only as long as the value keeps it. Use
// get_string() for a text that has to stay.
wchars value::get_chars() const {
    if (!is_string()) return {};
    auto* text = static_cast<ustring::block*>(payload_.pointer);
    return {text->text(), size_t(text->length)};
}
ustring value::get_string() const {
    if (!is_string()) return {};
    auto* text = static_cast<ustring::block*>(payload_.pointer);
    // The returned ustring takes over this reference and gives it back at its end. Without it, the
    // block would be released once too often.
    ustring::add_ref(text);
    return ustring(text);
}
tool::resource* value::get_resource() const {
    return is(kind::resource) || is(kind::object) ? payload_.object : nullptr;
}
object_proxy* value::get_script_object() const {
    return is(kind::script_object) ? static_cast<object_proxy*>(payload_.object) : nullptr;
}
native_functor_holder* value::get_native_function() const {
    return is(kind::resource) ? as<native_functor_holder>(payload_.object) : nullptr;
}
fom_asset_t* value::get_asset() const {
    return is(kind::asset) ? static_cast<fom_asset_t*>(payload_.pointer) : nullptr;
}

bytes value::get_bytes(int* element_size, bool* is_signed, bool* is_floating) const {
    bytes content;
    // For bytes, the units describe the elements: the low four bits are their size, 0x10 marks
    // floating ones and 0x20 signed ones. So 0x24 means signed elements of four bytes, and a size
    // of 0 counts as 1.
    int size = std::max(1, int(units_ & 15));
    bool with_sign = units_ & 0x20, with_fraction = units_ & 0x10;
    if (is_script(script_bytes)) {
        if (!get_script_object()->get_bytes(content, size, with_sign, with_fraction)) return {};
    } else if (!is(kind::bytes)) {
        return {};
    } else if (payload_.object) {
        content = static_cast<shared_bytes*>(payload_.object)->content;
    }
    if (element_size) *element_size = size;
    if (is_signed) *is_signed = with_sign;
    if (is_floating) *is_floating = with_fraction;
    return content;
}

array_value* value::get_array() const { return is(kind::array) ? static_cast<array_value*>(payload_.object) : nullptr; }
function_value* value::get_function() const {
    return is(kind::map) || is(kind::function) ? static_cast<function_value*>(payload_.object) : nullptr;
}
function_value* value::get_function_call(std::u16string_view name) const {
    return is(kind::function) && get_function()->name == wchars(name) ? get_function() : nullptr;
}

int value::size() const {
    if (is_string()) return int(get_chars().length());
    if (auto* list = get_array()) return list->items.size();
    if (auto* function = get_function()) return function->params.size();
    if (auto* proxy = get_script_object()) return proxy->count();
    return 0;
}

value value::get_element(int index) const {
    if (auto* list = get_array()) return list->items.at(index);
    if (auto* function = get_function()) return function->param(index);
    if (auto* proxy = get_script_object()) return proxy->get_by_index(index);
    return {};
}
bool value::set_element(int index, value item) {
    if (auto* proxy = get_script_object()) return proxy->set_by_index(index, item);
    auto* list = get_array();
    if (!list || index < 0) return false;
    // Setting behind the end makes the list longer: with 3 items, index 5 makes it 6, and the
    // items 3 and 4 are default values.
    if (index >= list->items.size()) list->items.resize(index + 1);
    list->items[index] = std::move(item);
    return true;
}

value value::get_item(const value& key) const {
    value item;
    if (auto* function = get_function()) function->params.get(key, item);
    if (auto* proxy = get_script_object()) return proxy->get_by_key(key);
    return item;
}
void value::set_item(const value& key, value item) {
    // Only an undefined value becomes a map. A number or an array stays as it is, and the item is
    // dropped.
    if (is_undefined()) *this = make_map();
    if (auto* function = get_function())
        function->add_param(key, std::move(item));
    else if (auto* proxy = get_script_object())
        proxy->set_by_key(key, item);
}
void value::append(value item) {
    // Unlike in set_item(), any other kind gives way to a new array, and what the value held isn't
    // put into it.
    if (!get_array()) *this = make_array();
    get_array()->items.push(std::move(item));
}
void value::append_pair(const value& key, value item) {
    if (!get_function()) *this = make_map();
    get_function()->add_param(key, std::move(item));
}
slice<value> value::style_items() const {
    if (auto* list = get_array()) return list->items;
    // A single value passes as a list of one without a copy. The slice points to this value and
    // must not outlive it.
    return {this, 1};
}

// The result tells whether this kind has items to visit, not whether the visit got to the end: it
// is true for an empty array and also after visit has stopped the loop.
bool value::for_each(const std::function<bool(const value&, const value&)>& visit) const {
    if (auto* list = get_array()) {
        for (int i = 0; i < list->items.size(); ++i) {
            // visit gets a copy, and the size is asked for anew each time, so the list may change
            // meanwhile.
            if (!visit(value(), value(list->items[i]))) break;
        }
    } else if (auto* function = get_function()) {
        for (int i = 0; i < function->params.size(); ++i) {
            auto parameter = function->params.at(i);
            if (!visit(parameter.key, parameter.value)) break;
        }
    } else if (auto* proxy = get_script_object()) {
        proxy->for_each(visit);
    } else {
        return false;
    }
    return true;
}

void value::each_item(const std::function<void(const value&)>& visit) const {
    if (is_array())
        for_each([&](const value&, const value& item) { return visit(item), true; });
    else if (is_defined())
        visit(*this);
}

void value::isolate() {
    bool is_endless = false;  // objects that hold themselves, or others twice, which hold others twice
    auto walk = [&](auto&& self, value& v, int depth) -> void {
        // The depth alone is no limit: where each of 30 levels holds the next one twice, the walk
        // takes 2^30 steps, over a billion. So patience is asked at each step, and once the flag
        // is set, the branches still open return at once.
        is_endless |= depth > max_depth || patience::is_over();
        if (is_endless) return;
        // Replaced first, since the new value may be an array or a map with script objects inside,
        // which the lines below then walk.
        if (auto* proxy = v.get_script_object()) v = proxy->isolate();
        if (auto* list = v.get_array()) {
            for (value& item : list->items) self(self, item, depth + 1);
        } else if (auto* function = v.get_function()) {
            for (int i = 0; i < function->params.size(); ++i) self(self, function->params.value_at(i), depth + 1);
        }
    };
    walk(walk, *this, 0);
    if (patience::is_over()) clear();  // half of it is of no use to anybody
}

value value::replace_texts(const std::function<value(const value& text)>& replace) const {
    auto walk = [&replace](auto&& self, const value& source, int depth) -> value {
        // What lies too deep is shared with the source and not copied. This also ends the walk
        // through a value that holds itself.
        if (depth > max_depth) return source;
        if (source.is_string()) return replace(source);
        if (auto* list = source.get_array()) {
            // Arrays, maps and functions are built anew, since other values may share the
            // source's. The units go along, as they tell what sort of list it is.
            value copy = make_array({}, source.units_);
            for (const value& item : list->items) copy.append(self(self, item, depth + 1));
            return copy;
        }
        if (auto* function = source.get_function()) {
            auto* copy = new function_value(function->name.view());
            value result = source.is_map() ? make_map(copy) : make_function(copy);
            for (const auto& parameter : function->params)
                copy->params.push(parameter.key, self(self, parameter.value, depth + 1));
            return result;
        }
        return source;
    };
    return walk(walk, *this, 0);
}

value value::resolve_symbols(const dictionary<ustring, value>& names) const {
    return replace_texts([&names](const value& text) {
        // A name is looked up once: if "a" stands for the symbol "b", the result is that symbol,
        // even where "b" has a value too. Unknown symbols and other strings stay.
        const value* named = text.is_symbol() ? names.find(text.get_string()) : nullptr;
        return named ? *named : text;
    });
}

bool value::get_variable_reference(ustring& name, value& fallback) const {
    if (!is_function_call(u"var") && !is_function_call(u"color") && !is_function_call(u"length")) return false;
    const function_value& reference = *get_function();
    if (!reference.param(0).is_string()) return false;
    wchars text = reference.param(0).get_chars();
    // var(--size, 10px) gives the name "size" and the fallback 10px. Without a second parameter,
    // fallback keeps what the caller put into it.
    name = text.starts_with(u"--") ? text.skip(2) : text;
    if (reference.params.size() > 1) fallback = reference.param(1);
    return true;
}

value value::call(const value& self, slice<value> arguments) const {
    if (auto* proxy = get_script_object()) return proxy->call(self, arguments);
    if (auto* function = get_native_function()) return function->invoke(arguments);
    return make_error("is not a function");
}

bool value::equals(const value& other, bool loose, int depth) const {
    // The string "5" and the number 5 are equal this way. It holds for the outermost values only,
    // since items and parameters are compared with loose as false.
    if (loose && is_string() != other.is_string()) return to_string() == other.to_string();
    if (type_ != other.type_) return false;
    // Units don't count between strings, so a symbol equals a quoted text; hash() leaves them out
    // too.
    if (is_string()) return get_chars() == other.get_chars();
    // The same bits are the same number or the same object. Shared arrays and maps are thus equal
    // without a walk through their items.
    if (payload_.integer == other.payload_.integer) return units_ == other.units_;
    // Values nested deeper than this count as different, which keeps those that hold themselves
    // from using up the stack.
    if (depth > max_depth) return false;
    switch (type_) {
        // Needed for 0.0 and -0.0, which are equal though their bits differ.
        case kind::real: return payload_.real == other.payload_.real && units_ == other.units_;
        case kind::array: {
            const auto &a = get_array()->items, &b = other.get_array()->items;
            return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                              [depth](const value& x, const value& y) { return x.equals(y, false, depth + 1); });
        }
        case kind::map:
        case kind::function: return get_function()->equals(*other.get_function(), depth);
        case kind::bytes: return get_bytes() == other.get_bytes() && units_ == other.units_;
        case kind::script_object: return get_script_object()->equals(*other.get_script_object());
        default: return false;
    }
}

uint32_t value::hash(int depth) const {
    uint32_t low = uint32_t(payload_.integer), type = uint32_t(type_);
    switch (type_) {
        case kind::null: return 1 + units_;
        case kind::boolean: return 2 + low;
        case kind::integer:
        case kind::length: return type + low + 1 + units_;
        case kind::real:
            // Both zeros are equal and must hash alike. The upper half is added because round
            // numbers differ only there: 1.0 is 0x3FF0000000000000 and 2.0 is 0x4000000000000000,
            // both with a lower half of 0.
            return payload_.real == 0 ? type + units_ : type + low + units_ + uint32_t(payload_.integer >> 32);
        case kind::duration:
        case kind::angle: return type + low + units_;
        case kind::string: return hash_text(get_chars());
        case kind::array: {
            if (depth > max_depth) return type;
            const auto& items = get_array()->items;
            uint32_t hash = uint32_t(items.size());
            for (const value& item : items) hash = hash_combine(hash, item.hash(depth + 1));
            return hash;
        }
        case kind::map:
        case kind::function: return depth > max_depth ? type : get_function()->hash(depth);
        case kind::color: return type + low + uint32_t(payload_.integer >> 32);
        case kind::enumeration: return units_;
        // Kinds without a case, such as bytes, share the 0. Equal ones still hash alike, and
        // equals() tells the others apart.
        default: return 0;
    }
}

// Keyed parameters are equal in any order, positional ones at the same place.
bool function_value::equals(const function_value& other, int depth) const {
    if (name != other.name || params.size() != other.params.size()) return false;
    for (int i = 0; i < params.size(); ++i) {
        const auto& mine = params.at(i);
        // With keys, f(a: 1, b: 2) equals f(b: 2, a: 1); without them, f(1, 2) and f(2, 1) differ.
        const value* theirs = mine.key.is_defined() ? other.params.find(mine.key) : &other.param(i);
        if (!theirs || !mine.value.equals(*theirs, false, depth + 1)) return false;
        // The value at the same place may have a key in the other call: without this test, f(1)
        // would equal f(a: 1).
        if (mine.key.is_undefined() && other.params.at(i).key.is_defined()) return false;
    }
    return true;
}

uint32_t function_value::hash(int depth) const {
    uint32_t keyed = 0, positional = uint32_t(params.size());
    for (const auto& parameter : params) {
        uint32_t item = parameter.value.hash(depth + 1);
        // Keyed parameters are added up, since a sum is the same in any order, just as equals()
        // takes them. Positional ones are combined one after the other, so that their order
        // counts.
        if (parameter.key.is_defined())
            keyed += hash_uint32(hash_combine(parameter.key.hash(), item));
        else
            positional = hash_combine(positional, item);
    }
    return name.hash() ^ hash_combine(positional, keyed);
}

}  // namespace tool

namespace html {

bool is_color_function_value(const tool::value& v) {
    static constexpr std::u16string_view names[] = {
        u"rgb",   u"rgba",  u"color", u"hsl", u"hsla", u"hsv",   u"hwb",          u"color-mix",
        u"oklch", u"oklab", u"lch",   u"lab", u"tint", u"morph", u"currentcolor", u"light-dark"};
    if (!v.is_function_call()) return false;
    tool::wchars name = v.get_function()->name;
    // Only the name decides, in upper or lower case; the parameters aren't looked at.
    return std::ranges::any_of(names, [name](auto known) { return name.equals_ignore_case(known); });
}

bool is_length_function_value(const tool::value& v) { return v.is_function_call(u"length"); }

}  // namespace html

// The one variant type: attribute values, style values, script and host values.
#pragma once

#include "api/fenlow_assets.h"
#include "foundation/array.h"
#include "foundation/dictionary.h"
#include "foundation/keyword_table.h"
#include "foundation/measures.h"
#include "foundation/resource.h"
#include "foundation/text.h"

#include <functional>

namespace tool {

class array_value;
class function_value;
class native_functor_holder;
class object_proxy;

// 16 bytes, the same record that hosts see. Copies share strings, arrays, maps and objects; changing a shared array
// or map changes it for every copy. Readers of another type answer their default; nothing here throws.
class value {
public:
    enum class kind : uint32_t {
        undefined,
        null,
        boolean,
        integer,
        real,
        string,
        date,
        int64,
        length,
        array,
        map,
        function,
        bytes,
        script_object,
        object,
        resource,
        range,
        duration,
        angle,
        color,
        enumeration,
        asset
    };
    // Units of a null.
    enum keyword : uint32_t {
        plain_null = 0,
        nothing = 1,
        cancel = 0xAFED,
        none = 0xAFEE,
        automatic = 0xAFEF,
        unset = 0xAFF0,
        initial = 0xAFF1,
        inherit = 0xFFFF
    };
    // Units of a string.
    enum string_kind : uint32_t {
        plain = 0,
        error = 1,
        secure = 2,
        url = 3,
        selector = 4,
        library = 5,
        path = 6,
        icon = 7,
        file = 0xFFFE,  // the path of one: its content is meant
        symbol = 0xFFFF
    };
    // Units of an array: the separator of its style text.
    enum list_kind : uint32_t { plain_list = 0, space_list = 1, comma_list = 2, slash_list = 3, appended_list = 4 };
    // Units of a map. Scripts get an object without a prototype, but an ordinary one for the copy of another script's.
    enum map_kind : uint32_t { plain_map = 0, copied_object = 1 };
    // Units of an object that belongs to a script.
    enum script_kind : uint32_t { script_list = 0, script_map = 1, script_function = 4, script_bytes = 6 };

    // Arrays and maps are shared and can come to contain themselves; nobody reads, writes or looks deeper than this.
    static constexpr int max_depth = 200;

    value() noexcept = default;
    value(bool b) : type_(kind::boolean) { payload_.integer = b; }
    value(int n, uint32_t units = 0) : type_(kind::integer), units_(units) { payload_.integer = n; }
    value(int64_t n) : type_(kind::int64) { payload_.integer = n; }
    value(double n) : type_(kind::real) { payload_.real = n; }
    value(ustring text, uint32_t units = plain);
    value(wchars text, uint32_t units = plain) : value(ustring(text), units) {}
    value(const char16_t* text, uint32_t units = plain) : value(ustring(text), units) {}
    template <class T>
    value(T*) = delete;  // a pointer would pass as a bool; the makers below take objects
    value(angle a) : type_(kind::angle), units_(uint32_t(a.unit)) { payload_.real = a.radians; }
    value(duration d) : type_(kind::duration), units_(uint32_t(d.unit)) { payload_.real = d.seconds; }
    value(const value& other) noexcept : type_(other.type_), units_(other.units_), payload_(other.payload_) {
        add_ref();
    }
    value(value&& other) noexcept
        : type_(std::exchange(other.type_, kind::undefined)),
          units_(std::exchange(other.units_, 0)),
          payload_(std::exchange(other.payload_, {})) {}
    ~value() { release(); }
    value& operator=(value other) noexcept {
        std::swap(type_, other.type_);
        std::swap(units_, other.units_);
        std::swap(payload_, other.payload_);
        return *this;
    }
    void clear() { *this = value(); }

    static value make_null(uint32_t keyword = plain_null) { return raw(kind::null, keyword, 0); }
    static value make_inherit() { return make_null(inherit); }
    static value make_utf8(chars text, uint32_t units = plain);
    static value make_symbol(std::string_view ascii_name);
    static value make_error(chars message) { return make_utf8(message, error); }
    // The number is kept in thousandths of the unit, up to its bound; units that take no number keep 0.
    static value make_length(int unit, double number);
    static value make_length_raw(int unit, int64_t thousandths) {
        return raw(kind::length, uint32_t(unit), thousandths);
    }
    // Pixels go further than the others: a list of two million lines is that high.
    static double longest_length(int unit);
    static value make_date(int64_t ticks, uint32_t format_bits) { return raw(kind::date, format_bits, ticks); }
    static value make_range(int first, int last) {
        return raw(kind::range, 0, int64_t(uint64_t(uint32_t(first)) << 32 | uint32_t(last)));
    }
    // The eight bytes of a style colour; html::color_v reads and writes them.
    static value make_color(uint64_t bits) { return raw(kind::color, 0, int64_t(bits)); }
    static value make_enumeration(int code, const keyword_table& table);
    static value make_array(slice<value> items = {}, uint32_t units = plain_list);
    static value make_array_of_size(int count);
    static value wrap_array(array_value*, uint32_t units);
    static value make_map(function_value* = nullptr);
    static value make_function(function_value* = nullptr);
    static value make_function(std::u16string_view name, std::initializer_list<value> parameters = {});
    static value make_bytes(bytes, uint32_t units = 0);
    static value make_script_object(object_proxy*, script_kind);
    // A null resource gives a null value.
    static value make_object(tool::resource*);
    static value make_resource(tool::resource*, uint32_t units = 0);
    static value make_asset(fom_asset_t*);

    kind type() const { return type_; }
    uint32_t units() const { return units_; }
    void set_units(uint32_t units) { units_ = units; }
    bool is(kind type) const { return type_ == type; }
    bool is_defined() const { return type_ != kind::undefined; }
    bool is_undefined() const { return type_ == kind::undefined; }
    bool is_null(uint32_t keyword) const { return type_ == kind::null && units_ == keyword; }
    bool is_inherit() const { return is_null(inherit); }
    bool is_string() const { return type_ == kind::string; }
    bool is_symbol() const { return type_ == kind::string && units_ == symbol; }
    bool is_number() const { return is(kind::integer) || is(kind::real) || is(kind::int64); }
    bool is_script(script_kind wanted) const { return type_ == kind::script_object && units_ == wanted; }
    bool is_array() const { return is(kind::array) || is_script(script_list); }
    bool is_map() const { return is(kind::map); }
    bool is_function_call() const { return is(kind::function); }
    bool is_function_call(std::u16string_view name) const { return get_function_call(name); }

    // Saturates; text is read as an integer with the radix it names.
    int get_int(int otherwise = 0) const;
    int get_int_rounded() const;
    // 0x80000000, the engine's mark for a missing integer, when this is no number.
    int get_int_or_unset() const;
    int64_t get_int64() const;
    double get_double(double otherwise = 0) const;
    double get_duration(double otherwise = 0) const;  // seconds
    double get_angle(double otherwise = 0) const;     // radians; a plain number counts as degrees
    bool get_bool(bool otherwise = false) const;
    // For flag attributes and options: all but "false", "no" and "off" is true.
    bool to_bool() const;
    int64_t length_thousandths() const { return payload_.integer; }
    uint64_t color_bits() const { return uint64_t(payload_.integer); }
    int range_first() const { return int(uint64_t(payload_.integer) >> 32); }
    int range_last() const { return int(payload_.integer); }
    const keyword_table* enumeration_table() const;
    wchars get_chars() const;
    ustring get_string() const;
    tool::resource* get_resource() const;  // of the types object and resource
    object_proxy* get_script_object() const;
    native_functor_holder* get_native_function() const;
    fom_asset_t* get_asset() const;
    bytes get_bytes(int* element_size = nullptr, bool* is_signed = nullptr, bool* is_floating = nullptr) const;

    // Items of arrays, maps, function calls and script objects.
    int size() const;
    value get_element(int index) const;
    bool set_element(int index, value item);
    value get_item(const value& key) const;
    value get_item(std::string_view ascii_name) const { return get_item(make_symbol(ascii_name)); }
    value get_item(const char* ascii_name) const { return get_item(std::string_view(ascii_name)); }
    void set_item(const value& key, value item);
    void set_item(std::string_view ascii_name, value item) { set_item(make_symbol(ascii_name), std::move(item)); }
    void set_item(const char* ascii_name, value item) { set_item(std::string_view(ascii_name), std::move(item)); }
    void append(value item);
    void append_pair(const value& key, value item);
    // Of all that has items, until the visitor answers false. Lists have no keys. False for what has no items.
    bool for_each(const std::function<bool(const value& key, const value& item)>&) const;
    // Of a list, also of one that belongs to a script. What is no list is one item, itself; what is undefined is none.
    void each_item(const std::function<void(const value& item)>&) const;
    // Of a list in a style, which never belongs to a script. What is no list is one item, itself.
    slice<value> style_items() const;
    void isolate();
    // A copy with what the function makes of each text, at any depth.
    value replace_texts(const std::function<value(const value& text)>&) const;
    value resolve_symbols(const dictionary<ustring, value>& names) const;

    array_value* get_array() const;
    function_value* get_function() const;  // of a map or a function call
    function_value* get_function_call(std::u16string_view name) const;
    // var(--name, fallback), color(…) and length(…); the name comes without its two hyphens.
    bool get_variable_reference(ustring& name, value& fallback) const;
    value call(const value& self, slice<value> arguments) const;

    // Strings are equal when their text is, whatever their units.
    bool equals(const value& other, bool loose = false) const { return equals(other, loose, 0); }
    friend bool operator==(const value& a, const value& b) { return a.equals(b); }
    uint32_t hash() const { return hash(0); }

    // The text form: "12.5px", "1m30s", "#FF0000"; arrays and maps as JSON, function calls as style text.
    ustring to_string() const;
    string to_string_utf8() const;
    // Lists of style values with their separators.
    ustring to_css_string() const;
    // A keyword, number, date or number with a unit when the text is one, else the text itself.
    static value parse(const ustring& text);
    // Undefined when the text doesn't begin with a number and a unit.
    static value parse_number(wchars text);
    // What the text says as JSON when that is of the wanted kind, else the text itself.
    static value parse_as(const ustring& text, int wanted_kind);

private:
    friend class function_value;

    static value raw(kind type, uint32_t units, int64_t payload) {
        value v;
        v.type_ = type, v.units_ = units, v.payload_.integer = payload;
        return v;
    }
    static value owning(kind type, uint32_t units, tool::resource* object);
    void add_ref() const noexcept;
    void release() noexcept;
    int length_to_int() const;
    double length_to_double() const;
    bool equals(const value& other, bool loose, int depth) const;
    uint32_t hash(int depth) const;

    kind type_ = kind::undefined;
    uint32_t units_ = 0;
    union payload {
        int64_t integer = 0;
        double real;
        void* pointer;
        const keyword_table* table;
        tool::resource* object;
    } payload_;
};
static_assert(sizeof(value) == 16);

template <>
struct key_traits<value> {
    static uint32_t hash(const value& key) { return key.hash(); }
    static bool is_searchable(const value& key) { return key.is_defined(); }
};

class array_value final : public resource_x<array_value> {
public:
    array<value> items;
};

// What maps and function calls hold: a name, empty for maps, and parameters in order.
// A positional parameter has an undefined key.
class function_value final : public resource_x<function_value> {
public:
    function_value() = default;
    explicit function_value(std::u16string_view name) : name(name) {}

    void add_param(const value& key, value item) {
        if (key.is_defined())
            params.set(key, std::move(item));
        else
            params.push(value(), std::move(item));
    }
    void add_param(value item) { params.push(value(), std::move(item)); }
    const value& param(int index) const { return params.at(index).value; }

    bool equals(const function_value& other, int depth = 0) const;
    uint32_t hash(int depth = 0) const;

    ustring name;
    dictionary<value, value> params;
};

// The native side of a script object; the script runtime implements it.
class object_proxy : public resource_x<object_proxy> {
public:
    virtual int count() const = 0;
    virtual value get_by_index(int) const = 0;
    virtual bool set_by_index(int, const value&) = 0;
    virtual value get_by_key(const value& key) const = 0;
    virtual bool set_by_key(const value& key, const value&) = 0;
    virtual bool set_bytes(bytes) = 0;
    virtual bool equals(const object_proxy&) const = 0;
    virtual bool get_bytes(bytes& out, int& element_size, bool& is_signed, bool& is_floating) const = 0;
    virtual value call(const value& self, slice<value> arguments) = 0;
    virtual bool for_each(const std::function<bool(const value&, const value&)>&) const = 0;
    virtual value isolate() const = 0;
};

}  // namespace tool

namespace html {
// rgb(…), hsl(…), color(…), currentcolor and their like, and length(…), not yet evaluated.
bool is_color_function_value(const tool::value&);
bool is_length_function_value(const tool::value&);
}  // namespace html

// What a value of a host is: numbers, texts, bytes, and its text form.
#include "api/values.h"
#include "css/css_parser.h"
#include "foundation/json_reader.h"
#include "foundation/json_writer.h"
#include "foundation/text_convert.h"
#include "script/object_proxy.h"

#include <new>

using api::own;
using kind = tool::value::kind;

// ValueTypeImp and the setters take the host's type numbers and the engine's kinds for the same
// numbers. These two are compared at compile time, so a kind inserted before either of them on one
// side only stops the build.
static_assert(int(kind::asset) == FENLOW_TYPE_ASSET && int(kind::enumeration) == FENLOW_TYPE_ENUMERATION);

// Constructs in place and neither reads nor destroys what the memory held, so it is meant for raw
// memory. The other functions assign to or read a value that is already constructed, so this has
// to come first.
fenlow_value_result ValueInitImp(fenlow_value* value) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    new (value) tool::value;
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueClearImp(fenlow_value* value) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    own(value).clear();
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueCopyImp(fenlow_value* to, const fenlow_value* from) {
    if (!to || !from) return FENLOW_VALUE_BAD_PARAMETER;
    own(to) = own(from);
    return FENLOW_VALUE_OK;
}

// The answer shares its type with the status codes but isn't one: −1 stands for equal, 0 for
// different. Only a missing value gives a real status.
fenlow_value_result ValueCompareImp(const fenlow_value* a, const fenlow_value* b) {
    if (!a || !b) return FENLOW_VALUE_BAD_PARAMETER;
    return own(a) == own(b) ? -1 : 0;
}

fenlow_value_result ValueIsolateImp(fenlow_value* value) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    own(value).isolate();
    return FENLOW_VALUE_OK;
}

// The kind goes out as its plain number. Units are optional: a host that passes null for them gets
// the type alone.
fenlow_value_result ValueTypeImp(const fenlow_value* value, uint32_t* type, uint32_t* units) {
    if (!value || !type) return FENLOW_VALUE_BAD_PARAMETER;
    *type = uint32_t(own(value).type());
    if (units) *units = own(value).units();
    return FENLOW_VALUE_OK;
}

// ---- Texts and bytes

fenlow_value_result ValueStringDataImp(const fenlow_value* value, const char16_t** text, uint32_t* length) {
    if (!value || !text) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    // A function call passes as text too, by its name alone; its parameters are reached through
    // the functions for items.
    if (!v.is_string() && !v.is_function_call()) return FENLOW_VALUE_INCOMPATIBLE;
    // The host gets a view and no copy, so the pointer lasts no longer than the text in the value.
    // For an empty text a literal stands in, so that the pointer is never null.
    const tool::wchars chars = v.is_string() ? v.get_chars() : v.get_function()->name.to_slice();
    *text = chars.is_empty() ? u"" : chars.data();
    if (length) *length = uint32_t(chars.length());
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueStringDataSetImp(fenlow_value* value, const char16_t* text, uint32_t length, uint32_t units) {
    // Null with length 0 is accepted as an empty text; null with any other length is refused
    // before a slice is made of it.
    if (!value || (!text && length)) return FENLOW_VALUE_BAD_PARAMETER;
    own(value) = tool::value(tool::wchars(text, length), units);
    return FENLOW_VALUE_OK;
}

// Objects give their own address, but those with bytes: they may be empty.
fenlow_value_result ValueBinaryDataImp(const fenlow_value* value, const uint8_t** bytes, uint32_t* size) {
    if (!value || !bytes || !size) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    if (!v.is(kind::bytes) && !v.is(kind::script_object) && !v.is(kind::resource)) return FENLOW_VALUE_INCOMPATIBLE;
    const tool::bytes content = v.get_bytes();
    const void* object = v.is(kind::resource)        ? v.get_resource()
                         : v.is(kind::script_object) ? v.get_script_object()
                                                     : nullptr;
    // Script objects that hold bytes count as bytes even when empty, so their kind decides here
    // and not the size of the content. For other objects the size given is that of a pointer, not
    // of the object: an element gives its address and 8 on a 64-bit platform, a byte buffer of 5
    // gives its data and 5.
    const bool is_object = object && !v.is_script(tool::value::script_bytes);
    *bytes = is_object ? static_cast<const uint8_t*>(object) : content.data();
    *size = uint32_t(is_object ? sizeof object : content.size());
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueBinaryDataSetImp(fenlow_value* value, const void* bytes, uint32_t size, uint32_t type,
                                          uint32_t units) {
    if (!value || (!bytes && size)) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::bytes content(static_cast<const tool::byte*>(bytes), size);
    // Bytes replace the whole value, whatever it held, and take the units along.
    if (type == FENLOW_TYPE_BYTES) return own(value) = tool::value::make_bytes(content, units), FENLOW_VALUE_OK;
    // Here the value must already hold a script object: its content is overwritten in place, the
    // value goes on holding the same object, and the units are ignored. For other types the
    // pointer stays null, which ends as incompatible.
    tool::object_proxy* object = type == FENLOW_TYPE_SCRIPT_OBJECT ? own(value).get_script_object() : nullptr;
    return object && object->set_bytes(content) ? FENLOW_VALUE_OK : FENLOW_VALUE_INCOMPATIBLE;
}

// ---- Numbers

fenlow_value_result ValueIntDataImp(const fenlow_value* value, int32_t* out) {
    if (!value || !out) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    if (v.is_number() || v.is(kind::boolean)) return *out = v.get_int(), FENLOW_VALUE_OK;
    html::color_v color;
    // A color written as a function is turned to text and parsed; a plain one is read directly.
    // Both end in the packed form that ValueIntDataSetImp takes for a color.
    if (html::is_color_function_value(v))
        color = html::parse_color_text(v.to_string());
    else if (!v.is(kind::color) || !color.from_value(v))
        return FENLOW_VALUE_INCOMPATIBLE;
    *out = int32_t(color.to_color().packed_rgb());
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueIntDataSetImp(fenlow_value* value, int32_t data, uint32_t type, uint32_t units) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    tool::value& v = own(value);
    // What `data` means depends on the type: a truth, a number, a count of items or a packed
    // color. Units matter to integers and lengths only, and a map ignores both.
    switch (type) {
        case FENLOW_TYPE_BOOL: v = data != 0; break;
        case FENLOW_TYPE_INT: v = tool::value(data, units); break;
        case FENLOW_TYPE_LENGTH: v = tool::value::make_length(int(units), data); break;
        case FENLOW_TYPE_ARRAY:
            // The count comes before any allocation: 0 to 16777216 (1 << 24) items are accepted,
            // −1 is refused.
            if (data < 0 || data > api::most_items) return FENLOW_VALUE_BAD_PARAMETER;
            v = tool::value::make_array_of_size(data);
            break;
        case FENLOW_TYPE_MAP: v = tool::value::make_map(); break;
        case FENLOW_TYPE_COLOR: v = html::color_v(gool::color::from_packed_rgb(uint32_t(data))).to_value(); break;
        default: return FENLOW_VALUE_INCOMPATIBLE;
    }
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueInt64DataImp(const fenlow_value* value, int64_t* out) {
    if (!value || !out) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    // Real numbers and booleans are refused here, not converted. An asset gives its address as a
    // number.
    switch (v.type()) {
        case kind::asset: *out = int64_t(reinterpret_cast<intptr_t>(v.get_asset())); break;
        case kind::date:
        case kind::int64:
        case kind::integer: *out = v.get_int64(); break;
        default: return FENLOW_VALUE_INCOMPATIBLE;
    }
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueInt64DataSetImp(fenlow_value* value, int64_t data, uint32_t type, uint32_t units) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    // Any units other than 0 mark the date with this flag: 1 and 7 both become 16, and 0 stays 0.
    constexpr uint32_t in_utc = 16;
    switch (type) {
        case FENLOW_TYPE_DATE: own(value) = tool::value::make_date(data, units ? in_utc : 0); break;
        case FENLOW_TYPE_INT64: own(value) = data; break;
        case FENLOW_TYPE_ASSET:
            // The number must be the address of an asset, as ValueInt64DataImp gives it; it is
            // cast back as it is.
            own(value) = tool::value::make_asset(reinterpret_cast<fom_asset_t*>(intptr_t(data)));
            break;
        default: return FENLOW_VALUE_INCOMPATIBLE;
    }
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueFloatDataImp(const fenlow_value* value, double* out) {
    if (!value || !out) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::value& v = own(value);
    switch (v.type()) {
        case kind::integer:
        case kind::real:
        case kind::length:
        case kind::angle:
        case kind::duration: *out = v.get_double(); break;
        default:
            // A length written as a function has no number of its own, so its first parameter
            // answers for it.
            if (!html::is_length_function_value(v)) return FENLOW_VALUE_INCOMPATIBLE;
            *out = v.get_function()->param(0).get_double();
    }
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueFloatDataSetImp(fenlow_value* value, double data, uint32_t type, uint32_t units) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    tool::value& v = own(value);
    switch (type) {
        case FENLOW_TYPE_FLOAT:
            v = data;
            // Must follow the assignment, which replaces the whole value and its units with it.
            v.set_units(units);
            break;
        case FENLOW_TYPE_LENGTH: v = tool::value::make_length(int(units), data); break;
        case FENLOW_TYPE_DURATION:
            // The number is about to be cast to an enumeration, which would take any value, so
            // whatever lies above the day is refused first. Angles below do the same with the
            // turn.
            if (units > uint32_t(tool::time_unit::day)) return FENLOW_VALUE_BAD_PARAMETER;
            v = tool::duration::of(data, tool::time_unit(units));
            break;
        case FENLOW_TYPE_ANGLE:
            if (units > uint32_t(tool::angle_unit::turn)) return FENLOW_VALUE_BAD_PARAMETER;
            v = tool::angle::of(data, tool::angle_unit(units));
            break;
        default: return FENLOW_VALUE_INCOMPATIBLE;
    }
    return FENLOW_VALUE_OK;
}

// ---- The text form

fenlow_value_result ValueToStringImp(fenlow_value* value, uint32_t how) {
    if (!value) return FENLOW_VALUE_BAD_PARAMETER;
    using tool::xjson::dialect;
    tool::value& v = own(value);
    switch (how) {
        case 0: {
            auto* script = tool::as<qjs::object_proxy>(v.get_script_object());
            // A script object of this engine makes its own text; everything else uses the general
            // form. The text is finished before the assignment lets go of the object.
            v = script ? script->to_string() : v.to_string();
            break;
        }
        case 1: v = tool::xjson::to_string(v, dialect::strict); break;
        case 2: v = tool::xjson::to_string(v, dialect::strict, true); break;
        case 3: v = tool::xjson::to_string(v, dialect::extended); break;
        default: v = u"";
    }
    return FENLOW_VALUE_OK;
}

fenlow_value_result ValueFromStringImp(fenlow_value* value, const char16_t* text, uint32_t length, uint32_t how) {
    if (!value || (!text && length)) return FENLOW_VALUE_BAD_PARAMETER;
    const tool::wchars chars(text, length);
    switch (how) {
        case 0: own(value) = tool::value::parse(tool::ustring(chars)); return FENLOW_VALUE_OK;
        // Both numbers use one parser, although ValueToStringImp writes a different dialect for
        // each.
        case 1:
        case 3: own(value) = tool::xjson::parse(chars); return FENLOW_VALUE_OK;
        case 2: own(value) = tool::xjson::parse_members(chars); return FENLOW_VALUE_OK;
        // Nothing is parsed and the value stays as it was. The answer is the length of the text,
        // so a caller can't expect one of the named codes only.
        default: return int32_t(length);
    }
}

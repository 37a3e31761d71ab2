/*
 * Answers getComputedStyle with an object that stores no values and works each one out when it is
 * read. Reads come in through the own-property hook or getPropertyValue and meet in
 * computed_value, which brings layout up to date, asks measured() for a size, and falls back to
 * the value that the style has in force. Sizes are measured in device pixels and leave as px
 * lengths in dips. Names with two dashes skip layout and go to used_variable. The object holds an
 * element or nothing, and with nothing its properties are undefined.
 */
#include "script/style/computed_style.h"

#include "css/values/shorthands.h"
#include "dom/element_extras.h"
#include "foundation/patience.h"
#include "layout/layout_record.h"
#include "script/binding/class_table.h"
#include "script/dom/wrapper_cache.h"
#include "script/style/element_style.h"
#include "script/style/style_names.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::css_property_id;
using html::element;
using html::origin;
using tool::value;

// ---- What layout knows better than the style, in device pixels

enum axis { horizontal, vertical };
// The axis goes along because pixels are turned into dips for x and y separately.
struct measure {
    int pixels;
    axis along = horizontal;
};

// None means that the style has the answer. Width and height are answered before the test for a
// box, so they never fall back; the others do for an element without one.
std::optional<measure> measured(html::view& v, element& e, css_property_id property) {
    const gool::size content = e.get_content_box(v).size();
    if (property == css_property_id::width) return measure{content.width};
    if (property == css_property_id::height) return measure{content.height, vertical};
    if (!e.has_box()) return {};

    const html::layout_record& l = e.layout();
    // A minimum that layout hasn't set counts as 0, so that its marker for unset never reaches a
    // script as a length.
    auto known = [](int size) { return gool::is_set(size) ? size : 0; };
    switch (property) {
        case css_property_id::min_width: return measure{known(l.min_content_width)};
        case css_property_id::min_height: return measure{known(l.min_content_height), vertical};
        case css_property_id::margin_left: return measure{l.margins.left};
        case css_property_id::margin_top: return measure{l.margins.top, vertical};
        case css_property_id::margin_right: return measure{l.margins.right};
        case css_property_id::margin_bottom: return measure{l.margins.bottom, vertical};
        // Layout records two paddings for a side and the larger one counts: 4 and 6 give 6.
        case css_property_id::padding_left: return measure{std::max(l.padding.left, l.inner_padding.left)};
        case css_property_id::padding_top: return measure{std::max(l.padding.top, l.inner_padding.top), vertical};
        case css_property_id::padding_right: return measure{std::max(l.padding.right, l.inner_padding.right)};
        case css_property_id::padding_bottom:
            return measure{std::max(l.padding.bottom, l.inner_padding.bottom), vertical};
        case css_property_id::left:
        case css_property_id::top:
        case css_property_id::right:
        case css_property_id::bottom: break;
        default: return {};
    }
    // Offsets are distances from the container's content box to the border box, both taken from
    // the root so that they can be subtracted. They grow inwards on each side: a box from 30 to
    // 180 in a container from 10 to 200 has left 20 and right 20. Without a container the style
    // answers.
    element* container = e.positioned_container(v);
    if (!container) return {};
    const gool::rect box = e.get_border_box(v, origin::root), around = container->get_content_box(v, origin::root);
    if (property == css_property_id::left) return measure{box.left - around.left};
    if (property == css_property_id::top) return measure{box.top - around.top, vertical};
    if (property == css_property_id::right) return measure{around.right - box.right};
    return measure{around.bottom - box.bottom, vertical};
}

// ---- The object. It holds an element, or nothing where there is no such pseudo-element.

value computed_value(JSValueConst object, int property) {
    const tool::handle<element> e = find_native<element>(native_in(object));
    const tool::handle<html::view> v = e ? e->view() : nullptr;
    // Undefined for an object without an element, an element outside a view, and a name that is no
    // property, which arrives as a negative number.
    if (!v || property < 0) return {};
    // Must come before measured(), which reads boxes and the layout record as they stand.
    e->ensure_geometry(*v);
    // "inset-inline-start" is the left side.
    if (const auto parts = html::longhands_of(property); parts.size() == 1) property = int(parts[0]);
    const std::optional<measure> length = measured(*v, *e, css_property_id(property));
    if (!length) {
        const value used = used_value(*e, property);
        // Who fades it begins there.
        return used.is_undefined() && property == int(css_property_id::opacity) ? value(1.0) : used;
    }
    // The conversion takes a point, so the number goes in as both coordinates and the axis picks
    // one. Where a dip is two pixels, 30 become 15px.
    const gool::pointf dips = v->pixels_to_dips(float(length->pixels), float(length->pixels));
    return value::make_length(int(html::length_unit::px), length->along == horizontal ? dips.x : dips.y);
}

tool::ustring get_property_value(call& c, tool::string name) {
    element* const e = name.view().starts_with("--") ? find_native<element>(native_in(c.self)) : nullptr;
    if (e) return used_variable(*e, name);
    return computed_value(c.self, script_style_property(name)).to_string();
}

// The engine expects 0 for a name that isn't here, after which it looks on the prototype and finds
// getPropertyValue, 1 for one that is, and -1 for an exception. Without a descriptor to fill it
// only asks whether the name exists, and nothing is computed. The descriptor lacks the writable
// flag.
int get_own_property(JSContext* c, JSPropertyDescriptor* out, JSValueConst object, JSAtom name) {
    const int property = script_style_property(c, name);
    if (property < 0) return 0;
    if (!out) return 1;
    tool::patience::note_call();
    const JSValue found = guarded(c, [&] { return value_to_js(c, computed_value(object, property)); });
    if (JS_IsException(found)) return -1;
    *out = {JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE, found, JS_UNDEFINED, JS_UNDEFINED};
    return 1;
}

constinit const JSClassExoticMethods hooks{.get_own_property = get_own_property};
constinit const auto rows = functions(method<get_property_value>("getPropertyValue", 1));
constinit const script_class computed_style_class{.name = "ComputedStyle",
                                                  .published_on = nullptr,
                                                  .holds = holds<element>,
                                                  .members = rows,
                                                  .finalizer = finalize_companion,
                                                  .exotic = &hooks};

// ---- The function

// Undefined for an element without generated content. Names of other pseudo-elements mean the element itself.
JSValue get_computed_style(JSContext* c, std::optional<element*> given, JSValueConst pseudo) {
    tool::handle<element> e = given.value_or(nullptr);
    if (!e) return JS_UNDEFINED;
    const tool::string text = is_undefined(pseudo) || JS_IsNull(pseudo) ? tool::string() : to_string(c, pseudo);
    if (!text.is_empty()) {
        if (html::view* v = e->view()) e->ensure_geometry(*v);
        const html::css_content* generated = e->generated();
        if (!generated) return JS_UNDEFINED;
        // Leading colons don't count: "::before", ":before" and "before" are the same. For a text
        // of nothing but colons the search finds no position, and std::min turns that into the
        // length, because substr throws when it starts past the end.
        const std::string_view name =
            text.view().substr(std::min(text.view().find_first_not_of(':'), text.view().size()));
        if (name == "before") e = generated->before;
        if (name == "after") e = generated->after;
        if (name == "marker") e = generated->marker;
    }
    // The element may be null by now, as for a "before" that doesn't exist. Scripts still get an
    // object, and its properties read as undefined.
    return new_object(c, computed_style_class, stored_form(e));
}

constinit const auto globals = functions(method<get_computed_style>("getComputedStyle", 2));

}  // namespace

constinit const member_rows computed_style_functions = globals;

void declare_computed_style(JSContext* c) {
    declare(c, computed_style_class);
    // JS_GetGlobalObject gives a reference of its own, which the temporary hvalue releases after
    // the call.
    install(c, hvalue(JS_GetGlobalObject(c)).get(), globals);
}

}  // namespace qjs

/*
 * Gives scripts an object that stands for the state of one element. Its flag members share
 * has_flag and set_flag, which rebuild the mask from the bit number in the member's row. The
 * others ask the element's layout, animations or behaviors, or the context's view, and several
 * settle for a plain answer when there is no view. The object is a companion bound to the element
 * by state_of, and to_value leads from it back to the element.
 */
#include "script/state/element_state_class.h"

#include "dom/event_demand.h"
#include "layout/layout_flow.h"
#include "script/dom/content_element.h"
#include "script/dom/element_hooks.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "style/animation/animation.h"
#include "view/view.h"

#include <bit>

namespace qjs {

namespace {

using html::element;
using html::element_state;
using tool::value;

// ---- Flags: the row's number is the bit

constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;
// The mask must have exactly one bit: 32 gives 5, and has_flag makes 32 of it again. A mask of 0
// would give 64, which is too far for the shift back.
constexpr int16_t bit(uint64_t mask) { return int16_t(std::countr_zero(mask)); }

// The 1 is widened before the shift because the states fill 64 bits; a plain int couldn't reach
// the upper ones.
bool has_flag(call& c, element& e) { return e.has_state(uint64_t(1) << c.number); }
void set_flag(call& c, element& e, bool on) {
    const uint64_t mask = uint64_t(1) << c.number;
    on ? e.set_state(c.context.view(), mask) : e.clear_state(c.context.view(), mask);
}

constexpr auto flag(const char* name, uint64_t mask) { return accessor<has_flag, set_flag>(name, visible, bit(mask)); }
// Without a setter, so scripts can read the state but not assign it.
constexpr auto derived_flag(const char* name, uint64_t mask) { return getter<has_flag>(name, visible, bit(mask)); }

// The view knows who has the focus: false takes it from whoever that is.
bool has_focus(element& e) { return e.stored_state().has(element_state::focus); }
void set_focus(const xcontext& c, element& e, bool on) {
    if (html::view* v = c.view()) v->set_focus(on ? &e : nullptr);
}

// ---- Other facts

bool is_editable(element& e) {
    const element_state state = e.stored_state();
    return state.has(element_state::content_editable) && !state.has(element_state::content_non_editable);
}
bool is_synthetic(element& e) { return e.is_synthetic(); }

// Without a view nothing counts as visible, and is_hidden, its exact opposite, then says true.
bool is_visible(const xcontext& c, element& e) {
    html::view* v = c.view();
    return v && e.is_visible_up_to(*v);
}
bool is_hidden(const xcontext& c, element& e) { return !is_visible(c, e); }

// Whether virtual nodes may change its content. undefined leaves it to the element's control.
bool is_reactive(element& e) { return patched_content_of(e); }
// Three cases from two flags: true sets only content_patched, false sets only content_kept, and
// undefined clears both. That is why the two defaults differ.
void set_reactive(element& e, std::optional<bool> on) {
    e.set_flag(html::content_patched, on.value_or(false));
    e.set_flag(html::content_kept, !on.value_or(true));
}

const char* flow(const xcontext& c, element& e) {
    // The flow code is the index; codes 6 and 18 have no name for scripts and give an empty
    // string.
    static constexpr const char* names[] = {
        "default",     "vertical",  "horizontal", "horizontal-wrap", "vertical-wrap", "grid",    "",     "table",
        "table-fixed", "stack",     "text",       "table-row",       "table-body",    "columns", "null", "image",
        "svg",         "svg-child", "",           "waterfall"};
    // Catches a flow added or dropped without its name, but only by the count; the order has to be
    // kept by hand.
    static_assert(std::size(names) == html::flow_code::waterfall + 1);
    html::view* v = c.view();
    // Layout is brought up to date first, so the answer fits the current style. Without a view the
    // code is -1, which the range test below turns into an empty string.
    const int code = v ? e.ensure_layout(*v) : -1;
    return code >= 0 && code < int(std::size(names)) ? names[code] : "";
}

// Of the newest one.
tool::string animation_type(element& e) {
    // The handle keeps the animation alive while its name is copied; without one the name is
    // empty.
    const tool::handle<html::animation> moving = e.animations();
    return moving ? tool::string(moving->name()) : tool::string();
}

// As the behaviors have it, whatever a class of scripts makes of `value`.
value element_value(const xcontext& c, element& e) {
    // A named local, because the scope must still be open when get_value runs; a temporary would
    // end before that.
    const native_value_scope native(e);
    value out;
    e.get_value(c.view(), out);
    return out;
}
// Writing needs the same scope as reading, or the two could end up at different values.
void set_element_value(const xcontext& c, element& e, value given) {
    const native_value_scope native(e);
    e.set_value(c.view(), given);
}

// ---- Requests

// true takes the mouse, "strict" also keeps it from what lies below; anything else gives it back.
bool capture(const xcontext& c, element& e, JSValueConst mode) {
    html::view* v = c.view();
    if (!v) return true;
    // The type is tested before the conversion, so an object passed as mode is never turned into a
    // string, which could run script code.
    const bool is_strict = JS_IsString(mode) && to_string(c, mode) == "strict";
    // Only a real boolean counts: capture(1) gives the mouse back, although 1 is truthy, and so
    // does any string but "strict".
    if (is_strict || (JS_IsBool(mode) && to_bool(c, mode)))
        v->set_capture(&e, is_strict);
    else
        v->release_capture(e);
    return true;
}

// For the gesture that begins. Whether one of them was wanted already.
bool wants_gestures(element& e, rest<tool::string> names) {
    // The index is shared with html::wants_gesture, so both lists must keep the same order. Names
    // not listed here are passed over.
    constexpr std::string_view known[] = {"pan-horizontal", "pan-vertical", "zoom", "rotation"};
    bool was_wanted = false;
    for (size_t i = 0; i < std::size(known); ++i) {
        if (std::ranges::find(names, known[i], &tool::string::view) == names.end()) continue;
        // Read before the flag is set, or the answer would be true for every known name. A first
        // "zoom" gives false, a second one right after it true. Flags are only added here, not
        // cleared.
        was_wanted |= e.has_flag(html::wants_gesture[i]);
        e.set_flag(html::wants_gesture[i], true);
    }
    return was_wanted;
}

// Passes on the element's answer; without a view nothing is asked for and the script gets false.
bool request_delayed_measure(const xcontext& c, element& e) {
    html::view* v = c.view();
    return v && e.update_style_or_defer(*v);
}

// ---- Tables

using es = element_state;
// The functions above take the element by reference, so self_or has to deal with an object whose
// element is gone before they run. "reconciliation" and "reactive" are two names for the same pair
// of functions.
constinit const auto rows = members<self_or<"Element was deleted">>(
    tag("ElementState"), flag("link", es::link), flag("hover", es::hover), flag("active", es::active),
    accessor<has_focus, set_focus>("focus", visible), derived_flag("ownsfocus", es::owns_focus),
    flag("visited", es::visited), flag("current", es::current), flag("checked", es::checked), flag("mixed", es::mixed),
    flag("selected", es::selected), flag("disabled", es::disabled), flag("readonly", es::read_only),
    flag("expanded", es::expanded), flag("collapsed", es::collapsed), flag("incomplete", es::incomplete),
    flag("invalid", es::invalid), derived_flag("animating", es::animating), flag("focusable", es::focusable),
    flag("anchor", es::anchor), derived_flag("ownspopup", es::owns_popup), flag("tabfocus", es::tab_focus),
    derived_flag("empty", es::empty), flag("busy", es::busy), flag("dragover", es::drag_over),
    flag("droptarget", es::drop_target), flag("dragsource", es::drag_source), flag("pressed", es::pressed),
    flag("popup", es::popup), flag("ready", es::ready), derived_flag("isltr", es::ltr), derived_flag("isrtl", es::rtl),
    derived_flag("windowroot", es::window_root), getter<is_editable>("contenteditable", visible),
    getter<is_synthetic>("synthetic", visible), getter<animation_type>("animationType", visible),
    getter<flow>("flow", visible), accessor<element_value, set_element_value>("value", visible),
    accessor<is_reactive, set_reactive>("reconciliation", visible),
    accessor<is_reactive, set_reactive>("reactive", visible), method<wants_gestures>("wantsGestures", 1),
    getter<is_hidden>("hidden", visible), method<capture>("capture", 1),
    method<request_delayed_measure>("requestDelayedMeasure", 1), getter<is_visible>("visible", visible));

// Native code that is given a state object receives the element it stands for, not the companion.
value to_value(JSContext*, JSValueConst state) { return value::make_resource(find_native<element>(native_in(state))); }

// An element outside any document gets a state object bound to no element.
hvalue state_of(const xcontext& c, element& e) {
    return hvalue(new_companion(c, element_state_class, e.get_document() ? &e : nullptr));
}

constinit const auto element_rows =
    members(getter<state_of>("state", hidden), getter<state_of>("elementState", hidden));

}  // namespace

// What it holds is the element itself, so find_native<element> works on a state object too. The
// finalizer belongs with new_companion in state_of; change them together.
constinit const script_class element_state_class{.name = "State",
                                                 .engine_name = "ElementState",
                                                 .published_on = "Element",
                                                 .holds = holds<element>,
                                                 .constructor = unbound,
                                                 .members = rows,
                                                 .to_value = to_value,
                                                 .finalizer = finalize_companion};

constinit const member_rows state_members = element_rows;

}  // namespace qjs

/*
 * Gives scripts the class Event, whose getters and setters work on the event that an event_proxy
 * stands for at the moment of the call. They narrow it to its kind with as() and, where the kind
 * doesn't fit, answer with undefined, null or an empty value, or leave the event alone. Positions
 * start from device pixels, are moved to the wanted origin and are converted last. The tables near
 * the end bind the functions to their script names, and declare_event_class() hands them to the
 * engine. The statics keyState and cursorPos ask the devices instead of an event, so they first
 * check what the page may know.
 */
#include "script/events/event_class.h"

#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "platform/application.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_making.h"
#include "script/object_properties.h"
#include "script/script_runtime.h"
#include "view/events/event_way.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"
#include "view/scrolling/scroll_context.h"
#include "view/stranger_limits.h"
#include "view/view.h"

#include <bit>

namespace qjs {

namespace {

using html::event, html::event_behavior, html::event_gesture, html::event_group, html::event_key, html::event_mouse,
    html::event_proxy, html::event_scroll, html::key_modifier, html::mouse_code;

// Null for events of other kinds.
template <class Kind>
Kind* as(event_proxy& e) {
    return tool::as<Kind>(&e.current());
}
event_mouse* as_wheel(event_proxy& e) {
    event_mouse* mouse = as<event_mouse>(e);
    // Other mouse events use the field of the wheel's deltas for their buttons, so the code must
    // be checked before deltas are read or written.
    return mouse && mouse->code() == mouse_code::wheel ? mouse : nullptr;
}

// ---- What it is

bool bubbles(event_proxy& e) { return e.current().bubbles(); }
bool cancelable(event_proxy& e) { return e.current().cancelable; }
html::element* current_target(event_proxy& e) { return e.current().current_target.get(); }
// For those who listen around an editor, what people do in its text happens to the editor: the text may be anybody's.
html::element* named_by(event_proxy& e, html::element* named) {
    const event& now = e.current();
    // While the event visits nobody, the document of the named element stands in for the listener.
    // If there is no named element either, the answer is null.
    const html::element* listening = now.current_target ? now.current_target.get()
                                     : named            ? named->get_document()
                                                        : nullptr;
    return listening ? html::seen_from(*listening, named) : named;
}
html::element* target(event_proxy& e) { return named_by(e, e.current().target.get()); }
html::element* related(event_proxy& e) { return named_by(e, e.current().related()); }
html::element* source(event_proxy& e) { return named_by(e, e.current().source()); }
// Serves relatedTarget as well as source. Events of other kinds ignore the assignment.
void set_source(event_proxy& e, html::element* source) {
    if (auto* behavior = as<event_behavior>(e)) behavior->from = source;
    if (auto* command = as<html::event_command>(e)) command->from = source;
}
int phase(event_proxy& e) {
    const event& now = e.current();
    // The numbers are those of the DOM: 1 on the way down, 2 at the target, 3 on the way up.
    // Sinking is asked first, so the target itself reports 1 while the event is still going down.
    return now.is_sinking() ? 1 : now.current_target == now.target ? 2 : 3;
}
tool::ustring type(event_proxy& e) {
    // A delivery sets this name before it calls a handler, so two listeners can see the same event
    // under different types.
    if (!e.other_name.is_empty()) return e.other_name;
    const tool::ustring name = e.current().name();
    return name.is_empty() ? tool::ustring(u"unknown") : name;
}
tool::ustring name_space(event_proxy& e) { return e.current().name_space; }
tool::value data(event_proxy& e) { return e.current().get_data(); }
void set_data(event_proxy& e, const tool::value& data) { e.current().data = data; }
// Negative reasons are shown as 0, while 3 stays 3.
int reason(event_proxy& e) { return std::max(0, e.current().reason() == -2 ? 0 : e.current().reason()); }
void set_reason(event_proxy& e, int reason) {
    if (auto* behavior = as<event_behavior>(e)) behavior->cause = reason;
}

// Libraries take an answer for "don't go on".
// Strangers keep no window open.
void prevent_default(event_proxy& e) {
    const bool closes = as<event_behavior>(e) && e.current().code() == html::behavior_code::document_close_request;
    // This bit is separate from the one for handled, so preventing the default doesn't by itself
    // stop the delivery. Handlers in event properties are passed over once it is set, see
    // takes_properties() in event_delivery.cpp.
    if (!closes || !html::is_strangers_doing()) e.current().code_word |= event::default_prevented;
}
// Both stopPropagation and stopImmediatePropagation end here. The event becomes handled, but the
// handler hasn't answered by that: deliver_to_element() returns false unless some handler returns
// true.
void stop(event_proxy& e) { e.current().code_word |= event::handled; }

// ---- Keys and buttons

template <unsigned Keys>
bool has_modifier(event_proxy& e) {
    // One of the bits in Keys is enough. The table asks for left_alt alone under altKey.
    return e.current().key_modifiers & Keys;
}

JSValue button(event_proxy& e) {
    const event_mouse* mouse = as<event_mouse>(e);
    // The first comparison relies on the order of mouse_code: all codes up to double_click count
    // as having a button. For the remaining codes that aren't named here, button is undefined.
    const bool has_one = mouse && (mouse->code() <= mouse_code::double_click || mouse->code() == mouse_code::tick ||
                                   mouse->code() == mouse_code::single_click ||
                                   mouse->code() == mouse_code::triple_click || mouse->code() == mouse_code::click);
    return has_one ? make_number(int64_t(mouse->button())) : JS_UNDEFINED;
}
JSValue buttons(event_proxy& e) {
    const event_mouse* mouse = as<event_mouse>(e);
    // Events of other kinds answer 0; undefined is left for a mouse event whose buttons are unset.
    const int all = mouse ? int(mouse->buttons) : 0;
    return all == gool::unset_int ? JS_UNDEFINED : make_number(int64_t(all));
}

// In an event for a character, key_code holds a code point and no key, so whoever reads it as a
// key must ask this first.
bool is_press(const event_key* key) { return key && (key->code() == event_key::down || key->code() == event_key::up); }

tool::string key_name(event_proxy& e) {
    const event_key* key = as<event_key>(e);
    return is_press(key) ? tool::string(html::key_name(key->key_code)) : tool::string();
}
JSValue key_code(event_proxy& e) {
    const event_key* key = as<event_key>(e);
    return is_press(key) ? make_number(int64_t(key->key_code)) : JS_UNDEFINED;
}
JSValue platform_key_code(event_proxy& e) {
    const event_key* key = as<event_key>(e);
    return is_press(key) ? make_number(int64_t(key->platform_key_code)) : JS_UNDEFINED;
}
// The way over UTF-8 lets code points above U+FFFF come out whole: U+1F600 becomes four bytes and
// then a pair of 16-bit units.
tool::ustring text_of(char32_t c) {
    tool::array<tool::byte> utf8;
    tool::utf8::encode_codepoint(c, utf8);
    return tool::utf8::to_wide_string(utf8.to_slice());
}
tool::ustring character(event_proxy& e) {
    const event_key* key = as<event_key>(e);
    return key && key->code() == event_key::character ? text_of(char32_t(key->key_code)) : tool::ustring();
}
// An event for a character shows its text. A press shows the character recorded with it, and
// without one the meaning of the key, for which Shift matters.
tool::ustring key_meaning(event_proxy& e) {
    const event_key* key = as<event_key>(e);
    if (!is_press(key)) return character(e);
    if (key->character_of_key) return text_of(key->character_of_key);
    return html::key_meaning(key->key_code, key->key_modifiers & key_modifier::shift);
}
void set_character(event_proxy& e, tool::wchars text) {
    event_key* key = as<event_key>(e);
    // A single code point is taken from the text and the rest is dropped. Empty text changes
    // nothing, and neither does an assignment to key or char during a press.
    if (key && key->code() == event_key::character && !text.is_empty()) key->key_code = int(text.pop_codepoint());
}

// ---- Positions. All in device-independent pixels, but for those on the screen.

gool::pointf in_dips(const xcontext& c, gool::point p) {
    // Without a view there is no scale to convert by, so the pixels are passed on as they are.
    return c.view() ? c.view()->to_dips(float(p.x), float(p.y)) : gool::pointf{float(p.x), float(p.y)};
}
gool::pointf in_window(const xcontext& c, event_proxy& e) { return in_dips(c, e.current().view_position()); }
gool::pointf in_page(const xcontext& c, event_proxy& e) {
    gool::point at = e.current().view_position();
    // The page is that of the target, which may be a document inside another one, and the
    // context's own document only if there is no target.
    html::document* page = e.current().target ? e.current().target->get_document() : c.document();
    // Both positions are in pixels of the view, so they are subtracted before the conversion: 50
    // in the view, with the page starting at 20, is 30 in the page.
    if (page && c.view()) at = at - page->position_in_view(*c.view());
    return in_dips(c, at);
}
gool::point position_in_element(const xcontext& c, event_proxy& e) {
    const event_behavior* notice = as<event_behavior>(e);
    html::element* visited = e.current().current_target.get();
    // Notices of behaviors carry a place in the view, which is worked out anew for the element
    // being visited. So offsetX changes from listener to listener as the event travels. Other
    // events bring their position with them.
    return notice && visited && c.view() ? visited->view_to_local(*c.view(), notice->in_view) : e.current().position();
}
gool::pointf in_element(const xcontext& c, event_proxy& e) { return in_dips(c, position_in_element(c, e)); }
gool::pointf in_content(const xcontext& c, event_proxy& e) {
    gool::point at = position_in_element(c, e);
    if (html::element* visited = e.current().current_target.get(); visited && c.view())
        at =
            at + visited->get_content_box(*c.view(), html::origin::self).origin() + html::get_scroll_position(*visited);
    return in_dips(c, at);
}
gool::pointf on_screen(const xcontext& c, event_proxy& e) {
    // Stays in device pixels, as the coordinates of a screen do. Without a view the offset is zero
    // and the position in the view is returned.
    const gool::point at = e.current().view_position() +
                           (c.view() ? c.view()->application().position_on_screen(*c.view()) : gool::point());
    return {float(at.x), float(at.y)};
}

using place = gool::pointf(const xcontext&, event_proxy&);
// Takes one coordinate from a function for positions, given as a template argument. So clientX,
// clientY and clientPosition rest on the same calculation, which is done again at every read.
template <place& Where>
float x_of(const xcontext& c, event_proxy& e) {
    return Where(c, e).x;
}
template <place& Where>
float y_of(const xcontext& c, event_proxy& e) {
    return Where(c, e).y;
}

// Under the name isOnIcon scripts get the element of the icon itself, or null, which works as a
// condition, too.
html::element* icon(event_proxy& e) { return as<event_mouse>(e) ? as<event_mouse>(e)->icon_element.get() : nullptr; }

// ---- Wheel, gestures, scrolling. One notch is 120 at every resolution; upwards is negative.

JSValue delta_x(event_proxy& e) {
    if (const event_mouse* wheel = as_wheel(e)) return make_number(int64_t(wheel->wheel_deltas().x));
    const event_gesture* gesture = as<event_gesture>(e);
    return gesture ? make_number(double(gesture->sample.pan.x)) : JS_UNDEFINED;
}
JSValue delta_y(event_proxy& e) {
    // The deltas of the wheel count upwards as positive, so 120 there is shown as -120. The pan of
    // a gesture is passed on with its own sign.
    if (const event_mouse* wheel = as_wheel(e)) return make_number(int64_t(-wheel->wheel_deltas().y));
    const event_gesture* gesture = as<event_gesture>(e);
    return gesture ? make_number(double(gesture->sample.pan.y)) : JS_UNDEFINED;
}
JSValue delta(JSContext* c, event_proxy& e) {
    if (const event_mouse* wheel = as_wheel(e))
        return wrap(c, gool::sizef{-float(wheel->wheel_deltas().x), -float(wheel->wheel_deltas().y)});
    const event_gesture* gesture = as<event_gesture>(e);
    return gesture ? wrap(c, gool::sizef{gesture->sample.pan.x, gesture->sample.pan.y}) : JS_UNDEFINED;
}

// With Shift, the wheel turns the other way round.
void set_deltas(event_mouse& wheel, gool::point deltas) {
    // Callers pass the deltas as wheel_deltas() shows them, so with Shift they are exchanged
    // before they are stored.
    if (wheel.key_modifiers & key_modifier::shift) std::swap(deltas.x, deltas.y);
    // The horizontal delta goes into the upper 16 bits, the vertical one into the lower. Without
    // the cast to uint16_t a negative y would fill the upper half with ones: -120 must become
    // 0xFF88 and leave x alone. Both have to fit into 16 bits with a sign.
    wheel.buttons = unsigned(uint16_t(deltas.x)) << 16 | uint16_t(deltas.y);
}
void set_delta_x(event_proxy& e, double x) {
    // The two deltas share one field, so the other one is read and written back unchanged.
    if (event_mouse* wheel = as_wheel(e)) set_deltas(*wheel, {gool::whole_pixels(x), wheel->wheel_deltas().y});
}
void set_delta_y(event_proxy& e, double y) {
    // Turns the sign back that delta_y() has turned: setting deltaY to 60 stores -60, and reading
    // it gives 60 again.
    if (event_mouse* wheel = as_wheel(e)) set_deltas(*wheel, {wheel->wheel_deltas().x, gool::whole_pixels(-y)});
}
// In the DOM, 0 says that the deltas are in pixels.
JSValue delta_mode(event_proxy& e) { return as_wheel(e) ? make_number(int64_t(0)) : JS_UNDEFINED; }
JSValue nothing(event_proxy&) { return JS_UNDEFINED; }
// Gives deltaV a setter, so that an assignment to it is accepted and has no effect.
void ignore(event_proxy&, JSValueConst) {}

tool::value rotation(event_proxy& e) {
    const event_gesture* gesture = as<event_gesture>(e);
    // Other gestures carry samples, too, but a rotation is shown for a pinch alone. The angle is
    // in radians.
    if (!gesture || gesture->code() != html::gesture_code::pinch) return {};
    return tool::value(tool::angle{gesture->sample.rotation, tool::angle_unit::rad});
}
JSValue zoom(event_proxy& e) {
    const event_gesture* gesture = as<event_gesture>(e);
    return gesture && gesture->code() == html::gesture_code::pinch ? make_number(double(gesture->sample.zoom))
                                                                   : JS_UNDEFINED;
}

// The direction must fit as well as the kind: during a vertical scroll, scrollPositionX is
// undefined and assignments to it are ignored.
template <bool IsVertical>
event_scroll* as_scroll(event_proxy& e) {
    event_scroll* scroll = as<event_scroll>(e);
    const bool has_position =
        scroll && (scroll->code() == html::scroll_code::scroll || scroll->code() == html::scroll_code::target);
    return has_position && scroll->vertical == IsVertical ? scroll : nullptr;
}
template <bool IsVertical>
JSValue scroll_position(const xcontext& c, event_proxy& e) {
    const event_scroll* scroll = as_scroll<IsVertical>(e);
    if (!scroll) return JS_UNDEFINED;
    const float to = float(scroll->to);
    if (!c.view()) return make_number(double(to));
    // The position lies on one axis, so the conversion gets 0 for the other and that part of its
    // result is dropped.
    return make_number(double(IsVertical ? c.view()->pixels_to_dips(0, to).y : c.view()->pixels_to_dips(to, 0).x));
}
template <bool IsVertical>
void set_scroll_position(const xcontext& c, event_proxy& e, float to) {
    event_scroll* scroll = as_scroll<IsVertical>(e);
    if (!scroll) return;
    // The way back from scroll_position(), from device-independent pixels to those of the view.
    // Without a view neither of them converts, and the fraction is cut off here: 10.7 becomes 10.
    scroll->to = !c.view()    ? int(to)
                 : IsVertical ? c.view()->dips_to_pixels(0, to).y
                              : c.view()->dips_to_pixels(to, 0).x;
}

// ---- The mouse and the keyboard as they are now

// Strangers hear nothing of what people do elsewhere in the program, be it in a window of their own.
bool may_watch_people(const html::view& v) {
    // The focus within the view isn't enough, as it can be active in a window that isn't; both
    // must be.
    const bool has_keys = v.focus().is_active() && v.window().focus().is_active();
    return html::may_take_input(v) && (has_keys || !html::is_strangers_doing());
}
// Of the mouse they know what its events tell them.
bool may_watch_mouse(const html::view& v) {
    return !html::is_strangers_doing() || v.mouse().is_inside() || v.mouse().is_pressed();
}

std::optional<gool::point> cursor_in(const html::view& v) { return v.application().cursor_position(v); }

std::vector<int> cursor_position(const xcontext& c) {
    const html::view* v = c.view();
    // An empty list means that the page may not know the position. Both rules must allow it, the
    // one for input and the one for the mouse.
    if (!v || !may_watch_people(*v) || !may_watch_mouse(*v)) return {};
    const gool::point at = cursor_in(*v).value_or(gool::point{-1, -1}) + v->application().position_on_screen(*v);
    return {at.x, at.y};
}

JSValue key_state(const xcontext& c, tool::string name) {
    // A name that isn't known gives 0 and so ends as undefined below.
    const int code = html::key_code_of_name(name);
    const html::view* v = c.view();
    // The order matters: the view is tested before it is passed on by reference. False is answered
    // just for a key that is known to be up; undefined covers all cases in which nothing can or
    // may be told.
    const bool may_know = code && v && may_watch_people(*v) && !html::are_keys_for_others(*v);
    const std::optional<bool> is_down = may_know ? v->application().is_key_down(code) : std::nullopt;
    return is_down ? JS_MKVAL(JS_TAG_BOOL, *is_down) : JS_UNDEFINED;
}

// ---- Tables

template <auto Get, auto Set = nullptr>
constexpr auto shown(const char* name) {
    return accessor<Get, Set>(name, listed);
}

// Several names share a function: detail is data, and x, y and position are the same place as
// offsetX and offsetY. A change to one of these functions shows under all its names. Entries
// without a second function have no setter of their own.
constinit const auto event_members = members(
    tag("Event"), shown<bubbles>("bubbles"), shown<cancelable>("cancelable"), shown<current_target>("currentTarget"),
    shown<phase>("eventPhase"), shown<target>("target"), shown<related, set_source>("relatedTarget"),
    shown<type>("type"), shown<name_space>("namespace"), shown<data, set_data>("detail"), shown<data, set_data>("data"),
    shown<reason, set_reason>("reason"), shown<source, set_source>("source"),
    shown<has_modifier<key_modifier::left_alt>>("altKey"), shown<has_modifier<key_modifier::ctrl>>("ctrlKey"),
    shown<has_modifier<key_modifier::meta>>("metaKey"), shown<has_modifier<key_modifier::shift>>("shiftKey"),
    shown<button>("button"), shown<buttons>("buttons"), shown<x_of<in_page>>("clientX"),
    shown<y_of<in_page>>("clientY"), shown<in_page>("clientPosition"), shown<x_of<on_screen>>("screenX"),
    shown<y_of<on_screen>>("screenY"), shown<on_screen>("screenPosition"), shown<x_of<in_window>>("windowX"),
    shown<y_of<in_window>>("windowY"), shown<in_window>("windowPosition"), shown<x_of<in_element>>("offsetX"),
    shown<y_of<in_element>>("offsetY"), shown<x_of<in_element>>("x"), shown<y_of<in_element>>("y"),
    shown<in_element>("position"), shown<in_content>("contentPosition"), shown<icon>("isOnIcon"),
    shown<delta_x, set_delta_x>("deltaX"), shown<delta_y, set_delta_y>("deltaY"), shown<delta>("delta"),
    shown<nothing>("deltaZ"), shown<nothing, ignore>("deltaV"), shown<delta_mode>("deltaMode"),
    shown<scroll_position<false>, set_scroll_position<false>>("scrollPositionX"),
    shown<scroll_position<true>, set_scroll_position<true>>("scrollPositionY"), shown<rotation>("deltaRotation"),
    shown<zoom>("deltaZoom"), shown<key_name>("code"), shown<key_code>("keyCode"),
    shown<platform_key_code>("platformKeyCode"), shown<key_meaning, set_character>("key"),
    shown<character, set_character>("char"), method<prevent_default>("preventDefault", 0),
    method<stop>("stopImmediatePropagation", 0), method<stop>("stopPropagation", 0));

// Libraries know the events of the keyboard by it.
int has_property(JSContext* context, JSValueConst object, JSAtom name) {
    if (atom_text(context, name) != "key") return ordinary;
    event_proxy* e = find_native<event_proxy>(native_in(object));
    // The accessor for key belongs to the class, so without this hook "key" in event would be true
    // for a click, too. 0 says that it isn't there; ordinary leaves the question to the engine,
    // also for an object that holds no event.
    return e && e->current().group() != html::event_group::key ? 0 : ordinary;
}
constinit const JSClassExoticMethods event_hooks{.has_property = has_property};

constinit const auto event_statics =
    functions(method<key_state>("keyState", 1), method<cursor_position>("cursorPos", 0));

}  // namespace

constinit const script_class event_class{.name = "Event",
                                         .published_flags = hidden,
                                         .holds = holds<event_proxy>,
                                         .constructor = made_by<make_event>,
                                         .members = event_members,
                                         .statics = event_statics,
                                         .exotic = &event_hooks};

void declare_event_class(JSContext* c) {
    declare(c, event_class);
    const hvalue global(JS_GetGlobalObject(c));
    // Event has to be declared before, as its constructor is read back from the global object.
    // Both names then mean the same constructor, so instanceof agrees for either. The defining
    // call takes over the value that was read, so it isn't released here.
    JS_DefinePropertyValueStr(c, global.get(), "CustomEvent", JS_GetPropertyStr(c, global.get(), "Event"), hidden);
}

}  // namespace qjs

// Members of Window with which scripts hear of events, send some, and say where keys and mouse go.
#include "controls/shared/control_codes.h"
#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/events/event_class.h"
#include "script/web/clipboard_object.h"
#include "script/window/gamepad_class.h"
#include "script/window/window_members.h"
#include "view/drag_and_drop.h"
#include "view/focus/focus.h"
#include "view/input/key_codes.h"
#include "view/input/keyboard.h"
#include "view/input/mouse.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using html::element, html::event_behavior, html::key_modifier;

// ---- Listeners

same_object add_listener(call& c, xview& v, tool::ustring names, JSValueConst handler, JSValueConst options) {
    // Checked before anything is added, so a handler that is refused leaves the listeners as they
    // were.
    check_event_handler(c.context, handler);
    v.window_listeners().add(names, {}, handler, read_listener_options(c, options));
    return {};
}

same_object on(call& c, xview& v, tool::ustring names, JSValueConst handler) {
    // Stricter than add_listener: it has to be a function, and there are no options.
    if (!JS_IsFunction(c.context, handler)) throw om::type_error(to_string(c.context, handler) + " is not a function");
    v.window_listeners().add(names, {}, handler);
    // Looks for the word anywhere in the text, so both "gamepadconnected" and a list of names with
    // it in the middle start the watch.
    if (names.to_slice().index_of(u"gamepad") >= 0) watch_gamepads();
    return {};
}

same_object off(call& c, xview& v, JSValueConst what) {
    // A handler is removed by itself; anything else is turned into text and taken as a name, so
    // even a number is read as one.
    if (is_event_handler(c.context, what))
        v.window_listeners().remove_handler(what);
    else
        v.window_listeners().remove_name(to_wstring(c.context, what));
    return {};
}

// ---- Events that scripts send

bool post_to(html::view& v, html::event_proxy& what) {
    // Only behavior events can be posted. Others are left alone, and the false that callers get
    // says so.
    auto* notice = tool::as<event_behavior>(&what.current());
    if (notice) v.post_event(*notice, true);
    return notice;
}

bool post_event(xview& v, html::event_proxy& what) { return post_to(v, what); }

// Answers whether nobody has handled it.
bool dispatch_event(xview& v, html::event_proxy& what, bool later) {
    if (!tool::as<event_behavior>(&what.current())) return false;
    // Here the answer has another meaning: true says that the event was posted, as nobody can have
    // handled it yet.
    if (later) return post_to(v, what);
    // Lives until the function returns, so it spans the whole of send_event, with every handler
    // that runs in there.
    const xview::dispatch_scope depth(v);
    // Handlers work on a copy. The script's own event gets back just the two bits for handled and
    // default_prevented, so that it can be sent again, as send_to_all does for one window after
    // the other.
    const tool::handle<html::event> sent = what.current().clone();
    // Either sign is enough: the result of send_event, or the mark that a handler left on the
    // copy.
    const bool is_handled = v.send_event(*sent) || sent->is_handled();
    what.current().code_word |= sent->code_word & (html::event::handled | html::event::default_prevented);
    return !is_handled;
}

// A mail in a window of its own doesn't hear what the others tell each other.
std::vector<tool::handle<xview>> windows_that_hear(const xcontext& c) {
    std::vector<tool::handle<xview>> all = windows_in_reach(c);
    std::erase_if(all, [&](const tool::handle<xview>& v) {
        const html::document *theirs = v->root(), *own = c.document();
        // Windows without a document stay in the list. For the others, a caller with a document
        // must be allowed to see theirs; a caller without one reaches only documents that
        // is_trusted accepts.
        return theirs && !(own ? html::may_see(*theirs, *own) : html::is_trusted(theirs));
    });
    return all;
}

// To one window after the other, until somebody has handled it.
bool send_to_all(const xcontext& c, html::event_proxy& what) {
    // Has to be tested before the loop: dispatch_event answers false for such an event as well,
    // which the loop would take for "handled".
    if (!tool::as<event_behavior>(&what.current())) return false;
    for (const tool::handle<xview>& v : windows_that_hear(c)) {
        // False means that somebody has handled it, so the windows after this one don't hear of
        // it.
        if (!dispatch_event(*v, what, false)) break;
    }
    return false;
}

// A function is called with the next update, an event goes to all windows.
bool post(call& c, JSValueConst what, std::optional<bool> once) {
    if (JS_IsFunction(c.context, what)) {
        context& page = c.context.page();
        // Functions wait in a list of the page that calls, not of any window. Unless the script
        // passes false, each is posted to run once.
        page.parts().posted.post(page, nullptr, what, once.value_or(true));
        return true;
    }
    auto& event = unwrap<html::event_proxy>(what);
    bool is_posted = false;
    // Overwriting the answer loses nothing: post_to decides by the kind of event alone, so it is
    // the same for each window. It stays false when no window hears.
    for (const tool::handle<xview>& v : windows_that_hear(c.context)) is_posted = post_to(*v, event);
    return is_posted;
}

tool::value call_behavior(xview& v, tool::ustring name, rest<tool::value> arguments) {
    html::method_call method{.id = html::behavior::by_name, .name = name};
    for (const tool::value& a : arguments) method.arguments.push(a);
    // False from the view means that no behavior knew the name. That becomes a TypeError, so a
    // script can tell it from a method that returned undefined.
    if (!v.call_window_behaviors(method)) throw om::type_error("unknown name '" + tool::utf8::from_wchars(name) + "'");
    return method.result;
}

// ---- The keyboard

// A mail has the focus within its frame.
element* in_page_of(const xcontext& c, element* e) { return c.document() ? html::seen_from(*c.document(), e) : e; }

// The getter passes through in_page_of, so a script with a document gets the element as seen from
// there. The setter hands its element to the view unchanged, and null or nothing takes the focus
// away.
element* focus(const xcontext& c, xview& v) { return in_page_of(c, v.focus_element()); }
void set_focus(xview& v, std::optional<element*> e) { v.set_focus(e.value_or(nullptr)); }

element* focusable(xview& v, tool::string command, std::optional<element*> from) {
    constexpr struct {
        std::string_view name;
        int step;
    } commands[] = {{"next", html::focus_step::next},
                    {"prior", html::focus_step::previous},
                    {"first", html::focus_step::first},
                    {"last", html::focus_step::last}};
    // The names have to match exactly. An unknown one reaches the throw below without having
    // touched the view.
    for (const auto& row : commands) {
        if (command.view() != row.name) continue;
        // Pending changes are applied first, so that the search goes by the page as it is now.
        v.flush_updates();
        // find_next has to have somewhere to put this; it isn't passed on to the script.
        bool wraps;
        return v.focus().find_next(row.step, from.value_or(nullptr), wraps);
    }
    throw om::type_error("unknown command");
}

// Upper and lower case count: "Ctrl" is found, "ctrl" throws. Several names share their bits, as
// "Shortcut" and "Control" do, while "Alt" is only the left key and "AltGr" the right one.
unsigned modifier_called(std::string_view name) {
    constexpr struct {
        std::string_view name;
        unsigned bits;
    } rows[] = {{"Control", key_modifier::ctrl},    {"Ctrl", key_modifier::ctrl},  {"Shortcut", key_modifier::ctrl},
                {"Command", key_modifier::meta},    {"Cmd", key_modifier::meta},   {"Alt", key_modifier::left_alt},
                {"AltGr", key_modifier::right_alt}, {"Shift", key_modifier::shift}};
    for (const auto& row : rows) {
        if (row.name == name) return row.bits;
    }
    throw om::type_error("modifier name not recognized");
}

// "Ctrl+Shift+A". Letters and digits go by their short names, too.
int key_called(const tool::string& name) {
    // Tries the name as it is, then with each prefix: "A" is found as "KeyA" at the latest, "5" as
    // "Digit5". A code of 0 means that there is no such key.
    for (const char* prefix : {"", "Key", "Digit"}) {
        if (const int key = html::key_code_of_name(tool::string(prefix) + name)) return key;
    }
    throw om::type_error("key name not recognized");
}

int add_hot_key(const xcontext& c, xview& v, tool::string keys, JSValueConst function) {
    if (!JS_IsFunction(c, function)) throw om::type_error("callback function");
    // A view into keys, which is this function's own copy; the names cut out below point into the
    // same text.
    const std::string_view all = keys.view();
    // What follows the last plus is the key, all before it are modifiers. In "Ctrl+Shift+A" it is
    // at 10: the key is "A", and the first 10 characters, "Ctrl+Shift", go to the loop.
    const size_t last = all.rfind('+');
    const int key = key_called(last == std::string_view::npos ? keys : tool::string(all.substr(last + 1)));
    unsigned modifiers = 0;
    // Each chop takes one name off the front. Without a plus the text is empty from the start, and
    // the key stands alone with no modifiers.
    for (tool::chars names(all.data(), last == std::string_view::npos ? 0 : last); !names.is_empty();) {
        const tool::chars name = names.chop('+');
        modifiers |= modifier_called({name.data(), name.size()});
    }
    return c.page().parts().hot_keys.add(c.page(), v, key, modifiers, function);
}

bool remove_hot_key(xview& v, int64_t number) { return v.keyboard().hot_keys.remove(int(number)); }

// ---- The mouse

element* events_root(xview& v) { return v.modal_root(); }
void set_events_root(xview& v, std::optional<element*> e) {
    // An element of another view, or of none, is refused. Null and a missing value pass, and take
    // the root back.
    if (e && *e && (*e)->view() != &v) throw om::type_error("element is not in DOM");
    v.set_modal_root(e.value_or(nullptr));
}

// With a picture of the element, or with an image that the mouse holds at that point. Answers what was done with the
// data; null when nobody has taken it.
std::optional<std::string_view> drag(call& c, xview& v, JSValueConst data, tool::string mode, JSValueConst picture,
                                     std::optional<int> x, std::optional<int> y) {
    using html::drag_effect;
    const tool::handle<html::clipboard::data> dragged = exchange_data_in(c, data);
    // Any mode other than "any" and "move" means copy, also a misspelt one.
    int effects = mode == "any" ? drag_effect::either : mode == "move" ? drag_effect::move : drag_effect::copy;
    c.context.request_pending_jobs();
    bool is_taken = false;
    // An element has to belong to this very view. One from elsewhere isn't an image either, so it
    // ends in the message below and nothing is dragged.
    if (element* e = find_native<element>(native_in(picture)); e && e->view() == &v)
        is_taken = v.mouse().drags.start(*e, *dragged, effects);
    else if (auto* image = find_native<gool::image>(native_in(picture)))
        is_taken = v.mouse().drags.start(*image, *dragged, effects, {x.value_or(0), y.value_or(0)});
    else
        c.context.print(html::debug_severity::ignored,
                        u"performDrag drags nothing without a picture: its third argument is an element of the page or "
                        u"an image.\n");
    // Before the drag, effects held what was allowed; from here on it is read as what was done.
    // With neither move nor copy in it the script gets null.
    if (!is_taken || !(effects & drag_effect::either)) return {};
    // Compared as a whole: only move alone is "move", anything else that got this far is "copy".
    return effects == drag_effect::move ? "move" : "copy";
}

element* element_at(const xcontext& c, int x, int y) {
    // Asks the view of the calling script, as this belongs to Window itself and not to one window.
    // Without a view there is nothing to hit, and the answer is null.
    return c.view() ? in_page_of(c, c.view()->hit_test({x, y})) : nullptr;
}

constexpr uint8_t shown = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows = members(
    method<add_listener>("addEventListener", 3), method<dispatch_event>("dispatchEvent", 2),
    method<post_event>("postEvent", 1), method<on>("on", 2), method<off>("off", 1), method<call_behavior>("xcall", 2),
    method<drag>("performDrag", 5), accessor<events_root, set_events_root>("eventsRoot", shown),
    accessor<focus, set_focus>("focus", shown), method<focusable>("focusable", 2),
    method<add_hot_key>("addHotKeyHandler", 2), method<remove_hot_key>("removeHotKeyHandler", 1));

// These go on Window itself, so none of them is given a window: they find what they need through
// the calling context.
constinit const auto statics =
    functions(method<post>("post", 2), method<send_to_all>("send", 2), method<element_at>("elementAt", 2),
              method<connected_gamepads>("getGamepads", 0));

}  // namespace

constinit const member_rows window_input_members = rows;
constinit const member_rows window_input_statics = statics;

}  // namespace qjs

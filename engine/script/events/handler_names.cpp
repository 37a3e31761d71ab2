/*
 * Looks up handlers by their names, in two ways. For properties, an event is turned into a row of
 * possible spellings, and the object is asked for each in turn until one is defined. For methods,
 * the own names of a prototype are parsed into subscriptions, which are kept until its shape
 * changes. Both caches are thread_local, so they need no lock.
 */
#include "script/events/handler_names.h"

#include "foundation/process_names.h"
#include "foundation/text_convert.h"
#include "script/script_runtime.h"
#include "view/events/event_table.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <unordered_map>

namespace qjs {

namespace {

// "size-change" gives onsize-change and onSizeChange.
std::array<std::string, 2> property_names(std::string_view event) {
    std::string camel = "on";
    bool is_upper = true;
    for (char c : event) {
        // A hyphen is dropped and raises the next letter, unless a raise is pending already:
        // "a--b" gives onA-b, as the second hyphen is kept.
        if (c == '-' && !is_upper) {
            is_upper = true;
            continue;
        }
        camel += is_upper && c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
        is_upper = false;
    }
    return {"on" + std::string(event), camel};
}

// In the order in which they are looked for; process names.
using property_row = std::vector<int>;

// Each event adds two names. If an event has the same name twice, as in {"click", "click"}, the
// repeats only cost a lookup.
property_row make_row(std::initializer_list<std::string_view> events) {
    property_row row;
    for (std::string_view event : events) {
        for (const std::string& property : property_names(event))
            row.push_back(tool::process_name(tool::chars(property.data(), property.size())));
    }
    return row;
}

const property_row& properties_of(const html::event_name& event) {
    // Keyed by the address of the event's row, so such rows must stay where they are. References
    // into an unordered_map survive later insertions, which is why a row can be returned by
    // reference.
    static thread_local std::unordered_map<const html::event_name*, property_row> known;
    auto found = known.find(&event);
    if (found != known.end()) return found->second;
    property_row row = make_row({event.script_name, event.engine_name});
    // "onvisibilitychange" is what pages set, though the event has other names.
    const bool is_visibility =
        event.group == html::event_group::behavior && event.code == html::behavior_code::visibility_state_change;
    if (is_visibility) std::ranges::copy(make_row({"visibilitychange", "visibility-change"}), std::back_inserter(row));
    return known.emplace(&event, std::move(row)).first->second;
}

}  // namespace

hvalue find_event_property(const xcontext& c, JSValueConst object, const html::event& e) {
    const html::event_name* event = html::find_event_name(e.group(), e.code(), e.reason());
    // An event without a row in the table gets its spellings from its own name, built anew on each
    // call.
    property_row own;
    if (!event) {
        const tool::string name = tool::utf8::from_wchars(e.name());
        if (name.is_empty()) return {};
        own = make_row({name.view()});
    }
    for (int property : event ? properties_of(*event) : own) {
        const JSAtom atom = c.runtime().atom_of(c, property);
        // Asked before the get, which may run a getter. A property that is undefined doesn't end
        // the search; the next spelling gets its turn.
        if (!script_has_ordinary(object, atom)) continue;
        if (hvalue found = c.get(object, atom); found.is_defined()) return found;
    }
    return {};
}

namespace {

std::vector<named_handler> read_handlers(JSContext* c, JSValueConst prototype) {
    std::vector<named_handler> handlers;
    JSPropertyEnum* names = nullptr;
    uint32_t count = 0;
    // Own names only, but also those that can't be enumerated, as methods of a class are. If
    // listing fails, the exception is taken off the context and freed, so that it doesn't surface
    // in some later call.
    if (JS_GetOwnPropertyNames(c, &names, &count, prototype, JS_GPN_STRING_MASK)) {
        JS_FreeValue(c, JS_GetException(c));
        return handlers;
    }
    for (uint32_t i = 0; i < count; ++i) {
        const char* text = JS_AtomToCString(c, names[i].atom);
        const std::string_view name = text ? text : "";
        if (name.starts_with("on ") && name.size() > 3) {
            const std::string_view rest = name.substr(3);
            // For "on click at button.ok", rest is "click at button.ok" and at is 5: the event is
            // "click", and the selector starts at 9. An " at " at the very start would leave no
            // event name, so then the whole rest is taken as one.
            size_t at = rest.find(" at ");
            if (at == 0) at = std::string_view::npos;
            auto wide = [](std::string_view part) {
                return tool::utf8::to_wide_string(tool::chars(part.data(), part.size()));
            };
            const tool::ustring selector = at == std::string_view::npos ? tool::ustring() : wide(rest.substr(at + 4));
            handlers.push_back({html::subscription(wide(rest.substr(0, at)), selector),
                                tool::process_name(tool::chars(name.data(), name.size()))});
        }
        // name and rest point into text, so it is released only after the handler has been stored.
        JS_FreeCString(c, text);
        JS_FreeAtom(c, names[i].atom);
    }
    js_free(c, names);
    return handlers;
}

}  // namespace

// The reference lasts until a later call reads this prototype again or empties the map, so don't
// hold on to it while scripts run.
const std::vector<named_handler>& named_handlers(JSContext* c, JSValueConst prototype) {
    struct entry {
        ScriptShape shape;
        std::vector<named_handler> handlers;
    };
    // By the place of the prototype, which another one may take over.
    static thread_local std::unordered_map<const void*, entry> known;
    // Taken before the names are read: if reading changes the prototype, the stored shape no
    // longer matches and the next call reads again.
    const ScriptShape now = script_shape_of(prototype);
    if (const auto found = known.find(JS_VALUE_GET_PTR(prototype)); found != known.end()) {
        const ScriptShape& then = found->second.shape;
        if (now.record == then.record && now.hash == then.hash && now.count == then.count &&
            now.deleted == then.deleted)
            return found->second.handlers;
    }
    std::vector<named_handler> handlers = read_handlers(c, prototype);  // a proxy runs scripts, which may call this
    // Entries aren't taken out singly, even when their prototype is gone, so the whole map is
    // emptied once it has grown past 4096.
    if (known.size() > 4096) known.clear();
    return (known[JS_VALUE_GET_PTR(prototype)] = {now, std::move(handlers)}).handlers;
}

}  // namespace qjs

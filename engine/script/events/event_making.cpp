/*
 * Builds native events out of the name and the options that a script gives. The name is parsed as
 * a subscription, whose group picks the builder; the builders read their fields through the shared
 * options, and make_event then adds what the groups have in common: name space, cancelable and
 * data. The result is a proxy that owns its event from the start, unlike one made for an event on
 * its way.
 */
#include "script/events/event_making.h"

#include "dom/document.h"
#include "script/binding/argument_types.h"
#include "view/events/subscription.h"
#include "view/input/key_codes.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::event, html::event_behavior, html::event_group, html::event_key, html::event_mouse, html::event_proxy,
    html::key_modifier;

// A script may pass anything as given. If it isn't an object, get() answers undefined and read()
// nullopt, so the builders need no check of their own. An absent option can thus be told from one
// that is false or 0.
struct options {
    call& c;
    JSValueConst given;

    hvalue get(const char* key) const { return JS_IsObject(given) ? c.context.get(given, key) : hvalue(); }
    template <class T>
    std::optional<T> read(const char* key) const {
        const hvalue found = get(key);
        return found.is_defined() ? std::optional<T>(from_script<T>(c, found.get())) : std::nullopt;
    }
    unsigned modifiers() const {
        constexpr struct {
            const char* key;
            unsigned bits;
        } rows[] = {{"ctrlKey", key_modifier::ctrl},
                    {"shiftKey", key_modifier::shift},
                    {"altKey", key_modifier::left_alt},
                    {"metaKey", key_modifier::meta}};
        unsigned all = 0;
        for (const auto& row : rows) {
            if (read<bool>(row.key).value_or(false)) all |= row.bits;
        }
        return all;
    }
};

// In the view; scripts count from the corner of their page.
gool::point read_place(const options& given) {
    // One coordinate is enough, the other then counts as 0. With neither, or without a view, the
    // place is {}.
    const std::optional<double> x = given.read<double>("clientX"), y = given.read<double>("clientY");
    html::view* v = x || y ? given.c.context.view() : nullptr;
    if (!v) return {};
    return v->dips_to_pixels(float(x.value_or(0)), float(y.value_or(0))) +
           given.c.context.document()->position_in_view(*v);
}

tool::handle<event> make_mouse(const html::subscription& type, const options& given) {
    unsigned buttons = 0;
    // Button 2 gives the mask 4. The remainder keeps the shift below 32 whatever the script
    // passes: -1 becomes 31. "buttons" is a mask already and wins if both are given.
    if (const auto button = given.read<int>("button")) buttons = 1u << (unsigned(*button) % 32);
    if (const auto all = given.read<int>("buttons")) buttons = unsigned(*all);
    return new event_mouse(nullptr, std::max(0, type.code), read_place(given), buttons, given.modifiers());
}

tool::handle<event> make_key(const html::subscription& type, const options& given) {
    tool::handle<event_key> made = new event_key(nullptr, std::max(0, type.code), 0, given.modifiers());
    // For a character, key_code holds the first code point of "key"; for down and up it holds the
    // number of a key, which has to be searched for.
    if (made->code() == event_key::character) {
        if (const auto text = given.read<tool::ustring>("key"); text && !text->is_empty())
            made->key_code = int(text->to_slice().pop_codepoint());
    } else if (made->code() == event_key::down || made->code() == event_key::up) {
        const auto name = given.read<tool::string>("code");
        const auto meaning = given.read<tool::ustring>("key");
        const bool is_shift = made->key_modifiers & key_modifier::shift;
        // "code" decides if it is given, "key" only without it. The first match ends the loop,
        // since key_code is no longer 0; without a match it stays 0.
        for (int code = 1; (name || meaning) && code < 350 && !made->key_code; ++code) {
            const std::string_view known = html::key_name(code);
            const bool is_meant = name ? html::short_key_name(known) == name->view() || known == name->view()
                                       : html::key_meaning(code, is_shift) == *meaning;
            if (!known.empty() && is_meant) made->key_code = code;
        }
        // Only a text of one code point counts: "a" is empty once its first has been popped, while
        // "Enter" isn't and leaves character_of_key alone.
        tool::wchars text = meaning ? meaning->to_slice() : tool::wchars();
        const char32_t first = text.is_empty() ? 0 : text.pop_codepoint();
        if (text.is_empty()) made->character_of_key = first;
    }
    return made;
}

}  // namespace

tool::handle<event_proxy> make_event(call& c, JSValueConst type_text, JSValueConst option_object) {
    if (!JS_IsString(type_text)) throw om::type_error("expecting event type name");
    const html::subscription type(to_wstring(c.context, type_text));
    const options given{c, option_object};
    const bool has_options = JS_IsObject(option_object);

    tool::handle<event> made;
    // A negative group becomes a huge unsigned number and ends in the default case.
    switch (unsigned(type.group)) {
        case event_group::mouse: made = make_mouse(type, given); break;
        case event_group::key: made = make_key(type, given); break;
        case event_group::behavior: {
            tool::handle<event_behavior> notice = new event_behavior(nullptr, nullptr, std::max(0, type.code));
            notice->custom_name = type.name;
            notice->in_view = read_place(given);
            notice->bubbles_override = given.read<bool>("bubbles").value_or(false);
            made = notice;
            break;
        }
        default: throw om::type_error("unsupported event type");
    }
    made->name_space = type.name_space;
    // A key event made without options keeps the cancelable that its constructor gave it. In the
    // other cases it is false unless the options say otherwise.
    if (has_options || made->group() != event_group::key)
        made->cancelable = given.read<bool>("cancelable").value_or(false);
    // "data" is only looked at if "detail" is undefined; without both, the event's data stay
    // untouched.
    hvalue data = given.get("detail");
    if (!data.is_defined()) data = given.get("data");
    if (data.is_defined()) made->data = js_to_value(c.context, data.get());
    return new event_proxy(made);
}

}  // namespace qjs

/*
 * Turns event codes, subscriptions and handler names into bits of one 32-bit word, so that asking
 * whether scripts wait for an event is a single AND. Handler names become subscriptions, and these
 * become bits through the same kind_of that sorts arriving events, so the two sides agree only as
 * long as both go through it.
 */
#include "script/events/event_interest.h"

#include "foundation/text_convert.h"

#include <string>

namespace qjs {

namespace {

using html::event_group;

// As the engine calls them: KeyChar is key-char.
std::string with_hyphens(std::string_view name) {
    std::string text;
    for (char c : name) {
        const bool is_upper = c >= 'A' && c <= 'Z';
        if (is_upper && !text.empty()) text += '-';
        text += is_upper ? char(c - 'A' + 'a') : c;
    }
    return text;
}

}  // namespace

// Moves of the mouse are frequent, and most pages only wait for clicks: each code has its own bit.
uint32_t event_interest::kind_of(unsigned group, int code) {
    // The shifts must not meet: early mouse codes take 0 to 15, late ones start at 16, and the
    // other groups at 20, which leaves late codes four places. Shifting 2u keeps bit 0 free for
    // the groups not listed.
    constexpr int first_late_code = html::mouse_code::out, mouse_bits = 20;
    switch (group) {
        case event_group::mouse:
            if (code >= first_late_code && code <= html::mouse_code::click) return 2u << (16 + code - first_late_code);
            return 2u << (code <= 15 ? code : 12);  // 12 is nobody's
        case event_group::key: return 2u << mouse_bits;
        case event_group::focus: return 4u << mouse_bits;
        case event_group::scroll: return 8u << mouse_bits;
        case event_group::exchange: return 16u << mouse_bits;
        case event_group::gesture: return 32u << mouse_bits;
        case event_group::command: return 64u << mouse_bits;
        default: return 1;
    }
}

uint32_t event_interest::kinds_of(const html::subscription& events) {
    // Without a group it falls to bit 0, which kinds_ has from the start.
    if (events.group < 0) return 1;
    // Behavior codes up to click also set the bit of mouse clicks, so covers() lets these through
    // as well.
    const bool is_click = events.group == int(event_group::behavior) && events.code <= html::behavior_code::click;
    return kind_of(unsigned(events.group), events.code) |
           (is_click ? kind_of(event_group::mouse, html::mouse_code::click) : 0);
}

void event_interest::add_handler(std::string_view name) {
    if (!name.starts_with("on")) return;
    // "on click at button.ok" leaves "click"; "onKeyDown" leaves "KeyDown", which is also added as
    // "key-down".
    name.remove_prefix(name.starts_with("on ") ? 3 : 2);
    name = name.substr(0, name.find(" at "));
    for (const std::string& text : {std::string(name), with_hyphens(name)})
        add(html::subscription(tool::utf8::to_wide_string(tool::chars(text))));
}

}  // namespace qjs

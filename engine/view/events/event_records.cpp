/*
 * Builds the event records and works out what they don't store plainly: script names, the pressed
 * button, wheel deltas, scroll reasons and the content of a drag. Every record starts in the base
 * constructor, which takes the modifier keys from the thread's last input; mouse and key events
 * then replace them with those they are given. Code and delivery flags share one word, which the
 * methods here read and partly change.
 */
#include "view/events/event_records.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/exchange/clipboard_items.h"
#include "view/events/event_table.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <bit>

namespace html {

thread_local unsigned event::last_modifiers = 0;

// With no keys held, no target or a target outside a view, the answer is 0 and the view isn't
// asked.
static unsigned modifiers_known_to(const element* target) {
    const view* v = event::last_modifiers && target ? target->view() : nullptr;
    return v ? modifiers_known_in(*v) : 0;
}

// The code must fit into the low 12 bits, as 4095 just does; higher bits would read as flags. The
// modifiers are worked out from the member target, since the parameter has been moved from by
// then. This relies on target being declared before key_modifiers.
event::event(tool::handle<element> to, int code)
    : code_word(unsigned(code)), target(std::move(to)), key_modifiers(modifiers_known_to(target.get())) {}
event::~event() = default;

tool::ustring event::name() const {
    const event_name* row = find_event_name(group(), code(), reason());
    return row ? tool::widen_ascii(row->script_name) : tool::ustring();
}

// A sinking event x in the name space y gives "~x.y"; on its way up it is "x.y".
tool::ustring event::full_name() const {
    tool::ustring full = is_sinking() ? u"~" : u"";
    full += name();
    if (!name_space.is_empty()) (full += u'.') += name_space;
    return full;
}

// ---- Mouse

event_mouse::event_mouse(tool::handle<element> target, int code, gool::point at, unsigned buttons, unsigned modifiers)
    : resource_x(std::move(target), code), local(at), in_view(at), buttons(buttons) {
    key_modifiers = modifiers;
}

// The lowest pressed bit decides: 0x1 gives 1, 0x4 gives 3, and 0x6 gives 2. With none pressed it
// is 0.
int event_mouse::button() const {
    unsigned pressed = buttons & 0xFF;
    return pressed ? 1 + std::countr_zero(pressed) : 0;
}

gool::point event_mouse::wheel_deltas() const {
    // Each half is read as a signed 16-bit number: 0x0000FF88 is -120 down the page and 0 across.
    // With a shift key held the two change places, so the same wheel turn gives {-120, 0}.
    int vertical = short(buttons), horizontal = short(buttons >> 16);
    constexpr unsigned shift = 0x3;
    return key_modifiers & shift ? gool::point{vertical, horizontal} : gool::point{horizontal, vertical};
}

// ---- The others

event_key::event_key(tool::handle<element> target, int code, int key, unsigned modifiers)
    : resource_x(std::move(target), code), key_code(key) {
    key_modifiers = modifiers;
}

event_focus::event_focus(tool::handle<element> target, tool::handle<element> other, int code, int cause)
    : resource_x(std::move(target), code), other(std::move(other)), cause(cause) {}

event_scroll::event_scroll(tool::handle<element> target, int code, bool vertical, int to, int source_kind, int cause)
    : resource_x(std::move(target), code), to(to), vertical(vertical), source_kind(source_kind), cause(cause) {}

int event_scroll::reason() const {
    // The cause lies in the low 16 bits, the source kind above it, and the direction in bit 31.
    // Kind 3 with cause 2 gives 0x00030002, or 0x80030002 if vertical, which is negative as an
    // int. A kind of 0x8000 or more would run into the direction bit.
    return int((unsigned(source_kind) & 0xFFFF) << 16 | (unsigned(cause) & 0xFFFF) | unsigned(vertical) << 31);
}

event_behavior::event_behavior(tool::handle<element> source, tool::handle<element> target, int code, intptr_t cause)
    : resource_x(std::move(target), code), from(std::move(source)), cause(cause) {}

bool event_behavior::bubbles() const {
    // Any value from 0 up overrules the rule for the code; the initial -1 leaves it in force.
    if (bubbles_override >= 0) return bubbles_override;
    return code() != behavior_code::image_load && code() != behavior_code::image_error;
}

tool::ustring event_behavior::name() const { return code() == behavior_code::named ? custom_name : event::name(); }

bool event_behavior::equals(const event_behavior& other) const {
    // The whole code word is compared, with its flags, so a record already marked as handled
    // doesn't equal a fresh one. The position and the name space don't count.
    return code_word == other.code_word && target == other.target && from == other.from && cause == other.cause &&
           data == other.data && custom_name == other.custom_name;
}

event_gesture::event_gesture(const gesture_sample& sample, int device, gool::point at)
    : resource_x(nullptr, sample.code), sample(sample), device(device), local(at), in_view(at) {}

event_command::event_command(tool::handle<element> target, tool::handle<element> source, int code)
    : resource_x(std::move(target), code), from(std::move(source)) {}
tool::ustring event_command::name() const { return tool::ustring(code() == execute ? u"exec:" : u"check:") + command; }

// ---- Exchange

event_exchange::event_exchange(tool::handle<element> target, int code, tool::handle<clipboard::data> data)
    : resource_x(std::move(target), code), exchanged(std::move(data)) {}
event_exchange::event_exchange(const event_exchange&) = default;
event_exchange::~event_exchange() = default;

tool::value event_exchange::get_data() const {
    if (!exchanged) return {};
    tool::value all = tool::value::make_map();
    for (const tool::handle<clipboard::item>& item : exchanged->resolve_items())
        all.set_item(clipboard::format_name(item->format), item->value());
    return all;
}

tool::value event_exchange::get_value() const {
    if (!exchanged || !exchanged->size()) return {};
    // Only the first item is resolved here, while get_data() resolves them all. The format is
    // known without it, so dataType is set even if the item can't be had and data stays empty.
    const tool::handle<clipboard::item> first = exchanged->resolve_item(0);
    tool::value one = tool::value::make_map();
    one.set_item("dataType", tool::value::make_utf8(clipboard::format_name(exchanged->format_at(0))));
    one.set_item("data", first ? first->value() : tool::value());
    return one;
}

void event_exchange::set_result(const tool::value& answer) {
    // A later true doesn't take back an earlier refusal, as the flag is only ever set here.
    if (answer.is(tool::value::kind::boolean) && !answer.get_bool(true)) code_word |= default_prevented;
}

}  // namespace html

/*
 * Turns scan codes into symbols, key codes and text by the user's layout, and hands them to a
 * window. A stroke that is delivered first brings the modifiers up to date, then sends its key,
 * and if it is a press goes on to the text, which runs through the compose state of xkbcommon.
 * That state and the accent beside it last from one stroke to the next, so strokes must come in
 * the order in which they were hit. Symbols come from Xkb where the connection has it, else from
 * the core lookup.
 */
#include "platform/x11/keyboard.h"

#include "foundation/text_convert.h"
#include "platform/wing/key_watcher.h"
#include "platform/wing/library_state.h"

#include <X11/keysym.h>

#include <clocale>

namespace x11 {
namespace {

namespace keys = wing::keys;

// Several symbols may share a key, as the keypad's arrows do with the others. Function keys and
// keypad digits aren't here: key_of_symbol counts them from the first of their range.
constexpr struct {
    KeySym symbol;
    int key;
} named_keys[] = {
    {XK_Escape, keys::escape},
    {XK_Return, keys::enter},
    {XK_Linefeed, keys::enter},
    {XK_Tab, keys::tab},
    {XK_ISO_Left_Tab, keys::tab},
    {XK_BackSpace, keys::backspace},
    {XK_Insert, keys::insert},
    {XK_Delete, keys::del},
    {XK_Right, keys::right},
    {XK_Left, keys::left},
    {XK_Down, keys::down},
    {XK_Up, keys::up},
    {XK_Page_Up, keys::page_up},
    {XK_Page_Down, keys::page_down},
    {XK_Home, keys::home},
    {XK_End, keys::end},
    {XK_Caps_Lock, keys::caps_lock},
    {XK_Scroll_Lock, keys::scroll_lock},
    {XK_Num_Lock, keys::num_lock},
    {XK_Print, keys::print_screen},
    {XK_Sys_Req, keys::print_screen},
    {XK_Pause, keys::pause},
    {XK_Break, keys::pause},
    {XK_Shift_L, keys::left_shift},
    {XK_Control_L, keys::left_control},
    {XK_Alt_L, keys::left_alt},
    {XK_Meta_L, keys::left_alt},
    {XK_Super_L, keys::left_super},
    {XK_Shift_R, keys::right_shift},
    {XK_Control_R, keys::right_control},
    {XK_Alt_R, keys::right_alt},
    {XK_Meta_R, keys::right_alt},
    {XK_ISO_Level3_Shift, keys::right_alt},
    {XK_Mode_switch, keys::right_alt},
    {XK_Super_R, keys::right_super},
    {XK_Menu, keys::menu},
    {XK_KP_Insert, keys::insert},
    {XK_KP_Delete, keys::del},
    {XK_KP_Right, keys::right},
    {XK_KP_Left, keys::left},
    {XK_KP_Down, keys::down},
    {XK_KP_Up, keys::up},
    {XK_KP_Page_Up, keys::page_up},
    {XK_KP_Page_Down, keys::page_down},
    {XK_KP_Home, keys::home},
    {XK_KP_End, keys::end},
    {XK_KP_Separator, keys::keypad_decimal},
    {XK_KP_Decimal, keys::keypad_decimal},
    {XK_KP_Divide, keys::keypad_divide},
    {XK_KP_Multiply, keys::keypad_multiply},
    {XK_KP_Subtract, keys::keypad_subtract},
    {XK_KP_Add, keys::keypad_add},
    {XK_KP_Enter, keys::keypad_enter},
    {XK_KP_Equal, keys::keypad_equal},
};

// The rows of a US keyboard, from the scan code of their first key on.
constexpr struct {
    int first;
    const char* keys;
} us_rows[] = {{10, "1234567890-="}, {24, "QWERTYUIOP[]"}, {38, "ASDFGHJKL;'`"}, {51, "\\ZXCVBNM,./"}};

// Scan code 38 is 28 past the first row and 14 past the second, both beyond their 12 keys, and 0
// in the third: A. Codes between the rows, such as 36, give none.
int key_by_place(int scan_code) {
    for (const auto& row : us_rows) {
        const int column = scan_code - row.first;
        if (column >= 0 && column < int(std::string_view(row.keys).size())) return row.keys[column];
    }
    return keys::none;
}

int key_of_symbol(KeySym symbol) {
    if (symbol >= XK_F1 && symbol <= XK_F24) return keys::f1 + int(symbol - XK_F1);
    if (symbol >= XK_KP_0 && symbol <= XK_KP_9) return keys::keypad_0 + int(symbol - XK_KP_0);
    for (const auto& row : named_keys) {
        if (row.symbol == symbol) return row.key;
    }
    return keys::none;
}

// The codes below 128 that keys have.
int key_of_character(uint32_t c) {
    // Digits are left out on purpose: key_of takes them by place.
    constexpr std::string_view with_code = " ',-./;=ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]`";
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    // The range is tested before the cast, which would cut U+0141 down to 0x41 and find an A.
    return c < 128 && with_code.find(char(c)) != with_code.npos ? int(c) : keys::none;
}

}  // namespace

keyboard::keyboard(connection& c) : connection_(c) {
    // Only changes of the key map are wanted; on_layout_event needs them to keep the symbols
    // current.
    if (!c.xkb_events) return;
    x().XkbSelectEventDetails(c.display, XkbUseCoreKbd, XkbMapNotify, XkbAllMapComponentsMask, XkbAllMapComponentsMask);
}

keyboard::~keyboard() {
    if (compose_) x().xkb_compose_state_unref(compose_);
}

void keyboard::join_repeats() {
    if (connection_.xkb_events) x().XkbSetDetectableAutoRepeat(connection_.display, true, nullptr);
}

void keyboard::read_compositions() {
    // The flag is set before the attempt, so a locale without a table is tried once and compose_
    // stays null.
    if (std::exchange(knows_compositions_, true)) return;
    // The locale of the user, not that of the program: hosts needn't set any.
    const char* locale = "C";
    // The first that is set and not empty wins. With LC_ALL empty and LC_CTYPE unset, LANG
    // decides.
    for (const char* name : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* value = getenv(name);
        if (value && *value) {
            locale = value;
            break;
        }
    }
    if (xkb_context* context = x().xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
        if (xkb_compose_table* table =
                x().xkb_compose_table_new_from_locale(context, locale, XKB_COMPOSE_COMPILE_NO_FLAGS)) {
            compose_ = x().xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS);
            x().xkb_compose_table_unref(table);  // the state keeps it
        }
        x().xkb_context_unref(context);
    }
}

KeySym keyboard::symbol_of(const key_stroke& k) const {
    KeySym symbol = NoSymbol;
    // The layout goes to bits 13 and 14, where core events have it: Shift in group 1 is 0x2001.
    const unsigned state = k.modifiers | k.group << 13;
    if (connection_.xkb_events) {
        x().XkbLookupKeySym(connection_.display, KeyCode(k.scan_code), state, nullptr, &symbol);
    } else {
        // The core lookup wants an event, so one is made up with the fields that it reads. Only
        // the symbol is taken from it, no text.
        XKeyEvent e{.type = KeyPress, .display = connection_.display, .state = state, .keycode = unsigned(k.scan_code)};
        x().XLookupString(&e, nullptr, 0, &symbol, nullptr);
    }
    return symbol;
}

KeySym keyboard::plain_symbol_of(int scan_code, unsigned group) const {
    if (connection_.xkb_events) return x().XkbKeycodeToKeysym(connection_.display, KeyCode(scan_code), int(group), 0);
    return symbol_of({.scan_code = scan_code, .group = group});
}

char32_t keyboard::character_of(const key_stroke& k) const {
    const char32_t code = x().xkb_keysym_to_utf32(xkb_keysym_t(symbol_of(k)));
    // Return, Tab, Backspace and Delete have control codes, which don't count as characters here.
    // write sends them all the same, as it asks for the code itself.
    return code < U' ' || code == 127 ? 0 : code;
}

// Names come first, then digits by place, then the character, then the place. On a French layout
// scan code 10 writes & but is the key 1, while 24 is A. A Cyrillic letter at 38 has no code and
// becomes A by its place.
int keyboard::key_of(const key_stroke& k) const {
    const KeySym plain = plain_symbol_of(k.scan_code, k.group);
    // On the keypad, Num Lock tells digits and arrows apart.
    const bool on_keypad = plain >= XK_KP_Space && plain <= XK_KP_Equal;
    // Without modifiers a keypad key may be XK_KP_Home; with Num Lock its full symbol is XK_KP_7,
    // which makes it keypad_0 + 7.
    if (const int key = key_of_symbol(on_keypad ? symbol_of(k) : plain); key != keys::none) return key;
    const int place = key_by_place(k.scan_code);
    if (place >= '0' && place <= '9') return place;
    const int key = key_of_character(x().xkb_keysym_to_utf32(xkb_keysym_t(plain)));
    return key != keys::none ? key : place;
}

tool::string keyboard::name(int scan_code) const {
    const KeySym symbol = plain_symbol_of(scan_code);
    const char32_t code = x().xkb_keysym_to_utf32(xkb_keysym_t(symbol));
    // Unlike character_of, this leaves out the space too: a name has to be visible.
    if (code <= U' ' || code == 127) return {};
    tool::array<tool::byte> text;
    tool::utf8::encode_codepoint(code, text);
    return tool::chars(reinterpret_cast<const char*>(text.data()), size_t(text.size()));
}

// Tries the whole range of X key codes, in the first layout and without modifiers. The lowest
// match wins; -1 when no key gives it.
int keyboard::scan_code(int key) const {
    for (int code = 8; code < 256; ++code) {
        if (key_of({.scan_code = code}) == key) return code;
    }
    return -1;
}

bool keyboard::is_for_watcher(const key_stroke& k, Time time) const {
    if (!wing::key_watcher) return false;
    const KeySym symbol = symbol_of(k);
    const char32_t code = character_of(k);
    tool::array<tool::byte> text;
    // For a space or a key that writes nothing the text stays empty, and only the symbol tells
    // which it was.
    if (code > U' ') tool::utf8::encode_codepoint(code, text);
    return wing::key_watcher({unsigned(symbol), k.modifiers, k.scan_code, k.down,
                              tool::chars(reinterpret_cast<const char*>(text.data()), size_t(text.size())),
                              unsigned(time)});
}

void keyboard::deliver(wing::window& w, const key_stroke& k) {
    // Several events follow, and what hears one of them may close the window.
    tool::handle<wing::window> keep(&w);
    const int key = key_of(k);
    // The modifiers are those from before this stroke, so the layer has to have them before it
    // hears of the key.
    follow_modifiers(k.modifiers);
    wing::handle_native_event(w, wing::native::key{key, k.scan_code, k.down, character_of(k)});
    if (k.down) write(w, k);
    const bool shift_f10 = k.down && key == keys::f1 + 9 && (k.modifiers & ShiftMask);
    // Shift+F10 acts when it goes down, the menu key when it comes up.
    if (shift_f10 || (!k.down && key == keys::menu)) wing::handle_native_event(w, wing::native::context_menu{-1, -1});
}

static bool is_dead(xkb_keysym_t symbol) { return symbol >= XK_dead_grave && symbol <= XK_dead_greek; }

// One event for each code point. Empty text sends nothing, which write_accent relies on.
static void write_text(wing::window& w, const char* text) {
    for (tool::bytes rest(reinterpret_cast<const tool::byte*>(text), strlen(text)); !rest.is_empty();)
        wing::handle_native_event(w, wing::native::character{tool::utf8::pop_codepoint(rest)});
}

void keyboard::write(wing::window& w, const key_stroke& k) {
    // It returns before the compose state is fed, so a dead key still waits for its letter after a
    // shortcut.
    if (k.modifiers & (ControlMask | Mod1Mask | Mod4Mask)) return;  // a shortcut
    const xkb_keysym_t symbol = xkb_keysym_t(symbol_of(k));
    read_compositions();
    char composed[64] = "";
    // Modifier keys are ignored by the state, so Shift between an accent and its letter does no
    // harm. They have no character either, and nothing is written below.
    if (compose_ && x().xkb_compose_state_feed(compose_, symbol) == XKB_COMPOSE_FEED_ACCEPTED) {
        switch (x().xkb_compose_state_get_status(compose_)) {
            // Set anew at each step, so an accent from an earlier sequence can't come back. A
            // sequence begun with the Compose key has none, and is dropped without a trace when it
            // fails.
            case XKB_COMPOSE_COMPOSING: accent_ = is_dead(symbol) ? symbol : 0; return;
            case XKB_COMPOSE_CANCELLED:
                x().xkb_compose_state_reset(compose_);
                if (!accent_ || x().xkb_keysym_to_utf32(symbol) <= ' ') return;  // Backspace takes it back
                // A dead acute followed by x comes here: the accent is written first, then x
                // itself below, since composed is still empty.
                write_accent(w);
                break;
            case XKB_COMPOSE_COMPOSED: x().xkb_compose_state_get_utf8(compose_, composed, sizeof composed); break;
            case XKB_COMPOSE_NOTHING: break;
        }
    }
    if (!*composed) {
        if (uint32_t code = x().xkb_keysym_to_utf32(symbol))
            wing::handle_native_event(w, wing::native::character{code});
        return;
    }
    write_text(w, composed);
}

// The next letter doesn't take it: both are written. Twice the same dead key is the accent alone.
void keyboard::write_accent(wing::window& w) {
    const xkb_keysym_t accent = xkb_keysym_t(std::exchange(accent_, 0));
    char alone[64] = "";
    // The state has to be empty before this, and write has just reset it. The reset afterwards
    // keeps this trial out of the next letter.
    for (int i = 0; i < 2; ++i) x().xkb_compose_state_feed(compose_, accent);
    if (x().xkb_compose_state_get_status(compose_) == XKB_COMPOSE_COMPOSED)
        x().xkb_compose_state_get_utf8(compose_, alone, sizeof alone);
    x().xkb_compose_state_reset(compose_);
    write_text(w, alone);
}

void keyboard::release_lost_keys(wing::window& w) {
    char down[32];
    x().XQueryKeymap(connection_.display, down);
    for (int key = 0; key < keys::count; ++key) {
        if (!wing::library_state::instance().input.keys[size_t(key)]) continue;
        // A key that the layout no longer has gives -1, and counts as released.
        const int code = scan_code(key);
        // The server sends one bit for each code: 38 is bit 6 of byte 4. The release goes past
        // deliver, where a lost menu key would open the context menu.
        if (code < 0 || !(down[code / 8] >> code % 8 & 1))
            wing::handle_native_event(w, wing::native::key{key, code, false});
    }
}

void keyboard::on_layout_event(XkbEvent& e) {
    // Xlib keeps its own copy of the map, and lookups would go on using the old layout.
    if (e.any.xkb_type == XkbMapNotify) x().XkbRefreshKeyboardMapping(&e.map);
}

// The core tells that Shift is held, but not which one. If the layer knows of either, that stays;
// if of none, the left one is assumed; without the bit both are cleared.
void follow_modifiers(unsigned core) {
    int& held = wing::library_state::instance().input.modifiers;
    constexpr struct {
        unsigned core;
        int left, right;
    } rows[] = {{ShiftMask, wing::left_shift, wing::right_shift},
                {ControlMask, wing::left_control, wing::right_control},
                {Mod4Mask, wing::left_super, wing::right_super}};
    for (const auto& row : rows) {
        if (!(core & row.core))
            held &= ~(row.left | row.right);
        else if (!(held & (row.left | row.right)))
            held |= row.left;
    }
    // The right one may be AltGr, which is another modifier.
    if (!(core & Mod1Mask))
        held &= ~wing::left_alt;
    else if (!(held & (wing::left_alt | wing::right_alt)))
        held |= wing::left_alt;
}

}  // namespace x11

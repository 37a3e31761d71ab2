#include "view/input/key_codes.h"

#include "foundation/text_convert.h"

#include <algorithm>

namespace html {

namespace {

struct named_key {
    int code;
    std::string_view name;
};

// By code.
// clang-format off
constexpr named_key keys[] = {
    {32, "Space"}, {39, "Quote"}, {44, "Comma"}, {45, "Minus"}, {46, "Period"}, {47, "Slash"}, {48, "Digit0"},
    {49, "Digit1"}, {50, "Digit2"}, {51, "Digit3"}, {52, "Digit4"}, {53, "Digit5"}, {54, "Digit6"}, {55, "Digit7"},
    {56, "Digit8"}, {57, "Digit9"}, {59, "Semicolon"}, {61, "Equal"}, {65, "KeyA"}, {66, "KeyB"}, {67, "KeyC"},
    {68, "KeyD"}, {69, "KeyE"}, {70, "KeyF"}, {71, "KeyG"}, {72, "KeyH"}, {73, "KeyI"}, {74, "KeyJ"}, {75, "KeyK"},
    {76, "KeyL"}, {77, "KeyM"}, {78, "KeyN"}, {79, "KeyO"}, {80, "KeyP"}, {81, "KeyQ"}, {82, "KeyR"}, {83, "KeyS"},
    {84, "KeyT"}, {85, "KeyU"}, {86, "KeyV"}, {87, "KeyW"}, {88, "KeyX"}, {89, "KeyY"}, {90, "KeyZ"},
    {91, "BracketLeft"}, {92, "Backslash"}, {93, "BracketRight"}, {96, "Backquote"}, {256, "Escape"}, {257, "Enter"},
    {258, "Tab"}, {259, "Backspace"}, {260, "Insert"}, {261, "Delete"}, {262, "ArrowRight"}, {263, "ArrowLeft"},
    {264, "ArrowDown"}, {265, "ArrowUp"}, {266, "PageUp"}, {267, "PageDown"}, {268, "Home"}, {269, "End"},
    {280, "CapsLock"}, {281, "ScrollLock"}, {282, "NumLock"}, {283, "PrintScreen"}, {284, "Pause"}, {290, "F1"},
    {291, "F2"}, {292, "F3"}, {293, "F4"}, {294, "F5"}, {295, "F6"}, {296, "F7"}, {297, "F8"}, {298, "F9"},
    {299, "F10"}, {300, "F11"}, {301, "F12"}, {302, "F13"}, {303, "F14"}, {304, "F15"}, {305, "F16"}, {306, "F17"},
    {307, "F18"}, {308, "F19"}, {309, "F20"}, {310, "F21"}, {311, "F22"}, {312, "F23"}, {313, "F24"}, {314, "F25"},
    {320, "Numpad0"}, {321, "Numpad1"}, {322, "Numpad2"}, {323, "Numpad3"}, {324, "Numpad4"}, {325, "Numpad5"},
    {326, "Numpad6"}, {327, "Numpad7"}, {328, "Numpad8"}, {329, "Numpad9"}, {330, "NumpadDecimal"},
    {331, "NumpadDivide"}, {332, "NumpadMultiply"}, {333, "NumpadSubtract"}, {334, "NumpadAdd"}, {335, "NumpadEnter"},
    {340, "ShiftLeft"}, {341, "ControlLeft"}, {342, "AltLeft"}, {343, "MetaLeft"}, {344, "ShiftRight"},
    {345, "ControlRight"}, {346, "AltRight"}, {347, "MetaRight"}, {348, "ContextMenu"},
};
// clang-format on

}  // namespace

std::string_view key_name(int code) {
    const named_key* found = std::lower_bound(std::begin(keys), std::end(keys), code,
                                              [](const named_key& key, int wanted) { return key.code < wanted; });
    return found != std::end(keys) && found->code == code ? found->name : std::string_view();
}

int key_code_valid(int code) {
    constexpr int f25 = 314;  // has a name, but no keyboard has it
    return code != f25 && !key_name(code).empty() ? code : 0;
}

int key_code_of_name(tool::chars name) {
    const tool::string wanted = tool::string(name).to_lower();
    for (const named_key& key : keys) {
        if (tool::string(key.name).to_lower() == wanted) return key.code;
    }
    return 0;
}

std::string_view short_key_name(std::string_view name) {
    for (std::string_view prefix : {"Key", "Digit"}) {
        if (name.starts_with(prefix)) return name.substr(prefix.size());
    }
    return name;
}

tool::ustring key_meaning(int code, bool with_shift) {
    constexpr int first_named = 256, keypad_0 = 320;
    constexpr std::string_view on_keypad = "0123456789./*-+";
    if (code >= 'A' && code <= 'Z') return tool::ustring(1, char16_t(with_shift ? code : code + 'a' - 'A'));
    if (code > 0 && code < first_named) return tool::ustring(1, char16_t(code));
    if (code >= keypad_0 && code < keypad_0 + int(on_keypad.size()))
        return tool::ustring(1, char16_t(on_keypad[size_t(code - keypad_0)]));
    std::string_view name = key_name(code);
    if (name == "NumpadEnter") name = "Enter";
    for (std::string_view side : {"Left", "Right"}) {
        if (name.ends_with(side) && !name.starts_with("Arrow")) name.remove_suffix(side.size());
    }
    return tool::widen_ascii(name);
}

}  // namespace html

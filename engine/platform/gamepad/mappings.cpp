/*
 * Turns lines of text into controller mappings and looks them up by device id. A line is cut at
 * its commas, each entry at its colon; the left part picks a slot among the buttons or axes, and
 * parse_source fills that slot from the right part. The built-in lines are parsed together at the
 * first lookup and kept from then on.
 */
#include "platform/gamepad/mappings.h"

#include "platform/wing/errors.h"

#include <algorithm>
#include <charconv>
#include <vector>

namespace wing {
namespace {

constexpr const char* known_lines[] = {
#include "gamepad_mappings.inc"
};

// The position of a name is its index in gamepad_mapping, so the order must be that of the enum
// gamepad_button. The compiler notices a different count, through the template find, but not a
// different order.
constexpr std::string_view button_names[] = {"a",       "b",      "x",     "y",         "leftshoulder", "rightshoulder",
                                             "back",    "start",  "guide", "leftstick", "rightstick",   "dpup",
                                             "dpright", "dpdown", "dpleft"};
constexpr std::string_view axis_names[] = {"leftx", "lefty", "rightx", "righty", "lefttrigger", "righttrigger"};

std::string_view take_field(std::string_view& text, char end) {
    // Without the separator, find gives npos: the whole text is the field and nothing remains,
    // which ends the loop over the entries.
    const size_t length = std::min(text.find(end), text.size());
    std::string_view field = text.substr(0, length);
    text.remove_prefix(std::min(length + 1, text.size()));
    return field;
}

int take_number(std::string_view& text) {
    int number = 0;
    // Without digits, or with a number too large for int, the result is 0. Digits that overflow
    // are still skipped.
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), number);
    text.remove_prefix(size_t(end - text.data()));
    return number;
}

gamepad_mapping::source parse_source(std::string_view text) {
    gamepad_mapping::source s;
    int lowest = -1, highest = 1;
    if (text.starts_with('+')) lowest = 0;
    if (text.starts_with('-')) highest = 0;
    if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
    if (text.empty()) return s;
    const char kind = text[0];
    text.remove_prefix(1);
    s.index = take_number(text);
    if (kind == 'b') s.kind = s.button;
    if (kind == 'h' && text.starts_with('.')) {
        text.remove_prefix(1);
        s.kind = s.hat;
        // "h1.4" becomes 1 * 16 + 4 = 20, which joystick takes apart again with / 16 and % 16.
        s.index = s.index * 16 + take_number(text);
    }
    if (kind == 'a') {
        const int direction = text.starts_with('~') ? -1 : 1;
        s.kind = s.axis;
        // Stretches the chosen part of the axis to -1 to 1: "a2" gives scale 1, offset 0; "+a2"
        // gives 2 and -1; "a2~" gives -1 and 0.
        s.scale = int8_t(direction * 2 / (highest - lowest));
        s.offset = int8_t(-direction * (highest + lowest));
    }
    return s;
}

template <size_t count>
gamepad_mapping::source* find(const std::string_view (&names)[count], std::string_view name,
                              std::array<gamepad_mapping::source, count>& sources) {
    const auto found = std::find(std::begin(names), std::end(names), name);
    return found == std::end(names) ? nullptr : &sources[size_t(found - names)];
}

}  // namespace

std::optional<gamepad_mapping> parse_gamepad_mapping(std::string_view line) {
    gamepad_mapping m;
    m.id = take_field(line, ',');
    m.name = take_field(line, ',');
    if (m.id.size() != 32 || m.name.size() >= 128) {
        report_error(error_code::invalid_value);
        return std::nullopt;
    }
    // Lookup compares ids exactly, so callers have to pass lower-case hex digits.
    for (char& c : m.id) c = c >= 'A' && c <= 'F' ? char(c - 'A' + 'a') : c;
    while (!line.empty()) {
        std::string_view entry = take_field(line, ',');
        // A standard axis has room for one source only, so the whole line is given up, without an
        // error report.
        if (entry.starts_with('+') || entry.starts_with('-')) return std::nullopt;  // for half of an axis
        const std::string_view target = take_field(entry, ':');
        if (target == "platform" && entry != "Linux") return std::nullopt;
        gamepad_mapping::source* s = find(button_names, target, m.buttons);
        if (!s) s = find(axis_names, target, m.axes);
        if (s) *s = parse_source(entry);
    }
    return m;
}

const gamepad_mapping* find_gamepad_mapping(std::string_view id) {
    // Joysticks keep pointers into this vector, so it must not change once it is built. Of several
    // lines with the same id, the first counts.
    static const std::vector<gamepad_mapping> known = [] {
        std::vector<gamepad_mapping> all;
        for (const char* line : known_lines) {
            if (auto mapping = parse_gamepad_mapping(line)) all.push_back(std::move(*mapping));
        }
        return all;
    }();
    const auto found = std::find_if(known.begin(), known.end(), [id](const gamepad_mapping& m) { return m.id == id; });
    return found == known.end() ? nullptr : &*found;
}

}  // namespace wing

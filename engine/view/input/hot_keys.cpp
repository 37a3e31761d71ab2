#include "view/input/hot_keys.h"

#include "view/events/event_records.h"

#include <vector>

namespace html {

namespace {

// Either key of a pair will do, and no other may be held.
bool are_held(unsigned wanted, unsigned held) {
    constexpr unsigned groups[] = {key_modifier::shift, key_modifier::ctrl, key_modifier::left_alt,
                                   key_modifier::right_alt, key_modifier::meta};
    for (unsigned group : groups) {
        if (bool(wanted & group) != bool(held & group)) return false;
    }
    return true;
}

}  // namespace

int hot_keys::add(int key, unsigned modifiers, handler call) {
    entries_[++last_] = {key, modifiers, std::move(call)};
    return last_;
}

bool hot_keys::remove(int number) { return entries_.erase(number); }

bool hot_keys::press(int key, unsigned modifiers) {
    std::vector<int> meant;  // handlers may remove others, and themselves
    for (const auto& [number, e] : entries_) {
        if (e.key == key && are_held(e.modifiers, modifiers)) meant.push_back(number);
    }
    for (auto number = meant.rbegin(); number != meant.rend(); ++number) {
        const auto found = entries_.find(*number);
        if (found == entries_.end()) continue;
        if (const handler call = found->second.call; call()) return true;
    }
    return false;
}

}  // namespace html

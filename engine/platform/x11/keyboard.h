// Keys of the user's layout: what they are called, and what they write.
#pragma once

#include "platform/wing/window.h"
#include "platform/x11/connection.h"

namespace x11 {

// A key that went down or up, with the modifiers and the layout that it met.
struct key_stroke {
    int scan_code = 0;
    unsigned modifiers = 0;  // as in core events, without the layout
    unsigned group = 0;
    bool down = false;
};

class keyboard {
public:
    explicit keyboard(connection&);
    ~keyboard();
    keyboard(const keyboard&) = delete;

    // Digits have their code by place, other keys by the character of the layout. Where that has no code, as in
    // Cyrillic, it is that of the place on a US keyboard: shortcuts work everywhere.
    int key_of(const key_stroke&) const;
    KeySym symbol_of(const key_stroke&) const;
    char32_t character_of(const key_stroke&) const;  // 0 for keys that write nothing
    tool::string name(int scan_code) const;
    int scan_code(int key) const;

    // Whether it was a command of somebody who sees all keys first (platform/wing/key_watcher.h).
    bool is_for_watcher(const key_stroke&, Time) const;
    void deliver(wing::window&, const key_stroke&);
    // A key that is held goes down again and again, but up only once. Until the window is seen, nobody holds any.
    void join_repeats();
    // What dead keys make of others. That takes longer than all else a window needs: it waits until the window is seen,
    // but not beyond the first key.
    void read_compositions();
    // For the keys that the layer still believes to be down.
    void release_lost_keys(wing::window&);
    void on_layout_event(XkbEvent&);

private:
    KeySym plain_symbol_of(int scan_code, unsigned group = 0) const;  // without modifiers
    void write(wing::window&, const key_stroke&);
    void write_accent(wing::window&);

    connection& connection_;
    bool knows_compositions_ = false;
    xkb_compose_state* compose_ = nullptr;  // null when the locale has none
    KeySym accent_ = 0;                     // of a dead key that waits for its letter
};

// Tells the layer which modifiers are held, when it hasn't seen them go down.
void follow_modifiers(unsigned core_modifiers);

}  // namespace x11

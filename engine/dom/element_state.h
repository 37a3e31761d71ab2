// The states of an element, which selectors test as pseudo-classes.
#pragma once

#include "foundation/text.h"

namespace html {

// Two words of 32 bits in one; hosts and selectors know the words apart.
class element_state {
public:
    enum bits : uint64_t {
        none = 0,
        link = 0x1,
        hover = 0x2,
        active = 0x4,
        focus = 0x8,
        visited = 0x10,
        current = 0x20,
        checked = 0x40,
        disabled = 0x80,
        read_only = 0x100,
        expanded = 0x200,
        collapsed = 0x400,
        incomplete = 0x800,
        animating = 0x1000,
        focusable = 0x2000,
        anchor = 0x4000,
        synthetic = 0x8000,
        owns_popup = 0x10000,
        tab_focus = 0x20000,
        empty = 0x40000,
        busy = 0x80000,
        drag_over = 0x100000,
        drop_target = 0x200000,
        drag_source = 0x1000000,
        drop_marker = 0x2000000,
        pressed = 0x4000000,
        popup = 0x8000000,
        ltr = 0x10000000,
        rtl = 0x20000000,
        ready = 0x40000000,
        mixed = 0x80000000,
        invalid = 1ull << 32,
        tab_stop = 2ull << 32,
        no_tab_stop = 4ull << 32,
        selected = 8ull << 32,
        blur_behind = 0x400000ull << 32,
        window_root = 0x800000ull << 32,
        owns_focus = 0x1000000ull << 32,
        content_non_editable = 0x2000000ull << 32,
        content_editable = 0x4000000ull << 32,
        node = 0x8000000ull << 32,
        has_children = 0x20000000ull << 32,
        has_child = 0x40000000ull << 32,
        root = 0x80000000ull << 32
    };
    // Of the second word, only these are stored; the others are derived when they are asked for.
    static constexpr uint64_t stored = 0x07C0000FFFFFFFFFull;

    constexpr element_state(uint64_t word = 0) : bits_(word) {}
    constexpr element_state(unsigned word0, unsigned word1) : bits_(word0 | uint64_t(word1) << 32) {}
    constexpr uint64_t all() const { return bits_; }
    constexpr unsigned word(int i) const { return unsigned(bits_ >> 32 * i); }

    constexpr bool has(uint64_t mask) const { return bits_ & mask; }
    constexpr bool has_stored(uint64_t mask) const { return bits_ & mask & stored; }
    constexpr void set(uint64_t mask, bool on) { bits_ = on ? bits_ | mask : bits_ & ~mask; }
    // With the pairs that exclude each other kept apart: expanded and collapsed, checked and mixed, …
    void set_bits(uint64_t mask);
    void clear_bits(uint64_t mask);
    bool set_rtl(bool on);

    friend constexpr bool operator==(element_state, element_state) = default;

    // The bits of a pseudo-class; 0 for an unknown name.
    static uint64_t named(tool::chars name);

private:
    uint64_t bits_;
};

}  // namespace html

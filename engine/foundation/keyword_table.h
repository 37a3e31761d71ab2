// The keywords of an enumeration, each with its code. A table is a constant, known by its address.
#pragma once

#include "foundation/slice.h"

namespace tool {

struct keyword {
    int code;
    std::u16string_view name;
};

struct keyword_table {
    std::u16string_view label;
    std::span<const keyword> pairs;

    // The first keyword that equals the text, whatever its case; null when none does.
    constexpr const keyword* find(wchars text) const {
        for (const keyword& pair : pairs) {
            if (text.equals_ignore_case(pair.name)) return &pair;
        }
        return nullptr;
    }
    // The first keyword with this code; empty when none has it.
    constexpr std::u16string_view name_of(int code) const {
        for (const keyword& pair : pairs) {
            if (pair.code == code) return pair.name;
        }
        return {};
    }
};

}  // namespace tool

// The systems of numbers that pages define with @counter-style, and how any system writes a number.
#pragma once

#include "foundation/value.h"

#include <vector>

namespace html {

class document;
class style_prop_list;

struct counter_style final : tool::resource_x<counter_style> {
    enum class kind { cyclic, fixed, symbolic, alphabetic, numeric, additive, extends };
    struct weighted_symbol {
        int weight = 0;
        tool::ustring text;
    };
    struct range {
        int first = INT32_MIN, last = INT32_MAX;
    };

    // Null when the descriptors don't make a system.
    static tool::handle<counter_style> from_descriptors(const style_prop_list&);
    // Its numbers without sign; false for those that it can't write.
    bool write(const document*, int64_t n, tool::ustring& out, int depth) const;
    bool contains(int n) const;

    kind system = kind::symbolic;
    int first_number = 1;                  // of a fixed system
    tool::ustring base;                    // of one that extends another
    std::vector<weighted_symbol> symbols;  // only additive ones have weights, the largest first
    std::vector<range> ranges;
    tool::ustring before_negative = u"-", behind_negative;
    tool::value prefix, suffix;  // undefined: as in the system that is extended
    int least_length = 0;
    tool::ustring padding;
    tool::ustring fallback = u"decimal";
};

// A number as counter() shows it, in the system of that name or of a "symbols(…)".
tool::ustring number_in_system(const document*, const tool::value& system, int);
// With what lists write around it. A string stands for itself.
tool::ustring marker_in_system(const document*, const tool::value& system, int);

}  // namespace html

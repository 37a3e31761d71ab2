// Pseudo-classes that no state of an element stands for by itself, most of them about fields of forms.
#pragma once

#include "dom/element_state.h"

namespace html {

class element;

struct field_state {
    std::string_view name;
    uint64_t follows;  // the states that it may change with
    bool (*holds)(const element&);

    // Null for a name that it doesn't know.
    static const field_state* named(tool::chars name);
};

// What a group has in its legend stays usable while the group is disabled: the box that turns it on may stand there.
bool is_legend_of(const element&, const element& group);
// Whether people can do nothing there, nor in what it holds. Who asks so goes from element to element.
bool bars_people(const element&);

// Whether its value is missing, or breaks what its attributes ask for.
bool is_field_wrong(const element&);
inline constexpr uint64_t invalid_follows = element_state::empty | element_state::checked;

}  // namespace html

// Which children of an element go on as which items of its new content: first those with the same key, then those at
// the same place, and then what is left and of the same kind.
#pragma once

#include "script/components/component_rendering.h"

#include <unordered_map>

namespace qjs {

struct child_key {
    tool::ustring text;         // the key of a text is the text
    bool is_of_record = false;  // which may be anybody's, and gets nothing that the program's own child has
};

// What a child or an item is known by.
struct child_identity {
    // What anybody but a component has made: by its own attributes.
    static child_identity of_element(const html::element&);
    static child_identity of(const xcontext&, html::node&);
    static child_identity of(const xcontext&, const hvalue& item);  // of flat content

    // A text never goes on as an element, nor one of markup as one of a component.
    enum class kind : uint8_t { nothing, text, element, component } what = kind::nothing;
    bool has_own_key = false;  // by the name of "key"; an id or a name is one, too
    uintptr_t name = 0;        // the tag, or the component itself
    child_key key;
    tool::ustring type;

    bool matches(const child_identity&) const;
};

struct placed_child {
    child_identity identity;
    uint32_t place;
};

class child_matching {
public:
    // Of content that has had so many places.
    child_matching(std::vector<placed_child> children, uint32_t places);

    // For each of these items the number of the child that goes on as it, or −1. No child does so twice.
    std::vector<int> match(const std::vector<placed_child>& items);
    bool is_left(int child) const { return !is_taken_[size_t(child)]; }
    void take(int child);

private:
    struct row {  // of those with something in common
        std::vector<int> children;
        size_t next = 0;
    };
    using rows = std::unordered_map<size_t, row>;
    int find_namesake_at_place(const placed_child&);
    int find_by_key(const placed_child&);
    int find_at_place(const placed_child&);
    int find_elsewhere(const placed_child&);
    int child_at(uint32_t place);  // −1 for none
    int first_in(rows&, size_t hash, const child_identity&);

    const std::vector<placed_child> all_;
    const uint32_t places_;
    std::vector<bool> is_taken_, is_gone_;
    size_t left_;
    size_t next_ = 0;        // behind the one that was found last: mostly that is the next one, too
    rows by_key_, by_kind_;  // both are filled when somebody searches, and so is this:
    std::unordered_map<uint32_t, int> by_place_;
};

}  // namespace qjs

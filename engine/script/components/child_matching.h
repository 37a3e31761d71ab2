// Which children of an element stand for which items of its new content.
#pragma once

#include "script/components/component_rendering.h"

#include <unordered_map>

namespace qjs {

// What a child or an item is known by.
struct child_identity {
    static child_identity of(const xcontext&, html::node&);
    static child_identity of(const xcontext&, JSValueConst item);  // a virtual node or a text

    // A text never matches an element, nor one of markup one of a component.
    enum class kind : uint8_t { text, element, component } what = kind::text;
    uintptr_t name = 0;       // the tag, or the component itself
    tool::ustring key, type;  // the key of a text is the text

    // Two keys must be equal; where one is missing, two types must be. Components need the same key, or none.
    bool matches(const child_identity&) const;
};

// Those that are still to be matched, in order. Finding the first that fits doesn't look through the others.
class waiting_children {
public:
    explicit waiting_children(std::vector<child_identity>);

    int first() const;  // −1 when there is none left
    int find(const child_identity&);
    void remove(int index) { is_taken_[size_t(index)] = true; }
    const child_identity& operator[](int index) const { return all_[size_t(index)]; }

private:
    struct row {  // of those with something in common
        std::vector<int> indices;
        size_t next = 0;
    };
    using rows = std::unordered_map<size_t, row>;
    int first_in(rows&, size_t hash, const child_identity&);
    void sort();

    std::vector<child_identity> all_;
    std::vector<bool> is_taken_;
    mutable size_t next_ = 0;
    bool is_sorted_ = false;  // only when somebody searches
    rows by_name_, by_key_;
};

}  // namespace qjs

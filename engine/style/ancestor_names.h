// The ids, classes and tags that an element's ancestors carry, as a filter: where a selector needs another one, it
// can't match.
#pragma once

#include "dom/element.h"

namespace html {

class ancestor_names {
public:
    static uint32_t hash_of_id(tool::wchars name) { return tool::hash_text(name) * 3; }
    static uint32_t hash_of_class(tool::wchars name) { return tool::hash_text(name); }
    static uint32_t hash_of_tag(int tag) { return tool::hash_uint32(uint32_t(tag)); }

    // Of everything above the element; a popup's owner counts too.
    static ancestor_names above(const element&);
    static ancestor_names of_alone(const element&);
    // Whether the test holds for one of the element's own names.
    template <class Test>
    static bool is_named(const element& e, Test&& test) {
        if (test(hash_of_tag(e.tag))) return true;
        const attribute_item* id = e.attributes().find(attr::id);
        if (id && test(hash_of_id(id->value))) return true;
        const auto classes = e.attributes().classes();
        return std::any_of(classes.begin(), classes.end(),
                           [&](tool::wchars name) { return test(hash_of_class(name)); });
    }
    // To be called when a name or a parent has changed anywhere on this thread.
    static void forget() { ++stamp_; }
    static unsigned stamp() { return stamp_; }  // another one after each such change

    void add(const ancestor_names&);
    bool may_have(uint32_t hash) const { return words_[hash >> 26 & 7] >> (hash >> 20 & 63) & 1; }

private:
    static const ancestor_names& of(const element&);  // its own and those above
    void add(uint32_t hash) { words_[hash >> 26 & 7] |= uint64_t(1) << (hash >> 20 & 63); }

    inline static thread_local unsigned stamp_ = 1;
    uint64_t words_[8] = {};
};

}  // namespace html

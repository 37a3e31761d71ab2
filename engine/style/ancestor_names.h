// The ids, classes and tags that an element's ancestors carry, or all that it contains, as a filter: where a selector
// needs another one, it can't match.
#pragma once

#include "dom/element.h"

#include <bit>

namespace html {

class ancestor_names {
public:
    static uint32_t hash_of_id(tool::wchars name) { return tool::hash_text(name) * 3; }
    static uint32_t hash_of_class(tool::wchars name) { return tool::hash_text(name); }
    static uint32_t hash_of_tag(int tag) { return tool::hash_uint32(uint32_t(tag)); }

    // Of everything above the element; a popup's owner counts too.
    static ancestor_names above(const element&);
    static ancestor_names of_alone(const element&);
    // Of everything below it. All who are looked at tell from now on when they change. Holds until a name does.
    static const ancestor_names& below(const element&);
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
    // Names with the same place can't be told apart.
    static uint32_t place_of(uint32_t hash) { return hash >> 20 & 511; }
    template <class Callback>
    void for_each_shared_place(const ancestor_names& other, Callback&& found) const {
        const ancestor_names own = *this;  // as long as it takes
        for (uint32_t i = 0; i < 8; ++i) {
            for (uint64_t shared = own.words_[i] & other.words_[i]; shared; shared &= shared - 1)
                found(i * 64 + uint32_t(std::countr_zero(shared)));
        }
    }
    void add(uint32_t hash) { words_[hash >> 26 & 7] |= uint64_t(1) << (hash >> 20 & 63); }

private:
    static const ancestor_names& of(const element&);  // its own and those above

    inline static thread_local unsigned stamp_ = 1;
    uint64_t words_[8] = {};
};

}  // namespace html

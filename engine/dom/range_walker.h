// Visits the positions between two places, one step at a time.
#pragma once

#include "dom/node.h"

namespace html {

class range_walker {
public:
    // From the first of the two places to before the other; backwards, from the last step before the end to the start.
    range_walker(const bookmark& a, const bookmark& b, bool forwards = true);

    // False when there is nothing more. A further call starts again.
    bool next(bookmark& out);
    char16_t passed() const { return passed_; }  // by the last step; 0 when that was no character
    // Where the range leaves that text: behind both characters of a letter that has two, whichever was named.
    bookmark end_in(const node& text) const { return &text == end_.node ? end_ : text.end_position(); }

    // The position returned last. Who sets it makes the walk go on from there.
    bookmark current;

private:
    bool is_in_range();

    bookmark start_, end_;
    const node* inside_ = nullptr;  // a text that has neither of the ends: all of its positions are in the range
    bool forwards_, started_ = false;
    char16_t passed_ = 0;
};

}  // namespace html

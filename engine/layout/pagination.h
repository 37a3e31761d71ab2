// Cuts a laid-out document into pages. Nothing moves but columns: elements only learn on which pages they lie.
#pragma once

#include "dom/element.h"

#include <functional>
#include <unordered_map>

namespace html {

// The page that is being filled. Heights are measured from the top of the document.
struct page_break {
    int top = 0, bottom = 0;
    int number = 1;
    int content_top = 0;  // of the element that is asked
    int items = 0;        // placed on it so far
    int end = 0;          // where what moves to the next page begins

    // Of long lists that stand in their order, the first item that isn't wholly on earlier pages; -1 for the others.
    // Without it, each page of a long table would ask all of its rows.
    std::unordered_map<const element*, int>& left;
    bool& has_moved;         // something has to be laid out for these pages first: nothing else counts
    int lowest = INT32_MAX;  // below this, the boxes around the element that is asked cut everything off

    int percentage(int of) const { return int(int64_t(bottom > top ? bottom - top : 0) * of / 100); }
    void end_at(int y) { end = std::min(end, y); }
};

// What begins between these lies on the page. Something may reach further down, beside what has moved on.
struct page_extent {
    int top, bottom;
};

// How high the page with this number is, from 1 on.
using page_room = std::function<int(int number)>;

namespace layout {

constexpr int most_pages = 32'000;

// At least one page, and at most that many. None when something has to be laid out for the paper first, unless all
// stays as it is.
tool::array<page_extent> compute_pages(view&, element& root, const page_room&, bool stays);

}  // namespace layout
}  // namespace html

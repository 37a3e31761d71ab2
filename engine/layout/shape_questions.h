// Elements whose scripts know their shapes. Scripts may change the page, so a search for what lies at a point calls
// none: whoever has such a shape is taken for filling its box, then asked, and the search begins again.
#pragma once

#include "dom/element.h"

#include <vector>

namespace html::layout {

// Those of one search.
class shape_questions {
public:
    shape_questions() : outer_(current) { current = this; }
    ~shape_questions() { current = outer_; }
    shape_questions(const shape_questions&) = delete;

    static bool is_searching() { return current; }
    static bool is_outside(element&, gool::point local);
    // Whether there is anything that the search didn't know.
    bool ask_scripts(view&);

private:
    struct question {
        tool::handle<element> of;
        gool::point at;
        bool is_outside;
    };
    std::vector<question> questions_;
    size_t answered_ = 0;
    shape_questions* const outer_;
    static inline thread_local shape_questions* current = nullptr;
};

}  // namespace html::layout

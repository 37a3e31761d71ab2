// Functions that a page's scripts have put off until the view's next update.
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

#include <deque>

namespace qjs {

class posted_functions {
public:
    // Called on the element, unless that has left its page by then; without one, on the window. `once`: not again while
    // the same one waits for it.
    void post(context& page, html::element*, JSValueConst function, bool once);

private:
    struct entry {
        tool::handle<html::element> target;
        hvalue function;
    };
    static void run_next(context& page);

    std::deque<entry> waiting_;
};

}  // namespace qjs

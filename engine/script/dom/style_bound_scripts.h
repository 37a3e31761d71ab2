// Classes and functions that style sheets give to elements:
//
//     .clock { prototype: Clock url(clock.js); }      an element of that class
//     .chart { aspect: "charts.draw"(kind: bar); }    called once with these parameters, on the element
#pragma once

#include "dom/element.h"
#include "script/script_calls.h"

#include <vector>

namespace qjs {

// Lives with the script context of its page.
class style_bound_scripts {
public:
    // Whether two styles ask for other scripts than before.
    static bool concern(const html::style&, const html::style& before);

    // What another style asks for is done with the view's next update: now the page is being laid out.
    void style_changed(context& page, html::element&);
    // Once the page's own scripts have run.
    static void apply_to_page(context&);

private:
    static void apply_waiting(context&);

    std::vector<tool::handle<html::element>> waiting_;
};

}  // namespace qjs

// What render_page can do besides the picture. Each option is a file of its own that registers itself:
//     static const page_option tree("--tree", "prints the tree", [](html::view& v) { … });
#pragma once

#include "view/view.h"

#include <functional>

struct page_option {
    page_option(const char* name, const char* help, std::function<void(html::view&)> run);

    const char *name, *help;
    std::function<void(html::view&)> run;  // once the page is complete, before it is drawn

    static std::vector<const page_option*>& all();
};

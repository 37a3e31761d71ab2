// What render_page can tell of a page besides the picture. Each option is a source file that registers itself:
//     static const page_option tree("--tree", "the document's tree", [](html::view& v) { … });
#pragma once

#include "view/view.h"

#include <functional>

struct page_option {
    page_option(const char* name, const char* help, std::function<tool::string(html::view&)> run);

    const char *name, *help;
    std::function<tool::string(html::view&)> run;  // what is written into the file that follows the option

    static std::vector<const page_option*>& all();
};

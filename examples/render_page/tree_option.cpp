#include "dom/markup.h"
#include "examples/render_page/options.h"

#include <cstdio>

static const page_option tree("--tree", "prints the tree",
                              [](html::view& view) { std::fputs(html::dump_tree(*view.root()).c_str(), stdout); });

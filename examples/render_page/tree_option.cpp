/*
 * Defines the --tree option, whose function dumps the tree from the view's root.
 */
#include "dom/markup.h"
#include "examples/render_page/options.h"

static const page_option tree("--tree", "the document's tree",
                              [](html::view& view) { return html::dump_tree(*view.root()); });

// Drawn pages become a PDF file.
#pragma once

#include "foundation/value.h"
#include "graphics/geometry.h"

#include <functional>

namespace gool {
class graphics;
}

namespace html {

// Draws the page with that number, from 1 on, in the pixels of a printer: 300 to an inch.
using page_producer = std::function<void(gool::graphics&, int number)>;

// Of the options, "title" and "creator" stand in the file. With "filePath" it is written there, and true is the answer;
// else the answer is its bytes. False without a page; an error text when nothing could be written, and what stood there
// before still does.
tool::value export_pdf(gool::size page, int pages, const tool::value& options, const page_producer&);

}  // namespace html

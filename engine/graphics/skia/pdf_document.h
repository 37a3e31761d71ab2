// Pages as a PDF file.
#pragma once

#include "graphics/skia/skia_drawing.h"

#include "include/core/SkDocument.h"
#include "include/core/SkStream.h"

namespace xskia {

// Pages are drawn one after the other. Sizes are points, of which 72 make an inch.
class pdf_document {
public:
    struct description {
        tool::string title, author, subject, language, creator = "Fenlow";
    };

    explicit pdf_document(const description&);
    ~pdf_document();
    pdf_document(const pdf_document&) = delete;

    // Ends the page before. Released at the latest before the next page or the end.
    tool::handle<gool::graphics> start_page(gool::sizef);
    tool::array<tool::byte> finish();

private:
    SkDynamicMemoryWStream out_;
    sk_sp<SkDocument> document_;
};

}  // namespace xskia

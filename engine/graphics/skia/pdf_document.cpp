/*
 * Collects pages in a memory stream through Skia's PDF document and hands them out as one array of
 * bytes. Pages are started one by one, then `finish` is called once: it gives up the document, so
 * no page can follow.
 */
#include "graphics/skia/pdf_document.h"

#include "foundation/date_time.h"

#include "include/docs/SkPDFDocument.h"
#include "include/docs/SkPDFJpegHelpers.h"

namespace xskia {

static SkPDF::DateTime now() {
    const tool::date_time::fields t = tool::date_time::now().split();
    // The day comes counted from Monday: 0 becomes 1, and 6, a Sunday, becomes 0.
    const auto day_of_week = uint8_t((t.day_of_week + 1) % 7);  // from Sunday
    return {0,
            uint16_t(t.year),
            uint8_t(t.month),
            day_of_week,
            uint8_t(t.day),
            uint8_t(t.hour),
            uint8_t(t.minute),
            uint8_t(t.second)};
}

pdf_document::pdf_document(const description& about) {
    SkPDF::Metadata metadata = SkPDF::JPEG::MetadataWithCallbacks();  // without these, making a document aborts
    metadata.fTitle = about.title.c_str();
    metadata.fAuthor = about.author.c_str();
    metadata.fSubject = about.subject.c_str();
    metadata.fLang = about.language.c_str();
    metadata.fCreator = about.creator.c_str();
    metadata.fCreation = metadata.fModified = now();
    document_ = SkPDF::MakeDocument(&out_, metadata);
}

pdf_document::~pdf_document() {
    // Only a document that was never finished is still here; it is dropped without being
    // completed.
    if (document_) document_->abort();
}

tool::handle<gool::graphics> pdf_document::start_page(gool::sizef size) {
    tool::handle<graphics> g = new graphics(*document_->beginPage(size.width, size.height), true);
    // Rounded up, so that a page 595.3 points wide gets a box of 596 and loses nothing at its
    // edge.
    g->clip_box = {0, 0, int(std::ceil(size.width)), int(std::ceil(size.height))};
    return g;
}

tool::array<tool::byte> pdf_document::finish() {
    // Closing ends the last page and writes the rest of the file, so the size is known only
    // afterwards.
    document_->close();
    document_ = nullptr;
    tool::array<tool::byte> bytes;
    bytes.resize(int(out_.bytesWritten()));
    out_.copyToAndReset(bytes.data());
    return bytes;
}

}  // namespace xskia

/*
 * Rebuilds the cached text blobs of a line so that they carry their characters along with the
 * glyphs, and separately turns a blob into the outline of its letters. Fonts, glyphs and positions
 * are copied unchanged; where the characters can't be told, the old blob stays.
 */
#include "layout/text/searchable_text.h"

#include "include/core/SkPathBuilder.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace html {

using namespace skia::textlayout;

namespace {

// A stretch of a run, whose letters begin with that one.
sk_sp<SkTextBlob> with_text(const SkTextBlob& blob, const Run& run, size_t first, SkSpan<const char> text) {
    SkTextBlob::Iter runs(blob);
    SkTextBlob::Iter::ExperimentalRun letters;
    if (!runs.experimentalNext(&letters) || letters.count < 1) return nullptr;
    const size_t count = size_t(letters.count);
    std::vector<size_t> places(count);  // in the text
    for (size_t i = 0; i < count; ++i) places[i] = run.globalClusterIndex(first + i);
    const auto [start, last] = std::ranges::minmax(places);
    size_t end = run.textRange().end;
    // The next glyph in reading order shows where the last letter ends. Right to left it is the
    // one before; for first = 0 the subtraction wraps to a huge number, which fails the test
    // below, and the end of the run holds.
    const size_t behind = run.leftToRight() ? first + count : first - 1;
    if (behind < run.size()) end = std::min(end, run.globalClusterIndex(behind));
    if (end <= last || end > text.size()) return nullptr;

    SkTextBlobBuilder builder;
    const SkTextBlobBuilder::RunBuffer& out = builder.allocRunTextPos(letters.font, letters.count, int(end - start));
    std::copy_n(letters.glyphs, count, out.glyphs);
    std::copy_n(letters.positions, count, out.points());
    std::memcpy(out.utf8text, text.data() + start, end - start);
    // Clusters count from the copied text: places 7, 8 and 10 become 0, 1 and 3.
    std::ranges::transform(places, out.clusters, [start](size_t place) { return uint32_t(place - start); });
    return builder.make();
}

}  // namespace

SkPath shape_of(const SkTextBlob& letters) {
    SkPathBuilder shape;
    SkTextBlob::Iter runs(letters);
    for (SkTextBlob::Iter::ExperimentalRun run; runs.experimentalNext(&run);) {
        for (int i = 0; i < run.count; ++i) {
            const std::optional<SkPath> letter = run.font.getPath(run.glyphs[i]);
            // A glyph without an outline, such as a bitmap, adds nothing.
            if (letter) shape.addPath(*letter, run.positions[i].x(), run.positions[i].y());
        }
    }
    return shape.detach();
}

void add_searchable_text(ParagraphImpl& paragraph, TextLine& line) {
    // The blobs are made on demand; without this the loop could find none.
    line.ensureTextBlobCachePopulated();
    for (auto& part : line.fTextBlobCache) {
        const Run* run = part.fVisitor_Run;
        if (!part.fBlob || !run || run->isEllipsis() || run->isHyphen()) continue;
        if (sk_sp<SkTextBlob> blob = with_text(*part.fBlob, *run, part.fVisitor_Pos, paragraph.text()))
            part.fBlob = std::move(blob);
    }
}

}  // namespace html

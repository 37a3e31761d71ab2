/*
 * Keeps the glyph pictures of texts that are painted repeatedly and copies them into the frame.
 * The first painting only notes a text's id, place and colour; the second at the same place and in
 * the same colour has `read` gather its letters, and later ones copy these at once. Whenever
 * `draw` returns false it has painted nothing, and the caller has to draw the text.
 */
#include "graphics/skia/ready_letters.h"

#include "src/core/SkGlyph.h"
#include "src/core/SkScalerContext.h"
#include "src/core/SkStrikeSpec.h"
#include "src/core/SkTextBlobPriv.h"

#include <algorithm>

namespace xskia {

// As the library finds them. False where some aren't plain pictures of one colour.
bool ready_letters::text::read(const SkTextBlob& blob, const SkMatrix& place, const SkPaint& paint,
                               const SkSurfaceProps& frame) {
    for (SkTextBlobRunIterator run(&blob); !run.done(); run.next()) {
        if (run.positioning() != SkTextBlobRunIterator::kFull_Positioning ||
            SkStrikeSpec::ShouldDrawAsPath(paint, run.font(), place))
            return false;
        // The glyph pictures lie in the strike, and `letters` only points to them, so the strike
        // is held as long as they are.
        fonts.push_back(
            SkStrikeSpec::MakeMask(run.font(), paint, frame, SkScalerContextFlags::kFakeGammaAndBoostContrast, place)
                .findOrCreateStrike());
        const SkGlyphPositionRoundingSpec& rounding = fonts.back()->roundingSpec();
        SkMatrix to_pixel = place;
        // Shifted by half a step of the subpixel grid, so that the rounding down below finds the
        // nearest step.
        to_pixel.postTranslate(rounding.halfAxisSampleFreq.x(), rounding.halfAxisSampleFreq.y());

        const size_t count = run.glyphCount();
        std::vector<SkPackedGlyphID> ids;
        std::vector<SkPoint> places;
        for (size_t i = 0; i < count; ++i) {
            places.push_back(to_pixel.mapPoint(run.points()[i]));
            ids.emplace_back(run.glyphs()[i], places.back(), rounding.ignorePositionFieldMask);
        }
        std::vector<const SkGlyph*> glyphs(count);
        fonts.back()->prepareImages({ids.data(), count}, glyphs.data());
        for (size_t i = 0; i < count; ++i) {
            const SkGlyph& glyph = *glyphs[i];
            // Spaces, for one, have nothing to copy.
            if (glyph.isEmpty()) continue;
            if (glyph.maskFormat() != SkMask::kA8_Format || !glyph.image()) return false;
            constexpr float far = 1 << 20;
            // Written as a negation so that NaN fails as well; the limit keeps the conversion to
            // whole pixels within range.
            if (!(std::abs(places[i].x()) < far && std::abs(places[i].y()) < far)) return false;
            const SkIPoint pixel{SkScalarFloorToInt(places[i].x()), SkScalarFloorToInt(places[i].y())};
            letters.push_back({static_cast<const uint8_t*>(glyph.image()), uint32_t(glyph.rowBytes()),
                               glyph.iRect().makeOffset(pixel)});
        }
    }
    return true;
}

bool ready_letters::draw(SkCanvas& canvas, const SkTextBlob& blob, SkPoint at, const SkPaint& paint) {
    SkMatrix place = canvas.getTotalMatrix();
    place.preTranslate(at.x(), at.y());
    // Letters are kept in pixels, so only a shift will do, and they are copied as opaque.
    if (!place.isTranslate() || paint.getAlpha() != 255) return false;
    const text now{blob.uniqueID(), {place.getTranslateX(), place.getTranslateY()}, paint.getColor()};
    const auto known = std::ranges::find(texts_, now.id, &text::id);
    if (known == texts_.end()) {
        constexpr size_t most = 256;
        // Dropping all of them bounds the memory; texts still in use are back after two paintings.
        if (texts_.size() == most) texts_.clear();
        texts_.push_back(now);
        return false;
    }
    // A text that moves with each painting starts over every time and so never costs a reading.
    if (known->at != now.at || known->color != now.color) {
        *known = now;
        return false;
    }
    if (known->is == text::state::not_for_us) return false;

    const plain_frame frame(canvas);
    // The text stays as it was noted, so a later painting into a suitable frame can still use it.
    if (!frame.is_ready()) return false;
    if (known->is == text::state::seen_once) {
        // A reading that fails midway leaves some letters behind. Assigning `now` clears them, and
        // the mark spares further attempts until the place or colour changes.
        if (!known->read(blob, place, paint, canvas.getTopProps())) {
            *known = now;
            known->is = text::state::not_for_us;
            return false;
        }
        known->is = text::state::ready;
    }
    for (const mask& letter : known->letters) frame.copy(letter, now.color);
    return true;
}

}  // namespace xskia

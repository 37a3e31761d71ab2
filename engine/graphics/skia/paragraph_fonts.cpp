/*
 * Provides what text is shaped with: font assets and an ICU service shared by the whole process,
 * and for each thread a font collection that knows both the system's fonts and those assets. The
 * collection is made at a thread's first call, and later calls compare the assets' generation with
 * the one seen last.
 */
#include "graphics/skia/paragraph_fonts.h"

#include "graphics/skia/system_fonts.h"

#include "modules/skunicode/include/SkUnicode_icu.h"

namespace xskia {

font_assets& assets() {
    static const sk_sp<font_assets> all = sk_make_sp<font_assets>();
    return *all;
}

const sk_sp<skia::textlayout::FontCollection>& paragraph_fonts() {
    static thread_local sk_sp<skia::textlayout::FontCollection> fonts;
    static thread_local int made_for = 0;
    const int generation = assets().generation();
    if (!fonts) {
        fonts = sk_make_sp<skia::textlayout::FontCollection>();
        fonts->setDefaultFontManager(system_fonts(), std::vector<SkString>{SkString(default_ui_family().c_str())});
        fonts->setDynamicFontManager(sk_ref_sp(&assets()));
        // It would keep paragraphs by their text alone, without the smoothing of their fonts.
        fonts->getParagraphCache()->turnOn(false);
    } else if (made_for != generation) {
        // What was looked up under another generation of the assets would otherwise stay in the
        // caches.
        fonts->clearCaches();
    }
    made_for = generation;
    return fonts;
}

const sk_sp<SkUnicode>& unicode_service() {
    static const sk_sp<SkUnicode> service = SkUnicodes::ICU::Make();
    return service;
}

}  // namespace xskia

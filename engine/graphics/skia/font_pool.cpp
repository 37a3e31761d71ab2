/*
 * Finds a typeface for a list of families and keeps one font per description for all threads. For
 * each family, fonts that style sheets brought come before installed ones, and the default family
 * serves when none matches. The pool is emptied whenever the generation of the assets has changed,
 * as a description may then lead to another typeface.
 */
#include "graphics/skia/font_pool.h"

#include "foundation/text_convert.h"
#include "graphics/skia/paragraph_fonts.h"
#include "graphics/skia/system_fonts.h"

#include <mutex>
#include <unordered_map>

namespace xskia {

namespace {

struct by_description {
    size_t operator()(const gool::font_description& d) const { return d.hash(); }
};

}  // namespace

sk_sp<SkTypeface> find_typeface(tool::wchars families, const SkFontStyle& style) {
    for (const tool::string& family : font_family_list(families)) {
        if (sk_sp<SkTypeface> brought = assets().matchFamilyStyle(family.c_str(), style)) return brought;
        if (sk_sp<SkTypeface> installed = system_fonts()->matchFamilyStyle(family.c_str(), style)) return installed;
    }
    return system_fonts()->legacyMakeTypeface(default_ui_family().c_str(), style);
}

tool::handle<gool::font> pooled_font(const gool::font_description& wanted) {
    constexpr size_t purge_every = 100;
    static std::mutex mutex;
    static auto& fonts = *new std::unordered_map<gool::font_description, tool::handle<font>, by_description>;
    static size_t added = 0;
    static int generation = 0;
    std::lock_guard guard(mutex);
    if (int now = assets().generation(); now != std::exchange(generation, now)) fonts.clear();
    tool::handle<font>& pooled = fonts[wanted];
    if (pooled) return pooled;
    const SkFontStyle style(wanted.weight, SkFontStyle::kNormal_Width,
                            wanted.italic ? SkFontStyle::kItalic_Slant : SkFontStyle::kUpright_Slant);
    pooled = new font(wanted, find_typeface(wanted.family, style));
    // Taken before the purge: a font held by the pool alone has a count of 1, and without this
    // second handle the new one would be erased as well, leaving pooled dangling.
    tool::handle<gool::font> found = pooled;
    if (++added % purge_every == 0)
        std::erase_if(fonts, [](const auto& item) { return item.second->ref_count() == 1; });
    return found;
}

}  // namespace xskia

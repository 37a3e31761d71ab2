/*
 * Checks which typefaces the system's font manager gives for a name, a style or a character, and
 * that pages still get laid out without fonts. The helpers turn a typeface into something to
 * compare, its family name or the box around a glyph. Results depend on the installed fonts and on
 * fontconfig's rules, so the families named here have to be present.
 */
#include "graphics/skia/system_fonts.h"

#include "source_folder.h"
#include "tests/layout/laid_out_page.h"

#include "include/core/SkFont.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

std::string family_of(const sk_sp<SkTypeface>& typeface) {
    SkString name;
    // No typeface gives an empty name, which is what the row for an unknown family expects.
    if (typeface) typeface->getFamilyName(&name);
    return name.c_str();
}

SkRect ink_of(const sk_sp<SkTypeface>& typeface, SkUnichar c) {
    const SkFont font(typeface, 100);
    return font.getBounds(font.unicharToGlyph(c), nullptr);
}

}  // namespace

TEST(SystemFonts, FindFamiliesByAllTheirNamesButNoOthers) {
    const struct {
        const char *name, *family;
    } rows[] = {{"Liberation Sans", "Liberation Sans"},
                {"LIBERATION sans", "Liberation Sans"},
                {"Arial", "Liberation Sans"},  // by the system's rules
                {"DejaVu Sans Mono", "DejaVu Sans Mono"},
                {"No Such Family", ""}};
    for (const auto& row : rows)
        EXPECT_EQ(family_of(xskia::system_fonts()->matchFamilyStyle(row.name, SkFontStyle())), row.family) << row.name;
}

TEST(SystemFonts, MakeTheStylesThatAFamilyLacks) {
    auto find = [](SkFontStyle style) { return xskia::system_fonts()->matchFamilyStyle("Noto Sans Math", style); };
    const SkRect plain = ink_of(find(SkFontStyle()), 'H');
    ASSERT_FALSE(plain.isEmpty());
    // Made-up styles show in the ink: thicker stems widen the H, and a slant moves its top
    // sideways.
    EXPECT_GT(ink_of(find(SkFontStyle::Bold()), 'H').width(), plain.width());
    EXPECT_GT(ink_of(find(SkFontStyle::Italic()), 'H').width(), plain.width() * 1.1f);
}

TEST(SystemFonts, HaveAFontForCharactersThatTheFamilyLacks) {
    for (SkUnichar c : {0x4E2D, 0x4E03, 0x1F600, 0x5D0}) {
        sk_sp<SkTypeface> found =
            xskia::system_fonts()->matchFamilyStyleCharacter("Liberation Mono", SkFontStyle(), nullptr, 0, c);
        ASSERT_TRUE(found) << c;
        // Glyph 0 is the one for missing characters, so a typeface that returns it does not have
        // the character.
        EXPECT_NE(found->unicharToGlyph(c), 0) << c;
    }
    // This lies in a private use plane of Unicode, to which no standard character belongs.
    constexpr SkUnichar in_no_font = 0xF8FF0;
    EXPECT_FALSE(xskia::system_fonts()->matchFamilyStyleCharacter(nullptr, SkFontStyle(), nullptr, 0, in_no_font));
}

// They are read once, so this takes a process of its own.
TEST(SystemFonts, MayBeMissingAltogether) {
    // The variable has to be set before the child starts, which inherits it. The threadsafe style
    // runs the program anew instead of forking one that may have read its fonts already.
    setenv("FONTCONFIG_FILE", SOURCE_FOLDER "/tests/graphics/no_fonts.conf", true);
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    auto fills_lines = [] {
        tests::laid_out_page page("<p>some words <span style='display:inline-block;width:9px'></span> and others");
        page.view->update();
        // Leaves with 0 if there is no default typeface and the paragraph has boxes all the same.
        std::_Exit(!xskia::system_fonts()->matchFamilyStyle(nullptr, {}) && !page.boxes(u"p").empty() ? 0 : 1);
    };
    EXPECT_EXIT(fills_lines(), testing::ExitedWithCode(0), "");
    unsetenv("FONTCONFIG_FILE");
}

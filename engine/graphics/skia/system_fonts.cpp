#include "graphics/skia/system_fonts.h"

#include "foundation/text_convert.h"
#include "platform/system_services.h"

#include "include/core/SkData.h"
#include "include/core/SkFontStyle.h"
#include "include/core/SkStream.h"
#include "include/ports/SkFontMgr_fontconfig.h"
#include "include/ports/SkFontScanner_FreeType.h"

#include <unicode/uscript.h>

#include <map>
#include <mutex>
#include <vector>

namespace xskia {

namespace {

class remembering_fonts final : public SkFontMgr {
public:
    explicit remembering_fonts(sk_sp<SkFontMgr> system) : system_(std::move(system)) {}

protected:
    sk_sp<SkTypeface> onMatchFamilyStyleCharacter(const char family[], const SkFontStyle& style,
                                                  const char* languages[], int language_count,
                                                  SkUnichar c) const override {
        UErrorCode error = U_ZERO_ERROR;
        question asked{family ? family : "",
                       language_count ? languages[language_count - 1] : "",
                       uscript_getScript(c, &error),
                       style.weight(),
                       style.width(),
                       int(style.slant())};
        std::lock_guard guard(mutex_);
        std::vector<sk_sp<SkTypeface>>& known = served_[asked];
        for (const sk_sp<SkTypeface>& typeface : known) {
            if (typeface->unicharToGlyph(c)) return typeface;
        }
        sk_sp<SkTypeface> found = system_->matchFamilyStyleCharacter(family, style, languages, language_count, c);
        if (found && found->unicharToGlyph(c)) known.push_back(found);
        return found;
    }

    int onCountFamilies() const override { return system_->countFamilies(); }
    void onGetFamilyName(int i, SkString* name) const override { system_->getFamilyName(i, name); }
    sk_sp<SkFontStyleSet> onCreateStyleSet(int i) const override { return system_->createStyleSet(i); }
    sk_sp<SkFontStyleSet> onMatchFamily(const char name[]) const override {
        const tool::string key = tool::string(name ? name : "").to_lower();
        std::lock_guard guard(mutex_);
        auto [at, is_new] = families_.try_emplace(key.c_str());
        if (is_new) at->second = system_->matchFamily(name);
        return at->second;
    }
    sk_sp<SkTypeface> onMatchFamilyStyle(const char name[], const SkFontStyle& style) const override {
        return system_->matchFamilyStyle(name, style);
    }
    sk_sp<SkTypeface> onMakeFromData(sk_sp<SkData> data, int i) const override {
        return system_->makeFromData(data, i);
    }
    sk_sp<SkTypeface> onMakeFromStreamIndex(std::unique_ptr<SkStreamAsset> stream, int i) const override {
        return system_->makeFromStream(std::move(stream), i);
    }
    sk_sp<SkTypeface> onMakeFromStreamArgs(std::unique_ptr<SkStreamAsset> stream,
                                           const SkFontArguments& arguments) const override {
        return system_->makeFromStream(std::move(stream), arguments);
    }
    sk_sp<SkTypeface> onMakeFromFile(const char path[], int i) const override { return system_->makeFromFile(path, i); }
    sk_sp<SkTypeface> onLegacyMakeTypeface(const char name[], SkFontStyle style) const override {
        return system_->legacyMakeTypeface(name, style);
    }

private:
    struct question {
        std::string family, language;
        int script, weight, width, slant;
        auto operator<=>(const question&) const = default;
    };

    const sk_sp<SkFontMgr> system_;
    mutable std::mutex mutex_;
    mutable std::map<question, std::vector<sk_sp<SkTypeface>>> served_;
    mutable std::map<std::string, sk_sp<SkFontStyleSet>> families_;
};

tool::string family_of(const sk_sp<SkTypeface>& typeface) {
    SkString name;
    if (typeface) typeface->getFamilyName(&name);
    return tool::string(name.c_str());
}

// What pages are written for, then what the system has in its place.
struct generic_family {
    const char* name;
    std::initializer_list<const char*> families;
};
constexpr generic_family generic_families[] = {
    {"monospace", {"consolas", "courier new"}},
    {"sans-serif", {"segoe ui", "tahoma", "arial"}},
    {"serif", {"times new roman"}},
    {"cursive", {"vladimir script", "freestyle script"}},
    {"fantasy", {"jokeman", "comic sans ms"}},
};

tool::array<tool::string> families_of(const generic_family& generic) {
    tool::array<tool::string> families;
    for (const char* name : generic.families) families.push(name);
    families.push(family_of(system_fonts()->legacyMakeTypeface(generic.name, SkFontStyle())));
    return families;
}

}  // namespace

const sk_sp<SkFontMgr>& system_fonts() {
    static const sk_sp<SkFontMgr> fonts =
        sk_make_sp<remembering_fonts>(SkFontMgr_New_FontConfig(nullptr, SkFontScanner_Make_FreeType()));
    return fonts;
}

const sk_sp<SkTypeface>& default_typeface() {
    static const sk_sp<SkTypeface> typeface = system_fonts()->legacyMakeTypeface(nullptr, SkFontStyle());
    return typeface;
}

const tool::string& default_ui_family() {
    static const tool::string family = [] {
        tool::string wanted = tool::utf8::from_wchars(platform::system().default_font().family);
        sk_sp<SkTypeface> found = system_fonts()->matchFamilyStyle(wanted.c_str(), SkFontStyle());
        return family_of(found ? found : default_typeface());
    }();
    return family;
}

tool::array<tool::string> font_family_list(tool::wchars css) {
    static const auto generics = [] {
        tool::array<tool::array<tool::string>> all;
        for (const generic_family& generic : generic_families) all.push(families_of(generic));
        return all;
    }();

    tool::array<tool::string> families;
    while (!css.is_empty()) {
        tool::wchars name = css.chop(u',').trim();
        if (name.is_empty()) continue;
        if (name.equals_ignore_case(u"system") || name.equals_ignore_case(u"system-ui")) {
            families.push(default_ui_family());
            continue;
        }
        const generic_family* generic = std::find_if(std::begin(generic_families), std::end(generic_families),
                                                     [&](const auto& g) { return tool::equals_ascii(name, g.name); });
        if (generic == std::end(generic_families))
            families.push(tool::utf8::from_wchars(name));
        else
            families.push_range(generics[int(generic - generic_families)]);
    }
    return families;
}

}  // namespace xskia

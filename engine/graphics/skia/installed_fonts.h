// The fonts that are installed, asked for through fontconfig.
#pragma once

#include "foundation/text.h"
#include "graphics/skia/font_answers.h"

#include "include/core/SkFontMgr.h"
#include "include/core/SkTypeface.h"

#include <fontconfig/fontconfig.h>

#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace xskia {

// The language of symbols that are no emoji, though there are coloured pictures of them: ▶, ✉.
inline constexpr std::string_view text_symbols = "und-Zsyt";

// One for the process, serving all threads. It remembers its answers: each question to fontconfig takes a fraction of a
// millisecond, and the paragraph library asks one for each style, and for each character that a family lacks.
class installed_fonts final : public SkFontMgr {
public:
    // Whether somebody had better read fontconfig's rules while others work: there will be questions for it.
    bool needs_rules() const { return !answers_.were_enough(); }
    void read_rules() const { config(); }

    // The family that the system has for a name, or in its place. Without a name, that of any text.
    tool::string family_for(const char* name) const;
    std::set<std::string> families() const;

protected:
    // No user of this class lists them so.
    int onCountFamilies() const override { return 0; }
    void onGetFamilyName(int, SkString*) const override {}
    sk_sp<SkFontStyleSet> onCreateStyleSet(int) const override { return nullptr; }

    // Also under the names that the system's rules hold for the same family: "Arial" for "Liberation Sans".
    sk_sp<SkFontStyleSet> onMatchFamily(const char name[]) const override;
    sk_sp<SkTypeface> onMatchFamilyStyle(const char name[], const SkFontStyle&) const override;
    sk_sp<SkTypeface> onMatchFamilyStyleCharacter(const char family[], const SkFontStyle&, const char* languages[],
                                                  int language_count, SkUnichar) const override;
    sk_sp<SkTypeface> onLegacyMakeTypeface(const char name[], SkFontStyle) const override;

    sk_sp<SkTypeface> onMakeFromData(sk_sp<SkData>, int index) const override;
    sk_sp<SkTypeface> onMakeFromStreamIndex(std::unique_ptr<SkStreamAsset>, int index) const override;
    sk_sp<SkTypeface> onMakeFromStreamArgs(std::unique_ptr<SkStreamAsset>, const SkFontArguments&) const override;
    sk_sp<SkTypeface> onMakeFromFile(const char path[], int index) const override;

private:
    class family;
    struct question {
        std::string family, language;
        int script, weight, slant;
        auto operator<=>(const question&) const = default;
    };

    FcConfig* config() const;  // read at the first question that isn't known
    void keep_answers_soon() const;
    // What `ask` finds with the configuration, unless it has been asked before.
    template <class F>
    std::string answer(const std::string& question, F&& ask) const;
    sk_sp<SkTypeface> typeface_of(const std::string& choice) const;

    mutable std::once_flag is_read_;
    mutable FcConfig* config_ = nullptr;
    mutable std::mutex mutex_;
    mutable font_answers answers_;
    mutable std::map<std::string, sk_sp<SkFontStyleSet>> families_;  // by lower-case names
    mutable std::map<std::string, sk_sp<SkTypeface>> typefaces_;     // by choices
    mutable std::map<question, std::vector<sk_sp<SkTypeface>>> served_;
    mutable std::set<SkUnichar> in_no_font_;
};

}  // namespace xskia

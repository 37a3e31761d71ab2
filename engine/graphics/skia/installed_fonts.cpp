/*
 * Answers Skia's questions for typefaces through fontconfig and remembers what was found. A
 * question becomes a text; answer looks it up in answers_ and, only if it is new, runs a callback
 * against the configuration, which config reads when first needed. The callback's result is again
 * a text, often a choice made by choice_of, which typeface_of turns into an opened font, so that a
 * known choice needs no fontconfig. One mutex guards what threads share here; it must not be held
 * when config or answer is called, as both can take it.
 */
#include "graphics/skia/installed_fonts.h"

#include "foundation/debug_output.h"
#include "foundation/program_end.h"
#include "foundation/text_convert.h"
#include "view/own_fonts.h"

#include "include/core/SkData.h"
#include "include/core/SkFontStyle.h"
#include "include/core/SkStream.h"
#include "include/ports/SkFontScanner_FreeType.h"
#include "src/ports/SkTypeface_proxy.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <array>
#include <bit>
#include <charconv>
#include <chrono>
#include <ctime>
#include <system_error>
#include <thread>

namespace xskia {

namespace {

struct destroy {
    void operator()(FcPattern* p) const { FcPatternDestroy(p); }
    void operator()(FcFontSet* s) const { FcFontSetDestroy(s); }
    void operator()(FcCharSet* s) const { FcCharSetDestroy(s); }
    void operator()(FcLangSet* s) const { FcLangSetDestroy(s); }
    void operator()(FcChar8* s) const { FcStrFree(s); }
};
template <class T>
using owned = std::unique_ptr<T, destroy>;

const FcChar8* to_fc(const char* s) { return reinterpret_cast<const FcChar8*>(s); }
const char* from_fc(const FcChar8* s) { return reinterpret_cast<const char*>(s); }

// A family that must match counts before anything else; otherwise it decides between fonts that are equally good.
owned<FcPattern> make_question(const char* family, bool must_match) {
    owned<FcPattern> p(FcPatternCreate());
    if (family) {
        FcValue name{FcTypeString, {.s = to_fc(family)}};
        // FcPatternAdd keeps its own copy of the string, so family need not outlive the call.
        // FcTrue appends, which leaves earlier names in front.
        must_match ? FcPatternAdd(p.get(), FC_FAMILY, name, FcTrue)
                   : FcPatternAddWeak(p.get(), FC_FAMILY, name, FcTrue);
    }
    return p;
}

void add_style(FcPattern* p, const SkFontStyle& style) {
    // Skia counts weights as OpenType does and fontconfig on its own scale: 400 becomes 80, and
    // 700 becomes 200. The width is always normal, whatever the style says.
    FcPatternAddInteger(p, FC_WEIGHT, int(FcWeightFromOpenTypeDouble(style.weight())));
    FcPatternAddInteger(p, FC_WIDTH, FC_WIDTH_NORMAL);
    FcPatternAddInteger(p, FC_SLANT,
                        style.slant() == SkFontStyle::kUpright_Slant  ? FC_SLANT_ROMAN
                        : style.slant() == SkFontStyle::kItalic_Slant ? FC_SLANT_ITALIC
                                                                      : FC_SLANT_OBLIQUE);
}

// What the system's rules add to a question.
FcPattern* complete(FcConfig* config, const owned<FcPattern>& p) {
    // The rules go first, the defaults second, as defaults only fill what is still missing. The
    // pattern is changed in place and stays with p.
    FcConfigSubstitute(config, p.get(), FcMatchPattern);
    FcDefaultSubstitute(p.get());
    return p.get();
}

// Has what a page's own font lacks, as if the page had named "sans-serif" behind it.
constexpr const char* family_for_signs = "arial";

// How the system makes bold and slanted fonts out of a family that has none.
class synthetic_typeface final : public SkTypeface_proxy {
public:
    synthetic_typeface(sk_sp<SkTypeface> real, const SkFontStyle& style, bool is_emboldened, const FcMatrix& m)
        : SkTypeface_proxy(std::move(real), style), is_emboldened_(is_emboldened), matrix_(m) {}

protected:
    SkFontStyle onGetFontStyle() const override { return SkTypeface::onGetFontStyle(); }
    void onFilterRec(SkScalerContextRec* rec) const override {
        // Theirs has y going up.
        SkMatrix change = SkMatrix::MakeAll(float(matrix_.xx), float(-matrix_.xy), 0, float(-matrix_.yx),
                                            float(matrix_.yy), 0, 0, 0, 1);
        SkMatrix m = rec->getMatrixFrom2x2();
        // preConcat lets the slant act on the upright letter before whatever fPost2x2 does. With
        // xy = 0.2, a point 10 above the baseline has y = -10 here and moves by -0.2 * -10 = 2 to
        // the right.
        m.preConcat(change);
        rec->fPost2x2[0][0] = m.getScaleX();
        rec->fPost2x2[0][1] = m.getSkewX();
        rec->fPost2x2[1][0] = m.getSkewY();
        rec->fPost2x2[1][1] = m.getScaleY();
        if (is_emboldened_) rec->fFlags |= SkScalerContext::kEmbolden_Flag;
        SkTypeface_proxy::onFilterRec(rec);
    }

private:
    const bool is_emboldened_;
    const FcMatrix matrix_;
};

SkFontStyle style_of(FcPattern* p) {
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN;
    FcPatternGetInteger(p, FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(p, FC_SLANT, 0, &slant);
    return {int(FcWeightToOpenTypeDouble(weight)), SkFontStyle::kNormal_Width,
            slant == FC_SLANT_ROMAN    ? SkFontStyle::kUpright_Slant
            : slant == FC_SLANT_ITALIC ? SkFontStyle::kItalic_Slant
                                       : SkFontStyle::kOblique_Slant};
}

// What fontconfig does of itself also reads the descriptions of all rules that nobody has turned on.
FcConfig* read_configuration() {
    std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcConfigCreate(), FcConfigDestroy);
    if (!config || !FcConfigParseAndLoad(config.get(), nullptr, FcFalse)) return FcInitLoadConfigAndFonts();
    const std::unique_ptr<FcStrList, decltype(&FcStrListDone)> caches(FcConfigGetCacheDirs(config.get()),
                                                                      FcStrListDone);
    if (!caches || !FcStrListNext(caches.get()) || !FcConfigBuildFonts(config.get())) return FcInitLoadConfigAndFonts();
    return config.release();
}

std::string lower_case(const char* name) { return tool::string(name ? name : "").to_lower().c_str(); }

// Regular upright text gives "400 0 ". Width is left out, in line with add_style, so styles that
// differ only in width share one answer.
std::string text_of(const SkFontStyle& style) {
    return std::to_string(style.weight()) + ' ' + std::to_string(int(style.slant())) + ' ';
}

// A font as a text that means the same in each program: its index in the file, how a style is made that the family
// lacks, and the file. Empty for none.
constexpr size_t choice_parts = 8;

std::string choice_of(FcPattern* found) {
    FcChar8* file = nullptr;
    if (!found || FcPatternGetString(found, FC_FILE, 0, &file) != FcResultMatch) return {};
    int index = 0;
    FcBool is_emboldened = false, is_outline = true;
    FcMatrix* matrix = nullptr;
    FcPatternGetInteger(found, FC_INDEX, 0, &index);
    FcPatternGetBool(found, FC_EMBOLDEN, 0, &is_emboldened);
    FcPatternGetBool(found, FC_OUTLINE, 0, &is_outline);
    FcPatternGetMatrix(found, FC_MATRIX, 0, &matrix);
    if (!is_outline) matrix = nullptr;  // it would only scale a picture
    std::array<int64_t, choice_parts> parts{index};
    if (is_emboldened || matrix) {
        const SkFontStyle style = style_of(found);
        // A font that is only emboldened gets the identity, whose xx isn't zero: typeface_of takes
        // nonzero bits in xx as the sign that a synthetic_typeface is needed.
        const FcMatrix m = matrix ? *matrix : FcMatrix{1, 0, 0, 1};
        auto bits = [](double d) { return std::bit_cast<int64_t>(d); };
        parts = {index, style.weight(), style.slant(), is_emboldened, bits(m.xx), bits(m.xy), bits(m.yx), bits(m.yy)};
    }
    std::string choice;
    for (int64_t part : parts) choice += std::to_string(part) + ' ';
    return choice + from_fc(file);
}

}  // namespace

// Its fonts are looked for once there is a question about them that nobody has asked before.
class installed_fonts::family final : public SkFontStyleSet {
public:
    family(const installed_fonts& all, const char* name) : all_(all), name_(name) {}

    bool has_fonts() { return count() > 0; }
    int count() override { return fonts().nfont; }
    void getStyle(int i, SkFontStyle* style, SkString* name) override {
        if (style) *style = style_of(fonts().fonts[i]);
        if (name) name->reset();
    }
    sk_sp<SkTypeface> createTypeface(int i) override { return all_.typeface_of(choice_of(fonts().fonts[i])); }
    sk_sp<SkTypeface> matchStyle(const SkFontStyle& style) override {
        return all_.typeface_of(
            all_.answer("style " + text_of(style) + lower_case(name_.c_str()), [&](FcConfig* config) {
                // fonts() has to run before question_ is read, since find_fonts is what sets it.
                FcFontSet* sets[] = {&fonts()};
                // A copy, as other threads and styles use the same question_. An empty set of
                // fonts yields no match, and choice_of then makes an empty text.
                owned<FcPattern> wanted(FcPatternDuplicate(question_.get()));
                add_style(wanted.get(), style);
                FcDefaultSubstitute(wanted.get());
                FcResult result;
                return choice_of(owned<FcPattern>(FcFontSetMatch(config, sets, 1, wanted.get(), &result)).get());
            }));
    }

private:
    FcFontSet& fonts() {
        // Several threads may ask at once: the first one searches, the others wait until fonts_ is
        // complete.
        std::call_once(is_found_, [this] { find_fonts(all_.config()); });
        return *fonts_;
    }
    void find_fonts(FcConfig*);

    const installed_fonts& all_;  // which is never destroyed
    const std::string name_;
    std::once_flag is_found_;
    owned<FcPattern> question_;  // that has found them, with all that the system's rules have added
    owned<FcFontSet> fonts_;
};

void installed_fonts::family::find_fonts(FcConfig* config) {
    // Names up to the last strong one mean this family; those behind it would only stand in for it.
    question_ = make_question(name_.c_str(), true);
    FcConfigSubstitute(config, question_.get(), FcMatchPattern);
    std::vector<const FcChar8*> names;
    size_t strong = 0;
    FcValue value;
    FcValueBinding binding;
    for (int i = 0; FcPatternGetWithBinding(question_.get(), FC_FAMILY, i, &value, &binding) == FcResultMatch; ++i) {
        // The names belong to question_, which must stay unchanged while this list is in use.
        names.push_back(value.u.s);
        if (binding != FcValueBindingWeak) strong = names.size();
    }
    // With the names Arial (strong), Liberation Sans (strong) and sans-serif (weak), strong is 2
    // and sans-serif drops out. A weak name between two strong ones stays. If none is strong, all
    // are kept.
    if (strong) names.resize(strong);

    fonts_.reset(FcFontSetCreate());
    const FcFontSet* installed = FcConfigGetFonts(config, FcSetSystem);
    for (int i = 0; installed && i < installed->nfont; ++i) {
        FcPattern* font = installed->fonts[i];
        FcChar8* own = nullptr;
        for (int n = 0; FcPatternGetString(font, FC_FAMILY, n, &own) == FcResultMatch; ++n) {
            auto is_own = [own](const FcChar8* name) { return !FcStrCmpIgnoreCase(own, name); };
            if (std::none_of(names.begin(), names.end(), is_own)) continue;
            // The set releases its patterns when it is destroyed, so each needs a reference
            // besides the configuration's own. A font with several fitting names goes in once,
            // hence the break.
            FcPatternReference(font);
            FcFontSetAdd(fonts_.get(), font);
            break;
        }
    }
}

// ---- What is known

FcConfig* installed_fonts::config() const {
    std::call_once(is_read_, [this] {
        timespec now{};
        // Taken before the reading starts, so that a change made while it runs is not older than
        // this time.
        clock_gettime(CLOCK_REALTIME_COARSE, &now);  // the clock of file systems
        config_ = read_configuration();
        // Only now is the mutex taken: during the slow reading, other threads still get the
        // answers that are known.
        std::lock_guard guard(mutex_);
        answers_.come_from(config_, now);
        keep_answers_soon();
    });
    return config_;
}

// Once the program shows its first page, and again at its end: it may be killed.
void installed_fonts::keep_answers_soon() const try {
    // Captures nothing and gets the object as a pointer. The detached thread and the program's end
    // both use it later, so the object must live as long as the process.
    auto keep = [](void* fonts) {
        auto& of = *static_cast<const installed_fonts*>(fonts);
        std::lock_guard guard(of.mutex_);
        of.answers_.keep();
    };
    void* const fonts = const_cast<installed_fonts*>(this);
    tool::at_program_end(keep, fonts);
    std::thread([=] {
        constexpr std::chrono::seconds until_shown{2};
        std::this_thread::sleep_for(until_shown);
        keep(fonts);
    }).detach();
} catch (const std::system_error&) {
    // Without a thread to spare, the next program asks again.
}

template <class F>
std::string installed_fonts::answer(const std::string& question, F&& ask) const {
    {
        std::lock_guard guard(mutex_);
        // Copied while the lock is held, as another thread may add answers right after. A known
        // empty text counts as an answer too: nothing was found.
        if (const std::string* known = answers_.find(question)) return *known;
    }
    // Runs unlocked, because config can lock the same mutex and fontconfig is slow. Two threads
    // may thus ask the same question at the same time; both then add what they found.
    std::string found = ask(config());
    std::lock_guard guard(mutex_);
    answers_.add(question, found);
    return found;
}

sk_sp<SkTypeface> installed_fonts::typeface_of(const std::string& choice) const {
    if (choice.empty()) return nullptr;
    std::lock_guard guard(mutex_);
    // The entry is made first and holds null until the font is open; a file that fails to open
    // stays null and isn't tried again. The lock is held throughout, so one choice is opened once.
    auto [at, is_new] = typefaces_.try_emplace(choice);
    if (!is_new) return at->second;

    std::array<int64_t, choice_parts> parts{};
    const char *file = choice.c_str(), *const end = file + choice.size();
    // Each step reads one number and skips the space after it; after eight, file points at the
    // path. The smaller of that and end keeps the pointer within a text that is too short.
    for (int64_t& part : parts) file = std::min(std::from_chars(file, end, part).ptr + 1, end);
    const auto [index, weight, slant, is_emboldened, xx, xy, yx, yy] = parts;
    at->second = onMakeFromFile(file, int(index));
    if (at->second && xx) {
        auto number = [](int64_t bits) { return std::bit_cast<double>(bits); };
        const SkFontStyle style(int(weight), SkFontStyle::kNormal_Width, SkFontStyle::Slant(slant));
        at->second = sk_make_sp<synthetic_typeface>(at->second, style, is_emboldened,
                                                    FcMatrix{number(xx), number(xy), number(yx), number(yy)});
    }
    return at->second;
}

// ---- Questions

tool::string installed_fonts::family_for(const char* name) const {
    // Gives the first family name of fontconfig's best match. The prefix keeps this question apart
    // from others about the same name.
    const std::string found = answer("family for " + lower_case(name), [&](FcConfig* config) {
        owned<FcPattern> wanted = make_question(name, true);
        FcResult result;
        owned<FcPattern> found(FcFontMatch(config, complete(config, wanted), &result));
        FcChar8* family = nullptr;
        if (found) FcPatternGetString(found.get(), FC_FAMILY, 0, &family);
        return std::string(family ? from_fc(family) : "");
    });
    return tool::string(found.c_str());
}

std::set<std::string> installed_fonts::families() const {
    std::set<std::string> names;
    // Needs no lock: config_ isn't changed once config has returned. Only the first name of a font
    // counts, and the set merges the fonts of one family.
    const FcFontSet* installed = FcConfigGetFonts(config(), FcSetSystem);
    for (int i = 0; installed && i < installed->nfont; ++i) {
        FcChar8* name = nullptr;
        if (FcPatternGetString(installed->fonts[i], FC_FAMILY, 0, &name) == FcResultMatch) names.insert(from_fc(name));
    }
    return names;
}

// Strangers' pages mark it, as they know no others (view/own_fonts.h).
static std::string without_mark(const char* family) {
    static const tool::string mark = tool::utf8::from_wchars(html::mark_of_system_font);
    std::string_view name(family ? family : "");
    if (name.ends_with(mark.view())) name.remove_suffix(mark.view().size());
    return std::string(name);
}

sk_sp<SkFontStyleSet> installed_fonts::onMatchFamily(const char marked_name[]) const {
    if (!marked_name) return nullptr;
    const std::string name = without_mark(marked_name), key = lower_case(name.c_str());
    {
        std::lock_guard guard(mutex_);
        if (const auto known = families_.find(key); known != families_.end()) return known->second;
    }
    // Making a family costs no search. If the "has" question is already known, has_fonts isn't
    // called, and fontconfig can wait until a new style is asked for.
    sk_sp<family> fonts = sk_make_sp<family>(*this, name.c_str());
    const bool is_there =
        !answer("has " + key, [&](FcConfig*) { return std::string(fonts->has_fonts() ? "yes" : ""); }).empty();
    std::lock_guard guard(mutex_);
    // Null is stored for families that aren't there, so later calls end at the lookup above. If
    // another thread was faster, its object is returned and this one is dropped.
    return families_.try_emplace(key, is_there ? std::move(fonts) : nullptr).first->second;
}

sk_sp<SkTypeface> installed_fonts::onMatchFamilyStyle(const char name[], const SkFontStyle& style) const {
    if (name) {
        sk_sp<SkFontStyleSet> fonts = onMatchFamily(name);
        return fonts ? fonts->matchStyle(style) : nullptr;
    }
    return typeface_of(answer("any " + text_of(style), [&](FcConfig* config) {
        owned<FcPattern> wanted = make_question(nullptr, false);
        add_style(wanted.get(), style);
        FcResult result;
        return choice_of(owned<FcPattern>(FcFontMatch(config, complete(config, wanted), &result)).get());
    }));
}

sk_sp<SkTypeface> installed_fonts::onLegacyMakeTypeface(const char name[], SkFontStyle style) const {
    // First the name, then any font in that style, and at last an empty typeface, so callers never
    // get null.
    sk_sp<SkTypeface> found = name ? onMatchFamilyStyle(name, style) : nullptr;
    if (!found) found = onMatchFamilyStyle(nullptr, style);
    if (found) return found;
    static std::once_flag is_told;
    std::call_once(is_told, [] {
        html::debug_printf(html::debug_subsystem::css, html::debug_severity::rejected,
                           "The system has no fonts: pages show no text\n");
    });
    return SkTypeface::MakeEmpty();
}

sk_sp<SkTypeface> installed_fonts::onMatchFamilyStyleCharacter(const char marked_name[], const SkFontStyle& style,
                                                               const char* languages[], int language_count,
                                                               SkUnichar c) const {
    // Skia lists languages with the most telling one last, which is why only that one is looked at
    // here and kept in the key.
    const bool is_text_symbol = language_count && languages[language_count - 1] == text_symbols;
    // Fonts for emoji know no languages.
    const bool is_emoji = !is_text_symbol && u_hasBinaryProperty(c, UCHAR_EMOJI_PRESENTATION);
    UErrorCode error = U_ZERO_ERROR;
    const std::string family = without_mark(marked_name);
    // The key holds the character's script, not the character: a font found for one Cyrillic
    // letter is tried on the next without asking fontconfig.
    question asked{family,
                   is_emoji         ? "und-Zsye"
                   : language_count ? languages[language_count - 1]
                                    : "",
                   uscript_getScript(c, &error), style.weight(), int(style.slant())};
    {
        std::lock_guard guard(mutex_);
        if (in_no_font_.contains(c)) return nullptr;
        for (const sk_sp<SkTypeface>& typeface : served_[asked]) {
            if (typeface->unicharToGlyph(c)) return typeface;
        }
    }
    // This text does hold the character: U+0416 in regular style, for ru and a family Foo, gives
    // "character 1046 400 0 ru Foo, arial".
    std::string question_text = (is_emoji ? "emoji " : "character ") + std::to_string(c) + ' ' + text_of(style);
    for (int i = 0; i < language_count; ++i) question_text += languages[i] + std::string(" ");
    question_text += asked.family + ", " + family_for_signs;
    sk_sp<SkTypeface> typeface = typeface_of(answer(question_text, [&](FcConfig* config) {
        owned<FcPattern> wanted = make_question(family.empty() ? nullptr : family.c_str(), false);
        FcPatternAddWeak(wanted.get(), FC_FAMILY, {FcTypeString, {.s = to_fc(family_for_signs)}}, FcTrue);
        add_style(wanted.get(), style);
        owned<FcCharSet> characters(FcCharSetCreate());
        FcCharSetAddChar(characters.get(), FcChar32(c));
        FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
        owned<FcLangSet> in(FcLangSetCreate());
        for (int i = 0; i < language_count; ++i) FcLangSetAdd(in.get(), to_fc(languages[i]));
        if (is_text_symbol || is_emoji)
            FcPatternAddBool(wanted.get(), FC_COLOR, is_emoji);
        else if (language_count)
            FcPatternAddLangSet(wanted.get(), FC_LANG, in.get());
        FcResult result;
        return choice_of(owned<FcPattern>(FcFontMatch(config, complete(config, wanted), &result)).get());
    }));
    // Fontconfig returns its nearest font even if that lacks the character, so the glyph is
    // checked.
    const bool has_it = typeface && typeface->unicharToGlyph(c);
    // The second try has no languages, so is_text_symbol is false and it can't repeat itself. It
    // comes before the lock, as the call takes the mutex itself.
    if (!has_it && is_text_symbol) return onMatchFamilyStyleCharacter(marked_name, style, nullptr, 0, c);
    std::lock_guard guard(mutex_);
    // From here on the character counts as missing for each family, style and language.
    if (!has_it) return in_no_font_.insert(c), nullptr;
    served_[asked].push_back(typeface);
    return typeface;
}

sk_sp<SkTypeface> installed_fonts::onMakeFromData(sk_sp<SkData> data, int index) const {
    return onMakeFromStreamIndex(std::make_unique<SkMemoryStream>(std::move(data)), index);
}
sk_sp<SkTypeface> installed_fonts::onMakeFromStreamIndex(std::unique_ptr<SkStreamAsset> stream, int index) const {
    return onMakeFromStreamArgs(std::move(stream), SkFontArguments().setCollectionIndex(index));
}
sk_sp<SkTypeface> installed_fonts::onMakeFromStreamArgs(std::unique_ptr<SkStreamAsset> stream,
                                                        const SkFontArguments& arguments) const {
    static const std::unique_ptr<SkFontScanner> scanner = SkFontScanner_Make_FreeType();
    // A file that can't be opened arrives as a null stream and yields null.
    return stream ? scanner->MakeFromStream(std::move(stream), arguments) : nullptr;
}
sk_sp<SkTypeface> installed_fonts::onMakeFromFile(const char path[], int index) const {
    return onMakeFromStreamIndex(SkStream::MakeFromFile(path), index);
}

}  // namespace xskia

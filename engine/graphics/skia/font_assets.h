// Fonts that style sheets bring along. They are loaded when a style first names their family; until then, and where
// that fails, text gets the next family of its list.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"
#include "foundation/weak_handle.h"

#include "include/core/SkFontMgr.h"
#include "include/core/SkTypeface.h"

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace html {
class element;
class request;
class view;
}  // namespace html

namespace xskia {

// One for the process; views on several threads use it.
class font_assets final : public SkFontMgr {
public:
    // The addresses are tried in their order, one a line; "local:Name" is a font of the system. A family of several
    // files for different characters has a line break in its name, and behind it what tells the file from the others.
    void add(const tool::ustring& family, const tool::string& addresses);
    // From bytes that are at hand; false when they are no font.
    bool add(const tool::ustring& family, tool::bytes file);

    // Asks for what a family list names and isn't there yet. The view lays its text out again when it arrives.
    void request(tool::wchars family_list, html::view&, html::element&);
    // The names under which the files of a family are known, if it has several for different characters.
    tool::array<tool::string> parts_of(tool::chars family) const;
    bool has_any() const { return has_any_.load(std::memory_order_relaxed); }
    // Grows with every font that arrives: what was made of the fonts before is out of date.
    int generation() const { return generation_.load(std::memory_order_acquire); }

protected:
    int onCountFamilies() const override;
    void onGetFamilyName(int, SkString*) const override;
    sk_sp<SkFontStyleSet> onCreateStyleSet(int) const override { return nullptr; }
    sk_sp<SkFontStyleSet> onMatchFamily(const char name[]) const override;
    sk_sp<SkTypeface> onMatchFamilyStyle(const char name[], const SkFontStyle&) const override;
    sk_sp<SkTypeface> onMatchFamilyStyleCharacter(const char[], const SkFontStyle&, const char*[], int,
                                                  SkUnichar) const override {
        return nullptr;
    }
    sk_sp<SkTypeface> onMakeFromData(sk_sp<SkData>, int) const override { return nullptr; }
    sk_sp<SkTypeface> onMakeFromStreamIndex(std::unique_ptr<SkStreamAsset>, int) const override { return nullptr; }
    sk_sp<SkTypeface> onMakeFromStreamArgs(std::unique_ptr<SkStreamAsset>, const SkFontArguments&) const override {
        return nullptr;
    }
    sk_sp<SkTypeface> onMakeFromFile(const char[], int) const override { return nullptr; }
    sk_sp<SkTypeface> onLegacyMakeTypeface(const char[], SkFontStyle) const override { return nullptr; }

private:
    struct asset {
        tool::string addresses;
        int tried = 0;  // how far in them
        sk_sp<SkTypeface> typeface;
        tool::weak_handle<html::request> loading;  // ends without an answer when its view closes
        int failures = 0;
        double next_try = 0;  // on the monotonic clock

        bool has_others() const { return tried < addresses.length(); }
        tool::string take_address();
    };
    void arrived(const std::string& family, size_t index, html::request&, html::view*);

    void request_family(const std::string& name, html::view&, html::element&);

    mutable std::mutex mutex_;
    std::map<std::string, std::vector<asset>> families_;      // by lower-case names
    std::map<std::string, tool::array<tool::string>> parts_;  // of families, the last one first
    std::atomic<bool> has_any_{false};
    std::atomic<int> generation_{0};
};

}  // namespace xskia

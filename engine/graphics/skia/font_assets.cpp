#include "graphics/skia/font_assets.h"

#include "foundation/text_convert.h"
#include "graphics/skia/system_fonts.h"
#include "net/request.h"
#include "platform/system_services.h"
#include "view/view.h"

#include "include/core/SkData.h"

namespace xskia {

namespace {

std::string key_of(tool::chars family) { return std::string(tool::string(family.trim()).to_lower().view()); }

class loaded_fonts final : public SkFontStyleSet {
public:
    explicit loaded_fonts(std::vector<sk_sp<SkTypeface>> typefaces) : typefaces_(std::move(typefaces)) {}

    int count() override { return int(typefaces_.size()); }
    void getStyle(int i, SkFontStyle* style, SkString* name) override {
        if (style) *style = typefaces_[size_t(i)]->fontStyle();
        if (name) typefaces_[size_t(i)]->getFamilyName(name);
    }
    sk_sp<SkTypeface> createTypeface(int i) override { return i >= 0 && i < count() ? typefaces_[size_t(i)] : nullptr; }
    sk_sp<SkTypeface> matchStyle(const SkFontStyle& pattern) override { return matchStyleCSS3(pattern); }

private:
    std::vector<sk_sp<SkTypeface>> typefaces_;
};

}  // namespace

void font_assets::add(const tool::ustring& family, const tool::string& url) {
    std::lock_guard guard(mutex_);
    std::vector<asset>& assets = families_[key_of(tool::utf8::from_wchars(family))];
    for (const asset& known : assets) {
        if (known.url == url) return;
    }
    assets.push_back({url});
    has_any_ = true;
}

bool font_assets::add(const tool::ustring& family, tool::bytes file) {
    sk_sp<SkTypeface> typeface = system_fonts()->makeFromData(SkData::MakeWithCopy(file.data(), file.size()));
    if (!typeface) return false;
    std::lock_guard guard(mutex_);
    families_[key_of(tool::utf8::from_wchars(family))].push_back({{}, std::move(typeface)});
    has_any_ = true;
    ++generation_;
    return true;
}

void font_assets::request(tool::wchars family_list, html::view& v) {
    if (!has_any()) return;
    while (!family_list.is_empty()) {
        const std::string family = key_of(tool::utf8::from_wchars(family_list.chop(u',')));
        tool::array<tool::handle<html::request>> loads;
        {
            std::lock_guard guard(mutex_);
            auto found = families_.find(family);
            if (found == families_.end()) continue;
            const double now = platform::system().monotonic_ms();
            for (size_t i = 0; i < found->second.size(); ++i) {
                asset& a = found->second[i];
                if (a.typeface || a.loading.get() || now < a.next_try) continue;
                auto load = tool::make_handle<html::request>(a.url, html::request::data_type::font);
                a.loading = load;
                load->initiator = v.root();
                load->add_callback([this, family, i, asker = tool::weak_handle<html::view>(&v)](html::request& r) {
                    arrived(family, i, r, asker.get());
                    return true;
                });
                loads.push(load);
            }
        }
        for (tool::handle<html::request>& load : loads) v.issue_request(load);
    }
}

void font_assets::arrived(const std::string& family, size_t index, html::request& r, html::view* asker) {
    sk_sp<SkTypeface> typeface;
    if (r.get_progress() == html::request::progress::succeeded)
        typeface = system_fonts()->makeFromData(SkData::MakeWithCopy(r.data.data(), size_t(r.data.size())));
    {
        std::lock_guard guard(mutex_);
        asset& a = families_[family][index];
        a.loading.reset();
        a.typeface = typeface;
        constexpr double first_pause = 1000;
        if (!typeface)
            a.next_try = platform::system().monotonic_ms() + first_pause * double(1 << std::min(a.failures++, 8));
    }
    if (!typeface) {
        html::debug_printf(html::debug_subsystem::css, html::debug_severity::ignored,
                           "Unable to load font asset for family: %s\n", tool::string(family));
        return;
    }
    ++generation_;
    if (asker) asker->fonts_changed();
}

int font_assets::onCountFamilies() const {
    std::lock_guard guard(mutex_);
    return int(families_.size());
}

void font_assets::onGetFamilyName(int index, SkString* name) const {
    std::lock_guard guard(mutex_);
    if (index >= 0 && index < int(families_.size())) name->set(std::next(families_.begin(), index)->first);
}

sk_sp<SkFontStyleSet> font_assets::onMatchFamily(const char name[]) const {
    if (!name || !has_any()) return nullptr;
    std::vector<sk_sp<SkTypeface>> typefaces;
    std::lock_guard guard(mutex_);
    auto found = families_.find(key_of(name));
    if (found == families_.end()) return nullptr;
    for (const asset& a : found->second) {
        if (a.typeface) typefaces.push_back(a.typeface);
    }
    return typefaces.empty() ? nullptr : sk_make_sp<loaded_fonts>(std::move(typefaces));
}

sk_sp<SkTypeface> font_assets::onMatchFamilyStyle(const char name[], const SkFontStyle& style) const {
    sk_sp<SkFontStyleSet> set = onMatchFamily(name);
    return set ? set->matchStyle(style) : nullptr;
}

}  // namespace xskia

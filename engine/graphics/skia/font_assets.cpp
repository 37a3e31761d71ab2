/*
 * Keeps the addresses from style sheets and the typefaces made from them under each family name,
 * and serves them to Skia as a font manager. Adding addresses only notes them; request() starts
 * loads for the families of a list, arrived() turns a finished load into a typeface or goes on to
 * the next address, and the matching methods see just those assets that have a typeface. Several
 * threads share the maps, so mutex_ guards them, while requests stay with the thread that made
 * them. New typefaces raise generation_, by which users of older fonts notice.
 */
#include "graphics/skia/font_assets.h"

#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "graphics/skia/system_fonts.h"
#include "net/request.h"
#include "platform/system_services.h"
#include "view/awaited_files.h"
#include "view/own_fonts.h"
#include "view/view.h"

#include "include/core/SkData.h"

#include <cstdlib>
#include <limits>
#include <ranges>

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

// Moves the bytes to the heap and lets SkData point at them without a copy; they are freed with
// the last reference to it.
sk_sp<SkData> keep(tool::array<tool::byte> file) {
    auto* kept = new tool::array<tool::byte>(std::move(file));
    const auto free = [](const void*, void* all) { delete static_cast<tool::array<tool::byte>*>(all); };
    return SkData::MakeWithProc(kept->data(), size_t(kept->size()), free, kept);
}

// Nobody else may look at them.
thread_local tool::array<tool::weak_handle<html::request>> loaded_here;

tool::handle<html::request> find_own(const html::request* load) {
    for (const tool::weak_handle<html::request>& one : loaded_here) {
        if (load && one.get() == load) return one.lock();
    }
    return nullptr;
}

// Whether "u+20-7e, u+a0" names the space.
bool has_space(std::string_view ranges) {
    // Expects lower-case text, as key_of() leaves it. In the example, 20-7e gives 32 to 126, which
    // includes the space at 32, while a0 alone is 160.
    for (size_t at; (at = ranges.find("u+")) != ranges.npos;) {
        ranges.remove_prefix(at + 2);
        const std::string range(ranges.substr(0, ranges.find(',')));
        char* behind = nullptr;
        const unsigned long first = std::strtoul(range.c_str(), &behind, 16);
        const unsigned long last = *behind == '-' ? std::strtoul(behind + 1, nullptr, 16) : first;
        if (first <= ' ' && last >= ' ') return true;
    }
    return false;
}

}  // namespace

void font_assets::add(const tool::ustring& family, const tool::string& addresses) {
    std::lock_guard guard(mutex_);
    const std::string name = key_of(tool::utf8::from_wchars(family));
    std::vector<asset>& assets = families_[name];
    for (const asset& known : assets) {
        if (known.addresses == addresses) return;
    }
    // Only the first asset of a name adds a part, so that none is listed twice.
    if (const size_t line_end = name.find('\n'); line_end != name.npos && assets.empty()) {
        // Lines are as high as the font that has their spaces.
        tool::array<tool::string>& parts = parts_[name.substr(0, line_end)];
        // A part with the space goes to the front and others to the end: one for u+20-7e ends up
        // before one for u+400-4ff, whichever was added first.
        parts.insert(has_space(std::string_view(name).substr(line_end)) ? 0 : parts.size(), tool::string(name));
    }
    assets.push_back({.addresses = addresses});
    has_any_ = true;
}

tool::array<tool::string> font_assets::parts_of(tool::chars family) const {
    if (!has_any()) return {};
    std::lock_guard guard(mutex_);
    const auto found = parts_.empty() ? parts_.end() : parts_.find(key_of(family));
    return found == parts_.end() ? tool::array<tool::string>() : found->second;
}

// A packed font says how large it is. One of a megabyte may have a thousand.
static bool is_endless(tool::bytes file) {
    constexpr size_t place_of_size = 16, largest = size_t(64) << 20;
    const std::string_view start(reinterpret_cast<const char*>(file.data()), std::min<size_t>(file.size(), 4));
    if ((start != "wOFF" && start != "wOF2") || file.size() < place_of_size + 4) return false;
    size_t size = 0;
    // The highest byte comes first: 4, 0, 0, 1 make 67108865, one more than the 64 MB allowed, so
    // such a file is refused.
    for (size_t i = 0; i < 4; ++i) size = size << 8 | file[place_of_size + i];
    return size > largest;
}

bool font_assets::add(const tool::ustring& family, tool::bytes file) {
    sk_sp<SkTypeface> typeface = system_fonts()->makeFromData(SkData::MakeWithCopy(file.data(), file.size()));
    if (!typeface) return false;
    std::lock_guard guard(mutex_);
    families_[key_of(tool::utf8::from_wchars(family))].push_back({.typeface = std::move(typeface)});
    has_any_ = true;
    ++generation_;
    return true;
}

void font_assets::request(tool::wchars family_list, html::view& v, html::element& page) {
    if (!has_any()) return;
    while (!family_list.is_empty()) {
        const tool::string family = tool::utf8::from_wchars(family_list.chop(u','));
        // Parts have keys of their own in families_, already in lower case, and all of them are
        // asked for here, whatever characters the text needs.
        for (const tool::string& part : parts_of(family)) request_family(std::string(part.view()), v, page);
        request_family(key_of(family), v, page);
    }
}

tool::string font_assets::asset::take_address() {
    tool::chars rest = addresses.to_slice().sub(tried);
    const tool::string address(rest.chop('\n'));
    // Points behind the line just taken: with "local:A" and "x.woff2" on two lines, 15 characters
    // in all, the first call leaves 8 and the second 15, at which has_others() turns false.
    tried = addresses.length() - int(rest.length());
    return address;
}

// Picks what to load under the lock and sends it afterwards: arrived() takes the same mutex, so a
// request that was answered at once would block its own thread.
void font_assets::request_family(const std::string& family, html::view& v, html::element& page) {
    tool::array<tool::handle<html::request>> loads, others;
    bool has_new = false;
    {
        std::lock_guard guard(mutex_);
        auto found = families_.find(family);
        if (found == families_.end()) return;
        const double now = platform::system().monotonic_ms();
        for (size_t i = 0; i < found->second.size(); ++i) {
            asset& a = found->second[i];
            // A load already under way in this thread is one that this view has to wait for, too;
            // those of other threads aren't touched.
            if (const tool::handle<html::request> load = find_own(a.loading.get())) others.push(load);
            if (a.typeface || a.loading.get() || now < a.next_try) continue;
            // All addresses were tried before and the pause is over, so the list starts anew.
            if (!a.has_others()) a.tried = 0;
            constexpr tool::chars local = "local:";
            tool::string address = a.take_address();
            // System fonts need no loading, so names without a match are passed over until one
            // fits or an address to load turns up.
            while (address.to_slice().starts_with(local) && !a.typeface) {
                const tool::string name(address.to_slice().sub(int(local.length())));
                a.typeface = system_fonts()->matchFamilyStyle(name.c_str(), {});
                address = a.has_others() ? a.take_address() : tool::string();
            }
            has_new |= a.typeface != nullptr;
            // No system font fits and nothing is left to load, so this asset isn't tried again.
            if (!a.typeface && address.is_empty()) a.next_try = std::numeric_limits<double>::infinity();
            if (a.typeface || address.is_empty()) continue;
            auto load = tool::make_handle<html::request>(address, html::request::data_type::font);
            a.loading = load;
            loaded_here.remove_if([](const auto& one) { return !one.get(); });
            loaded_here.push(load);
            // A page asks in its own name for its own.
            const bool is_own = family.find(char(html::mark_of_own_font)) != family.npos;
            load->initiator = is_own ? &page : v.root();
            // Holds the index and not a reference to the asset, because add() may make the vector
            // grow meanwhile. Assets are never removed, so the index stays right.
            load->add_callback([this, family, i, asker = tool::weak_handle<html::view>(&v)](html::request& r) {
                arrived(family, i, r, asker.get());
                return true;
            });
            loads.push(load);
        }
    }
    if (has_new) ++generation_;
    for (tool::handle<html::request>& load : others) html::await_font(v, *load);
    for (tool::handle<html::request>& load : loads) v.issue_request(load);
}

void font_assets::arrived(const std::string& family, size_t index, html::request& r, html::view* asker) {
    sk_sp<SkTypeface> typeface;
    const bool has_come = r.get_progress() == html::request::progress::succeeded && !is_endless(r.data_bytes());
    if (has_come && !tool::patience::is_over_for_page()) typeface = system_fonts()->makeFromData(keep(r.take_data()));
    bool has_others = false;
    {
        std::lock_guard guard(mutex_);
        asset& a = families_[family][index];
        a.loading.reset();
        a.typeface = typeface;
        has_others = a.has_others();
        // The pause is 1 second after the first failure of the whole list, then 2, 4 and so on, up
        // to 256 from the ninth on. While addresses are left, there is none.
        constexpr double first_pause = 1000;
        if (!typeface && !has_others)
            a.next_try = platform::system().monotonic_ms() + first_pause * double(1 << std::min(a.failures++, 8));
    }
    // The next address follows at once. If the view or the page is gone, tried keeps its place and
    // a later request() goes on from there.
    if (!typeface && has_others && asker) {
        if (const tool::handle<html::element> page = r.initiator.get()) request_family(family, *asker, *page);
        return;
    }
    if (!typeface) {
        html::debug_printf(html::debug_subsystem::css, html::debug_severity::ignored,
                           "Unable to load font asset for family: %s\n", tool::string(family));
        return;
    }
    // Has to come before fonts_changed(): pooled_font() compares this number, and with the old one
    // a new layout would get the fonts from before.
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
    // The last one declared is asked first.
    for (const asset& a : std::views::reverse(found->second)) {
        if (a.typeface) typefaces.push_back(a.typeface);
    }
    // Null while no typeface is there, so that the caller moves on to the next family.
    return typefaces.empty() ? nullptr : sk_make_sp<loaded_fonts>(std::move(typefaces));
}

sk_sp<SkTypeface> font_assets::onMatchFamilyStyle(const char name[], const SkFontStyle& style) const {
    sk_sp<SkFontStyleSet> set = onMatchFamily(name);
    return set ? set->matchStyle(style) : nullptr;
}

}  // namespace xskia

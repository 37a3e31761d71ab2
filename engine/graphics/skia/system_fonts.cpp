/*
 * Answers which fonts there are and which families a CSS list stands for. Everything goes through
 * one installed_fonts object, made at the first call. font_family_list splits the list and
 * replaces generic names by what families_of gives, which makes the list of a generic name once
 * and then hands out the same one. read_system_fonts_ahead may be called early to do that work on
 * another thread; later questions find it done or wait for it.
 */
#include "graphics/skia/system_fonts.h"

#include "foundation/text_convert.h"
#include "graphics/font_families.h"
#include "graphics/skia/installed_fonts.h"
#include "graphics/skia/paragraph_fonts.h"
#include "platform/system_services.h"
#include "view/own_fonts.h"

#include <array>
#include <mutex>
#include <system_error>
#include <thread>

namespace xskia {

namespace {

installed_fonts& installed() {
    static installed_fonts& fonts = *new installed_fonts;  // others hold its typefaces until the process ends
    return fonts;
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

// Takes an index into generic_families. The reference stays valid until the process ends, and the
// list behind it no longer changes once it has been returned.
const tool::array<tool::string>& families_of(size_t generic) {
    struct family_list {
        std::once_flag made;
        tool::array<tool::string> families;
    };
    // Never destroyed: the process may end while they are still being made.
    static auto& lists = *new std::array<family_list, std::size(generic_families)>;
    family_list& list = lists[generic];
    // A thread that asks while another one makes the same list waits here; other generic names
    // have flags of their own and aren't held up.
    std::call_once(list.made, [&] {
        for (const char* name : generic_families[generic].families) list.families.push(name);
        list.families.push(installed().family_for(generic_families[generic].name));
    });
    return list.families;
}

}  // namespace

void read_system_fonts_ahead() try {
    if (!installed().needs_rules()) return;
    std::thread([] {
        installed().read_rules();
        constexpr size_t usual = 3;  // the first ones; few pages name the others
        // Counts from the start of generic_families, so its order matters: monospace, sans-serif
        // and serif are prepared here.
        for (size_t generic = 0; generic < usual; ++generic) families_of(generic);
    }).detach();
} catch (const std::system_error&) {
    // Without a thread to spare, the first question reads them.
}

const sk_sp<SkFontMgr>& system_fonts() {
    static const sk_sp<SkFontMgr> fonts = sk_ref_sp(&installed());
    return fonts;
}

const tool::string& default_ui_family() {
    // Asked of the system once; a later change of its default font isn't noticed.
    static const tool::string family =
        installed().family_for(tool::utf8::from_wchars(platform::system().default_font().family).c_str());
    return family;
}

tool::array<tool::string> font_family_list(tool::wchars css) {
    tool::array<tool::string> families;
    while (!css.is_empty()) {
        tool::wchars name = css.chop(u',').trim();
        if (name.is_empty()) continue;
        const int first = families.size();
        // The mark is cut off before the name is compared, and put back at the end on each family
        // that the name has brought in. A marked "serif" thus gives "times new roman" and the
        // system's choice, both marked.
        const bool is_of_system = name.ends_with(html::mark_of_system_font);
        if (is_of_system) name = name.sub(0, int(name.length() - html::mark_of_system_font.size()));
        const generic_family* generic = std::find_if(std::begin(generic_families), std::end(generic_families),
                                                     [&](const auto& g) { return tool::equals_ascii(name, g.name); });
        if (name.equals_ignore_case(u"system") || name.equals_ignore_case(u"system-ui")) {
            families.push(default_ui_family());
        } else if (generic == std::end(generic_families)) {
            const tool::string family = tool::utf8::from_wchars(name);
            families.push_range(assets().parts_of(family));
            families.push(family);
        } else {
            families.push_range(families_of(size_t(generic - generic_families)));
        }
        for (int i = first; is_of_system && i < families.size(); ++i)
            families[i] += tool::utf8::from_wchars(html::mark_of_system_font);
    }
    return families;
}

}  // namespace xskia

tool::array<tool::string> gool::font_families() {
    tool::array<tool::string> names;
    for (const std::string& name : xskia::installed().families()) names.push(tool::string(name.c_str()));
    return names;
}

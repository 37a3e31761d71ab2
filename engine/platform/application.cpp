/*
 * Supplies what views share: the default font, system colors, spell checkers and the media
 * variables that style sheets ask about. Costly things are made on first use and then kept. The
 * media variables come in two tables: a fixed one of the system, and one of the process that
 * starts from it and is read and changed under a lock.
 */
#include "platform/application.h"

#include "controls/controls.h"
#include "dom/document.h"
#include "foundation/spell_check.h"
#include "foundation/stocked_heap.h"
#include "platform/system_services.h"
#include "view/view.h"

#include <mutex>

namespace gool {

application::application() : dispatch_(tool::async::dispatch::current()) {}
application::~application() = default;

tool::handle<font> application::default_font() {
    // Made once: a later change of the system's font or resolution doesn't reach it.
    if (!default_font_) {
        platform::system_font f = platform::system().default_font();
        // From points, 72 to the inch, to pixels: a size of 12 at 96 pixels per inch gives 12 * 96
        // / 72 = 16.
        float pixels = f.size * float(platform::system().screen_resolution().height) / 72;
        default_font_ = create_font({f.family, pixels, f.weight, f.italic});
    }
    return default_font_;
}

color application::get_system_color(int index) const { return platform::system().system_color(index); }
tool::handle<tool::spell_checker> application::get_spell_checker(const tool::ustring& language) {
    // The optional tells whether a factory was tried, the handle inside it whether there is one. A
    // failed try is thus remembered, and later calls give null at once.
    if (!spell_checkers_) spell_checkers_ = tool::create_spell_checker_factory();
    return *spell_checkers_ ? (*spell_checkers_)->get_checker(language) : nullptr;
}

}  // namespace gool

namespace html {

application::application() {
    // A static, so the heap and the controls are set up once, in this order, however many
    // applications are made.
    [[maybe_unused]] static const bool is_ready = (tool::stock_heap(), behavior::register_controls(), true);
}
application::~application() = default;

namespace {

using media_variables = tool::dictionary<tool::ustring, tool::value>;

std::mutex media_lock;

// For callers that hold media_lock. The table is deliberately not deleted, so it outlasts the
// destructors of other statics.
media_variables& media_of_process() {
    static media_variables& known = *new media_variables(application::system_media_vars());
    return known;
}

}  // namespace

const media_variables& application::system_media_vars() {
    // Needs no lock: it is filled during the initialization of the static, which C++ guards, and
    // is const afterwards.
    static const media_variables& all = []() -> auto& {
        auto& vars = *new media_variables;
        for (const char16_t* name :
             {u"desktop", u"Linux", u"skia", u"fenlow-window-decorations", u"supports-transparent-window"})
            vars.set(name, true);
        for (const char16_t* name : {u"os", u"platform"}) vars.set(name, u"Linux");
        vars.set(u"device", u"desktop");
        vars.set(u"engine", u"fenlow");
        vars.set(u"fenlow", 6);
        vars.set(u"engine-version-major", 6);
        vars.set(u"engine-version-minor", 5);
        vars.set(u"uses-platform-themes", false);
        return vars;
    }();
    return all;
}

media_variables application::media_vars() {
    std::lock_guard guard(media_lock);
    // The result is built before the guard lets go, so callers read their own table without the
    // lock.
    return media_of_process();
}

void application::set_media_var(const tool::ustring& name, tool::value value) {
    std::lock_guard guard(media_lock);
    media_of_process().set(name, std::move(value));
}

gool::size application::client_size(const view& v) const { return v.client_size(); }
gool::size application::pixels_per_inch(const view&) const { return platform::system().screen_resolution(); }

}  // namespace html

// navigator, as web scripts ask it what they run in.
#include "foundation/system_environment.h"
#include "net/user_agent.h"
#include "script/document_context.h"
#include "script/web/web_objects.h"

namespace qjs {

namespace {

bool cookie_enabled() { return true; }
std::optional<int> nothing() { return {}; }

tool::ustring language() {
    // The country is filled in by the same call but not used: scripts get the language alone.
    tool::ustring language, country;
    tool::get_user_language(language, country);
    return language;
}

tool::string user_agent() { return tool::get_user_agent(); }
void set_user_agent(const xcontext& c, tool::string text) {
    if (c.page().is_alone()) throw om::type_error("operation disabled");
    // Refuses control characters such as line feed (10), which would end a header line early.
    // Where char is signed, the bytes of UTF-8 beyond ASCII are negative, and the first test lets
    // them pass.
    if (std::any_of(text.begin(), text.end(), [](char c) { return c >= 0 && c < ' '; }))
        throw om::type_error("the name must stay in one line");
    tool::set_user_agent(text);
}

constinit const auto navigator_members =
    functions(getter<cookie_enabled>("cookieEnabled", listed), getter<nothing>("credentials", listed),
              getter<nothing>("geolocation", listed), getter<language>("language", listed),
              accessor<user_agent, set_user_agent>("userAgent", listed), constant("platform", "Linux", listed),
              constant("vendor", "Fenlow.JS", listed));

}  // namespace

void declare_navigator(JSContext* c) {
    const hvalue global(JS_GetGlobalObject(c));
    const JSValue made = JS_NewObject(c);
    install(c, made, navigator_members);
    // Takes over the reference to made. Being configurable but not writable, the property
    // withstands plain assignment, yet can be defined anew.
    JS_DefinePropertyValueStr(c, global.get(), "navigator", made, JS_PROP_CONFIGURABLE);
}

}  // namespace qjs

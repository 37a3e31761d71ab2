/*
 * Answers the text set for the process, or else a usual one made of the engine's version and the
 * user's language.
 */
#include "net/user_agent.h"

#include "foundation/engine_version.h"
#include "foundation/system_environment.h"
#include "foundation/text_format.h"

#include <mutex>

namespace tool {

namespace {

std::mutex lock;
string chosen;

}  // namespace

string get_user_agent() {
    {
        std::lock_guard guard(lock);
        if (!chosen.is_empty()) return chosen;
    }
    // Made once, at the first need: a later change of language doesn't show in it.
    static const string text = [] {
        ustring language, country;
        get_user_language(language, country);
        constexpr auto& v = engine_version;
        return format("Fenlow.JS/%d.%d.%d.%d (Linux;Linux;%S)", v[0], v[1], v[2], v[3], language);
    }();
    return text;
}

void set_user_agent(string text) {
    std::lock_guard guard(lock);
    chosen = std::move(text);
}

}  // namespace tool

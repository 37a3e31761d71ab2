#include "net/user_agent.h"

#include "foundation/engine_version.h"
#include "foundation/system_environment.h"
#include "foundation/text_format.h"

namespace tool {

string get_user_agent() {
    static const string text = [] {
        ustring language, country;
        get_user_language(language, country);
        constexpr auto& v = engine_version;
        return format("Fenlow.JS/%d.%d.%d.%d (Linux;Linux;%S)", v[0], v[1], v[2], v[3], language);
    }();
    return text;
}

}  // namespace tool

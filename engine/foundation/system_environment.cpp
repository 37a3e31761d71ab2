#include "foundation/system_environment.h"

#include "foundation/file_names.h"
#include "foundation/text_convert.h"
#include "platform/system_services.h"

#include <netdb.h>
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <mutex>

namespace tool {

bool is_relative_path(wchars path) { return !path.starts_with(u"/"); }

ustring get_home_path(wchars path) {
    if (!is_relative_path(path)) return path;
    return platform::system().folder_path(platform::folder::program) + u"/" + path;
}

ustring get_full_path(wchars path) {
    std::error_code error;
    std::filesystem::path full = std::filesystem::absolute(file_name_of_text(path).view(), error);
    return error ? ustring(path) : text_of_file_name(full.lexically_normal().string());
}

string get_user_folder() {
    if (const char* home = std::getenv("HOME"); home && *home) return home;
    char texts[4096];
    passwd about, *user = nullptr;
    getpwuid_r(geteuid(), &about, texts, sizeof texts, &user);
    return user && user->pw_dir ? user->pw_dir : "/";
}

string get_user_folder(const char* variable, const char* usual) {
    const char* chosen = std::getenv(variable);
    return chosen && *chosen == '/' ? string(chosen) : get_user_folder() + "/" + usual;
}

ustring get_computer_name(bool with_domain) {
    char name[1024];
    if (gethostname(name, sizeof name - 1) != 0) return {};
    name[sizeof name - 1] = 0;
    if (with_domain) {
        addrinfo wanted{}, *found = nullptr;
        wanted.ai_flags = AI_CANONNAME;
        if (getaddrinfo(name, nullptr, &wanted, &found) == 0) {
            ustring full = utf8::to_wide_string(chars(found->ai_canonname));
            freeaddrinfo(found);
            if (!full.is_empty()) return full;
        }
    }
    return utf8::to_wide_string(chars(name));
}

static std::mutex chosen_lock;
static ustring chosen_locale;

ustring get_user_locale() {
    std::lock_guard guard(chosen_lock);
    return chosen_locale.is_empty() ? platform::system().user_language() : chosen_locale;
}

void set_user_locale(ustring locale) {
    std::lock_guard guard(chosen_lock);
    chosen_locale = std::move(locale);
}

bool get_user_language(ustring& language, ustring& country, bool of_user) {
    ustring locale = of_user ? get_user_locale() : platform::system().system_language();
    wchars rest = locale.to_slice();
    language = rest.chop(u'-');
    country = rest;
    return !language.is_empty();
}

}  // namespace tool

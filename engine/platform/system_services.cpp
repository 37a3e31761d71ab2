/*
 * Answers the engine's questions about the desktop: colours, metrics, languages, clocks, folders,
 * and opening files or addresses. Callers go through system(), which gives the desktop's services
 * unless set_system() has put others in use. Both kinds of services share the classic tables for
 * colours and metrics. The user's look is a separate value behind a mutex: set_desktop_look()
 * replaces it, and the desktop's services read a copy whenever the accent or the theme is asked
 * for.
 */
#include "platform/system_services.h"

#include "platform/engine_options.h"

#include "foundation/environment_variables.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/url.h"
#include "style/length.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <thread>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {
namespace {

// The classic desktop's colours, from 0 (scroll bar) on; 31 and above are the engine's own.
constexpr uint32_t classic_colors[] = {
    0xC8C8C8, 0x000000, 0x99B4D1, 0xBFCDDB, 0xF0F0F0, 0xFFFFFF, 0x646464, 0x000000, 0x000000, 0x000000, 0xB4B4B4,
    0xF4F7FC, 0xABABAB, 0x0078D7, 0xFFFFFF, 0xF0F0F0, 0xA0A0A0, 0x6D6D6D, 0x000000, 0x000000, 0xFFFFFF, 0x696969,
    0xE3E3E3, 0x000000, 0xFFFFE1, 0x000000, 0x0066CC, 0xB9D1EA, 0xD7E4F2, 0x3399FF, 0xF0F0F0, 0xF7F7F7, 0xE9E9E9,
    0x000000, 0xF0F0F0, 0x000000, 0x646464, 0xA0A0A0, 0x0078D7, 0xFFFFFF, 0x282828};
// The one entry that the user's accent colour replaces; without an accent, the table's 0x0078D7
// stays.
constexpr int accent = 38;

gool::color classic_color(int index) {
    // The table ends at 40; an index outside it gives black.
    if (index < 0 || index >= int(std::size(classic_colors))) return {0, 0, 0};
    return gool::color::from_packed_rgb(classic_colors[index]);
}

int classic_metric(int length_keyword) {
    using enum html::length_keyword;
    switch (html::length_keyword(length_keyword)) {
        case system_scrollbar_height:
        case system_scrollbar_width: return 17;
        case system_small_icon_height:
        case system_small_icon_width: return 16;
        case system_border_width: return 1;
        case system_3d_border_width: return 2;
        case window_caption_height: return 23;
        case window_button_height: return 22;
        case window_button_width: return 36;
        case window_frame_width: return 4;
        default: return 10;
    }
}

std::string from_environment(const char* variable, const std::string& otherwise) {
    const char* value = std::getenv(variable);
    // A variable that is set but empty counts as not set.
    return value && *value ? value : otherwise;
}

// Of a file with lines like NAME="value"; empty when it isn't there.
std::string read_setting(const std::string& path, std::string_view name) {
    // A file that can't be opened leaves the stream failed, so the loop doesn't run at all.
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        // The equals sign must follow at once, or LANG would also match a line with LANGUAGE=. The
        // first line that matches wins.
        if (!line.starts_with(name) || line.size() == name.size() || line[name.size()] != '=') continue;
        std::string value = line.substr(name.size() + 1);
        std::erase(value, '"');
        return value;
    }
    return {};
}

// "en_US.UTF-8" as "en-US"; empty for the locales that have no language.
tool::ustring language_of(const char* locale) {
    tool::chars name = tool::chars(locale).chop('.').chop('@');
    // The encoding is cut off by now, so that "C.UTF-8" counts as "C".
    if (name == "C" || name == "POSIX") return {};
    tool::ustring language = tool::widen_ascii(name);
    language.replace_char('_', '-');
    return language;
}

// The first file with a usable LANG decides. One that is missing, or says only "C", is passed
// over, and the result is never empty.
tool::ustring read_system_language() {
    for (const char* file : {"/etc/locale.conf", "/etc/default/locale"}) {
        if (tool::ustring language = language_of(read_setting(file, "LANG").c_str()); !language.is_empty())
            return language;
    }
    return u"en-US";
}

class desktop_services final : public system_services {
public:
    gool::size screen_resolution() const override {
        const int ppi = options().screen_resolution;
        return {ppi, ppi};
    }
    gool::size screen_size() const override { return {1920, 1080}; }
    bool scales_by_resolution() const override { return true; }
    gool::color system_color(int index) const override {
        // Only the accent's index takes the lock of the look; the other colours come straight from
        // the table.
        const std::optional<gool::color> chosen = index == accent ? get_desktop_look().accent : std::nullopt;
        return chosen ? *chosen : classic_color(index);
    }
    int system_metric(int length_keyword) const override { return classic_metric(length_keyword); }
    bool uses_light_theme() const override { return !get_desktop_look().is_dark; }
    system_font default_font() const override { return {u"sans-serif", 9, 400, false}; }

    tool::ustring user_language() const override {
        // In the order in which POSIX lets one variable override the next. A value without a
        // language doesn't end the search: LC_ALL=C with LANG=de_DE.UTF-8 gives "de-DE".
        for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
            if (tool::ustring language = language_of(std::getenv(name)); !language.is_empty()) return language;
        }
        return system_language();
    }
    // Asked for whenever two texts are compared.
    tool::ustring system_language() const override {
        // Read once, at the first call; a later change to the files shows only after a restart.
        static const tool::ustring language = read_system_language();
        return language;
    }

    double monotonic_ms() const override {
        // The steady clock doesn't jump when the time of day is set, so differences between two
        // calls can be relied on. Its start means nothing.
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    int64_t unix_time_ms() const override {
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }
    int utc_offset_minutes(int64_t unix_ms) const override {
        // Whoever travels changes the zone. The system's file is looked at again after a second.
        static std::atomic<int64_t> last_look;
        // Whoever first stores a new second calls tzset(), and other calls within that second skip
        // it. localtime_r() alone needn't notice a changed zone. Relaxed order is enough, as no
        // other data depends on this number.
        if (const int64_t now = int64_t(monotonic_ms() / 1000);
            last_look.exchange(now, std::memory_order_relaxed) != now)
            tzset();
        std::time_t seconds = std::time_t(unix_ms / 1000);
        std::tm local{};
        localtime_r(&seconds, &local);
        // tm_gmtoff is in seconds east of UTC, for the given moment and not for now: 19800 becomes
        // 330, and a date in summer has summer time.
        return int(local.tm_gmtoff / 60);
    }

    tool::ustring folder_path(folder f) const override {
        const std::string home = tool::get_user_folder().c_str();
        // The user's own choice is in a file of the desktop; programs seldom have it in their environment.
        auto user_folder = [&](const char* variable, const char* otherwise) {
            const std::string settings =
                tool::get_user_folder("XDG_CONFIG_HOME", ".config").c_str() + std::string("/user-dirs.dirs");
            // The environment goes before the file. Either may be empty, which the check for a
            // leading slash catches.
            std::string path = from_environment(variable, read_setting(settings, variable));
            // The file has lines like XDG_MUSIC_DIR="$HOME/Music". The quotes are gone already,
            // and the five characters of $HOME give way to the home folder: "/home/user/Music".
            if (path.starts_with("$HOME")) path.replace(0, 5, home);
            // A path that isn't absolute is dropped for the usual folder in the home folder.
            return path.starts_with("/") ? path : home + otherwise;
        };
        std::error_code error;
        std::string path = [&]() -> std::string {
            switch (f) {
                case folder::home: return home;
                case folder::documents: return user_folder("XDG_DOCUMENTS_DIR", "/Documents");
                case folder::downloads: return user_folder("XDG_DOWNLOAD_DIR", "/Downloads");
                case folder::desktop: return user_folder("XDG_DESKTOP_DIR", "/Desktop");
                case folder::music: return user_folder("XDG_MUSIC_DIR", "/Music");
                case folder::pictures: return user_folder("XDG_PICTURES_DIR", "/Pictures");
                case folder::video: return user_folder("XDG_VIDEOS_DIR", "/Videos");
                case folder::app_data: return tool::get_user_folder("XDG_DATA_HOME", ".local/share").c_str();
                case folder::temporary: return from_environment("TMPDIR", "/tmp");
                // The link leads to the running program's file. With an error code given, a
                // failure yields an empty path instead of an exception.
                case folder::program: return std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
                case folder::applications: return "/usr/bin";
                case folder::root: return "/";
            }
            // Reached only by a number that is none of the enumerators, as each of them has a case
            // above.
            return {};
        }();
        return tool::text_of_file_name(path);
    }

    // True means that xdg-open was started, not that it found a program for the address.
    bool open(const tool::string& address) override {
        std::string program = "xdg-open", file(address.view());
        if (file.empty() || file[0] == '-') return false;  // it would be an option
        if (tool::names_file(address)) {
            file = tool::file_at(address).view();
            // Checked here because a failure of xdg-open itself would go unnoticed.
            if (access(file.c_str(), F_OK) != 0) return false;
        }
        // posix_spawnp() wants writable strings and a null at the end. The address is passed as
        // one argument and no shell reads it, so blanks and quotes need no escaping.
        char* arguments[] = {program.data(), file.data(), nullptr};
        // Kept in a variable, as the pointers made from it must stay valid until the program has
        // been started.
        std::vector<tool::string> variables = tool::all_variables();
        pid_t child;
        if (posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments, tool::pointers_to(variables).data()) != 0)
            return false;
        // Somebody has to collect the child's exit status, or it stays a zombie. A detached thread
        // does so without holding up the caller.
        std::thread([child] { waitpid(child, nullptr, 0); }).detach();
        return true;
    }
};

// Null stands for the desktop's services.
std::atomic<system_services*> in_use;

// Guards look, whose several fields have to be read and written together.
std::mutex look_lock;
desktop_look look;

}  // namespace

std::optional<folder> folder_by_name(tool::chars name) {
    static constexpr struct {
        std::string_view name;
        folder is;
    } names[] = {{"applications", folder::applications},
                 {"appdata", folder::app_data},
                 {"appData", folder::app_data},
                 {"USER_APPDATA", folder::app_data},
                 {"home", folder::home},
                 {"USER_HOME", folder::home},
                 {"desktop", folder::desktop},
                 {"downloads", folder::downloads},
                 {"DOWNLOADS", folder::downloads},
                 {"documents", folder::documents},
                 {"USER_DOCUMENTS", folder::documents},
                 {"music", folder::music},
                 {"videos", folder::video},
                 {"pictures", folder::pictures},
                 {"root", folder::root}};
    for (const auto& known : names) {
        // Upper and lower case count: "downloads" and "DOWNLOADS" are known, "Downloads" isn't.
        // The temporary folder and the program's have no name here.
        if (name.view() == known.name) return known.is;
    }
    return {};
}

system_services& system() {
    static desktop_services desktop;
    // Read once into a local, so that a set_system() on another thread can't turn it into null
    // between the test and the use.
    system_services* services = in_use;
    return services ? *services : desktop;
}

desktop_look get_desktop_look() {
    const std::lock_guard guard(look_lock);
    return look;
}

void set_desktop_look(const desktop_look& now) {
    const std::lock_guard guard(look_lock);
    look = now;
}

// Doesn't take ownership: the object must outlive its use here. Null brings back the desktop's
// services.
void set_system(system_services* services) { in_use = services; }

gool::color fixed_services::system_color(int index) const { return classic_color(index); }
int fixed_services::system_metric(int length_keyword) const { return classic_metric(length_keyword); }
// Made from the enumerator's number, so reordering folder changes the paths: downloads gives
// "/home/user/2".
tool::ustring fixed_services::folder_path(folder f) const { return tool::wformat("/home/user/%d", int(f)); }

}  // namespace platform

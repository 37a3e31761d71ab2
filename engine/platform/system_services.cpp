#include "platform/system_services.h"

#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "style/length.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <ctime>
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
    0xE3E3E3, 0x000000, 0xFFFFE1, 0x000000, 0x0066CC, 0xB9D1EA, 0xD7E4F2, 0x3399FF, 0xF0F0F0, 0xC8C8C8, 0xE3E3E3,
    0x000000, 0x3399FF, 0xFFFFFF, 0x646464, 0xE3E3E3, 0x0078D7, 0xFFFFFF, 0xFFFFFF};

gool::color classic_color(int index) {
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

class desktop_services final : public system_services {
public:
    gool::size screen_resolution() const override { return {96, 96}; }
    gool::size screen_size() const override { return {1920, 1080}; }
    bool scales_by_resolution() const override { return true; }
    gool::color system_color(int index) const override { return classic_color(index); }
    int system_metric(int length_keyword) const override { return classic_metric(length_keyword); }
    bool uses_light_theme() const override { return true; }
    system_font default_font() const override { return {u"sans-serif", 9, 400, false}; }

    tool::ustring user_language() const override {
        for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
            tool::string locale(std::getenv(name));
            if (locale.is_empty() || locale == "C" || locale == "POSIX" || locale.to_slice().starts_with("C."))
                continue;
            tool::ustring language = tool::widen_ascii(locale.to_slice().chop('.'));
            language.replace_char('_', '-');
            return language;
        }
        return u"en-US";
    }

    double monotonic_ms() const override {
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
    }
    int64_t unix_time_ms() const override {
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }
    int utc_offset_minutes(int64_t unix_ms) const override {
        std::time_t seconds = std::time_t(unix_ms / 1000);
        std::tm local{};
        localtime_r(&seconds, &local);
        return int(local.tm_gmtoff / 60);
    }

    tool::ustring folder_path(folder f) const override {
        auto named = [](const char* variable, std::string otherwise) {
            const char* path = std::getenv(variable);
            return tool::utf8::to_wide_string(tool::chars(path && *path ? std::string(path) : otherwise));
        };
        const char* home_path = std::getenv("HOME");
        std::string home = home_path ? home_path : "/";
        switch (f) {
            case folder::home: return named("HOME", "/");
            case folder::documents: return named("XDG_DOCUMENTS_DIR", home + "/Documents");
            case folder::downloads: return named("XDG_DOWNLOAD_DIR", home + "/Downloads");
            case folder::desktop: return named("XDG_DESKTOP_DIR", home + "/Desktop");
            case folder::music: return named("XDG_MUSIC_DIR", home + "/Music");
            case folder::pictures: return named("XDG_PICTURES_DIR", home + "/Pictures");
            case folder::video: return named("XDG_VIDEOS_DIR", home + "/Videos");
            case folder::app_data: return named("XDG_DATA_HOME", home + "/.local/share");
            case folder::temporary: return named("TMPDIR", "/tmp");
            case folder::program: return u"/usr/bin";
        }
        return {};
    }

    bool open(const tool::string& address) override {
        std::string program = "xdg-open", file(address.view());
        if (file.empty() || file[0] == '-') return false;  // it would be an option
        char* arguments[] = {program.data(), file.data(), nullptr};
        pid_t child;
        if (posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments, environ) != 0) return false;
        std::thread([child] { waitpid(child, nullptr, 0); }).detach();
        return true;
    }
};

std::atomic<system_services*> in_use;

}  // namespace

system_services& system() {
    static desktop_services desktop;
    system_services* services = in_use;
    return services ? *services : desktop;
}

void set_system(system_services* services) { in_use = services; }

gool::color fixed_services::system_color(int index) const { return classic_color(index); }
int fixed_services::system_metric(int length_keyword) const { return classic_metric(length_keyword); }
tool::ustring fixed_services::folder_path(folder f) const { return tool::wformat("/home/user/%d", int(f)); }

}  // namespace platform

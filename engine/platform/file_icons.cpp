/*
 * Finds the desktop's icon for a file in three steps: the file becomes a content type, GLib turns
 * that into a list of icon names, and the folders of the icon themes are searched for these.
 * Themes and finished pictures are kept in maps that have no lock, so calls belong on one thread.
 * Choosing another theme empties both maps. The search goes through the chosen theme and what it
 * inherits, and then through hicolor.
 */
#include "platform/file_icons.h"

#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "graphics/decoded_image.h"
#include "platform/dbus/glib.h"
#include "platform/file_thumbnails.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <vector>

namespace platform {

namespace {

namespace fs = std::filesystem;

// ---- What a file is

std::string type_of(const std::string& path, bool by_name_alone) {
    std::error_code ignored;
    // With the type none, both checks below fail, and the disk isn't touched.
    const fs::file_status status = by_name_alone ? fs::file_status(fs::file_type::none) : fs::status(path, ignored);
    if (fs::is_directory(status) || path == "." || path == ".." || path.ends_with('/')) return "inode/directory";
    std::string start;
    if (fs::is_regular_file(status)) {
        // The guess uses the name and the first bytes together. A shorter file gives what it has;
        // an empty or unreadable one leaves the name alone to decide.
        constexpr size_t enough = 1024;
        start.resize(enough);
        std::ifstream file(path, std::ios::binary);
        file.read(start.data(), std::streamsize(enough));
        start.resize(size_t(file.gcount()));
    }
    const dbus::glib_functions& g = dbus::glib();
    const auto* data = start.empty() ? nullptr : reinterpret_cast<const guchar*>(start.data());
    char* type = g.g_content_type_guess(fs::path(path).filename().c_str(), data, start.size(), nullptr);
    const std::string answer = type ? type : "";
    g.g_free(type);
    return answer;
}

// The most exact one first.
std::vector<std::string> icon_names_of(const std::string& type) {
    std::vector<std::string> names;
    const dbus::glib_functions& g = dbus::glib();
    GIcon* icon = g.g_content_type_get_icon(type.c_str());
    if (!icon) return names;
    for (const char* const* name = g.g_themed_icon_get_names(reinterpret_cast<GThemedIcon*>(icon)); name && *name;
         ++name)
        names.emplace_back(*name);
    // The array of names belongs to the icon, so they are copied before it is released.
    g.g_object_unref(icon);
    return names;
}

// ---- Themes: folders of icons, each for one size or a range of them

std::vector<fs::path> icon_folders() {
    // The user's own folders come first, and so win over the shared ones.
    std::vector<fs::path> all = {fs::path(tool::get_user_folder("XDG_DATA_HOME", ".local/share").c_str()) / "icons",
                                 fs::path(tool::get_user_folder().c_str()) / ".icons"};
    const char* of_all = std::getenv("XDG_DATA_DIRS");
    std::string shared = of_all && *of_all ? of_all : "/usr/local/share:/usr/share";
    // The loop takes what stands before each colon; this one lets it reach the last entry, too.
    shared += ':';
    for (size_t colon; (colon = shared.find(':')) != shared.npos; shared.erase(0, colon + 1))
        all.push_back(shared.substr(0, colon) + "/icons");
    return all;
}

struct icon_folder {
    std::string name;
    int size = 0, least = 0, most = 0, scale = 1;

    // In pixels, and 0 within the range. For a folder of 32 to 64 at scale 1, 48 gives 0, 24 gives
    // 8 and 100 gives 36.
    int distance(int wanted) const { return std::max({least * scale - wanted, wanted - most * scale, 0}); }
};

struct icon_theme {
    std::vector<icon_folder> folders;
    std::vector<std::string> inherited;
};

// The first root that has an index.theme describes the theme, while load_icon() looks for the
// pictures under every root.
std::optional<icon_theme> read_theme(const std::string& name) {
    for (const fs::path& root : icon_folders()) {
        std::ifstream file(root / name / "index.theme");
        if (!file) continue;
        icon_theme theme;
        for (std::string line; std::getline(file, line);) {
            const size_t equals = line.find('=');
            const std::string key = line.substr(0, equals), value = equals == line.npos ? "" : line.substr(equals + 1);
            // Every section becomes a folder, also the one that describes the theme itself.
            // Without a Size line it keeps size 0, and find_in_theme() passes over it.
            if (line.starts_with('[')) theme.folders.push_back({line.substr(1, line.find(']') - 1)});
            if (theme.folders.empty() || value.empty()) continue;
            icon_folder& now = theme.folders.back();
            const int number = std::atoi(value.c_str());
            // Size fills in the limits that aren't given. Size=48, MinSize=32 and MaxSize=64 make
            // a range of 32 to 64, in whatever order they stand.
            if (key == "Size")
                now.size = number, now.least = now.least ? now.least : number, now.most = std::max(now.most, number);
            if (key == "MinSize") now.least = number;
            if (key == "MaxSize") now.most = number;
            if (key == "Scale") now.scale = std::max(1, number);
            if (key != "Inherits") continue;
            std::string rest = value + ",";
            for (size_t comma; (comma = rest.find(',')) != rest.npos; rest.erase(0, comma + 1))
                theme.inherited.push_back(rest.substr(0, comma));
        }
        return theme;
    }
    return {};
}

tool::string chosen_theme = "Adwaita";
std::map<std::string, std::optional<icon_theme>> themes;
std::map<std::pair<std::string, int>, tool::handle<gool::image>> icons;  // by type and size

// A theme that wasn't found is kept as well, so the disk is searched for it once. The reference
// stays valid while more themes are added, as a std::map doesn't move its elements;
// find_in_theme() relies on this when it calls itself.
const std::optional<icon_theme>& theme_of(const std::string& name) {
    const auto known = themes.find(name);
    return known != themes.end() ? known->second : themes[name] = read_theme(name);
}

// Drawings are drawn at the size that is wanted, and pictures of a larger one are made smaller.
tool::handle<gool::image> fit(const tool::handle<gool::image>& icon, int size) {
    if (!icon->is_bitmap()) return icon->get_bitmap(nullptr, {size, size});
    const gool::size own = icon->get_size();
    return std::max(own.width, own.height) > size ? shrink(static_cast<const gool::bitmap&>(*icon), size) : icon;
}

tool::handle<gool::image> load_icon(const std::string& theme, const icon_folder& folder, const std::string& name,
                                    int size) {
    for (const fs::path& root : icon_folders()) {
        for (const char* ending : {".png", ".svg"}) {
            const fs::path path = root / theme / folder.name / (name + ending);
            std::ifstream file(path, std::ios::binary);
            const std::string bytes((std::istreambuf_iterator<char>(file)), {});
            // A missing file reads as empty. One that can't be decoded is passed over in the same
            // way, and the next ending or root gets its turn.
            if (bytes.empty()) continue;
            const tool::bytes data(reinterpret_cast<const tool::byte*>(bytes.data()), bytes.size());
            if (auto image = gool::decode_image(data, path.c_str())) return fit(image, size);
        }
    }
    return nullptr;
}

tool::handle<gool::image> find_in_theme(const std::string& name, const std::vector<std::string>& icon_names, int size,
                                        std::vector<std::string>& visited) {
    // Themes may inherit from each other in a circle, or the same one twice. Each is searched once
    // for a picture, which also ends the recursion.
    if (std::find(visited.begin(), visited.end(), name) != visited.end()) return nullptr;
    visited.push_back(name);
    const std::optional<icon_theme>& theme = theme_of(name);
    if (!theme) return nullptr;
    // A copy, since the order depends on the size that is wanted, and the kept theme serves all
    // sizes.
    std::vector<icon_folder> folders = theme->folders;
    std::sort(folders.begin(), folders.end(), [&](const icon_folder& a, const icon_folder& b) {
        // The nearest folder first, and of two equally near the one with the smaller size: for 48,
        // a folder of 32 and one of 64 are both 16 away, and 32 goes first.
        return std::pair(a.distance(size), a.size) < std::pair(b.distance(size), b.size);
    });
    // The name counts more than the size: an exact name in a distant folder is taken before a more
    // general one in a folder that fits.
    for (const std::string& icon : icon_names) {
        for (const icon_folder& folder : folders) {
            if (!folder.size) continue;
            if (auto found = load_icon(name, folder, icon, size)) return found;
        }
    }
    // Inherited themes are asked after all names have failed here, each with its own ancestors
    // before the next.
    for (const std::string& above : theme->inherited) {
        if (auto found = find_in_theme(above, icon_names, size, visited)) return found;
    }
    return nullptr;
}

}  // namespace

void set_icon_theme(const tool::string& name) {
    chosen_theme = name;
    // The pictures came from the old theme, and reading the themes again also picks up changes on
    // the disk.
    themes.clear();
    icons.clear();
}
const tool::string& get_icon_theme() { return chosen_theme; }

tool::handle<gool::image> find_file_icon(const tool::ustring& path, bool by_name_alone, int size) {
    if (!dbus::glib().are_there()) return nullptr;
    const std::string type = type_of(tool::file_name_of_text(path).c_str(), by_name_alone);
    const auto key = std::pair(type, size);
    if (const auto known = icons.find(key); known != icons.end()) return known->second;
    const std::vector<std::string> names = icon_names_of(type);
    std::vector<std::string> visited;
    tool::handle<gool::image> found = find_in_theme(chosen_theme.c_str(), names, size, visited);
    // The same list of visited themes is passed on, so if the chosen theme inherits hicolor, it
    // isn't searched again.
    if (!found) found = find_in_theme("hicolor", names, size, visited);
    // Null is kept, too: a type without an icon costs one search per size until the theme is set
    // again.
    return icons[key] = found;
}

}  // namespace platform

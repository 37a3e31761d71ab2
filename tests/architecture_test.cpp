// Who may include whom: docs/architecture.md tells why.
#include "source_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

namespace {

using names = std::set<std::string>;

// Maps a room, a folder under engine, to the rooms whose headers it may include. A room's right to
// its own headers is not listed, as the test grants it anyway. A new folder needs an entry here:
// without one, its files are skipped and including it is allowed to everybody.
const std::map<std::string, names> may_include = {
    {"foundation", {}},
    {"graphics", {"foundation"}},
    {"dom", {"foundation", "graphics", "css", "style"}},
    {"css", {"foundation", "graphics", "dom", "style"}},
    {"style", {"foundation", "graphics", "dom", "css"}},
    {"layout", {"foundation", "graphics", "dom", "css", "style"}},
    {"view", {"foundation", "graphics", "dom", "css", "style", "layout", "net", "platform"}},
    {"net", {"foundation", "graphics", "dom", "css", "style", "layout", "view", "platform"}},
    {"controls", {"foundation", "graphics", "dom", "css", "style", "layout", "view", "net", "platform"}},
    {"platform", {"foundation", "graphics", "dom", "css", "style", "layout", "view", "net", "controls", "script"}},
    {"storage", {"foundation"}},
    {"script",
     {"foundation", "graphics", "dom", "css", "style", "layout", "view", "net", "controls", "platform", "storage"}},
    {"api",
     {"foundation", "graphics", "dom", "css", "style", "layout", "view", "net", "controls", "platform", "script"}},
};

// The headers in which the rooms say what they offer each other.
const names shared_base = {
    "layout/layout_record.h",
    "layout/layout_flow.h",
    "layout/used_sizes.h",
    "layout/spring_distribution.h",
    "view/view.h",
    "view/awaited_files.h",
    "view/page_rights.h",
    "view/own_fonts.h",
    "view/request_rights.h",
    "view/file_types.h",
    "view/saved_pages.h",
    "view/popups/popups.h",
    "view/scrolling/scroll_context.h",
    "view/accessibility/notices.h",
    "view/events/event_records.h",
    "view/events/behavior.h",
    "net/request.h",
    "platform/application.h",
    "platform/system_services.h",
    "style/length.h",
    "dom/element.h",
    "dom/node.h",
    "style/computed_style.h",
    "style/color_value.h",
    "api/fenlow_assets.h",
    "api/fenlow_records.h",
    "api/fenlow_video.h",
};

TEST(Architecture, RoomsIncludeOnlyWhatTheyMay) {
    // Matches quoted includes that name a folder, at the very start of a line. System headers in
    // angle brackets and names without a folder are left alone.
    const std::regex include(R"re(^#include "(\w+)/([^"]+)")re");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SOURCE_FOLDER "/engine")) {
        std::string path = std::filesystem::relative(entry.path(), SOURCE_FOLDER "/engine");
        // The room is what stands before the first slash: dom/element.h belongs to dom. A file
        // directly in engine has no slash, so its whole name becomes the room, which the map does
        // not contain, and it is skipped.
        std::string room = path.substr(0, path.find('/'));
        if (!may_include.contains(room) || !std::regex_search(path, std::regex(R"(\.(h|cpp)$)"))) continue;
        std::ifstream file(entry.path());
        std::smatch found;
        int line_no = 0;
        for (std::string line; std::getline(file, line);) {
            ++line_no;
            if (!std::regex_search(line, found, include)) continue;
            std::string other = found[1], header = other + "/" + found[2].str();
            // Four ways to be allowed: the same room, a room on the list, a shared header, or a
            // folder the map does not know. A file in style may thus include view/view.h, though
            // view is not on its list, but not another header of view that shared_base lacks.
            bool allowed = other == room || may_include.at(room).contains(other) || shared_base.contains(header) ||
                           !may_include.contains(other);
            EXPECT_TRUE(allowed) << path << ":" << line_no << " includes " << header;
        }
    }
}

// Data never goes back, but for these. Whoever takes some of them away lowers the number.
TEST(Architecture, EarlyRoomsHardlyAskTheView) {
    // Adds one for each line that begins with an include from view, shared headers among them, so
    // what the previous test allows still counts here.
    int count = 0;
    for (const char* room : {"dom", "css", "style"}) {
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(SOURCE_FOLDER "/engine/" + std::string(room))) {
            std::ifstream file(entry.path());
            for (std::string line; std::getline(file, line);) count += line.starts_with("#include \"view/");
        }
    }
    // An upper bound: removing an include does not fail the test, but until the number is lowered
    // by hand, a new one may take its place.
    EXPECT_LE(count, 16);
}

// Newcomers follow them.
TEST(Architecture, CommentsNameFilesThatExist) {
    // The extension must follow letters, digits, underscores and slashes. A word boundary also
    // lies after a slash, so a comment naming tests/api/host_view.h is read as api/host_view.h and
    // looked for in engine.
    const std::regex name(
        R"(\b(?:foundation|graphics|dom|css|style|layout|view|controls|platform|net|storage|script|api)/[\w/]+\.(?:h|cpp)\b)");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SOURCE_FOLDER "/engine")) {
        if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) {
            // Searches from the first double slash to the end of the line. That slash may also
            // stand inside a string; block comments are not looked at.
            const size_t comment = line.find("//");
            if (comment == line.npos) continue;
            for (std::sregex_iterator m(line.begin() + long(comment), line.end(), name), end; m != end; ++m)
                EXPECT_TRUE(std::filesystem::exists(SOURCE_FOLDER "/engine/" + m->str()))
                    << entry.path() << ": " << m->str();
        }
    }
}

// A host sets the language of the C library: then these read "1.5" as 1, and make "İ" of "i".
TEST(Architecture, NumbersAndLettersFollowNoLanguage) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(SOURCE_FOLDER "/engine")) {
        if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
        std::ifstream file(entry.path());
        // The file is searched as plain text, so one of these names with its bracket counts in a
        // comment or a string too.
        const std::string text((std::istreambuf_iterator<char>(file)), {});
        for (const char* name : {"atof(", "strtod(", "strtof(", "std::stod(", "std::stof(", "toupper(", "tolower(",
                                 "isalpha(", "isalnum(", "isspace("}) {
            // Goes on while the hit is the tail of a longer name: in my_atof( the character before
            // is an underscore, so the search resumes one further on. In std::tolower( it is a
            // colon, so that is reported. If only longer names are found, at ends as npos and the
            // check passes.
            size_t at = text.find(name);  // not as a part of another name
            while (at != text.npos && (std::isalnum(text[at - 1]) || text[at - 1] == '_')) at = text.find(name, at + 1);
            EXPECT_EQ(at, text.npos) << entry.path() << " calls " << name << ")";
        }
    }
}

}  // namespace

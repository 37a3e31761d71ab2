/*
 * Looks up, gathers and stores answers as text, in one file per set of circumstances. The
 * constructor reads that file and takes it over only if the recorded sources still have the states
 * written beside them; otherwise it starts empty. From then on find() and add() work on the map in
 * memory, come_from() records the sources if nothing was taken over, and keep() writes it all out
 * for the next program. An empty path_ or sources_ makes keep() do nothing.
 */
#include "graphics/skia/font_answers.h"

#include "foundation/mapped_file.h"
#include "foundation/system_environment.h"

#include <sys/stat.h>
#include <unistd.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <set>
#include <string_view>

namespace xskia {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view first_line = "fonts 1\n", last_line = "end\n";
constexpr const char* had_more_questions = "had more questions";

std::string variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

fs::path user_folder(const char* name, const char* usual) { return tool::get_user_folder(name, usual).c_str(); }

// Fontconfig's rules may ask for each of these.
std::string name_of_circumstances() {
    std::error_code none;
    std::string all =
        fs::read_symlink("/proc/self/exe", none).filename().string() + '\n' + std::to_string(FcGetVersion());
    for (const char* name : {"FONTCONFIG_FILE", "FONTCONFIG_PATH", "HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME",
                             "FC_LANG", "LC_ALL", "LC_CTYPE", "LANG", "XDG_CURRENT_DESKTOP"})
        all += '\n' + variable(name);
    return std::to_string(std::hash<std::string>()(all));  // the same in every process
}

// Nobody else's folder, and none that a program with the rights of another user would write to.
fs::path file_for_answers() {
    const fs::path cache = user_folder("XDG_CACHE_HOME", ".cache");
    struct stat about{};
    // A folder that doesn't exist yet passes, since keep() makes it.
    const bool is_own = cache.is_absolute() && (::stat(cache.c_str(), &about) || about.st_uid == ::geteuid());
    if (!is_own || ::getuid() != ::geteuid() || !variable("FONTCONFIG_SYSROOT").empty()) return {};
    return cache / "fenlow" / ("fonts-" + name_of_circumstances());
}

// Changes whenever somebody writes to a file, puts another one in its place, or adds something to a folder.
std::string state_of(const std::string& path, const timespec* since = nullptr) {
    struct stat about{};
    // A missing path has a state, too, so that a file that appears there later makes the answers
    // invalid.
    if (::stat(path.c_str(), &about)) return "none";
    const timespec& changed = about.st_ctim;
    // Empty when the change is not older than since: the rules may have been read before it, and
    // old answers would be filed under the new state.
    if (since && std::pair(changed.tv_sec, changed.tv_nsec) >= std::pair(since->tv_sec, since->tv_nsec)) return {};
    return std::to_string(about.st_ino) + '.' + std::to_string(changed.tv_sec) + '.' + std::to_string(changed.tv_nsec);
}

std::string_view take_line(std::string_view& text) {
    const size_t length = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, length);
    text.remove_prefix(std::min(length + 1, text.size()));
    return line;
}

void add_paths(std::set<std::string>& paths, FcStrList* list) {
    if (!list) return;
    while (const FcChar8* path = FcStrListNext(list)) paths.emplace(reinterpret_cast<const char*>(path));
    FcStrListDone(list);
}

}  // namespace

font_answers::font_answers() : path_(file_for_answers()) {
    std::string text;
    auto resize = [&text](size_t size) { return text.resize(size), reinterpret_cast<tool::byte*>(text.data()); };
    if (!tool::read_file(path_.c_str(), resize).error) read(text);
}

// A question and its answer are two lines, after the sources and an empty one.
void font_answers::read(const std::string& text) {
    std::string_view rest = text;
    // The last line is written last, so a file that was cut short is left alone.
    if (!rest.starts_with(first_line) || !rest.ends_with(last_line)) return;
    rest = rest.substr(first_line.size(), rest.size() - first_line.size() - last_line.size());
    // Up to the empty line, with the break of the last source but without the empty line itself.
    const std::string_view sources = rest.substr(0, rest.find("\n\n") + 1);
    for (std::string_view left = sources; !left.empty();) {
        const std::string_view line = take_line(left);
        // States have no spaces but paths may, so the first space divides them.
        const size_t space = std::min(line.find(' '), line.size() - 1);
        if (state_of(std::string(line.substr(space + 1))) != line.substr(0, space)) return;
    }
    sources_ = sources;
    rest.remove_prefix(std::min(sources.size() + 1, rest.size()));
    is_known_ = true;
    while (!rest.empty()) {
        const std::string_view question = take_line(rest);
        answers_.emplace(question, take_line(rest));
    }
    // The mark is stored as a question with an empty answer; it must not stay among the real ones.
    was_short_ = answers_.erase(had_more_questions);
}

const std::string* font_answers::find(const std::string& question) const {
    const auto found = answers_.find(question);
    return found == answers_.end() ? nullptr : &found->second;
}

void font_answers::add(const std::string& question, const std::string& answer) {
    constexpr size_t most = 500, longest = 1000;  // pages may ask for anything
    // Set when a valid file lacked this question. It comes before the limits, so a question too
    // long to store counts as well.
    is_short_ = is_known_;
    if (answers_.size() >= most || question.size() + answer.size() > longest) return;
    // A line break would shift all questions and answers behind it in the file.
    if (question.find('\n') != question.npos || answer.find('\n') != answer.npos) return;
    is_changed_ = answers_.try_emplace(question, answer).second || is_changed_;
}

void font_answers::come_from(FcConfig* config, const timespec& since) {
    if (is_known_) return;  // if they have changed since, the next program sees that
    std::set<std::string> paths;
    for (auto* list : {FcConfigGetConfigFiles, FcConfigGetConfigDirs, FcConfigGetFontDirs})
        add_paths(paths, list(config));
    // Where more rules may appear.
    if (FcChar8* file = FcConfigGetFilename(config, nullptr)) {
        paths.insert(fs::path(reinterpret_cast<char*>(file)).parent_path());
        FcStrFree(file);
    }
    for (const char* name : {".fonts.conf", ".fonts.conf.d"})
        paths.insert(fs::path(tool::get_user_folder().c_str()) / name);
    paths.insert(user_folder("XDG_CONFIG_HOME", ".config") / "fontconfig");
    sources_.clear();
    for (const std::string& path : paths) {
        const std::string state = state_of(path, &since);
        // One source in doubt means that nothing is kept: the cleared path_ stops keep().
        if (state.empty() || path.find('\n') != path.npos) return path_.clear();
        sources_ += state + ' ' + path + '\n';
    }
}

void font_answers::keep() {
    // Also writes when only the shortness differs: if the last program lacked answers and this one
    // did not, the mark has to go, so that were_enough() holds next time.
    if (path_.empty() || sources_.empty() || (!is_changed_ && is_short_ == was_short_)) return;
    const fs::path folder = fs::path(path_).parent_path();
    ::mkdir(folder.parent_path().c_str(), 0700);
    ::mkdir(folder.c_str(), 0700);
    // Written aside under a name of this process and then renamed, so that readers find the old
    // file or the whole new one.
    const std::string fresh = path_ + '.' + std::to_string(::getpid());
    std::ofstream file(fresh, std::ios::binary);
    file << first_line << sources_ << '\n';
    if (is_short_) file << had_more_questions << "\n\n";
    for (const auto& [question, answer] : answers_) file << question << '\n' << answer << '\n';
    file << last_line;
    // Closing writes out what is still buffered, so a failure there shows in the stream before the
    // rename is decided.
    file.close();
    if (!file || ::rename(fresh.c_str(), path_.c_str())) ::unlink(fresh.c_str());
    is_changed_ = false, was_short_ = is_short_;
}

}  // namespace xskia

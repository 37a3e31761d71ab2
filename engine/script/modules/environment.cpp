// The modules "@env" and "@process": the machine and its user, known folders, programs to start, and the running one.
#include "dom/document.h"
#include "foundation/environment_variables.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "platform/engine_options.h"
#include "platform/system_services.h"
#include "script/document_context.h"
#include "script/modules/system_modules.h"
#include "script/uv/file_work.h"
#include "script/uv/processes.h"
#include "script/uv/system_information.h"

#include <mntent.h>
#include <pwd.h>
#include <unistd.h>
#include <cerrno>
#include <set>

namespace qjs {

namespace {

using tool::ustring;

// ---- The machine and its user. Strangers learn neither who that is nor where the files lie.

bool may_know_user(const xcontext& c) { return c.page().is_trusted(); }

// One call yields both parts; this function and the next each keep one and drop the other.
ustring language() {
    ustring language, country;
    tool::get_user_language(language, country);
    return language;
}
ustring country() {
    ustring language, country;
    tool::get_user_language(language, country);
    return country;
}
// getpwuid answers with static storage that a later call may overwrite, so the name is returned as
// a string of its own. It gives null for a user without an entry, which reads as "" just as for a
// page that may not know.
tool::string user_name(const xcontext& c) {
    const passwd* user = may_know_user(c) ? getpwuid(getuid()) : nullptr;
    return user ? user->pw_name : "";
}
ustring machine_name(const xcontext& c) { return may_know_user(c) ? tool::get_computer_name() : ustring(); }
ustring domain_name(const xcontext& c) { return may_know_user(c) ? tool::get_computer_name(true) : ustring(); }

// ---- Folders

ustring in_folder(ustring folder, ustring relative) {
    // Programs for other systems write "notes\notes.db". No name that somebody has sent leads out of the folder by that.
    if (relative.to_slice().index_of(u"..") < 0) relative.replace_char(u'\\', u'/');
    // One slash is added only if neither side brings one: "/home/u" and "notes/a" become
    // "/home/u/notes/a". With an empty `relative` the folder itself comes back, closed by a slash,
    // as "/home/u/".
    const bool has_slash = folder.to_slice().ends_with(u"/") || relative.to_slice().starts_with(u"/");
    if (!has_slash) folder += u'/';
    return relative.is_empty() ? folder : tool::get_full_path(folder + relative);
}

// One leading slash is dropped, so that "/a" and "a" name the same file below the home folder.
ustring home(const xcontext& c, ustring relative) {
    c.page().require_trust();
    // Only a view, which `relative` has to outlive.
    const tool::wchars inside = relative;
    return in_folder(tool::get_home_path({}), inside.starts_with(u"/") ? inside.skip(1) : inside);
}
// The trust is checked before the name, so a page without it gets the same error for known and
// unknown folders.
ustring path(const xcontext& c, tool::string name, ustring relative) {
    c.page().require_trust();
    const std::optional<platform::folder> known = platform::folder_by_name(name);
    if (!known) throw om::type_error("#" + name + " is not a valid name");
    return in_folder(platform::system().folder_path(*known), relative);
}
// The two functions for URLs leave the check of trust to home() and path(), and must keep calling
// them for it.
tool::string home_url(const xcontext& c, ustring relative) { return tool::url::path_to_file_url(home(c, relative)); }
tool::string path_url(const xcontext& c, tool::string name, ustring relative) {
    return tool::url::path_to_file_url(path(c, name, relative));
}

// The file systems that hold files, and not the system's own tables.
hvalue drives(const xcontext& c) {
    c.page().require_trust();
    constexpr int local_drive = 7;
    hvalue all(new_array(c));
    // If the table can't be opened, this is null: the loop below ends before its first round and
    // the script gets an empty array.
    FILE* table = setmntent("/proc/self/mounts", "r");
    std::set<std::string> devices;  // some show at several places
    for (int count = 0; const mntent* one = table ? getmntent(table) : nullptr;) {
        // Both are views into storage that the next getmntent reuses. What is kept beyond the
        // round must be a copy, which is why the set holds std::string.
        const std::string_view device = one->mnt_fsname, place = one->mnt_dir;
        // "/dev/sda1" passes by its slash and "server:/export" by its colon, while "proc" and
        // "tmpfs" fail. The root counts whatever its device is called, as in a container where
        // that is "overlay".
        const bool is_real = device.starts_with('/') || device.find(':') != device.npos || place == "/";
        // A device is noted only once it counts as real, and its first place in the table wins: if
        // it is mounted at "/" and then at "/data", only "/" is listed.
        if (!is_real || !devices.emplace(device).second) continue;
        hvalue drive(JS_NewObject(c));
        // Defining a property takes over the new value, so it needs no release here.
        JS_DefinePropertyValueStr(c, drive.get(), "name", make_string_utf8(c, place), JS_PROP_C_W_E);
        JS_DefinePropertyValueStr(c, drive.get(), "type", JS_NewInt32(c, local_drive), JS_PROP_C_W_E);
        // The count rises only for entries that are kept, which leaves no gaps in the array.
        add_item(c, all.get(), count++, drive.release());
    }
    if (table) endmntent(table);
    return all;
}

// ---- Programs

// Those of the network only where the host says so.
bool may_use_programs(const xcontext& c) {
    // Without a document there is no address to judge by, so that the page must be the bootstrap
    // one. With a document, it has to be both local and trusted, unless the host has switched the
    // feature on.
    if (!c.document()) return c.page().is_bootstrap();
    const bool is_here = !c.document()->is_remote() && c.page().is_trusted();
    return is_here || c.has_feature(platform::engine_options::system_information);
}
void require_programs(const xcontext& c) {
    if (!may_use_programs(c)) throw om::type_error("operation disabled");
}

// The first item is the program and the others its arguments. They go on as they are, without the
// splitting at blanks that launch() does.
int exec(const xcontext& c, rest<tool::ustring> command) {
    require_programs(c);
    if (command.empty()) throw om::type_error("no executable name");
    return start_program(c, command);
}

// With parameters, the file is a program. Double quotes keep a parameter with blanks together.
bool launch(const xcontext& c, ustring file, ustring parameters) {
    require_programs(c);
    if (file.is_empty()) return false;
    // Without parameters the system's services open the file, and the answer is theirs.
    if (parameters.is_empty()) return platform::system().open(tool::utf8::from_wchars(file));
    std::vector<ustring> command{file};
    // A new parameter starts with the first sign after blanks, even if that is a quote. So -t "a
    // b" "" gives three of them: -t, then a b, then an empty one. Several blanks in a row add
    // nothing, and a quote that is never closed reaches to the end. As is_between starts as true,
    // the first sign doesn't get appended to the file's name.
    bool is_quoted = false, is_between = true;
    for (char16_t sign : parameters) {
        if (sign == u'"') is_quoted = !is_quoted;
        const bool ends = sign == u' ' && !is_quoted;
        if (!ends && std::exchange(is_between, false)) command.emplace_back();
        is_between = ends;
        if (!ends && sign != u'"') command.back() += sign;
    }
    return start_program(c, command) == 0;
}

// ---- Variables and arguments: programs are given secrets in them

ustring variable(const xcontext& c, tool::string name, JSValueConst value) {
    // The second argument chooses what happens: undefined reads, null removes, a string sets.
    // Reading needs the permission too.
    require_programs(c);
    // A variable that isn't set reads as "", like one that is set to nothing.
    if (is_undefined(value)) return tool::text_of_file_name(tool::get_variable(name).value_or(""));
    // Numbers and objects are refused rather than converted.
    if (!JS_IsNull(value) && !JS_IsString(value)) throw om::type_error("string expected");
    JS_IsNull(value) ? tool::remove_variable(name)
                     : void(tool::set_variable(name, text_for_system(to_wstring(c, value))));
    return {};
}

// Serves as a method of "@env" and as the getter `argv` of "@process". Without permission it gives
// an empty list instead of throwing, so that merely reading the property does no harm to a script.
std::vector<tool::string> arguments(const xcontext& c) {
    if (!may_use_programs(c)) return {};
    const std::vector<std::string>& all = platform::options().arguments;
    return {all.begin(), all.end()};
}

constinit const auto environment_rows =
    functions(method<language>("language", 0), method<country>("country", 0), method<user_name>("userName", 0),
              method<machine_name>("machineName", 0), method<domain_name>("domainName", 0), constant("OS", "Linux"),
              constant("PLATFORM", "Linux"), constant("DEVICE", "desktop"), constant("CPU", "X64"),
              method<launch>("launch", 2), method<exec>("exec", 1), method<home>("home", 1),
              method<home_url>("homeURL", 1), method<path>("path", 2), method<path_url>("pathURL", 2),
              method<variable>("variable", 2), method<arguments>("arguments", 0), method<drives>("drives", 0));

// ---- The module "@process" describes the running one

tool::string title(const xcontext& c) {
    // The long name is the one that the program was started by, with its folders if there were
    // any; the short one has no folders and so doesn't tell where the program lies.
    return may_know_user(c) ? program_invocation_name : program_invocation_short_name;
}
ustring working_folder(const xcontext& c) { return may_know_user(c) ? current_folder() : ustring(); }
const char* browser() { return "fenlow"; }
// Each read makes a new object. It stays empty without permission, as for the arguments, while
// variable() throws.
hvalue variables(const xcontext& c) {
    hvalue all(JS_NewObject(c));
    return may_use_programs(c) ? with_variables(c, std::move(all)) : all;
}
int process_id() { return getpid(); }

// For getters only, which have no setter beside them: scripts can list the properties and redefine
// them, but not assign to them.
constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;
constinit const auto process_rows =
    functions(getter<title>("title", visible), getter<browser>("browser", visible), getter<variables>("env", visible),
              getter<arguments>("argv", visible), getter<process_id>("pid", visible), method<working_folder>("cwd", 0));

}  // namespace

constinit const builtin_module environment_module{.name = "@env", .exports = environment_rows};
constinit const builtin_module process_module{.name = "@process", .exports = process_rows, .has_default = true};

}  // namespace qjs

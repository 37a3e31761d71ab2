/*
 * Works out from a file_dialog what a dialog should start with, and asks the user. choose_files
 * tries the desktop's portal first and shows the program's own dialog only when the portal gives
 * no answer at all. Both dialogs take their folder, proposed name and file types from the methods
 * here, so a change to these shows in both.
 */
#include "platform/services/file_dialogs.h"

#include "foundation/file_names.h"
#include "foundation/text_convert.h"
#include "view/view.h"

#include <filesystem>

namespace xwing {

// Without a slash, rfind gives npos, and npos + 1 wraps to 0: the whole path is then the name.
static size_t begin_of_name(const tool::ustring& path) { return path.view().rfind(u'/') + 1; }

// Where people don't have that folder, the nearest one that is there; but not the root, where they can't write.
tool::ustring file_dialog::folder() const {
    const tool::ustring wanted = is_for_folders() ? path : tool::ustring(path.view().substr(0, begin_of_name(path)));
    std::error_code none;
    const std::filesystem::path whole(tool::file_name_of_text(wanted).c_str());
    if (whole.empty() || std::filesystem::is_directory(whole, none)) return wanted;
    std::filesystem::path there;
    // Goes down from the root and stops at the first part that is missing: "/data/pics/old/"
    // becomes "/data/" if there is no pics in it.
    for (const std::filesystem::path& next : std::filesystem::absolute(whole, none)) {
        if (!std::filesystem::is_directory(there / next, none)) break;
        there /= next;
    }
    // Appending an empty path adds the closing slash.
    return there.has_relative_path() ? tool::text_of_file_name((there / "").string()) : tool::ustring();
}

tool::ustring file_dialog::name() const {
    if (is_for_folders()) return {};
    const tool::ustring typed(path.view().substr(begin_of_name(path)));
    // Any dot counts as an extension: with "txt", "report" becomes "report.txt", but "report.v2"
    // stays. An empty name stays empty and doesn't turn into ".txt".
    return typed.is_empty() || typed.view().find(u'.') != typed.view().npos || extension.is_empty()
               ? typed
               : typed + u"." + extension;
}

tool::array<file_dialog::file_type> file_dialog::file_types() const {
    tool::array<file_type> types;
    for (tool::wchars rest = filter; !rest.is_empty();) {
        file_type t{tool::utf8::from_wchars(rest.chop(u'|')), {}};
        for (tool::wchars patterns = rest.chop(u'|'); !patterns.is_empty();) {
            const tool::ustring pattern(patterns.chop(u';').trim());
            // As a glob, "*.*" would leave out names without a dot.
            t.patterns.push(pattern == u"*.*" ? tool::string("*") : tool::utf8::from_wchars(pattern));
        }
        if (!t.patterns.is_empty()) types.push(std::move(t));
    }
    return types;
}

tool::array<tool::ustring> choose_files(window_host& owner, const file_dialog& d) {
    std::optional<tool::array<tool::ustring>> answer = ask_dialog_portal(owner, d);
    if (!answer) return show_own_file_dialog(owner, d);
    tool::array<tool::ustring>& chosen = *answer;
    // Only answers of the portal get this far; the own dialog adds the extension itself, before it
    // asks about replacing.
    if (d.wanted != file_dialog::purpose::save || d.extension.is_empty()) return chosen;
    // The desktop has asked about the name as it was typed: a file with the longer name stays as it is.
    for (tool::ustring& path : chosen) {
        const std::filesystem::path typed(tool::file_name_of_text(path).c_str());
        const std::string longer = typed.string() + "." + tool::utf8::from_wchars(d.extension).c_str();
        std::error_code none;
        if (!typed.has_extension() && !std::filesystem::exists(longer, none)) path = tool::text_of_file_name(longer);
    }
    return chosen;
}

tool::array<tool::ustring> choose_files(window_host& owner, const html::file_question& q) {
    using enum file_dialog::purpose;
    const auto wanted = q.mode == q.save ? save : q.mode == q.open_several ? open_several : open;
    // The values go by position and must follow the order of the members of file_dialog.
    return choose_files(owner, file_dialog{wanted, q.caption, q.path, q.extension, q.filter});
}

}  // namespace xwing

// People choose files and folders in a dialog of their desktop.
#pragma once

#include "foundation/array.h"
#include "foundation/text.h"

#include <optional>

namespace html {
struct file_question;
}

namespace xwing {

class window_host;

struct file_dialog {
    enum class purpose { open, open_several, save, folder, folders };
    purpose wanted = purpose::open;
    tool::ustring caption;
    tool::ustring path;       // the folder to begin in, and behind its last slash the proposed name
    tool::ustring extension;  // of names that are typed without one
    tool::ustring filter;     // as "Pictures|*.jpg;*.png|All files|*.*"

    bool is_for_folders() const { return wanted >= purpose::folder; }
    bool takes_several() const { return wanted == purpose::open_several || wanted == purpose::folders; }
    tool::ustring folder() const;  // to begin in, with its slash; empty when none is given
    tool::ustring name() const;
    struct file_type {
        tool::string description;
        tool::array<tool::string> patterns;  // "*" for every file
    };
    tool::array<file_type> file_types() const;
};

// Whole paths; none when the user has changed their mind. The owner takes no input meanwhile, and all else goes on.
tool::array<tool::ustring> choose_files(window_host& owner, const file_dialog&);
tool::array<tool::ustring> choose_files(window_host& owner, const html::file_question&);

// Each way to ask. Nothing when the desktop doesn't have it.
std::optional<tool::array<tool::ustring>> ask_dialog_portal(window_host& owner, const file_dialog&);
tool::array<tool::ustring> show_own_file_dialog(window_host& owner, const file_dialog&);

}  // namespace xwing

// Paths, and what the machine and its user are called. platform/system_services.h has what desktops differ in.
#pragma once

#include "foundation/text.h"

namespace tool {

bool is_relative_path(wchars path);
// A relative path beside the program's file; an absolute one as it is.
ustring get_home_path(wchars path);
// From the root, without "." and ".."; a slash at the end stays.
ustring get_full_path(wchars path);

// $HOME, or what the system has for the user who runs the program.
string get_user_folder();
// Where the user's settings, data or caches are: the folder that "XDG_CONFIG_HOME" or the like names, or else the usual
// one below the user's own, as ".config".
string get_user_folder(const char* variable, const char* usual);
// Empty when the system doesn't tell.
ustring get_computer_name(bool with_domain = false);
// "en" and "US", of the user or of the whole system; false when there is no language.
bool get_user_language(ustring& language, ustring& country, bool of_user = true);
// Both in one, as in "en-US". A host may decide it for all of the process.
ustring get_user_locale();
void set_user_locale(ustring);

}  // namespace tool

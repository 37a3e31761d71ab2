#include "view/own_places.h"

#include "dom/document.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "net/resource_loader.h"
#include "view/page_rights.h"

namespace html {

// Hosts have their own idea of ".." where the scheme is theirs.
bool is_in_folder_of(const tool::url& wanted, const tool::url& page, folders which) {
    const bool is_file = wanted.is_local_file();
    const auto path_of = [&](const tool::url& u) {
        return is_file ? tool::get_full_path(tool::text_of_file_name(local_file_at(u.source)))
                       : tool::url::unescape_wide(u.source.to_slice().chop('#').chop('?'));
    };
    const tool::ustring own = path_of(page), path = path_of(wanted);
    const std::u16string_view folder = own.view().substr(0, own.view().rfind(u'/') + 1);
    const bool leads_out = !is_file && path.view().find(u"..") != std::u16string_view::npos;
    // Servers on Windows take either.
    const bool is_below = path.view().find_first_of(u"/\\", folder.size()) != std::u16string_view::npos;
    return page.is_local_file() == is_file && !folder.empty() && path.view().starts_with(folder) && !leads_out &&
           (which == folders::also_below || !is_below);
}

bool is_own_place(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return !wanted.is_remote() || wanted.compose_origin() == origin_of(page).server;
}

bool may_bring_programs(const document& page, const tool::string& address) {
    return tool::url(address).scheme != "data" && is_own_place(page, address);
}

bool lies_beside(const document& page, const tool::string& address) {
    const tool::url wanted(address);
    return wanted.scheme != "data" && is_own_place(page, address) && is_in_folder_of(wanted, page.url(), folders::one);
}

}  // namespace html

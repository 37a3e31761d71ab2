#include "api/host_addresses.h"

#include "foundation/file_names.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"

#include <filesystem>

namespace api {

tool::string as_url(tool::wchars path_or_url) {
    const bool is_path = path_or_url.starts_with(u"/") || path_or_url.starts_with(u"./") ||
                         path_or_url.starts_with(u"../") || path_or_url.contains(u'\\') || !path_or_url.contains(u':');
    if (!is_path) return tool::utf8::from_wchars(path_or_url);
    std::error_code problem;  // there may be no current folder
    const std::filesystem::path path(tool::file_name_of_text(path_or_url).view());
    const std::string whole = std::filesystem::absolute(path, problem).lexically_normal();
    return tool::url::path_to_file_url(tool::text_of_file_name(whole));
}

}  // namespace api

#include "api/host_addresses.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"

#include <filesystem>

namespace api {

tool::string as_url(tool::wchars path_or_url) {
    const bool is_path = path_or_url.starts_with(u"/") || path_or_url.starts_with(u"./") ||
                         path_or_url.starts_with(u"../") || path_or_url.contains(u'\\') || !path_or_url.contains(u':');
    if (!is_path) return tool::utf8::from_wchars(path_or_url);
    std::error_code problem;  // there may be no current folder
    const std::filesystem::path path(std::u16string(path_or_url.view()));
    return tool::url::path_to_file_url(std::filesystem::absolute(path, problem).lexically_normal().u16string());
}

}  // namespace api

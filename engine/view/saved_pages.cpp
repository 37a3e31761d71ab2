#include "view/saved_pages.h"

#include "dom/document.h"
#include "net/request.h"
#include "view/page_rights.h"

namespace html {

// At the very beginning, where nothing of the page itself can stand before it.
static constexpr std::string_view mark = "<!-- saved from url=(0014)about:internet -->\n";

tool::chars mark_to_save(const document& page) {
    return is_trusted(&page) && !is_saved_from_stranger(page) ? tool::chars() : tool::chars(mark);
}

bool is_saved_from_stranger(const document& page) {
    return page.document_request && is_saved_from_stranger(page.document_request->data_bytes());
}

bool is_saved_from_stranger(tool::bytes file) {
    constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";
    std::string_view markup(reinterpret_cast<const char*>(file.data()), file.size());
    if (markup.starts_with(utf8_mark)) markup.remove_prefix(utf8_mark.size());
    return markup.starts_with(mark);
}

}  // namespace html

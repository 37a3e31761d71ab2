#include "view/saved_pages.h"

#include "dom/edited_text.h"
#include "dom/markup.h"
#include "dom/page_changes.h"
#include "foundation/text_convert.h"
#include "net/request.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html {

tool::ustring beginning_to_save(const document& page) {
    return is_trusted(&page) ? doctype_of(page) : tool::widen_ascii(mark_of_mails) + doctype_of(page);
}

bool is_saved_mail(tool::bytes file) {
    constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";
    std::string_view markup(reinterpret_cast<const char*>(file.data()), file.size());
    while (markup.starts_with(utf8_mark)) markup.remove_prefix(utf8_mark.size());
    return markup.starts_with(mark_of_mails);
}

const int writer_attribute = attr::id_of_name("written-by");

// It can't stand in the frame: its sheets and scripts would be those of the page around it. What other servers have is
// theirs.
const document* page_to_save_with(const element& frame) {
    static const int srcdoc = attr::id_of_name("srcdoc");
    const document* page = is_editor(frame) ? nullptr : readable_page_in(frame);
    if (!page || frame.has_attribute(attr::src) || frame.has_attribute(srcdoc)) return nullptr;
    return page->is_remote() && frame_of_stranger(*page) ? nullptr : page;
}

}  // namespace html

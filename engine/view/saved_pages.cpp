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
    if (is_trusted(&page)) return doctype_of(page);
    return tool::widen_ascii(page.url().source == "about:srcdoc" ? mark_of_texts : mark_of_mails) + doctype_of(page);
}

bool is_saved_mail(tool::bytes file) {
    constexpr std::string_view utf8_mark = "\xEF\xBB\xBF";
    std::string_view markup(reinterpret_cast<const char*>(file.data()), file.size());
    while (markup.starts_with(utf8_mark)) markup.remove_prefix(utf8_mark.size());
    return markup.starts_with(mark_of_mails) || markup.starts_with(mark_of_texts);
}

const int writer_attribute = attr::id_of_name("written-by");

// It can't stand in the frame: its sheets and scripts would be those of the page around it. What other servers have is
// theirs, and the file that a text shows is the user's: its styles would read it there.
const document* page_to_save_with(const element& frame) {
    static const int srcdoc = attr::id_of_name("srcdoc");
    const document* page = is_editor(frame) ? nullptr : readable_page_in(frame);
    if (!page || frame.has_attribute(attr::src) || frame.has_attribute(srcdoc)) return nullptr;
    const bool is_file = page->document_request && !page->document_request->is_markup_given;
    const bool is_elsewhere = page->is_remote() ? bool(frame_of_stranger(*page)) : is_file && is_quoted(frame);
    return is_elsewhere ? nullptr : page;
}

}  // namespace html

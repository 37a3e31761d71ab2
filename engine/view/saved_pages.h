// Pages of strangers that were saved: by lying on this machine, they get none of the rights of a program's own pages.
#pragma once

#include "dom/writers.h"

namespace html {

// At the very beginning, where nothing of the page itself can stand before it.
inline constexpr std::string_view mark_of_mails = "<!-- saved from url=(0014)about:internet -->\n";
// Its scripts weren't told where it lies, and aren't when it is back in its frame.
inline constexpr std::string_view mark_of_texts = "<!-- saved from url=(0012)about:srcdoc -->\n";
// What the markup of the page is saved behind: its DOCTYPE and, of a stranger's, a remark that browsers know, too.
tool::ustring beginning_to_save(const document&);
// Its markup begins so. Pages that browsers have saved don't: they may have become a program's own.
bool is_saved_mail(tool::bytes markup);

// Pages that are saved say which elements others have written, so that these get no more rights when the page is read
// again, and the number of the text. A text that claims it of itself has less of them. It stands before all that it is
// about. With any other value, it is an attribute like others.
extern const int writer_attribute;
inline constexpr std::u16string_view name_of_others = u"anybody";
// The element is the page's own, and what stands behind this in its tag is of a record, or of a text put into the BODY,
// and so is what a STYLE says.
inline constexpr std::u16string_view name_of_record = u"record";
// A script of the page itself has put it where readers of markup wouldn't: it stays there.
inline constexpr std::u16string_view name_of_page = u"page";
// What a frame shows that would not be there again without it.
const document* page_to_save_with(const element& frame);

}  // namespace html

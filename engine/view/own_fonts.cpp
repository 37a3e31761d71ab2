#include "view/own_fonts.h"

#include "dom/document.h"
#include "dom/edited_text.h"
#include "foundation/text_convert.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace html {

// A program's pages have all fonts together. The pictures that they show may be anybody's, as what they let people
// edit, and what is in no view shows nothing.
static bool shares_fonts(const document* page) {
    return !page || (is_trusted(page) && page->view() && !page->view()->is_picture && !is_edited_page(*page));
}

// Behind a line break, the family's name tells which characters a file has.
tool::ustring own_name_of_font(const document& page, tool::wchars family) {
    if (shares_fonts(&page)) return tool::ustring(family);
    tool::ustring name(family.chop(u'\n'));
    name += mark_of_own_font;
    name += tool::widen_ascii(std::to_string(page.uid()));
    return family.is_empty() ? name : name + u"\n" + family;
}

tool::ustring with_own_fonts(const document* page, const tool::ustring& families) {
    if (shares_fonts(page)) return families;
    tool::ustring all;
    for (tool::wchars rest = families; !rest.is_empty();) {
        const tool::wchars family = rest.chop(u',').trim();
        if (!all.is_empty()) all += u",";
        all += own_name_of_font(*page, family) + u"," + family;
    }
    return all;
}

tool::ustring without_own_fonts(const tool::ustring& families) {
    tool::ustring named;
    for (tool::wchars rest = families; !rest.is_empty();) {
        const tool::wchars family = rest.chop(u',');
        if (family.index_of(mark_of_own_font) >= 0) continue;
        if (!named.is_empty()) named += u",";
        named += family;
    }
    return named;
}

}  // namespace html

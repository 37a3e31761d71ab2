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

// Strangers' pages don't, nor do the pictures in them. What people edit knows as much as the page around it.
static bool knows_fonts_of_program(const document& page) {
    const view* v = page.view();
    if (v && v->is_picture) return !v->is_strangers_picture;
    return is_trusted(is_edited_page(page) ? page.parent()->get_document() : &page);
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
    const bool is_strangers = !knows_fonts_of_program(*page);
    tool::ustring all;
    for (tool::wchars rest = families; !rest.is_empty();) {
        const tool::wchars family = rest.chop(u',').trim();
        if (!all.is_empty()) all += u",";
        all += own_name_of_font(*page, family) + u"," + family;
        if (is_strangers) all += mark_of_system_font;
    }
    return all;
}

tool::ustring of_system(const tool::ustring& families) {
    const tool::ustring named = without_own_fonts(families);
    tool::ustring all;
    for (tool::wchars rest = named; !rest.is_empty();) {
        if (!all.is_empty()) all += u",";
        all += rest.chop(u',').trim();
        all += mark_of_system_font;
    }
    return all;
}

tool::ustring without_own_fonts(const tool::ustring& families) {
    tool::ustring named;
    for (tool::wchars rest = families; !rest.is_empty();) {
        tool::wchars family = rest.chop(u',');
        if (family.ends_with(mark_of_system_font))
            family = family.sub(0, int(family.length() - mark_of_system_font.size()));
        else if (family.index_of(mark_of_own_font) >= 0)
            continue;
        if (!named.is_empty()) named += u",";
        named += family;
    }
    return named;
}

}  // namespace html

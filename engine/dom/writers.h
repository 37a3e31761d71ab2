// Who has written the elements of a page. Markup that is set as a text, by scripts and hosts, may be anybody's: that of
// a mail, or of a name. It brings no scripts to its page, as the markup does that the page itself was read from.
#pragma once

#include "dom/document.h"

#include <functional>

namespace html {

// What a page that is apart has made is anybody's in all others, however it has come there. So are copies that stand in
// no page yet.
inline bool is_of_other_page(const element& e) {
    using page = authorship::page;
    if (e.written_by.made_in == page::any) return false;
    const document* around = e.get_document();
    return (around ? around->written_by.made_in : e.written_by.made_in) != page::apart;
}

// Anybody may have written the element itself, with what it says and holds: scripts, sheets and components are no
// programs then.
inline bool is_quoted(const element& e) { return e.written_by.text || is_of_other_page(e); }
// The engine's own menu, of which the element is a part.
inline const element& built_in_menu_of(const element& part) {
    const element* at = &part;
    while (at->parent() && at->parent()->written_by.is_built_in) at = at->parent();
    return *at;
}
// Anybody may have said that.
inline bool is_from_anybody(const element& e, int attribute) {
    const attribute_item* item = e.attributes().find(attribute);
    return (item && item->written_by == writer::anybody) || is_of_other_page(e);
}
// Anybody may have said where it leads, or what it shows. What a script says later to an element of a text is as good:
// it may have found another one than it meant.
bool is_from_anybody(const element&);
// In whose name a page asks for what the element names. What has come for one of them isn't for the others.
enum class asker { page, text, edited_text };
asker asker_of(const element&);
// Nobody can tell that of what has left its page: its style asks for no pictures, whoever wants to know it.
inline bool has_asker(const element& e) { return e.is_connected(); }
// Each text that somebody puts into a page has a number of its own, and so has each in a page that was saved.
uint32_t number_of_text();
// The number of the text that has brought it; 0 for what is the page's own.
inline int text_of(const element& e) {
    return e.written_by.text ? int(e.written_by.text) : is_of_other_page(e) ? -1 : 0;
}
bool is_in_text(const element*, int text, bool with_others_in_it = true);
// What a text has is for those in it.
inline bool is_open_to(const element* other, const element& e) {
    return !is_quoted(e) || is_in_text(other, text_of(e));
}
// As the page's own markup has it, and nobody else.
inline bool is_of_page(const element& e, const attribute_item& a) {
    return a.written_by == writer::page && !is_of_other_page(e);
}

// The element's content isn't what the page's own markup says there: somebody has written it.
inline bool has_text_of_others(const element& e) {
    return e.has_children() && (!e.written_by.has_text_as_read || is_quoted(e));
}

// A sheet that stands in an element, of whatever tag, is the page's own as long as nobody has written there.
bool is_given_sheet(const element&);

// Attributes in braces, and the content, are scripts there: those of the page's own markup. What scripts set is a text,
// and may be anybody's.
inline bool is_written_as_script(int tag) { return tag == tag::reactor || tag == tag::component; }
inline bool is_in_braces(tool::wchars text) { return text.starts_with(u"{") && text.ends_with(u"}"); }

// Whether the attribute lets the element act on the other one though nobody has clicked: on what a slider fills, or on
// where people press a key. What anybody may have written does so only within the same text.
bool reaches(const element&, int attribute, const element* other);
// The first that does, wherever people are, of those that the selector names.
element* find_reaching(const element& page, tool::wchars selector, int attribute);

// A label, a link or a drawing means another element by its name, which a text may have, too, that somebody has put
// there: 0 for those of its own text, or of the program's own markup, 1 for the program's that a text means, 2 for all
// others. The nearest is meant.
int distance_in_names(const element& by, const element& named);
element* find_meant(const element& by, const element& top, tool::wchars selector);
element* find_meant(const element& by, const element& top, const std::function<bool(element&)>& is_such);
// Or as the first one of its kind that it holds.
inline element* find_meant(const element& by, const std::function<bool(element&)>& is_such) {
    return find_meant(by, by, is_such);
}

// Attributes that lead to a page, a sheet or a script, or are one: it is known of each who has written it.
bool leads_on(int attribute);

// Not the page itself has written the element, or a script in it. The text that a draft began as is as good.
bool is_brought_by_others(const element&, int own_text = 0);
// Nor all that it says.
bool is_written_by_others(const element&, int own_text = 0);
// The program has put it there, but somebody's record says what it is, as in `<li {...record}>`.
inline bool is_of_record(const element& e) { return !is_quoted(e) && is_written_by_others(e); }

}  // namespace html

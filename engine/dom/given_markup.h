// Markup that is set as a text, by scripts and hosts, may be anybody's: that of a mail, or of a name. It brings no
// scripts to its page, as the markup does that the page itself was read from.
#pragma once

#include "dom/document.h"
#include "dom/element_extras.h"

namespace html {

// The form of an attribute in the page's own markup that names scripts or is one, and that of an address or handler
// which stands elsewhere.
inline constexpr uint8_t written_in_page = 6, written_by_anybody = 7;

// What strangers have made is anybody's markup in a page that is trusted, however it has come there. So are copies that
// stand in no page yet.
inline bool is_taken_from_stranger(const element& e) {
    if (e.maker == element::made_by::its_page) return false;
    const document* page = e.get_document();
    return (page ? page->maker : e.maker) != element::made_by::strangers;
}

// Known of all elements that could bring scripts, and of their copies.
inline bool is_given_as_text(const element& e) {
    const attribute_item* link = e.attributes().find(attr::href);
    return (e.extras_if_any() && e.extras_if_any()->is_given_as_text) || (link && link->form == written_by_anybody) ||
           is_taken_from_stranger(e);
}
// The attribute alone, also where a script has said since what the element shows.
inline bool is_attribute_given(const element& e, int attribute) {
    const attribute_item* item = e.attributes().find(attribute);
    return (item && item->form == written_by_anybody) || is_taken_from_stranger(e);
}
inline void set_given_as_text(element& e, bool on) {
    if (on || e.extras_if_any()) e.extras().is_given_as_text = on;
}

// The element's content isn't what the page's own markup says there: somebody has written it.
inline bool has_text_of_others(const element& e) { return e.has_children() && !e.has_text_of_page; }

// A sheet that stands in an element, of whatever tag, is the page's own as long as nobody has written there.
inline bool is_given_sheet(const element& e) {
    const bool is_sheet = e.tag == tag::style || (e.extras_if_any() && e.extras_if_any()->is_sheet);
    return is_sheet && (has_text_of_others(e) || (e.has_children() && is_given_as_text(e)));
}

// Attributes in braces, and the content, are scripts there: those of the page's own markup. What scripts set is a text,
// and may be anybody's.
inline bool is_written_as_script(int tag) { return tag == tag::reactor || tag == tag::component; }
inline bool is_in_braces(tool::wchars text) { return text.starts_with(u"{") && text.ends_with(u"}"); }
inline bool is_script_of_page(const attribute_item& a) { return a.form == written_in_page && is_in_braces(a.value); }
// Once saved, such a text would be taken for a script.
bool holds_texts_for_scripts(const element&);

// Attributes that lead to a page, a sheet or a script, or are one: it is known of each who has written it.
bool leads_on(int attribute);
// Sheets, scripts, components, and whatever shows a page, names a sheet or is called by one.
bool may_lead_on(const element&);

// Who has written an element of a page: the page itself, anybody whose text it has, or strangers.
enum class writer : uint8_t { page, anybody, strangers };
writer writer_of(const element&);
void set_writer(element&, writer);

// Pages that are saved say of such elements who wrote them, so that these get no more rights when the page is read
// again. A text that claims it of itself has less of them. It stands before all that it is about.
extern const int written_by;  // the attribute
tool::wchars name_of_writer(writer);
// The page itself for any other value, which is an attribute like others.
writer find_writer(tool::wchars name);

}  // namespace html

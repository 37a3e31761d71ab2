/*
 * Works out who has written an element from marks on it, its attributes and its content, and puts
 * such marks back on elements from a writer's name. writer_of() asks for strangers first, then for
 * anybody, and takes what is left for the page's own.
 */
#include "dom/given_markup.h"

#include <algorithm>

namespace html {

const int written_by = attr::id_of_name("written-by");

bool leads_on(int attribute) {
    static const int all[] = {attr::href,
                              attr::src,
                              attr::styleset,
                              attr::id_of_name("srcdoc"),
                              attr::id_of_name("action"),
                              attr::id_of_name("onload"),
                              attr::id_of_name("content-style"),
                              attr::id_of_name("page-template")};
    return std::ranges::count(all, attribute);
}

// Links are many, and need no more than what is known of their address.
bool may_lead_on(const element& e) {
    constexpr int programs[] = {tag::style, tag::link, tag::script, tag::component, tag::reactor, tag::meta};
    // An address in href alone doesn't count here: its own form tells who wrote it.
    const auto is_leading = [](const attribute_item& a) { return a.id != attr::href && leads_on(a.id); };
    return std::ranges::count(programs, e.tag) || is_given_sheet(e) ||
           std::ranges::any_of(e.attributes().items(), is_leading);
}

bool holds_texts_for_scripts(const element& e) {
    // A value such as "{run()}" counts unless its form says that the page's own markup has it.
    const auto is_text = [](const attribute_item& a) { return is_in_braces(a.value) && !is_script_of_page(a); };
    return is_written_as_script(e.tag) &&
           (has_text_of_others(e) || std::ranges::any_of(e.attributes().items(), is_text));
}

writer writer_of(const element& e) {
    static const int srcdoc = attr::id_of_name("srcdoc");
    if (is_taken_from_stranger(e)) return writer::strangers;
    // A frame that scripts have filled since counts as theirs, but still has the address.
    const attribute_item* shown = e.attributes().find(e.has_attribute(srcdoc) ? srcdoc : attr::src);
    const bool is_given = is_given_as_text(e) || is_given_sheet(e) || holds_texts_for_scripts(e) ||
                          (shown && shown->form == written_by_anybody);
    return is_given ? writer::anybody : writer::page;
}

void set_writer(element& e, writer who) {
    // Other elements get no mark, as they bring no scripts. For the page itself nothing is
    // changed, so earlier marks stay.
    if (who != writer::page && may_lead_on(e)) set_given_as_text(e, true);
    if (who == writer::strangers) e.maker = element::made_by::partly_strangers;
}

// In the order of the enum, as both functions below convert between index and writer: "strangers"
// stands at 2. The empty name is the page's.
static constexpr std::u16string_view names[] = {u"", u"anybody", u"strangers"};

tool::wchars name_of_writer(writer who) { return names[size_t(who)]; }

writer find_writer(tool::wchars name) {
    const auto found = std::ranges::find(names, name.view());
    return found == std::end(names) ? writer::page : writer(found - names);
}

}  // namespace html

#include "dom/writers.h"

#include "dom/element_extras.h"

#include <algorithm>

namespace html {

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

// A page itself leads nowhere, whatever a text has added to its root.
bool is_from_anybody(const element& e) {
    if (e.is_document()) return false;
    const auto is_theirs = [](const attribute_item& a) { return a.written_by == writer::anybody && leads_on(a.id); };
    return is_of_other_page(e) || std::ranges::any_of(e.attributes().items(), is_theirs);
}

bool is_given_sheet(const element& e) {
    const bool is_sheet = e.tag == tag::style || (e.extras_if_any() && e.extras_if_any()->is_sheet);
    return is_sheet && has_text_of_others(e);
}

static bool may_be_program(const element& e) {
    constexpr int programs[] = {tag::style, tag::link, tag::script, tag::component, tag::reactor, tag::meta};
    return std::ranges::count(programs, e.tag);
}

// Keys press it, or its value goes to another field.
static bool reaches_out(const element& e) {
    static const int all[] = {attr::id_of_name("accesskey"), attr::id_of_name("buddy")};
    return std::ranges::any_of(all, [&](int attribute) { return e.has_attribute(attribute); });
}

bool may_lead_on(const element& e) {
    const auto is_leading = [](const attribute_item& a) { return leads_on(a.id); };
    return may_be_program(e) || reaches_out(e) || is_given_sheet(e) ||
           std::ranges::any_of(e.attributes().items(), is_leading);
}

// Once saved, such a text would be taken for a script.
static bool holds_texts_for_scripts(const element& e) {
    const auto is_text = [&](const attribute_item& a) { return is_in_braces(a.value) && !is_of_page(e, a); };
    return is_written_as_script(e.tag) &&
           (has_text_of_others(e) || std::ranges::any_of(e.attributes().items(), is_text));
}

bool is_written_by_others(const element& e) {
    const bool leads_for_others = is_quoted(e) && (may_be_program(e) || is_from_anybody(e) || reaches_out(e));
    return leads_for_others || is_given_sheet(e) || holds_texts_for_scripts(e);
}

}  // namespace html

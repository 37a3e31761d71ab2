#include "dom/writers.h"

#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/element_walker.h"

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
    const auto is_theirs = [](const attribute_item& a) { return a.written_by == writer::anybody && leads_on(a.id); };
    return !e.is_document() && (is_quoted(e) || std::ranges::any_of(e.attributes().items(), is_theirs));
}

asker asker_of(const element& e) {
    return is_in_editor(e) ? asker::edited_text : is_from_anybody(e) ? asker::text : asker::page;
}

static bool is_sheet(const element& e) {
    return e.tag == tag::style || (e.extras_if_any() && e.extras_if_any()->is_sheet);
}

bool is_given_sheet(const element& e) { return is_sheet(e) && has_text_of_others(e); }

uint32_t number_of_text() {
    static thread_local uint32_t last = 0;
    return last = last % authorship::most_texts + 1;
}

// Also what rules and layout have made there, and texts that scripts have put into it. A menu that opens above it stands
// elsewhere.
bool is_in_text(const element* e, int text, bool with_others_in_it) {
    // What the program has put into it, as a field for notes, is the program's.
    while (e && text_of(*e) != text) {
        const bool is_made = e->pseudo_kind() || e->is_made_for_layout() || e->is_synthetic();
        if (!is_made && !(with_others_in_it && is_quoted(*e))) return false;
        e = e->pseudo_kind() || e->is_made_for_layout() ? e->owner() : e->parent();
    }
    return e;
}

bool reaches(const element& e, int attribute, const element* other) {
    if (is_in_editor(e)) return false;
    if (!is_quoted(e)) return !is_from_anybody(e, attribute) && !is_from_anybody(e, attr::command);
    // Who answers a remark, in a field that the program has put into it as markup, means no command of that.
    return is_in_text(other, text_of(e), !e.has_attribute(attr::command));
}

element* find_reaching(const element& page, tool::wchars selector, int attribute) {
    for (const tool::handle<element>& one : page.select_all(selector)) {
        if (reaches(*one, attribute, nullptr)) return one.get();
    }
    return nullptr;
}

int distance_in_names(const element& by, const element& named) {
    const element* one = &named;
    while (one->stored_state().has(element_state::synthetic) && one->parent()) one = one->parent();  // a control's part
    const bool is_edited = is_in_editor(*one), is_from_edited = is_in_editor(by);
    if (is_edited ? !is_from_edited : !reaches(*one, attr::id, &by)) return 2;
    return is_edited == is_from_edited && text_of(*one) == text_of(by) ? 0 : 1;
}

namespace {

// Of those that are offered in the order of the page.
struct nearest_name {
    const element& by;
    element* found = nullptr;
    int distance = 0;

    // Answers whether no other one can be nearer.
    bool offer(element& e) {
        const int from_here = distance_in_names(by, e);
        if (!found || from_here < distance) found = &e, distance = from_here;
        return distance == 0;
    }
};

}  // namespace

element* find_meant(const element& by, const element& top, tool::wchars selector) {
    nearest_name nearest{by};
    // Mostly there is only one.
    element* const first = top.select_first(selector);
    if (!first || nearest.offer(*first)) return first;
    for (const tool::handle<element>& one : top.select_all(selector)) {
        if (nearest.offer(*one)) break;
    }
    return nearest.found;
}

element* find_meant(const element& by, const element& top, const std::function<bool(element&)>& is_such) {
    nearest_name nearest{by};
    find_below(top, [&](element& e) { return is_such(e) && nearest.offer(e); });
    return nearest.found;
}

bool is_brought_by_others(const element& e, int own_text) {
    if (is_quoted(e) && !(own_text && text_of(e) == own_text)) return true;
    const bool is_script = is_written_as_script(e.tag);  // as which its texts would be taken, once saved
    // Where scripts put these, they do nothing. They would, once the page is read again.
    const bool acts_as_read = e.tag == tag::script || e.tag == tag::base || e.tag == tag::include;
    const bool has_new_text = e.has_children() && !e.written_by.has_text_as_read;
    const auto is_new = [&](const attribute_item& a) {
        if (acts_as_read) return a.written_by != writer::page && leads_on(a.id);
        return is_script && a.written_by == writer::program && is_in_braces(a.value);
    };
    return ((is_script || acts_as_read || is_sheet(e)) && has_new_text) ||
           std::ranges::any_of(e.attributes().items(), is_new);
}

bool is_written_by_others(const element& e, int own_text) {
    if (is_brought_by_others(e, own_text)) return true;
    // The page's own, whatever a text has added to it. That of a draft is saved with all that it has.
    const bool is_root = e.is_document() || (e.tag == tag::body && !own_text);
    const auto is_theirs = [](const attribute_item& a) { return a.written_by == writer::anybody; };
    return !is_root && !is_quoted(e) && std::ranges::any_of(e.attributes().items(), is_theirs);
}

}  // namespace html

// Members of elements that find others.
#include "dom/edited_text.h"
#include "dom/element_walker.h"
#include "dom/selector_match.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using elements = tool::array<tool::handle<element>>;

// The three members hand the selector on as it is; e is the element from which select_first and
// select_all look, while matches tests e itself.
element* select_first(element& e, tool::wchars selectors) { return e.select_first(selectors); }
elements select_all(element& e, tool::wchars selectors) { return e.select_all(selectors); }
bool matches(element& e, tool::wchars selectors) { return html::matches_selectors(e, selectors); }

// Through its plain parents; the page itself is never tested.
element* closest(element& e, tool::wchars selectors) {
    // The element itself is tested first, so it may be its own answer. Without a match the walk
    // ends at the document, or past the topmost parent of a detached tree, and gives null.
    for (element* up = &e; up && !up->is_document(); up = up->parent()) {
        if (html::matches_selectors(*up, selectors)) return up;
    }
    return nullptr;
}

// From a popup on to whoever has opened it.
element* closest_owner(element& e, tool::wchars selectors) { return e.closest(selectors, e.get_document()); }

// Goes through what lies below the element that searched_in gives for e, and keeps what passes the
// test, in the order of the visit. Elements that come with an editor are passed over.
template <class Test>
elements all_below(const element& e, Test&& test) {
    const element& top = html::searched_in(e);
    elements found;
    html::visit_searched(top, [&](element& below, const element* editor) {
        if (!editor && test(below)) found.push(&below);
        return true;
    });
    return found;
}

elements find_by_class(element& e, tool::wchars names) {
    const tool::array<tool::wchars> words = html::split_words(names);
    // Without words, all_of would be true for each element, and the whole subtree would be found.
    // "a b" finds elements that have both classes, in whatever order.
    if (words.is_empty()) return {};
    return all_below(e, [&](const element& below) {
        return std::all_of(words.begin(), words.end(), [&](tool::wchars w) { return below.has_class(w); });
    });
}

elements find_by_name(element& e, tool::wchars name) {
    return all_below(e, [&](const element& below) {
        // An element without the attribute is no match, even where the name asked for is empty.
        return below.has_attribute(html::attr::name) && below.get_attribute(html::attr::name).to_slice() == name;
    });
}

element* element_at_point(const xcontext& c, element& e, float x, float y, bool skips_disabled) {
    html::view* v = view_around(c, e);
    if (!v || !e.is_visible(*v)) return nullptr;
    // Pending changes are applied first, so that the point is looked up in the layout they lead
    // to. The point comes in dips, while the lookup takes pixels.
    v->flush_updates();
    return html::seen_from(e, e.element_at_point(*v, v->dips_to_pixels(x, y), skips_disabled));
}

// getElementsByTagName is select_all too, so it takes a selector such as "ul > li" and not just a
// tag.
constinit const auto rows =
    members(method<element_at_point>("elementFromPoint", 3), method<select_first>("querySelector", 1),
            method<select_all>("querySelectorAll", 1), method<closest>("closest", 1), method<matches>("matches", 1),
            method<find_by_class>("getElementsByClassName", 1), method<select_all>("getElementsByTagName", 1),
            method<find_by_name>("getElementsByName", 1), alias("$", "querySelector"), alias("$$", "querySelectorAll"),
            alias("$p", "closest"), method<closest_owner>("$o", 1), alias("$is", "matches"));

}  // namespace

constinit const member_rows query_members = rows;

}  // namespace qjs

// Members of elements that lead to others, by elements only.
#include "script/collections/child_lists.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/wrapper_cache.h"
#include "view/events/script_answers.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;

// Runs ask on the content element, or gives the default of its result type where there is none:
// nullptr for an element, 0 for a count. The ask(e) inside decltype is never run, so the element
// itself isn't asked by mistake.
template <class Ask>
auto of_content(element& e, Ask ask) {
    element* content = content_element_of(e);
    return content ? ask(*content) : decltype(ask(e))();
}

element* first_element_child(element& e) {
    return of_content(e, [](element& content) { return content.first_element(); });
}
element* last_element_child(element& e) {
    return of_content(e, [](element& content) { return content.last_element(); });
}
// Siblings are those of the element itself, so these two don't go through of_content.
element* next_element_sibling(element& e) { return e.next_element(); }
element* previous_element_sibling(element& e) { return e.prev_element(); }
int child_element_count(element& e) {
    return of_content(e, [](element& content) { return content.element_count(); });
}
element* child_element(element& e, int index) {
    return of_content(e, [&](element& content) { return content.element_at(index); });
}

// A missing content element is passed on as null, as options does where nothing answers for the
// element.
hvalue children(const xcontext& c, element& e) { return new_element_list(c, content_element_of(e)); }
hvalue child_nodes(const xcontext& c, element& e) { return new_node_list(c, content_element_of(e)); }
hvalue options(const xcontext& c, element& e) {
    if (html::view* v = e.view()) e.used_style(*v);  // brings the behaviors
    // Comes after the styling, since the behavior that answers here may only be attached by it. An
    // element without a view skips that step and is asked as it stands.
    html::script_answers* first = html::script_answers::of(e);
    return new_element_list(c, first ? first->option_list(e) : nullptr);
}

// All but childElement are getters, computed anew at each read; that one needs an index and so is
// a method.
constinit const auto rows = members(getter<first_element_child>("firstElementChild", hidden),
                                    getter<last_element_child>("lastElementChild", hidden),
                                    getter<next_element_sibling>("nextElementSibling", hidden),
                                    getter<previous_element_sibling>("previousElementSibling", hidden),
                                    getter<child_element_count>("childElementCount", hidden),
                                    method<child_element>("childElement", 1), getter<children>("children", hidden),
                                    getter<options>("options", hidden), getter<child_nodes>("childNodes", hidden));

}  // namespace

constinit const member_rows navigation_members = rows;

}  // namespace qjs

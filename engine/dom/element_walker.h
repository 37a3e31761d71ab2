// Visits the elements below a root, one step at a time.
#pragma once

#include "dom/edited_text.h"
#include "dom/fragment.h"

namespace html {

// The tree may change between the steps, while the element returned last stays in it.
class element_walker {
public:
    // In document order. Backwards, the last child comes first, but each element still before what it holds.
    explicit element_walker(const element& root, bool forwards = true) : root_(root), forwards_(forwards) {}

    element* next();  // null after the last one; a further call starts again
    // The next step passes by what lies below the element returned last.
    void skip_content() { enters_ = false; }

private:
    const element& root_;
    tool::handle<element> current_;
    bool forwards_, enters_ = true;
};

// The first element below the top that the test accepts, but for those of other pages.
template <class Test>
element* find_below(const element& top, Test&& test) {
    element_walker walk(top);
    while (element* e = walk.next()) {
        if (e->is_document())
            walk.skip_content();
        else if (test(*e))
            return e;
    }
    return nullptr;
}

// What scripts look for below an element, in document order. From a template, they see all that it holds, also in
// others. Matching changes nothing: plain references lead through the tree. `visit` also gets the editor that stands
// between the top and the element, or null, as find_editor_between() would answer. Stops where it answers false, and
// answers that.
template <class Visit>
bool visit_searched(const element& top, const Visit& visit, bool enters_templates, const element* editor = nullptr) {
    for (const tool::handle<node>& child : top.children()) {
        element* e = child->as_element();
        if (!e) continue;
        const element& inner = enters_templates ? searched_in(*e) : *e;
        const element* editor_there = !enters_templates && is_editor(*e) ? e : editor;
        if (!(visit(*e, editor) && visit_searched(inner, visit, enters_templates, editor_there))) return false;
    }
    return true;
}
template <class Visit>
bool visit_searched(const element& top, const Visit& visit) {
    return visit_searched(top, visit, is_in_template(top));
}

}  // namespace html

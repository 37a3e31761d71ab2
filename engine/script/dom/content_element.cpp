#include "script/dom/content_element.h"

#include "dom/event_demand.h"
#include "dom/fragment.h"
#include "script/dom/wrapper_cache.h"
#include "view/events/script_answers.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

[[noreturn]] void refuse() { throw om::type_error("operation disabled"); }

}  // namespace

html::element* content_element_of(html::element& e) {
    if (html::view* v = e.view()) e.used_style(*v);  // brings the behaviors
    if (html::script_answers* first = html::script_answers::of(e)) return first->content_element(e);
    if (e.tag == html::tag::template_) return const_cast<html::document_fragment*>(html::template_content(e));
    return &e;
}

html::element* patched_content_of(html::element& e) {
    const bool is_left = is_left_to_scripts(e);
    if (e.has_flag(html::content_kept) && !is_left) return nullptr;
    if (html::view* v = e.view()) e.used_style(*v);
    html::script_answers* first = e.has_flag(html::content_patched) && !is_left ? nullptr : html::script_answers::of(e);
    return first ? first->reconciled_element(e) : content_element_of(e);
}

bool is_left_to_scripts(const html::element& e) {
    return e.has_flag(html::content_kept) && e.has_flag(html::content_patched);
}
void leave_to_scripts(html::element& e, bool on) {
    if (on ? !e.has_flag(html::content_left) : is_left_to_scripts(e)) e.set_flag(html::content_left, on);
}

html::element& changeable_content_of(html::element& e) {
    html::element* content = content_element_of(e);
    if (!content) refuse();
    return *content;
}

html::element& changeable_parent_of(const html::element& e) {
    html::element* above = e.index() >= 0 ? e.parent() : nullptr;
    if (!above) refuse();
    return *above;
}

void check_crossing(const html::node& n, const html::element& where) {
    if (!html::may_move(n, where))
        throw om::type_error("what a stranger's page holds can't be moved out of it: use cloneNode()");
}

void check_insertion(const html::node* n, const html::element& where) {
    if (!n || !where.can_hold(*n)) refuse();
    check_crossing(*n, where);
}

html::view* view_of_change(const html::element& where, const html::node* coming) {
    html::view* v = where.view();
    return v || !coming ? v : coming->view();
}

}  // namespace qjs

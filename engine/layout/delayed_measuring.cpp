// Large lists that scroll are laid out a moment after everything else, so that the rest of a page shows at once.
#include "dom/document.h"
#include "style/computed_style.h"
#include "view/view.h"

namespace html {

namespace {

constexpr int search_depth = 3, least_children = 9, delay_ms = 20;

bool is_large_list(const element& e, const style& s) {
    return std::max(s.overflow_x.or_default(), s.overflow_y.or_default()) >= overflow::scroll &&
           e.element_count() >= least_children;
}

}  // namespace

bool element::update_style_or_defer(html::view& v) {
    if (defer_if_large(v, search_depth)) return true;
    restyle_now(v);
    return false;
}

bool element::defer_if_large(html::view& v, int depth) {
    html::document* page = get_document();
    if (depth < 1 || has_flag(size_pass_deferred) || !page || !page->dispatch()) return false;
    if (is_large_list(*this, used_style(v))) {
        set_flag(size_pass_deferred, true);
        set_timer(delay_ms, measuring_timer, true);
        return true;
    }
    bool is_any_deferred = false;
    for (const tool::handle<node>& child : tool::array<tool::handle<node>>(children())) {
        if (element* e = child->as_element()) is_any_deferred |= e->defer_if_large(v, depth - 1);
    }
    return is_any_deferred;
}

void element::finish_deferred_measure(html::view* v) {
    if (!has_flag(size_pass_deferred)) return;
    set_flag(size_pass_deferred, false);
    if (!v) return;
    tool::handle<element> keep(this);
    // Its own size may follow from its content.
    v->request_relayout(*this);
    v->flush_updates();
    v->post_event(event_behavior(this, this, behavior_code::state_change), true);
}

}  // namespace html

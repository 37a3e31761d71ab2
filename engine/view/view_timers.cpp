#include "view/view_timers.h"

#include "view/view.h"

namespace html {

// The owner of a view's timers is always an element.
bool view_timers::on_timer(const tool::async::timer_def_t& timer) {
    tool::handle<element> e = static_cast<element*>(timer.owner.get());
    tool::handle<view> v = e ? e->view() : nullptr;
    if (!v) return false;
    current_view_scope scope(*v);
    auto offer = [&](tool::handle<ctl> behavior) {
        while (behavior) {
            tool::handle<ctl> next = behavior->next;
            if (behavior->subscription & ctl::timer && behavior->on_timer(*v, *e, timer.id1)) return true;
            behavior = next;
        }
        return false;
    };
    return offer(e->behaviors()) || (e == v->root() && offer(v->window_behaviors()));
}

}  // namespace html

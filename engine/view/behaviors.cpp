// Who makes the behaviors that style sheets and scripts name.
#include "layout/layout_record.h"
#include "view/events/behavior.h"
#include "view/view.h"
#include "view/view_parts.h"

#include <mutex>

namespace html {

namespace {

struct ctl_registry {
    std::mutex lock;
    tool::dictionary<tool::string, tool::handle<ctl_factory>> factories;
};

ctl_registry& registry() {
    static ctl_registry all;
    return all;
}

}  // namespace

void register_ctl_factory(tool::handle<ctl_factory> factory) {
    std::lock_guard guard(registry().lock);
    registry().factories.set(factory->name, factory);
}

tool::handle<ctl_factory> find_ctl_factory(tool::chars name) {
    std::lock_guard guard(registry().lock);
    const auto* found = registry().factories.find(name);
    return found ? *found : nullptr;
}

tool::handle<ctl> view::create_behavior(element& e, tool::chars name) {
    if (is_picture) return nullptr;
    if (tool::handle<ctl_factory> factory = find_ctl_factory(name)) {
        if (tool::handle<ctl> made = factory->create(e)) return made;
    }
    tool::handle<view> parent = parent_view();
    return parent ? parent->create_behavior(e, name) : nullptr;
}

// ---- Of the window itself

ctl* view::window_behaviors() const { return parts_->behaviors.get(); }

bool view::attach_window_behavior(tool::handle<ctl> behavior) {
    tool::handle<document> page = root();
    if (!page || !behavior->attached(*this, *page)) return false;
    tool::handle<ctl>* link = &parts_->behaviors;
    while (*link) link = &(*link)->next;
    behavior->next = nullptr;
    *link = behavior;
    return true;
}

void view::detach_window_behavior(ctl& behavior) {
    tool::handle<ctl>* link = &parts_->behaviors;
    while (*link && *link != &behavior) link = &(*link)->next;
    if (!*link) return;
    tool::handle<ctl> keep(&behavior);
    *link = tool::handle<ctl>(behavior.next);
    if (tool::handle<document> page = root()) behavior.detached(this, *page);
}

bool view::call_window_behaviors(method_call& call) {
    for (tool::handle<ctl> c = parts_->behaviors; c;) {
        tool::handle<ctl> next = c->next;
        if (c->subscription & ctl::method_calls && root() && c->on_method_call(*this, *root(), call)) return true;
        c = next;
    }
    return false;
}

view* view::parent_view() const { return parts_->parent.get(); }
void view::set_parent_view(view* parent) { parts_->parent = parent; }

// ---- Timers

bool view::on_element_timer(element& e, int id) {
    current_view_scope scope(*this);
    auto offer = [&](tool::handle<ctl> behavior) {
        while (behavior) {
            tool::handle<ctl> next = behavior->next;
            if (behavior->subscription & ctl::timer && behavior->on_timer(*this, e, id)) return true;
            behavior = next;
        }
        return false;
    };
    return offer(e.behaviors()) || (&e == root() && offer(window_behaviors()));
}

// ---- Sizes

void view::on_element_layout(element& e, bool is_width, int size) {
    for (tool::handle<ctl> behavior = e.behaviors(); behavior;) {
        tool::handle<ctl> next = behavior->next;
        if (behavior->subscription & ctl::size) behavior->on_layout(*this, e, is_width, size);
        behavior = next;
    }
}

void view::post_size_notification(element& e) {
    const gool::size size{e.layout().width, e.layout().height};
    for (const ctl* behavior = e.behaviors(); behavior; behavior = behavior->next.get()) {
        if (!(behavior->subscription & ctl::size) || behavior->reported_size == size) continue;
        post_function(tool::delegate(this, &view::on_element_size, tool::handle<element>(&e)), true);
        return;
    }
}

void view::on_element_size(tool::handle<element> e) {
    if (is_closing() || e->view() != this || !e->has_box()) return;
    for (tool::handle<ctl> behavior = e->behaviors(); behavior;) {
        tool::handle<ctl> next = behavior->next;
        const gool::size size{e->layout().width, e->layout().height};
        if (behavior->subscription & ctl::size && std::exchange(behavior->reported_size, size) != size)
            behavior->on_size(*this, *e);
        behavior = next;
    }
}

}  // namespace html

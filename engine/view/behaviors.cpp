// Who makes the behaviors that style sheets and scripts name.
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/event_demand.h"
#include "layout/layout_record.h"
#include "view/events/behavior.h"
#include "view/host_callback.h"
#include "view/page_rights.h"
#include "view/strangers_work.h"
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

void ctl::on_attribute_change(view& v, element& e, int attribute) {
    if (attribute == attr::value) set_value(v, e, tool::value::parse(e.get_attribute(attr::value)));
}

bool ctl::get_value_text(view& v, element& e, tool::ustring& out) {
    tool::value found;
    if (!get_value(v, e, found) || found.is_undefined()) return false;
    out = found.to_string();
    return true;
}

tool::handle<ctl> view::create_behavior(element& e, tool::chars name) {
    if (is_picture) return nullptr;
    if (tool::handle<ctl_factory> factory = find_ctl_factory(name)) {
        if (tool::handle<ctl> made = factory->create(e)) return made;
    }
    // What the host has is for the application, and not for a mail that stands in its editor.
    if (!is_trusted(e.get_document()) || is_edited_markup(e)) return nullptr;
    if (name.contains(':')) return make_library_behavior(e, name);
    if (const tool::handle<host_callback> host = host_of(*this)) {
        if (tool::handle<ctl> made = host->make_behavior(*this, e, name)) return made;
    }
    tool::handle<view> parent = parent_view();
    return parent ? parent->create_behavior(e, name) : nullptr;
}

// ---- Of the window itself

ctl* view::window_behaviors() const { return parts_->behaviors.get(); }

bool view::attach_window_behavior(tool::handle<ctl> behavior) {
    tool::handle<document> page = root();
    if (page && !behavior->attached(*this, *page)) return false;
    tool::handle<ctl>* link = &parts_->behaviors;
    while (*link) link = &(*link)->next;
    behavior->next = nullptr;
    behavior->has_left = false;
    behavior->owner = page.get();
    *link = behavior;
    return true;
}

void view::detach_window_behavior(ctl& behavior) {
    tool::handle<ctl>* link = &parts_->behaviors;
    while (*link && *link != &behavior) link = &(*link)->next;
    if (!*link) return;
    tool::handle<ctl> keep(&behavior);
    *link = tool::handle<ctl>(behavior.next);
    behavior.has_left = true;
    if (tool::handle<document> page = root()) behavior.detached(this, *page);
}

bool view::call_window_behaviors(method_call& call) {
    return any_behavior(window_behaviors(), [&](ctl& c) {
        return c.subscription & ctl::method_calls && root() && c.on_method_call(*this, *root(), call);
    });
}

view* view::parent_view() const { return parts_->parent.get(); }
void view::set_parent_view(view* parent) { parts_->parent = parent; }

// ---- Timers

bool view::on_element_timer(element& e, int id) {
    current_view_scope scope(*this);
    const work_on_page work(e.get_document());
    auto takes = [&](ctl& c) { return c.subscription & ctl::timer && c.on_timer(*this, e, id); };
    return any_behavior(e.behaviors(), takes) || (&e == root() && any_behavior(window_behaviors(), takes));
}

// ---- Sizes

void view::on_element_layout(element& e, bool is_width, int size) {
    any_behavior(e.behaviors(), [&](ctl& c) {
        if (c.subscription & ctl::size) c.on_layout(*this, e, is_width, size);
        return false;
    });
}

void view::note_size_before(element& e) {
    size_before& noted = parts_->updates.sizes_before[e.uid()];
    if (!noted.element.get()) noted = {&e, {e.layout().width, e.layout().height}};
}

void view::tell_changing_sizes() {
    for (const auto& noted : std::exchange(parts_->updates.sizes_before, {})) {
        const gool::size before = noted.value.size;
        const tool::handle<element> e = noted.value.element.lock();
        const auto is_shown = [&] { return e && e->view() == this && e->has_box(); };
        if (is_shown() && e->layout().width != before.width) on_size_changing(*e, true, e->layout().width);
        if (is_shown() && e->layout().height != before.height) on_size_changing(*e, false, e->layout().height);
    }
}

void view::post_size_notification(element& e) {
    const gool::size size{e.layout().width, e.layout().height};
    bool is_wanted = e.has_flag(wants_size_change) && e.extras().told_size != size;
    for (const ctl* behavior = e.behaviors(); behavior && !is_wanted; behavior = behavior->next.get())
        is_wanted = behavior->subscription & ctl::size && behavior->reported_size != size;
    if (!is_wanted) return;
    parts_->updates.new_sizes.push(&e);
    post_function(tool::delegate(this, &view::tell_new_sizes), true);
}

bool view::has_new_sizes() const { return !parts_->updates.new_sizes.is_empty(); }

void view::tell_new_sizes() {
    for (const tool::handle<element>& e : std::exchange(parts_->updates.new_sizes, {})) on_element_size(e);
}

void view::on_element_size(tool::handle<element> e) {
    if (is_closing() || e->view() != this || !e->has_box()) return;
    any_behavior(e->behaviors(), [&](ctl& c) {
        const gool::size size{e->layout().width, e->layout().height};
        if (c.subscription & ctl::size && std::exchange(c.reported_size, size) != size) c.on_size(*this, *e);
        return false;
    });
    if (!e->has_flag(wants_size_change) || !e->has_box()) return;
    const gool::size size{e->layout().width, e->layout().height}, before = std::exchange(e->extras().told_size, size);
    if (before == size) return;
    event_behavior changed(e, e, behavior_code::size_change);
    offer_to_script(*e, changed);
    if (!e->is_document() || before.width < 0 || e->view() != this) return;
    event_behavior resized(e, e, behavior_code::named);  // as pages of the web call it
    resized.custom_name = u"resize";
    offer_to_script(*e, resized);
}

}  // namespace html

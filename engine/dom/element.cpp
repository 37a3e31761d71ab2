#include "dom/element.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "dom/replaced_parts.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "platform/system_services.h"
#include "style/animation/animation.h"
#include "view/events/behavior.h"

#include <deque>

namespace html {

namespace {

// A tree may be deeper than the stack: what dies while another element dies waits for its turn.
void release_without_recursion(child_list& children) {
    static thread_local std::deque<child_list>* waiting = nullptr;
    if (waiting) return waiting->emplace_back().swap(children);
    std::deque<child_list> all;
    all.emplace_back().swap(children);
    waiting = &all;
    while (!all.empty()) {
        child_list next;
        next.swap(all.back());
        all.pop_back();
    }
    waiting = nullptr;
}

}  // namespace

element_extras::element_extras() = default;
element_extras::~element_extras() = default;

element::element(int tag) : element(tag, layout_flow::of(flow_code::null)) {}

element::element(int tag_id, const layout_flow& flow)
    : resource_x(kind::element),
      tag(tag_id < 0 ? int(tag::unknown) : tag_id),
      layout_(layout_record::none()),
      flow_(&flow),
      used_style_(style::empty()),
      computed_style_(style::empty()),
      previous_style_(style::empty()) {
    // A line break is text that ends a line.
    if (tag != tag::br) return;
    tool::handle<node> line_end = new text(u"\n");
    line_end->link(this, 0);
    child_list_.insert(0, {&line_end, 1});
}

element::~element() {
    if (!child_list_.is_empty()) release_without_recursion(child_list_);
}

void element::finalize() {
    // Removed for a while, it has kept its document, and its view may still know it. In a tree that has left, it may
    // have kept its behaviors, which somebody may hold.
    if ((parent() && !is_attached()) || behaviors()) unbind(view());
    for (const tool::handle<node>& child : child_list_) {
        if (child->parent() == this) child->link(nullptr, -1);
    }
    resource_x::finalize();
}

tool::handle<element> element::create_synthetic(int tag) {
    tool::handle<element> made = new element(tag);
    made->set_flag(synthetic, true);
    return made;
}

element_extras& element::extras() {
    if (!extras_) extras_ = std::make_unique<element_extras>();
    return *extras_;
}

std::string_view element::class_name() const {
    return flow().is_block() && has_layout() ? flow().class_name() : "html.element";
}

tool::ustring element::node_name() const { return tool::utf8::to_wide_string(tag::name_of_id(tag).to_slice()); }

tool::string element::debug_name() const {
    tool::string name = tool::string("Element(") + tag::name_of_id(tag).to_slice();
    auto add = [&](const char* mark, tool::wchars text) {
        name.append(mark);
        name.append(tool::utf8::from_wchars(text));
    };
    if (!get_attribute(attr::id).is_empty()) add("#", get_attribute(attr::id));
    for (tool::wchars one : attributes_.classes()) add(".", one);
    name.append(")");
    return name;
}

tool::ustring element::signature() const {
    tool::ustring text = node_name();
    if (!get_attribute(attr::id).is_empty()) text.append(u"#"), text.append(get_attribute(attr::id));
    if (!get_attribute(attr::class_).is_empty()) text.append(u"."), text.append(get_attribute(attr::class_));
    return text;
}

tool::ustring element::lang() const {
    tool::ustring own = get_attribute(attr::lang).to_lower();
    if (!own.is_empty()) return own;
    const element* above = parent_in_view();
    return above ? above->lang() : tool::ustring();
}

tool::ustring element::theme() const {
    tool::ustring own = get_attribute(attr::theme).to_lower();
    if (own == u"auto") return platform::system().uses_light_theme() ? u"light" : u"dark";
    if (!own.is_empty()) return own;
    const element* above = parent_in_view();
    return above ? above->theme() : tool::ustring();
}

static void unbind_children(const element& e, html::view* v) {
    auto leave = [v](node& child) {
        child.unbind(v);
        if (child.owner()) child.set_owner(nullptr);
    };
    for (int i = 0, count = e.child_count(); i < count && i < e.child_count(); ++i) {
        const tool::handle<node>& next = e.children()[size_t(i)];
        // A large page has left the processor's caches.
        if (i + 1 < count && i + 1 < e.child_count()) __builtin_prefetch(e.children()[size_t(i) + 1].get());
        if (next->is_text()) {  // nobody is told of it
            leave(*next);
            continue;
        }
        const tool::handle<node> child = next;
        leave(*child);
        if (i < e.child_count() && e.children()[size_t(i)] == child) continue;
        // Who was told of it has changed the list.
        for (const tool::handle<node>& other : tool::array<tool::handle<node>>(e.children())) leave(*other);
        return;
    }
}

// An element leaves its view for good: nobody finds it any more, and nothing of it runs on.
void element::unbind(html::view* v) {
    if (!uid()) return;
    tool::handle<element> keep(this);
    node::unbind(v);
    if (v) {
        element_leaving(*v, *this);
        if (animations()) stop_animation(*v, *this, nullptr);
    }
    if (extras_ && !extras_->sheet_key.is_empty()) {
        if (html::document* page = get_document()) page->style_element_changed(*this);
    }
    if (generated()) {
        each_child([v](node& child) { return child.unbind(v), false; });
        extras_->generated.reset();  // in another place, it gets its own
    }
    unbind_children(*this, v);
    if (behaviors()) detach_all_behaviors(v);
    if (extras_) {
        for (const tool::handle<tool::resource>& r : std::exchange(extras_->resources, {})) r->detach(v);
        extras_->event_handlers.clear();
        extras_->runtime_style = nullptr;
        extras_->positioned_container.reset();
    }
    drop_layout(v);
    set_flag(size_pass_deferred, false);
    replaced_parts::keep(std::exchange(used_style_, style::empty()));
    computed_style_ = previous_style_ = style::empty();
}

}  // namespace html

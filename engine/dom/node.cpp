#include "dom/document.h"
#include "dom/element_extras.h"
#include "view/view.h"

#include <atomic>

namespace html {

namespace {

// Negative, so that they are never taken for indices.
int next_uid() {
    static std::atomic<int> last = -1000;
    return --last;
}

// What tells two elements of one parent apart for a reader.
const tool::ustring& identifying_key(const element& e) {
    for (int id : {int(attr::id), int(attr::key)}) {
        if (e.has_attribute(id)) return e.get_attribute(id);
    }
    bool by_value = (e.tag == tag::button || e.tag == tag::option) && e.has_attribute(attr::value);
    return e.get_attribute(by_value ? attr::value : attr::name);
}

}  // namespace

node::node(kind k) : uid_(next_uid()), kind_(k) {}
node::~node() = default;

bool node::query_interface(std::string_view name, void** out) {
    if (name != class_name() && name != "node.html") return resource::query_interface(name, out);
    if (out) *out = this;
    return true;
}

element* node::parent() const { return parent_.get(); }
element* node::owner() const { return owner_.get(); }
void node::set_owner(element* e) { owner_ = e; }
element* node::layout_parent() const { return owner_.get() ? owner_.get() : parent_.get(); }

void node::link(element* parent, int index) {
    parent_ = parent;
    owner_.reset();
    index_ = index;
    if (parent && !uid_) uid_ = next_uid();
}

int node::index() const {
    if (index_ >= 0) {
        if (const element* above = parent()) above->refresh_child_indices();
    }
    return index_;
}

node* node::next_sibling() const {
    int at = index();
    return at < 0 || !parent() || at + 1 >= parent()->child_count() ? nullptr : parent()->children()[size_t(at + 1)].get();
}

node* node::prev_sibling() const {
    int at = index();
    return at <= 0 || !parent() ? nullptr : parent()->children()[size_t(at - 1)].get();
}

// A removed node may keep its document as a parent, to which it isn't attached.
bool node::is_attached() const { return parent() && (index_ != -1 || owner() || !parent()->is_document()); }

bool node::is_connected() const {
    const node* n = this;
    for (; n->is_attached(); n = n->layout_parent()) {}
    return n->is_document();
}

bool node::is_descendant_of(const node& ancestor, bool or_self) const {
    if (or_self && this == &ancestor) return true;
    for (const element* e = is_attached() ? parent() : nullptr; e; e = e->is_attached() ? e->parent() : nullptr) {
        if (e == &ancestor) return true;
    }
    return false;
}

document* node::get_document() const {
    const element* above = layout_parent();
    return above ? above->get_document() : nullptr;
}

view* node::view() const {
    document* page = get_document();
    return page && page != this ? page->view() : nullptr;
}

element* node::layout_container(bool through_owner) const {
    element* e = through_owner ? layout_parent() : parent();
    while (e && !e->is_block() && !e->is_style_hidden()) {
        element* above = through_owner ? e->layout_parent() : e->parent();
        if (!above) break;
        e = above;
    }
    return e;
}

element* node::text_block() const {
    element* container = layout_container();
    return container && container->is_text_block() ? container : nullptr;
}

element* node::closest_block(html::view& v) const {
    element* e = parent();
    while (e && !e->is_block_container(v)) e = e->parent();
    return e;
}

bool node::remove(bool forget_document, html::view* v) {
    tool::handle<node> keep(this);
    tool::handle<element> above(parent());
    if (!above) return false;
    document* page = get_document();
    if (is_attached()) above->take_child(*this);
    if (!above->is_fragment()) {
        above->set_flag(element::inherited_state_known, false);
        if (v) {
            v->request_restyle(*above);
            v->request_full_relayout(*above);
        }
    }
    link(forget_document ? nullptr : page, -1);
    return true;
}

void node::unbind(html::view*) { uid_ = 0; }

bool node::equals(const node& other) const {
    if (is_element() != other.is_element()) return false;
    if (!is_element()) return chars() == other.chars();
    const element &a = *as_element(), &b = *other.as_element();
    return a.tag == b.tag && identifying_key(a) == identifying_key(b) &&
           std::equal(a.children().begin(), a.children().end(), b.children().begin(), b.children().end(),
                      [](const auto& x, const auto& y) { return x->equals(*y); });
}

tool::ustring node::lang() const { return layout_parent() ? layout_parent()->lang() : tool::ustring(); }
tool::ustring node::theme() const { return layout_parent() ? layout_parent()->theme() : tool::ustring(); }

tool::handle<const style> node::parent_style(html::view& v) const {
    element* above = layout_parent();
    if (!above) return style::empty();
    above->used_style(v);
    return above->used_style_handle();
}

bookmark node::position_in_parent(bool after) const { return {parent(), index(), after}; }

}  // namespace html

/*
 * Keeps what a node knows of itself and of its place: its number, its parent, its index there, and
 * the owner that generated nodes have instead of a parent. All changes of place go through link(),
 * which scripts hear of. The stored index may be out of date, so index() checks it against the
 * parent's list and repairs it when asked. Most questions about ancestors climb by parent(); those
 * about layout, page and style climb by layout_parent(), which prefers the owner.
 */
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/script_links.h"
#include "foundation/outside_holds.h"
#include "foundation/thread_calls.h"
#include "layout/layout_flow.h"

#include <algorithm>
#include <atomic>
#include <cassert>

namespace html {

namespace {

// −1001, −1002, …: negative, so that they are never taken for indices. After two billion it begins anew. Each thread
// takes many at once.
int next_uid() {
    constexpr uint32_t many = 1 << 12;
    static std::atomic<uint32_t> taken = 0;
    static thread_local uint32_t next = 0;
    // True at the thread's first call and after each 4096 numbers. The shared counter moves by
    // whole blocks, so that next stays a multiple of 4096 here, even after an overflow.
    if (next % many == 0) next = taken.fetch_add(many, std::memory_order_relaxed);
    // The largest sum, 1000 + 0x7FFFEFFF, still fits an int. For 0 the result is ~1000 = −1001. It
    // is never 0, which marks a node without a number.
    return ~int(1000 + next++ % 0x7FFFF000);
}

[[maybe_unused]] const bool is_covered = (tool::outside_holds::cover_class(tool::type_of<node>()), true);

// What tells two elements of one parent apart for a reader.
const tool::ustring& identifying_key(const element& e) {
    bool by_value = e.tag == tag::button || e.tag == tag::option;
    for (int id : {int(attr::id), int(attr::key), by_value ? int(attr::value) : int(attr::name)}) {
        if (!e.get_attribute(id).is_empty()) return e.get_attribute(id);
    }
    // Reached by a button or option that has at most a name. For others the name was already found
    // empty, and so is the result.
    return e.get_attribute(attr::name);
}

}  // namespace

thread_local script_links* script_links::current = nullptr;

node::node(kind k) : uid_(next_uid()), kind_(k), thread_number_(tool::async::thread_calls::own_number()) {
    stay_on_thread();
}
node::~node() = default;

bool node::query_interface(std::string_view name, void** out) {
    if (name != class_name() && name != "node.html") return resource::query_interface(name, out);
    if (out) *out = this;
    return true;
}

element* node::page_it_left() const { return page_it_left_.get(); }
// Layout puts what rules have made into blocks of its own.
element* node::owner() const {
    const element_extras* extras = is_element() ? as_element()->extras_if_any() : nullptr;
    element* maker = extras ? extras->made_for.get() : nullptr;
    return maker ? maker : owner_.get();
}
void node::set_owner(element* e) { owner_ = e; }
// Goes by the field and not by owner(): the way up leads through the block that layout made, while
// owner() prefers the element it was made for.
element* node::layout_parent() const { return owner_.get() ? owner_.get() : parent(); }

// A negative index means that the node has left. The first argument is then the page to remember,
// or null to forget that, too.
void node::link(element* parent, int index) {
    assert(thread_number_ == tool::async::thread_calls::own_number());
    // A parent unlinks its children as it ends. A page that doesn't list the node any more can't.
    parent_ = index < 0 ? nullptr : parent;
    page_it_left_ = index < 0 ? parent : nullptr;
    // An owner left here would make a removed node count as attached.
    owner_.reset();
    index_ = index;
    if (parent) renew_uid();
    tell_scripts_of_place(*this);
}

// Does something only after unbind(), which sets the number to 0. A node that merely moves keeps
// its number.
void node::renew_uid() {
    if (uid_) return;
    uid_ = next_uid();
    tell_scripts_of_place(*this);
}

// Who goes through a list and changes it on the way asks for what stands close behind the part that is numbered. Who
// sorts its children one by one asks anywhere: to look for them takes a fraction of numbering them all.
int node::index() const {
    constexpr int few = 64;
    const element* above = index_ < 0 ? nullptr : parent();
    if (!above) return index_;
    const child_list& all = above->child_list_;
    auto is_right = [&] { return index_ < all.size() && all[index_] == this; };
    // With 10 children numbered of 200, this numbers up to the one at 73. An empty list is left
    // out, since size − 1 would be no place in it.
    if (!is_right() && !all.is_empty())
        above->number_children(all[std::min(above->numbered_ + few, all.size()) - 1].get());
    if (is_right()) return index_;
    // Only the child that was found gets its index; those between stay unnumbered, and numbered_
    // doesn't move.
    const auto found = std::find(all.begin() + above->numbered_, all.end(), this);
    if (found != all.end()) (*found)->index_ = int(found - all.begin());
    return index_;
}

node* node::next_sibling() const {
    // Asked first, as it may correct the stored index. A negative one means that there are no
    // siblings.
    int at = index();
    return at < 0 || !parent() || at + 1 >= parent()->child_count() ? nullptr
                                                                    : parent()->children()[size_t(at + 1)].get();
}

node* node::prev_sibling() const {
    int at = index();
    return at <= 0 || !parent() ? nullptr : parent()->children()[size_t(at - 1)].get();
}

// A removed node may keep its document as a parent, to which it isn't attached. Generated ones have only an owner.
bool node::is_attached() const { return owner_.get() || (parent() && (index_ != -1 || !parent()->is_document())); }

bool node::is_connected() const {
    const node* n = this;
    // Needs no check for null: what is attached has an owner or a parent. The climb ends at the
    // first node that isn't attached, and only a document counts there.
    for (; n->is_attached(); n = n->layout_parent()) {
    }
    return n->is_document();
}

bool node::is_descendant_of(const node& ancestor, bool or_self) const {
    if (or_self && this == &ancestor) return true;
    // Each step asks whether the node is attached, so what was removed is no descendant of the
    // page it left. Nor is a generated node one, having just an owner.
    for (const element* e = is_attached() ? parent() : nullptr; e; e = e->is_attached() ? e->parent() : nullptr) {
        if (e == &ancestor) return true;
    }
    return false;
}

int node::depth() const {
    int depth = 0;
    for (const element* e = parent(); e; e = e->parent()) ++depth;
    return depth;
}

// Who was removed still knows its page, but doesn't stand in it.
element* node::common_ancestor(const node& a, const node& b) {
    auto depth_of = [](const node* n) {
        int depth = 0;
        while ((n = n->parent_)) ++depth;
        return depth;
    };
    const node *x = &a, *y = &b;
    // With depths of 5 and 3, x climbs two steps. From equal depths both climb together, and in
    // separate trees both become null at once, which ends the loop.
    int down = depth_of(x) - depth_of(y);
    for (; down > 0; --down) x = x->parent_;
    for (; down < 0; ++down) y = y->parent_;
    while (x != y) x = x->parent_, y = y->parent_;
    // Only when both are the same text or comment: its parent is the answer.
    if (x && !x->is_element()) x = x->parent();
    return x ? const_cast<node*>(x)->as_element() : nullptr;
}

document* node::get_document() const {
    const element* e = layout_parent();
    while (e && !e->is_document()) e = e->layout_parent();
    return e ? e->get_document() : nullptr;
}

view* node::view() const {
    document* page = get_document();
    // A page that is the node itself is not asked, as that could lead back here without end.
    return page && page != this ? page->view() : nullptr;
}

element* node::layout_container(bool through_owner) const {
    element* e = through_owner ? layout_parent() : parent();
    while (e && !e->is_block() && !e->is_style_hidden()) {
        element* above = through_owner ? e->layout_parent() : e->parent();
        // The topmost element is returned even if it is no block, so callers must check what they
        // get, as text_block() does.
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
    // Taking the child out may drop the last handle to this node, and what follows may drop the
    // parent's. Both must last until the end.
    tool::handle<node> keep(this);
    tool::handle<element> above(parent());
    if (!above) return false;
    // Asked while the node still stands in the tree; afterwards the way up is gone. The same goes
    // for the index below.
    document* page = forget_document || is_document() ? nullptr : get_document();
    if (is_attached()) {
        int at = index();
        above->take_child(*this);
        above->children_changed(v, element::content_removed, at);
        layout::drop_box_of(*above, *this);
    }
    link(page, -1);
    return true;
}

void node::unbind(html::view*) {
    // The next link() to a parent or page gives a new number.
    uid_ = 0;
    tell_scripts_of_place(*this);
}

bool node::equals(const node& other) const {
    if (is_element() != other.is_element()) return false;
    if (!is_element()) return chars() == other.chars();
    const element &a = *as_element(), &b = *other.as_element();
    // Other attributes don't count. Children are compared in order, and lists of different length
    // are unequal.
    return a.tag == b.tag && identifying_key(a) == identifying_key(b) &&
           std::equal(a.children().begin(), a.children().end(), b.children().begin(), b.children().end(),
                      [](const auto& x, const auto& y) { return x->equals(*y); });
}

bool node::is_aria_hidden() const { return is_element() && as_element()->attributes().get_bool(attr::aria_hidden); }

tool::ustring node::lang() const { return layout_parent() ? layout_parent()->lang() : tool::ustring(); }
tool::ustring node::theme() const { return layout_parent() ? layout_parent()->theme() : tool::ustring(); }

tool::handle<const style> node::parent_style(html::view& v) const {
    element* above = layout_parent();
    if (!above) return style::empty();
    // Called for its effect, before the handle is taken: the style is to be the one used in this
    // view.
    above->used_style(v);
    return above->used_style_handle();
}

bookmark node::position_in_parent(bool after) const {
    const int at = index();
    return at < 0 ? bookmark() : bookmark(parent(), at, after);
}

}  // namespace html

#include "script/components/element_patch.h"

#include "script/components/child_matching.h"
#include "script/components/component_updates.h"
#include "script/components/element_building.h"
#include "script/dom/content_element.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"
#include "view/events/behavior.h"

namespace qjs {

namespace {

using html::element;
using html::node;

bool patch_element(const xcontext&, element&, const virtual_node& wanted);

std::vector<child_identity> identities(const xcontext& c, const node_list& nodes) {
    std::vector<child_identity> all;
    all.reserve(size_t(nodes.size()));
    for (const tool::handle<node>& n : nodes) all.push_back(child_identity::of(c, *n));
    return all;
}

// Finds or makes a child for each item, then puts all in their order. Scripts run meanwhile, and may take children
// away.
class child_patch {
public:
    child_patch(const xcontext& c, element& place, JSValueConst content)
        : c_(c),
          place_(&place),
          there_(place.children()),
          waiting_(identities(c, there_)),
          wanted_(flat_children(c, content)) {}

    void run() {
        while (next_ < wanted_.size()) take(hvalue(wanted_[next_]));
        for (int left = waiting_.first(); left >= 0; left = waiting_.first()) {
            waiting_.remove(left);
            if (there_[left]->parent() == place_.get()) there_[left]->remove(true, place_->view());
        }
        arrange();
    }

private:
    void take(const hvalue& item) {
        const child_identity id = child_identity::of(c_, item.get());
        const int first = waiting_.first();
        const int match = first < 0 ? -1 : waiting_[first].matches(id) ? first : waiting_.find(id);
        if (match >= 0) {
            keep(match, item);
        } else if (id.what != child_identity::kind::component) {
            build(c_, item.get(), place_.get(), arranged_);
        } else if (built_component made = build_component(c_, virtual_node(c_, item.get()), place_.get());
                   made.element) {
            arranged_.push(made.element);
        } else if (!made.list.is_empty()) {
            // Its items are matched like all others.
            const std::vector<hvalue> items = flat_children(c_, made.list.get());
            wanted_.insert(wanted_.begin() + long(next_) + 1, items.begin(), items.end());
        }
        ++next_;
    }

    void keep(int match, const hvalue& item) {
        element* e = there_[match]->as_element();
        if (e && !patch_element(c_, *e, virtual_node(c_, item.get()))) return;  // it goes with those that are left
        waiting_.remove(match);
        arranged_.push(there_[match]);
    }

    // What stands right already isn't touched, and what only moves keeps its focus.
    void arrange() {
        node_list fresh;
        for (const tool::handle<node>& n : arranged_) {
            if (n->parent() != place_.get() || !n->is_attached()) fresh.push(n);
        }
        place_->insert_children_at(first_place_of(fresh), fresh, place_->view());
        if (place_->arrange_children(arranged_, place_->view())) return;
        // Scripts have changed the list meanwhile.
        for (int i = 0; i < arranged_.size() && i < place_->child_count(); ++i) {
            if (place_->children()[size_t(i)] != arranged_[i]) place_->insert_child(i, arranged_[i], place_->view());
        }
    }
    int first_place_of(const node_list& fresh) const {
        return fresh.is_empty() ? 0 : std::min(arranged_.index_of(fresh[0]), place_->child_count());
    }

    const xcontext& c_;
    const tool::handle<element> place_;
    const node_list there_;
    waiting_children waiting_;
    std::vector<hvalue> wanted_;
    size_t next_ = 0;
    node_list arranged_;
};

// What people have typed into a field is no content of the page's making.
bool has_own_text(element& e) {
    html::view* v = e.view();
    return html::tag::get_content(e.tag) == html::tag::content::void_ ||
           (v && html::any_behavior(e.behaviors(), [&](html::ctl& b) { return b.accepts_text_input(*v, e); }));
}

void patch_children(const xcontext& c, element& e, JSValueConst content) {
    element* place = has_own_text(e) ? nullptr : patched_content_of(e);
    if (place) child_patch(c, *place, content).run();
}

// Answers whether the element still stands for the node.
bool patch_element(const xcontext& c, element& e, const virtual_node& wanted) {
    const tool::handle<element> keep(&e);
    void* object = keeper_of(c).object_of(e);
    // Who renders alone has the data that were there the last time.
    render_frame frame(c, hvalue(script_own_value(c, object ? JS_MKPTR(JS_TAG_OBJECT, object) : JS_UNDEFINED,
                                                  c.runtime()[symbol::context])));
    const rendering result = render(c, wanted, &e, e.parent());
    if (!result.node) return false;
    patch_children(c, e, result.node.children.get());
    apply_attributes(c, e, result.node);
    if (wanted.is_component()) set_component(c, e, wanted, frame);
    return true;
}

}  // namespace

element* patch(const xcontext& c, element& e, JSValueConst content, bool children_only) {
    const tool::handle<element> keep(&e);
    script_call_scope scope(c.view());
    try {
        if (!virtual_node::is_one(c, content)) {
            if (JS_IsArray(c, content) > 0) patch_children(c, e, content);
            return &e;
        }
        virtual_node node(c, content);
        // A component's element keeps what its caller has given it.
        const virtual_node called = component_of(c, e);
        if (called && !node.is_component()) node = with_attributes_of_call(c, node, called.attributes.get());
        if (children_only)
            patch_children(c, e, node.children.get());
        else if (!patch_element(c, e, node))
            e.remove(true, e.view());
        return &e;
    } catch (const exec_exception&) {
        component_has_thrown(c, e);
        return nullptr;
    }
}

}  // namespace qjs

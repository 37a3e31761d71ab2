#include "script/components/element_patch.h"

#include "dom/element_values.h"
#include "dom/element_walker.h"
#include "script/components/child_matching.h"
#include "script/components/component_places.h"
#include "script/components/component_updates.h"
#include "script/dom/content_element.h"
#include "script/dom/kept_values.h"
#include "view/events/behavior.h"

namespace qjs {

namespace {

using html::element;
using html::node;

void patch_element(const xcontext&, element&, const virtual_node& wanted);
shown_component patch_component(const xcontext&, element&, const virtual_node& wanted, element* parent);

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
    // Of all that the place holds, or of neighbours in it.
    child_patch(const xcontext& c, element& place, const node_list& there, std::vector<hvalue> wanted)
        : c_(c),
          place_(&place),
          there_(there),
          before_(there.is_empty() ? nullptr : there[0]->prev_sibling()),
          has_all_(there.size() == place.child_count()),
          waiting_(identities(c, there)),
          wanted_(std::move(wanted)) {}

    void run() {
        while (next_ < wanted_.size()) take(hvalue(wanted_[next_]));
        for (int left = waiting_.first(); left >= 0; left = waiting_.first()) {
            waiting_.remove(left);
            leaving_.push(there_[left]);
        }
        for (const tool::handle<node>& n : leaving_) {
            if (n->parent() == place_.get()) n->remove(true, place_->view());
        }
        arrange();
    }

private:
    void take(const hvalue& item) {
        ++next_;
        if (item.is_empty()) return void(arranged_.push(open_places_.pop()));
        const child_identity id = child_identity::of(c_, item.get());
        const int first = waiting_.first();
        const int match = first < 0 ? -1 : waiting_[first].matches(id) ? first : waiting_.find(id);
        if (id.what == child_identity::kind::component) {
            take_component(match, virtual_node(c_, item.get()));
        } else if (match < 0) {
            build(c_, item.get(), place_.get(), arranged_);
        } else {
            if (element* e = there_[match]->as_element()) patch_element(c_, *e, virtual_node(c_, item.get()));
            waiting_.remove(match);
            arranged_.push(there_[match]);
        }
    }

    void take_component(int match, const virtual_node& node) {
        html::node* known = match < 0 ? nullptr : there_[match].get();
        element* e = !known ? nullptr : known->is_element() ? known->as_element() : component_placed_at(c_, *known);
        const shown_component made =
            e ? patch_component(c_, *e, node, place_.get()) : build_component(c_, node, place_.get());
        if (known) waiting_.remove(match);
        if (known && known != made.element.get() && known != made.place.begin.get()) leaving_.push(known);
        if (made.element) return void(arranged_.push(made.element));
        if (made.place) {
            for (int i = match + 1; known == made.place.begin.get() && i < there_.size(); ++i) {
                if (there_[i] == made.place.end) waiting_.remove(i);
            }
            arranged_.push(made.place.begin);
            open_places_.push(made.place.end);
        }
        // Its items are matched like all others.
        std::vector<hvalue> items = flat_children(c_, made.list.get());
        if (made.place) items.emplace_back();
        wanted_.insert(wanted_.begin() + long(next_), items.begin(), items.end());
    }

    // What stands right already isn't touched, and what only moves keeps its focus.
    void arrange() {
        const int from =
            before_ && before_->is_attached() && before_->parent() == place_.get() ? before_->index() + 1 : 0;
        node_list fresh;
        for (const tool::handle<node>& n : arranged_) {
            if (n->parent() != place_.get() || !n->is_attached()) fresh.push(n);
        }
        if (!fresh.is_empty())
            place_->insert_children_at(std::min(from + arranged_.index_of(fresh[0]), place_->child_count()), fresh,
                                       place_->view());
        if (has_all_ && place_->arrange_children(arranged_, place_->view())) return;
        // There are others, too.
        for (int i = 0; i < arranged_.size() && from + i < place_->child_count(); ++i) {
            if (place_->children()[size_t(from + i)] != arranged_[i])
                place_->insert_child(from + i, arranged_[i], place_->view());
        }
    }

    const xcontext& c_;
    const tool::handle<element> place_;
    const node_list there_;
    const tool::handle<node> before_;
    const bool has_all_;
    waiting_children waiting_;
    std::vector<hvalue> wanted_;  // an empty one ends the place that was opened last
    size_t next_ = 0;
    node_list arranged_, leaving_, open_places_;
};

// What people have typed into a field is no content of the page's making.
bool has_own_text(element& e) {
    html::view* v = e.view();
    if (v) e.used_style(*v);  // brings the behaviors
    return html::tag::get_content(e.tag) == html::tag::content::void_ ||
           (v && html::any_behavior(e.behaviors(), [&](html::ctl& b) { return b.accepts_text_input(*v, e); }));
}

// A list whose markup names a value may get the option for it later.
bool names_missing_option(element& e) {
    const tool::ustring& value = e.get_attribute(html::attr::value);
    return e.tag == html::tag::select && !value.is_empty() && !html::find_below(e, [&](element& option) {
               return html::is_option(option) && option.get_attribute(html::attr::value) == value;
           });
}

void patch_children(const xcontext& c, element& e, JSValueConst content) {
    element* place = has_own_text(e) ? nullptr : patched_content_of(e);
    if (place) child_patch(c, *place, node_list(place->children()), flat_children(c, content)).run();
}

void patch_element(const xcontext& c, element& e, const virtual_node& wanted) {
    const tool::handle<element> keep(&e);
    const bool lacks_option = names_missing_option(e);
    patch_children(c, e, wanted.children.get());
    apply_attributes(c, e, wanted);
    if (lacks_option && !names_missing_option(e)) show_value(e, e.get_attribute(html::attr::value));
}

// As another kind of element, it holds nothing of what it held before.
void become(element& e, int tag) {
    if (e.tag == tag) return;
    html::view* v = e.view();
    element* content = has_own_text(e) ? nullptr : patched_content_of(e);
    if (content) content->clear(v);
    e.morph(tag, v);
    if (v) e.used_style(*v);  // brings the behaviors
}

shown_component patch_component(const xcontext& c, element& e, const virtual_node& wanted, element* parent) {
    const tool::handle<element> keep(&e);
    render_frame frame(c, kept_with(c, e, symbol::context));
    rendering result = render(c, wanted, &e, parent);
    if (!result.node) return without_element(c, std::move(result), wanted, frame);
    become(e, result.node.tag_id(c));
    patch_element(c, e, result.node);
    set_component(c, e, wanted, frame);
    return {&e, {}, {}};
}

void replace(const xcontext& c, element& e, const shown_component& made) {
    const tool::handle<element> parent = e.is_attached() ? e.parent() : nullptr;
    node_list nodes;
    if (made.place) nodes.push(made.place.begin);
    build(c, made.list.get(), parent.get(), nodes);
    if (made.place) nodes.push(made.place.end);
    if (parent) parent->insert_children_at(e.index(), nodes, parent->view());
    e.remove(true, e.view());
}

// What the body throws while the element is changed is told to the components around it.
template <class Body>
element* patched(const xcontext& c, element& e, Body&& body) {
    const tool::handle<element> keep(&e);
    script_call_scope scope(c.view());
    try {
        body();
        return &e;
    } catch (const exec_exception&) {
        component_has_thrown(c, e);
        return nullptr;
    }
}

}  // namespace

element* patch(const xcontext& c, element& e, JSValueConst content, bool children_only) {
    return patched(c, e, [&] {
        // Who renders alone has the data that were there the last time.
        const render_frame frame(c, kept_with(c, e, symbol::context));
        if (!virtual_node::is_one(c, content)) {
            if (JS_IsArray(c, content) > 0) patch_children(c, e, content);
            return;
        }
        virtual_node node(c, content);
        // A component's element keeps what its caller has given it.
        const virtual_node called = component_of(c, e);
        if (called && !node.is_component()) node = with_attributes_of_call(c, node, called.attributes.get());
        if (children_only) {
            patch_children(c, e, node.children.get());
        } else if (!node.is_component()) {
            patch_element(c, e, node);
        } else if (const shown_component made = patch_component(c, e, node, e.parent()); !made.element) {
            replace(c, e, made);
        }
    });
}

element* patch_again(const xcontext& c, element& e) {
    const virtual_node node = component_of(c, e);
    const node_list there = e.is_attached() ? node_list{&e} : nodes_at(place_of(c, e));
    element* parent = there.is_empty() ? nullptr : there[0]->parent();
    if (!parent) return patch(c, e, node.object.get());  // a popup, or the page itself
    return patched(c, e, [&] { child_patch(c, *parent, there, {node.object}).run(); });
}

}  // namespace qjs

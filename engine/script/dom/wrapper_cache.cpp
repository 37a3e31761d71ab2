/*
 * Joins native nodes with their script objects. wrap_node gives the object of a node, or makes it
 * and enters it in the `node_keeper` of its runtime. The object holds the node; while the node
 * stands in a page, its link holds the object too, so that what scripts have stored in it is not
 * lost. When a node loses its place it is put into `parting_`, and let_go later drops the hold
 * unless the node has found a place again. For detached trees mark_from tells the engine's
 * collector who keeps whom, and a finalized object gives its node back through object_ended.
 */
#include "script/dom/wrapper_cache.h"

#include "dom/element_walker.h"
#include "dom/event_demand.h"
#include "script/asset_class.h"
#include "script/document_context.h"
#include "script/dom/element_stay.h"
#include "script/dom/node_classes.h"
#include "script/events/listeners.h"
#include "script/graphics/unseen_images.h"
#include "script/scalar_conversion.h"
#include "script/script_runtime.h"
#include "script/selection/range_class.h"
#include "script/selection/selection_class.h"
#include "script/window/script_window.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

// A value without a reference of its own: it is for looking and marking. Whoever is to keep the
// object has to go through hvalue::hold.
JSValue lent(void* object) { return JS_MKPTR(JS_TAG_OBJECT, object); }

node_keeper& keeper_of(JSRuntime* engine) { return *runtime::of(engine).nodes; }

// The order decides: documents are elements as well, and anything within an svg is of the svg
// class, even a template. After the first three tests the node has to be an element, since
// as_element is not checked.
const script_class& class_for(const html::node& n) {
    if (n.is_comment()) return comment_class;
    if (n.is_text()) return text_class;
    if (n.is_document()) return document_class;
    const html::element& e = *n.as_element();
    if (e.tag == html::tag::svg || e.is_inside_svg()) return svg_element_class;
    if (e.tag == html::tag::template_) return template_class;
    return e.is_fragment() ? fragment_class : element_class;
}

// What a stranger holds and no view shows is his, as all that his scripts create or copy: he may have given it
// something to run.
void note_stranger(html::element& e) {
    // The answer false means "not this one", so find_below goes on through the whole subtree.
    const auto give = [](html::element& one) { return one.written_by.made_in = html::authorship::page::apart, false; };
    if (!e.view()) give(e), html::find_below(e, give);
}

// Styles attach the behaviors that the object's members ask, and may give it a class.
void resolve_style(html::node& n) {
    html::element* e = n.as_element();
    html::view* v = e ? e->view() : nullptr;
    // The flag keeps a style that is being resolved from being asked for again from within.
    if (v && e->is_connected() && !e->has_flag(html::element::resolving_style)) e->used_style(*v);
}

}  // namespace

node_keeper& keeper_of(JSContext* c) { return keeper_of(JS_GetRuntime(c)); }

// A runtime without a stranger reaches whatever has a node. For a stranger his page decides, and a
// range needs both of its ends in sight. A link without a node counts as in reach, but a view
// without a root does not.
bool is_in_reach(JSValueConst object, native_link link) {
    const auto sees = [&](const html::node* n) {
        const context* const page = n ? runtime::of(object).stranger : nullptr;
        return !page || page->may_see(*n);
    };
    if (const xview* v = find_native<xview>(link)) return v->root() && sees(v->root());
    if (const range* r = find_native<range>(link)) return sees(r->start.node.get()) && sees(r->end.node.get());
    for (const html::ctl* control : {control_in(link), control_of_selection(link)}) {
        if (control) return sees(control->owner.get());
    }
    return sees(find_native<html::node>(link));
}

JSValue wrap_node(JSContext* context, html::node* n) {
    if (!n || !context::of(context).may_see(*n)) return JS_NULL;
    node_keeper& keeper = keeper_of(context);
    if (void* known = keeper.object_of(*n)) return hvalue::hold(lent(known)).release();
    // What layout has made is represented by its owner, and so gets no link of its own.
    if (const html::element* e = n->as_element(); e && e->is_made_for_layout()) return wrap_node(context, e->owner());
    // Resolving the style may run code that takes the node out of the tree; this keeps it alive
    // until the object holds it.
    tool::handle<html::node> keep(n);
    resolve_style(*n);
    // Asked a second time, since resolving the style may already have made the object, as when a
    // class is given. A node must not end up with two.
    if (void* known = keeper.object_of(*n)) return hvalue::hold(lent(known)).release();
    hvalue object(new_object(context, class_for(*n), stored_form(keep)));
    // From here on the node is known; if it stands in a page, the link takes its hold on the
    // object at once.
    keeper.add(*n, JS_VALUE_GET_PTR(object.get()));
    html::element* e = n->as_element();
    if (e && !context::of(context).is_trusted()) note_stranger(*e);
    // What stands in no page may be somebody's mail that is about to be cleaned: it loads when a script says so.
    if (e && e->tag == html::tag::img && e->is_connected()) load_unseen_image(context, *e);
    return object.release();
}

// ---- Who keeps whom

node_keeper::node_keeper(runtime& scripts)
    : scripts_(scripts), first_(current ? static_cast<node_keeper&>(*current) : *this) {
    current = &first_;
    first_.all_.push_back(this);
}

// Its own nodes end after this, and the tree still tells of them.
node_keeper::~node_keeper() {
    std::erase(first_.all_, this);
    if (current == this) current = nullptr;
}

// Programs listen in the pages that they frame, and so may those.
std::vector<tool::handle<context>> node_keeper::find_outside(html::element& e) const {
    // Gives contexts other than the page's own that have an object for e: the program around the
    // page, and strangers. Closed ones are left out at the end.
    std::vector<tool::handle<context>> found;
    html::document* const page = e.get_document();
    const context* const own = page ? context::existing(*page) : nullptr;
    const html::document* const program = page && object_of(e) ? html::find_program_around(*page) : nullptr;
    if (context* c = program && program != page ? context::existing(*program) : nullptr) found.emplace_back(c);
    for (const node_keeper* keeper : all_) {
        context* const stranger = keeper->scripts_.stranger;
        if (stranger && stranger != own && keeper->object_of(e)) found.emplace_back(stranger);
    }
    std::erase_if(found, [](const auto& c) { return c->is_closed(); });
    return found;
}

// Whether the place of the node is reason enough to keep its object. Callers compare this with
// is_owned, which tells whether the link holds the object now.
bool node_keeper::owns(const html::node& n, const link& l) {
    if (!n.uid()) return false;
    if (l.is_kept || (n.parent() && n.is_attached())) return true;
    // Shown by a view, or kept by a history until somebody goes back.
    const html::document* page = n.is_document() ? n.get_document() : nullptr;
    return page && page->view() &&
           (page->view()->root() == page || page->load_state == html::document::progress::loaded);
}

void node_keeper::add(html::node& n, void* object) { update(n, links_[&n] = {.object = object}); }

// To be called whenever the place of a node may have changed. Gaining a place takes hold of the
// object at once, while losing it only queues the node: is_owned stays true until let_go. So a
// node that a script takes out and puts back keeps its object throughout.
void node_keeper::update(html::node& n, link& l) {
    if (!n.uid()) {
        l.is_kept = false;
        if (l.stay) note_move(*n.as_element());
    }
    if (owns(n, l) == l.is_owned) return;
    if (l.is_owned) {
        // Asked before the node goes into the list. With no script running, the view is asked to
        // open a script call scope later; one such call serves the whole list, so only its first
        // entry posts.
        html::view* v = first_.parting_.empty() && !runtime::runs_scripts() ? n.view() : nullptr;
        first_.parting_.emplace_back(&n);
        if (v) v->post([] { script_call_scope(nullptr); });
    } else {
        l.is_owned = true;
        // The reference that is released from the hvalue here now belongs to the link; let_go
        // gives it back with JS_FreeValueRT.
        hvalue::hold(lent(l.object)).release();
    }
}

std::shared_ptr<listener_list> node_keeper::make_listeners(JSContext* c, html::node& n) {
    // Wrapping makes sure that there is a link, and holding the object keeps it from ending, which
    // would erase the link with its listeners.
    const hvalue object(wrap_node(c, &n));
    std::shared_ptr<listener_list>& listeners = links_[&n].listeners;
    if (!listeners) listeners = std::make_shared<listener_list>(n.as_element());
    return listeners;
}

// Followed elements within the popup are told first, then the node is marked as kept in each
// runtime that has an object for it. The mark lasts until the node has no uid.
void node_keeper::kept_by_page(html::node& n) {
    if (html::element* popup = n.as_element()) {
        auto tell = [this](html::element& e) {
            return e.has_flag(html::followed_by_scripts) && (page_changed(e), false);
        };
        tell(*popup);
        html::find_below(*popup, tell);
    }
    for (node_keeper* keeper : all_) {
        auto known = keeper->links_.find(&n);
        if (known == keeper->links_.end()) continue;
        known->second.is_kept = true;
        keeper->update(n, known->second);
    }
}

void node_keeper::let_go() {
    // What ends here may take others along.
    while (!parting_.empty()) {
        // The list is taken out before the work, since objects that end here may add to it; the
        // outer loop repeats until nothing new has come.
        for (const tool::handle<html::node>& n : std::exchange(parting_, {})) {
            for (size_t i = 0; i < all_.size(); ++i) all_[i]->let_go(*n);
        }
    }
}

void node_keeper::let_go(const html::node& n) {
    auto known = links_.find(&n);
    // Asked anew, because the node may have found a place since it was queued.
    if (known == links_.end() || !known->second.is_owned || owns(n, known->second)) return;
    // Cleared before the object is freed: that may finalize it and erase this link, so nothing may
    // touch `known` afterwards.
    known->second.is_owned = false;
    if (scripts_.stranger && scripts_.stranger->is_closed()) scripts_.collect_later();
    JS_FreeValueRT(scripts_.engine(), lent(known->second.object));
}

void node_keeper::let_go_of_many(JSContext* context) {
    // A long script that removes nodes in a loop would otherwise hold them all until later. Below
    // 500 they wait.
    constexpr size_t many = 500;
    const bool are_many = first_.parting_.size() >= many;
    if (are_many && runtime::may_end_nodes() && script_is_called_by_scripts(context)) first_.let_go();
}

void node_keeper::release(html::node& n) {
    // With the last reference the node would end right here, perhaps within a finalizer. The list
    // takes a hold first, the count goes from 1 to 2 and back to 1, and the node ends in let_go.
    if (n.ref_count() == 1) first_.parting_.emplace_back(&n);
    n.release();
}

void release_later(tool::handle<html::node> n) {
    // Without a node or a keeper there is nothing to put off: the handle just ends with this call.
    if (n && html::script_links::current) static_cast<node_keeper*>(html::script_links::current)->release(std::move(n));
}

void node_keeper::object_ended(html::node& n, void* object) {
    // The link may name another object by now; then it stays, and just this object's hold on the
    // node is given back.
    if (object_of(n) == object) links_.erase(&n);
    release(n);
}

// The object has to be of the native type of nodes and still without one. The reference added here
// is given back in object_ended when the object is finalized.
void node_keeper::add_object(html::node& n, JSValueConst fresh) {
    if (native_in(fresh).type != &native_type_of<html::node> || script_native_of(fresh))
        throw om::type_error("a new object of a class that extends Element expected");
    n.add_ref();
    JS_SetOpaque(fresh, &n);
}

// The nodes below it own their objects, and all of it may be a circle. In a page, the page keeps them all.
void node_keeper::mark_from(const html::node& top, JS_MarkFunc* mark) const {
    auto known = links_.find(&top);
    if (known == links_.end()) return;
    if (known->second.listeners) known->second.listeners->mark(scripts_.engine(), mark);
    if (known->second.stay) known->second.stay->window_listeners.mark(scripts_.engine(), mark);
    // An object that the link owns reports nothing below itself; the walk from the unowned top of
    // its tree does that.
    if (known->second.is_owned) return;
    // A stack of its own instead of recursion, so the depth of the tree does not matter.
    std::vector<const html::node*> open = {&top};
    while (!open.empty()) {
        const html::node& n = *open.back();
        open.pop_back();
        if (known = links_.find(&n); known != links_.end() && &n != &top) {
            if (!known->second.is_owned) continue;  // its own object tells of what is below it
            // The walk goes on below an owned node too, since its own object ends at the test
            // above. In a detached div > p > b, the object of the div reports those of p and of b.
            JS_MarkValue(scripts_.engine(), lent(known->second.object), mark);
        }
        for (const tool::handle<html::node>& child : n.children()) open.push_back(child.get());
        const html::element* e = n.as_element();
        // The content of a template is not among its children, and would be missed.
        if (const html::node* content = e ? html::template_content(*e) : nullptr) open.push_back(content);
    }
}

int node_keeper::attribute_id(JSContext* context, JSValueConst name, bool registers) {
    // Names that are no strings get no atom; they are converted to text below, and are not
    // remembered.
    const JSAtom atom = JS_IsString(name) ? JS_ValueToAtom(context, name) : JS_ATOM_NULL;
    if (auto known = attribute_ids_.find(atom); known != attribute_ids_.end()) {
        // The map holds its own reference to the atom, so the one just made is given back.
        JS_FreeAtom(context, atom);
        return known->second;
    }
    const tool::string text = to_string(context, name);
    const int id = registers ? html::attr::id_of_name(text) : html::attr::find_id(text);
    if (atom == JS_ATOM_NULL) return id;
    // The atom stays, for as long as the engine does.
    if (id >= 0)
        attribute_ids_[atom] = id;
    else
        JS_FreeAtom(context, atom);
    return id;
}

// ---- Stand-ins

namespace {

class text_stand_in final : public html::text {
public:
    text_stand_in(kind k, const char* name) : text(k, u""), name_(name) {}
    tool::string debug_name() const override { return tool::string(name_) + "(prototype of)"; }
    tool::ustring node_name() const override { return is_comment() ? u"#comment" : u"#text"; }

private:
    const char* const name_;
};

class element_stand_in final : public html::element {
public:
    element_stand_in() : element(html::tag::unknown) {}
    tool::string debug_name() const override { return "Element(prototype of)"; }
};

}  // namespace

// Gives a node for the prototype object of a class, which has none of its own, and null for any
// other object. The nodes are made together at the first need and then shared: Node and Comment
// have the same one, as have the kinds of elements.
html::node* node_keeper::stand_in(JSContext* context, JSValueConst prototype) {
    auto is_of = [&](const script_class& c) {
        hvalue its(JS_GetClassProto(context, c.id));
        return JS_IsObject(prototype) && JS_VALUE_GET_PTR(its.get()) == JS_VALUE_GET_PTR(prototype);
    };
    if (!node_) {
        node_ = new text_stand_in(html::node::kind::comment, "Node");
        text_ = new text_stand_in(html::node::kind::text, "Text");
        element_ = new element_stand_in;
        document_ = new html::document("about:blank");
    }
    if (is_of(node_class) || is_of(comment_class)) return node_.get();
    if (is_of(text_class)) return text_.get();
    if (is_of(document_class)) return document_.get();
    for (const script_class* c : {&element_class, &svg_element_class, &template_class, &fragment_class}) {
        if (is_of(*c)) return element_.get();
    }
    return nullptr;
}

// ---- What the engine calls

void finalize_node(JSRuntime* engine, JSValue object) {
    auto* n = static_cast<html::node*>(script_native_of(object));
    // An object that never got a node has nothing to give back.
    if (n) keeper_of(engine).object_ended(*n, JS_VALUE_GET_PTR(object));
}

void mark_nodes_below(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    auto* n = static_cast<html::node*>(script_native_of(object));
    const node_keeper& own = keeper_of(engine);
    // Just the object that the link names reports what is below the node. A second one would
    // report the same references again, and the collector counts them.
    if (n && own.object_of(*n) == JS_VALUE_GET_PTR(object)) own.mark_from(*n, mark);
}

tool::value node_to_value(JSContext*, JSValueConst object) {
    return tool::value::make_resource(find_native<html::node>(native_in(object)));
}

// ---- Companions

JSValue new_companion(JSContext* context, const script_class& c, html::element* e) {
    // Companions hold their element but have no link in the keeper, so this makes a new object at
    // each call.
    return e ? new_object(context, c, stored_form(tool::handle<html::element>(e))) : JS_NULL;
}

void finalize_companion(JSRuntime* engine, JSValue object) {
    // Goes through the keeper, so that an element whose last hold this was ends in let_go and not
    // within the finalizer.
    if (auto* e = static_cast<html::element*>(script_native_of(object))) keeper_of(engine).release(*e);
}

}  // namespace qjs

// The script objects of nodes. Each node has one at most, and members of all classes take and return nodes by it.
//
// A node that stands in a tree, or that a view shows, owns its object: what scripts have put on it lasts as long as the
// node is there. Any other node lives as long as its object does, and what scripts drop dies.
#pragma once

#include "dom/document.h"
#include "dom/fragment.h"
#include "dom/script_links.h"
#include "script/binding/native_objects.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <vector>

namespace qjs {

class listener_list;
class context;
class runtime;
class xcontext;
struct element_stay;
struct content_places;

// The same object each time; null for no node, and for what a sandboxed page doesn't see. What was made for layout is
// a part of the element that it shows.
JSValue wrap_node(JSContext*, html::node*);

// What the scripts of a runtime know of nodes. The first one of a thread hears what the tree tells, and passes it on.
class node_keeper final : public html::script_links {
public:
    explicit node_keeper(runtime&);
    ~node_keeper();
    // Those that listen to the element, or have its object, though it isn't in their page.
    std::vector<tool::handle<context>> find_outside(html::element&) const;

    // Null, or the node's object; lent.
    void* object_of(const html::node& n) const {
        auto known = links_.find(&n);
        return known == links_.end() ? nullptr : known->second.object;
    }
    // What it has asked to hear of lasts as long as its object does; null while there is nothing.
    listener_list* listeners_of(const html::node& n) const {
        auto known = links_.find(&n);
        return known == links_.end() ? nullptr : known->second.listeners.get();
    }
    std::shared_ptr<listener_list> make_listeners(JSContext*, html::node&);
    // element_stay.cpp. Null for elements that nobody follows; the node has an object.
    element_stay* stay_of(const html::node&) const;
    std::shared_ptr<element_stay> make_stay(context& page, html::element&);
    void end_stays_in(html::document&);
    void note_move(html::element&);
    bool has_moved() const { return !moved_.empty(); }  // they hear of it with the next update
    // components/content_places.h. Null while nobody has noted any; the node has an object.
    const content_places* places_in(const html::node& n) const {
        auto known = links_.find(&n);
        return known == links_.end() ? nullptr : known->second.places.get();
    }
    void note_places(html::node& n, std::shared_ptr<const content_places> p) { links_[&n].places = std::move(p); }
    void add(html::node&, void* object);
    void object_ended(html::node&, void* object);
    // A new object of a class that extends the node's: it stands for the node, too, but nobody finds it by it. Throws
    // om::type_error for any other object.
    void add_object(html::node&, JSValueConst fresh);
    // For the garbage collector: what a node that has no page holds by the nodes below it.
    void mark_from(const html::node&, JS_MarkFunc*) const;

    // The tree never lets go of a script object while it changes, and the engine never ends a node while it frees
    // objects: both leave that to the end of the outermost script call, or to the view's next update.
    bool has_parting() const { return !parting_.empty(); }
    void let_go();
    // The same for one script that drops nodes by the thousand. Members call it that make nodes, before anything else.
    void let_go_of_many(JSContext*);
    // Instead of releasing the node here and now.
    void release(html::node&);
    void release(tool::handle<html::node> n) { first_.parting_.push_back(std::move(n)); }

    // Answers in the place of a prototype whose members somebody reads, a debugger for instance. Null for other
    // objects.
    html::node* stand_in(JSContext*, JSValueConst prototype);

    // The number of the attribute that a script names; −1 when nobody has used the name yet and it isn't to be
    // registered.
    int attribute_id(JSContext*, JSValueConst name, bool registers);

    void place_changed(html::node& n) override {
        for (node_keeper* keeper : all_) {
            if (auto known = keeper->links_.find(&n); known != keeper->links_.end()) keeper->update(n, known->second);
        }
    }
    void kept_by_page(html::node&) override;
    void page_changed(html::element& e) override {
        for (node_keeper* keeper : all_) keeper->note_move(e);
    }
    bool is_known(const html::node& n) const override {
        return std::ranges::any_of(all_, [&](const node_keeper* keeper) { return keeper->object_of(n); });
    }
    void picture_arrived(html::element&) override;  // script/graphics/unseen_images.cpp
    // element_hooks.cpp
    bool get_value(html::element&, tool::value&) override;
    bool set_value(html::element&, const tool::value&) override;
    bool holds_point(html::element&, gool::pointf) override;
    bool paint(html::element&, html::painted_layer, gool::graphics&, gool::point) override;

private:
    struct link {
        void* object;
        std::shared_ptr<listener_list> listeners;
        std::shared_ptr<element_stay> stay;
        std::shared_ptr<const content_places> places;
        bool is_owned = false;  // by the node
        bool is_kept = false;   // a popup
    };
    struct followed_element {
        tool::handle<html::element> element;
        hvalue object;
    };
    void tell_of_moves();
    static bool owns(const html::node&, const link&);
    void update(html::node&, link&);
    void let_go(const html::node&);

    runtime& scripts_;
    node_keeper& first_;             // perhaps itself; it has the parting nodes of all
    std::vector<node_keeper*> all_;  // of the first one, which lives as long as they do
    std::unordered_map<const html::node*, link> links_;
    std::vector<tool::handle<html::node>> parting_;
    std::vector<followed_element> moved_;  // into a page or out of one, which they have yet to hear
    std::unordered_map<JSAtom, int> attribute_ids_;
    tool::handle<html::node> node_, text_, element_, document_;
};

node_keeper& keeper_of(JSContext*);
// For destructors of what script objects hold: the engine may run them while it frees objects.
void release_later(tool::handle<html::node>);

// For the rows of classes whose objects hold nodes.
void finalize_node(JSRuntime*, JSValue object);
void mark_nodes_below(JSRuntime*, JSValueConst object, JS_MarkFunc*);
tool::value node_to_value(JSContext*, JSValueConst object);
// For classes whose objects show a side of an element, and hold that element.
JSValue new_companion(JSContext*, const script_class&, html::element*);  // null for none
void finalize_companion(JSRuntime*, JSValue object);

// Objects of node classes hold an html::node; those of an element's companions, its style for instance, an
// html::element.
template <std::derived_from<html::node> T>
struct native<T> {
    static constexpr bool is_element = std::derived_from<T, html::element>;
    static constexpr const char* expected = std::is_same_v<T, html::document> ? "Document was deleted"
                                            : is_element                      ? "Element expected"
                                                                              : "Node was deleted";
    static constexpr const char* deleted = std::is_same_v<T, html::document> ? "Document was deleted"
                                           : is_element                      ? "Element was deleted"
                                                                             : "Node was deleted";

    static bool held_as(const native_type* type) {
        return type == &native_type_of<html::node> || type == &native_type_of<html::element>;
    }
    static T* find(native_link link) {
        return as_wanted(link.type == &native_type_of<html::node> ? static_cast<html::node*>(link.stored)
                                                                  : static_cast<html::element*>(link.stored));
    }
    static T* stand_in(JSContext* context, JSValueConst prototype) {
        return as_wanted(keeper_of(context).stand_in(context, prototype));
    }
    static JSValue wrap(JSContext* context, html::node& n) { return wrap_node(context, &n); }

private:
    static T* as_wanted(html::node* n) {
        if constexpr (std::is_same_v<T, html::node>)
            return n;
        else if constexpr (std::is_same_v<T, html::element>)
            return n ? n->as_element() : nullptr;
        else
            return tool::as<T>(n);
    }
};

}  // namespace qjs

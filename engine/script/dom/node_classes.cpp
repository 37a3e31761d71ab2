/*
 * Offers nodes, comments and texts to scripts through tables of native functions that read a
 * node's neighbours, kind and text, and change its place and content. Comment and Text name Node
 * as their parent, so their tables add little, and the functions for description and characters
 * serve all three. Parameters of type node_or_none let scripts pass null or undefined, and each
 * function decides what that means. declare_node_classes registers the classes, with parents ahead
 * of the classes that build on them.
 */
#include "script/dom/node_classes.h"

#include "dom/element_walker.h"
#include "script/document_context.h"
#include "script/dom/content_element.h"
#include "script/dom/wrapper_cache.h"
#include "script/window/script_window.h"
#include "view/page_rights.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::node;
using node_or_none = std::optional<node*>;  // undefined is none here, too

// ---- Around the node

node* first_child(node& n) { return n.children().is_empty() ? nullptr : n.children().front().get(); }
// The test for emptiness comes first because size() - 1 is no valid index in an empty list.
node* last_child(node& n) { return n.children().is_empty() ? nullptr : n.children()[n.children().size() - 1].get(); }
// A copy with a handle to each child: an array already given stays as it is when the tree changes.
tool::array<tool::handle<node>> child_nodes(node& n) { return tool::array<tool::handle<node>>(n.children()); }
node* next_sibling(node& n) { return n.next_sibling(); }
node* previous_sibling(node& n) { return n.prev_sibling(); }
int node_index(node& n) { return n.index(); }
bool has_child_nodes(node& n) { return !n.children().is_empty(); }
// Only a node with a place among the children has a parent for scripts. With a negative index the
// answer is null, even if parent() is set.
html::element* parent_node(node& n) { return n.index() >= 0 ? n.parent() : nullptr; }
xview* parent_window(const xcontext& c, node& n) { return window_around(c, n.view()); }
// What stands in no page yet belongs to that of its script.
html::document* owner_document(const xcontext& c, node& n) {
    return n.is_document() ? nullptr : n.get_document() ? n.get_document() : c.document();
}
bool is_connected(node& n) { return n.is_connected(); }
// A node contains itself, which the second comparison ensures.
bool contains(node& n, node_or_none other) { return n.contains(other.value_or(nullptr)) || other == &n; }

// Climbs by parent_node, so it ends at the first node without a place among children. A node in no
// tree is its own root.
node* root_node(node& n) {
    node* root = &n;
    while (html::element* above = parent_node(*root)) root = above;
    return root;
}

html::element* common_parent(node_or_none a, node_or_none b) {
    node *x = a.value_or(nullptr), *y = b.value_or(nullptr);
    return x && y ? node::common_ancestor(*x, *y) : nullptr;
}

// Where the other one is, as the web numbers it: what sorts elements asks for it.
int compare_position(node& n, node* other) {
    // The values are bits that are joined: an ancestor of n gives 8 | 2 = 10, and a node inside n
    // gives 16 | 4 = 20.
    enum { none = 0, elsewhere = 1, before = 2, behind = 4, around = 8, within = 16 };
    if (!other) throw om::type_error("node expected");
    if (other == &n) return none;
    // Both cases of containment must be settled before the climb below. There the shared ancestor
    // could be one of the two nodes, and a climb that starts from it would never meet it.
    if (other->contains(&n)) return around | before;
    if (n.contains(other)) return within | behind;
    node *a = &n, *b = other;
    const html::element* shared = node::common_ancestor(n, *other);
    // Nodes of separate trees have no real order, so their addresses decide. That keeps the
    // answers opposite, as sorting needs: if one side gets 1 | 4 = 5, the other gets 1 | 2 = 3.
    // std::less is used because a plain < on unrelated pointers has no specified result.
    if (!shared) return elsewhere | (std::less<node*>()(a, b) ? behind : before);
    while (a->parent() != shared) a = a->parent();
    while (b->parent() != shared) b = b->parent();
    // After the climb both are children of the shared ancestor, so their indexes can be compared.
    // If n lies under child 0 and the other under child 2, the other is behind, which is 4.
    return a->index() < b->index() ? behind : before;
}

// ---- What it is

tool::string description(node& n) { return n.debug_name(); }
// Also of a prototype.
tool::string to_text(call& c) {
    // Reads `this` by hand, since a prototype has no node of its own. stand_in is tried next, and
    // refuse gets the link only if that finds nothing either.
    const native_link link = native_in(c.self);
    node* n = find_native<node>(link);
    if (!n) n = native<node>::stand_in(c.context, c.self);
    if (!n) refuse<node>(link);
    return n->debug_name();
}
int node_type(node& n) { return n.node_type(); }
bool is_text(node& n) { return n.is_text(); }
bool is_comment(node& n) { return n.is_comment(); }
// A document is an element natively too, and is left out here so that scripts can tell them apart.
bool is_element(node& n) { return n.is_element() && !n.is_document(); }
bool is_document(node& n) { return n.is_document(); }
// Null and undefined equal nothing. The first half also guards the double dereference, which needs
// a value that is there and isn't null.
bool is_equal(node& n, node_or_none other) { return other.value_or(nullptr) && n.equals(**other); }
bool is_same(node& n, node_or_none other) { return other.value_or(nullptr) == &n; }

tool::ustring node_name(node& n) { return n.node_name(); }

// ---- Its text

tool::ustring characters(node& n) { return tool::ustring(n.chars()); }
void set_characters(node& n, tool::ustring text) {
    // Elements ignore nodeValue. Without this line the text would reach set_text, as it does for
    // textContent, and replace what the element holds.
    if (n.is_element()) return;
    n.set_text(text, n.view());
}
int length(node& n) { return n.is_element() ? int(n.children().size()) : int(n.chars().length()); }
tool::ustring text_content(node& n) { return n.is_element() ? n.as_element()->get_text_content() : characters(n); }
// Serves the constructors of Text and Comment: without an argument, the new node is empty.
tool::ustring given_text(call& c) { return c.count ? to_wstring(c.context, c.argument(0)) : tool::ustring(); }

// What has no text shows none: cell.textContent = row.note
void set_text_content(const xcontext& c, node& n, JSValueConst text) {
    const bool is_nothing = JS_IsNull(text) || JS_IsUndefined(text);
    n.set_text(is_nothing ? tool::ustring() : to_wstring(c, text), n.view());
}

tool::handle<node> make_text(call& c) { return new html::text(given_text(c)); }
tool::handle<node> make_comment(call& c) { return new html::comment(given_text(c)); }

// Walks back to the first of the adjoining texts, then joins them forward. For the neighbours "a",
// "b" and "c", each of them answers "abc". An element or a comment between texts ends the run, and
// so does the end of the list, where the sibling is null.
tool::ustring whole_text(html::text& t) {
    auto text_beside = [](node* n) { return n && n->is_text(); };
    node* first = &t;
    while (text_beside(first->prev_sibling())) first = first->prev_sibling();
    tool::ustring whole;
    for (node* n = first; text_beside(n); n = n->next_sibling()) whole += n->chars();
    return whole;
}

// ---- Changes

void remove(node& n, bool keeps_state) {
    // The parent may hold the last other handle to the node, so this one keeps it alive until the
    // call is done.
    tool::handle<node> keep(&n);
    // The flag is turned round on its way: remove() from a script leaves keeps_state false and
    // passes true.
    n.remove(!keeps_state, n.view());
}
void detach(node& n) { n.remove(false, n.view()); }

tool::handle<node> clone(node& n) {
    const tool::handle<node> copy = n.clone();
    return copy;
}

// Makes an element the owner of a node without putting the node among its children. Null gives up
// the owner: the checks are skipped, and the function ends once the owner is cleared.
void attach(node& n, html::element* owner) {
    if (n.owner() == owner) return;
    // This check and the next come before set_owner, so that a refusal leaves the node with its
    // former owner.
    if (owner && !owner->can_own(n)) throw om::type_error("is already owned");
    if (owner) check_crossing(n, *owner);
    n.set_owner(owner);
    html::element* e = n.as_element();
    html::view* v = owner ? owner->view() : nullptr;
    // The rest is for an element whose new owner is in a view. A text, or an owner without a view,
    // has nothing to show yet.
    if (!e || !v) return;
    owner->get_document()->adopt_popup(*e);
    v->request_restyle(*e);
}

// ---- Tables

constexpr int type_flags = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

// parentNode and parentElement share one getter, so they always agree, also where the parent is
// the document.
constinit const auto node_members = members(
    getter<description>(symbol_tag, type_flags), getter<first_child>("firstChild"), getter<last_child>("lastChild"),
    getter<child_nodes>("childNodes"), getter<next_sibling>("nextSibling"), getter<previous_sibling>("previousSibling"),
    getter<is_connected>("isConnected"), getter<node_name>("nodeName", type_flags),
    getter<node_type>("nodeType", type_flags), getter<node_index>("nodeIndex", type_flags),
    accessor<characters, set_characters>("nodeValue", type_flags), getter<owner_document>("ownerDocument", type_flags),
    getter<parent_node>("parentNode", type_flags), getter<parent_node>("parentElement", type_flags),
    getter<parent_window>("parentWindow", type_flags), accessor<text_content, set_text_content>("textContent"),
    method<remove>("remove", 1), method<detach>("detach", 0), method<attach>("attach", 1),
    method<clone>("cloneNode", 1), method<contains>("contains", 1),
    method<compare_position>("compareDocumentPosition", 1), method<root_node>("getRootNode", 0),
    method<has_child_nodes>("hasChildNodes", 0), method<is_equal>("isEqualNode", 1), method<is_same>("isSameNode", 1),
    getter<is_text>("nodeIsText"), getter<is_comment>("nodeIsComment"), getter<is_element>("nodeIsElement"),
    getter<is_document>("nodeIsDocument"), method<to_text>("toString", 0), constant("ELEMENT_NODE", 1),
    constant("ATTRIBUTE_NODE", 2), constant("TEXT_NODE", 3), constant("CDATA_SECTION_NODE", 4),
    constant("PROCESSING_INSTRUCTION_NODE", 7), constant("COMMENT_NODE", 8), constant("DOCUMENT_NODE", 9),
    constant("DOCUMENT_TYPE_NODE", 10), constant("DOCUMENT_FRAGMENT_NODE", 11));

// The node types stand here a second time, so that scripts find them on the constructor, as
// Node.TEXT_NODE, as well as on each node.
constinit const auto node_statics =
    functions(method<common_parent>("commonParent", 2), constant("ELEMENT_NODE", 1, type_flags),
              constant("ATTRIBUTE_NODE", 2, type_flags), constant("TEXT_NODE", 3, type_flags),
              constant("CDATA_SECTION_NODE", 4, type_flags), constant("PROCESSING_INSTRUCTION_NODE", 7, type_flags),
              constant("COMMENT_NODE", 8, type_flags), constant("DOCUMENT_NODE", 9, type_flags),
              constant("DOCUMENT_TYPE_NODE", 10, type_flags), constant("DOCUMENT_FRAGMENT_NODE", 11, type_flags));

// data uses the same pair of functions as nodeValue, so both show and change the same characters.
constinit const auto comment_members =
    members(getter<description>(symbol_tag, type_flags), accessor<characters, set_characters>("data", type_flags),
            getter<length>("length", type_flags));
constinit const auto text_members =
    members(getter<description>(symbol_tag, type_flags), accessor<characters, set_characters>("data", type_flags),
            getter<length>("length", type_flags), getter<whole_text>("wholeText"));

}  // namespace

constinit const script_class node_class{.name = "Node",
                                        .published_flags = hidden,
                                        .holds = holds<node>,
                                        .constructor = unbound,
                                        .members = node_members,
                                        .statics = node_statics,
                                        .to_value = node_to_value,
                                        .mark = mark_nodes_below,
                                        .finalizer = finalize_node};
// new Comment("x") goes through make_comment. The node it returns stands in no tree until a script
// inserts it.
constinit const script_class comment_class{.name = "Comment",
                                           .published_flags = hidden,
                                           .holds = holds<node>,
                                           .constructor = made_by<make_comment>,
                                           .parent = &node_class,
                                           .members = comment_members,
                                           .to_value = node_to_value,
                                           .mark = mark_nodes_below,
                                           .finalizer = finalize_node};
constinit const script_class text_class{.name = "Text",
                                        .published_flags = hidden,
                                        .holds = holds<node>,
                                        .constructor = made_by<make_text>,
                                        .parent = &node_class,
                                        .members = text_members,
                                        .to_value = node_to_value,
                                        .mark = mark_nodes_below,
                                        .finalizer = finalize_node};

void declare_node_classes(JSContext* context) {
    for (const script_class* c : {&node_class, &comment_class, &text_class}) declare(context, *c);
    // Must stay between the two loops: the classes for SVG, templates and fragments name
    // element_class as their parent, just as Comment and Text above name node_class, which is
    // first in its list.
    declare_element_class(context);
    for (const script_class* c : {&svg_element_class, &template_class, &fragment_class, &document_class})
        declare(context, *c);
}

}  // namespace qjs

/*
 * Offers the edits of a transaction context to scripts, one thin function for each. A function
 * adapts the script's arguments, calls the context and hands its value back unchanged, so the
 * outcome of an edit is decided there. Nothing is kept here between calls.
 */
#include "script/selection/transaction_class.h"

#include "controls/editor/script_transactions.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

using html::element, html::node, tool::value;
using transaction = html::behavior::transact_ctx;

// A null text is what tells the context to remove the attribute instead of setting it.
value remove_attribute(transaction& t, element& e, const tool::string& name) {
    return t.set_attribute(e, name, nullptr);
}
// The address of an empty text is still not null, so "" sets an empty attribute and doesn't remove
// it. The pointer is good only during the call.
value set_attribute(transaction& t, element& e, const tool::string& name, const tool::ustring& text) {
    return t.set_attribute(e, name, &text);
}
value set_tag(transaction& t, element& e, const tool::string& name) { return t.set_tag(e, name); }
// A missing node and a null one both reach the context as null.
value set_text(transaction& t, std::optional<node*> n, tool::wchars text) {
    return t.set_text(n.value_or(nullptr), text);
}
value set_inner_html(transaction& t, element& e, const tool::string& markup) { return t.set_inner_html(e, markup); }

// The offset goes on as the script gave it; a negative one isn't raised to 0 as place_in does for
// selections.
value insert_html(transaction& t, node* n, int offset, const tool::string& markup) {
    return t.insert_html(n, offset, markup);
}
value insert_text(transaction& t, node* n, int offset, tool::wchars text) { return t.insert_text(n, offset, text); }
// The new node is taken by reference, so there must be one, while the place's node is a pointer.
value insert_node(transaction& t, node* n, int offset, node& fresh) { return t.insert_node(n, offset, fresh); }

value delete_selection(transaction& t) { return t.delete_selection(); }
// Two places, each a node with its offset, passed on in the order given and not sorted here.
value delete_range(transaction& t, node* from, int start, node* to, int end) {
    return t.delete_range(from, start, to, end);
}
value delete_node(transaction& t, node& n) { return t.delete_node(n); }
value collapse_selection(transaction& t) { return t.collapse_selection(); }

value split(transaction& t, node* n, int offset, element& up_to) { return t.split(n, offset, up_to); }
value wrap_range(transaction& t, node* from, int start, node* to, int end, element& wrapper) {
    return t.wrap(from, start, to, end, wrapper);
}
value unwrap_element(transaction& t, element& e) { return t.unwrap(e); }
value exec_command(transaction& t, const tool::ustring& name, const value& parameter) {
    return t.exec_command(name, parameter);
}
value last_position(transaction& t) { return t.last_position(); }

// The numbers count the script's arguments without the transaction itself: setAttribute has 3, for
// element, name and text.
constinit const auto rows = members(
    tag("Transaction"), method<remove_attribute>("removeAttribute", 2), method<set_attribute>("setAttribute", 3),
    method<set_tag>("setTag", 2), method<set_text>("setText", 2), method<set_inner_html>("setInnerHTML", 2),
    method<insert_html>("insertHTML", 3), method<insert_text>("insertText", 3), method<insert_node>("insertNode", 3),
    method<delete_selection>("deleteSelection", 0), method<delete_range>("deleteRange", 4),
    method<delete_node>("deleteNode", 1), method<collapse_selection>("collapseSelection", 0), method<split>("split", 3),
    method<wrap_range>("wrap", 5), method<unwrap_element>("unwrap", 1), method<exec_command>("execCommand", 2),
    getter<last_position>("lastPosition"));

}  // namespace

// It is published on nothing, since scripts meet a transaction only as what their function is
// given.
constinit const script_class transaction_class{
    .name = "Transaction", .published_on = nullptr, .holds = holds<transaction>, .members = rows};

}  // namespace qjs

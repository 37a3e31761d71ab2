/*
 * Walks the nodes below a root for scripts, in either direction. step is the core: it lets walk
 * move by one node, tests the node's type against the mask and then asks the script's filter,
 * until a node passes or the walk ends. nextNode, previousNode and next share one position, so
 * calls to them can be mixed and continue the same walk. Nodes are kept by handles, while the
 * filter's script values must be shown to the engine's collector through mark.
 */
#include "script/collections/node_iterator.h"

#include "dom/tree_order.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"

namespace qjs {

using html::node;

// acceptNode is read once, here, so a script that replaces it on the filter later changes nothing.
// Without a function in accept_, is_accepted lets each node through.
node_iterator::node_iterator(const xcontext& c, node* root, int what_to_show, JSValueConst filter)
    : root_(root),
      what_to_show_(what_to_show),
      filter_(hvalue::hold(filter)),
      accept_(JS_IsObject(filter) ? c.get(filter, name::acceptNode) : hvalue()) {}

node_iterator::~node_iterator() {
    for (const tool::handle<node>& n : {root_, current_, visited_}) release_later(n);
}

node* node_iterator::walk(bool forwards) {
    const bool enters = !std::exchange(passes_content_, false);
    // Without a current node, at the start or after the end, the walk sets out from the root; a
    // null root gives null at once.
    node* const at = current_ ? current_.get() : root_.get();
    current_ = at ? html::next_node(*at, *root_, forwards, enters || !current_) : nullptr;
    // Kept apart from current_, so that referenceNode still has the last node when the walk has
    // ended.
    if (current_) visited_ = current_;
    return current_.get();
}

node* node_iterator::step(const xcontext& c, bool forwards) {
    while (node* n = walk(forwards)) {
        // The mask has one bit for each node type: type 3 tests bit 2, which is SHOW_TEXT with the
        // value 4. It comes first, so the filter isn't called for types that are masked out. The
        // filter is script code and may move this very iterator, hence current_ is returned and
        // not n.
        if (what_to_show_ >> (n->node_type() - 1) & 1 && is_accepted(c, *n)) return current_.get();
    }
    return nullptr;
}

bool node_iterator::is_accepted(const xcontext& c, node& n) {
    constexpr int accept = 1, skip = 3;
    if (!JS_IsFunction(c, accept_.get())) return true;
    hvalue said;
    reported(c, [&] { said = c.call(accept_.get(), filter_.get(), {hvalue(wrap_node(c, &n))}); });
    // A filter that throws leaves said empty. The answer is then 0, which isn't accept, so the
    // node is passed over and the walk goes on.
    const int answer = said.is_empty() ? 0 : to_int(c, said.get());
    passes_content_ = answer == skip;
    return answer == accept;
}

// A filter may refer back to its iterator, and the collector can free such a cycle only if it sees
// both references. A further hvalue member would need its line here.
void node_iterator::mark(JSRuntime* engine, JS_MarkFunc* mark) const {
    JS_MarkValue(engine, filter_.get(), mark);
    JS_MarkValue(engine, accept_.get(), mark);
}

namespace {

node* next_node(const xcontext& c, node_iterator& i) { return i.step(c, true); }
node* previous_node(const xcontext& c, node_iterator& i) { return i.step(c, false); }
// Answers in the form of the iteration protocol, where nextNode gives the bare node or null.
JSValue next(call& c, node_iterator& i) {
    node* n = i.step(c.context, true);
    return n ? next_item(c, wrap_node(c.context, n)) : finished(c);
}
node* root(node_iterator& i) { return i.root(); }
node* reference_node(node_iterator& i) { return i.reference_node(); }
int what_to_show(node_iterator& i) { return i.what_to_show(); }
hvalue filter(node_iterator& i) { return hvalue::hold(i.filter()); }
// The iterator is its own iterator, so a for-of loop goes on from the present position.
node_iterator* again(node_iterator& i) { return &i; }

void mark_filter(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    // When held_alone gives null, nothing is marked; the collector then takes the references for
    // outside ones and keeps the filter alive.
    if (const node_iterator* i = held_alone<node_iterator>(object)) i->mark(engine, mark);
}

constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows = members<self_or<"NodeIterator was deleted">>(
    tag("NodeIterator"), method<next>("next", 0), method<next_node>("nextNode", 0),
    method<previous_node>("previousNode", 0), getter<filter>("filter", visible),
    getter<what_to_show>("whatToShow", visible), getter<reference_node>("referenceNode", visible),
    getter<root>("root", visible), method<again>(symbol_iterator, 0));

constexpr uint8_t fixed = JS_PROP_ENUMERABLE;
// Apart from SHOW_ALL, which has all bits set, each SHOW_ value is 1 << (type - 1), to suit the
// shift in step: 256 stands for type 9.
constinit const auto filter_constants =
    functions(constant("SHOW_ALL", -1, fixed), constant("SHOW_ATTRIBUTE", 2, fixed), constant("SHOW_TEXT", 4, fixed),
              constant("SHOW_ENTITY_REFERENCE", 16, fixed), constant("SHOW_ENTITY", 32, fixed),
              constant("SHOW_PROCESSING_INSTRUCTION", 64, fixed), constant("SHOW_ELEMENT", 1, fixed),
              constant("SHOW_COMMENT", 128, fixed), constant("SHOW_DOCUMENT", 256, fixed),
              constant("SHOW_DOCUMENT_TYPE", 512, fixed), constant("SHOW_DOCUMENT_FRAGMENT", 1024, fixed),
              constant("SHOW_NOTATION", 2048, fixed), constant("FILTER_ACCEPT", 1, fixed),
              constant("FILTER_REJECT", 2, fixed), constant("FILTER_SKIP", 3, fixed));

}  // namespace

constinit const script_class node_iterator_class{.name = "NodeIterator",
                                                 .published_on = nullptr,
                                                 .holds = holds<node_iterator>,
                                                 .members = rows,
                                                 .mark = mark_filter};

void declare_node_iterator(JSContext* context) {
    declare(context, node_iterator_class);
    hvalue filter(JS_NewObject(context)), global(JS_GetGlobalObject(context));
    install(context, filter.get(), filter_constants);
    // The definition takes over the reference, hence release.
    JS_DefinePropertyValueStr(context, global.get(), "NodeFilter", filter.release(), hidden);
}

}  // namespace qjs

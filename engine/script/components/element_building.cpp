/*
 * Makes nodes from content and appends them to a list in the order of the content. build goes down
 * through fragments and arrays, which leave no node of their own, and hands components to
 * child_patch. Elements are completed by fill: attributes first, then children by another
 * child_patch.
 */
#include "script/components/element_building.h"

#include "dom/document.h"
#include "foundation/scope.h"
#include "script/components/child_patch.h"
#include "script/components/render_frame.h"
#include "script/dom/content_element.h"
#include "script/dom/new_nodes.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

// The markup of scripts may hold itself.
static void fill(const xcontext& c, html::element& e, const virtual_node& node) {
    // Counts elements being filled inside one another, across calls of build that begin at depth 0
    // again. Markup that holds itself so ends in a range error.
    static thread_local int levels = 0;
    const tool::auto_state here(levels, levels + 1);
    if (levels > html::element::greatest_depth) throw om::range_error("markup is nested too deeply");
    apply_attributes(c, e, node);
    // patch_element reads this later: an element whose markup was and is empty keeps the children
    // that scripts gave it.
    leave_to_scripts(e, node.is_empty(c));
    if (!node.is_empty(c)) child_patch(c, &e).run(flat_children(c, node.children.get()));
}

shown_component build_component(const xcontext& c, const virtual_node& as_called, html::element* container,
                                render_frame& frame) {
    rendering result = render(c, as_called, nullptr, container);
    if (!result.node) return without_element(c, std::move(result), as_called, frame);
    // The element was there before its component had rendered, so it takes the tag of the result
    // only now.
    result.element->morph(result.node.tag_id(c));
    fill(c, *result.element, result.node);
    // Notes the node as called, not the rendered one: patch_again needs it to call the component
    // again.
    set_component(c, *result.element, as_called, frame);
    return {std::move(result.element), {}, {}};
}

// The depth grows with arrays and fragments only. [a, [b, c]] gives three nodes in a row.
void build(const xcontext& c, JSValueConst content, html::element* container, node_list& out, int depth) {
    check_nesting(depth);
    if (is_undefined(content) || shows_nothing(content)) return;
    if (virtual_node::is_one(c, content)) {
        const virtual_node node(c, content);
        if (node.is_component()) {
            out.push_range(child_patch(c, container).make(node));
        } else if (node.is_fragment(c)) {
            build(c, node.children.get(), container, out, depth + 1);
        } else {
            const tool::handle<html::element> e = new_element(node.tag_name(c));
            fill(c, *e, node);
            out.push(e);
        }
    } else if (JS_IsArray(c, content) > 0) {
        for (int i = 0, count = length_of_array(c, content); i < count; ++i)
            build(c, item_of_array(c, content, i).get(), container, out, depth + 1);
    } else if (html::node* there = find_native<html::node>(native_in(content))) {
        // Without a container there is nothing that the node could cross with.
        if (container) check_crossing(*there, *container);
        if (there->is_fragment())
            out.push_range(there->children());
        else
            out.push(there);
    } else {
        // What is left becomes text: the number 5 shows as "5".
        out.push(new html::text(to_wstring(c, content)));
    }
}

// Looks into arrays only and stops at the first find: [1, [node]] is answered one level down.
bool has_virtual_nodes(const xcontext& c, JSValueConst content, int depth) {
    check_nesting(depth);
    if (virtual_node::is_one(c, content)) return true;
    if (JS_IsArray(c, content) <= 0) return false;
    for (int i = 0, count = length_of_array(c, content); i < count; ++i) {
        if (has_virtual_nodes(c, item_of_array(c, content, i).get(), depth + 1)) return true;
    }
    return false;
}

}  // namespace qjs

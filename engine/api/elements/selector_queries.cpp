// Hosts find elements by selectors.
#include "api/elements/node_call.h"
#include "css/css_parser.h"
#include "dom/document.h"
#include "dom/selector_match.h"
#include "foundation/text_convert.h"
#include "style/style_rule.h"

using namespace api;
using html::element;
using html::view;

namespace {

// Walks the elements below a root in document order, or climbs from an element through its
// ancestors, and hands over what matches a selector list. next_below sets the order of the walk:
// the first child, else the next sibling of the element or of its nearest ancestor below the root,
// and null once the climb reaches the root. It doesn't descend into a document that it meets on
// the way. The 8-bit functions convert the selector and call the wide ones.
element* next_below(const element& root, element& e) {
    if (element* below = e.is_document() ? nullptr : e.first_element()) return below;
    for (element* at = &e; at && at != &root; at = at->parent()) {
        if (element* next = at->next_element()) return next;
    }
    return nullptr;
}

}  // namespace

// The receiver may remove what it gets: the search goes on behind it.
fenlow_result FenlowSelectElementsWImp(fenlow_element* e, const char16_t* selector, fenlow_element_receiver receiver,
                                       void* parameter) {
    if (!receiver) return FENLOW_BAD_PARAMETER;
    auto select = [](view& v, element& from, tool::wchars selector, fenlow_element_receiver receiver,
                     void* parameter) -> fenlow_result {
        tool::handle<element> root = &from;
        // Each leading "<" is cut off and moves the root one parent up: "<<p" looks for p below
        // the grandparent. Past the top the root stays null, and the view's root takes its place.
        for (; selector.starts_with(u"<"); selector = selector.skip(1)) {
            if (root) root = root->parent();
        }
        if (!root) root = v.root();
        const tool::array<tool::handle<html::style_def>> chains = html::parse_selector_list(selector);
        if (!root || chains.is_empty()) return FENLOW_OK;
        tool::handle<element> next = root->first_element();
        while (next) {
            const tool::handle<element> found = std::move(next);
            const bool matches = !found->is_document() && std::ranges::any_of(chains, [&](const auto& chain) {
                return found->matches(*chain, root.get());
            }) && html::speaks_of(*found, selector, *root, root.get());
            if (!matches) {
                next = next_below(*root, *found);
                continue;
            }
            // What follows when the element, with all below it, is gone.
            tool::handle<element> behind;
            // Has to be found before the receiver runs, because a removed element no longer leads
            // to its siblings. If the root holds A with a child A1, and then B, this finds B for
            // A: when A is removed, the search skips A1 and goes on at B.
            for (element* at = found.get(); at && at != root.get() && !behind; at = at->parent())
                behind = at->next_element();
            if (receiver(of_host(found.get()), parameter)) break;
            next = found->is_descendant_of(*root) ? next_below(*root, *found) : behind.get();
            // The receiver may have moved the element behind out of the root, too; the search ends
            // then.
            if (next && !next->is_descendant_of(*root)) break;
        }
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, select, e, tool::wchars(selector), receiver, parameter);
}

fenlow_result FenlowSelectElementsImp(fenlow_element* e, const char* selector, fenlow_element_receiver receiver,
                                      void* parameter) {
    return FenlowSelectElementsWImp(e, tool::utf8::to_wide_string(selector).c_str(), receiver, parameter);
}

fenlow_result FenlowSelectParentWImp(fenlow_element* e, const char16_t* selector, uint32_t depth,
                                     fenlow_element** out) {
    if (!e) return FENLOW_NULL_HANDLE;
    if (!selector || !out) return FENLOW_BAD_PARAMETER;
    auto select = [](view&, element& from, tool::wchars selector, uint32_t depth,
                     fenlow_element** out) -> fenlow_result {
        const tool::array<tool::handle<html::style_def>> chains = html::parse_selector_list(selector);
        *out = nullptr;
        for (element* at = &from; at && !at->is_document(); at = at->parent()) {
            if (std::ranges::any_of(chains, [&](const auto& c) { return at->matches(*c, at->get_document()); })) {
                *out = of_host(at);
                break;
            }
            // Counts after the test, so depth 1 looks at the element alone and 3 reaches its
            // grandparent. 0 wraps to 4294967295, which is in effect no limit.
            if (!--depth) break;
        }
        return FENLOW_OK;
    };
    return call_element(lateness::forbidden, select, e, tool::wchars(selector), depth, out);
}

fenlow_result FenlowSelectParentImp(fenlow_element* e, const char* selector, uint32_t depth, fenlow_element** out) {
    // A null selector stays null, so that the wide function can refuse it.
    return FenlowSelectParentWImp(e, selector ? tool::utf8::to_wide_string(selector).c_str() : nullptr, depth, out);
}

// The class of documents. A document is the root element of its page, and has the members of one.
#include "dom/edited_text.h"
#include "platform/desktop/window_host.h"
#include "script/collections/node_iterator.h"
#include "script/document_context.h"
#include "script/dom/element_upgrade.h"
#include "script/dom/new_nodes.h"
#include "script/dom/node_classes.h"
#include "script/dom/wrapper_cache.h"
#include "script/foreign_page.h"
#include "script/object_properties.h"
#include "script/selection/range_class.h"
#include "view/bound_images.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using html::document;
using html::element;

element* body(document& d) { return &d.get_body(); }
element* head(document& d) { return &d.get_head(); }
document* itself(document& d) { return &d; }
element* find_by_id(document& d, tool::wchars id) {
    element* found = d.find_by_id(id);
    return found && !html::is_edited_markup(*found) ? found : nullptr;  // that may be anybody's
}

hvalue global_object(const xcontext& c, document& d) {
    context* page = context::existing(d);
    if (!page) return hvalue(JS_NULL);
    return share_objects(c.page(), *page) ? hvalue(JS_GetGlobalObject(*page)) : globals_from_outside(c, d);
}

const char* ready_state(document& d) { return d.is_loading() ? "interactive" : "complete"; }
tool::string address(document& d) { return d.url().source; }
tool::url location(document& d) { return d.url(); }  // a copy: changing it goes nowhere
tool::string resolve(document& d, tool::string relative) {
    return relative.is_empty() ? d.url().source : tool::url::combine(d.url().source, relative);
}

// ---- New nodes

void set_attributes(const xcontext& c, element& e, JSValueConst attributes) {
    for_each_property(c, attributes, [&](JSAtom name, const hvalue& value) {
        const int id = html::attr::id_of_name(atom_text(c, name));
        e.set_attribute(id, to_wstring(c, value.get()), nullptr,
                        writer_of_attribute(script_is_written(attributes), id, value.get()));
    });
}

tool::handle<element> create_element(const xcontext& c, document&, tool::string name, JSValueConst attributes) {
    keeper_of(c).let_go_of_many(c);
    tool::handle<element> made = new_element(name);
    if (JS_IsObject(attributes)) set_attributes(c, *made, attributes);
    return made;
}
tool::handle<element> create_element_ns(const xcontext& c, document&, JSValueConst /*namespace*/, tool::string name) {
    keeper_of(c).let_go_of_many(c);
    return new_element(name);
}
tool::handle<html::node> create_text(const xcontext& c, document&, tool::wchars text) {
    keeper_of(c).let_go_of_many(c);
    return new html::text(text);
}
tool::handle<html::node> create_comment(document&, tool::wchars text) { return new html::comment(text); }
tool::handle<html::node> create_fragment(document&) { return new html::document_fragment; }

tool::handle<node_iterator> create_node_iterator(const xcontext& c, document&, std::optional<html::node*> root,
                                                 JSValueConst mask, JSValueConst filter) {
    const int shown = to_int_or_minus1(c, mask);
    return new node_iterator(c, root.value_or(nullptr), shown == -1 ? show_all_nodes : shown, filter);
}

// Without offsets, around all that the node holds.
tool::handle<range> create_range(document&, std::optional<html::node*> start, std::optional<int> from,
                                 std::optional<html::node*> end, std::optional<int> to) {
    html::node* const first = start.value_or(nullptr);
    if (!first) return new range;
    if (!from) return new range(first->start_position(), first->end_position());
    html::node* const last = end.value_or(nullptr);
    return last && to ? new range(place_in(first, *from), place_in(last, *to))
                      : new range(place_in(first, *from), place_in(first, *from));
}

// Without a view and scripts of its own.
tool::handle<document> create_html_document(document&) {
    tool::handle<document> page = new document("");
    page->append_child(new element(html::tag::head));
    page->append_child(new element(html::tag::body));
    return page;
}
document* create_document(document&) { return nullptr; }

// Without an image, what the address means now. null gives it up.
JSValue bind_image(call& c, document& page, tool::string address, JSValueConst given) {
    if (is_undefined(given)) return wrap(c.context, page.image_record(address).record().image);
    if (JS_IsNull(given)) return to_script(c, html::unbind_image(page, address));
    auto* image = find_native<gool::image>(native_in(given));
    if (!image) return to_script(c, false);
    image->url = address;
    html::bind_image(page, address, image);
    return to_script(c, true);
}

// What an element has asked for by requestPointerLock.
bool exit_pointer_lock(html::document& page) {
    xwing::window_host* host = page.view() ? xwing::window_host::of(*page.view()) : nullptr;
    return host && host->unlock_pointer();
}

constinit const auto document_members =
    members(tag("Document"), getter<body>("body", listed), getter<head>("head", listed),
            getter<itself>("documentElement", listed), getter<global_object>("globalThis", listed),
            getter<global_object>("defaultView", listed), method<find_by_id>("getElementById", 1),
            getter<ready_state>("readyState", listed), getter<address>("URL", listed),
            getter<location>("location", listed), method<resolve>("url", 1), method<create_element>("createElement", 2),
            method<create_element_ns>("createElementNS", 2), method<create_text>("createTextNode", 1),
            method<create_comment>("createComment", 1), method<create_fragment>("createDocumentFragment", 0),
            method<create_node_iterator>("createNodeIterator", 3), method<create_range>("createRange", 4),
            method<create_html_document>("createHTMLDocument", 1), method<create_document>("createDocument", 0),
            getter<itself>("implementation", listed), method<bind_image>("bindImage", 2),
            method<exit_pointer_lock>("exitPointerLock", 0));

}  // namespace

constinit const script_class document_class{.name = "Document",
                                            .holds = holds<html::node>,
                                            .constructor = element_constructor,
                                            .parent = &element_class,
                                            .members = document_members,
                                            .to_value = node_to_value,
                                            .mark = mark_nodes_below,
                                            .finalizer = finalize_node,
                                            .exotic = &element_hooks};

}  // namespace qjs

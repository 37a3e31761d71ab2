// Elements of a kind of their own: those of drawings, templates, and fragments.
#include "dom/writers.h"
#include "script/dom/element_upgrade.h"
#include "script/dom/new_nodes.h"
#include "script/dom/node_classes.h"
#include "script/dom/wrapper_cache.h"
#include "view/page_rights.h"

namespace qjs {

namespace {

using html::element;

// The element it is called on isn't used: the rect comes back attached to nothing, and the script
// has to insert it.
tool::handle<element> create_svg_rect(element&) { return new_element("rect"); }

// The lookup answers a const pointer. The cast drops that, since scripts may change the content
// they get here.
html::document_fragment* template_content(element& e) {
    return const_cast<html::document_fragment*>(html::template_content(e));
}

element* find_by_id(element& e, tool::wchars id) { return e.find_by_id(id); }

// A fragment has no markup of its own, whatever Element.prototype says.
void nothing(element&) {}

constinit const auto svg_members = members(tag("SVGElement"), method<create_svg_rect>("createSVGRect", 0));
constinit const auto template_members =
    members(tag("HTMLTemplateElement"), getter<template_content>("content", listed));
constinit const auto fragment_members =
    members(tag("DocumentFragment"), method<find_by_id>("getElementById", 1), getter<nothing>("innerHTML"),
            getter<nothing>("outerHTML"), getter<nothing>("innerText"));

}  // namespace

// Like the two classes below, it holds a plain html::node, so conversion, marking and finalizing
// use the same node functions for all three. Only the name and the added members differ.
constinit const script_class svg_element_class{.name = "SVGElement",
                                               .holds = holds<html::node>,
                                               .constructor = element_constructor,
                                               .parent = &element_class,
                                               .members = svg_members,
                                               .to_value = node_to_value,
                                               .mark = mark_nodes_below,
                                               .finalizer = finalize_node};
constinit const script_class template_class{.name = "HTMLTemplateElement",
                                            .holds = holds<html::node>,
                                            .constructor = element_constructor,
                                            .parent = &element_class,
                                            .members = template_members,
                                            .to_value = node_to_value,
                                            .mark = mark_nodes_below,
                                            .finalizer = finalize_node};
constinit const script_class fragment_class{.name = "DocumentFragment",
                                            .holds = holds<html::node>,
                                            .constructor = element_constructor,
                                            .parent = &element_class,
                                            .members = fragment_members,
                                            .to_value = node_to_value,
                                            .mark = mark_nodes_below,
                                            .finalizer = finalize_node};

// Lower-cased before the lookup, so that "DIV" and "div" give the same tag number.
tool::handle<html::element> new_element(const tool::string& tag_name) {
    return new_element(html::tag::id_of_name(tag_name.to_lower()));
}
tool::handle<html::element> new_element(int tag) {
    tool::handle<element> made = new element(tag);
    // Decided at creation, by who is acting at that moment. Elements made otherwise keep the
    // default mark.
    if (html::is_strangers_doing()) made->written_by.made_in = html::authorship::page::apart;
    // Done here rather than in the overload for names, because that one ends here too: a template
    // gets its content whether it is asked for by name or by number.
    if (made->tag == html::tag::template_) html::set_template_content(*made);
    return made;
}

// One reason is enough for program: an address attribute, is_written, or a value that
// script_is_written_text accepts. A computed title with is_written false meets none of them and
// gives anybody, while a computed href gives program by its attribute alone.
html::writer writer_of_attribute(bool is_written, int attribute, JSValueConst value) {
    // Static, so the name is looked up at the first call only.
    static const int action = html::attr::id_of_name("action");
    const bool is_address = attribute == html::attr::src || attribute == html::attr::href || attribute == action;
    return is_address || is_written || script_is_written_text(value) ? html::writer::program : html::writer::anybody;
}

}  // namespace qjs

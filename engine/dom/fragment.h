// Nodes outside any document: a container for a while, whose children move all at once.
#pragma once

#include "dom/element.h"

namespace html {

class detached_element : public tool::resource_x<detached_element, element> {
public:
    explicit detached_element(int tag) : resource_x(tag) {}
    std::string_view class_name() const override { return "html.detached_element"; }
};

// Appended to an element, it gives its children away and stays empty.
class document_fragment final : public tool::resource_x<document_fragment, detached_element> {
public:
    document_fragment() : resource_x(tag::fragment) { set_flag(synthetic, true); }
    std::string_view class_name() const override { return "html.document_fragment"; }
    int node_type() const override { return 11; }
    tool::string debug_name() const override { return "DocumentFragment"; }
    bool is_fragment() const override { return true; }
    tool::handle<node> clone() const override;

    tool::array<tool::handle<node>> take_children();

    element* holder() const { return holder_.get(); }  // the TEMPLATE whose content it is

private:
    friend void hold_content(element&, tool::handle<document_fragment>);
    tool::weak_handle<element> holder_;
};

// What stands in a TEMPLATE lies outside of the page, in a fragment that the element holds.
void set_template_content(element& holder);
const document_fragment* template_content(const element&);  // null when it has none
void copy_template_content(const element& from, element& to);
// Where a search in the element begins.
inline const element& searched_in(const element& e) {
    const document_fragment* content = template_content(e);
    return content ? *content : e;
}
bool is_in_template(const element&);

}  // namespace html

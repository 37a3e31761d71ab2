// The elements that rules create around an element's content, and the text that "content" puts in its place.
#include "dom/element_extras.h"
#include "style/effects/shadow.h"
#include "style/style_rule.h"
#include "view/view.h"

namespace html {

namespace {

using tool::value;

element& owner_of(element& e) {
    element* owner = e.pseudo_kind() ? e.layout_parent() : nullptr;
    return owner ? *owner : e;
}

tool::ustring attribute_or_value(element& e, tool::wchars name) {
    value v;
    if (name == tool::wchars(u"value") && e.get_value(nullptr, v)) return v.to_string();
    return e.get_attribute(attr::id_of_name(name));
}

// Strings, attr(name) and parent-attr(name); a list is their texts in a row.
tool::ustring content_text(element& e, const value& content) {
    if (content.is_string()) return content.get_string();
    if (content.is_array()) {
        tool::ustring text;
        for (const value& item : content.items()) text.append(content_text(e, item));
        return text;
    }
    const tool::function_value* call = content.get_function_call(u"attr");
    element* from = &owner_of(e);
    if (!call) {
        call = content.get_function_call(u"parent-attr");
        from = from->parent();
    }
    if (!call || !from) return {};
    bool names_one = call->params.size() == 1 && call->param(0).is_string();
    return names_one ? attribute_or_value(*from, call->param(0).get_chars()) : content.to_string();
}

}  // namespace

css_content* element::generated() const { return extras_ ? extras_->generated.get() : nullptr; }

void element::update_generated_content(html::view& v, const style& now) {
    if (!generated()) extras().generated = new css_content;
    css_content& made = *generated();
    bool changed = false;

    if (now.content.is_defined() && !now.content.is_null(value::none)) {
        tool::ustring text = content_text(*this, now.content);
        if (!made.content_text || !(made.content_text->chars() == text.to_slice())) {
            made.content_text = new html::text(text);
            made.content_text->set_owner(this);
            changed = true;
        }
    } else if (made.content_text) {
        made.content_text.reset();
        changed = true;
    }

    struct {
        unsigned flag;
        int tag;
        tool::handle<element>& element;
    } const kinds[] = {{pseudo_element::after, tag::pseudo_after, made.after},
                       {pseudo_element::before, tag::pseudo_before, made.before},
                       {pseudo_element::marker, tag::pseudo_marker, made.marker},
                       {pseudo_element::shade, tag::pseudo_shade, made.shade}};
    for (const auto& kind : kinds) {
        bool wanted = !is_synthetic() && now.pseudo_element_flags & kind.flag;
        if (wanted == bool(kind.element)) continue;
        if (wanted) {
            kind.element = create_synthetic(kind.tag);
            kind.element->set_owner(this);
        } else {
            kind.element->drop_layout(&v);
            kind.element->unbind(&v);
            kind.element.reset();
        }
        changed = true;
    }
    if (changed) drop_layout(&v);
}

}  // namespace html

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

tool::handle<node> make_content(element& e, const value& content) {
    if (!content.is_string() || content.units() != value::url) return new html::text(content_text(e, content));
    tool::handle<element> picture = element::create_synthetic(tag::img);
    picture->set_attribute(attr::src, content.get_string());
    return picture;
}

bool is_same(const node& a, const node& b) {
    const element *one = a.as_element(), *other = b.as_element();
    if (one && other) return one->get_attribute(attr::src) == other->get_attribute(attr::src);
    return !one && !other && a.chars() == b.chars();
}

}  // namespace

css_content* element::generated() const { return extras_ ? extras_->generated.get() : nullptr; }

void element::update_generated_content(html::view& v, const style& now) {
    if (!generated()) extras().generated = new css_content;
    css_content& made = *generated();
    bool changed = false;

    if (now.content.is_defined() && !now.content.is_null(value::none)) {
        tool::handle<node> content = make_content(*this, now.content);
        if (!made.content || !is_same(*made.content, *content)) {
            made.content = content;
            content->set_owner(this);
            changed = true;
        }
    } else if (made.content) {
        made.content.reset();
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

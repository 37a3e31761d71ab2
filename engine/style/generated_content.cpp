// The elements that rules create around an element's content, and the text that "content" puts in its place.
#include "dom/element_extras.h"
#include "dom/made_elements.h"
#include "dom/page_changes.h"
#include "style/counters.h"
#include "style/effects/shadow.h"
#include "style/generated_text.h"
#include "style/list_item_style.h"
#include "style/style_rule.h"

namespace html {

namespace {

using tool::value;

// The name "value" asks the element for its present value first; the attribute answers only if
// there is none.
tool::ustring attribute_or_value(element& e, tool::wchars name) {
    value v;
    if (name == tool::wchars(u"value") && e.get_value(nullptr, v)) return v.to_string();
    return e.get_attribute(attr::id_of_name(name));
}

}  // namespace

// Strings, attr(name) and parent-attr(name); a list is their texts in a row. Behind a slash stands what is read aloud.
tool::ustring generated_text(element& e, const value& content, counted_text* counted) {
    // What follows a slash is for those who only hear the page.
    if (content.is_array() && content.units() == value::slash_list)
        return generated_text(e, content.get_element(0), counted);
    if (content.is_array()) {
        if (content.units() == value::slash_list) return generated_text(e, content.style_items()[0], counted);
        tool::ustring text;
        for (const value& item : content.style_items()) text.append(generated_text(e, item, counted));
        return text;
    }
    if (is_counted(content)) return counted ? counted->text_of(content) : tool::ustring();
    if (content.is_string()) return content.get_string();
    const tool::function_value* call = content.get_function_call(u"attr");
    // Attributes are read from the element in the page's source, not from the one that a rule has
    // generated. Without a parent, parent-attr() gives an empty text.
    element* from = &written(e);
    if (!call) {
        call = content.get_function_call(u"parent-attr");
        from = from->parent();
    }
    if (!call || !from) return {};
    // The second parameter stands in for a missing attribute only: attr(title, "none") gives
    // "none" without a title, but an empty text for title="". With more than two parameters, or a
    // first one that is no string, the call itself is shown as text.
    bool names_one = call->params.size() <= 2 && call->param(0).is_string();
    if (names_one && call->params.size() == 2 && !from->has_attribute(attr::id_of_name(call->param(0).get_chars())))
        return call->param(1).to_string();
    return names_one ? attribute_or_value(*from, call->param(0).get_chars()) : content.to_string();
}

// Works only where update_generated_content() has put a text node; a picture or a group stays as
// it is. Equal text returns early, so that counting again doesn't cause another layout. Otherwise
// a new node replaces the old one, and it needs its owner set again.
void set_generated_text(view& v, element& e, const tool::ustring& text) {
    const css_content* made = e.generated();
    if (!made || !made->content || made->content->as_element() || made->content->chars() == text) return;
    const_cast<css_content*>(made)->content = new html::text(text);
    made->content->set_owner(&e);
    e.drop_layout(&v);
    request_full_relayout(v, written(e));
}

namespace {

bool is_picture(const value& content) { return content.is_string() && content.units() == value::url; }

// Pictures among texts need something around all of them.
tool::handle<node> make_content(element& e, const value& content) {
    if (is_picture(content)) {
        tool::handle<element> picture = element::create_synthetic(tag::img);
        picture->set_attribute(attr::src, content.get_string());
        return picture;
    }
    // Without a picture, all items become one text node. A list such as a picture followed by "
    // new" becomes a span with two children, an img and a text, each made by a call of this
    // function.
    const tool::slice<value> items = content.style_items();
    if (std::none_of(items.begin(), items.end(), is_picture)) return new html::text(generated_text(e, content));
    tool::handle<element> all = element::create_synthetic(tag::span);
    for (const value& item : items) all->append_child(make_content(e, item).get());
    return all;
}

// In the form of a url string, so that make_content() takes it for a picture.
value marker_picture(const style& s) { return value::make_utf8(s.list_style_image.record().url, value::url); }

// Compares the source and the children of elements, but not their tags, since make_content() sets
// nothing else on them. Texts are equal by their characters, and an element never equals a text.
bool is_same(const node& a, const node& b) {
    const element *one = a.as_element(), *other = b.as_element();
    if (one && other)
        return one->get_attribute(attr::src) == other->get_attribute(attr::src) &&
               std::ranges::equal(a.children(), b.children(), [](auto& x, auto& y) { return is_same(*x, *y); });
    return !one && !other && a.chars() == b.chars();
}

}  // namespace

css_content* element::generated() const { return extras_ ? extras_->generated.get() : nullptr; }

// Brings the generated parts in line with a new style: first the content of the element itself,
// then the four pseudo elements around it. Parts that still fit are kept, and without any change
// the layout stays untouched.
void element::update_generated_content(html::view& v, const style& now) {
    if (!generated()) extras().generated = new css_content;
    css_content& made = *generated();
    bool changed = false;
    // A page would show nothing else. Some tell their scripts there which colours people like.
    const value content_of_style = is_document() ? value() : now.content;

    const bool is_usual_marker = tag == tag::pseudo_marker && !content_of_style.is_defined();
    // The picture of a list goes before its number or bullet, but "content" on the marker goes
    // before both.
    const bool has_picture = is_usual_marker && !now.list_style_image.record().url.is_empty();
    if (is_counted(content_of_style) || (is_usual_marker && !has_picture && has_written_marker(now))) {
        // Its text is filled in when all before it have their styles.
        note_counted_content(*get_document());
        // A text that is there already keeps its characters until set_generated_text() replaces
        // them, so restyling alone doesn't count as a change. Only a missing node or an earlier
        // picture makes way for an empty text.
        if (!made.content || made.content->as_element()) {
            made.content = new html::text;
            made.content->set_owner(this);
            changed = true;
        }
    } else if (has_picture || (content_of_style.is_defined() && !content_of_style.is_null(value::none))) {
        tool::handle<node> content = make_content(*this, has_picture ? marker_picture(now) : content_of_style);
        if (!made.content || !is_same(*made.content, *content)) {
            made.content = content;
            content->set_owner(this);
            if (element* picture = content->as_element()) picture->extras().made_for = this;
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
        // A marker needs a rule for it and a list marker to show, or a style that puts the marker
        // into the text. The second case leaves out markers themselves, which would otherwise get
        // a marker of their own.
        if (kind.tag == tag::pseudo_marker)
            wanted = (wanted && has_list_marker(now)) || (tag != tag::pseudo_marker && has_marker_in_text(now));
        if (wanted == bool(kind.element)) continue;
        if (wanted) {
            kind.element = create_synthetic(kind.tag);
            kind.element->set_owner(this);
            kind.element->extras().made_for = this;
        } else {
            // Layout and page let go of the element while the handle still holds it; the reset has
            // to come last.
            kind.element->drop_layout(&v);
            kind.element->unbind(&v);
            kind.element.reset();
        }
        changed = true;
    }
    if (!changed) return;
    // Who is in the middle of a layout finds the new content; others have to look again.
    if (state_.has(element_state::ready)) request_full_relayout(v, written(*this));
    drop_layout(&v);
}

}  // namespace html

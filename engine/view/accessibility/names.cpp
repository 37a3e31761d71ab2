#include "view/accessibility/names.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/view.h"

#include <algorithm>

namespace html::accessibility {

namespace {

tool::ustring trimmed(tool::wchars text) { return text.trim(); }

tool::ustring text_in(view& v, const element& e) {
    tool::array<char16_t> text;
    e.collect_text(text, &v);
    return trimmed(text.to_slice());
}

tool::ustring attribute_of(const element& e, int id) {
    tool::ustring text;
    return e.resolve_attribute(id, text) ? text : tool::ustring();
}

// The texts of the elements whose ids the attribute lists.
tool::ustring text_of_named(view& v, element& e, int attribute) {
    tool::ustring all;
    const tool::ustring ids = attribute_of(e, attribute);
    for (tool::wchars rest = ids; !rest.is_empty();) {
        const tool::wchars id = rest.chop(u' ');
        if (id.is_empty()) continue;
        const element* named = e.find_by_id(id);
        if (!named) named = e.find_nearest_by_id(id, false);
        if (!named) continue;
        if (!all.is_empty()) all += u" ";
        all += text_in(v, *named);
    }
    return all;
}

// Of whatever has a kind of its own.
tool::ustring label_of(view& v, element& e) {
    if (const tool::ustring& id = e.get_attribute(attr::id); !id.is_empty()) {
        const element* label = e.find_for(id);
        return label ? text_in(v, *label) : tool::ustring();
    }
    const element* above = e.parent();
    return above && above->role() == control_kind::label ? text_in(v, *above) : tool::ustring();
}

tool::ustring own_name(view& v, element& e) {
    if (e.is_document()) {
        const element* title = e.find_by_tag(tag::title);
        if (const tool::ustring text = title ? trimmed(title->get_text_content()) : tool::ustring(); !text.is_empty())
            return text;
    }
    if (const tool::ustring label = attribute_of(e, attr::aria_label); !label.is_empty()) return label;
    if (e.has_attribute(attr::aria_labelledby)) return text_of_named(v, e, attr::aria_labelledby);
    const int kind = e.role();
    if (kind == control_kind::button || kind == control_kind::hyperlink) return text_in(v, e);
    if (kind > ctl::no_role) return label_of(v, e);
    if (e.is_text_block() && (is_static_text(v, e) || e.is_focusable(v))) return text_in(v, e);
    if (e.tag != tag::option) return {};
    const element* caption = e.first_element();
    return text_in(v, caption ? *caption : e);
}

bool holds_controls(view& v, const element& e) {
    return std::any_of(e.children().begin(), e.children().end(), [&](const tool::handle<node>& n) {
        const element* below = n->as_element();
        return below && (has_own_use(v, *below) || holds_controls(v, *below));
    });
}

}  // namespace

bool has_own_use(view& v, const element& e) {
    const int kind = e.role();
    return e.has_attribute(attr::href) || (kind > ctl::no_role && kind != control_kind::label) || e.is_focusable(v) ||
           e.tag == tag::img;
}

bool is_static_text(view& v, element& e) {
    return e.is_text_block() && !holds_controls(v, e) && !text_in(v, e).is_empty();
}

tool::ustring name_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    tool::ustring name = own_name(v, e);
    if (name.is_empty()) name = attribute_of(e, attr::title);
    return name.is_empty() && e.role() <= ctl::no_role && is_static_text(v, e) ? text_in(v, e) : name;
}

tool::ustring description_of(view& v, element& e) {
    tool::ustring text = attribute_of(e, attr::aria_description);
    if (text.is_empty()) text = text_of_named(v, e, attr::aria_describedby);
    for (const int id : {attr::alt, attr::title}) {
        if (text.is_empty()) text = attribute_of(e, id);
    }
    return text;
}

tool::ustring value_of(view& v, element& e) {
    tool::ustring text;
    e.used_style(v);
    const int kind = e.role();
    if (kind == control_kind::password) return text;
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value_text(v, e, text); }) || e.tag != tag::option)
        return text;
    // How deep it stands in its tree.
    int options_around = 0;
    for (const element* above = e.parent(); above && above->tag == tag::option; above = above->parent())
        ++options_around;
    return tool::utf8::to_wide_string(tool::format("%d", options_around));
}

// Keys are written as in "^s", "_s" or "!F2"; a letter alone means Alt.
tool::ustring shortcut_of(const element& e) {
    const int accesskey = attr::find_id("accesskey");  // below 0 while no page has named it
    const tool::ustring keys = accesskey < 0 ? tool::ustring() : attribute_of(e, accesskey);
    if (keys.is_empty() || keys[0] == u'!') return keys;
    const tool::wchars rest = keys.to_slice().skip(1);
    return keys[0] == u'^'   ? u"Ctrl+" + tool::ustring(rest)
           : keys[0] == u'_' ? u"Shift+" + tool::ustring(rest)
                             : u"Alt+" + keys;
}

}  // namespace html::accessibility

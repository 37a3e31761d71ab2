/*
 * Works out what a screen reader is told of an element: name, description, value and shortcut.
 * name_of tries own_name, then plain attributes, then whoever opened the element; description_of
 * drops what the name has said already. The texts come from reader, which walks the content and
 * asks value_of where an element holds a value instead. name_of and value_of bring up the style
 * first, as roles and values hang on the behaviors that come with it.
 */
#include "view/accessibility/names.h"

#include "dom/document.h"
#include "dom/element_values.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "foundation/text_lines.h"
#include "layout/paint/list_markers.h"
#include "view/accessibility/roles.h"
#include "view/events/behavior.h"
#include "view/popups/popups.h"
#include "view/view.h"

#include <algorithm>
#include <limits>

namespace html::accessibility {

namespace {

// Menus, other options and shortcuts are told by themselves.
bool is_read_along(view& v, const element& e) {
    return e.tag != tag::menu && e.tag != tag::popup && e.tag != tag::option && !e.is_aria_hidden() &&
           e.is_visible(v) && !e.has_class(u"accesskey");
}

// Fields and lists have a value instead.
bool is_what_it_holds(const element& e) {
    const int kind = e.role();
    return kind <= ctl::no_role || kind == control_kind::button || kind == control_kind::hyperlink ||
           kind == control_kind::label;
}

// What there is to read in elements, in one line.
class reader {
public:
    reader(view& v, const node_test& counts, int most_characters) : v_(v), counts_(counts), most_(most_characters) {}

    void read_content(const element& e) {
        const tool::array<tool::handle<node>> children(e.children());  // styles may bring behaviors, which change them
        for (const tool::handle<node>& child : children) {
            if (is_full()) return;
            // Leaves out a node with all that is in it. The element that the walk starts from is
            // not tested itself.
            if (!counts_(*child)) continue;
            element* inner = child->as_element();
            if (!inner && child->is_text()) add(child->chars());
            if (inner && is_read_along(v_, *inner)) read(*inner);
        }
    }

    void add(tool::wchars text) {
        for (const char16_t c : text) {
            if (is_full()) return;
            // Blanks in a row become one and those at the start fall away, which leaves at most
            // one at the end for line to trim.
            const bool is_blank = c == u' ' || c == u'\t' || c == u'\r' || c == u'\n' || c == u'\f' || c == u'\xA0';
            if (!is_blank)
                line_.push(c);
            else if (!line_.is_empty() && line_.back() != u' ')
                line_.push(u' ');
        }
    }

    tool::ustring line() {
        // The limit may cut a surrogate pair in two, and half of one is no character.
        if (is_full() && tool::is_high_surrogate(line_.back())) line_.pop();
        return tool::ustring(line_.to_slice().trim());
    }

private:
    bool is_full() const { return line_.size() >= most_; }

    void read(element& e) {
        // Blocks and breaks get a blank on both sides, so that two blocks a and b read as "a b",
        // while inline parts run together.
        const bool is_apart = e.tag == tag::br || !e.is_inline(v_);
        if (is_apart) add(u" ");
        // An alt text takes the place of the content even when it is empty, so an empty one
        // silences the element.
        if (e.has_attribute(attr::alt))
            add(e.get_attribute(attr::alt));
        else if (is_what_it_holds(e))
            read_content(e);
        else
            add(value_of(v_, e));
        if (is_apart) add(u" ");
    }

    view& v_;
    // Only a reference: the test has to live as long as the reader. A lambda handed to label_in or
    // text_in is turned into a node_test that lasts until that call ends.
    const node_test& counts_;
    const int most_;
    tool::array<char16_t> line_;
};

const node_test all_nodes = [](const node&) { return true; };

// Of a text that stands elsewhere, an element's name has what can be read out in five minutes: a page may call all of
// its buttons by the same book.
constexpr int most_of_label = 5000, most_labels = 100;

tool::ustring label_in(view& v, const element& e, const node_test& counts = all_nodes) {
    reader r(v, counts, most_of_label);
    r.read_content(e);
    return r.line();
}

tool::ustring attribute_of(const element& e, int id) {
    tool::ustring text;
    return e.resolve_attribute(id, text) ? text : tool::ustring();
}

// The texts of the elements whose ids the attribute lists, each of them once.
tool::ustring text_of_named(view& v, element& e, int attribute) {
    // One reader for all of them, so the limit on characters holds for the sum.
    reader all(v, all_nodes, most_of_label);
    tool::array<const element*> known;
    const tool::ustring ids = attribute_of(e, attribute);
    tool::wchars rest = ids;
    for (int i = 0; i < most_labels && !rest.is_empty(); ++i) {
        const tool::wchars id = rest.chop(u' ');
        const element* named = id.is_empty() ? nullptr : e.find_nearest_by_id(id, false);
        if (!named || known.contains(named)) continue;
        known.push(named);
        all.add(u" ");
        all.read_content(*named);
    }
    return all.line();
}

// Of whatever has a kind of its own.
tool::ustring label_of(view& v, element& e) {
    // Keeps a field inside its label from being read as part of its own name.
    auto others = [&](const node& n) { return &n != &e; };
    if (const tool::ustring& id = e.get_attribute(attr::id); !id.is_empty()) {
        // A label made for the id goes before one that stands around the element.
        if (const element* label = e.find_for(id)) return label_in(v, *label, others);
    }
    const element* above = e.parent();
    return above && above->role() == control_kind::label ? label_in(v, *above, others) : tool::ustring();
}

// What stands above a group says what it is about.
tool::ustring caption_of(view& v, const element& e) {
    if (e.tag == tag::optgroup) return attribute_of(e, attr::label);
    const int caption = e.tag == tag::fieldset ? int(tag::legend) : e.tag == tag::table ? int(tag::caption) : 0;
    const element* child = caption ? e.first_element() : nullptr;
    while (child && child->tag != caption) child = child->next_element();
    return child ? label_in(v, *child) : tool::ustring();
}

// In a calendar there stands only the number of a day.
tool::ustring day_of(const element& e) {
    if (e.tag != tag::td || !e.has_class(u"calendar-day")) return {};
    uint32_t parts = 0;
    const tool::date_time day = tool::date_time::parse(e.get_attribute(attr::value), parts);
    // Without parts the value was no date, and the empty result lets own_name go on.
    return parts ? tool::locale(e.lang()).format_date(day.as_local(), tool::locale::length::full) : tool::ustring();
}

tool::ustring own_name(view& v, element& e) {
    if (tool::ustring day = day_of(e); !day.is_empty()) return day;
    if (const auto unit = unit_of(e)) {
        // Relies on a unit standing two levels below its field, as neither parent is checked. A
        // unit called month in a field named Birthday becomes "month Birthday".
        const tool::ustring own = tool::locale(e.lang()).unit_name(*unit), field = name_of(v, *e.parent()->parent());
        return field.is_empty() ? own : own + u" " + field;
    }
    if (e.is_document()) {
        const element* title = e.find_by_tag(tag::title);
        return title ? label_in(v, *title) : attribute_of(e, attr::aria_label);
    }
    if (const tool::ustring label = attribute_of(e, attr::aria_label); !label.is_empty()) return label;
    // Decides even when it yields nothing: name_of then goes on to the plain attributes, and
    // neither labels nor content are asked.
    if (e.has_attribute(attr::aria_labelledby)) return text_of_named(v, e, attr::aria_labelledby);
    if (tool::ustring label = is_what_it_holds(e) ? tool::ustring() : label_of(v, e); !label.is_empty()) return label;
    if (e.tag == tag::li && rich_text_around(e)) return read_list_marker(e);
    return is_named_by_content(v, e) ? text_in(v, e) : caption_of(v, e);
}

bool holds_controls(view& v, const element& e) {
    const tool::array<tool::handle<node>> children(e.children());
    return std::any_of(children.begin(), children.end(), [&](const tool::handle<node>& n) {
        const element* below = n->as_element();
        return below && (has_own_use(v, *below) || below->has_attribute(attr::role) || holds_controls(v, *below));
    });
}

}  // namespace

tool::ustring text_in(view& v, const element& e, const node_test& counts) {
    // No limit here, unlike in label_in: the text is read in full.
    reader r(v, counts, std::numeric_limits<int>::max());
    r.read_content(e);
    return r.line();
}

bool has_own_use(view& v, const element& e) {
    const int kind = e.role();
    return e.has_attribute(attr::href) || (kind > ctl::no_role && kind != control_kind::label) || e.is_focusable(v) ||
           e.tag == tag::img;
}

bool is_static_text(view& v, element& e) {
    return e.is_text_block() && !holds_controls(v, e) && !text_in(v, e).is_empty();
}

bool is_named_by_content(view& v, element& e) {
    // In rich text the content is what people edit, not a name; links keep theirs.
    if (rich_text_around(e) && !e.has_attribute(attr::href)) return false;
    switch (role_of(v, e)) {
        case role::button:
        case role::menu_button:
        case role::check_box:
        case role::toggle:
        case role::radio_button:
        case role::link:
        case role::menu_item:
        case role::tree_item:
        case role::tab:
        case role::tooltip:
        case role::heading:
        case role::static_text: return true;
        // An item that only groups other things would have all of them read out as its name, so it
        // needs a use or plain text of its own.
        case role::list_item: return is_option(e) || e.is_focusable(v) || is_static_text(v, e);
        default: return e.role() <= ctl::no_role && e.is_text_block() && (is_static_text(v, e) || e.is_focusable(v));
    }
}

tool::ustring name_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    tool::ustring name = own_name(v, e);
    for (const int id : {attr::alt, attr::title, attr::placeholder}) {
        if (name.is_empty()) name = attribute_of(e, id);
    }
    if (!name.is_empty()) return name;
    // A list or a menu is called like whoever opens it.
    element *owner = v.popups().owner_of(e), *above = e.parent();
    if (!owner && above && above->role() == control_kind::drop_down && role_of(v, e) == role::menu) owner = above;
    // Goes up from owner to owner until one has a name or none is left.
    return owner ? name_of(v, *owner) : name;
}

tool::ustring description_of(view& v, element& e) {
    // People who come to a date hear all of it, and then where they are in it.
    if (element* date = unit_of(e) && !e.prev_element() ? e.parent()->parent() : nullptr)
        return date->is_empty() ? tool::ustring() : value_of(v, *date);
    tool::ustring text = attribute_of(e, attr::aria_description);
    if (text.is_empty()) text = text_of_named(v, e, attr::aria_describedby);
    if (text.is_empty()) text = attribute_of(e, attr::title);
    // Where the title is all there is, name_of has already fallen back on it, and it would be
    // heard twice.
    return text.is_empty() || text == name_of(v, e) ? tool::ustring() : text;
}

tool::ustring value_of(view& v, element& e) {
    tool::ustring text;
    e.used_style(v);
    const int kind = e.role();
    // Comes before any behavior is asked, so that what is typed into a password field isn't given
    // out.
    if (kind == control_kind::password) return text;
    if (unit_of(e)) return tool::ustring(e.get_text_content().to_slice().trim());
    // Returns what a behavior has filled in. Options without such a text go on to their depth; all
    // else ends here with the text as it stands.
    if (any_behavior(e.behaviors(), [&](ctl& c) { return c.get_value_text(v, e, text); }) || e.tag != tag::option)
        return text;
    // How deep it stands in its tree.
    int options_around = 0;
    // Counts only the unbroken run of options above: 0 at the top of the tree, 1 for an option
    // inside another.
    for (const element* above = e.parent(); above && above->tag == tag::option; above = above->parent())
        ++options_around;
    return tool::utf8::to_wide_string(tool::format("%d", options_around));
}

// Keys are written as in "^s", "_s" or "!F2"; a letter alone means Alt.
tool::ustring shortcut_of(const element& e) {
    const int accesskey = attr::find_id("accesskey");  // below 0 while no page has named it
    const tool::ustring keys = accesskey < 0 ? tool::ustring() : attribute_of(e, accesskey);
    if (keys.is_empty()) return keys;
    // A lone ^ is itself the key, pressed with Primary; in "^s" the mark is cut off and s is left.
    const tool::ustring key = keys.length() > 1 ? tool::ustring(keys.to_slice().skip(1)) : keys;
    switch (keys[0]) {
        case u'^': return u";;<Primary>" + key;
        case u'_': return u";;<Shift>" + key;
        case u'!': return u";;" + key;
        // The result has three fields parted by semicolons: a plain letter fills the first two,
        // while the marked keys above fill only the last.
        default: return keys + u";<Alt>" + keys + u";";
    }
}

}  // namespace html::accessibility

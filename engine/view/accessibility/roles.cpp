/*
 * Decides what an element is for assistive programs by asking several sources in a fixed order:
 * the kind of control, the role attribute, links and popups, and at last the tag. Helpers that may
 * have nothing to say return an empty optional, and role_of goes on to the next source, ending
 * with a group if none answers. The order is the rule that matters here, since the first answer
 * wins. The functions at the end find the list, the rich text or the date field that an element
 * belongs to, and role_of uses two of them itself.
 */
#include "view/accessibility/roles.h"

#include "dom/page_changes.h"
#include "view/accessibility/names.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

// Only the element directly around the list counts.
bool drops_down(const element& list) {
    const element* around = list.parent_in_view();
    return around && around->role() == control_kind::drop_down;
}

// A drop-down has a menu for readers, as everywhere.
role role_of_list(const element& list) {
    // Tested first, so a tree in a drop-down remains a tree and its options become tree items.
    const bool is_tree = list.role() == control_kind::tree || list.find_behavior("tree");
    return is_tree ? role::tree : drops_down(list) ? role::menu : role::list;
}

// Empty for what is no control, and also for kinds without a row here, such as forms and labels;
// role_of then looks at the attribute and the tag.
std::optional<role> role_of_control(const element& e) {
    using k = control_kind;
    switch (e.role()) {
        case k::number: return role::spin_button;
        case k::edit:
        case k::text_area:
        case k::html_selection:
        case k::rich_text:
        case k::plain_text:
        case k::read_text:
        case k::read_text + 1: return role::text;
        case k::password: return role::password;
        case k::button: return role::button;
        case k::check_box: return e.find_behavior("toggle") ? role::toggle : role::check_box;
        case k::radio_button: return role::radio_button;
        case k::list:
        case k::multiple_list:
        case k::tree: return role_of_list(e);
        case k::drop_down: return role::drop_down;
        case k::progress: return role::progress;
        case k::slider: return role::slider;
        case k::scroll_bar: return role::scroll_bar;
        case k::hyperlink: return role::link;
        case k::menu_bar: return role::menu_bar;
        case k::menu: return role::menu;
        case k::popup_menu: return role::menu_button;
        case k::frame:
        case k::frame_set: return role::pane;
        case k::tooltip: return role::tooltip;
        case k::toggle: return role::toggle;
        case k::drawing: return role::picture;
        case k::date:
        // Both have the same kind, so the behavior tells them apart. The walk through the page
        // depends on it: a date shows only its units, such as the year, while a calendar shows all
        // that it holds.
        case k::time: return e.find_behavior("calendar") ? role::calendar : role::date;
        default: return {};
    }
}

// The whole attribute must equal a name in the table, in the same case. "Button" finds nothing,
// nor do two names in one attribute.
std::optional<role> role_by_attribute(const tool::ustring& name) {
    static constexpr struct {
        std::u16string_view name;
        role is;
    } rows[] = {{u"button", role::button},
                {u"option", role::list_item},
                {u"statusbar", role::status_bar},
                {u"toolbar", role::toolbar},
                {u"panel", role::pane},
                {u"group", role::group},
                {u"menu-item", role::menu_item},
                {u"dialog", role::dialog},
                {u"page-tab", role::tab},
                {u"page-tab-list", role::tab_list},
                {u"window-caption", role::title_bar},
                {u"window", role::window},
                // What browsers know besides
                {u"alert", role::alert},
                {u"alertdialog", role::dialog},
                {u"cell", role::cell},
                {u"checkbox", role::check_box},
                {u"columnheader", role::cell},
                {u"combobox", role::drop_down},
                {u"form", role::form},
                {u"grid", role::table},
                {u"gridcell", role::cell},
                {u"heading", role::heading},
                {u"img", role::picture},
                {u"link", role::link},
                {u"list", role::list},
                {u"listbox", role::list},
                {u"listitem", role::list_item},
                {u"log", role::log},
                {u"menu", role::menu},
                {u"menubar", role::menu_bar},
                {u"menuitem", role::menu_item},
                {u"progressbar", role::progress},
                {u"radio", role::radio_button},
                {u"radiogroup", role::group},
                {u"row", role::row},
                {u"rowheader", role::cell},
                {u"separator", role::separator},
                {u"slider", role::slider},
                {u"spinbutton", role::spin_button},
                {u"status", role::status_bar},
                {u"switch", role::toggle},
                {u"tab", role::tab},
                {u"table", role::table},
                {u"tablist", role::tab_list},
                {u"tabpanel", role::pane},
                {u"tooltip", role::tooltip},
                {u"tree", role::tree},
                {u"treeitem", role::tree_item}};
    for (const auto& row : rows) {
        if (name.view() == row.name) return row.is;
    }
    return {};
}

// The nearest list around it decides what an option is.
role role_of_option(const element& option) {
    // In the list of a drop-down an option is a menu item, because role_of_list calls that list a
    // menu. Without any list around it, it is a list item.
    const element* const list = list_around(option);
    const role around = list ? role_of_list(*list) : role::list;
    return around == role::tree ? role::tree_item : around == role::menu ? role::menu_item : role::list_item;
}

// The role stands at the body but is given to the whole page. The walk through the page leaves
// such a body out, so that people don't meet the dialog twice.
bool is_dialog(const element& page) {
    const element* body = page.find_by_tag(tag::body);
    return body && role_by_attribute(body->get_attribute(attr::role)) == role::dialog;
}

std::optional<role> role_of_tag(const element& e) {
    // A document has the frame that shows it above it, so null means a page of its own.
    const element* above = e.is_document() ? frame_of(*e.get_document()) : e.parent();
    switch (e.tag) {
        case tag::ul:
        case tag::ol:
        case tag::dl: return role::list;
        case tag::menu: return role::menu;
        case tag::h1:
        case tag::h2:
        case tag::h3:
        case tag::h4:
        case tag::h5:
        case tag::h6: return role::heading;
        case tag::hr: return role::separator;
        case tag::li:
        case tag::dd:
        case tag::dt:
            // In a rich text, items are read and walked through like its other paragraphs.
            if (rich_text_around(e)) return role::paragraph;
            return above && above->tag == tag::menu ? role::menu_item : role::list_item;
        case tag::img: return role::picture;
        // A page in a frame is a pane whatever its body says; only one without a frame can be a
        // dialog.
        case tag::html: return above ? role::pane : is_dialog(e) ? role::dialog : role::client;
        case tag::body: return role::page;
        case tag::form: return role::form;
        case tag::fieldset:
        case tag::iframe: return role::pane;
        case tag::table:  // Of weeks, people would hear the whole row for each day.
            return above && above->find_behavior("calendar") ? role::group : role::table;
        case tag::td:
        case tag::th: return role::cell;
        case tag::tr: return role::row;
        case tag::option: return role_of_option(e);
        case tag::popup: return role::dialog;
        default: return {};
    }
}

}  // namespace

// Needs the styles first: kinds and behaviors that come with them are read by nearly all the steps
// below, and without them a control might be judged by its tag.
role role_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    const std::optional<role> own = role_of_control(e), named = role_by_attribute(e.get_attribute(attr::role));
    // A button may be anything that people press.
    if (named && (own == role::button || own == role::link)) return *named;
    // Other controls keep their role against the attribute: a check box with the role "tab" is
    // still a check box, since that is how it works.
    if (own) return *own;
    // People change the year or the hour by itself, so each is a spin button. The spans have to be
    // caught before their tag and text are looked at.
    if (unit_of(e)) return role::spin_button;
    if (e.find_behavior("virtual-list")) return role::list;
    // Stands before the attribute, so an href on what is no control makes a link, whatever role is
    // named.
    if (e.has_attribute(attr::href)) return role::link;
    // For menus that are controls; role_of_tag knows only those by the menu tag.
    if (e.tag == tag::li && e.parent() && e.parent()->role() == control_kind::menu) return role::menu_item;
    if (named) return *named;
    // A popup is judged by its first element: around a calendar it is a pane, otherwise a menu.
    // Lists and other controls that pop up have been answered above by their own kind.
    const element* content = e.stored_state().has(element_state::popup) ? e.first_element() : nullptr;
    if (content && content->find_behavior("calendar")) return role::pane;
    if (e.stored_state().has(element_state::popup)) return role::menu;
    if (const auto is = role_of_tag(e)) return *is;
    if (rich_text_around(e)) return role::paragraph;
    // The last choice: text that is only read, or else a mere group.
    return is_static_text(v, e) ? role::static_text : role::group;
}

// The search begins with the element itself, so a list finds itself. Null if there is none up to
// the root.
element* list_around(const element& inside) {
    auto is_list = [](int kind) {
        return kind == control_kind::list || kind == control_kind::multiple_list || kind == control_kind::tree;
    };
    const element* e = &inside;
    while (e && !is_list(e->role())) e = e->parent();
    return const_cast<element*>(e);
}

// The nearest rich text or HTML selection around a text block, or null if the element is no text
// block or is a control itself.
element* rich_text_around(const element& text) {
    using k = control_kind;
    // Kinds of controls are the numbers above no_role; the loop below uses the same rule.
    if (!text.is_text_block() || text.role() > ctl::no_role) return nullptr;
    for (element* around = text.parent(); around; around = around->parent()) {
        const int kind = around->role();
        if (kind == k::rich_text || kind == k::html_selection) return around;
        // Forms, labels and virtual lists only group what they hold, so the search goes on through
        // them: a paragraph in a form in a rich text belongs to the rich text. The text in a
        // button there does not, as the button ends the search.
        const bool is_control = kind > ctl::no_role && kind != k::form && kind != k::label && kind != k::virtual_list;
        if (is_control) return nullptr;  // which has a text of its own
    }
    return nullptr;
}

// Which part of a date or time an element shows. A span with the class time-hour, directly in the
// caption of a time, gives hour; the same span elsewhere gives nothing, so pages may use these
// classes for other things.
std::optional<tool::locale::unit> unit_of(const element& e) {
    using enum tool::locale::unit;
    static constexpr struct {
        const char16_t* name;
        tool::locale::unit is;
    } rows[] = {{u"date-year", year},     {u"date-month", month},   {u"date-day", day},         {u"time-hour", hour},
                {u"time-minute", minute}, {u"time-second", second}, {u"time-ampm", half_of_day}};
    // Exactly two steps up, span to caption to field; a further element between them breaks the
    // match.
    const element *caption = e.tag == tag::span ? e.parent() : nullptr, *field = caption ? caption->parent() : nullptr;
    const int kind = field && caption->tag == tag::caption ? field->role() : 0;
    if (kind != control_kind::date && kind != control_kind::time) return {};
    for (const auto& row : rows) {
        // With several of these classes, the first in the table wins.
        if (e.has_class(row.name)) return row.is;
    }
    return {};
}

}  // namespace html::accessibility

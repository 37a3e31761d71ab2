#include "view/accessibility/roles.h"

#include "view/accessibility/names.h"
#include "view/view.h"

#include <optional>

namespace html::accessibility {

namespace {

std::optional<role> role_of_control(const element& e) {
    using k = control_kind;
    switch (e.role()) {
        case k::edit:
        case k::number:
        case k::text_area:
        case k::html_selection:
        case k::rich_text:
        case k::plain_text:
        case k::read_text:
        case k::read_text + 1: return role::text;
        case k::password: return role::password;
        case k::button: return role::button;
        case k::check_box: return role::check_box;
        case k::radio_button: return role::radio_button;
        case k::list:
        case k::multiple_list: return role::list;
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
        case k::tree: return role::tree;
        case k::toggle: return role::toggle;
        case k::drawing: return role::picture;
        case k::date:
        case k::time: return e.find_behavior("calendar") ? role::calendar : role::date;
        default: return {};
    }
}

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
bool is_in_tree(const element& option) {
    for (const element* e = option.parent(); e; e = e->parent()) {
        const int kind = e->role();
        if (kind == control_kind::tree) return true;
        if (kind == control_kind::list || kind == control_kind::multiple_list) return false;
    }
    return false;
}

std::optional<role> role_of_tag(const element& e) {
    const element* above = e.parent();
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
        case tag::li: return above && above->tag == tag::menu ? role::menu_item : role::list_item;
        case tag::dd:
        case tag::dt: return role::list_item;
        case tag::img: return role::picture;
        case tag::html: return above ? role::pane : role::client;
        case tag::body:
        case tag::table:
        case tag::fieldset:
        case tag::iframe: return role::pane;
        case tag::td:
        case tag::th: return role::cell;
        case tag::tbody:
        case tag::thead:
        case tag::tfoot: return role::table;
        case tag::tr: return role::row;
        case tag::option: return is_in_tree(e) ? role::tree_item : role::list_item;
        case tag::popup: return role::dialog;
        default: return {};
    }
}

}  // namespace

role role_of(view& v, element& e) {
    e.used_style(v);  // brings the behaviors
    const std::optional<role> own = role_of_control(e), named = role_by_attribute(e.get_attribute(attr::role));
    // A button may be anything that people press.
    if (named && (own == role::button || own == role::link)) return *named;
    if (own) return *own;
    if (e.has_attribute(attr::href)) return role::link;
    if (e.tag == tag::li && e.parent() && e.parent()->role() == control_kind::menu) return role::menu_item;
    if (named) return *named;
    if (e.stored_state().has(element_state::popup)) return role::menu;
    if (const auto is = role_of_tag(e)) return *is;
    return is_static_text(v, e) ? role::static_text : role::group;
}

}  // namespace html::accessibility

// What an element is to people who hear the page.
#pragma once

#include "dom/element.h"
#include "foundation/locale_format.h"

#include <optional>

namespace html::accessibility {

// What behaviors call themselves (ctl::control_type).
struct control_kind {
    enum : int {
        edit = 2,
        number = 3,
        clickable = 4,
        button = 5,
        check_box = 6,
        radio_button = 7,
        list = 8,
        multiple_list = 9,
        drop_down = 10,
        text_area = 11,
        html_selection = 12,
        password = 13,
        progress = 14,
        slider = 15,
        read_text = 16,
        scroll_bar = 18,
        virtual_list = 19,
        rich_text = 20,
        date = 22,
        time = 23,
        file = 24,
        hyperlink = 26,
        form = 27,
        menu_bar = 28,
        menu = 29,
        popup_menu = 30,
        frame = 31,
        frame_set = 32,
        tooltip = 33,
        label = 38,
        drawing = 39,
        plain_text = 40,
        tree = 41,
        toggle = 42
    };
};

enum class role {
    title_bar,
    menu_bar,
    scroll_bar,
    window,
    client,
    menu,
    menu_item,
    tooltip,
    pane,
    dialog,
    group,
    toolbar,
    status_bar,
    table,
    row,
    cell,
    link,
    list,
    list_item,
    tree,
    tree_item,
    tab,
    tab_list,
    picture,
    static_text,
    paragraph,  // of a rich text, as others
    text,
    password,
    button,
    menu_button,
    check_box,
    toggle,
    radio_button,
    drop_down,
    progress,
    slider,
    spin_button,
    heading,
    separator,
    log,
    alert,
    date,
    calendar,
    form,
    page
};

role role_of(view&, element&);

// The control that shows options, for what stands in it, and for itself.
element* list_around(const element&);

// In rich text that people write or select in, each paragraph is read by itself, with its caret; null for other texts.
element* rich_text_around(const element& text);

// What the element counts, as one of the parts of a date or a time field; none for others.
std::optional<tool::locale::unit> unit_of(const element&);

}  // namespace html::accessibility

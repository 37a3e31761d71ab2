// What scripts, menus, popups, cursors and drag-and-drop read from a style.
#include "css/values/property_rule.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "graphics/cursor.h"

namespace html {

using tool::value;
using look = interaction_style;

namespace {

// Several names may share a kind, and their order matters: cursor_to_value gives back the first
// name that has the kind. A style set to "se-resize" therefore reads back as "nw-resize", and
// "copy" as "drag-copy". A new synonym belongs after the name that should be read back.
constexpr struct {
    std::u16string_view name;
    int kind;
} cursors[] = {{u"default", 0},   {u"text", 1},       {u"wait", 2},      {u"crosshair", 3},  {u"uparrow", 4},
               {u"nw-resize", 5}, {u"se-resize", 5},  {u"ne-resize", 6}, {u"sw-resize", 6},  {u"w-resize", 7},
               {u"e-resize", 7},  {u"ew-resize", 7},  {u"n-resize", 8},  {u"s-resize", 8},   {u"ns-resize", 8},
               {u"move", 9},      {u"no", 10},        {u"no-drop", 10},  {u"starting", 11},  {u"help", 12},
               {u"pointer", 13},  {u"drag-copy", 14}, {u"copy", 14},     {u"drag-move", 15}, {u"grab", 16},
               {u"grabbing", 17}};
// These two follow the last kind of the table and have no name in it, because "auto" and "none"
// arrive as null values and are matched before the names are searched.
constexpr int automatic_cursor = 18, no_cursor = 19;

// False means the value is malformed. True with a null cursor means it was well formed but its
// picture could not be had, and that is what lets a comma list go on to its next item.
bool set_cursor(tool::handle<gool::cursor>& out, const declared_value& v) {
    // The first counts; the others stand in for it where its picture can't be shown.
    if (v.list_kind == value::comma_list) {
        for (const value& one : v.items) {
            // Each item is read as a space list of its own, so an address can carry its spot. A
            // malformed item fails the whole list, but those after the first usable cursor are not
            // read.
            if (!set_cursor(out, {v.context, one.style_items(), value::space_list, v.constants})) return false;
            if (out) break;
        }
        return true;
    }
    const value& first = v.first();
    document* page = v.context.document();
    if (first.is_inherit()) return out = gool::cursor::inherited(), true;
    if (first.is_null(value::none)) return out = gool::cursor::stock(no_cursor), true;
    if (first.is_null(value::automatic)) return out = gool::cursor::stock(automatic_cursor), true;
    if (first.is_string() && first.units() == value::url) {
        if (!page || v.context.is_for_marks) return false;
        // The spot needs exactly three items: an address followed by 4 and 8 puts it at (4, 8).
        // With any other count or kind of items the default point is used.
        bool has_spot = v.items.size() == 3 && v.items[1].is_number() && v.items[2].is_number();
        out = page->get_cursor(text_in(first),
                               has_spot ? gool::point{v.items[1].get_int(), v.items[2].get_int()} : gool::point(),
                               v.context.element());
        return true;
    }
    // A value may already hold a finished cursor as its resource; it is taken as it is, without a
    // look at the names.
    if (auto* made = tool::as<gool::cursor>(first.get_resource())) return out = made, true;
    for (auto [name, kind] : cursors) {
        if (first.is_string() && first.get_chars().view() == name) return out = gool::cursor::stock(kind), true;
    }
    return false;
}

value cursor_to_value(const tool::handle<gool::cursor>& cursor) {
    if (!cursor || cursor == gool::cursor::inherited()) return {};
    for (auto [name, kind] : cursors) {
        // A cursor with a picture must not be reported by its kind, so the table is used only for
        // those without one, and only for kinds below 16. The rest are given back by their own
        // name.
        if (!cursor->image && kind == cursor->kind && kind < 16) return value(tool::wchars(name));
    }
    return name_to_value(cursor->name, value::url);
}

template <class At>
property_rule cursor_rule() {
    // Both cursor properties share these functions; At says which field of the style is written,
    // read and reset.
    return {[](style& s, const declared_value& v) { return set_cursor(At::edit(s), v); },
            [](const style& s) { return cursor_to_value(At::get(s)); }, reset_field<At>};
}

// A few names with their codes, where no keyword table is shared with others.
struct name_code {
    std::u16string_view name;
    int code;
};
constexpr name_code drag_modes[] = {{u"only-copy", 1}, {u"only-move", 2}, {u"copy-move", 3}};
// "insert" already has code 0, so drop is registered without "none". The drag modes start at 1 and
// leave 0 free for it.
constexpr name_code drop_modes[] = {{u"insert", 0}, {u"recycle", 1}, {u"append", 2}, {u"prepend", 3}, {u"replace", 4}};

// The field and the table are template arguments, so the functions inside capture nothing and one
// body serves both properties. There is no reader, so these properties don't read back as values.
template <auto Field, const auto& Names, bool HasNone>
property_rule named_code_rule() {
    return {[](style& s, const declared_value& v) {
                int_v& out = s.interaction.edit().*Field;
                if (v.first().is_inherit()) return out = inherit_code, true;
                if (HasNone && v.first().is_null(value::none)) return out = 0, true;
                for (const name_code& n : Names) {
                    if (v.first().is_string() && v.first().get_chars().view() == n.name) return out = n.code, true;
                }
                return false;
            },
            nullptr, reset_field<group_field<&style::interaction, Field>>};
}

// ---- Which groups of properties are mirrored or turned with the writing: three bits for each
constexpr int all_groups = 0x3FFFFFFF;
// Ten groups of three bits fill the lower 30 bits of the word, from margin at bit 0 to alignment
// at bit 27. "background" and "foreground" are not groups of their own but cover the position and
// image groups together. A new group needs the next free shift, a wider all_groups and a higher
// limit in in_all_groups.
constexpr struct {
    std::u16string_view name;
    int groups;
} mapped[] = {{u"margin", 7},
              {u"padding", 7 << 3},
              {u"border", 7 << 6},
              {u"background", 7 << 9 | 7 << 12},
              {u"background-position", 7 << 9},
              {u"background-image", 7 << 12},
              {u"foreground", 7 << 15 | 7 << 18},
              {u"foreground-position", 7 << 15},
              {u"foreground-image", 7 << 18},
              {u"list-style-image", 7 << 21},
              {u"layout", 7 << 24},
              {u"alignment", 7 << 27}};

// The same mode in every group.
int in_all_groups(int mode) {
    int word = 0;
    // Mode 3 becomes 3333333333 in octal, one digit for each group. A mode must fit in three bits,
    // or it would spill into the next group.
    for (int shift = 0; shift < 30; shift += 3) word |= mode << shift;
    return word;
}

int mapping_mode(tool::wchars name) {
    // No mode may have the code 0, since that is the answer for an unknown name and the bits of a
    // group without a mode.
    constexpr name_code modes[] = {{u"inherit", 1}, {u"none", 2}, {u"left-to-right", 3}, {u"top-to-right", 4}};
    for (const name_code& m : modes) {
        if (name.view() == m.name) return m.code;
    }
    return 0;
}

bool apply_mapping(style& s, const declared_value& v) {
    // Worked on as a copy and stored at the end, so an unknown mode or group leaves the mapping of
    // the style as it was.
    int word = s.mapping;
    for (const value& item : v.items) {
        if (item.is_null(value::none) || item.is_inherit()) {
            word = in_all_groups(item.is_inherit() ? 1 : 2);
            continue;
        }
        int mode = mapping_mode(item.is_function_call() ? item.get_function()->name.to_slice() : item.get_chars());
        if (!mode) return false;
        // A bare word speaks for every group, while a function starts from none and adds those it
        // names. left-to-right(padding) has mode 3 and groups 7 << 3, so the mask keeps 3 << 3,
        // which is 24.
        int groups = item.is_function_call() ? 0 : all_groups;
        if (item.is_function_call()) {
            for (const auto& param : item.get_function()->params) {
                int named = 0;
                for (const auto& m : mapped) {
                    if (param.value.get_chars().view() == m.name) named = m.groups;
                }
                if (!named) return false;
                groups |= named;
            }
        }
        word = in_all_groups(mode) & groups;
    }
    s.mapping = word;
    return true;
}

bool apply_popup_position(style& s, const declared_value& v) {
    if (v.items.size() > 2) return false;
    look& i = s.interaction.edit();
    bool is_inherit = v.first().is_inherit();
    if (is_inherit || v.first().is_null(value::none))
        return i.popup_point = i.popup_owner_point = is_inherit ? inherit_code : 0, true;
    // Both keywords are read before either is stored, so a bad second one doesn't leave the first
    // behind. Of two, the first is the point on the popup and the second the point on its owner; a
    // single one sets the owner's point and leaves the popup's alone.
    int codes[2] = {unset_code, unset_code};
    for (size_t n = 0; n < v.items.size(); ++n) {
        if (!keyword_from_value(v.items[n], css_keywords::popup_position, codes[n])) return false;
    }
    if (v.items.size() == 2) i.popup_point = codes[0];
    i.popup_owner_point = codes[v.items.size() - 1];
    return true;
}

// ---- Handlers and names
bool apply_behavior(style& s, const declared_value& v) {
    if (v.first().is_null(value::none)) return s.behavior = "none", true;
    tool::string names;
    for (const value& item : v.items) {
        if (!item.is_string()) return false;
        // A library item is joined to what stands before it by a colon, others by a space: "a",
        // "b" and a library item "c" become "a b:c". The style is written only after every item
        // has proved to be a string.
        if (!names.is_empty()) names.append(item.units() == value::library ? ":" : " ");
        names.append(text_in(item));
    }
    s.behavior = names;
    return true;
}

bool apply_prototype(style& s, const declared_value& v) {
    tool::string name = name_text(v.first());
    if (name.is_empty()) return false;
    look& i = s.interaction.edit();
    i.prototype_name = name;
    // The address belongs to the name, so a rule that gives a name without one also clears the
    // address left by an earlier rule.
    i.prototype_url = v.items.size() > 1 && v.items[1].units() == value::url ? text_in(v.items[1]) : tool::string();
    return true;
}

bool apply_context_menu(style& s, const declared_value& v) {
    tool::string text = name_text(v.first());
    if (text.is_empty()) return false;
    look& i = s.interaction.edit();
    bool is_url = v.first().units() == value::url, is_none = v.first().is_null(value::none);
    // An address fills the first field and a selector the second, and the other field is emptied
    // so that an older menu can't show through. "none" is written to both. context_menu_to_value
    // looks at the address first.
    i.context_menu = is_url || is_none ? text : tool::string();
    i.context_menu_ref = !is_url || is_none ? text : tool::string();
    return true;
}

value context_menu_to_value(const style& s) {
    if (!s.interaction->context_menu.is_empty()) return name_to_value(s.interaction->context_menu, value::url);
    return name_to_value(s.interaction->context_menu_ref, value::selector);
}

// "name", name(parameters), and perhaps the address of the script that has it.
tool::array<aspect_item> handlers_of(const declared_value& v) {
    tool::array<aspect_item> handlers;
    for (const value& group : v.items) {
        // A group may hold several handlers in a row, and they all end up in one flat list, in the
        // order written.
        for (const value& part : group.style_items()) {
            bool is_url = part.is_string() && part.units() == value::url;
            aspect_item item;
            if (part.is_function_call()) {
                item.name = tool::utf8::from_wchars(part.get_function()->name);
                item.parameters = value::make_map(part.get_function());
            } else if (part.is_string() && !is_url) {
                item.name = text_in(part);
            }
            if (!item.name.is_empty()) handlers.push(item);
            // An address goes to the handler just before it: in "first second url(x)" only the
            // second gets it. One that comes before any name is dropped.
            if (is_url && !handlers.is_empty()) handlers.back().url = text_in(part);
        }
    }
    return handlers;
}

// Every matching rule adds its handlers; one of the same name takes the place of the earlier one. The list is shared
// with other styles until one of them changes it.
bool apply_aspect(style& s, const declared_value& v) {
    // A copy, because the list in the style may be in use by others and must not be changed in
    // place.
    tool::array<aspect_item> all = s.aspect ? s.aspect->items : tool::array<aspect_item>();
    bool changed = false;
    for (const aspect_item& item : handlers_of(v)) {
        auto same =
            std::find_if(all.begin(), all.end(), [&](const aspect_item& other) { return other.name == item.name; });
        if (same == all.end())
            all.push(item);
        else if (same->parameters == item.parameters)
            continue;
        else
            *same = item;
        changed = true;
    }
    // When the handlers were all there already, the style keeps the shared list and no new one is
    // made.
    if (!changed) return true;
    tool::handle<aspect_list> own = new aspect_list;
    own->items = all;
    s.aspect = own;
    return true;
}

value aspect_to_value(const style& s) {
    if (!s.aspect) return {};
    value list = value::make_array();
    for (const aspect_item& item : s.aspect->items) {
        // Each handler reads back as a pair of name and address; its parameters are not part of
        // the value.
        const value pair[] = {value::make_utf8(item.name), value::make_utf8(item.url, value::url)};
        list.append(value::make_array(pair));
    }
    return list;
}

value hit_margin_to_value(const style& s) {
    const side_lengths& margin = s.interaction->hit_margin;
    // The first side stands for the four: if it is not set, the margin as a whole reads back as no
    // value.
    if (!margin[0].is_defined()) return {};
    const value sides[] = {margin[0].to_value(), margin[1].to_value(), margin[2].to_value(), margin[3].to_value()};
    return value::make_array(sides);
}

value popup_position_to_value(const style& s) {
    if (!s.interaction->popup_point.is_set()) return {};
    const value points[] = {s.interaction->popup_point.to_value(), s.interaction->popup_owner_point.to_value()};
    return value::make_array(points);
}

value prototype_to_value(const style& s) {
    const value pair[] = {value::make_utf8(s.interaction->prototype_name),
                          value::make_utf8(s.interaction->prototype_url, value::url)};
    return s.interaction->prototype_name.is_empty() ? value() : value::make_array(pair);
}

template <auto Field>
using in_group = group_field<&style::interaction, Field>;

}  // namespace

uint32_t aspect_list::hash() const {
    uint32_t h = uint32_t(items.size());
    // The count is the seed, so an empty list hashes to 0, and name, address and parameters all
    // take part. A field added to the items and to their comparison may be added here, but one
    // left out of the comparison must not be, or equal lists would hash differently.
    for (const aspect_item& item : items)
        h = tool::hash_combine(h, item.name.hash() ^ item.url.hash() ^ item.parameters.hash());
    return h;
}

void add_interaction_rules(property_rules& rules) {
    // The number of the property is its place in the table, and a later rule for the same property
    // replaces the earlier one.
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(id)] = rule; };
    using id = css_property_id;

    add(id::cursor, cursor_rule<field<&style::cursor>>());
    add(id::foreground_image_cursor, cursor_rule<in_group<&look::foreground_image_cursor>>());
    add(id::draggable, named_code_rule<&look::draggable, drag_modes, true>());
    add(id::drop, named_code_rule<&look::drop, drop_modes, false>());
    property_rule accept = name_rule<in_group<&look::accept_drop>>();
    // The name rule fits for writing and resetting, but what is accepted is a selector and has to
    // read back as one.
    accept.read = [](const style& s) { return name_to_value(s.interaction->accept_drop, value::selector); };
    add(id::accept_drop, accept);
    add(id::mapping, {apply_mapping, nullptr, reset_field<field<&style::mapping>>});
    add(id::pointer_events, keyword_rule<field<&style::pointer_events>>());
    add(id::hit_margin, {[](style& s, const declared_value& v) {
                             return set_sides(s.interaction.edit().hit_margin, v.items,
                                              [](size_v& out, const value& item) {
                                                  // A number without a unit is taken as dips.
                                                  return out.set_from_value(item, bare_number::dips);
                                              });
                         },
                         hit_margin_to_value, reset_field<in_group<&look::hit_margin>>});
    add(id::popup_position, {apply_popup_position, popup_position_to_value, [](style& s) {
                                 // One declaration writes two fields, so the reset clears both;
                                 // reset_field handles just one. The prototype and the context
                                 // menu have resets of their own for the same reason.
                                 s.interaction.edit().popup_point = s.interaction.edit().popup_owner_point = {};
                             }});
    add(id::popup_animation, value_rule<in_group<&look::popup_animation>>());
    add(id::popup_attachment, keyword_rule<in_group<&look::popup_attachment>>());

    add(id::behavior, {apply_behavior, [](const style& s) { return name_to_value(s.behavior); },
                       reset_field<field<&style::behavior>>});
    add(id::prototype, {apply_prototype, prototype_to_value, [](style& s) {
                            s.interaction.edit().prototype_name = s.interaction.edit().prototype_url = {};
                        }});
    add(id::context_menu, {apply_context_menu, context_menu_to_value, [](style& s) {
                               s.interaction.edit().context_menu = s.interaction.edit().context_menu_ref = {};
                           }});
    add(id::aspect, {apply_aspect, aspect_to_value, reset_field<field<&style::aspect>>});
    add(id::role, {[](style& s, const declared_value& v) {
                       s.interaction.edit().role =
                           v.first().is_null(value::none) ? tool::ustring() : v.first().to_string();
                       return true;
                   },
                   [](const style& s) { return s.interaction->role.is_empty() ? value() : value(s.interaction->role); },
                   reset_field<in_group<&look::role>>});
    add(id::appearance, keyword_rule<field<&style::appearance>>());
    add(id::style_set, name_rule<field<&style::style_set>>());
    add(id::style_set_base, write_only(name_rule<field<&style::style_set_base>>()));
    add(id::vertical_scrollbar, name_rule<field<&style::vertical_scrollbar>>());
    add(id::horizontal_scrollbar, name_rule<field<&style::horizontal_scrollbar>>());
}

}  // namespace html

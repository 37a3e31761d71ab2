/*
 * Translates attributes that say how an element looks, such as bgcolor or align, into style
 * declarations. presentational_style starts a list for the element and add_for_tag fills it by
 * tag; a later addition is meant to override an earlier one for the same property, so the order of
 * the calls matters. apply_state_attributes changes the element instead: it stores states and the
 * style set. It has to run first, as presentational_style reads the stored direction.
 * is_presentational names the attributes that count here and has to keep up with what the other
 * functions read.
 */
#include "style/presentational_attributes.h"

#include "css/css_parser.h"
#include "dom/document.h"
#include "dom/writers.h"
#include "layout/layout_flow.h"
#include "style/attribute_styles.h"
#include "style/drawing_attributes.h"
#include "style/style_codes.h"
#include "style/text_direction.h"
#include "view/request_rights.h"

#include <algorithm>

namespace html {

namespace {

using id = css_property_id;
using tool::value;

// The whole text must be a number: "10" passes, while "10%" and "10px" leave a rest and fail. The
// output may have been written even then.
bool parse_whole_int(const tool::ustring& text, int& out) {
    tool::wchars rest = text;
    return tool::parse_int(rest, out) && rest.is_empty();
}

// How wide the border of a table is; false without the attribute.
bool get_border(const element& table, int& dips) {
    if (!table.has_attribute(attr::border)) return false;
    const tool::ustring& text = table.get_attribute(attr::border);
    // A bare border attribute means a border of 1. border="0" still answers true, so the caller
    // adds a border of 0.
    dips = 1;
    return text.is_empty() || parse_whole_int(text, dips);
}

// Border and padding of the cells are written on the table, so the nearest table above the cell is
// asked. Without one nothing is added, not even for the cell's own attributes.
void add_cell(attribute_styles& styles, const element& cell) {
    const element* table = &cell;
    while (table && table->tag != tag::table) table = table->parent();
    if (!table) return;
    int dips = 0;
    if (get_border(*table, dips)) styles.add_border(dips);
    if (parse_whole_int(table->get_attribute(attr::cellpadding), dips)) {
        for (id side : {id::padding_left, id::padding_top, id::padding_right, id::padding_bottom})
            styles.add(side, value::make_length(int(length_unit::dip), dips));
    }
    styles.add_color(id::background_color, attr::bgcolor);
    styles.add_length(id::width, attr::width);
    styles.add_length(id::height, attr::height);
    if (cell.attributes().get_bool(attr::nowrap))
        styles.add_code(id::white_space, white_space::nowrap, css_keywords::white_space);
    styles.add_keyword(id::text_align, attr::align, css_keywords::text_align);
    styles.add_keyword(id::vertical_align, attr::valign, css_keywords::vertical_align);
}

void add_list_type(attribute_styles& styles, const element& list) {
    // Compared exactly, because case tells "a" from "A" and "i" from "I".
    constexpr struct {
        const char16_t* type;
        int code;
    } types[] = {{u"1", list_style_type::decimal},     {u"a", list_style_type::lower_alpha},
                 {u"A", list_style_type::upper_alpha}, {u"i", list_style_type::lower_roman},
                 {u"I", list_style_type::upper_roman}, {u"disc", list_style_type::disc},
                 {u"circle", list_style_type::circle}, {u"square", list_style_type::square}};
    for (auto [type, code] : types) {
        if (list.get_attribute(attr::type) == type)
            styles.add_code(id::list_style_type, code, css_keywords::list_style_type);
    }
}

void add_list(attribute_styles& styles, const element& list) {
    int depth = 0;
    // The list itself counts, so an outermost list has depth 1. Inner lists lose their vertical
    // margins, and a ul gets circles at depth 2 and squares from 3 on.
    for (const element* e = &list; e; e = e->parent())
        depth += e->tag == tag::ul || e->tag == tag::ol || e->tag == tag::dir;
    if (depth > 1) {
        styles.add(id::margin_top, value::make_length(int(length_unit::px), 0));
        styles.add(id::margin_bottom, value::make_length(int(length_unit::px), 0));
        if (list.tag == tag::ul)
            styles.add_code(id::list_style_type, depth == 2 ? list_style_type::circle : list_style_type::square,
                            css_keywords::list_style_type);
    }
    // Comes after the marker chosen by depth, so that a type attribute overrides it.
    add_list_type(styles, list);
}

void add_font(attribute_styles& styles, const element& font) {
    if (const tool::ustring& face = font.get_attribute(attr::face); !face.is_empty())
        styles.add(id::font_family, value(face));
    if (tool::wchars size = font.get_attribute(attr::size); !size.is_empty()) {
        // A sign makes the size relative: "+2" is two steps up, while "2" is a fixed size. Fixed
        // sizes are clamped, so "9" counts as 7 and becomes code 8.
        bool relative = size[0] == '-' || size[0] == '+';
        int n = 0;
        tool::parse_int(size, n);
        // 1 to 7 are xx-small to xx-large.
        styles.add(id::font_size, relative
                                      ? value::make_length_raw(int(length_unit::size_step), n)
                                      : value::make_length_raw(int(length_unit::keyword), std::clamp(n, 1, 7) + 1));
    }
    styles.add_color(id::color, attr::color);
    styles.add_color(id::background_color, attr::bgcolor);
}

// Two borders above each other. With a colour, or without a shade, they are one bar.
void add_line(attribute_styles& styles, const element& line) {
    static const int noshade = attr::id_of_name("noshade");
    styles.add_length(id::width, attr::width);
    int size = 2;
    // Without the attribute the size stays 2, for which nothing has to be added below unless the
    // line is a bar.
    parse_whole_int(line.get_attribute(attr::size), size);
    size = std::clamp(size, 0, 10'000);
    const bool is_bar = line.has_attribute(attr::color) || line.has_attribute(noshade);
    auto dips = [](int n) { return value::make_length(int(length_unit::dip), std::max(0, n)); };
    if (is_bar) {
        // An odd size gives its extra dip to the upper half: 5 becomes 3 and 2.
        styles.add(id::border_top_width, dips((size + 1) / 2));
        styles.add(id::border_bottom_width, dips(size / 2));
        for (id side : {id::border_top_color, id::border_bottom_color}) {
            // Grey first, then the colour attribute, which overrides it; with noshade alone the
            // bar stays grey.
            styles.add(side, color_v(gool::color(128, 128, 128)).to_value());
            styles.add_color(side, attr::color);
        }
    } else if (size != 2) {
        // The two borders take 2 of the size, so 10 leaves a height of 8. For 1 the height is 0
        // and the lower border goes, which leaves one line.
        styles.add(id::height, dips(size - 2));
        if (size < 2) styles.add(id::border_bottom_width, dips(0));
    }
    const tool::ustring& side = line.get_attribute(attr::align);
    if (side == u"left") styles.add(id::margin_left, dips(0));
    if (side == u"right") styles.add(id::margin_right, dips(0));
    // An automatic margin on the far side takes up the free space and holds the line at its edge.
    // Other values of align leave the margins alone.
    const id free = side == u"right" ? id::margin_left : id::margin_right;
    if (side == u"left" || side == u"right") styles.add(free, value::make_null(value::automatic));
}

// Pictures and boxes of HTML in a drawing.
void add_placed_box(attribute_styles& styles, const element& e, bool is_picture) {
    styles.add_code(id::display, display::block, css_keywords::display);
    styles.add_length(id::width, attr::width);
    styles.add_length(id::height, attr::height);
    // A foreignobject holds elements rather than a picture, so fitting and placing don't concern
    // it.
    if (!is_picture) return;
    static const int preserve_aspect_ratio = attr::id_of_name("preserveaspectratio");
    const tool::ustring way = e.get_attribute(preserve_aspect_ratio).to_lower();
    // The attribute is searched for words rather than split: "xMinYMax slice" gives cover, 0%
    // across and 100% down. Without the attribute no word is found, which gives contain and 50%
    // both ways.
    auto says = [&](const char16_t* word) { return way.to_slice().index_of(tool::wchars(word)) >= 0; };
    styles.add(id::flow, value::make_enumeration(flow_code::image, css_keywords::flow));
    styles.add_code(id::object_fit,
                    says(u"none")    ? object_fit::fill
                    : says(u"slice") ? object_fit::cover
                                     : object_fit::contain,
                    css_keywords::object_fit);
    auto share = [](bool starts, bool ends) {
        return value::make_length(int(length_unit::percent), starts ? 0 : ends ? 100 : 50);
    };
    const value place[] = {share(says(u"xmin"), says(u"xmax")), share(says(u"ymin"), says(u"ymax"))};
    styles.add(id::object_position, value::make_array(place, value::space_list));
}

// Whether an element that may hold anything is there for a picture.
bool names_picture(const element& e, const tool::ustring& address) {
    // The strongest hint decides alone: a type if there is one, then the media type of a data
    // address, then the ending of the path.
    const tool::ustring type = e.get_attribute(attr::type).to_lower();
    if (!type.is_empty()) return type.to_slice().starts_with(u"image/");
    const tool::ustring lower = address.to_lower();
    if (lower.to_slice().starts_with(u"data:")) return lower.to_slice().starts_with(u"data:image/");
    // Fragment and query are cut off first, so that "a.png?v=2#top" still ends in ".png".
    const tool::wchars path = lower.to_slice().chop('#').chop('?');
    for (const char16_t* ending : {u".png", u".jpg", u".jpeg", u".gif", u".webp", u".bmp", u".svg"}) {
        if (path.ends_with(ending)) return true;
    }
    return false;
}

// Callers add the width and height attributes after this, so that they replace the automatic sizes
// set here.
void add_picture(attribute_styles& styles) {
    styles.add_code(id::display, display::inline_block, css_keywords::display);
    styles.add(id::flow, value::make_enumeration(flow_code::image, css_keywords::flow));
    for (id side : {id::width, id::height}) styles.add(side, value::make_null(value::automatic));
}

// The pairs are applied in this order, and the names for a single side come after those that set
// two: leftmargin="10" sets left and right, and rightmargin="20" then changes the right one. The
// array is static, so the slice stays valid after the return.
tool::slice<std::pair<id, int>> page_margins() {
    static const int across = attr::id_of_name("marginwidth"), down = attr::id_of_name("marginheight");
    static const std::pair<id, int> all[] = {{id::margin_left, across},
                                             {id::margin_right, across},
                                             {id::margin_top, down},
                                             {id::margin_bottom, down},
                                             {id::margin_left, attr::id_of_name("leftmargin")},
                                             {id::margin_right, attr::id_of_name("leftmargin")},
                                             {id::margin_right, attr::id_of_name("rightmargin")},
                                             {id::margin_top, attr::id_of_name("topmargin")},
                                             {id::margin_bottom, attr::id_of_name("topmargin")},
                                             {id::margin_bottom, attr::id_of_name("bottommargin")}};
    return all;
}

// Of the tags that HTML hasn't built in, those that say how they look: most belong to drawings.
void add_for_other_tag(attribute_styles& styles, element& e, document& page) {
    // These names get their ids at run time, so the tags can't be cases of a switch; being static
    // keeps the lookup to one.
    static const int embed = tag::id_of_name("embed");
    if (e.tag == embed) {
        if (names_picture(e, e.get_attribute(attr::src))) add_picture(styles);
        styles.add_length(id::width, attr::width);
        styles.add_length(id::height, attr::height);
        return;
    }
    static const int others[] = {tag::id_of_name("tspan"),    tag::id_of_name("textpath"), tag::id_of_name("symbol"),
                                 tag::id_of_name("clippath"), tag::id_of_name("pattern"),  tag::id_of_name("marker")};
    static const int image = tag::id_of_name("image"), foreign_object = tag::id_of_name("foreignobject");
    // Outside a drawing, image and foreignobject are unknown to HTML and get nothing here.
    const bool is_box = (e.tag == image || e.tag == foreign_object) && e.is_inside_svg();
    if (is_box) add_placed_box(styles, e, e.tag == image);
    if (is_box || std::find(std::begin(others), std::end(others), e.tag) != std::end(others))
        add_drawing_styles(styles, e.attributes(), page);
}

void add_for_tag(attribute_styles& styles, element& e, document& page) {
    if (e.tag >= tag::built_in_count) return add_for_other_tag(styles, e, page);
    int dips = 0;
    switch (e.tag) {
        case tag::p:
        case tag::div:
        case tag::h1:
        case tag::h2:
        case tag::h3:
        case tag::h4:
        case tag::h5:
        case tag::h6: styles.add_keyword(id::text_align, attr::align, css_keywords::text_align); break;
        case tag::text:
            // A synthetic text element, or one outside a drawing, gets nothing. Within a drawing
            // the text is as wide as its content, so it isn't wrapped, and then takes the drawing
            // attributes like the shapes below.
            if (e.is_synthetic() || !e.is_inside_svg()) break;
            styles.add(id::width, value::make_length_raw(int(length_unit::keyword), int(length_keyword::max_content)));
            [[fallthrough]];
        case tag::g:
        case tag::path:
        case tag::rect:
        case tag::circle:
        case tag::ellipse:
        case tag::line:
        case tag::polyline:
        case tag::polygon:
        case tag::switch_:
        case tag::use:
        case tag::radialgradient:
        case tag::lineargradient:
        case tag::stop:
        case tag::mask: add_drawing_styles(styles, e.attributes(), page); break;
        case tag::ul:
        case tag::ol: add_list(styles, e); break;
        case tag::font: add_font(styles, e); break;
        case tag::body:
            styles.add_color(id::background_color, attr::bgcolor);
            static const int text = attr::id_of_name("text");
            styles.add_color(id::color, text);
            styles.add_background(page);
            // Link colours belong to the anchors in the page and not to the body, so they are
            // handed on as variables.
            styles.add_color_variable("link", "link");
            styles.add_color_variable("link-visited", "vlink");
            for (const auto& [side, name] : page_margins()) styles.add_length(side, name);
            break;
        case tag::table:
            if (get_border(e, dips)) styles.add_border(dips);
            styles.add_table_size(id::width, attr::width);
            styles.add_table_size(id::height, attr::height);
            styles.add_color(id::background_color, attr::bgcolor);
            styles.add_background(page);
            // Equal automatic margins centre the table itself; text_align would act on its
            // content.
            if (e.get_attribute(attr::align) == u"center") {
                for (id side : {id::margin_left, id::margin_right})
                    styles.add(side, value::make_null(value::automatic));
            }
            if (parse_whole_int(e.get_attribute(attr::cellspacing), dips)) {
                for (id gap : {id::border_spacing_x, id::border_spacing_y})
                    styles.add(gap, value::make_length(int(length_unit::dip), dips));
            }
            styles.add_float();
            break;
        case tag::tr:
            styles.add_color(id::background_color, attr::bgcolor);
            styles.add_length(id::height, attr::height);
            styles.add_keyword(id::text_align, attr::align, css_keywords::text_align);
            styles.add_keyword(id::vertical_align, attr::valign, css_keywords::vertical_align);
            break;
        case tag::br: {
            static const int sides = attr::id_of_name("clear");
            // "all" is HTML's word for both and isn't a CSS keyword, so it is translated here. The
            // other words are looked up by the next line.
            if (e.get_attribute(sides) == u"all") styles.add_code(id::clear, clear::both, css_keywords::clear);
            styles.add_keyword(id::clear, sides, css_keywords::clear);
            break;
        }
        case tag::li: add_list_type(styles, e); break;
        case tag::hr: add_line(styles, e); break;
        case tag::col:
        case tag::colgroup: styles.add_length(id::width, attr::width); break;
        case tag::td:
        case tag::th:
            add_cell(styles, e);
            styles.add_background(page);
            break;
        case tag::caption:
            if (e.get_attribute(attr::align).to_slice().equals_ignore_case(u"bottom"))
                styles.add(id::caption_side, value::make_symbol("bottom"));
            break;
        case tag::tbody:
        case tag::thead:
        case tag::tfoot:
            styles.add_keyword(id::text_align, attr::align, css_keywords::text_align);
            styles.add_keyword(id::vertical_align, attr::valign, css_keywords::vertical_align);
            // Border spacing is set on the table and has to pass through the section to reach the
            // rows. Without a parent there is nothing to inherit from.
            if (!e.parent()) break;
            styles.add(id::border_spacing_x, value::make_inherit());
            styles.add(id::border_spacing_y, value::make_inherit());
            break;
        case tag::object:
            static const int data = attr::id_of_name("data");
            if (names_picture(e, e.get_attribute(data))) add_picture(styles);
            styles.add_length(id::width, attr::width);
            styles.add_length(id::height, attr::height);
            break;
        // A drawing takes its own attributes first and then size, margins and place like the
        // pictures below.
        case tag::svg: add_drawing_styles(styles, e.attributes(), page); [[fallthrough]];
        case tag::img:
        case tag::picture:
        case tag::icon:
        case tag::video:
        case tag::iframe:
            styles.add_length(id::width, attr::width);
            styles.add_length(id::height, attr::height);
            styles.add_margins();
            styles.add_place();
            if (e.tag == tag::img && parse_whole_int(e.get_attribute(attr::border), dips) && dips)
                styles.add_border(dips);
            styles.add_color(id::background_color, attr::bgcolor);
            // With a poster a video is laid out as a picture, and contain shows the whole poster
            // in its own proportions.
            if (static const int poster = attr::id_of_name("poster"); e.tag == tag::video && e.has_attribute(poster)) {
                styles.add(id::flow, value::make_enumeration(flow_code::image, css_keywords::flow));
                styles.add_code(id::object_fit, object_fit::contain, css_keywords::object_fit);
            }
            break;
        case tag::canvas: styles.add_float(); break;  // its behavior knows its size
    }
}

void add_direction(attribute_styles& styles, const element& e) {
    const tool::ustring& dir = e.get_attribute(attr::dir);
    // For auto the text decides, and std::max turns an answer below ltr into ltr, so that auto
    // leads to a declaration in any case. Other values give -1 and declare nothing.
    const int code = dir == u"ltr"    ? direction::ltr
                     : dir == u"rtl"  ? direction::rtl
                     : dir == u"auto" ? std::max(find_text_direction(e), int(direction::ltr))
                                      : -1;
    if (code < 0) return;
    styles.add_code(id::direction, code, css_keywords::direction);
    static const int bdo = tag::id_of_name("bdo");
    // The text is isolated, so that it and its surroundings don't reorder each other. A bdo also
    // overrides the direction of the characters themselves.
    styles.add_code(id::unicode_bidi, e.tag == bdo ? unicode_bidi::isolate_override : unicode_bidi::isolate,
                    css_keywords::unicode_bidi);
}

void open_or_close_option(element& e) {
    constexpr uint64_t toggled = element_state::expanded | element_state::collapsed;
    // An option that is already open or closed keeps its state, so the attribute counts just while
    // neither is stored.
    if (e.stored_state().has(toggled)) return;
    bool has_attribute = e.has_attribute(attr::expanded);
    // An option without the attribute and without options inside has nothing to open and gets
    // neither state. With inner options and no attribute it starts collapsed.
    if (!has_attribute && !e.has_child_with_tag(tag::option)) return;
    e.set_stored_state(e.attributes().get_bool(attr::expanded) ? element_state::expanded : element_state::collapsed,
                       true);
}

}  // namespace

tool::handle<style_prop_list> presentational_style(element& e, document& page) {
    attribute_styles styles(e);
    // These need a look even without attributes: margins and markers of a list depend on its
    // depth, a cell takes border and padding from its table, and a table section inherits border
    // spacing. Other elements without attributes skip the switch.
    if (!e.attributes().is_empty() || e.tag == tag::ul || e.tag == tag::ol ||
        tag::get_kind(e.tag) == tag::kind::table_cell || tag::get_kind(e.tag) == tag::kind::table_body)
        add_for_tag(styles, e, page);

    element_state state = e.stored_state();
    if (state.has(element_state::popup)) styles.add(id::cursor, value::make_symbol("default"));
    if (e.has_attribute(attr::dir)) add_direction(styles, e);
    // Asks the stored states and not the attribute, so dir="auto", for which
    // apply_state_attributes stores none, doesn't lead here by itself.
    if (state.has(element_state::ltr | element_state::rtl))
        styles.add_code(id::horizontal_align, text_align::start, css_keywords::text_align);
    return styles.list;
}

// An attribute that the functions here begin to read has to be added, or it isn't reported as one
// that affects the look. Built-in ids are cases; names that get their id at run time go into the
// array below.
bool is_presentational(int attribute) {
    switch (attribute) {
        case attr::align:
        case attr::valign:
        case attr::bgcolor:
        case attr::background:
        case attr::border:
        case attr::width:
        case attr::height:
        case attr::hidden:
        case attr::hspace:
        case attr::vspace:
        case attr::face:
        case attr::size:
        case attr::color:
        case attr::type:
        case attr::nowrap:
        case attr::cellspacing:
        case attr::cellpadding:
        case attr::dir:
        case attr::styleset:
        case attr::expanded:
        case attr::alignment_baseline:
        case attr::dominant_baseline:
        case attr::style: return true;
    }
    static const int others[] = {attr::id_of_name("noshade"), attr::id_of_name("text"),
                                 attr::id_of_name("link"),    attr::id_of_name("vlink"),
                                 attr::id_of_name("clear"),   attr::id_of_name("data"),
                                 attr::id_of_name("poster"),  attr::id_of_name("preserveaspectratio")};
    // The margin names come from the table that add_for_tag reads, so the two can't drift apart.
    const auto margins = page_margins();
    return is_drawing_attribute(attribute) || std::ranges::find(others, attribute) != std::end(others) ||
           std::ranges::any_of(margins, [&](const auto& one) { return one.second == attribute; });
}

void apply_state_attributes(element& e) {
    if (e.tag == tag::option || e.tag == tag::options) open_or_close_option(e);

    const tool::ustring& dir = e.get_attribute(attr::dir);
    if (dir == u"ltr" || dir == u"rtl") {
        // Both states are written, so that a change from rtl to ltr leaves nothing of the former.
        // Other values of dir leave the states as they are.
        bool rtl = dir == u"rtl";
        e.set_stored_state(element_state::rtl, rtl);
        e.set_stored_state(element_state::ltr, !rtl);
    }

    if (!e.has_attribute(attr::styleset)) return;
    tool::string url = e.get_url_attribute(attr::styleset);
    int hash = url.to_slice().index_of('#');
    // The part behind # names the set; without it there is nothing to choose and the attribute is
    // ignored.
    if (hash < 0) return;
    tool::chars name = url.to_slice().sub(hash + 1);
    bool important = false;
    // "base.css#list!important" yields the sheet "base.css", the set "list" and the important
    // flag. A lone "!" at the end means the same.
    for (tool::chars ending : {tool::chars("!important"), tool::chars("!")}) {
        if (!name.ends_with(ending)) continue;
        name = name.sub(0, name.length() - ending.length());
        important = true;
        break;
    }
    const tool::string sheet = url.to_slice().sub(0, hash);
    e.set_style_set(name, is_led_away(e, attr::styleset, sheet) ? tool::string() : sheet, important);
}

}  // namespace html

// Collects the declarations that an element's attributes stand for.
#pragma once

#include "css/css_parser.h"
#include "dom/document.h"
#include "foundation/text_convert.h"
#include "style/attribute_color.h"
#include "style/length.h"
#include "style/style_codes.h"

namespace html {

// The list is made when the first declaration comes.
class attribute_styles {
public:
    using id = css_property_id;
    using value = tool::value;

    // Keeps a reference, so the element has to outlive this object.
    explicit attribute_styles(const element& e) : e_(e) {}

    // Text that gave no value adds nothing and makes no list, so callers can pass on what they
    // parsed without a look.
    void add(id property, value v) {
        if (v.is_undefined()) return;
        if (!list) list = new style_prop_list;
        list->add_declaration(property, std::move(v));
    }
    void add_code(id property, int code, const tool::keyword_table& table) {
        add(property, value::make_enumeration(code, table));
    }
    void add_keyword(id property, int attribute, const tool::keyword_table& table) {
        int code = 0;
        // A word that isn't in the table leaves the property undeclared.
        if (e_.has_attribute(attribute) && parse_keyword(e_.get_attribute(attribute), table, code))
            add(property, keyword_to_value(code, table));
    }
    void add_color(id property, int attribute) {
        if (!e_.has_attribute(attribute)) return;
        // Blank text gives no colour and so no declaration; other text comes out as some colour.
        if (color_v color = parse_attribute_color(e_.get_attribute(attribute)); color.is_defined())
            add(property, color.to_value());
    }
    // For the built-in sheet, which has the colours of links as variables.
    void add_color_variable(const char* variable, const char* attribute) {
        const color_v color = parse_attribute_color(e_.get_attribute(attr::id_of_name(attribute)));
        if (!color.is_defined()) return;
        // Variables go past add(), so the list has to be made here as well.
        if (!list) list = new style_prop_list;
        list->variables.set(attr::id_of_name(variable), color.to_value());
    }
    void add_background(document& page) {
        const tool::ustring& address = e_.get_attribute(attr::background);
        if (address.is_empty()) return;
        // Resolved here, where the page is known; the declaration holds just the finished address.
        const tool::string url = page.resolve_url(tool::utf8::from_wchars(address));
        add(id::background_image, value::make_utf8(url, value::url));
        add(id::background_repeat, value::make_symbol("repeat"));
    }
    void add_length(id property, int attribute) {
        if (!e_.has_attribute(attribute)) return;
        // A number without a unit means dips: hspace="10" gives 10 dips.
        add(property, parse_length(e_.get_attribute(attribute), bare_number::dips).to_value());
    }
    // A share of the free space where a table says percent.
    void add_table_size(id property, int attribute) {
        size_v size = parse_length(e_.get_attribute(attribute), bare_number::dips);
        // 50% becomes 0.5 flex units, so that columns of 25% and 50% share the free space as one
        // to two.
        if (size.is_percent()) size = size_v::of(size.number() / 100, length_unit::flex);
        // A size of 0 counts as not given.
        if (size.value()) add(property, size.to_value());
    }
    // The style has to come with the width, because border_width_or_default() gives 0 to a side
    // whose style is none or hidden.
    void add_border(int dips) {
        for (id side : {id::border_left_style, id::border_top_style, id::border_right_style, id::border_bottom_style})
            add_code(side, border_style::solid, css_keywords::border_style);
        for (id side : {id::border_left_width, id::border_top_width, id::border_right_width, id::border_bottom_width})
            add(side, value::make_length(int(length_unit::dip), dips));
    }
    void add_margins() {
        // One attribute serves two sides: hspace="10" declares 10 dips on the left and again on
        // the right.
        for (auto [attribute, first, second] : {std::tuple(attr::hspace, id::margin_left, id::margin_right),
                                                std::tuple(attr::vspace, id::margin_top, id::margin_bottom)}) {
            add_length(first, attribute);
            add_length(second, attribute);
        }
    }
    // "left" and "right" float, the others say where in its line a picture stands.
    void add_place() {
        add_float();
        constexpr struct {
            std::u16string_view name;
            int code;
        } places[] = {{u"top", vertical_align::top},           {u"texttop", vertical_align::text_top},
                      {u"middle", vertical_align::middle},     {u"center", vertical_align::middle},
                      {u"absmiddle", vertical_align::middle},  {u"bottom", vertical_align::baseline},
                      {u"baseline", vertical_align::baseline}, {u"absbottom", vertical_align::bottom}};
        // The names differ, so at most one of them matches; "left" and "right" aren't among them
        // and get no vertical_align. Mind that "bottom" means the baseline and "absbottom" the
        // bottom of the line.
        for (auto [name, code] : places) {
            if (e_.get_attribute(attr::align).to_slice().equals_ignore_case(name))
                add_code(id::vertical_align, code, css_keywords::vertical_align);
        }
    }
    void add_float() {
        int side = 0;
        parse_keyword(e_.get_attribute(attr::align), css_keywords::text_align, side);
        // text_align only serves to read the word; float has codes of its own, so each side is
        // mapped.
        if (side == text_align::left) add_code(id::float_, float_side::left, css_keywords::float_side);
        if (side == text_align::right) add_code(id::float_, float_side::right, css_keywords::float_side);
    }

    // Stays null while no attribute has declared anything, so check before use.
    tool::handle<style_prop_list> list;

private:
    const element& e_;
};

}  // namespace html

/*
 * Turns the attributes of drawings into style declarations. One table pairs attribute ids with
 * property ids: add_drawing_styles looks up each attribute of an element there and hands its text
 * to set_style_property_text, and is_drawing_attribute searches the same table. A further
 * attribute therefore needs just a row, unless its text has to be adapted first, as that of
 * transform does.
 */
#include "style/drawing_attributes.h"

#include "style/attribute_styles.h"

#include <algorithm>

namespace html {

namespace {

using id = css_property_id;

struct drawing_attribute {
    int attribute;
    id property;
};
tool::slice<drawing_attribute> drawing_attributes() {
    // Static, so that the returned slice stays valid after the call. Several attributes may share
    // a property: gradienttransform and patterntransform both end at transform, and
    // alignment_baseline at dominant_baseline.
    static const drawing_attribute all[] = {
        {attr::color, id::color},
        {attr::id_of_name("display"), id::display},
        {attr::id_of_name("visibility"), id::visibility},
        {attr::id_of_name("font-family"), id::font_family},
        {attr::id_of_name("font-size"), id::font_size},
        {attr::id_of_name("font-weight"), id::font_weight},
        {attr::id_of_name("font-style"), id::font_style},
        {attr::fill, id::fill},
        {attr::fill_opacity, id::fill_opacity},
        {attr::fill_rule, id::fill_rule},
        {attr::stroke, id::stroke},
        {attr::stroke_width, id::stroke_width},
        {attr::stroke_linecap, id::stroke_linecap},
        {attr::stroke_linejoin, id::stroke_linejoin},
        {attr::stroke_miterlimit, id::stroke_miterlimit},
        {attr::stroke_dasharray, id::stroke_dasharray},
        {attr::stroke_dashoffset, id::stroke_dashoffset},
        {attr::stroke_opacity, id::stroke_opacity},
        {attr::stop_color, id::stop_color},
        {attr::stop_opacity, id::stop_opacity},
        {attr::text_anchor, id::text_anchor},
        {attr::opacity, id::opacity},
        {attr::transform, id::transform},
        {attr::gradienttransform, id::transform},
        {attr::id_of_name("patterntransform"), id::transform},
        {attr::id_of_name("transform-origin"), id::transform_origin},
        {attr::id_of_name("clip-path"), id::clip_path},
        {attr::id_of_name("clip-rule"), id::clip_rule},
        {attr::id_of_name("mask"), id::mask},
        {attr::id_of_name("filter"), id::filter},
        {attr::marker, id::marker},
        {attr::marker_start, id::marker_start},
        {attr::marker_mid, id::marker_mid},
        {attr::marker_end, id::marker_end},
        {attr::id_of_name("text-decoration"), id::text_decoration},
        {attr::id_of_name("letter-spacing"), id::letter_spacing},
        {attr::alignment_baseline, id::dominant_baseline},
        {attr::dominant_baseline, id::dominant_baseline},
    };
    return all;
}

// In a style, only space stands between the functions of a transform.
tool::ustring without_commas_between_functions(tool::ustring text) {
    // It starts as true, so a comma before the first function goes as well.
    // "translate(1,2),scale(3)" becomes "translate(1,2) scale(3)": the comma after the 1 stays,
    // because the opening bracket has cleared the flag.
    bool is_between = true;
    char16_t* c = text.mutable_chars();
    for (char16_t* end = c + text.length(); c != end; ++c) {
        if (*c == '(' || *c == ')') is_between = *c == ')';
        if (*c == ',' && is_between) *c = ' ';
    }
    return text;
}

}  // namespace

void add_drawing_styles(attribute_styles& styles, const attribute_bag& attributes, document& page) {
    static const int xml_space = attr::id_of_name("xml:space");
    for (const attribute_item& item : attributes.items()) {
        // This one has no row in the table, since only its value "preserve" means anything here;
        // other values add nothing.
        if (item.id == xml_space && item.value == u"preserve")
            styles.add_code(id::white_space, white_space::pre, css_keywords::white_space);
        for (auto [attribute, property] : drawing_attributes()) {
            if (item.id != attribute) continue;
            // Made at the first match, so an element without such attributes gets no list from
            // here.
            if (!styles.list) styles.list = new style_prop_list;
            const tool::ustring value =
                property == id::transform ? without_commas_between_functions(item.value) : item.value;
            set_style_property_text(*styles.list, int(property), &page, page.url().source, value);
        }
    }
}

bool is_drawing_attribute(int attribute) {
    // The table alone decides, so xml:space answers false although add_drawing_styles reads it.
    const auto all = drawing_attributes();
    return std::any_of(all.begin(), all.end(), [&](const auto& one) { return one.attribute == attribute; });
}

}  // namespace html

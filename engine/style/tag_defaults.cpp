/*
 * Builds one list of declarations for each built-in tag and hands these lists out. A list is
 * filled in a fixed order: first the display that goes with the tag's kind, then each row of the
 * table that names the tag, from top to bottom, and last a flow for images. All of it happens in
 * the constructor of a static object, at the first call of default_style_of(); after that the
 * lists are only read.
 */
#include "style/tag_defaults.h"

#include "css/css_parser.h"
#include "dom/vocabulary.h"
#include "layout/layout_flow.h"

namespace html {

namespace {

// By tag::kind, in its order.
const char16_t* const kind_styles[] = {
    u"",
    u"display:inline-block; width:max-content",
    u"display:block",
    u"display:inline",
    u"display:table",
    u"display:table-row-group",
    u"display:table-row",
    u"display:table-cell",
    u"display:none",
};

// Centres the image in the content box and stretches it over the whole of it. Icons have a row of
// their own, since they use "contain" instead.
const char16_t picture[] =
    u"width:auto; height:auto; foreground-repeat:no-repeat; foreground-clip:content-box;"
    u"foreground-position-top:50%; foreground-position-left:50%; foreground-width:100%; foreground-height:100%";
// The paint is inherited, so a shape in a G takes the fill and stroke of that G. PATH has a longer
// row of its own, which also inherits the width, caps, joins and dashes of its stroke.
const char16_t shape[] = u"flow:svg-element; fill:inherit; fill-opacity:inherit; fill-rule:inherit; stroke:inherit";
// Start of a chain: "middle" is declared here, TR inherits it and the cells inherit it from TR, so
// cell content is centred vertically unless a style says otherwise. Dropping one "inherit" in
// between breaks that. The table's border-collapse comes down the same way.
const char16_t table_part[] = u"width:1fr; overflow:none; border-collapse:inherit; vertical-align:middle";
// The border has a style and a colour but no width, so a style sheet that sets only the width
// already gets a visible border.
const char16_t table_cell[] =
    u"border-color:threedlight; border-style:solid; border-width:0dip; vertical-align:inherit; overflow:none;"
    u"border-collapse:inherit; padding:1px";
const char16_t monospace[] = u"font-family:monospace";

// One row: the same text is parsed once for every tag that it names.
struct tag_style {
    std::initializer_list<int> tags;
    const char16_t* style;
};
// A tag may stand in several rows, and their order counts. TH first gets the look of a cell, then
// the row that makes it bold and centred; VIDEO gets its display from one row and its behavior
// from a later one. Margins in em go by the heading's own font size: in 16px text, H1 has 32px
// letters and margins of 0.67 · 32 = 21.44px.
const tag_style tag_styles[] = {
    {{tag::b, tag::strong}, u"font-weight:700"},
    {{tag::i, tag::em, tag::dfn, tag::cite}, u"font-style:italic"},
    {{tag::br}, u"display:inline; white-space:pre"},
    {{tag::nobr}, u"white-space:nowrap"},
    {{tag::sub}, u"vertical-align:sub; font-size:0.83em; baseline-shift:-50%"},
    {{tag::sup}, u"vertical-align:super; font-size:0.83em; baseline-shift:50%"},
    {{tag::tt, tag::code, tag::samp, tag::kbd}, monospace},
    {{tag::s, tag::strike, tag::del}, u"text-decoration-line:line-through"},
    {{tag::mark}, u"background-color:#FCFC93"},
    {{tag::u, tag::ins}, u"text-decoration-line:underline"},
    {{tag::big}, u"font-size:1.17em"},
    {{tag::small}, u"font-size:0.83em"},
    {{tag::pre}, u"font-family:monospace; margin-top:1em; margin-bottom:1em; white-space:pre"},
    {{tag::script}, u"white-space:pre"},
    {{tag::style}, u"white-space:pre; behavior:style-bag"},
    {{tag::p, tag::dl}, u"margin-top:1em; margin-bottom:1em"},
    {{tag::img, tag::picture}, picture},
    {{tag::icon},
     u"width:1.2em; height:1.2em; foreground-repeat:no-repeat; foreground-clip:content-box;"
     u"foreground-position-top:50%; foreground-position-left:50%; foreground-width:contain;"
     u"foreground-height:contain; fill:currentcolor; vertical-align:middle"},
    {{tag::popup}, u"background-color:#FFFFFF; display:none; cursor:default"},
    {{tag::dialog}, u"width:1fr; height:1fr"},
    {{tag::text}, u"flow:text"},
    {{tag::center}, u"text-align:center"},
    {{tag::h1}, u"margin-top:0.67em; margin-bottom:0.67em; font-size:2em; font-weight:700"},
    {{tag::h2}, u"margin-top:0.83em; margin-bottom:0.83em; font-size:1.5em; font-weight:700"},
    {{tag::h3}, u"margin-top:1em; margin-bottom:1em; font-size:1.17em; font-weight:700"},
    {{tag::h4}, u"margin-top:1.33em; margin-bottom:1.33em; font-size:1em; font-weight:700"},
    {{tag::h5}, u"margin-top:1.67em; margin-bottom:1.67em; font-size:0.83em; font-weight:700"},
    {{tag::h6}, u"margin-top:2.33em; margin-bottom:2.33em; font-size:0.67em; font-weight:700"},
    {{tag::hr},
     u"margin:6dip auto; height:0dip; border-top-width:1dip; border-bottom-width:1dip;"
     u"border-top-style:solid; border-bottom-style:solid; border-top-color:threedshadow;"
     u"border-bottom-color:threedlight"},
    {{tag::body}, u"margin:8dip; overflow:none; width:1fr; height:1fr"},
    {{tag::html},
     u"color:windowtext; size:1fr; background-color:window; text-selection-color:highlighttext;"
     u"text-selection-background-color:highlight; clear:both"},
    {{tag::iframe, tag::video, tag::canvas}, u"display:inline-block"},
    {{tag::frame, tag::iframe}, u"flow:vertical"},
    {{tag::frameset}, u"overflow:hidden"},
    {{tag::toolbar}, u"flow:horizontal; background-color:threedface"},
    {{tag::table},
     u"border-color:threedlight; border-style:solid; border-width:0dip; width:auto; border-spacing:2dip; "
     u"border-collapse:separate;"
     u"box-sizing:border-box;"
     u"overflow:none"},
    {{tag::tbody, tag::thead, tag::tfoot}, table_part},
    {{tag::tr}, u"border-collapse:inherit; vertical-align:inherit"},
    {{tag::td, tag::th}, table_cell},
    {{tag::th}, u"font-weight:700; text-align:center"},
    {{tag::caption}, u"width:auto"},
    {{tag::blockquote}, u"margin:1em 40dip"},
    {{tag::ul}, u"margin-top:1em; margin-bottom:1em; padding-left:40dip; list-style-type:disc"},
    {{tag::ol}, u"margin-top:1em; margin-bottom:1em; padding-left:40dip; list-style-type:decimal"},
    {{tag::li}, u"display:list-item"},
    {{tag::dd}, u"padding-left:40dip"},
    {{tag::dir}, u"margin-top:1em; margin-bottom:1em; padding-left:40dip"},
    {{tag::menu}, u"margin-top:1em; margin-bottom:1em; padding-left:40dip; cursor:default"},
    {{tag::template_}, u"display:none; visibility:none"},
    {{tag::reactor}, u"behavior:reactor; white-space:pre"},
    {{tag::component}, u"behavior:reactor"},
    {{tag::input, tag::select, tag::textarea}, u"width:min-content"},
    {{tag::details}, u"behavior:details"},
    {{tag::output}, u"behavior:output; width:max-content; height:1.2em"},
    {{tag::pseudo_before, tag::pseudo_after}, u"text-decoration-style:inherit"},
    {{tag::pseudo_marker}, u"flow:text; display:block"},
    {{tag::pseudo_shade}, u"display:block"},
    {{tag::htmlarea}, u"behavior:htmlarea"},
    {{tag::label}, u"behavior:label"},
    {{tag::video},
     u"behavior:video; foreground-repeat:no-repeat; foreground-clip:content-box; foreground-position-top:50%;"
     u"foreground-position-left:50%; foreground-size:contain"},
    {{tag::canvas}, u"behavior:graphics; stroke-width:1px; stroke:black; fill:black; layer:disable"},
    {{tag::pageframe}, u"behavior:page-content-box"},
    {{tag::pagebox}, u"behavior:page-box"},
    {{tag::svg}, u"size:auto; flow:svg; overflow:hidden; font-rendering-mode:sub-pixel-scaled"},
    {{tag::g, tag::rect, tag::circle, tag::ellipse, tag::line, tag::polyline, tag::polygon, tag::switch_, tag::use},
     shape},
    {{tag::path},
     u"flow:svg-element; fill:inherit; fill-opacity:inherit; fill-rule:inherit; stroke:inherit;"
     u"stroke-width:inherit; stroke-linecap:inherit; stroke-linejoin:inherit; stroke-dasharray:inherit;"
     u"stroke-dashoffset:inherit; stroke-opacity:inherit"},
    {{tag::radialgradient, tag::lineargradient, tag::stop}, u"flow:svg-element"},
};

// Flows that style sheets can't name.
void add_flow(style_prop_list& list, int code) {
    // Goes past the parser: the code is wrapped as a value of the flow table and added to what the
    // list already holds.
    list.add_declaration(css_property_id::flow, tool::value::make_enumeration(code, css_keywords::flow));
}

// Owns the lists through its handles. The passes of the constructor depend on each other: the
// later ones write into lists that the first one has made.
struct default_styles {
    tool::handle<style_prop_list> of_tag[tag::built_in_count];

    default_styles() {
        for (int id = 0; id < tag::built_in_count; ++id) {
            // Every id gets a list, even if nothing is declared in it, so a built-in tag never
            // yields null.
            of_tag[id] = new style_prop_list;
            tag::kind kind = tag::get_kind(id);
            // The kind is used as an index, so the entries of kind_styles have to follow the
            // enumeration exactly; a new kind needs its entry at the same place. The first text is
            // empty and declares nothing.
            parse_style_declarations(*of_tag[id], nullptr, {}, kind_styles[int(kind)]);
            if (kind == tag::kind::table_body) add_flow(*of_tag[id], flow_code::table_body);
            if (kind == tag::kind::table_row) add_flow(*of_tag[id], flow_code::table_row);
        }
        for (const tag_style& row : tag_styles) {
            // Runs after the pass over all ids, so a row can replace what the kind has declared:
            // LI becomes a list item this way. The ids aren't checked against the size of the
            // array, so only built-in tags may be named in the rows.
            for (int id : row.tags) parse_style_declarations(*of_tag[id], nullptr, {}, row.style);
        }
        for (int id : {tag::img, tag::picture, tag::icon}) add_flow(*of_tag[id], flow_code::image);
    }
};

}  // namespace

// The list belongs to the static table and stays for the rest of the run; callers share it and
// don't release it. The result can be null. The document type matters only for tags that aren't
// built in.
const style_prop_list* default_style_of(int id, bool in_svg_document) {
    static const default_styles styles;
    if (id > tag::unknown && id < tag::built_in_count) return styles.of_tag[id].get();
    // Not one of the built-in ids, so it is looked up by name, once.
    static const int tspan = tag::id_of_name("tspan");
    // In an SVG document an unknown tag gives null and TSPAN gives the list of the unknown tag; in
    // other documents both give that list. The id tag::unknown itself takes this path too.
    return in_svg_document && id != tspan ? nullptr : styles.of_tag[tag::unknown].get();
}

}  // namespace html

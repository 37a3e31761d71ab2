/*
 * Turns the names of tags and attributes into small integers and back, and tells from a tag's
 * integer how it is displayed and what it may hold. Each half has a constant array in which the
 * position is the id, an index over it, and a table that grows with the names that pages bring. A
 * lookup tries the index first, whatever the case, and goes to the grown table, with a lower-case
 * key, only when that fails. Places in the grown table are shifted by the built-in count, so one
 * integer covers both ranges. The halves share no state: 4 is `u` as a tag, but `id` as an
 * attribute.
 */
#include "dom/vocabulary.h"

#include "foundation/name_registry.h"
#include "foundation/text_convert.h"

namespace html {
namespace tag {
namespace {

// One row of the table below; the rows are filled by position, so the order of the fields counts.
// The types are qualified because the members `kind` and `content` have the same names.
struct definition {
    std::string_view name;
    tag::kind kind;
    tag::content content;
    tag::content_model model;
};

using enum kind;
using enum content;
using enum content_model;

// The row's position is the tag's id, so rows must stand in the order of the enumeration in the
// header: `b` is row 3 and tag::b is 3. Names needn't equal their enumerators, as `::before` and
// pseudo_before show. Row 0 also answers for ids that have no row. Here `table` is the kind, not
// the tag id of that name.
constexpr definition built_in[] = {
    {"_unknown", inline_, normal, inlines}, {"tt", inline_, normal, inlines}, {"i", inline_, normal, inlines},
    {"b", inline_, normal, inlines}, {"u", inline_, normal, inlines}, {"strike", inline_, normal, inlines},
    {"s", inline_, normal, inlines}, {"q", inline_, normal, inlines}, {"del", inline_, normal, transparent},
    {"ins", inline_, normal, transparent}, {"big", inline_, normal, inlines}, {"abbr", inline_, normal, inlines},
    {"small", inline_, normal, inlines}, {"sub", inline_, normal, inlines}, {"sup", inline_, normal, inlines},
    {"em", inline_, normal, inlines}, {"strong", inline_, normal, inlines}, {"dfn", inline_, normal, inlines},
    {"code", inline_, normal, inlines}, {"samp", inline_, normal, inlines}, {"kbd", inline_, normal, inlines},
    {"var", inline_, normal, inlines}, {"cite", inline_, normal, inlines}, {"br", inline_, void_, empty},
    {"input", inline_block, void_, empty}, {"output", inline_block, normal, inlines},
    {"button", inline_block, normal, blocks}, {"select", inline_block, normal, blocks},
    {"textarea", inline_block, raw, no_children}, {"htmlarea", block, normal, blocks},
    {"plaintext", block, raw, no_children}, {"terminal", block, raw, no_children}, {"p", block, normal, inlines},
    {"text", block, normal, inlines}, {"::before", inline_, normal, inlines},
    {"::after", inline_, normal, inlines}, {"::marker", inline_, normal, inlines},
    {"::shade", block, normal, blocks}, {"ul", block, normal, blocks}, {"ol", block, normal, blocks},
    {"dl", block, normal, blocks}, {"dir", block, normal, blocks}, {"menu", block, normal, blocks},
    {"pre", block, normal, inlines}, {"div", block, normal, blocks}, {"center", block, normal, blocks},
    {"blockquote", block, normal, blocks}, {"dd", block, normal, blocks}, {"dt", block, normal, blocks},
    {"li", block, normal, blocks}, {"form", block, normal, blocks}, {"hr", block, void_, blocks},
    {"splitter", block, normal, blocks}, {"h1", block, normal, inlines}, {"h2", block, normal, inlines},
    {"h3", block, normal, inlines}, {"h4", block, normal, inlines}, {"h5", block, normal, inlines},
    {"h6", block, normal, inlines}, {"address", block, normal, blocks}, {"a", inline_, normal, transparent},
    {"img", inline_block, void_, empty}, {"font", inline_, normal, inlines},
    {"basefont", none, void_, no_children}, {"map", none, normal, blocks}, {"area", none, normal, blocks},
    {"html", block, normal, blocks}, {"body", block, normal, blocks}, {"head", none, normal, blocks},
    {"table", table, normal, blocks}, {"td", table_cell, normal, blocks}, {"th", table_cell, normal, blocks},
    {"tbody", table_body, normal, blocks}, {"thead", table_body, normal, blocks},
    {"tfoot", table_body, normal, blocks}, {"caption", block, normal, blocks}, {"col", none, void_, empty},
    {"colgroup", none, normal, blocks}, {"tr", table_row, normal, blocks}, {"title", none, normal, no_children},
    {"isindex", none, normal, no_children}, {"base", none, normal, no_children}, {"style", none, raw, no_children},
    {"meta", none, void_, no_children}, {"link", none, void_, no_children}, {"script", none, raw, no_children},
    {"component", none, raw, no_children}, {"reactor", none, raw, no_children}, {"option", block, normal, blocks},
    {"optgroup", block, normal, blocks}, {"options", block, normal, blocks}, {"widget", block, normal, blocks},
    {"param", none, normal, no_children}, {"object", inline_block, normal, blocks},
    {"fieldset", block, normal, blocks}, {"legend", block, normal, blocks}, {"span", inline_, normal, inlines},
    {"label", inline_, normal, blocks}, {"nobr", inline_, normal, blocks}, {"iframe", block, normal, blocks},
    {"frame", block, normal, blocks}, {"frameset", block, normal, blocks}, {"dialog", block, normal, blocks},
    {"popup", block, normal, blocks}, {"include", block, normal, no_children}, {"picture", block, normal, blocks},
    {"icon", inline_block, normal, blocks}, {"section", block, normal, blocks}, {"article", block, normal, blocks},
    {"aside", block, normal, blocks}, {"hgroup", block, normal, blocks}, {"header", block, normal, blocks},
    {"footer", block, normal, blocks}, {"main", block, normal, blocks}, {"pageframe", block, normal, blocks},
    {"pagebox", block, normal, blocks}, {"nav", block, normal, blocks}, {"toolbar", block, normal, blocks},
    {"mark", inline_, normal, inlines}, {"progress", inline_block, normal, blocks},
    {"meter", inline_block, normal, blocks}, {"time", inline_, normal, blocks}, {"figure", block, normal, blocks},
    {"figcaption", block, normal, blocks}, {"details", block, normal, blocks}, {"summary", block, normal, blocks},
    {"template", block, normal, blocks}, {"svg", inline_block, normal, blocks},
    {"g", inline_block, normal, blocks}, {"path", inline_block, normal, blocks},
    {"rect", inline_block, normal, blocks}, {"circle", inline_block, normal, blocks},
    {"ellipse", inline_block, normal, blocks}, {"line", inline_block, normal, blocks},
    {"polyline", inline_block, normal, blocks}, {"polygon", inline_block, normal, blocks},
    {"switch", inline_block, normal, blocks}, {"use", inline_block, normal, blocks},
    {"defs", none, normal, blocks}, {"mask", none, normal, blocks},
    {"radialgradient", inline_block, normal, blocks}, {"lineargradient", inline_block, normal, blocks},
    {"stop", inline_block, normal, blocks}, {"video", block, normal, blocks}, {"source", none, void_, no_children},
    {"canvas", block, normal, blocks}, {"_service", none, normal, blocks}, {"_fragment", none, normal, blocks},
    {"_total", inline_, normal, blocks}};
// Catches a row that was left out or added on one side only. Two rows that have changed places
// pass, and each tag would then have the other's properties.
static_assert(std::size(built_in) == built_in_count);

constexpr tool::name_index<built_in_count, tool::name_case::ignored> built_in_names([](size_t i) { return built_in[i].name; });
// Ready before any code runs, so that initializers in other files can ask for names, whatever
// their order.
constinit tool::grown_names later_names;

// Ids outside the table, negative ones and those of later names alike, get row 0 instead of
// reading past the array. Callers for whom later names differ from unknown ones must test the
// range themselves.
constexpr const definition& of(int id) { return built_in[id > 0 && id < built_in_count ? id : 0]; }

}  // namespace

// Built-in names win, so a page can't give `DIV` an id of its own. Without `add` the lookup leaves
// the grown table as it was, and an unused name gives −1.
int id_of_name(tool::chars name, bool add) {
    int id = built_in_names.find(name);
    if (id >= 0) return id;
    // The lower-case form is both key and stored name: `My-Tag` and `my-tag` share an id, and the
    // spelling of the page is lost.
    tool::string lower = tool::string(name).to_lower();
    id = add ? later_names.add(lower, lower) : later_names.find(lower);
    // A failure has to be sorted out before the shift: −1 + 149 would be 148, the id of `_total`.
    // The grown table's place 0 becomes 149.
    return id < 0 ? -1 : built_in_count + id;
}

// Takes the shift off again: 149 asks for place 0. Ids up to 148 skip the grown table, and
// whatever finds no name there ends at row 0, `_unknown`.
tool::string name_of_id(int id) {
    tool::string later = id < built_in_count ? tool::string() : later_names.name(id - built_in_count);
    return later.is_empty() ? tool::string(of(id).name) : later;
}

// −1 and 0 pass the test and are inline, as row 0 says; only ids from 149 on are custom.
kind get_kind(int id) { return id < built_in_count ? of(id).kind : custom; }
// Needs no test of the range, since row 0 has normal content: the tags that pages bring hold
// markup. Changing that row would change how all of them are read.
content get_content(int id) { return of(id).content; }
// Here row 0 wouldn't do for later names: it takes inlines only, while a page's own tag may hold
// blocks.
content_model get_content_model(int id) { return id < built_in_count ? of(id).model : blocks; }

}  // namespace tag

namespace attr {
namespace {

// Again the position is the id, in the order of the header's enumeration, with hyphens where that
// has underscores: `aria-label` is attr::aria_label, 79.
constexpr std::string_view built_in[] = {
    "unknown", "class", "style", "name", "id", "key", "href", "src", "sandbox", "width", "height", "target",
    "type", "lang", "forlang", "styleset", "background", "bgcolor", "vspace", "hspace", "border", "bordercolor",
    "cellpadding", "cellspacing", "fixedrows", "fixedcols", "fixedlayout", "align", "valign", "alt", "size",
    "value", "novalue", "placeholder", "noime", "color", "nowrap", "rowspan", "colspan", "flow", "minwidth",
    "minheight", "maxwidth", "maxheight", "face", "tabindex", "checked", "selected", "disabled", "readonly",
    "current", "anchor", "multiple", "label", "popup", "cols", "rows", "title", "titleid", "role", "prototype",
    "max", "maxvalue", "min", "minvalue", "step", "maxlength", "dir", "command", "start", "tooltip", "expanded",
    "collapsed", "visible", "hidden", "for", "at", "contenteditable", "rel", "aria-label", "aria-labelledby",
    "aria-describedby", "aria-description", "aria-hidden", "media", "rx", "ry", "r", "x", "y", "viewbox", "d",
    "x1", "y1", "x2", "y2", "cx", "cy", "fill", "fill-opacity", "fill-rule", "stroke", "stroke-width",
    "stroke-linecap", "stroke-linejoin", "stroke-miterlimit", "stroke-dasharray", "stroke-dashoffset",
    "stroke-opacity", "marker", "marker-start", "marker-mid", "marker-end", "stop-color", "stop-opacity",
    "opacity", "text-anchor", "alignment-baseline", "dominant-baseline", "gradientunits", "offset",
    "gradienttransform", "transform", "points", "spellcheck", "as", "theme", "window-state"};
static_assert(std::size(built_in) == built_in_count);

constexpr tool::name_index<built_in_count, tool::name_case::ignored> built_in_names([](size_t i) { return built_in[i]; });

// Apart from the table of the tags, so a name that is used as both gets two unrelated ids.
constinit tool::grown_names later_names;

// Keeps a failure at −1; shifted by 128 it would be 127, the id of `window-state`.
int of_later(int index) { return index < 0 ? -1 : built_in_count + index; }

}  // namespace

// Asks with the same lower-case key under which id_of_name adds, but adds nothing itself.
int find_id(tool::chars name) {
    int id = built_in_names.find(name);
    if (id >= 0) return id;
    return of_later(later_names.find(tool::string(name).to_lower()));
}

int id_of_name(tool::chars name) {
    int id = built_in_names.find(name);
    if (id >= 0) return id;
    // A name without ASCII capitals is its own key, which spares a copy. Otherwise the key is
    // lowered and the name is handed over as written, for name_of_id to return.
    const bool is_lower = std::none_of(name.begin(), name.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
    return of_later(is_lower ? later_names.add(name, name) : later_names.add(tool::string(name).to_lower(), name));
}

int id_of_name(tool::wchars name) {
    // The longest built-in name, `alignment-baseline`, has 18 characters. One that didn't fit
    // would still be found by the last line, only after a conversion.
    char ascii[24];  // room for every built-in name
    if (name.length() <= sizeof ascii) {
        // No built-in name contains a question mark, so a name with other characters can't match
        // by accident. Merely cutting them to a byte would make `a` of U+0161, and that character
        // followed by `t` would pass for `at`.
        std::transform(name.begin(), name.end(), ascii, [](char16_t c) { return c < 0x80 ? char(c) : '?'; });
        if (int id = built_in_names.find({ascii, name.length()}); id >= 0) return id;
    }
    // Converts the name itself, not the copy with question marks, so that names in other scripts
    // stay distinct.
    return id_of_name(tool::utf8::from_wchars(name));
}

// Id 0 and negative ids skip both tables and give `UNKNOWN` in capitals, though row 0 has it in
// lower case. So does a later id without a name.
tool::string name_of_id(int id) {
    if (id > 0 && id < built_in_count) return built_in[id];
    tool::string later = id <= 0 ? tool::string() : later_names.name(id - built_in_count);
    return later.is_empty() ? "UNKNOWN" : later;
}

}  // namespace attr
}  // namespace html

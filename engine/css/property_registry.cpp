/*
 * Translates between the names of CSS properties and their ids. A lookup first drops a vendor
 * prefix, then tries the built-in names, then the second names that stand for a built-in property,
 * and last the names that were added while the program runs. find_id() only searches, while
 * id_of_name() adds what it doesn't find. name_of_id() goes the other way. The added names are
 * shared by all callers in the process, and their ids lie in a gap between two runs of built-in
 * ids.
 */
#include "css/property_registry.h"

#include "foundation/name_registry.h"

namespace html::css_property {
namespace {

// The place of a name in this table is turned into its id by id_at(), and place_of() turns it
// back. The order therefore has to agree with css_property_id: two names that change places would
// still compile, but each would then set the other's property. Place and id aren't the same number
// for the whole table, because the ids leave a gap for later names before flex_grow.
constexpr std::string_view built_in[] = {
    "direction", "display", "visibility", "layer", "clear", "float", "color", "font", "font-family", "font-size",
    "font-style", "font-variant", "font-variant-ligatures", "font-variant-caps", "font-weight", "font-rendering-mode",
    "letter-spacing", "line-height", "baseline-shift", "text-align", "text-decoration", "text-decoration-style",
    "text-decoration-line", "text-decoration-color", "text-decoration-thickness", "text-indent", "text-overflow",
    "text-shadow", "text-transform", "white-space", "text-wrap", "word-wrap", "word-break", "tab-size",
    "text-selection-color", "text-selection-background-color", "text-selection-caret-color", "text-selection",
    "content-isolate", "min-height", "min-width", "max-height", "max-width", "height", "width", "size", "box-sizing",
    "clip-box", "vertical-align", "content-vertical-align", "horizontal-align", "content-horizontal-align",
    "grid-auto-flow", "flex", "flex-wrap", "flex-direction", "flex-flow", "background", "background-attachment",
    "background-color", "background-image", "background-position", "background-position-top",
    "background-position-left", "background-position-right", "background-position-bottom", "background-repeat",
    "background-offset", "background-offset-top", "background-offset-left", "background-offset-right",
    "background-offset-bottom", "background-size", "background-width", "background-height", "background-clip",
    "background-image-frame", "background-blend-mode", "border", "border-bottom", "border-bottom-color",
    "border-bottom-style", "border-bottom-width", "border-collapse", "border-color", "border-left", "border-left-color",
    "border-left-style", "border-left-width", "border-right", "border-right-color", "border-right-style",
    "border-right-width", "border-style", "border-top", "border-top-color", "border-top-style", "border-top-width",
    "border-width", "margin", "margin-bottom", "margin-left", "margin-right", "margin-top", "margin-inline",
    "margin-inline-start", "margin-inline-end", "padding", "padding-bottom", "padding-left", "padding-right",
    "padding-top", "padding-inline", "padding-inline-start", "padding-inline-end", "list-style", "list-style-image",
    "list-style-position", "list-style-type", "list-marker-color", "list-marker-size", "list-marker-style", "overflow",
    "overflow-x", "overflow-y", "overscroll-behavior", "overscroll-behavior-x", "overscroll-behavior-y", "cursor",
    "outline-color", "outline-width", "outline-style", "outline-offset", "outline", "image-rendering", "z-index",
    "position", "left", "right", "top", "bottom", "content", "border-spacing", "border-spacing-x", "border-spacing-y",
    "column-gap", "grid-column-gap", "row-gap", "grid-row-gap", "gap", "grid-gap", "opacity", "outline-shift",
    "outline-shift-x", "outline-shift-y", "border-shape", "border-radius", "border-top-right-radius",
    "border-bottom-right-radius", "border-bottom-left-radius", "border-top-left-radius", "border-top-right-radius-x",
    "border-top-right-radius-y", "border-bottom-right-radius-x", "border-bottom-right-radius-y",
    "border-bottom-left-radius-x", "border-bottom-left-radius-y", "border-top-left-radius-x",
    "border-top-left-radius-y", "filter", "backdrop-filter", "transform-origin", "transform-origin-x",
    "transform-origin-y", "transform", "page-break-before", "page-break-after", "page-break-inside", "box-shadow",
    "fill", "fill-opacity", "fill-rule", "stroke", "stroke-width", "stroke-linecap", "stroke-linejoin",
    "stroke-miterlimit", "stroke-dasharray", "stroke-dashoffset", "stroke-opacity", "stop-color", "stop-opacity",
    "marker", "marker-start", "marker-mid", "marker-end", "flow", "flow-rows", "flow-columns", "scroll-manner",
    "scroll-manner-x", "scroll-manner-y", "behavior", "foreground", "foreground-attachment", "foreground-color",
    "foreground-image", "foreground-position", "foreground-position-top", "foreground-position-left",
    "foreground-position-right", "foreground-position-bottom", "foreground-repeat", "foreground-size",
    "foreground-width", "foreground-height", "foreground-clip", "foreground-image-frame", "foreground-image-cursor",
    "foreground-blend-mode", "role", "transition", "transition-delay", "transition-duration", "transition-property",
    "transition-timing-function", "animation", "animation-name", "animation-duration", "animation-delay",
    "animation-iteration-count", "animation-direction", "animation-timing-function", "animation-fill-mode",
    "animation-play-state", "prototype", "aspect", "background-image-transformation", "foreground-image-transformation",
    "vertical-scrollbar", "horizontal-scrollbar", "context-menu", "style-set", "style-set-base", "appearance",
    "pointer-events", "hit-margin", "accept-drop", "draggable", "drop", "mapping", "popup-position",
    "popup-anchor-reference-point", "popup-reference-point", "popup-animation", "popup-attachment", "zoom",
    "grid-auto-rows", "grid-auto-columns", "grid-template-areas", "grid-template", "grid-column", "grid-row",
    "grid-column-start", "grid-row-start", "grid-column-end", "grid-row-end", "grid-area", "align-items",
    "justify-items", "place-items", "grid-template-rows", "grid-template-columns", "align-self", "justify-self",
    "place-self", "justify-content", "align-content", "place-content", "flex-grow", "flex-shrink", "flex-basis",
    "order", "aspect-ratio", "object-fit", "inset", "margin-block", "margin-block-start", "margin-block-end",
    "padding-block", "padding-block-start", "padding-block-end", "word-spacing", "line-clamp", "background-origin",
    "text-anchor", "object-position", "clip-path", "clip", "translate", "rotate", "scale", "counter-reset",
    "counter-increment", "caption-side", "text-align-last", "quotes", "inset-inline", "inset-inline-start",
    "inset-inline-end", "border-inline", "border-inline-start", "border-inline-end", "border-block", "columns",
    "column-count", "column-width", "column-rule", "column-rule-width", "column-rule-style", "column-rule-color",
    "column-span", "column-fill", "unicode-bidi", "white-space-collapse", "text-underline-offset", "hyphens",
    "line-break", "font-feature-settings", "font-variant-numeric", "table-layout", "mask", "mask-image", "mask-repeat",
    "mask-position", "mask-size", "isolation", "clip-rule", "flood-color", "flood-opacity",
    "color-interpolation-filters", "text-fill-color", "text-stroke", "text-stroke-width", "text-stroke-color",
    "inset-block", "border-inline-width", "border-inline-style", "border-inline-color", "border-block-width",
    "border-block-style", "border-block-color", "border-inline-start-width", "border-inline-start-style",
    "border-inline-start-color", "border-inline-end-width", "border-inline-end-style", "border-inline-end-color",
    "border-start-start-radius", "border-start-end-radius", "border-end-start-radius", "border-end-end-radius", "all",
    "dominant-baseline"};
// Catches a name that was added or removed without its count. It can't notice a wrong order or a
// misspelled name.
static_assert(std::size(built_in) == built_in_count);
// Added names get ids from numbered_count on, at most grown_names::most of them, and must end
// before flex_grow, where the built-in ids continue. If they overlapped, one id would mean both a
// built-in property and an added name, and name_of_id() could give back only one of them. Raising
// that limit may require moving the ids from flex_grow on.
static_assert(numbered_count + tool::grown_names::most <= int(css_property_id::flex_grow));

// Built by the compiler from the table, so there is nothing to fill at the start. Case is ignored:
// "Color" finds "color".
constexpr tool::name_index<built_in_count, tool::name_case::ignored> built_in_names([](size_t i) { return built_in[i]; });
// constinit makes it ready before any code runs, so initializers of static objects in other files
// may already ask for ids.
constinit tool::grown_names later_names;

}  // namespace

// Lines of text stand one below the other, so that a "block" side is always the same.
constexpr struct {
    // These lead to an id but never back: "caret-color" gets the id of text_selection_caret_color,
    // and name_of_id() answers with the name in the built-in table. Code that writes styles out
    // therefore shows the built-in name and not the one that the sheet used.
    std::string_view name;
    // Several names may share an id, as no second name has storage of its own. Setting
    // "inline-size" and "width" in one rule means setting the same property twice.
    css_property_id id;
} second_names[] = {{"overflow-wrap", css_property_id::word_wrap},
                    {"text-wrap-mode", css_property_id::text_wrap},
                    {"caret-color", css_property_id::text_selection_caret_color},
                    {"break-before", css_property_id::page_break_before},
                    {"break-after", css_property_id::page_break_after},
                    {"break-inside", css_property_id::page_break_inside},
                    {"grid", css_property_id::grid_template},
                    {"inline-size", css_property_id::width},
                    {"block-size", css_property_id::height},
                    {"min-inline-size", css_property_id::min_width},
                    {"min-block-size", css_property_id::min_height},
                    {"max-inline-size", css_property_id::max_width},
                    {"max-block-size", css_property_id::max_height},
                    {"inset-block-start", css_property_id::top},
                    {"inset-block-end", css_property_id::bottom},
                    {"border-block-start", css_property_id::border_top},
                    {"border-block-start-width", css_property_id::border_top_width},
                    {"border-block-start-style", css_property_id::border_top_style},
                    {"border-block-start-color", css_property_id::border_top_color},
                    {"border-block-end", css_property_id::border_bottom},
                    {"border-block-end-width", css_property_id::border_bottom_width},
                    {"border-block-end-style", css_property_id::border_bottom_style},
                    {"border-block-end-color", css_property_id::border_bottom_color},
                    {"overflow-inline", css_property_id::overflow_x},
                    {"overflow-block", css_property_id::overflow_y},
                    {"background-position-x", css_property_id::background_position_left},
                    {"background-position-y", css_property_id::background_position_top}};

// Style sheets that are made for many browsers name the same property with and without a prefix.
static int find_built_in(tool::chars name) {
    constexpr std::string_view prefix = "-webkit-";
    // Only this function's copy of the name is shortened. "-webkit-transform" is found as
    // "transform", but an unknown "-webkit-foo" reaches later_names in full and stays another
    // property than "foo".
    if (name.view().starts_with(prefix)) name = name.skip(prefix.size());
    // Built-in names come first. A second name that later gets an entry in the built-in table is
    // no longer reached below, so its line there should go at the same time.
    if (int place = built_in_names.find(name); place >= 0) return id_at(place);
    for (auto [second, id] : second_names) {
        // The prefix is gone here too, so "-webkit-min-inline-size" leads to min_width by way of
        // "min-inline-size".
        if (name.view() == second) return int(id);
    }
    // Not an error yet: both callers go on to the added names.
    return -1;
}

// For callers that only want to know whether a name is in use. It adds nothing, so asking for
// unknown names doesn't use up the limited room for later ones.
int find_id(tool::chars name) {
    int id = find_built_in(name);
    if (id >= 0) return id;
    id = later_names.find(name);
    // The place among the added names is moved up by numbered_count: place 2 becomes
    // numbered_count + 2. The -1 has to be tested first, or it would turn into numbered_count - 1,
    // the id of a built-in property.
    return id < 0 ? -1 : numbered_count + id;
}

// Gives a new name an id at its first use, and find_id() finds the same id from then on. Such an
// id arises while the program runs, so unlike the constants of css_property_id it shouldn't be
// written into code or files.
int id_of_name(tool::chars name) {
    int id = find_built_in(name);
    if (id >= 0) return id;
    id = later_names.add(name, name);
    // When the name can't be added, the answer is -1 as for an unknown name in find_id(), so
    // callers have to check it here too.
    return id < 0 ? -1 : numbered_count + id;
}

tool::string name_of_id(int id) {
    // Takes the -1 of the functions above and gives an empty name.
    if (id < 0) return {};
    // Negative for an id in the gap between the built-in runs. Such an id belongs to an added
    // name, and subtracting numbered_count gives back its place: numbered_count + 2 is place 2
    // again.
    int place = place_of(id);
    return place < 0 ? later_names.name(id - numbered_count) : tool::string(built_in[place]);
}

}  // namespace html::css_property

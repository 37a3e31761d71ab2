#include "css/property_registry.h"

#include "foundation/name_registry.h"

namespace html::css_property {
namespace {

struct property {
    std::string_view name;
    change_level level;
};

using enum change_level;

constexpr property built_in[] = {
    {"direction", full_relayout}, {"display", full_relayout}, {"visibility", full_relayout}, {"layer", restyle},
    {"clear", full_relayout}, {"float", full_relayout}, {"color", restyle}, {"font", full_relayout},
    {"font-family", full_relayout}, {"font-size", full_relayout}, {"font-style", full_relayout},
    {"font-variant", full_relayout}, {"font-variant-ligatures", full_relayout},
    {"font-variant-caps", full_relayout}, {"font-weight", full_relayout}, {"font-rendering-mode", full_relayout},
    {"letter-spacing", relayout}, {"line-height", relayout}, {"baseline-shift", relayout},
    {"text-align", full_relayout}, {"text-decoration", restyle}, {"text-decoration-style", restyle},
    {"text-decoration-line", restyle}, {"text-decoration-color", restyle}, {"text-decoration-thickness", restyle},
    {"text-indent", full_relayout}, {"text-overflow", full_relayout}, {"text-shadow", full_relayout},
    {"text-transform", full_relayout}, {"white-space", full_relayout}, {"text-wrap", full_relayout},
    {"word-wrap", full_relayout}, {"word-break", full_relayout}, {"tab-size", full_relayout},
    {"text-selection-color", restyle}, {"text-selection-background-color", restyle},
    {"text-selection-caret-color", restyle}, {"text-selection", restyle}, {"content-isolate", restyle},
    {"min-height", full_relayout}, {"min-width", full_relayout}, {"max-height", full_relayout},
    {"max-width", full_relayout}, {"height", full_relayout}, {"width", full_relayout}, {"size", full_relayout},
    {"box-sizing", full_relayout}, {"clip-box", restyle}, {"vertical-align", full_relayout},
    {"content-vertical-align", full_relayout}, {"horizontal-align", full_relayout},
    {"content-horizontal-align", full_relayout}, {"grid-auto-flow", full_relayout}, {"flex", full_relayout},
    {"flex-wrap", full_relayout}, {"flex-direction", full_relayout}, {"flex-flow", full_relayout},
    {"background", restyle}, {"background-attachment", restyle}, {"background-color", restyle},
    {"background-image", restyle}, {"background-position", restyle}, {"background-position-top", restyle},
    {"background-position-left", restyle}, {"background-position-right", restyle},
    {"background-position-bottom", restyle}, {"background-repeat", restyle}, {"background-offset", restyle},
    {"background-offset-top", restyle}, {"background-offset-left", restyle}, {"background-offset-right", restyle},
    {"background-offset-bottom", restyle}, {"background-size", restyle}, {"background-width", restyle},
    {"background-height", restyle}, {"background-clip", restyle}, {"background-image-frame", restyle},
    {"background-blend-mode", restyle}, {"border", relayout}, {"border-bottom", relayout},
    {"border-bottom-color", restyle}, {"border-bottom-style", restyle}, {"border-bottom-width", full_relayout},
    {"border-collapse", full_relayout}, {"border-color", restyle}, {"border-left", relayout},
    {"border-left-color", restyle}, {"border-left-style", restyle}, {"border-left-width", relayout},
    {"border-right", relayout}, {"border-right-color", restyle}, {"border-right-style", restyle},
    {"border-right-width", relayout}, {"border-style", restyle}, {"border-top", relayout},
    {"border-top-color", restyle}, {"border-top-style", restyle}, {"border-top-width", relayout},
    {"border-width", relayout}, {"margin", relayout}, {"margin-bottom", relayout}, {"margin-left", relayout},
    {"margin-right", relayout}, {"margin-top", relayout}, {"margin-inline", relayout},
    {"margin-inline-start", relayout}, {"margin-inline-end", relayout}, {"padding", relayout},
    {"padding-bottom", relayout}, {"padding-left", relayout}, {"padding-right", relayout},
    {"padding-top", relayout}, {"padding-inline", relayout}, {"padding-inline-start", relayout},
    {"padding-inline-end", relayout}, {"list-style", restyle}, {"list-style-image", restyle},
    {"list-style-position", restyle}, {"list-style-type", restyle}, {"list-marker-color", restyle},
    {"list-marker-size", restyle}, {"list-marker-style", restyle}, {"overflow", relayout},
    {"overflow-x", relayout}, {"overflow-y", relayout}, {"overscroll-behavior", restyle},
    {"overscroll-behavior-x", restyle}, {"overscroll-behavior-y", restyle}, {"cursor", restyle},
    {"outline-color", restyle}, {"outline-width", restyle}, {"outline-style", restyle},
    {"outline-offset", restyle}, {"outline", restyle}, {"image-rendering", restyle}, {"z-index", restyle},
    {"position", relayout}, {"left", relayout}, {"right", relayout}, {"top", relayout}, {"bottom", relayout},
    {"content", full_relayout}, {"border-spacing", relayout}, {"border-spacing-x", relayout},
    {"border-spacing-y", relayout}, {"column-gap", relayout}, {"grid-column-gap", relayout}, {"row-gap", relayout},
    {"grid-row-gap", relayout}, {"gap", relayout}, {"grid-gap", relayout}, {"opacity", restyle},
    {"outline-shift", restyle}, {"outline-shift-x", restyle}, {"outline-shift-y", restyle},
    {"border-shape", restyle}, {"border-radius", restyle}, {"border-top-right-radius", restyle},
    {"border-bottom-right-radius", restyle}, {"border-bottom-left-radius", restyle},
    {"border-top-left-radius", restyle}, {"border-top-right-radius-x", restyle},
    {"border-top-right-radius-y", restyle}, {"border-bottom-right-radius-x", restyle},
    {"border-bottom-right-radius-y", restyle}, {"border-bottom-left-radius-x", restyle},
    {"border-bottom-left-radius-y", restyle}, {"border-top-left-radius-x", restyle},
    {"border-top-left-radius-y", restyle}, {"filter", restyle}, {"backdrop-filter", restyle},
    {"transform-origin", restyle}, {"transform-origin-x", restyle}, {"transform-origin-y", restyle},
    {"transform", restyle}, {"page-break-before", full_relayout}, {"page-break-after", full_relayout},
    {"page-break-inside", full_relayout}, {"box-shadow", restyle}, {"fill", restyle}, {"fill-opacity", restyle},
    {"fill-rule", restyle}, {"stroke", restyle}, {"stroke-width", restyle}, {"stroke-linecap", restyle},
    {"stroke-linejoin", restyle}, {"stroke-miterlimit", restyle}, {"stroke-dasharray", restyle},
    {"stroke-dashoffset", restyle}, {"stroke-opacity", restyle}, {"stop-color", restyle},
    {"stop-opacity", restyle}, {"marker", restyle}, {"marker-start", restyle}, {"marker-mid", restyle},
    {"marker-end", restyle}, {"flow", full_relayout}, {"flow-rows", full_relayout},
    {"flow-columns", full_relayout}, {"scroll-manner", restyle}, {"scroll-manner-x", restyle},
    {"scroll-manner-y", restyle}, {"behavior", full_relayout}, {"foreground", restyle},
    {"foreground-attachment", restyle}, {"foreground-color", restyle}, {"foreground-image", restyle},
    {"foreground-position", restyle}, {"foreground-position-top", restyle}, {"foreground-position-left", restyle},
    {"foreground-position-right", restyle}, {"foreground-position-bottom", restyle},
    {"foreground-repeat", restyle}, {"foreground-size", restyle}, {"foreground-width", restyle},
    {"foreground-height", restyle}, {"foreground-clip", restyle}, {"foreground-image-frame", restyle},
    {"foreground-image-cursor", restyle}, {"foreground-blend-mode", restyle}, {"role", restyle},
    {"transition", restyle}, {"transition-delay", restyle}, {"transition-duration", restyle},
    {"transition-property", restyle}, {"transition-timing-function", restyle}, {"animation", restyle},
    {"animation-name", restyle}, {"animation-duration", restyle}, {"animation-delay", restyle},
    {"animation-iteration-count", restyle}, {"animation-direction", restyle},
    {"animation-timing-function", restyle}, {"animation-fill-mode", restyle}, {"animation-play-state", restyle},
    {"prototype", full_relayout}, {"aspect", full_relayout}, {"background-image-transformation", restyle},
    {"foreground-image-transformation", restyle}, {"vertical-scrollbar", restyle},
    {"horizontal-scrollbar", restyle}, {"context-menu", restyle}, {"style-set", full_relayout},
    {"style-set-base", restyle}, {"appearance", full_relayout}, {"pointer-events", restyle},
    {"hit-margin", restyle}, {"accept-drop", restyle}, {"draggable", restyle}, {"drop", restyle},
    {"mapping", restyle}, {"popup-position", none}, {"popup-anchor-reference-point", none},
    {"popup-reference-point", none}, {"popup-animation", none}, {"popup-attachment", restyle},
    {"zoom", full_relayout}, {"grid-auto-rows", full_relayout}, {"grid-auto-columns", full_relayout},
    {"grid-template-areas", full_relayout}, {"grid-template", full_relayout}, {"grid-column", full_relayout},
    {"grid-row", full_relayout}, {"grid-column-start", full_relayout}, {"grid-row-start", full_relayout},
    {"grid-column-end", full_relayout}, {"grid-row-end", full_relayout}, {"grid-area", full_relayout},
    {"align-items", relayout}, {"justify-items", relayout}, {"place-items", relayout},
    {"grid-template-rows", full_relayout}, {"grid-template-columns", full_relayout}, {"align-self", full_relayout},
    {"justify-self", full_relayout}, {"place-self", full_relayout}, {"justify-content", full_relayout},
    {"align-content", full_relayout}, {"place-content", full_relayout},
    {"flex-grow", full_relayout}, {"flex-shrink", full_relayout}, {"flex-basis", full_relayout},
    {"order", full_relayout}, {"aspect-ratio", full_relayout}, {"object-fit", restyle}, {"inset", relayout},
    {"margin-block", relayout}, {"margin-block-start", relayout}, {"margin-block-end", relayout},
    {"padding-block", relayout}, {"padding-block-start", relayout}, {"padding-block-end", relayout},
    {"word-spacing", relayout}, {"line-clamp", full_relayout}, {"background-origin", restyle},
    {"text-anchor", restyle}, {"object-position", restyle}, {"clip-path", restyle}, {"clip", restyle},
    {"translate", restyle}, {"rotate", restyle}, {"scale", restyle}, {"counter-reset", full_relayout},
    {"counter-increment", full_relayout}, {"caption-side", full_relayout}, {"text-align-last", full_relayout},
    {"quotes", full_relayout}, {"inset-inline", relayout}, {"inset-inline-start", relayout},
    {"inset-inline-end", relayout}, {"border-inline", relayout}, {"border-inline-start", relayout},
    {"border-inline-end", relayout}, {"border-block", relayout}, {"columns", full_relayout},
    {"column-count", full_relayout}, {"column-width", full_relayout}, {"column-rule", restyle},
    {"column-rule-width", restyle}, {"column-rule-style", restyle}, {"column-rule-color", restyle},
    {"column-span", full_relayout}, {"column-fill", full_relayout}, {"unicode-bidi", full_relayout},
    {"white-space-collapse", full_relayout}, {"text-underline-offset", restyle}, {"hyphens", full_relayout},
    {"line-break", full_relayout}, {"font-feature-settings", full_relayout},
    {"font-variant-numeric", full_relayout}, {"table-layout", full_relayout}, {"mask", restyle},
    {"mask-image", restyle}, {"mask-repeat", restyle}, {"mask-position", restyle}, {"mask-size", restyle},
    {"isolation", restyle}, {"clip-rule", restyle}, {"flood-color", restyle}, {"flood-opacity", restyle},
    {"color-interpolation-filters", restyle}, {"text-fill-color", restyle}, {"text-stroke", restyle},
    {"text-stroke-width", restyle}, {"text-stroke-color", restyle},
    {"inset-block", relayout}, {"border-inline-width", relayout}, {"border-inline-style", restyle},
    {"border-inline-color", restyle}, {"border-block-width", relayout}, {"border-block-style", restyle},
    {"border-block-color", restyle}, {"border-inline-start-width", relayout}, {"border-inline-start-style", restyle},
    {"border-inline-start-color", restyle}, {"border-inline-end-width", relayout},
    {"border-inline-end-style", restyle}, {"border-inline-end-color", restyle},
    {"border-start-start-radius", restyle}, {"border-start-end-radius", restyle},
    {"border-end-start-radius", restyle}, {"border-end-end-radius", restyle},
    {"all", full_relayout}, {"dominant-baseline", restyle}};
static_assert(std::size(built_in) == built_in_count);
static_assert(numbered_count + tool::grown_names::most <= int(css_property_id::flex_grow));

constexpr tool::name_index<built_in_count, tool::name_case::ignored> built_in_names([](size_t i) { return built_in[i].name; });
constinit tool::grown_names later_names;

}  // namespace

// Lines of text stand one below the other, so that a "block" side is always the same.
constexpr struct {
    std::string_view name;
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
    if (name.view().starts_with(prefix)) name = name.skip(prefix.size());
    if (int place = built_in_names.find(name); place >= 0) return id_at(place);
    for (auto [second, id] : second_names) {
        if (name.view() == second) return int(id);
    }
    return -1;
}

int find_id(tool::chars name) {
    int id = find_built_in(name);
    if (id >= 0) return id;
    id = later_names.find(name);
    return id < 0 ? -1 : numbered_count + id;
}

int id_of_name(tool::chars name) {
    int id = find_built_in(name);
    if (id >= 0) return id;
    id = later_names.add(name, name);
    return id < 0 ? -1 : numbered_count + id;
}

tool::string name_of_id(int id) {
    if (id < 0) return {};
    int place = place_of(id);
    return place < 0 ? later_names.name(id - numbered_count) : tool::string(built_in[place].name);
}

change_level level_of_id(int id) {
    int place = place_of(id);
    return place < 0 ? none : built_in[place].level;
}

}  // namespace html::css_property

// The names of tags and attributes, and what the markup reader and the default styles need to know of a tag.
// Built-in names are found without a lock; names that pages bring get the next ids.
#pragma once

#include "foundation/text.h"

namespace html {

namespace tag {

enum : int {
    unknown, tt, i, b, u, strike, s, q, del, ins, big, abbr, small, sub, sup, em, strong, dfn, code, samp, kbd,
    var, cite, br, input, output, button, select, textarea, htmlarea, plaintext, terminal, p, text, pseudo_before,
    pseudo_after, pseudo_marker, pseudo_shade, ul, ol, dl, dir, menu, pre, div, center, blockquote, dd, dt, li,
    form, hr, splitter, h1, h2, h3, h4, h5, h6, address, a, img, font, basefont, map, area, html, body, head,
    table, td, th, tbody, thead, tfoot, caption, col, colgroup, tr, title, isindex, base, style, meta, link,
    script, component, reactor, option, optgroup, options, widget, param, object, fieldset, legend, span, label,
    nobr, iframe, frame, frameset, dialog, popup, include, picture, icon, section, article, aside, hgroup, header,
    footer, main, pageframe, pagebox, nav, toolbar, mark, progress, meter, time, figure, figcaption, details,
    summary, template_, svg, g, path, rect, circle, ellipse, line, polyline, polygon, switch_, use, defs, mask,
    radialgradient, lineargradient, stop, video, source, canvas, service, fragment, total
};
inline constexpr int built_in_count = total + 1;

// How a tag is displayed by default. Those that pages bring are custom ones.
enum class kind { custom, inline_block, block, inline_, table, table_body, table_row, table_cell, none };
// What stands between its start and its end: markup, nothing, or text up to the end tag.
enum class content { normal, void_, raw };
enum class content_model { blocks = 0, inlines = 1, transparent = 2, no_children = 3, empty = 5 };

// Never fails while there is room: an unknown name is added. −1 when it isn't to be, or the table is full.
int id_of_name(tool::chars name, bool add = true);
tool::string name_of_id(int id);  // in lower case; that of tag 0 for an id that nobody has
kind get_kind(int id);
content get_content(int id);
content_model get_content_model(int id);

}  // namespace tag

namespace attr {

enum : int {
    unknown, class_, style, name, id, key, href, src, sandbox, width, height, target, type, lang, forlang,
    styleset, background, bgcolor, vspace, hspace, border, bordercolor, cellpadding, cellspacing, fixedrows,
    fixedcols, fixedlayout, align, valign, alt, size, value, novalue, placeholder, noime, color, nowrap, rowspan,
    colspan, flow, minwidth, minheight, maxwidth, maxheight, face, tabindex, checked, selected, disabled, readonly,
    current, anchor, multiple, label, popup, cols, rows, title, titleid, role, prototype, max, maxvalue, min,
    minvalue, step, maxlength, dir, command, start, tooltip, expanded, collapsed, visible, hidden, for_, at,
    contenteditable, rel, aria_label, aria_labelledby, aria_describedby, aria_description, aria_hidden, media, rx,
    ry, r, x, y, viewbox, d, x1, y1, x2, y2, cx, cy, fill, fill_opacity, fill_rule, stroke, stroke_width,
    stroke_linecap, stroke_linejoin, stroke_miterlimit, stroke_dasharray, stroke_dashoffset, stroke_opacity,
    marker, marker_start, marker_mid, marker_end, stop_color, stop_opacity, opacity, text_anchor,
    alignment_baseline, dominant_baseline, gradientunits, offset, gradienttransform, transform, points, spellcheck,
    as, theme, window_state
};
inline constexpr int built_in_count = window_state + 1;

int id_of_name(tool::chars name);
int id_of_name(tool::wchars name);
int find_id(tool::chars name);  // −1 when nobody has used the name yet
// Kept as it was first written; matched whatever the case.
tool::string name_of_id(int id);

}  // namespace attr
}  // namespace html

// How large fields are where their page leaves it open.
#include "controls/text_input/text_input.h"
#include "dom/element.h"
#include "graphics/font.h"
#include "style/computed_style.h"
#include "style/length_resolution.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::behavior {

namespace {

// Where a field says nothing of its size.
constexpr int usual_characters = 18, empty_field_width = 150, textarea_width = 300, textarea_height = 150;

// Of characters or lines; no page needs more than it can show.
int read_count(const element& e, int attribute, int otherwise) {
    constexpr int most = 10'000;
    int count = otherwise;
    e.get_attribute_or_style_int(attribute, count);
    return std::clamp(count, 0, most);
}

int font_size(view& v, element& e) { return int(v.get_font(e.used_style(v)).description().size); }

int line_height(view& v, element& e, int natural) {
    static const size_v normal(length_unit::percent, 120'000);  // as style sheets are read
    const size_v& declared = e.used_style(v).line_height;
    if (declared.is_undefined_or_auto() || declared == normal) return natural;
    const int base = font_size(v, e);
    return pixels(v, e, declared, base, base).get_px_y();
}

}  // namespace

// ---- One line

bool edit_ctl::intrinsic_width(view& v, element& e, int& width) {
    const int characters = read_count(e, attr::size, usual_characters);
    const float zero = v.get_font(e.used_style(v)).get_zero_width();
    width = characters ? gool::whole_pixels(characters * std::round(double(zero))) : empty_field_width;
    return true;
}

bool edit_ctl::intrinsic_height(view& v, element& e, int& height) {
    // As a line of text beside the field, which is 1.2 times as high as its font.
    height = line_height(v, e, (font_size(v, e) * 6 + 4) / 5);
    return true;
}

// ---- Several lines

bool textarea_ctl::intrinsic_width(view& v, element& e, int& width) {
    const int columns = read_count(e, attr::cols, 0);
    width = columns ? gool::whole_pixels(double(columns) * font_size(v, e) * 3 / 4) : textarea_width;
    return true;
}

bool textarea_ctl::intrinsic_height(view& v, element& e, int& height) {
    const int rows = read_count(e, attr::rows, 0);
    const int declared = line_height(v, e, 0);
    const double all = declared ? double(rows) * declared : double(rows) * font_size(v, e) * 4 / 3;
    height = rows ? gool::whole_pixels(all) : textarea_height;
    return true;
}

}  // namespace html::behavior

/*
 * Converts colours between packed bits, script values, names and text, and resolves them to a
 * plain gool::color on request. A named colour is held as its position in named_colors and a
 * system colour as the platform's index, so both stay symbolic until to_color() looks them up.
 * Text enters through read_color_text(), which reads hex digits itself and hands other text to
 * from_name(). Script values enter through from_value() and leave through to_value(), both by way
 * of the packed bits.
 */
#include "style/color_value.h"

#include "foundation/name_registry.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "platform/system_services.h"

#include <array>
#include <cmath>

namespace html {

namespace {

// A new name can go only at the end: one put in earlier would make the bits already stored for
// later names mean their neighbours.
struct named_color {
    std::string_view name;
    uint32_t rgb;
};
// Their order is what values hold; some differ from the usual ones.
constexpr named_color named_colors[] = {
    {"transparent", 0x000000},
    {"aliceblue", 0xF0F8FF},
    {"antiquewhite", 0xFAEBD7},
    {"aqua", 0x00FFFF},
    {"aquamarine", 0x7FFFD4},
    {"azure", 0xD8FFFF},
    {"beige", 0xF5F5DC},
    {"bisque", 0xFFE4C4},
    {"black", 0x000000},
    {"blanchedalmond", 0xFFEBCD},
    {"blue", 0x0000FF},
    {"blueviolet", 0x8A2BE2},
    {"brown", 0xA52A2A},
    {"burlywood", 0xDEB887},
    {"cadetblue", 0x5F9EA0},
    {"chartreuse", 0x7FFF00},
    {"chocolate", 0xD2691E},
    {"coral", 0xFF7F50},
    {"cornflowerblue", 0x6495ED},
    {"cornsilk", 0xFFF8DC},
    {"crimson", 0xDC143C},
    {"cyan", 0x00FFFF},
    {"darkblue", 0x00008B},
    {"darkcyan", 0x008B8B},
    {"darkgoldenrod", 0xB8860B},
    {"darkgray", 0xA9A9A9},
    {"darkgreen", 0x006400},
    {"darkkhaki", 0xBDB76B},
    {"darkmagenta", 0x8B008B},
    {"darkolivegreen", 0x556B2F},
    {"darkorange", 0xFF8C00},
    {"darkorchid", 0x9932CC},
    {"darkred", 0x8B0000},
    {"darksalmon", 0xE9967A},
    {"darkseagreen", 0x8FBC8F},
    {"darkslateblue", 0x483D8B},
    {"darkslategray", 0x2F4F4F},
    {"darkturquoise", 0x00CED1},
    {"darkviolet", 0x9400D3},
    {"deeppink", 0xFF1493},
    {"deepskyblue", 0x00BFFF},
    {"dimgray", 0x696969},
    {"dodgerblue", 0x1E90FF},
    {"firebrick", 0xB22222},
    {"floralwhite", 0xFFFAF0},
    {"forestgreen", 0x228B22},
    {"fuchsia", 0xFF00FF},
    {"gainsboro", 0xDCDCDC},
    {"ghostwhite", 0xF8F8FF},
    {"gold", 0xFFD700},
    {"goldenrod", 0xDAA520},
    {"gray", 0x7F7F7F},
    {"green", 0x008000},
    {"greenyellow", 0xADFF2F},
    {"honeydew", 0xF0FFF0},
    {"hotpink", 0xFF69B4},
    {"indianred", 0xCD5C5C},
    {"indigo", 0x4B0082},
    {"ivory", 0xFFFFF0},
    {"khaki", 0xF0E68C},
    {"lavender", 0xE6E6FA},
    {"lavenderblush", 0xFFF0F5},
    {"lawngreen", 0x7CFC00},
    {"lemonchiffon", 0xFFFACD},
    {"lightblue", 0xADD8E6},
    {"lightcoral", 0xF08080},
    {"lightcyan", 0xE0FFFF},
    {"lightgoldenrodyellow", 0xFAFAD2},
    {"lightgreen", 0x90EE90},
    {"lightgrey", 0xD3D3D3},
    {"lightpink", 0xFFB6C1},
    {"lightsalmon", 0xFFA07A},
    {"lightseagreen", 0x20B2AA},
    {"lightskyblue", 0x87CEFA},
    {"lightslategray", 0x778899},
    {"lightsteelblue", 0xB0C4DE},
    {"lightyellow", 0xFFFFE0},
    {"lime", 0x00FF00},
    {"limegreen", 0x32CD32},
    {"linen", 0xFAF0E6},
    {"magenta", 0xFF00FF},
    {"maroon", 0x800000},
    {"mediumaquamarine", 0x66CDAA},
    {"mediumblue", 0x0000CD},
    {"mediumorchid", 0xBA55D3},
    {"mediumpurple", 0x9370DB},
    {"mediumseagreen", 0x3CB371},
    {"mediumslateblue", 0x7B68EE},
    {"mediumspringgreen", 0x00FA9A},
    {"mediumturquoise", 0x48D1CC},
    {"mediumvioletred", 0xC71585},
    {"midnightblue", 0x191970},
    {"mintcream", 0xF5FFFA},
    {"mistyrose", 0xFFE4E1},
    {"moccasin", 0xFFE4B5},
    {"navajowhite", 0xFFDEAD},
    {"navy", 0x000080},
    {"navyblue", 0x9FAFDF},
    {"oldlace", 0xFDF5E6},
    {"olive", 0x808000},
    {"olivedrab", 0x6B8E23},
    {"orange", 0xFFA500},
    {"orangered", 0xFF4500},
    {"orchid", 0xDA70D6},
    {"palegoldenrod", 0xEEE8AA},
    {"palegreen", 0x98FB98},
    {"paleturquoise", 0xAFEEEE},
    {"palevioletred", 0xDB7093},
    {"papayawhip", 0xFFEFD5},
    {"peachpuff", 0xFFDAB9},
    {"peru", 0xCD853F},
    {"pink", 0xFFC0CB},
    {"plum", 0xDDA0DD},
    {"powderblue", 0xB0E0E6},
    {"purple", 0x800080},
    {"red", 0xFF0000},
    {"rosybrown", 0xBC8F8F},
    {"royalblue", 0x4169E1},
    {"saddlebrown", 0x8B4513},
    {"salmon", 0xFA8072},
    {"sandybrown", 0xF4A460},
    {"seagreen", 0x2E8B57},
    {"seashell", 0xFFF5EE},
    {"sienna", 0xA0522D},
    {"silver", 0xC0C0C0},
    {"skyblue", 0x87CEEB},
    {"slateblue", 0x6A5ACD},
    {"slategray", 0x708090},
    {"snow", 0xFFFAFA},
    {"springgreen", 0x00FF7F},
    {"steelblue", 0x4682B4},
    {"tan", 0xD2B48C},
    {"teal", 0x008080},
    {"thistle", 0xD8BFD8},
    {"tomato", 0xFF6347},
    {"turquoise", 0x40E0D0},
    {"violet", 0xEE82EE},
    {"wheat", 0xF5DEB3},
    {"white", 0xFFFFFF},
    {"whitesmoke", 0xF5F5F5},
    {"yellow", 0xFFFF00},
    {"yellowgreen", 0x8BCD32},
    {"darkgrey", 0xA9A9A9},
    {"darkslategrey", 0x2F4F4F},
    {"dimgrey", 0x696969},
    {"grey", 0x7F7F7F},
    {"lightgray", 0xD3D3D3},
    {"lightslategrey", 0x778899},
    {"rebeccapurple", 0x663399},
    {"slategrey", 0x708090},
};

struct system_color {
    std::string_view name;
    // The number that platform::system() is asked for, not the position in the table. Index 3 is
    // current_index, so the name currentcolor gives the same value as current().
    int index;
};
// Values hold the index, but order still counts where two names share one: to_string() takes the
// first match, so 19 is written as inactivecaption.
constexpr system_color system_colors[] = {
    {"activecaption", 2},
    {"currentcolor", 3},
    {"inactivecaption", 19},
    {"activecaptiontext", 9},
    {"inactivecaptiontext", 19},
    {"appworkspace", 12},
    {"desktopbackground", 1},
    {"threedtext", 18},
    {"threedface", 15},
    {"threedhighlight", 20},
    {"threedlight", 22},
    {"threedshadow", 16},
    {"threedlightshadow", 32},
    {"threeddarkshadow", 21},
    {"windowtext", 8},
    {"window", 5},
    {"graytext", 17},
    {"highlight", 13},
    {"highlighttext", 14},
    {"infobackground", 24},
    {"infotext", 23},
    {"scrollbar", 31},
    {"menuhighlight", 34},
    {"menuhighlighttext", 35},
    {"windowborder", 36},
    {"gridcolor", 37},
    {"window-accent-color", 38},
    {"window-accent-text-color", 39},
    {"window-system-background", 40},
};

// The web's words for the colours around a page. Some are usual names for other things, too.
constexpr struct {
    std::u16string_view name;
    color_v color;
} web_words[] = {
    {u"canvas", color_v::system(5)},
    {u"canvastext", color_v::system(8)},
    {u"field", color_v::system(5)},
    {u"fieldtext", color_v::system(8)},
    {u"buttonface", color_v::system(15)},
    {u"buttontext", color_v::system(18)},
    {u"buttonborder", color_v::system(16)},
    {u"selecteditem", color_v::system(13)},
    {u"selecteditemtext", color_v::system(14)},
    {u"accentcolor", color_v::system(38)},
    {u"accentcolortext", color_v::system(39)},
    {u"linktext", gool::color(0, 0, 0xEE)},
    {u"visitedtext", gool::color(0x55, 0x1A, 0x8B)},
    {u"activetext", gool::color(0xEE, 0, 0)},
    {u"mark", gool::color(0xFF, 0xFF, 0)},
    {u"marktext", gool::color(0, 0, 0)},
    // Their older ones that nothing else stands for.
    {u"background", color_v::system(5)},
    {u"menu", color_v::system(5)},
    {u"menutext", color_v::system(8)},
    {u"captiontext", color_v::system(8)},
    {u"buttonhighlight", color_v::system(15)},
    {u"buttonshadow", color_v::system(15)},
    {u"activeborder", color_v::system(16)},
    {u"inactiveborder", color_v::system(16)},
    {u"windowframe", color_v::system(16)},
};

constexpr tool::name_index<std::size(named_colors), tool::name_case::ignored> named_index([](size_t i) { return named_colors[i].name; });
constexpr tool::name_index<std::size(system_colors), tool::name_case::ignored> system_index([](size_t i) { return system_colors[i].name; });

}  // namespace

// Inverse of bits(): the slots fill the low 48 bits, alpha the next 8 and kind the top 8. An index
// is taken as it comes; to_color() and to_string() compare a named one with the table's size.
color_v color_v::from_bits(uint64_t bits) {
    color_v c;
    for (int i = 0; i < 3; ++i) c.slots_[i] = uint16_t(bits >> 16 * i);
    c.alpha_ = uint8_t(bits >> 48);
    c.kind_ = kind(uint8_t(bits >> 56));
    return c;
}

// An opaque red literal has slots 0, 0 and 0xFF, alpha 0xFF and kind 2, which pack to
// 0x02FF00FF00000000. The undefined colour packs to 0.
uint64_t color_v::bits() const {
    return uint64_t(slots_[0]) | uint64_t(slots_[1]) << 16 | uint64_t(slots_[2]) << 32 | uint64_t(alpha_) << 48 |
           uint64_t(kind_) << 56;
}

gool::color color_v::to_color() const {
    switch (kind_) {
    case kind::literal: return {uint8_t(slots_[2]), uint8_t(slots_[1]), uint8_t(slots_[0]), alpha_};
    case kind::named: {
        // Index 0 is "transparent" and gives the same default colour as transparent(), not the
        // black in its table entry. An index past the table gives that too.
        if (!slots_[0] || slots_[0] >= std::size(named_colors)) return {};
        uint32_t rgb = named_colors[slots_[0]].rgb;
        return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)};
    }
    // Index 0 is the undefined colour and doesn't reach the platform. Inherit and current are
    // system indices as well and would be looked up like the others, so a caller that means them
    // has to test is_inherit() or is_current() first.
    case kind::system: return slots_[0] ? platform::system().system_color(slots_[0]) : gool::color(255, 255, 255, 0);
    }
    return {};
}

// Undefined input counts as success, so the answer tells an unset value from one of the wrong
// type, though both leave the colour undefined.
bool color_v::from_value(const tool::value& v) {
    *this = {};
    switch (v.type()) {
    case tool::value::kind::undefined: return true;
    case tool::value::kind::null:
        // Two nulls have a meaning: the one marked inherit, and the one whose units are none,
        // which becomes the transparent literal. Other nulls are refused.
        if (v.is_inherit()) *this = inherit();
        if (v.units() == tool::value::none) *this = transparent();
        return v.is_inherit() || v.units() == tool::value::none;
    case tool::value::kind::color: *this = from_bits(v.color_bits()); return true;
    default: return false;
    }
}

tool::value color_v::to_value() const { return is_defined() ? tool::value::make_color(bits()) : tool::value(); }

// Unlike from_value(), this leaves the colour as it was when the name is unknown. Letter case is
// ignored, and named_colors is searched before the system's names.
bool color_v::from_name(tool::chars name) {
    if (int i = named_index.find(name); i >= 0) return *this = named(i), true;
    // The search gives a table position, which has to be turned into the platform's index:
    // "window" is found at position 15 and stored as 5.
    if (int i = system_index.find(name); i >= 0) return *this = system(system_colors[i].index), true;
    return false;
}

// from_name() doesn't search these words, so a caller that expects a colour has to ask here as
// well. An unknown word gives the undefined colour.
color_v color_v::of_web_word(tool::wchars word) {
    for (const auto& known : web_words) {
        if (word.equals_ignore_case(known.name)) return known.color;
    }
    return {};
}

tool::ustring color_v::to_string() const {
    if (!is_defined()) return {};
    // Tested before the kind, so a literal with alpha 0 loses its red, green and blue in the text.
    // A system colour is resolved through the platform for this test.
    if (is_transparent()) return u"transparent";
    if (kind_ == kind::literal) {
        // Alpha comes last, where read_color_text() expects it, and is left out at 255: red with
        // alpha 0x80 becomes #FF000080.
        return alpha_ == 255 ? tool::wformat("#%02X%02X%02X", slots_[2], slots_[1], slots_[0])
                             : tool::wformat("#%02X%02X%02X%02X", slots_[2], slots_[1], slots_[0], alpha_);
    }
    if (kind_ == kind::named) return slots_[0] < std::size(named_colors) ? tool::widen_ascii(named_colors[slots_[0]].name) : tool::ustring();
    for (const system_color& c : system_colors) {
        if (c.index == slots_[0]) return tool::widen_ascii(c.name);
    }
    return {};
}

color_v read_color_text(tool::chars text) {
    if (text.starts_with("#")) {
        text = text.skip(1);
        uint32_t digits = 0;
        for (char c : text) {
            // Setting bit 0x20 turns an ASCII capital into its small letter, so 'B' and 'b' both
            // give 11.
            int digit = c >= '0' && c <= '9' ? c - '0' : (c | 0x20) >= 'a' && (c | 0x20) <= 'f' ? (c | 0x20) - 'a' + 10 : -1;
            // Eight digits fill the 32 bits exactly; a longer text is refused at its first
            // character, before a shift could push digits out.
            if (digit < 0 || text.length() > 8) return {};
            digits = digits << 4 | uint32_t(digit);
        }
        // Multiplying by 17 doubles a hex digit, as 8 * 17 is 0x88. For #f80 the digits are 0xF80,
        // and one(2), one(1) and one(0) give 255, 136 and 0.
        auto one = [&](int i) { return uint8_t((digits >> 4 * i & 15) * 17); };
        auto two = [&](int i) { return uint8_t(digits >> 8 * i); };
        switch (text.length()) {
        case 3: return gool::color(one(2), one(1), one(0));
        case 4: return gool::color(one(3), one(2), one(1), one(0));
        case 6: return gool::color(two(2), two(1), two(0));
        case 8: return gool::color(two(3), two(2), two(1), two(0));
        default: return {};
        }
    }
    color_v color;
    color.from_name(text);
    return color;
}

}  // namespace html

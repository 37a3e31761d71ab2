/*
 * Answers what a media condition asks about a document's view. One table maps each feature name to
 * a function that reads it or to a fixed word. media_feature::named() turns a name from a sheet,
 * perhaps with "min-" or "max-", into a name of the table and a bound, and value_in() then reads
 * the current value. read_media_number() brings ratios and resolutions to plain numbers that
 * compare with those of ratio() and resolution().
 */
#include "css/media_features.h"

#include "dom/document.h"
#include "foundation/text_convert.h"
#include "style/view_facts.h"

namespace html {

namespace {

using tool::value;

// Gives 0 for a variable that the document doesn't have; ratio() relies on that.
double pixels_of(const document& page, const char16_t* side) {
    value length;
    return page.get_media_variable(side, length) ? length.length_thousandths() / 1000.0 : 0;
}

// The answer of the lookup isn't needed: a missing variable leaves the value undefined.
value size_of(const document& page, bool is_width) {
    value length;
    page.get_media_variable(is_width ? u"width" : u"height", length);
    return length;
}

value ratio(const document& page) {
    const double height = pixels_of(page, u"height");
    // A height that is unknown or zero gives the ratio 0 instead of a division by zero, and the
    // orientation is then "portrait".
    return height ? pixels_of(page, u"width") / height : 0;
}

value resolution(const document& page) {
    // In units of 96 pixels per inch, so 144 gives 1.5, the same scale as read_media_number() has
    // for "144dpi". A document without a view counts as 1.
    return page.view() ? resolution_of(*page.view()).pixels_per_inch().width / 96.0 : 1.0;
}

value color_scheme(const document& page) {
    value ambience;
    const bool is_dark = page.get_media_variable(u"ui-ambience", ambience) && ambience.to_string() == u"dark";
    return is_dark ? u"dark" : u"light";
}

value contrast(const document& page) {
    value is_high;
    return page.get_media_variable(u"high-contrast", is_high) && is_high.to_bool() ? u"more" : u"no-preference";
}

value reduced_motion(const document& page) {
    value moves;
    const bool is_known = page.get_media_variable(u"menu-animation-supported", moves);
    // Only a variable that is there and false asks for less motion; a missing one is no
    // preference.
    return is_known && !moves.to_bool() ? u"reduce" : u"no-preference";
}

// A template, so that a constant number fits the function pointer of the table.
template <int Number>
value number(const document&) {
    return Number;
}

struct known_feature {
    // In lower case, because value_in() compares exactly.
    std::u16string_view name;
    value (*read)(const document&);
    const char16_t* word = nullptr;  // where the answer is always the same
};
// An entry needs either a function or a word. With neither, value_in() would call a null pointer.
// A square view is "portrait", as its ratio of 1 isn't above 1.
constexpr known_feature features[] = {
    {u"width", [](const document& page) { return size_of(page, true); }},
    {u"height", [](const document& page) { return size_of(page, false); }},
    {u"inline-size", [](const document& page) { return size_of(page, true); }},
    {u"block-size", [](const document& page) { return size_of(page, false); }},
    {u"device-width", [](const document& page) { return size_of(page, true); }},
    {u"device-height", [](const document& page) { return size_of(page, false); }},
    {u"aspect-ratio", ratio},
    {u"device-aspect-ratio", ratio},
    {u"orientation",
     [](const document& page) -> value { return ratio(page).get_double() > 1 ? u"landscape" : u"portrait"; }},
    {u"resolution", resolution},
    {u"-webkit-device-pixel-ratio", resolution},
    {u"color", number<8>},
    {u"monochrome", number<0>},
    {u"prefers-color-scheme", color_scheme},
    {u"prefers-contrast", contrast},
    {u"prefers-reduced-motion", reduced_motion},
    {u"forced-colors", nullptr, u"none"},
    {u"hover", nullptr, u"hover"},
    {u"any-hover", nullptr, u"hover"},
    {u"pointer", nullptr, u"fine"},
    {u"any-pointer", nullptr, u"fine"},
    {u"display-mode", nullptr, u"standalone"},
};

}  // namespace

media_feature media_feature::named(tool::wchars text) {
    auto find = [](tool::wchars name) {
        for (const known_feature& f : features) {
            // The name of the table is returned, not the caller's text: media_feature keeps only a
            // view of it, and the table lives as long as the program.
            if (name.equals_ignore_case(f.name)) return f.name;
        }
        return std::u16string_view();
    };
    if (auto known = find(text); !known.empty()) return {bound::none, known};
    // Here "min-" stands behind the prefix, where the general case below wouldn't find it.
    if (text.equals_ignore_case(u"-webkit-min-device-pixel-ratio")) return {bound::least, u"resolution"};
    if (text.equals_ignore_case(u"-webkit-max-device-pixel-ratio")) return {bound::most, u"resolution"};
    // Cut to the length of the text, which may be shorter than four characters.
    const tool::wchars start = text.sub(0, std::min<int>(4, int(text.length())));
    const bool is_least = start.equals_ignore_case(u"min-");
    if (!is_least && !start.equals_ignore_case(u"max-")) return {};
    // "max-width" becomes the most "width". After "min-" an unknown feature keeps its bound but
    // gets an empty name, so callers must test the name.
    return {is_least ? bound::least : bound::most, find(text.skip(4))};
}

value media_feature::value_in(const document& page, tool::wchars name) {
    for (const known_feature& f : features) {
        if (name.view() == f.name) return f.word ? value(f.word) : f.read(page);
    }
    return {};
}

value read_media_number(tool::wchars text) {
    double first = 0, second = 1;
    // parse_double() moves text past the number, so that what follows sees only the rest: "dpi" of
    // "192dpi", or "/9" of "16/9".
    if (!tool::parse_double(text = text.trim(), first)) return {};
    text = text.trim();
    constexpr struct {
        std::u16string_view unit;
        double per_dppx;
    } units[] = {{u"dppx", 1}, {u"x", 1}, {u"dpi", 96}, {u"dpcm", 96 / 2.54}};
    for (auto [unit, per_dppx] : units) {
        // "192dpi" is 192 / 96 = 2, just as "2dppx" is.
        if (text.equals_ignore_case(unit)) return first / per_dppx;
    }
    // Must come before text[0] is read below.
    if (text.is_empty()) return first;
    if (text[0] != '/' || !tool::parse_double(text = text.skip(1).trim(), second)) return {};
    // "16/9" gives 1.78. Anything after the second number, or a second number of zero, makes the
    // text undefined.
    return text.trim().is_empty() && second ? value(first / second) : value();
}

}  // namespace html

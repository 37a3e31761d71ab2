// Where boxes and text stand in the room they are given.
#include "css/values/property_rule.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// Text may be moved by a length, or as indices are.
bool apply_vertical_align(style& s, const declared_value& v) {
    const value& first = v.first();
    size_v shift;
    // Words, plain numbers and nulls skip this branch and go to the keyword lookup below, so that
    // a bare number isn't taken for a length.
    if (!first.is_string() && !first.is_number() && !first.is(value::kind::null) &&
        shift.set_from_value(first, bare_number::dips)) {
        // The shift counts from the baseline, so a keyword set earlier, such as "top", gives way
        // to it.
        s.vertical_align = vertical_align::baseline;
        // Here, percentages are those of the line's height.
        if (shift.is_percent()) shift = {length_unit::height_percent, shift.value()};
        s.baseline_shift = shift;
        return true;
    }
    if (!s.vertical_align.set_from_value(first)) return false;
    const tool::wchars word = first.get_chars();
    // On the scale of size_rule, where 100'000 is the whole, these are 20 percent down and 33
    // percent up. Their unit is percent, unlike written percentages, which were turned into
    // height_percent above.
    constexpr int below = -20'000, above = 33'000;
    // Words other than these two clear the shift, so "middle" after "10px" keeps nothing of the
    // 10px.
    s.baseline_shift = word == u"sub"     ? size_v(length_unit::percent, below)
                       : word == u"super" ? size_v(length_unit::percent, above)
                                          : size_v();
    return true;
}

// "safe center", "first baseline": the word that counts. Boxes that share their last baseline stand at the end.
const value& alignment_word(const declared_value& v) {
    // Static because the function returns a reference; the other results refer to items of v and
    // live no longer than those.
    static const value end = value::make_symbol("end");
    for (const value& item : v.items) {
        constexpr std::u16string_view minor[] = {u"safe", u"unsafe", u"first", u"legacy"};
        // What isn't a string gets an empty word, which matches no minor one, so the item itself
        // is returned.
        const std::u16string_view word = item.is_string() ? item.get_chars().view() : std::u16string_view();
        if (word == u"last") return end;
        if (std::ranges::find(minor, word) == std::end(minor)) return item;
    }
    // Reached when there are just minor words: "safe" alone is handed on as it is, for the field
    // to take or refuse.
    return v.first();
}

template <class At>
constexpr property_rule alignment_rule() {
    // Reading and resetting stay those of the keyword rule; applying alone has to pick the word
    // first.
    property_rule rule = keyword_rule<At>();
    rule.apply = [](style& s, const declared_value& v) { return At::edit(s).set_from_value(alignment_word(v)); };
    return rule;
}

bool apply_align_self(style& s, const declared_value& v) {
    const bool is_known = s.align_self.set_from_value(alignment_word(v));
    // The two fields are kept equal, and an unknown word leaves vertical_align as it was.
    if (is_known) s.vertical_align = s.align_self;
    return is_known;
}

bool apply_justify_self(style& s, const declared_value& v) {
    const bool is_known = s.horizontal_align.set_from_value(alignment_word(v));
    if (is_known) s.rare.edit().justify_self = s.horizontal_align;
    return is_known;
}

}  // namespace

void add_alignment_rules(property_rules& rules) {
    // The table is ordered by the place of a property and not by its id, so each entry has to go
    // through place_of.
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::baseline_shift, length_rule<field<&style::baseline_shift>>());

    // Wanted just for its read function: applying and resetting have to care for baseline_shift as
    // well.
    property_rule vertical = keyword_rule<field<&style::vertical_align>>();
    add(id::vertical_align, {apply_vertical_align, vertical.read, [](style& s) {
                                 s.vertical_align = {};
                                 s.baseline_shift = {};
                             }});
    // Flows of the engine's own don't tell the two apart.
    add(id::align_self, {apply_align_self, [](const style& s) { return s.align_self.to_value(); },
                         [](style& s) { s.align_self = s.vertical_align = {}; }});
    property_rule content_vertical = alignment_rule<field<&style::content_vertical_align>>();
    add(id::content_vertical_align, content_vertical);
    // Shares its field with content_vertical_align, so whichever is applied later decides.
    add(id::align_content, write_only(content_vertical));
    property_rule horizontal = alignment_rule<field<&style::horizontal_align>>();
    add(id::horizontal_align, horizontal);
    // Blocks also stand where the text around them begins; cells and what is absolute don't.
    add(id::justify_self, {apply_justify_self, horizontal.read, [](style& s) {
                               s.horizontal_align = {};
                               // Without rare data there is no justify_self to clear.
                               if (s.rare.is_set()) s.rare.edit().justify_self = {};
                           }});
    property_rule content_horizontal = alignment_rule<field<&style::content_horizontal_align>>();
    add(id::content_horizontal_align, content_horizontal);
    add(id::justify_content, write_only(content_horizontal));
    add(id::align_items, alignment_rule<field<&style::align_items>>());
    add(id::justify_items, alignment_rule<field<&style::justify_items>>());
    // Just a way to write: the two fields have rules of their own for reading and resetting.
    add(id::place_items, {apply_keyword_pair<&style::align_items, &style::justify_items>});
    add(id::place_self, {[](style& s, const declared_value& v) {
            const bool is_known = apply_keyword_pair<&style::align_self, &style::horizontal_align>(s, v);
            s.vertical_align = s.align_self;
            s.rare.edit().justify_self = s.horizontal_align;
            return is_known;
        }});
    add(id::place_content, {apply_keyword_pair<&style::content_vertical_align, &style::content_horizontal_align>});
}

}  // namespace html

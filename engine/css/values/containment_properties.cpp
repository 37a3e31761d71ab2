// What an element keeps within its box: containment, containers that rules ask about, changes that are announced.
#include "css/values/property_rule.h"
#include "style/rare_style.h"
#include "style/style_codes.h"

namespace html {

using tool::value;

namespace {

// Names a field within the rare group of a style, in the form that the rules at the end take.
template <auto Field>
using box_field = group_field<&style::rare, Field>;

// One word of a property and the flags it stands for. 0 is a valid entry: the word is known but
// sets nothing.
struct named_bits {
    std::u16string_view name;
    int bits;
};

// Of all words together; −1 where one of them has none.
int bits_of(tool::slice<value> words, tool::slice<named_bits> known) {
    // An empty list gives 0, and repeated words do no harm, as the flags are joined with "or".
    // Values that aren't strings are looked up as an empty name, which no table here contains, so
    // they give −1.
    int all = 0;
    for (const value& word : words) {
        const std::u16string_view name = word.is_string() ? word.get_chars().view() : std::u16string_view();
        const auto found = std::ranges::find(known, name, &named_bits::name);
        if (found == known.end()) return -1;
        all |= found->bits;
    }
    return all;
}

bool apply_contain(style& s, const declared_value& v) {
    constexpr int content = containment::layout | containment::paint;
    static constexpr named_bits kinds[] = {{u"size", containment::size},
                                           {u"inline-size", containment::inline_size},
                                           {u"layout", containment::layout},
                                           {u"paint", containment::paint},
                                           {u"style", 0},
                                           {u"content", content},
                                           {u"strict", content | containment::size}};
    // The words are checked before the style is touched, so a single unknown one leaves the
    // earlier value in place. "strict" gives layout, paint and size together.
    const int bits = v.first().is_null(value::none) ? 0 : bits_of(v.items, kinds);
    if (bits >= 0) s.rare.edit().contain = bits;
    return bits >= 0;
}

// "auto" stands for the size that the content had when it was seen last.
template <auto Field>
bool set_intrinsic_size(style& s, const value& v) {
    size_v size;
    // "none" stores the size as constructed. Anything else must convert to a size that isn't
    // negative, or the field keeps what it had.
    const bool is_known = v.is_null(value::none) || (size.set_from_value(v, bare_number::dips) && size.value() >= 0);
    if (is_known) s.rare.edit().*Field = size;
    return is_known;
}

template <bool Width, bool Height>
bool apply_intrinsic_size(style& s, const declared_value& v) {
    tool::array<value> sizes(v.items);
    // Once "auto" is gone, one or two sizes must remain. "auto 300px" leaves one, which is both
    // front and back and so serves for width and height; "300px 200px" gives a width of 300 and a
    // height of 200. "auto" alone is refused.
    sizes.remove_if([](const value& item) { return item.is_null(value::automatic); });
    if (sizes.is_empty() || sizes.size() > 2) return false;
    return (!Width || set_intrinsic_size<&rare_box_style::contain_intrinsic_width>(s, sizes.front())) &&
           (!Height || set_intrinsic_size<&rare_box_style::contain_intrinsic_height>(s, sizes.back()));
}

// Only those count that make a difference before they come.
bool apply_will_change(style& s, const declared_value& v) {
    constexpr int both = announced_change::stack | announced_change::transform;
    static constexpr named_bits changes[] = {
        {u"transform", both},
        {u"translate", both},
        {u"rotate", both},
        {u"scale", both},
        {u"filter", both},
        {u"backdrop-filter", both},
        {u"opacity", announced_change::stack},
        {u"z-index", announced_change::stack},
        {u"position", announced_change::stack},
        {u"isolation", announced_change::stack},
        {u"mix-blend-mode", announced_change::stack},
        {u"clip-path", announced_change::stack},
        {u"mask", announced_change::stack},
    };
    int all = 0;
    // Unknown names are no mistake here: −1 is raised to 0, so they add nothing and the
    // declaration still holds. "opacity, color" sets just the stack flag.
    for (const value& name : v.items) all |= std::max(0, bits_of(name.items(), changes));
    // The rare group isn't edited just to store a 0. If it is set already, the 0 must be written,
    // or flags from an earlier declaration would remain.
    if (all || s.rare.is_set()) s.rare.edit().will_change = all;
    return true;
}

bool set_container_type(style& s, const value& v) {
    // The place in this list is the number that is stored, so "size" becomes 2. Reordering the
    // names would change the meaning of the stored numbers.
    constexpr std::u16string_view names[] = {u"normal", u"inline-size", u"size"};
    const auto known = std::find(std::begin(names), std::end(names), v.is_string() ? v.get_chars().view() : u"");
    if (known == std::end(names)) return false;
    s.rare.edit().container_type = int(known - names);
    return true;
}

// "card / inline-size"
bool apply_container(style& s, const declared_value& v) {
    const bool has_type = v.list_kind == value::slash_list && v.items.size() == 2;
    // The shorthand also resets what it doesn't mention: "container: card" clears a type that was
    // set before.
    if (!has_type) s.rare.edit().container_type = {};
    // The type goes first because it can be refused; the name is then left as it was.
    if (has_type && !set_container_type(s, v.items[1].items()[0])) return false;
    s.rare.edit().container_name = has_type ? v.items[0] : whole_value(v);
    return true;
}

}  // namespace

void add_containment_rules(property_rules& rules) {
    // The place of a rule in the table follows from the property's id, so the order of the calls
    // below doesn't matter as long as no two share a place.
    auto add = [&](css_property_id id, property_rule rule) { rules[size_t(css_property::place_of(int(id)))] = rule; };
    using id = css_property_id;

    add(id::contain, {apply_contain, nullptr, reset_field<box_field<&rare_box_style::contain>>});
    // The shorthand has no field of its own: it writes the width and the height, whose rules below
    // bring the resets. The same goes for "container" with its type and name.
    add(id::contain_intrinsic_size, {apply_intrinsic_size<true, true>});
    add(id::contain_intrinsic_width,
        {apply_intrinsic_size<true, false>, nullptr, reset_field<box_field<&rare_box_style::contain_intrinsic_width>>});
    add(id::contain_intrinsic_height, {apply_intrinsic_size<false, true>, nullptr,
                                       reset_field<box_field<&rare_box_style::contain_intrinsic_height>>});
    add(id::content_visibility, keyword_rule<box_field<&rare_box_style::content_visibility>>());
    add(id::will_change, {apply_will_change, nullptr, reset_field<box_field<&rare_box_style::will_change>>});

    add(id::container, {apply_container});
    // The longhand shares its check with the shorthand, so both accept the same three words.
    add(id::container_type, {[](style& s, const declared_value& v) { return set_container_type(s, v.only()); }, nullptr,
                             reset_field<box_field<&rare_box_style::container_type>>});
    add(id::container_name, value_rule<box_field<&rare_box_style::container_name>>());
}

}  // namespace html

/*
 * Answers pseudo-classes from an element's tag, attributes, states and value. A name leads through
 * field_state::named() to a row of the table, whose function is then called with the element. The
 * same helpers serve is_field_wrong(), so that both agree on what a limit or an undecided group
 * is. Each answer is worked out anew.
 */
#include "dom/field_states.h"

#include "dom/document.h"
#include "dom/radio_group.h"
#include "foundation/text_convert.h"

#include <cmath>
#include <limits>

namespace html {

namespace {

using es = element_state;

bool is_field(const element& e) { return e.tag == tag::input || e.tag == tag::textarea || e.tag == tag::select; }

bool can_be_disabled(const element& e) {
    return is_field(e) || e.tag == tag::button || e.tag == tag::option || e.tag == tag::optgroup ||
           e.tag == tag::fieldset;
}

bool is_type(const element& e, std::initializer_list<std::u16string_view> types) {
    const tool::ustring type = e.get_attribute(attr::type);
    return std::any_of(types.begin(), types.end(), [&](auto one) { return type.to_slice().equals_ignore_case(one); });
}

// Before a field has its control, its markup tells.
tool::ustring value_of(const element& e) {
    // The control is asked first, as its value may differ from the markup by now; get_value()
    // isn't const, hence the cast. Where it gives no answer, the attribute counts.
    tool::value held;
    if ((e.behaviors() || e.tag == tag::select) && const_cast<element&>(e).get_value(nullptr, held))
        return held.to_string();
    return e.get_attribute(attr::value);
}

double number_in(tool::wchars text) {
    double number = 0;
    // The text must be a number to its end: "12" leaves nothing unread, while "12px" leaves a rest
    // and gives NaN.
    const bool is_number = tool::parse_double(text = text.trim(), number) && text.is_empty();
    return is_number ? number : std::numeric_limits<double>::quiet_NaN();
}

struct limits {
    double least, most, value;
    bool exist() const { return !std::isnan(least) || !std::isnan(most); }
    // Comparisons with NaN are false, so a missing limit or value breaks nothing: with least 1 and
    // most NaN, 5 holds and 0 doesn't.
    bool hold() const { return !(value < least) && !(value > most); }  // also where there is none
};
limits limits_of(const element& e) {
    static const int min = attr::id_of_name("min"), max = attr::id_of_name("max");
    if (e.tag != tag::input || !is_type(e, {u"number", u"range"})) return {NAN, NAN, NAN};
    return {number_in(e.get_attribute(min)), number_in(e.get_attribute(max)), number_in(value_of(e))};
}

bool is_mail_address(tool::wchars text) {
    const int at = text.index_of(u"@");
    // Something must stand on both sides of a single "@": "a@b" passes, as 2 < 3, while "a@", "@b"
    // and "a@b@c" fail.
    return at > 0 && at + 1 < int(text.length()) && text.skip(size_t(at) + 1).index_of(u"@") < 0 &&
           text.index_of(u" ") < 0;
}

// A group of which none is chosen.
bool is_undecided(const element& e) {
    static const int progress = tag::id_of_name("progress");
    if (e.tag == progress) return !e.has_attribute(attr::value);
    if (e.has_state(es::mixed)) return true;
    // The group is only searched for a radio button that isn't checked itself; an unchecked
    // checkbox is decided unless it is mixed.
    if (e.tag != tag::input || !is_type(e, {u"radio"}) || e.has_state(es::checked)) return false;
    return !radio_group(e).find_checked();
}

bool is_filled(const element& e) {
    // Before it has its control, a select counts as filled, so that a required one isn't called
    // wrong too early.
    if (e.tag == tag::select) return !e.behaviors() || !value_of(e).is_empty();
    if (e.tag == tag::input && is_type(e, {u"checkbox"})) return e.has_state(es::checked);
    if (e.tag == tag::input && is_type(e, {u"radio"})) return !is_undecided(e);
    return !e.is_empty() || (!e.behaviors() && !e.get_attribute(attr::value).is_empty());
}

bool is_default(const element& e) {
    if (e.tag == tag::option) return e.has_attribute(attr::selected);
    if (e.tag == tag::input && is_type(e, {u"checkbox", u"radio"})) return e.attributes().get_bool(attr::checked);
    const element* form = e.parent();
    while (form && form->tag != tag::form) form = form->parent();
    // Only the first match in the form is its default. A button without a type submits, so the
    // selector leaves out just the two types that don't.
    return form && form->select_first(u"button:not([type=button]):not([type=reset]), input[type=submit]") == &e;
}

bool can_be_written(const element& e) {
    if (e.has_state(es::read_only | es::disabled)) return false;
    if (e.tag == tag::textarea) return true;
    if (e.tag != tag::input) return e.has_state(es::content_editable);
    return !is_type(
        e, {u"hidden", u"range", u"color", u"checkbox", u"radio", u"file", u"submit", u"image", u"reset", u"button"});
}

bool is_open(const element& e) {
    static const int open = attr::id_of_name("open");
    return e.attributes().get_bool(open) || (e.tag == tag::select && e.has_state(es::owns_popup));
}

bool is_target(const element& e) {
    const document* page = e.get_document();
    const tool::string anchor = page ? page->url().anchor : tool::string();
    // Without the test for an empty anchor, elements without an id would match a page whose
    // address has none.
    return !anchor.is_empty() && e.get_attribute(attr::id) == tool::utf8::to_wide_string(anchor);
}

// The middle column must name the states whose change can change the answer. It is 0 where only
// attributes, the tag or the page's address decide. Names are compared exactly, and the rows last
// as long as the program, so pointers to them may be kept.
constexpr field_state states[] = {
    {"enabled", es::disabled, [](const element& e) { return can_be_disabled(e) && !e.has_state(es::disabled); }},
    {"read-write", es::read_only | es::disabled | es::content_editable, can_be_written},
    {"valid", es::invalid | invalid_follows, [](const element& e) { return is_field(e) && !e.has_state(es::invalid); }},
    {"optional", 0,
     [](const element& e) {
         static const int required = attr::id_of_name("required");
         return is_field(e) && !e.has_attribute(required);
     }},
    {"in-range", es::invalid | es::empty,
     [](const element& e) {
         const limits l = limits_of(e);
         return l.exist() && l.hold();
     }},
    {"out-of-range", es::invalid | es::empty, [](const element& e) { return !limits_of(e).hold(); }},
    {"indeterminate", es::mixed | es::checked, is_undecided},
    {"default", es::checked, is_default},
    {"open", es::owns_popup, is_open},
    {"target", 0, is_target},
    {"defined", 0, [](const element& e) { return tag::name_of_id(e.tag).view().find('-') == std::string_view::npos; }},
};

}  // namespace

const field_state* field_state::named(tool::chars name) {
    const auto* found = std::find_if(std::begin(states), std::end(states),
                                     [name](const field_state& s) { return s.name == name.view(); });
    return found == std::end(states) ? nullptr : found;
}

bool is_legend_of(const element& e, const element& group) {
    return e.tag == tag::legend && group.tag == tag::fieldset && group.first_element() == &e;
}

bool bars_people(const element& e) {
    const element* group = e.parent();
    if (group && group->tag == tag::fieldset && !is_legend_of(e, *group) && group->is_disabled_itself()) return true;
    const element* legend = e.tag == tag::fieldset ? e.first_element() : nullptr;
    // A disabled fieldset with a legend isn't barred as a whole, or the legend would be lost with
    // it. Its other children are barred one by one by the test above: of a legend and an input in
    // it, only the input is.
    return e.is_disabled_itself() && !(legend && is_legend_of(*legend, e));
}

bool is_field_wrong(const element& e) {
    static const int required = attr::id_of_name("required");
    if (!is_field(e)) return false;
    // An empty field is wrong only when it is required; neither limits nor the form of an address
    // are looked at then.
    if (!is_filled(e)) return e.has_attribute(required);
    if (e.tag != tag::input) return false;
    return !limits_of(e).hold() || (is_type(e, {u"email"}) && !is_mail_address(value_of(e)));
}

}  // namespace html

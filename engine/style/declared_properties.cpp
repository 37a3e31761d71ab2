/*
 * Keeps declared properties and variables, applies them to a style, and turns them back into
 * values or CSS text. style_prop_list is the plain list, where a property may stand more than once
 * and later ones are applied over earlier ones. style_prop_map looks for an earlier declaration
 * first, and also remembers what was written: whole in whole_text_, then parted into texts_ once
 * something changes or a single text is wanted. A change therefore has to drop the text that no
 * longer fits, or to_css_text would write the old one.
 */
#include "style/declared_properties.h"

#include "css/css_parser.h"
#include "css/enum_value.h"
#include "css/program_declarations.h"
#include "dom/vocabulary.h"
#include "foundation/text_format.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "style/value_description.h"

namespace html {

using tool::value;

namespace {

// The units of a single value say something else: those of 50% are the mark of a slash list.
uint32_t list_kind_of(const value& v) {
    bool has_groups = v.units() == value::comma_list || v.units() == value::slash_list;
    return v.is(value::kind::array) && has_groups ? v.units() : uint32_t(value::space_list);
}

}  // namespace

style_prop_list::style_prop_list() : appearance_(unset_code) {}
style_prop_list::~style_prop_list() = default;

// Takes either the normal or the important declarations, in the order of the list. Custom
// properties go in with the normal ones alone.
void style_prop_list::apply(element_context& context, style& s, int, bool important) const {
    const style_bag* constants = owner_bag.get();
    for (const declaration& d : important ? important_declarations : declarations)
        s.apply_property(context, d.property, d.value.style_items(), list_kind_of(d.value), constants);
    if (!important) s.custom_properties.merge(custom_properties);
}

void style_prop_list::apply_variables(element_context&, style& s, bool important) const {
    const named_value_list& declared = important ? important_variables : variables;
    if (declared.is_empty()) return;
    // Shared with the parent's style, or with nobody.
    auto own = tool::make_handle<counted_values>();
    // Merging into the list in place would change the variables of the parent, too.
    if (s.variables) own->list = s.variables->list;
    own->list.merge(declared);
    s.variables = own;
}

// Like the three getters below, it leaves out alone when nothing is declared, so what a caller had
// there before stays.
void style_prop_list::get_style_set(tool::string& out) const {
    if (!style_set_.is_empty()) out = style_set_;
}
void style_prop_list::get_style_set_base(tool::string& out) const {
    if (!style_set_base_.is_empty()) out = style_set_base_;
}
void style_prop_list::get_content_isolate(int& out) const {
    if (content_isolate_ >= 0) out = content_isolate_;
}
void style_prop_list::get_appearance(int& out) const {
    if (appearance_ != unset_code) out = appearance_;
}

bool style_prop_list::add_declaration(int property, value v, bool important) {
    switch (css_property_id(property)) {
        case css_property_id::style_set: style_set_ = v.to_string_utf8(); break;
        case css_property_id::style_set_base: style_set_base_ = v.to_string_utf8(); break;
        case css_property_id::content_isolate: {
            enum_v<css_keywords::content_isolate> keyword;
            const bool is_isolated = keyword.set_from_value(v) && keyword == 1;
            // Has three states: −1 for nothing declared, which get_content_isolate passes over, 1
            // for the isolating keyword, and 0 for other values.
            content_isolate_ = v.is_undefined() ? -1 : is_isolated;
            break;
        }
        case css_property_id::appearance: {
            enum_v<css_keywords::appearance> keyword;
            // An unknown word leaves the appearance that was declared before.
            if (keyword.set_from_value(v) || v.is_undefined()) appearance_ = keyword;
            break;
        }
        case css_property_id::content:
        case css_property_id::display:
        case css_property_id::float_:
        case css_property_id::position: makes_generated_box_ = true; break;
        default: break;
    }
    references_ = -1;
    tool::array<declaration>& all = important ? important_declarations : declarations;
    int place = all.size();
    // Which sides others mean depends on it.
    if (property == int(css_property_id::direction)) {
        // Direction goes to the front, behind other directions there, so that it is applied before
        // the rest: in a list of direction and color, a second direction lands at 1.
        for (place = 0; place < all.size() && all[place].property == property;) ++place;
    }
    all.insert(place, {property, std::move(v)});
    return true;
}

bool style_prop_list::set_variable(int name, value v, bool important) {
    references_ = -1;
    // A variable stands in one of the two lists at most, so making it important takes it out of
    // the normal ones. The result says whether something changed. The list is set before was_other
    // is asked, as the other order would skip the setting.
    const bool was_other = (important ? variables : important_variables).remove(name);
    named_value_list& list = important ? important_variables : variables;
    return (v.is_undefined() ? list.remove(name) : list.set(name, std::move(v))) || was_other;
}

bool style_prop_list::add_parsed(int property, tool::slice<value> values, uint32_t list_kind, bool important) {
    // list_kind matters only with several values or none, as a single value isn't wrapped in an
    // array.
    return add_declaration(property, values.size() == 1 ? values[0] : value::make_array(values, list_kind), important);
}

// The owner is compared because its constants are used when the list is applied, so equal
// declarations could lead to other styles. The texts that style_prop_map keeps play no part.
bool style_prop_list::says_the_same(const style_prop_list& o) const {
    return declarations == o.declarations && important_declarations == o.important_declarations &&
           custom_properties == o.custom_properties && variables == o.variables &&
           important_variables == o.important_variables && owner_bag == o.owner_bag;
}

value style_prop_list::properties_to_value() const {
    value map = value::make_map();
    auto add = [&map](const declaration& d, const value& described) {
        map.set_item(css_property::name_of_id(d.property).view(), describe_value(described));
    };
    for (const declaration& d : declarations) add(d, d.value);
    // These come second, so where a property is declared both ways, the map ends up with the
    // important value.
    for (const declaration& d : important_declarations) {
        const value marked[] = {d.value, value::make_symbol("!important")};
        add(d, value::make_array(marked));
    }
    return map;
}

value style_prop_list::definition() const {
    value map = value::make_map();
    map.set_item("type", value::make_utf8("default-style"));
    map.set_item("properties", properties_to_value());
    return map;
}

// Normal and important declarations are looked up apart, so one doesn't replace the other. False
// means that nothing changed: the same value was there, or an undefined one came for a property
// that isn't declared.
bool style_prop_map::add_declaration(int property, value v, bool important) {
    tool::array<declaration>& all = important ? important_declarations : declarations;
    auto found =
        std::find_if(all.begin(), all.end(), [property](const declaration& d) { return d.property == property; });
    if (found != all.end()) {
        if (found->value == v) return false;
        // A new value isn't written into the old place but added anew, since the order decides
        // which declaration is applied over which.
        all.remove(int(found - all.begin()));
    } else if (v.is_undefined()) {
        return false;
    }
    forget_text(property, important);
    if (v.is_undefined()) {
        // What the list keeps of some properties by itself goes, too.
        style_prop_list::add_declaration(property, std::move(v), important);
        all.pop();
        return true;
    }
    return style_prop_list::add_declaration(property, std::move(v), important);
}

// ---- As somebody has written it

void style_prop_map::read(document* page, const tool::string& base_url, tool::ustring text) {
    // Parsing comes first, because add_declaration clears whole_text_ by way of forget_text.
    parse_style_declarations(*this, page, base_url, text);
    whole_text_ = std::move(text);
}

// Searches from the end, as the last text counts. Variables share the number −1, so a match for a
// negative number doesn't tell which one it is.
int style_prop_map::find_text(int property, bool important) const {
    for (int i = texts_.size(); i-- > 0;) {
        if (texts_[i].property == property && texts_[i].is_important == important) return i;
    }
    return -1;
}

// Put off until a single text matters; if texts_ has something, there is nothing left to part. Of
// "width: 1px; width: 2px" only the second stays, while texts with a negative number are all kept.
void style_prop_map::part_text() const {
    if (whole_text_.is_empty() || !texts_.is_empty()) return;
    for_each_declaration(whole_text_, [this](int property, bool important, tool::wchars text) {
        if (const int earlier = find_text(property, important); property >= 0 && earlier >= 0) texts_.remove(earlier);
        texts_.push({property, important, text});
    });
}

// Parts the whole text before dropping it, or what was written for the other properties would be
// lost: after "color: RED; width: 1px", a new width still leaves RED as it was.
void style_prop_map::forget_text(int property, bool important) {
    part_text();
    whole_text_ = {};
    if (const int written = find_text(property, important); written >= 0) texts_.remove(written);
}

// A blank text only makes it forget the earlier one.
void style_prop_map::keep_text(int property, tool::wchars text, bool important) {
    if (property >= 0) forget_text(property, important);
    if (!text.trim().is_empty()) texts_.push({property, important, text.trim()});
}

bool style_prop_map::set_variable(int name, value v, tool::wchars text, bool important) {
    const bool is_removed = v.is_undefined();
    if (!style_prop_list::set_variable(name, std::move(v), important)) return false;
    part_text();
    whole_text_ = {};
    const tool::ustring written = tool::wformat("--%s", attr::name_of_id(name));
    // Variables are found by name, as they have no property number. Asking for the colon keeps
    // "--a" from taking "--ab: 1" along.
    texts_.remove_if([&](const written_value& w) {
        const tool::wchars all = w.text;
        return w.property < 0 && all.starts_with(written) &&
               all.skip(written.length()).trim().starts_with(tool::wchars(u":"));
    });
    // The flag stays false because the text has its own !important, and to_css_text writes such
    // texts as they are.
    if (!is_removed)
        texts_.push({-1, false, tool::wformat("%S: %S%s", written, text.trim(), important ? " !important" : "")});
    return true;
}

// Programs declare values without a text.
tool::ustring style_prop_map::text_of(const declaration& d, bool important) const {
    // Has to come first: until the whole text is parted, find_text finds nothing in it.
    part_text();
    const int written = find_text(d.property, important);
    return written >= 0 ? texts_[written].text : d.value.to_css_string();
}

// At the end of a text, a comment, string or bracket may have been left open. It would take in what follows, and let
// out what stands in the strings there. Nor is a name written whose letters would be read as other declarations.
static tool::ustring closed(const tool::ustring& declaration, int property) {
    const std::u16string_view all = declaration.view();
    // Without brackets, quotes, escapes or comments, and with one colon at most, nothing can be
    // left open, so the trials below are spared.
    const bool is_plain = all.find_first_of(u"([{/\\\"';}@") == all.npos && all.find(u':') == all.rfind(u':');
    if (is_plain) return declaration;
    // Each ending is tried with another declaration behind it. "width: calc(1px" would take in
    // --next with no ending; with ")", both width and --next are heard, so that ending is used.
    for (const char16_t* end : {u"", u")", u"))", u"]", u"}", u"\"", u"'", u"*/", u"\n"}) {
        int heard = 0;
        bool is_alone = false;
        for_each_declaration(declaration + end + u"; --next: 1", [&](int one, bool, tool::wchars text) {
            // The first one heard has to be this property, and the second the test, unchanged. A
            // third makes it false again.
            is_alone = ++heard == 1 ? one == property : is_alone && heard == 2 && text == tool::wchars(u"--next: 1");
        });
        if (is_alone && heard == 2) return declaration + end;
    }
    // No ending fits. to_css_text leaves out a declaration for which this is empty.
    return {};
}

tool::ustring style_prop_map::to_css_text() const {
    // Nothing has changed since it was read, so spelling, order and comments come back as they
    // were.
    if (!whole_text_.is_empty()) return whole_text_;
    tool::ustring text;
    const auto add = [&](int property, const tool::ustring& declaration, const char16_t* end) {
        if (const tool::ustring whole = closed(declaration, property); !whole.is_empty()) text += whole + end;
    };
    for (const declaration& d : declarations)
        add(d.property, tool::wformat("%s: %S", css_property::name_of_id(d.property), text_of(d)), u"; ");
    // The text is closed before !important goes behind it, as an open bracket or string would take
    // that in.
    for (const declaration& d : important_declarations)
        add(d.property, tool::wformat("%s: %S", css_property::name_of_id(d.property), text_of(d, true)),
            u" !important; ");
    // Variables and unknown properties come last, and from their texts, as the two loops above go
    // only through the declarations.
    for (const written_value& other : texts_) {
        if (other.property < 0) add(-1, other.text, u"; ");
    }
    return text;
}

// If no program was left out, the whole text can stay. Otherwise it has to be parted and searched
// as well, or to_css_text would write the programs back.
void style_prop_map::leave_out_foreign_programs() {
    if (!html::leave_out_foreign_programs(*this)) return;
    part_text();
    whole_text_ = {};
    texts_.remove_if([](const written_value& w) { return is_program_text(w.property, w.text); });
}

value style_prop_map::definition() const {
    value map = style_prop_list::definition();
    // Replaces the type that the plain list has put into the map.
    map.set_item("type", value::make_utf8("runtime-style"));
    return map;
}

}  // namespace html

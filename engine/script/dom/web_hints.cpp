/*
 * Prints a message when a script uses something from browsers that has no effect here, and names
 * what to use instead. Attributes, events and drawing properties are looked up in tables; the
 * callers have found the other cases. Each table row, and each hint without a table, has a bit in
 * one 64-bit word of the page, which `give` sets with the first message so that it is not
 * repeated. Selectors have no fixed list, and are remembered by their text in a set of the thread.
 */
#include "script/dom/web_hints.h"

#include "dom/selector_match.h"
#include "foundation/process_names.h"
#include "foundation/text_format.h"
#include "script/context_parts.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"

#include <set>

namespace qjs {

namespace {

// A row has either an attribute or an `instead`; the message is made from whichever is there, so
// one without both would have nothing to name.
struct hint {
    const char *property, *attribute;
    const char* instead = nullptr;  // where no attribute does it
};
// The place of a row is also the number of its bit, so a new row moves the bits of the events and
// of all that follows them. They are not stored beyond the page's own state here, so the order may
// change freely.
constexpr hint hints[] = {
    {"accept", "accept"},
    {"action", "action"},
    {"alt", "alt"},
    {"colSpan", "colspan"},
    {"cols", "cols"},
    {"contentEditable", "contenteditable"},
    {"dir", "dir"},
    {"draggable", "draggable"},
    {"href", "href"},
    {"htmlFor", "for"},
    {"max", "max"},
    {"maxLength", "maxlength"},
    {"method", "method"},
    {"min", "min"},
    {"multiple", "multiple"},
    {"open", "open"},
    {"pattern", "pattern"},
    {"placeholder", "placeholder"},
    {"readOnly", "readonly"},
    {"rel", "rel"},
    {"required", "required"},
    {"rowSpan", "rowspan"},
    {"rows", "rows"},
    {"sandbox", "sandbox"},
    {"srcdoc", "srcdoc"},
    {"step", "step"},
    {"tabIndex", "tabindex"},
    {"target", "target"},
    {"title", "title"},
    {"type", "type"},
    {"selectedIndex", nullptr, "select.value = value"},
};

// The text completes "never comes: ", so it starts in lower case and has no full stop.
struct event_hint {
    std::u16string_view event;
    const char* instead;
    bool is_of_window = false;  // elements have one of that name
};
// Libraries listen to touches beside the mouse.
constexpr event_hint event_hints[] = {
    {u"pointerdown", "listen to \"mousedown\""},
    {u"pointermove", "listen to \"mousemove\""},
    {u"pointerup", "listen to \"mouseup\""},
    {u"pointerenter", "listen to \"mouseenter\""},
    {u"pointerleave", "listen to \"mouseleave\""},
    {u"pointerover", "listen to \"mouseover\""},
    {u"pointerout", "listen to \"mouseout\""},
    {u"error", "what scripts throw goes to console.error, in whose place a function of yours may stand", true},
    {u"unhandledrejection", "it goes to console.warn, in whose place a function of yours may stand", true},
};

// These are shared on purpose: hint_at_drawing compares the pointers and not the letters, and rows
// with the same pointer count as one hint.
constexpr const char *shadow = "g.pushLayer(x, y, width, height, 1, \"drop-shadow(4px 4px 3px black)\")",
                     *filter = "g.pushLayer(x, y, width, height, 1, \"blur(4px)\")";
struct drawing_hint {
    const char *property, *instead;
};
constexpr drawing_hint drawing_hints[] = {
    {"shadowBlur", shadow},    {"shadowColor", shadow}, {"shadowOffsetX", shadow},
    {"shadowOffsetY", shadow}, {"filter", filter},
};
// The bits in order: 31 attributes from 0, 9 events from 31, the component at 40, the animation at
// 41, and the drawing properties from 42 to 46.
constexpr size_t component_hint = std::size(hints) + std::size(event_hints), animation_hint = component_hint + 1,
                 first_drawing_hint = animation_hint + 1;
// Shifting a 64-bit word by 64 or more is undefined, so a table that grows too long must not
// compile.
static_assert(first_drawing_hint + std::size(drawing_hints) <= 64);

// Whether it is the first time.
bool give(const xcontext& c, size_t number) {
    // Asking also marks. With number 40 the first call finds the bit clear, sets it and answers
    // true, and later ones answer false. So it has to come last among the conditions, or a hint
    // would be used up without being printed.
    uint64_t& given = c.page().parts().given_hints;
    return !(given >> number & 1) && (given |= uint64_t(1) << number);
}

// Null where no row has this property.
template <auto& Rows>
auto find_row(const xcontext& c, JSAtom property) {
    // The names are turned into numbers once for the process, while atoms belong to one runtime
    // and are asked for at each search. `names` keeps the order of the rows, so a position in it
    // is that of the row.
    static const auto names = [] {
        std::array<int, std::size(Rows)> all;
        std::ranges::transform(Rows, all.begin(), [](const auto& row) { return tool::process_name(row.property); });
        return all;
    }();
    const auto found = std::ranges::find_if(names, [&](int n) { return c.runtime().atom_of(c, n) == property; });
    return found == names.end() ? nullptr : &Rows[found - names.begin()];
}

}  // namespace

void hint_at_attribute(const xcontext& c, JSValueConst element, JSAtom name) {
    const hint* const found = find_row<hints>(c, name);
    if (!found) return;
    const hint& h = *found;
    // Objects of a page's own classes have properties as they like.
    const hvalue prototype(JS_GetPrototype(c, element)), plain(JS_GetClassProto(c, script_class_of(element)));
    // A prototype other than the class's own means a class of the page. `give` stands behind that
    // test, so such an object does not use up the hint for plain elements.
    if (JS_VALUE_GET_PTR(prototype.get()) != JS_VALUE_GET_PTR(plain.get()) || !give(c, size_t(&h - hints))) return;
    const auto* of = find_native<html::element>(native_in(element));
    // For the document, "title" means the caption of the window, which an attribute would not
    // change.
    const bool is_caption = h.property == std::string_view("title") && of && of->is_document();
    // For htmlFor this gives setAttribute("for", value): the message names the attribute, which
    // may be spelled unlike the property.
    const tool::string instead = is_caption  ? tool::string("Window.this.caption = value")
                                 : h.instead ? tool::string(h.instead)
                                             : tool::format("setAttribute(\"%s\", value)", h.attribute);
    c.print(html::debug_severity::ignored,
            tool::wformat("\"%s\" is no property of elements: it changes nothing. %s does.\n", h.property, instead));
}

void hint_at_selector(const xcontext& c, tool::wchars selector) {
    constexpr size_t enough = 50;
    static thread_local std::set<std::u16string, std::less<>> told;
    // At most 50 different selectors are told of in a thread, which also bounds the set. Those
    // that make sense are not stored, and one already told is not inserted again, which ends it
    // here.
    if (told.size() >= enough || html::makes_sense(selector) || !told.emplace(selector.view()).second) return;
    // jQuery's own; it would do the work itself if this threw.
    const bool is_about_sight = selector.view().find(u":visible") != std::u16string_view::npos;
    c.print(html::debug_severity::ignored,
            tool::wformat("\"%S\" is no selector that the engine knows: it finds nothing.%s\n", tool::ustring(selector),
                          is_about_sight ? " e.offsetWidth > 0 tells whether an element is seen." : ""));
}

void hint_at_animation(const xcontext& c) {
    if (!give(c, animation_hint)) return;
    c.print(html::debug_severity::ignored,
            u"element.animate(…) takes a function that makes the change, or CSS transitions do it: a list of keyframes "
            u"moves nothing.\n");
}

void hint_at_drawing(const xcontext& c, JSAtom name) {
    const drawing_hint* const found = find_row<drawing_hints>(c, name);
    if (!found) return;
    // All four of a shadow say the same.
    const size_t first =
        size_t(std::ranges::find(drawing_hints, found->instead, &drawing_hint::instead) - drawing_hints);
    // The bit is that of the first row with the same advice. shadowColor is row 1, but its text is
    // first found in row 0, so it shares bit 42 with shadowBlur; filter has 46. The message still
    // names the property that was set.
    if (!give(c, first_drawing_hint + first)) return;
    c.print(html::debug_severity::ignored,
            tool::wformat("\"%s\" is no property of Graphics: it changes nothing. %s does.\n", found->property,
                          found->instead));
}

void hint_at_event(const xcontext& c, tool::wchars event, bool is_of_window) {
    const auto found = std::ranges::find(event_hints, event.view(), &event_hint::event);
    // An element that listens to "error" ends here before `give`, so the hint is still there when
    // the window is asked for the same event.
    if (found == std::end(event_hints) || (found->is_of_window && !is_of_window) ||
        !give(c, std::size(hints) + size_t(found - event_hints)))
        return;
    c.print(html::debug_severity::ignored,
            tool::wformat("\"%S\" never comes: %s.\n", tool::ustring(event), found->instead));
}

void hint_at_component(const xcontext& c, const tool::string& tag, const tool::ustring& class_names) {
    // Just the first class counts: "Hello big" gives "Hello". Without a space, find gives npos and
    // substr takes the whole.
    const std::u16string_view name = class_names.view().substr(0, class_names.view().find(u' '));
    // A capital from A to Z is taken for the sign of a component. There is one bit for all of
    // them, so a page hears this once, whatever the names are.
    if (name.empty() || name[0] < u'A' || name[0] > u'Z' || !give(c, component_hint)) return;
    const tool::ustring component(name);
    c.print(
        html::debug_severity::ignored,
        tool::wformat("<%s.%S/> is an element \"%s\" with a class. For the component of an object, write const {%S} = "
                      "%s, and <%S/>.\n",
                      tag.c_str(), component, tag.c_str(), component, tag.c_str(), component));
}

}  // namespace qjs

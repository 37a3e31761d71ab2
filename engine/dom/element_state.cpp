/*
 * Keeps the state bits of elements and works out those that depend on their surroundings. Stored
 * bits start from the attributes, read once per element, and are changed by set_bits and
 * clear_bits, which keep opposite states apart. derived_state then takes a copy of them and adds
 * what parents, style, content and field checks say, but only for the bits that the caller asks
 * for. Changes through set_stored_state are reported to standstill, except while a style is being
 * resolved.
 */
#include "dom/element_state.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/field_states.h"
#include "dom/standstill.h"
#include "dom/writing_direction.h"
#include "foundation/name_registry.h"
#include "foundation/text_convert.h"
#include "style/animation/animation.h"
#include "style/computed_style.h"
#include "style/style_codes.h"

#include <utility>

namespace html {

namespace {

struct named_state {
    std::string_view name;
    uint64_t bits;
};
using es = element_state;
// The position in this table is what state_index finds, and two names may share one bit, as
// read-only and readonly do.
constexpr named_state states[] = {
    {"link", es::link},
    {"hover", es::hover},
    {"active", es::active},
    {"visited", es::visited},
    {"focus", es::focus},
    {"owns-focus", es::owns_focus},
    {"popup", es::popup},
    {"current", es::current},
    {"checked", es::checked},
    {"mixed", es::mixed},
    {"selected", es::selected},
    {"expanded", es::expanded},
    {"collapsed", es::collapsed},
    {"disabled", es::disabled},
    {"incomplete", es::incomplete},
    {"invalid", es::invalid},
    {"busy", es::busy},
    {"animating", es::animating},
    {"focusable", es::focusable},
    {"read-only", es::read_only},
    {"readonly", es::read_only},
    {"empty", es::empty},
    {"anchor", es::anchor},
    {"synthetic", es::synthetic},
    {"owns-popup", es::owns_popup},
    {"node", es::node},
    {"tab-focus", es::tab_focus},
    {"has-child", es::has_child},
    {"has-children", es::has_children},
    {"rtl", es::rtl},
    {"ltr", es::ltr},
    {"drag-over", es::drag_over},
    {"drop-target", es::drop_target},
    {"drag-source", es::drag_source},
    {"drop-marker", es::drop_marker},
    {"content-editable", es::content_editable},
    {"content-non-editable", es::content_non_editable},
    {"ready", es::ready},
    {"window-root", es::window_root},
    {"blur-behind", es::blur_behind},
};
constexpr tool::name_index<std::size(states)> state_index([](size_t i) { return states[i].name; });

// Setting one takes the other away.
constexpr uint64_t exclusive[][2] = {{es::expanded, es::collapsed},
                                     {es::tab_stop, es::no_tab_stop},
                                     {es::content_editable, es::content_non_editable},
                                     {es::checked, es::mixed}};

}  // namespace

// ---- Of the text

static thread_local const given_direction* given = nullptr;

// Puts itself in front of a chain that belongs to the thread, and the destructor puts the former
// front back. These objects must therefore end in the reverse order of their making, on the same
// thread.
given_direction::given_direction(const element& e, bool from_right)
    : before_(std::exchange(given, this)), element_(e), from_right_(from_right) {}
given_direction::~given_direction() { given = before_; }

std::optional<bool> writing_direction(const element& e) {
    // The chain starts with the newest entry, so for the same element the innermost given
    // direction wins over outer ones, and over style and attributes.
    for (const given_direction* one = given; one; one = one->before_) {
        if (&one->element_ == &e) return one->from_right_;
    }
    std::optional<bool> found;  // by the nearest style, but for what the element says itself
    for (const element* at = &e; at; at = at->parent_in_view()) {
        const tool::ustring& said = at->get_attribute(attr::dir);
        const bool is_said = said == u"rtl" || said == u"ltr";
        // An element's own dir attribute beats its own style, so that style is passed over here.
        // For elements further out, the style is asked before the attribute.
        if (!found && at->has_style() && !(is_said && at == &e)) found = at->used_style().direction == direction::rtl;
        // A left-to-right style found nearer wins over the attribute: without a dir of its own, an
        // element styled ltr below dir="rtl" gives false.
        if (is_said) return found.value_or(said == u"rtl");
        // A right-to-left style settles it at once. A left-to-right one needs a dir attribute
        // further out to count; if none comes, the result is empty and derived_state leaves both
        // bits as they were stored.
        if (found && *found) return true;
    }
    return std::nullopt;
}

uint64_t element_state::named(tool::chars name) {
    int i = state_index.find(name);
    // An unknown name gives a mask without bits.
    return i < 0 ? 0 : states[i].bits;
}

void element_state::set_bits(uint64_t mask) {
    bits_ |= mask & stored;
    // If the mask holds both states of a pair, the first one wins: expanded together with
    // collapsed leaves expanded.
    for (auto [first, second] : exclusive) {
        if (mask & first)
            bits_ &= ~second;
        else if (mask & second)
            bits_ &= ~first;
    }
}

void element_state::clear_bits(uint64_t mask) {
    // Kept because the lines below must know what was set before: clearing expanded on an element
    // that wasn't expanded doesn't make it collapsed.
    uint64_t before = bits_;
    bits_ &= ~(mask & stored);
    // What is no longer open is closed, and the other way round.
    constexpr uint64_t both = expanded | collapsed;
    // Clearing both at once is the way to have neither, as an option without anything to open
    // needs it.
    if ((mask & both) == both) return;
    if (mask & expanded & before) bits_ |= collapsed;
    if (mask & collapsed & before) bits_ |= expanded;
}

// Returns whether ltr was set before the call, not whether anything changed. Switching rtl off
// doesn't bring ltr back.
bool element_state::set_rtl(bool on) {
    bool was_ltr = bits_ & ltr;
    set(rtl, on);
    if (on) set(ltr, false);
    return was_ltr;
}

// ---- Of an element

void element::init_state_from_attributes() {
    // The attributes are read only once; whoever changes one later has to update the state, since
    // this returns at once from then on.
    if (has_flag(state_kept)) return;
    set_flag(state_kept, true);
    // Stands before the test for attributes, since an option without any still needs it. A leaf is
    // neither expanded nor collapsed; one that can open starts collapsed unless it is expanded
    // already.
    if (tag == tag::option) {
        bool is_leaf =
            !has_child_with_tag(tag::option) && !has_attribute(attr::expanded) && !has_attribute(attr::collapsed);
        if (is_leaf)
            state_.set(es::expanded | es::collapsed, false);
        else if (!state_.has(es::expanded))
            state_.set(es::collapsed, true);
    }
    if (attributes_.is_empty()) return;
    state_.set(es::disabled, attributes_.get_bool(attr::disabled));
    state_.set(es::read_only, attributes_.get_bool(attr::readonly));
    state_.set(es::checked, attributes_.get_bool(attr::checked));
    state_.set(es::mixed, false);
    // The attribute with a false value means collapsed, while its absence leaves the state alone.
    if (has_attribute(attr::expanded))
        state_.set_bits(attributes_.get_bool(attr::expanded) ? es::expanded : es::collapsed);
    if (tag::get_kind(tag) != tag::kind::none) set_stored_state(es::link, !get_attribute(attr::href).is_empty());
}

// The result always includes the stored bits, asked for or not. Other bits are right only if the
// mask names them.
element_state element::derived_state(uint64_t mask) const {
    const_cast<element*>(this)->init_state_from_attributes();
    element_state s = state_;
    auto derive = [&](uint64_t bit, auto&& test) {
        if (mask & bit) s.set(bit, test());
    };
    // Being focusable depends on being disabled, so a question about it needs this walk, too.
    if (mask & (es::disabled | es::read_only | es::focusable)) {
        const element* from = this;
        // from trails one step behind above: it is the child of above through which the walk came,
        // as the legend test needs.
        for (const element* above = parent(); above; from = std::exchange(above, above->parent())) {
            // An ancestor that nobody has asked yet would still lack the states of its attributes.
            const_cast<element*>(above)->init_state_from_attributes();
            // Both states come down from every ancestor, except that the legend of a disabled
            // group doesn't become disabled by it: a field in there stays usable.
            const uint64_t down = es::read_only | (is_legend_of(*from, *above) ? es::none : es::disabled);
            s.set(above->state_.all() & down, true);
        }
    }
    if (mask & (es::ltr | es::rtl)) {
        if (const std::optional<bool> from_right = writing_direction(*this)) {
            s.set(es::ltr | es::rtl, false);
            s.set(*from_right ? es::rtl : es::ltr, true);
        }
    }
    derive(es::animating, [&] { return bool(animations()); });
    derive(es::empty, [&] { return is_empty(); });
    // Only adds the state: one that was stored as invalid stays so even if the field check finds
    // nothing wrong.
    if (mask & es::invalid && is_field_wrong(*this)) s.set(es::invalid, true);
    // Must follow the walk over the ancestors, whose result it reads from the copy.
    derive(es::focusable, [&] { return !s.has(es::disabled) && gool::is_set(tab_index()); });
    derive(es::window_root, [&] { return is_view_root(); });
    derive(es::root, [&] { return is_document(); });
    if (mask & (es::has_child | es::has_children)) {
        int n = element_count();
        // has_child means exactly one, has_children at least one; a single element sets both.
        s.set(es::has_child, n == 1);
        s.set(es::has_children, n > 0);
    }
    derive(es::node, [&] {
        return tag == tag::option && element_count() &&
               (state_.has(es::expanded | es::collapsed) || has_child_with_tag(tag::option));
    });
    return element_state(s.all() & (mask | es::stored));
}

// What comes down to an element with its style has been asked by nobody yet.
void element::set_stored_state(uint64_t mask, bool on) {
    const element_state before = state_;
    state_.set(mask & es::stored, on);
    // Setting a state to what it already was reports nothing.
    if (!(state_ == before) && !has_flag(resolving_style)) standstill::element_changed();
}

bool element::is_disabled() const { return has_state(es::disabled) || is_control_in_edited_text(); }

// An empty mask skips the ancestors, so only the element's own stored state answers.
bool element::is_disabled_itself() const { return derived_state(es::none).has(es::disabled); }

bool element::is_control_in_edited_text() const {
    const element* above = parent();
    if (!above || !above->state_.has(es::content_editable)) return false;
    constexpr int first_control = 2, clickable = 4, last_control = 25;
    const int control = role();
    // Roles 2 to 25 count, except 4: role 5 gives true, 4 and 26 give false.
    return control >= first_control && control <= last_control && control != clickable;
}

// The order is the rule: no_tab_stop beats the attribute, the attribute beats tab_stop, and only
// then does wants_focus count. An unset result is what makes an element not focusable in
// derived_state.
int element::tab_index() const {
    if (state_.has(es::no_tab_stop)) return gool::unset_int;
    if (has_attribute(attr::tabindex)) return attributes_.get_int(attr::tabindex, 0);
    if (state_.has(es::tab_stop)) return 0;
    return wants_focus() ? 0 : gool::unset_int;
}

}  // namespace html

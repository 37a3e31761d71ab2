/*
 * Keeps a style's transitions by property, tells whether going from one style to another sets
 * anything in motion, and interns whole-element effects. add_item spreads an item over the
 * longhands of its property, and differs walks those entries. The hashes follow the equality
 * tests: what compares equal hashes alike, which the pool in intern relies on.
 */
#include "style/transition.h"

#include "css/values/shorthands.h"
#include "foundation/hashes.h"
#include "foundation/scope.h"
#include "style/animation/property_motion.h"
#include "style/field_operations.h"

namespace html {

uint32_t transition_item::hash() const {
    uint32_t h = tool::hash_combine(timing.hash(), reverse_timing.hash());
    for (int n : {property, duration, delay, reverse_duration, reverse_delay}) h = tool::hash_combine(h, uint32_t(n));
    return h;
}

const tool::handle<const transition_def>& transition_def::shared_default() {
    static const tool::handle<const transition_def> none = new transition_def;
    return none;
}

bool transition_def::add_item(const transition_item& item) {
    if (!item.timing.is_given() && !item.reverse_timing.is_given()) return false;
    for_each_moving_part(item.property, [&](int property) {
        transition_item own = item;
        // Key and item name the same longhand, as differs goes by the key alone and the hash by
        // the item.
        own.property = property;
        items.set(unsigned(property), own);
    });
    return true;
}

bool transition_def::differs(const style& from, const style& to) const {
    return std::any_of(items.begin(), items.end(), [&](const auto& item) {
        css_property_id id = css_property_id(item.key);
        // These two only go along with others.
        if (id == css_property_id::display || id == css_property_id::visibility) return false;
        // The layers are compared as a whole here, without asking property_motion.
        if (id == css_property_id::background_image)
            return !fields::equal(from.background_layers, to.background_layers);
        return property_motion(int(id), from, to).is_moving();
    });
}

bool transition_def::equals(const transition_def& o) const {
    return std::equal(items.begin(), items.end(), o.items.begin(), o.items.end()) && delay == o.delay &&
           duration == o.duration && property == o.property && timing_function == o.timing_function;
}

uint32_t transition_def::hash() const {
    // Leaves out the declared values that equals also looks at: two definitions may share a hash
    // and still differ, but equal ones never get different hashes.
    uint32_t h = uint32_t(items.size());
    for (const auto& item : items) h = tool::hash_combine(h, item.value.hash());
    return h;
}

tool::handle<const animated_effect> animated_effect::intern(kind type, const transition_item& item) {
    static tool::handle_pool<animated_effect> pool;
    animated_effect candidate;
    candidate.type = type;
    candidate.item = item;
    // Taken before the pool is used, as all threads share it; the lock covers purging and lookup
    // together.
    std::lock_guard guard(tool::global_lock());
    if (pool.wants_purge()) pool.purge();
    return pool.intern(candidate);
}

animated_effect::kind animated_effect::kind_of(tool::wchars name) {
    static constexpr std::u16string_view names[] = {
        u"blend",         u"blend-atop",     u"slide-top",         u"slide-bottom",    u"slide-left",
        u"slide-right",   u"slide-over-top", u"slide-over-bottom", u"slide-over-left", u"slide-over-right",
        u"remove-top",    u"remove-bottom",  u"remove-left",       u"remove-right",    u"scroll-top",
        u"scroll-bottom", u"scroll-left",    u"scroll-right"};
    const auto* known = std::find(std::begin(names), std::end(names), name.view());
    // The names follow the enum's order after none, so a position plus one is the kind:
    // slide-left, at 4, gives 5. A new name has to go in at the same place in both lists.
    return known == std::end(names) ? kind::none : kind(known - names + 1);
}

}  // namespace html

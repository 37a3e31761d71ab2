#include "style/twin_styles.h"

#include "dom/element_extras.h"
#include "style/cascade_cache.h"
#include "style/restyle_scope.h"
#include "style/style_bag.h"

#include <array>

namespace html {

namespace {

// Whether selectors find the same in both, but for their places. The other one has its style.
bool is_alike(const element& e, const element& other, const restyle_scope& sheets) {
    if (e.tag != other.tag || !other.has_style() || other.has_flag(element::style_fixed)) return false;
    if (other.has_position_dependency() || e.has_position_dependency()) return false;
    if (e.get_attribute(attr::dir) == u"auto") return false;  // it follows its text
    const element_extras *ours = e.extras_if_any(), *theirs = other.extras_if_any();
    for (const element_extras* extras : {ours, theirs}) {
        if (extras && (extras->runtime_style || extras->animations || !extras->variables.is_empty() ||
                       extras->popup_owner.is_assigned()))
            return false;
    }
    if (cascade_cache::may_change_styles(e) || cascade_cache::may_change_styles(other)) return false;
    // Only the other one has been made ready; what is derived, as :empty, counts where a selector asked for it.
    constexpr uint64_t compared = ~uint64_t(element_state::ready);
    if ((e.stored_state().all() ^ other.stored_state().all()) & compared) return false;
    if (sheets.can_tell_apart(e.attributes(), other.attributes())) return false;
    // Those of the mouse and of links are as they are stored.
    constexpr uint64_t never_derived = element_state::link | element_state::visited | element_state::hover |
                                       element_state::active | element_state::focus;
    const uint64_t tested = other.state_dependency() & compared & ~never_derived;
    if (tested && (e.derived_state(tested).all() ^ other.derived_state(tested).all()) & tested) return false;
    if ((ours && ours->style_set) != (theirs && theirs->style_set)) return false;
    return !(ours && ours->style_set) || ours->style_set->bag == theirs->style_set->bag;
}

// Generated ones have selectors of their own.
bool may_have_twin(const element& e) { return e.parent() && e.tag > 0 && !e.is_synthetic(); }

// Where a twin is found, if there is one: by what all twins have in common.
tool::weak_handle<element>& place_of(const element& e, const restyle_scope& sheets) {
    static thread_local std::array<tool::weak_handle<element>, 1024> recent;
    uint32_t hash = tool::hash_uint64(uint64_t(e.parent()->used_style_handle().get()));
    hash = tool::hash_combine(hash, uint32_t(e.tag));
    hash = tool::hash_combine(hash, sheets.hash_of(e.attributes()));
    return recent[hash % recent.size()];
}

}  // namespace

tool::handle<const style> style_of_twin(document& page, element& e) {
    if (!may_have_twin(e)) return nullptr;
    const tool::handle<const restyle_scope> sheets = page.styles().restyles();
    tool::weak_handle<element>& place = place_of(e, *sheets);
    element* const twin = place.get();
    if (!twin || twin == &e || !twin->is_attached()) return nullptr;
    if (const element* before = e.prev_element(); before && sheets->may_style_next(*before)) return nullptr;
    // All that stand above the two have to be alike, up to where both ways meet.
    constexpr int most_levels = 8;
    const element *own = &e, *other = twin;
    int level = 0;
    for (; own != other; ++level, own = own->parent(), other = other->parent()) {
        if (level == most_levels || !own || !other || own->is_document() || other->is_document()) return nullptr;
        if (level && own->used_style_handle() != other->used_style_handle()) return nullptr;
        if (!is_alike(*own, *other, *sheets)) return nullptr;
    }
    // From here on they follow the same states.
    for (own = &e, other = twin; own != other; own = own->parent(), other = other->parent())
        own->note_state_dependency(other->state_dependency());
    if (twin->parent()->has_flag(element::box_inherited)) e.parent()->set_flag(element::box_inherited, true);
    constexpr int most_near_levels = 3;
    if (level > most_near_levels) place = &e;  // it stands nearer to those that come
    return twin->used_style_handle();
}

void remember_for_twins(document& page, element& e) {
    if (may_have_twin(e)) place_of(e, *page.styles().restyles()) = &e;
}

}  // namespace html

// Which rules of a bag match an element.
#include "css/media_query.h"
#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/selector_match.h"
#include "foundation/patience.h"
#include "style/evaluation_context.h"
#include "style/matched_rules.h"
#include "style/rule_index.h"
#include "style/style_bag.h"
#include "style/style_codes.h"

#include <climits>

namespace html {

namespace {

// As "*", or "form button { … }", but not "select button { … }".
bool is_for_all_of_kind(const style_def& rule, const element& part) {
    const element* control = part.parent();
    for (const style_def* around = rule.next.get(); around; around = around->next.get()) {
        if (control && around->tag == control->tag) return false;
    }
    const bool means_lists = part.tag == tag::popup && rule.tag == tag::popup;
    return !means_lists && rule.id.is_empty() && rule.attribute_tests.is_empty();
}

// What the engine builds of elements that pages have, too: date fields, the calendars that they drop down, and the
// menus of fields.
bool is_built_of_elements(const element& e) {
    if (e.tag == tag::menu) return e.written_by.is_built_in;
    if (e.tag != tag::input && e.tag != tag::widget) return false;
    const tool::ustring& type = e.get_attribute(attr::type);
    return type == u"date" || type == u"time" || type == u"calendar";
}

// Of drop-downs, sliders and their kin.
bool is_control_part(const element& e) {
    return e.stored_state().has(element_state::synthetic) &&
           (e.tag == tag::button || e.tag == tag::caption || e.tag == tag::var || e.tag == tag::popup ||
            (e.tag == tag::menu && is_built_of_elements(e)));
}

constexpr int most_levels = 10;  // of a cell in a calendar in its popup in a field

bool is_in_built_part(const element& e) {
    const element* at = e.parent();
    for (int level = 0; at && level < most_levels; ++level, at = at->parent()) {
        if (is_built_of_elements(*at)) return true;
    }
    return false;
}

// Whether the rule says nothing of the control that a part lies in: what pages say of their own tables, days and lists
// doesn't concern it.
bool is_about_others(const style_def& rule, const element& part) {
    auto names = [](const style_def& c, const element& control) {
        return (c.tag > 0 || !c.id.is_empty() || !c.attribute_tests.is_empty()) &&
               (c.tag <= 0 || c.tag == control.tag) && (c.id.is_empty() || control.get_attribute(attr::id) == c.id) &&
               std::ranges::all_of(c.attribute_tests, [&](const attribute_test& test) {
                   return test.attribute_id == attr::class_ ? control.has_class(test.value)
                                                            : control.has_attribute(test.attribute_id);
               });
    };
    const element* at = part.parent();
    for (int level = 0; at && level < most_levels; ++level, at = at->parent()) {
        if (!is_built_of_elements(*at)) continue;
        for (const style_def* around = rule.next.get(); around; around = around->next.get()) {
            if (names(*around, *at)) return false;
        }
    }
    return true;
}

}  // namespace

// With those of its sets, which nobody would make in time for other threads.
void style_bag::make_index(bool by_names) const {
    index_ = std::make_unique<rule_index>(by_names);
    index_->add(rules_);
    for (const auto& entry : style_sets_) {
        for (const conditional<style_bag>& set : entry.value) {
            if (!set.definition->index_) set.definition->make_index(by_names);
        }
    }
}

// What rules and layout have made, as the number of a list item, lies in its owner's set. A popup begins its own.
static const element* above_in_set(const element& e) {
    return e.parent() || !(e.pseudo_kind() || e.is_made_for_layout()) ? e.parent() : e.owner();
}

int style_bag::collect_matching_rules(document& page, element& e, matched_rules& out, const element* scope,
                                      bool important_only) const {
    const bool is_built_in = this == &page.styles().master();
    // A page that takes longer than it may looks as if it had no more rules.
    const bool is_too_late = !is_built_in && tool::patience::is_over_for_page();
    if (rules_.is_empty() || is_too_late) return 0;
    if (!index_) make_index();

    // Kept for its memory; taken out, since a match may ask for another element's style.
    static thread_local tool::array<const style_def*> kept;
    tool::array<const style_def*> found = std::exchange(kept, {});
    found.clear();
    // Matching writes on elements what their styles depend on; a rule that is left out here has no say in that.
    bool is_generated = e.pseudo_kind();
    // What pages say of all buttons doesn't concern those that they haven't written.
    const bool is_of_page = !scope && !is_built_in, is_part = is_of_page && is_control_part(e);
    const bool is_of_built = is_of_page && is_in_built_part(e);
    index_->for_each_candidate(e, scope, [&](const style_def& rule) {
        if (!is_generated && rule.pseudo_element && !rule.makes_pseudo_element()) return;
        if (rule.condition && !rule.condition->evaluate(page)) return;
        if (is_part && is_for_all_of_kind(rule, e)) return;
        if (!matches_rule(e, rule, scope, is_built_in)) return;
        if (!is_of_built || !is_about_others(rule, e)) found.push(&rule);
    });
    std::sort(found.begin(), found.end(),
              [](const style_def* a, const style_def* b) { return style_def::less(*a, *b); });
    found.resize(int(std::unique(found.begin(), found.end()) - found.begin()));  // two classes may share a name

    for (const style_def* one : found) {
        const style_def& rule = *one;
        if (rule.pseudo_element && !is_generated)
            out.pseudo_elements |= rule.pseudo_element;
        else if (!rule.marks.is_empty())
            out.add_marked(rule);
        else
            out.add_rule(rule, important_only, rule.layer ? rule.layer : INT_MAX);
    }
    int count = found.size();
    kept = std::move(found);
    return count;
}

bool style_bag::collect_style_set_rules(document& page, element& e, matched_rules& out,
                                        const tool::string& name) const {
    bool any = false, isolated = false;
    tool::string wanted = name;
    const element* scope = &e;
    const element* above = above_in_set(e);
    while (!wanted.is_empty()) {
        for (; above && above->computed_style()->get_style_set_name() == wanted; above = above_in_set(*above))
            scope = above;
        if (tool::handle<style_bag> set = get_style_set(wanted, &page)) {
            set->collect_matching_rules(page, e, out, scope, isolated);
            any = true;
        }
        if (!above) break;
        // What lies outside an isolated element reaches into it with its important declarations only.
        isolated |= scope->computed_style()->content_isolate == content_isolate::isolate;
        wanted = above->computed_style()->get_style_set_name();
    }
    return any;
}

tool::handle<const style> style_bag::style_for_class(tool::wchars class_name, uint64_t states, view& v, element& e) {
    document& page = *e.get_document();
    matched_rules rules;
    for (const tool::handle<style_def>& rule : rules_) {
        uint64_t tested = rule->state_masks[0] | uint64_t(rule->state_masks[1]) << 32;
        const attribute_test& test = rule->attribute_tests.at(0);
        if (test.op != '~' || test.attribute_id != attr::class_ || test.value != class_name) continue;
        if ((states & tested) != tested || (rule->condition && !rule->condition->evaluate(page))) continue;
        rules.add_rule(*rule->declarations);
    }
    if (rules.items().is_empty()) return nullptr;
    style s;
    s.display = display::block;
    element_context context(&v, &page, e, &s);
    rules.apply_to(context, s);
    // The set may be the master sheet's, which other threads read.
    return page.styles().intern_style(s);
}

bool style_bag::update_conditions(document& page) {
    bool changed = read_wanted_sheets(page);
    register_fonts(&page);
    for (const tool::handle<style_def>& rule : rules_) changed |= rule->condition && rule->condition->has_changed(page);
    for (const auto& named : style_sets_) {
        for (const auto& set : named.value) {
            changed |= set.condition && set.condition->has_changed(page);
            changed |= set.definition->update_conditions(page);
        }
    }
    return changed;
}

}  // namespace html

/*
 * Keeps what is derived from a document's style rules in step with them: a restyle scope, a
 * cascade cache and a record of changes. The scope is gathered on demand from the master bag, the
 * document's own bag and the living sets of scripts. After that it is only added to, until a
 * change of names or too many removed rules drop it and the next call of restyles() builds
 * another.
 */
#include "style/cascade_cache.h"
#include "style/restyle_scope.h"
#include "style/rule_index.h"
#include "style/style_bag.h"

namespace html {

doc_style_bag::doc_style_bag(tool::handle<const style_bag> master)
    : master_(std::move(master)), cascades_(std::make_unique<cascade_cache>()) {}

doc_style_bag::~doc_style_bag() = default;

void doc_style_bag::drop_unused_styles() {
    cascades_->clear();
    purge_styles();
}

tool::handle<const restyle_scope> doc_style_bag::restyles() {
    if (restyles_) return restyles_;
    restyles_ = new restyle_scope;
    forgotten_ = 0;
    // A lambda can't name itself, so it gets itself as an argument and can go down into sets
    // within sets.
    auto add = [&](const style_bag& bag, auto&& again) -> void {
        restyles_->add_rules(bag.rules());
        for (const auto& named : bag.style_sets_)
            for (const auto& set : named.value) again(*set.definition, again);
    };
    add(*master_, add);
    add(*this, add);
    for (const tool::handle<style_bag>& set : sets_of_scripts_.living()) add(*set, add);
    return restyles_;
}

void doc_style_bag::note_set(style_bag& set) {
    sets_of_scripts_.add(set);
    if (restyles_) restyles_->add_rules(set.rules());
}

// What has gone may stay in the scope for a while: it only makes too many elements ask again.
void doc_style_bag::rules_changed(const rule_list& came, const rule_list& went) {
    style_bag::rules_changed(came, went);
    // With rules().size() at 10, ten forgotten rules leave the scope standing and the eleventh
    // drops it.
    if ((forgotten_ += went.size()) > int(rules().size())) restyles_ = nullptr;
    if (restyles_) restyles_->add_rules(came);
    changes_.rules.push_range(came);
    changes_.rules.push_range(went);
}

// Styles that were resolved before may have used them.
void doc_style_bag::names_changed() {
    restyles_ = nullptr;
    cascades_->clear();
    changes_.names = true;
}

void doc_style_bag::definitions_changed(const tool::string& origin) {
    std::optional<tool::string>& first = changes_.defined_in;
    // The origin that sorts first is kept: "b.css" followed by "a.css" leaves "a.css".
    if (!first || origin.view() < first->view()) first = origin;
}

}  // namespace html

#include "style/cascade_cache.h"
#include "style/restyle_scope.h"
#include "style/rule_index.h"
#include "style/style_bag.h"

namespace html {

doc_style_bag::doc_style_bag(tool::handle<const style_bag> master)
    : master_(std::move(master)), cascades_(std::make_unique<cascade_cache>()) {}

doc_style_bag::~doc_style_bag() = default;

const restyle_scope& doc_style_bag::restyles() {
    if (restyles_) return *restyles_;
    restyles_ = std::make_unique<restyle_scope>();
    auto add = [&](const style_bag& bag, auto&& again) -> void {
        restyles_->add_rules(bag.rules());
        for (const auto& named : bag.style_sets_)
            for (const auto& set : named.value) again(*set.definition, again);
    };
    add(*master_, add);
    add(*this, add);
    return *restyles_;
}

void doc_style_bag::rules_changed() {
    style_bag::rules_changed();
    restyles_.reset();
}

}  // namespace html

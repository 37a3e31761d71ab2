#include "style/style_bag.h"

#include "css/media_query.h"
#include "css/mixin.h"
#include "foundation/name_registry.h"
#include "platform/application.h"
#include "style/animation/keyframes.h"
#include "style/computed_style.h"
#include "style/rule_index.h"

namespace html {

style_bag::style_bag(style_bag* parent) : parent_(parent) {}
style_bag::~style_bag() = default;

void style_bag::clear() {
    rule_counter_ = 0;
    pool_.clear();
    rules_.clear();
    style_sets_.clear();
    constants_.clear();
    mixins_.clear();
    keyframes_.clear();
    fonts_.clear();
    rules_changed();
}

void style_bag::rules_changed() {
    index_.reset();
    if (style_bag* parent = parent_.get()) parent->rules_changed();
}

// ---- The pool

tool::handle<const style> style_bag::intern_style(const style& s) { return pool_.intern(s); }

void style_bag::release_fonts() {
    for (const tool::handle<const style>& s : pool_.items()) s->font.reset();
}

// ---- Rules

void style_bag::add_rule(const tool::string& origin, tool::handle<style_def> chain,
                         tool::handle<style_prop_list> list) {
    chain->origin = origin;
    chain->sequence = ++rule_counter_;
    chain->level = level_;
    chain->declarations = std::move(list);
    rules_.push(std::move(chain));
}

void style_bag::sort_rules() {
    std::sort(rules_.begin(), rules_.end(), [](const auto& a, const auto& b) { return style_def::less(*a, *b); });
    rules_changed();
}

void style_bag::derive_from(const style_bag& other) {
    if (&other == this) return;
    rules_ = other.rules_;
    style_sets_ = other.style_sets_;
    constants_ = other.constants_;
    rule_counter_ = other.rule_counter_;
    level_ = other.level_ + 1;
    rules_changed();
}

bool style_bag::has_sheet(tool::chars url) const {
    return std::any_of(rules_.begin(), rules_.end(), [url](const auto& rule) { return rule->file == url; });
}

void style_bag::forget_sheets(const tool::string& key) {
    auto is_theirs = [&key](const tool::string& origin) { return origin.to_slice().starts_with(key); };
    rules_.remove_if([&](const auto& rule) { return is_theirs(rule->origin); });
    constants_.remove_if([&](const auto& item) { return is_theirs(item.value->origin); });
    rules_changed();
}

// ---- What sheets name

void style_bag::define_constant(const tool::string& name, tool::value v, const tool::string& origin) {
    if (constants_.find(name)) return;
    auto constant = tool::make_handle<const_def>();
    constant->name = name;
    constant->value = std::move(v);
    constant->origin = origin;
    constants_.push(name, constant);
}

tool::value style_bag::get_constant(const tool::string& name) const {
    if (const auto* own = constants_.find(name)) return (*own)->value;
    const style_bag* parent = parent_.get();
    return parent ? parent->get_constant(name) : tool::value();
}

void style_bag::define_mixin(const tool::string& name, tool::handle<mixin> m) {
    if (!mixins_.find(name)) mixins_.push(name, std::move(m));
}

tool::handle<mixin> style_bag::find_mixin(const tool::string& name) const {
    if (const auto* own = mixins_.find(name)) return *own;
    const style_bag* parent = parent_.get();
    return parent ? parent->find_mixin(name) : nullptr;
}

template <class T>
void style_bag::define(conditional_table<T>& table, const tool::string& name, conditional<T> fresh) {
    auto& known = table[name];
    // Without a condition it takes the place of all, else of those that hold only when it does.
    known.remove_if([&](const conditional<T>& old) { return !fresh.condition || old.condition == fresh.condition; });
    known.push(std::move(fresh));
}

template <class T>
tool::handle<T> style_bag::find(const conditional_table<T>& table, const tool::string& name, document* page) {
    const auto* known = table.find(name);
    for (int i = known ? known->size() - 1 : -1; i >= 0; --i) {
        const conditional<T>& candidate = (*known)[i];
        if (!candidate.condition || !page || candidate.condition->evaluate(*page)) return candidate.definition;
    }
    return nullptr;
}

void style_bag::define_keyframes(const tool::string& name, tool::handle<keyframes> k, tool::handle<media_query> c) {
    define(keyframes_, name, {std::move(k), std::move(c)});
}
tool::handle<keyframes> style_bag::find_keyframes(const tool::string& name, document* page) const {
    return find(keyframes_, name, page);
}
void style_bag::define_style_set(const tool::string& name, tool::handle<style_bag> set, tool::handle<media_query> c) {
    define(style_sets_, name, {std::move(set), std::move(c)});
    rules_changed();
}
tool::handle<style_bag> style_bag::get_style_set(const tool::string& name, document* page) const {
    return find(style_sets_, name, page);
}

void style_bag::add_font(tool::ustring family, tool::string url, tool::handle<media_query> condition) {
    fonts_.push({std::move(family), std::move(url), std::move(condition)});
}

void style_bag::register_fonts(document* page) {
    fonts_.remove_if([page](const waiting_font& font) {
        if (font.condition && (!page || !font.condition->evaluate(*page))) return false;
        gool::application::instance().register_font_asset(font.family, font.url);
        return true;
    });
}

// ---- Text marks

namespace mark_registry {

namespace {

tool::grown_names& names() {
    static tool::grown_names all;
    static const int selection = all.add("selection", "selection");
    static_cast<void>(selection);
    return all;
}

uint8_t to_mark(int index) { return index >= 0 && index < 254 ? uint8_t(index + 1) : 0; }

}  // namespace

uint8_t id_of(tool::chars name) { return to_mark(names().add(name, name)); }

tool::array<tool::string> names_of(mark_set marks) {
    tool::array<tool::string> found;
    for (int i = 1; i <= marks.count(); ++i) found.push(names().name(marks.at(i) - 1));
    return found;
}

bool set_has_name(mark_set marks, tool::chars name) {
    uint8_t mark = to_mark(names().find(name));
    return mark && marks.index_of(mark);
}

}  // namespace mark_registry

}  // namespace html

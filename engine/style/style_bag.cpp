/*
 * Gathers the rules and named definitions that sheets bring, and takes them out again by origin.
 * Rules are appended by add_rule() and stand in their order only after sort_rules() has merged
 * them in; sorted_ marks the border between the two. Constants, mixins, keyframes and child sets
 * carry an origin whose order as text decides which definition wins. Changes are announced through
 * virtual methods, and a bag inside another passes the news up as a change of names. The mark
 * registry at the end numbers the names of text marks, which add_rule() needs to notice rules
 * about first letters and lines.
 */
#include "style/style_bag.h"

#include "css/media_query.h"
#include "css/mixin.h"
#include "dom/replaced_parts.h"
#include "dom/writers.h"
#include "foundation/name_registry.h"
#include "platform/application.h"
#include "style/ancestor_names.h"
#include "style/animation/keyframes.h"
#include "style/computed_style.h"
#include "style/rule_index.h"
#include "view/own_fonts.h"

namespace html {

// The parent is held weakly: it owns its child sets through style_sets_, and a strong handle back
// would keep both alive for good.
style_bag::style_bag(style_bag* parent) : parent_(parent) {}
// Defined here because the header only declares rule_index, and the unique_ptr to it needs the
// whole type to delete it.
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
    sheets_.clear();
    // Has to fall to 0 together with rules_, or sort_rules() would start behind the end of the
    // array.
    sorted_ = 0;
    index_.reset();
    names_changed();
}

// For the bag around a set it makes no difference which rules came or went, so it only hears that
// a name now means something else. names_changed() carries that upwards from parent to parent.
void style_bag::rules_changed(const rule_list&, const rule_list&) {
    if (style_bag* parent = parent_.get()) parent->names_changed();
}

void style_bag::names_changed() {
    if (style_bag* parent = parent_.get()) parent->names_changed();
}

// ---- The pool

tool::handle<const style> style_bag::intern_style(const style& s) {
    // Purging comes first, so the style that is about to be returned can't be among those that go.
    if (pool_.wants_purge()) purge_styles();
    return pool_.intern(s);
}

void style_bag::purge_styles() {
    for (tool::handle<const style>& unused : pool_.purge()) replaced_parts::keep(std::move(unused));
}

void style_bag::release_fonts() {
    for (const tool::handle<const style>& s : pool_.items()) s->font.reset();
}

// ---- Rules

void style_bag::add_rule(const tool::string& origin, tool::handle<style_def> chain,
                         tool::handle<style_prop_list> list) {
    chain->origin = origin;
    // Counts from 1 in the order of arrival. The rule itself goes to the end of rules_, behind
    // sorted_, until sort_rules() finds its place.
    chain->sequence = ++rule_counter_;
    chain->level = level_;
    chain->declarations = std::move(list);
    // index_of() counts from 1 and answers 0 for a mark that isn't there. The flags add up over
    // all rules.
    has_first_letters_ |= chain->marks.index_of(mark_registry::first_letter()) != 0;
    has_first_lines_ |= chain->marks.index_of(mark_registry::first_line()) != 0;
    rules_.push(std::move(chain));
}

void style_bag::sort_rules() {
    auto less = [](const auto& a, const auto& b) { return style_def::less(*a, *b); };
    const auto known_end = rules_.begin() + sorted_;
    // A copy of the handles, so the merge below can write over the tail of rules_, and the index
    // and rules_changed() can still be given the new rules afterwards.
    rule_list fresh(rules_.to_slice().skip(size_t(sorted_)));
    std::sort(fresh.begin(), fresh.end(), less);
    // Most sheets come behind those that are there: only what is to stand behind them moves.
    const auto from = fresh.is_empty() ? known_end : std::upper_bound(rules_.begin(), known_end, fresh[0], less);
    // With 1 3 5 known and 2 4 fresh, "from" points at 3. 3 and 5 move out to here, and the merge
    // writes 2 3 4 5 from there on. The room fits exactly, and neither source overlaps the target.
    // Among equals the known rule stays in front, by upper_bound as well as by merge.
    rule_list behind;
    behind.resize(int(known_end - from));
    std::move(from, known_end, behind.begin());
    std::merge(std::move_iterator(behind.begin()), std::move_iterator(behind.end()), fresh.begin(), fresh.end(), from,
               less);
    sorted_ = rules_.size();
    if (index_) index_->add(fresh);
    rules_changed(fresh, {});
}

void style_bag::derive_from(const style_bag& other) {
    if (&other == this) return;
    rules_ = other.rules_;
    style_sets_ = other.style_sets_;
    constants_ = other.constants_;
    rule_counter_ = other.rule_counter_;
    // Rules that are added from now on get this level from add_rule(); those taken over keep their
    // own.
    level_ = other.level_ + 1;
    sorted_ = other.sorted_;
    index_.reset();
    names_changed();
}

bool style_bag::has_sheet(tool::chars url) const {
    return std::any_of(rules_.begin(), rules_.end(), [url](const auto& rule) { return rule->file == url; });
}

// What lies in a layer comes before the layer's own rules, and so before the layer.
int style_bag::number_of_layer(const tool::ustring& name) {
    // A layer's number is its place in layers_ plus 1. For "a.b" in an empty list, "a" is entered
    // first and gets 1; then "a.b" is inserted before it, so "a.b" is 1 and "a" becomes 2.
    const int known = layers_.index_of(name);
    if (known >= 0) return known + 1;
    const size_t dot = name.view().rfind(u'.');
    if (dot == name.view().npos) return layers_.push(name) + 1;
    const int number = number_of_layer(name.to_slice().sub(0, int(dot)));
    layers_.insert(number - 1, name);
    // Inserting moved the later layers up by one, so their rules follow. No two rules change their
    // order by this, and sorted_ stays valid. A number that is kept anywhere but in a rule of this
    // bag doesn't follow.
    for (const tool::handle<style_def>& rule : rules_) rule->layer += rule->layer >= number;
    return number;
}

void style_bag::forget_sheets(const std::function<bool(tool::chars origin)>& is_theirs) {
    ancestor_names::forget();  // searches are kept by the addresses of selectors, too
    rule_list went;
    rules_.remove_if([&](const auto& rule) {
        const bool goes = is_theirs(rule->origin);
        if (goes) went.push(rule);
        return goes;
    });
    // Counts all that are left as sorted, so sort_rules() must have run since the last add_rule().
    sorted_ = rules_.size();
    // An index that has lost more than it holds is made anew.
    if (index_ && (forgotten_ += went.size()) > rules_.size()) {
        // The losses add up over several calls: when 60 of 100 indexed rules have gone and 40 are
        // left, 60 > 40 drops the index.
        index_.reset();
        forgotten_ = 0;
    } else if (index_) {
        index_->remove(went);
    }
    if (!went.is_empty()) rules_changed({}, went);

    const auto forget_definition = [&](const auto& item) {
        const tool::string origin = item.value->origin;
        // The comma reports the definition on its way out and still answers true, so that it is
        // removed.
        return is_theirs(origin) && (definitions_changed(origin), true);
    };
    int names = constants_.remove_if(forget_definition) + mixins_.remove_if(forget_definition);
    auto forget = [&](auto& table) {
        for (int i = 0; i < table.size(); ++i)
            names += table.value_at(i).remove_if([&](const auto& one) { return is_theirs(one.origin); });
        // A name without definitions left goes too.
        table.remove_if([](const auto& item) { return item.value.is_empty(); });
    };
    forget(style_sets_), forget(keyframes_);
    sheets_.remove_if([&](const waiting_sheet& one) { return is_theirs(one.origin); });
    if (names) names_changed();
}

void style_bag::rename_sheets(const tool::dictionary<tool::string, tool::string>& keys) {
    // Needs at least one key. With "a1" becoming "b7", the origin "a1:5" turns into "b7:5"; an
    // origin that begins with no known key stays. Nothing is sorted again here, so the new keys
    // must keep the order of the old ones.
    const size_t length = size_t(keys.at(0).key.length());  // all have the same
    auto rename = [&](tool::string& origin) {
        if (const tool::string* fresh = keys.find(tool::string(origin.to_slice().sub(0, int(length)))))
            origin = *fresh + origin.to_slice().skip(length);
    };
    for (const auto& rule : rules_) rename(rule->origin);
    for (int i = 0; i < constants_.size(); ++i) rename(constants_.value_at(i)->origin);
    for (int i = 0; i < mixins_.size(); ++i) rename(mixins_.value_at(i)->origin);
    auto rename_all = [&](auto& table) {
        for (int i = 0; i < table.size(); ++i) {
            for (auto& one : table.value_at(i)) rename(one.origin);
        }
    };
    rename_all(style_sets_), rename_all(keyframes_);
    for (waiting_sheet& one : sheets_) rename(one.origin);
}

// The condition must not be null: read_wanted_sheets() evaluates it without asking.
void style_bag::put_off_sheet(const tool::string& origin, tool::handle<media_query> condition, sheet_reader read) {
    sheets_.push({origin, std::move(condition), std::move(read)});
}

bool style_bag::read_wanted_sheets(document& page) {
    // Wanted sheets leave sheets_ before any of them is read, because reading may add to that
    // array. What is put off meanwhile waits for the next call.
    tool::array<waiting_sheet> wanted;
    sheets_.remove_if([&](const waiting_sheet& one) {
        const bool holds = one.condition->evaluate(page);
        if (holds) wanted.push(one);
        return holds;
    });
    for (const waiting_sheet& one : wanted) one.read(*this, page, one.origin);  // which may put off others
    return !wanted.is_empty();
}

// ---- What sheets name

template <class T>
bool style_bag::define_first(tool::dictionary<tool::string, tool::handle<T>>& table, const tool::string& name,
                             tool::handle<T> fresh) {
    const tool::handle<T>* known = table.find(name);
    // The lowest origin wins, whenever it arrives: "a" replaces "b", while "b" or "c" doesn't.
    // Origins are compared as text, where "10" comes before "9". The definition needs its origin
    // before it gets here.
    if (known && (*known)->origin.view() <= fresh->origin.view()) return false;
    // Copied, since the handle is given away in the next step.
    const tool::string origin = fresh->origin;
    table.set(name, std::move(fresh));
    definitions_changed(origin);
    return true;
}

void style_bag::define_constant(const tool::string& name, tool::value v, const tool::string& origin) {
    auto constant = tool::make_handle<const_def>();
    constant->name = name;
    constant->value = std::move(v);
    constant->origin = origin;
    if (define_first(constants_, name, constant)) names_changed();
}

tool::value style_bag::get_constant(const tool::string& name) const {
    if (const auto* own = constants_.find(name)) return (*own)->value;
    const style_bag* parent = parent_.get();
    return parent ? parent->get_constant(name) : tool::value();
}

void style_bag::define_mixin(const tool::string& name, tool::handle<mixin> m) {
    define_first(mixins_, name, std::move(m));
}

tool::handle<mixin> style_bag::find_mixin(const tool::string& name) const {
    if (const auto* own = mixins_.find(name)) return *own;
    const style_bag* parent = parent_.get();
    return parent ? parent->find_mixin(name) : nullptr;
}

template <class T>
void style_bag::define(conditional_table<T>& table, const tool::string& name, conditional<T> fresh) {
    auto& known = table[name];
    // In the order of the sheets. One takes the place of those from the same sheet that hold only when it does.
    known.remove_if([&](const conditional<T>& old) {
        // A fresh definition without a condition replaces all of its sheet's earlier ones. One
        // with a condition leaves the unconditional one in place, to fall back on when the
        // condition fails.
        return old.origin == fresh.origin && (!fresh.condition || old.condition == fresh.condition);
    });
    // Goes behind those of the same origin: with a b b c known, a fresh b lands at 3, before c.
    // find() relies on this order.
    int at = known.size();
    while (at && known[at - 1].origin.view() > fresh.origin.view()) --at;
    known.insert(at, std::move(fresh));
}

template <class T>
tool::handle<T> style_bag::find(const conditional_table<T>& table, const tool::string& name, document* page,
                                const auto& is_meant) {
    const auto* known = table.find(name);
    // From the back, so the latest definition that holds and is meant wins. One that is turned
    // down gives way to an earlier one.
    for (int i = known ? known->size() - 1 : -1; i >= 0; --i) {
        const conditional<T>& candidate = (*known)[i];
        const bool holds = !candidate.condition || !page || candidate.condition->evaluate(*page);
        if (holds && is_meant(*candidate.definition)) return candidate.definition;
    }
    return nullptr;
}

void style_bag::define_keyframes(const tool::string& name, tool::handle<keyframes> k, const tool::string& origin,
                                 tool::handle<media_query> c) {
    define(keyframes_, name, {std::move(k), origin, std::move(c)});
    names_changed();
}
tool::handle<keyframes> style_bag::find_keyframes(const tool::string& name, document* page,
                                                  const element* moved) const {
    // Keyframes with a "within" count only for elements that is_in_text() accepts; when no element
    // is given, they all do.
    return find(keyframes_, name, page,
                [moved](const keyframes& k) { return !moved || !k.within || is_in_text(moved, k.within); });
}
void style_bag::define_style_set(const tool::string& name, tool::handle<style_bag> set, const tool::string& origin,
                                 tool::handle<media_query> c) {
    define(style_sets_, name, {std::move(set), origin, std::move(c)});
    names_changed();
}
tool::handle<style_bag> style_bag::get_style_set(const tool::string& name, document* page, tool::chars sheet) const {
    // A set belongs to an address if one of its rules comes from that file, so a set without rules
    // isn't found by address.
    return find(style_sets_, name, page,
                [sheet](const style_bag& set) { return sheet.is_empty() || set.has_sheet(sheet); });
}

void style_bag::add_font(tool::ustring family, tool::string url, tool::handle<media_query> condition) {
    fonts_.push({std::move(family), std::move(url), std::move(condition)});
    names_changed();  // text that is shown may wait for it
}

void style_bag::register_fonts(document* page) {
    fonts_.remove_if([page](const waiting_font& font) {
        // False keeps the font waiting. Without a document a condition can't be asked, so only
        // fonts without one are registered then. Registered fonts leave the list and aren't
        // registered again.
        if (font.condition && (!page || !font.condition->evaluate(*page))) return false;
        const tool::ustring name = page ? own_name_of_font(*page, font.family) : font.family;
        gool::application::instance().register_font_asset(name, font.url);
        return true;
    });
}

// ---- Text marks

namespace mark_registry {

namespace {

tool::grown_names& names() {
    static tool::grown_names all;
    // Added before any other name, which gives it index 0 and so mark 1. The other marks depend on
    // the order in which names are first used.
    static const int selection = all.add("selection", "selection");
    static_cast<void>(selection);
    return all;
}

// Index 0 becomes 1 and 253 becomes 254; 254 and anything negative become 0, which stands for no
// mark.
uint8_t to_mark(int index) { return index >= 0 && index < 254 ? uint8_t(index + 1) : 0; }

}  // namespace

uint8_t first_letter() {
    static const uint8_t id = id_of("first-letter");
    return id;
}

uint8_t first_line() {
    static const uint8_t id = id_of("first-line");
    return id;
}

uint8_t small_capital() {
    static const uint8_t id = id_of("small-capital");
    return id;
}

uint8_t unseen() {
    static const uint8_t id = id_of("unseen");
    return id;
}

uint8_t id_of(tool::chars name) { return to_mark(names().add(name, name)); }

tool::array<tool::string> names_of(mark_set marks) {
    tool::array<tool::string> found;
    // Marks in a set are counted from 1, and the subtraction undoes to_mark(): mark 1 is the name
    // at index 0.
    for (int i = 1; i <= marks.count(); ++i) found.push(names().name(marks.at(i) - 1));
    return found;
}

bool set_has_name(mark_set marks, tool::chars name) {
    // Only looks the name up, where id_of() would add it: asking for an unknown name uses up none
    // of the 254 marks.
    uint8_t mark = to_mark(names().find(name));
    return mark && marks.index_of(mark);
}

}  // namespace mark_registry

}  // namespace html

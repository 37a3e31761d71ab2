#include "style/style_computation.h"

#include "css/css_parser.h"
#include "dom/element_extras.h"
#include "style/cascade_cache.h"
#include "style/evaluation_context.h"
#include "style/matched_rules.h"
#include "style/presentational_attributes.h"
#include "style/style_adjustments.h"
#include "style/style_bag.h"
#include "style/style_codes.h"
#include "style/tag_defaults.h"
#include "style/view_facts.h"

namespace html {

namespace {

// What the document, its sets and the sets of enclosing elements say. They come after the master sheet.
void collect_document_rules(document& page, element& e, matched_rules& master, const style& parent,
                            bool with_document_rules, matched_rules& out) {
    doc_style_bag& sheets = page.styles();
    style_set_holder* holder = e.get_style_set();
    out.style_set = master.style_set;
    if (holder && !holder->important) collect_enclosing_set_rules(page, e, holder, out);
    if (with_document_rules) {
        bool isolated = !master.style_set.is_empty() && master.content_isolate == content_isolate::isolate;
        sheets.collect_matching_rules(page, e, out, nullptr, isolated);
    }
    if (!out.style_set.is_empty()) sheets.collect_style_set_rules(page, e, out, out.style_set);

    int appearance = out.appearance ? out.appearance : parent.appearance.or_default();
    // A set of the master sheet, given by that sheet, by an element around it, or by the page.
    const bool is_masters_choice = master.style_set == out.style_set;
    if (!out.style_set.is_empty() && !sheets.get_style_set(out.style_set, &page) &&
        (is_masters_choice || sheets.master().get_style_set(out.style_set, &page))) {
        bool use_base = is_masters_choice && appearance == appearance::none && !master.style_set_base.is_empty();
        tool::string set = use_base ? master.style_set_base : out.style_set;
        sheets.master().collect_style_set_rules(page, e, master, set);
    }
    if (holder && holder->important) collect_enclosing_set_rules(page, e, holder, out);
    master.resets_appearance = appearance == appearance::none && !out.style_set.is_empty();
}

// What layout has put around the loose text of another element. No selector means it.
bool is_around_others_text(const element& e) {
    return !e.parent() && e.has_children() && e.children().front()->parent() != &e;
}

// A picture that "content" shows, and what stands around several. What pages say of all elements, or of pictures, would
// put another one in its place, and so on.
bool is_shown_by_content(const element& e) {
    const element* top = &e;
    while (top->is_synthetic() && top->parent()) top = top->parent();
    return !top->pseudo_kind() && top->extras_if_any() && top->extras_if_any()->made_for.get();
}

// People paste into a stranger's page by the engine's own menu: they read there what the engine says.
bool is_apart_from_page(const element& e) {
    const document* page = e.written_by.is_built_in ? e.get_document() : nullptr;
    return page && page->written_by.made_in == authorship::page::apart;
}

bool has_changeable_look(const element& e) {
    if (e.tag != tag::input) return e.tag == tag::button || e.tag == tag::select || e.tag == tag::textarea;
    const tool::wchars type = e.get_attribute(attr::type);
    return type != u"checkbox" && type != u"radio" && type != u"switch";
}

// Whether a page gives its fields and buttons borders or backgrounds of its own.
bool changes_look(const style_prop_list& list) {
    auto changes = [](const declaration& d) {
        using id = css_property_id;
        return (d.property >= int(id::border) && d.property <= int(id::border_width) &&
                d.property != int(id::border_collapse)) ||
               d.property == int(id::background) || d.property == int(id::background_color) ||
               d.property == int(id::background_image);
    };
    return std::any_of(list.declarations.begin(), list.declarations.end(), changes);
}

tool::handle<style_prop_list> read_declarations(tool::wchars text) {
    tool::handle<style_prop_list> list = new style_prop_list;
    parse_style_declarations(*list, nullptr, {}, text);
    return list;
}

bool has_look_of_page(const element& e, const matched_rules& of_document) {
    if (!has_changeable_look(e)) return false;
    if (const style_prop_list* own = e.runtime_style(); own && changes_look(*own)) return true;
    return std::ranges::any_of(of_document.items(), [](const matched_rules::item& item) {
        const auto* rule = tool::as<style_def>(item.holder);
        return rule && changes_look(*rule->declarations);
    });
}

// Whether a page's rule speaks of what is chosen. Who names a button by a class has one look for it, whatever its
// state.
bool is_about_chosen(const style_def& c, const element& e) {
    constexpr uint64_t chosen = element_state::checked | element_state::mixed | element_state::current;
    if ((c.state_masks[0] | uint64_t(c.state_masks[1]) << 32) & chosen) return true;
    auto names_it = [&](const attribute_test& test) {
        return test.attribute_id == attr::checked || test.attribute_id == attr::selected ||
               (test.attribute_id == attr::class_ && e.tag != tag::input);
    };
    if (std::ranges::any_of(c.attribute_tests, names_it) || (!c.id.is_empty() && e.tag != tag::input)) return true;
    return std::ranges::any_of(c.selector_tests, [&](const selector_test& test) {
        return std::ranges::any_of(test.selectors, [&](const auto& one) { return is_about_chosen(*one, e); });
    });
}

// What people have chosen stands out, also where a page gives all buttons, options or fields a look of its own: what
// the built-in sheet says of states comes once more, after that.
void keep_chosen_visible(const element& e, int built_in, bool is_restyled, matched_rules& rules) {
    if (!e.stored_state().has(element_state::checked | element_state::mixed)) return;
    const tool::array<matched_rules::item> all(rules.items());
    for (const matched_rules::item& item : all.to_slice().skip(size_t(built_in))) {
        if (const auto* rule = tool::as<style_def>(item.holder); rule && is_about_chosen(*rule, e)) return;
    }
    for (const matched_rules::item& item : all.to_slice().sub_range(0, built_in)) {
        const auto* rule = tool::as<style_def>(item.holder);
        if (rule && (rule->state_masks[0] || rule->state_masks[1])) rules.add_rule(*rule);
    }
    // The page may give all buttons the very colours of those that are down.
    static const tool::handle<style_prop_list> pressed =
        read_declarations(u"box-shadow: inset 0 2dip 5dip rgba(0, 0, 0, .6)");
    if (e.tag == tag::button && is_restyled) rules.add_rule(*pressed);
}

// All that applies to the element but its own style. The answer has to outlive the rules: it holds its attributes.
tool::handle<const style_prop_list> collect_rules(document& page, element& e, const style& parent,
                                                  bool with_document_rules, matched_rules& rules) {
    rules.add_inherited(parent);
    if (const style_prop_list* defaults = default_style_of(e.tag, page.is_svg_document())) rules.add_rule(*defaults);
    rules.style_set_base = {};
    if (e.is_fragment() || is_around_others_text(e)) return nullptr;
    tool::handle<const style_prop_list> attributes;
    if (tool::handle<style_prop_list> list = presentational_style(e, page)) {
        attributes = page.styles().cascades().intern(*list);
        rules.add_rule(*attributes);
    }
    page.styles().master().collect_matching_rules(page, e, rules);
    if (is_shown_by_content(e)) return attributes;
    if (is_apart_from_page(e)) {
        page.styles().master().collect_style_set_rules(page, e, rules, tool::string(rules.style_set));
        return attributes;
    }
    matched_rules of_document;
    collect_document_rules(page, e, rules, parent, with_document_rules, of_document);
    const bool is_restyled = has_look_of_page(e, of_document);
    // Then they have square corners, as on the web, unless the page rounds them itself.
    static const tool::handle<style_prop_list> plain = read_declarations(u"border-radius: 0");
    if (is_restyled) rules.add_rule(*plain);
    if (e.has_attribute(attr::hidden)) {
        // Whatever the built-in sheets say of a control; pages may show it.
        static const tool::handle<style_prop_list> unseen = read_declarations(u"display: none");
        rules.add_rule(*unseen);
    }
    const int built_in = int(rules.items().size());
    rules.merge(of_document);
    if (!of_document.items().is_empty()) keep_chosen_visible(e, built_in, is_restyled, rules);
    return attributes;
}

tool::handle<const style> style_above(view& v, const element& e) {
    element* above = e.style_parent();
    const bool begins_anew = above && !above->written_by.is_built_in && is_apart_from_page(e);
    return above && !begins_anew ? (above->used_style(v), above->used_style_handle()) : root_style(v);
}

}  // namespace

tool::handle<const style> compute_style(view& v, document& page, element& e, bool with_document_rules) {
    element* above = e.style_parent();
    tool::handle<const style> parent = style_above(v, e);
    cascade_cache& known = page.styles().cascades();

    if (page.style_attributes_are_runtime) e.adopt_style_attribute();  // it matters to what others say of fields
    matched_rules rules;
    tool::handle<const style_prop_list> attributes = collect_rules(page, e, *parent, with_document_rules, rules);
    tool::handle<const style_prop_list> own = e.runtime_style();
    const bool is_edited = own && e.runtime_style()->is_edited;
    if (own && !is_edited) own = known.intern(*own);
    if (own) rules.add_rule(*own);
    const element_extras* extras = e.extras_if_any();
    const named_value_list* variables = extras && !extras->variables.is_empty() ? &extras->variables : nullptr;

    // An animation writes a new style with each step: nobody else will have that parent.
    bool shareable =
        !is_edited && !variables && !e.is_view_root() && !parent->animated && cascade_cache::is_shareable(e, rules);
    if (shareable) {
        if (const cascade_cache::resolved* same = known.find(v, e.tag, rules)) {
            if (same->took_box && above) above->set_flag(element::box_inherited, true);
            return same->result;
        }
    }

    tool::handle<style> fresh = new style;
    element_context context(&v, &page, e, fresh.get());
    rules.apply_variables_to(context, *fresh, variables);
    rules.apply_to(context, *fresh);
    adjust_style(e, *fresh);
    if (rules.resets_appearance) fresh->appearance = {};
    // All other expressions are kept; this one is resolved now, and may ask for the element's attributes or states.
    const size_v &size = fresh->font_size, bounds[] = {size.min_bound(), size.max_bound()};
    if (size.expression() || bounds[0].expression() || bounds[1].expression()) shareable = false;
    bool took_box = fresh->inherit_from(v, e, *parent);
    if (took_box && above) above->set_flag(element::box_inherited, true);
    if (above && above->tag == tag::svg) fresh->zoom = 1;  // a drawing is enlarged as a whole

    if (is_edited) return fresh;
    tool::handle<const style> pooled = page.styles().intern_style(*fresh);
    if (shareable) known.add(e.tag, rules, {pooled, took_box});
    return pooled;
}

tool::array<int> important_properties(view& v, document& page, element& e) {
    matched_rules rules;
    tool::handle<const style> parent = style_above(v, e);
    tool::handle<const style_prop_list> attributes = collect_rules(page, e, *parent, true, rules);
    if (const style_prop_map* own = e.runtime_style()) rules.add_rule(*own);
    tool::array<int> all;
    for (const matched_rules::item& item : rules.items()) {
        if (!item.holder->has_important()) continue;
        const auto* rule = tool::as<style_def>(item.holder);
        const auto* list = rule ? rule->declarations.get() : tool::as<style_prop_list>(item.holder);
        if (!list) continue;
        for (const declaration& d : list->important_declarations) all.push(d.property);
    }
    return all;
}

tool::value element::used_style_value(html::view& v) { return used_style(v).definition(); }

tool::value element::matched_rules_value(html::view& v) {
    tool::array<tool::value> all;
    if (html::document* page = get_document()) {
        matched_rules rules;
        tool::handle<const style> parent = style_above(v, *this);
        tool::handle<const style_prop_list> attributes = collect_rules(*page, *this, *parent, true, rules);
        if (const style_prop_map* own = runtime_style()) rules.add_rule(*own);
        for (const matched_rules::item& item : rules.items()) {
            if (item.holder != parent.get()) all.push(item.holder->definition());
        }
    }
    return tool::value::make_array(all);
}

}  // namespace html

// The style sets that elements name in their "styleset" attributes.
#include "dom/document.h"
#include "dom/early_files.h"
#include "dom/element_extras.h"
#include "dom/writers.h"
#include "foundation/debug_output.h"
#include "foundation/text_format.h"
#include "style/matched_rules.h"
#include "style/style_bag.h"

namespace html {

namespace {

// The element whose attribute it is, if anybody may have written that; else the page.
element& named_by(document& page, element& e, const style_set_holder& holder) {
    element* at = &e;
    while (at->parent() && !(at->extras_if_any() && at->extras_if_any()->style_set == &holder)) at = at->parent();
    return !holder.url.is_empty() && is_from_anybody(*at, attr::styleset) ? *at : page;
}

// From the sheet at its address, which counts for the page then, with all that is in it. Of one that a text names, only
// the set does, and only there.
tool::handle<style_bag> read_set(document& page, element& by, const style_set_holder& wanted) {
    const auto apart = &by == &page ? tool::handle<style_bag>() : tool::make_handle<style_bag>();
    style_bag& sheets = apart ? *apart : page.styles();
    const bool is_there = page.load_style_sheet(wanted.url, &by, apart.get());
    tool::handle<style_bag> found = sheets.get_style_set(wanted.name, &page, wanted.url);
    if (!found) found = sheets.get_style_set(wanted.name, &page);  // it imports that, or its server has led on
    if (!found) {
        debug_printf(debug_subsystem::css, debug_severity::rejected,
                     is_there ? "@set %s not found in %s\n" : "failed to load set %s from %s\n", wanted.name,
                     wanted.url);
        found = new style_bag(&page.styles());
    }
    if (apart) page.styles().note_set(*found);
    return found;
}

// Null while a server still has it. What can't be had is empty, and asked for once.
style_bag* bag_of(document& page, element& e, style_set_holder& holder) {
    if (holder.bag) return holder.bag.get();
    element& by = named_by(page, e, holder);
    doc_style_bag& sheets = page.styles();
    if (&by == &page && (holder.bag = sheets.get_style_set(holder.name, &page, holder.url))) return holder.bag.get();
    if (holder.url.is_empty()) {
        debug_printf(debug_subsystem::css, debug_severity::rejected, "local @set %s not found\n", holder.name);
        return (holder.bag = new style_bag(&sheets)).get();
    }
    const tool::string known_as = tool::format("%d %s#%s", int(asker_of(by)), holder.url, holder.name);
    if (const auto* known = sheets.sets_by_address.find(known_as)) return (holder.bag = *known).get();
    const auto arrived = [page = tool::weak_handle<document>(&page), known_as](request&) {
        const tool::handle<document> shown = page.lock();
        if (shown && shown->styles().sets_by_address.remove(known_as)) shown->restyle_all();
    };
    if (page.early().ask(by, holder.url, request::data_type::style, arrived)) {
        sheets.sets_by_address.set(known_as, nullptr);
        return nullptr;
    }
    holder.bag = read_set(page, by, holder);
    sheets.sets_by_address.set(known_as, holder.bag);
    return holder.bag.get();
}

}  // namespace

// Also one of the page around the frame.
style_set_holder* element::get_style_set() const {
    const element* e = this;
    while (e && !(e->extras_ && e->extras_->style_set && !is_of_other_page(*e))) e = e->parent();
    return e ? e->extras_->style_set.get() : nullptr;
}

style_set_holder* element::set_style_set(tool::string name, tool::string url, bool important) {
    tool::handle<style_set_holder>& own = extras().style_set;
    if (own && own->name == name && own->url == url && own->important == important) return own.get();
    own = new style_set_holder;
    own->name = std::move(name), own->url = std::move(url), own->important = important;
    return own.get();
}

style_bag* element::get_style_bag() const {
    document* page = get_document();
    return page ? &page->styles() : nullptr;
}

int collect_enclosing_set_rules(document& page, element& e, style_set_holder* holder, matched_rules& out) {
    struct scoped_set {
        style_bag* bag;
        const element* root;
    };
    tool::array<scoped_set> sets;
    const element* above = e.parent();
    while (holder && above) {
        style_bag* bag = bag_of(page, e, *holder);
        // An element below its set's own has the same holder; the outermost of them is the scope.
        const element* root = &e;
        for (style_set_holder* other; above; root = above, above = above->parent()) {
            other = above->get_style_set();
            if (!other || (other != holder && other->bag.get() != bag)) break;
        }
        if (bag) sets.push({bag, root});
        holder = above ? above->get_style_set() : nullptr;
    }
    for (int i = sets.size(); i-- > 0;) sets[i].bag->collect_matching_rules(page, e, out, sets[i].root);
    return sets.size();
}

}  // namespace html

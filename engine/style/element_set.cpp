// The style sets that elements name in their "styleset" attributes.
#include "dom/document.h"
#include "dom/early_files.h"
#include "dom/element_extras.h"
#include "dom/writers.h"
#include "foundation/debug_output.h"
#include "style/matched_rules.h"
#include "style/style_bag.h"

namespace html {

namespace {

// Its address stands in the markup of that element, or in the page's.
element& named_by(element& e, const style_set_holder& holder) {
    element* at = &e;
    while (at->parent() && !(at->extras_if_any() && at->extras_if_any()->style_set == &holder)) at = at->parent();
    return *at;
}

// Loads the sheet that defines the set on first use; null while a server still has it. A set that can't be had is
// entered empty, so that it is asked for, and complained about, once.
style_bag* bag_of(document& page, element& e, style_set_holder& holder) {
    if (holder.bag) return holder.bag.get();
    // The sheet that a text names is none of the page's: only the set in it counts, and only there.
    element& by = named_by(e, holder);
    const bool is_anybodys = !holder.url.is_empty() && is_from_anybody(by, attr::styleset);
    if (!is_anybodys && (holder.bag = page.styles().get_style_set(holder.name, &page))) return holder.bag.get();
    const auto arrived = [page = tool::weak_handle<document>(&page), is_anybodys](request& r) {
        const tool::handle<document> shown = page.lock();
        const bool is_done = is_anybodys || r.get_progress() != request::progress::succeeded;
        if (shown && (is_done || shown->load_style_sheet(r.url))) shown->restyle_all();
    };
    if (page.early().ask(by, holder.url, request::data_type::style, arrived)) return nullptr;
    if (is_anybodys) {
        const auto apart = tool::make_handle<style_bag>();
        page.load_style_sheet(holder.url, &by, apart.get());
        if (!(holder.bag = apart->get_style_set(holder.name, nullptr))) holder.bag = new style_bag(&page.styles());
        page.styles().note_set(*holder.bag);
        return holder.bag.get();
    }
    if (holder.url.is_empty()) {
        debug_printf(debug_subsystem::css, debug_severity::rejected, "local @set %s not found\n", holder.name);
    } else if (!page.load_style_sheet(holder.url, &by)) {
        debug_printf(debug_subsystem::css, debug_severity::rejected, "failed to load set %s from %s\n", holder.name,
                     holder.url);
    } else if (!(holder.bag = page.styles().get_style_set(holder.name, &page))) {
        debug_printf(debug_subsystem::css, debug_severity::rejected, "@set %s not found in %s\n", holder.name,
                     holder.url);
    }
    if (!holder.bag) {
        holder.bag = new style_bag(&page.styles());
        if (!holder.url.is_empty()) page.styles().define_style_set(holder.name, holder.bag);
    }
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

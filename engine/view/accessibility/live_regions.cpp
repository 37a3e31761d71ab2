/*
 * Finds out what a change has added to the live regions. take_news looks for the region around the
 * change, read_new reads what known_ doesn't hold yet and then records all that is visible, and
 * is_known compares a node's text with what was recorded. Reading has to come before recording, or
 * nothing would be new.
 */
#include "view/accessibility/live_regions.h"

#include "dom/document.h"
#include "view/accessibility/names.h"
#include "view/accessibility/states.h"
#include "view/view.h"

namespace html::accessibility {

namespace {

element* region_around(element& changed) {
    // The nearest setting decides: an inner off silences its part of a region that speaks.
    element* region = &changed;
    while (region && !live_setting_of(*region)) region = region->parent();
    return region && *live_setting_of(*region) != live::off ? region : nullptr;
}

// A picture says its text; what has content is known by that.
tool::ustring said_by(const node& n) {
    const element* e = n.as_element();
    return e ? e->get_attribute(attr::alt) : tool::ustring(n.chars());
}

}  // namespace

bool live_regions::is_known(const node& n) const {
    const auto found = known_.find(&n);
    if (found == known_.end()) return false;
    const said_part& part = found->second;
    // The key is only an address, which a later element may get again; the weak handle tells the
    // two apart.
    return (n.is_element() ? part.whole.get() == &n : part.text == &n) && part.said == said_by(n);
}

void live_regions::know(node& n) {
    element* e = n.as_element();
    known_[&n] = {e, e ? nullptr : &n, said_by(n)};
}

void live_regions::know_all(view& v, element& region) {
    know(region);
    for (const tool::handle<node>& child : region.children()) {
        element* inner = child->as_element();
        if (inner)
            inner->is_visible(v) ? know_all(v, *inner) : forget(*inner);
        else if (child->is_text())
            know(*child);
    }
}

void live_regions::forget(const element& hidden) {
    known_.erase(&hidden);
    for (const tool::handle<node>& child : hidden.children()) {
        if (const element* inner = child->as_element())
            forget(*inner);
        else
            known_.erase(child.get());
    }
}

tool::ustring live_regions::read_new(view& v, element& region) {
    // Forgotten while hidden, so that its content is new when it shows again.
    if (!region.is_visible_up_to(v)) return forget(region), tool::ustring();
    // Elements with children are entered however well known, unless they are off, for news may lie
    // deeper; texts and childless elements are passed over once known.
    const tool::ustring fresh = text_in(v, region, [&](const node& n) {
        const element* e = n.as_element();
        return e && e->has_children() ? live_setting_of(*e) != live::off : !is_known(n);
    });
    know_all(v, region);
    return fresh.is_empty() || !is_read_whole(region) ? fresh : text_in(v, region);
}

tool::ustring live_regions::take_news(view& v, element& changed) {
    document* page = changed.get_document();
    if (!page) return {};
    const bool is_new_page = !is_known(*page);
    // Nobody comes to a window that only shows up in a corner.
    const bool is_reminder = v.kind() == window_kind::popup;
    element* const around = region_around(changed);
    tool::ustring news = around ? read_new(v, *around) : tool::ustring();
    if (around && !is_new_page) return news;
    // Regions that have come are silent until something happens in them. Warnings are news themselves.
    know(*page);
    element& met = is_new_page ? *page : changed;
    for (const tool::handle<element>& region :
         met.select_all(u"[aria-live], [role=log], [role=status], [role=alert]")) {
        if (is_known(*region)) continue;
        // Called even where the result is dropped, since it also records what the region holds
        // now.
        const tool::ustring text = read_new(v, *region);
        // On a page met before, or in a popup, only assertive regions get past here.
        if ((is_new_page && !is_reminder) || live_setting_of(*region) != live::assertive || text.is_empty()) continue;
        if (!news.is_empty()) news += u" ";
        news += text;
    }
    return news;
}

void live_regions::forget_gone() {
    std::erase_if(known_, [](const auto& one) {
        const said_part& part = one.second;
        const element* e = part.whole.get();
        // An element that has been destroyed leaves both handles empty. Texts are held strongly,
        // so this is what lets removed ones go.
        return !(e ? e->is_connected() : part.text && part.text->is_connected());
    });
}

}  // namespace html::accessibility

// What elements work out for others from their attributes, their neighbours and their style.
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "style/ancestor_names.h"
#include "style/computed_style.h"
#include "style/counters.h"
#include "style/restyle_scope.h"

namespace html {

void element::morph(int new_tag, html::view* v) {
    if (std::exchange(tag, new_tag) == new_tag) return;
    ancestor_names::forget();
    drop_layout(v);
    if (!v) return reset_subtree_style();
    // What selectors ask of its neighbours and its content may have another answer, too.
    if (element* above = parent()) {
        restyle_scope::places_changed(*v, *above, 0);
        restyle_scope::neighbours_changed(*v, *above, 0, true);
    }
    reset_subtree_style();
    request_restyle(*v, *this);
    request_full_relayout(*v, *this);
}

bool element::resolve_resource_url(int attribute, tool::string& url) const {
    url = get_url_attribute(attribute);
    if (!url.is_empty()) return true;
    const tool::value* declared = used_style().custom_properties.find(attribute);
    if (!declared) return false;
    url = declared->to_string_utf8();
    // Style sheets have resolved the addresses that they mark as such.
    if (declared->is_string() && declared->units() != tool::value::url) url = tool::url::combine(base_url(), url);
    return !url.is_empty();
}

// Counts back to an item with a number of its own, or to where the list is interrupted.
int element::list_item_ordinal() const {
    const element* list = parent();
    if (!list) return 0;
    if (extras_ && extras_->list_number) return *extras_->list_number;
    const int type = used_style().list_style_type.or_default();
    int step = 1, distance = 0;
    const int first = first_list_number(*list, step);
    for (const element* item = this; item; item = item->prev_element(), distance += step) {
        const style& s = item->used_style();
        if (s.display != display::list_item || s.list_style_type.or_default() != type) break;
        if (item->has_attribute(attr::value)) return item->attributes_.get_int(attr::value, 0) + distance;
    }
    return first - step + distance;
}

element* element::get_for_target() {
    html::document* page = get_document();
    const tool::ustring &selector = get_attribute(attr::for_), &context = get_attribute(attr::at);
    if (!page || selector.is_empty() || is_in_editor(*this)) return this;
    element* top = context.is_empty() ? page : find_meant(*this, *page, context);
    element* found = top ? find_meant(*this, *top, selector) : nullptr;
    return found ? found : this;
}

}  // namespace html

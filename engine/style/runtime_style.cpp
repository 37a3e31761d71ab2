// The declarations of one element alone, from its "style" attribute, scripts and the host, and its variables.
#include "css/css_parser.h"
#include "css/program_declarations.h"
#include "dom/document.h"
#include "dom/given_markup.h"
#include "dom/search_border.h"
#include "style/evaluation_context.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

style_prop_map* element::runtime_style() const { return extras_ ? extras_->runtime_style.get() : nullptr; }

bool element::adopt_style_attribute() {
    const bool is_taken = is_taken_from_stranger(*this);
    if (is_taken && runtime_style()) leave_out_foreign_programs(*runtime_style());
    const attribute_item* text = attributes_.find(attr::style);
    if (!text) return false;
    tool::handle<style_prop_map> own = new style_prop_map;
    html::document* page = get_document();
    const bool is_whole = parse_style_declarations(*own, page, page ? page->resolution_url().source : tool::string(),
                                                   text->value, text->form == written_in_page && !is_taken);
    if (is_whole) own->keep_whole_text(text->value);
    extras().runtime_style = own;
    attributes_.remove(attr::style);
    return true;
}

bool element::edit_runtime_style(html::view* v, const std::function<bool(style_prop_map&)>& edit,
                                 bool only_if_present) {
    bool adopted = adopt_style_attribute();
    if (!runtime_style()) {
        if (only_if_present) return adopted;
        extras().runtime_style = new style_prop_map;
    }
    tool::handle<style_prop_map> own = runtime_style();
    if (!edit(*own)) return false;
    own->is_edited = true;
    invalidate_style(v);
    return true;
}

bool element::set_variable(html::view* v, int name, tool::value new_value) {
    if (!extras().variables.set(name, std::move(new_value))) return false;
    // Whatever refers to the variable may lie below.
    reset_subtree_style();
    if (v) v->request_restyle(*this);
    return true;
}

bool element::get_variable(element_context& context, int name, tool::value& out, const style* being_computed) {
    auto take = [&](const tool::value* found) {
        if (found) out = *found;
        return found != nullptr;
    };
    auto take_from = [&](const style& s) { return s.variables && take(s.variables->list.find(name)); };
    html::view* v = context.view();
    for (element* e = this; e; e = variables_above(*e)) {
        for (ctl* c = e->behaviors(); c; c = c->next.get()) {
            if (v && c->get_variable(*v, *e, name, out)) return true;
        }
        if (e->extras_ && take(e->extras_->variables.find(name))) return true;
        // Outside of a page, nothing but its declarations tells how it looks.
        if (const style_prop_map* own = e->is_connected() ? nullptr : e->runtime_style();
            own && (take(own->important_variables.find(name)) || take(own->variables.find(name))))
            return true;
        if (e == this && being_computed && take_from(*being_computed)) return true;
        if (e->has_flag(resolving_style)) continue;  // it still has the old one
        if (take_from(e == this || !v ? e->used_style() : e->used_style(*v))) return true;
    }
    return false;
}

}  // namespace html

// The declarations of one element alone, from its "style" attribute, scripts and the host, and its variables.
#include "css/css_parser.h"
#include "css/program_declarations.h"
#include "dom/behavior_questions.h"
#include "dom/document.h"
#include "dom/edited_text.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "dom/writers.h"
#include "style/evaluation_context.h"

namespace html {

style_prop_map* element::runtime_style() const { return extras_ ? extras_->runtime_style.get() : nullptr; }

namespace {

// By the attribute, which elements have until they are shown, or by what it has become.
tool::handle<style_prop_map> declared_by(const element& e) {
    const attribute_item* text = e.attributes().find(attr::style);
    tool::handle<style_prop_map> own = text ? new style_prop_map : e.runtime_style();
    if (text) own->read(e.get_document(), e.base_url(), text->value);
    if (own && !(text ? is_of_page(e, *text) : !is_of_other_page(e))) own->leave_out_foreign_programs();
    if (text && !is_quoted(e) && is_from_anybody(e, attr::style)) leave_out_behaviors(*own);
    return own;
}

}  // namespace

bool element::adopt_style_attribute() {
    if (!runtime_style() && !attributes_.has(attr::style)) return false;
    extras().runtime_style = declared_by(*this);
    return attributes_.remove(attr::style);
}

tool::ustring element::style_text_to_save() const {
    const tool::handle<style_prop_map> own = declared_by(*this);
    return own ? own->to_css_text() : tool::ustring();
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
    if (v) request_restyle(*v, *this);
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
        if (v && e->behaviors() && ask_for_variable(*v, *e, name, out)) return true;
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

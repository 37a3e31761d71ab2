// What a drop-down consists of, and what its caption shows.
#include "controls/lists/drop_down.h"
#include "controls/lists/options.h"
#include "dom/document.h"
#include "dom/markup.h"
#include "dom/writers.h"
#include "foundation/text_convert.h"
#include "foundation/text_format.h"
#include "graphics/font.h"
#include "layout/used_sizes.h"
#include "style/computed_style.h"
#include "style/style_codes.h"
#include "view/view.h"

namespace html::behavior {

namespace {

template <class Test>
element* find_child(const element& e, Test&& test) {
    element* child = e.first_element();
    while (child && !test(*child)) child = child->next_element();
    return child;
}

bool is_caption(const element& e) { return e.tag == tag::caption; }
bool is_button(const element& e) { return e.get_attribute(attr::role) == u"dropdown"; }
bool is_list(const element& e) {
    return (e.tag == tag::popup && e.has_class(u"list")) || e.get_attribute(attr::type) == u"select";
}

// An id in the popup attribute goes first, but only if the element it finds is one that reaches()
// accepts. Otherwise the first child that is a list serves, or null, and then make_parts() builds
// a list of its own.
element* find_list(const element& e) {
    const tool::ustring& id = e.get_attribute(attr::popup);
    document* page = id.is_empty() ? nullptr : e.get_document();
    element* elsewhere = page ? page->find_by_id(id, &e) : nullptr;
    return elsewhere && reaches(e, attr::popup, elsewhere) ? elsewhere : find_child(e, is_list);
}

// The synthetic mark sets these apart from what the page has brought; take_apart() removes only
// children that carry it.
tool::handle<element> make_part(int tag, const char16_t* role) {
    tool::handle<element> part = new element(tag);
    if (role) part->set_attribute(attr::role, role);
    part->set_stored_state(element_state::synthetic, true);
    return part;
}

// The same look, but for the names that there must be only one of. What can't be chosen can still be changed.
void copy_attributes(view& v, element& to, const element& from) {
    const tool::array<attribute_item> before(to.attributes().items()), wanted(from.attributes().items());
    for (const attribute_item& item : before) {
        // What the option shown before has left behind must go first, or its class or style would
        // stay on the caption of the next.
        if (!from.has_attribute(item.id)) to.remove_attribute(item.id, &v);
    }
    for (const attribute_item& item : wanted) {
        if (item.id != attr::id && item.id != attr::name && item.id != attr::disabled)
            to.set_attribute(item.id, item.value, &v, item.written_by);
    }
}

// What to show while nothing is chosen.
const tool::ustring& placeholder_of(const element& e) {
    // The mere presence of novalue decides: if it is there but empty, the placeholder isn't asked,
    // and chosen_option() may fall back on the first option.
    return e.get_attribute(e.has_attribute(attr::novalue) ? int(attr::novalue) : int(attr::placeholder));
}

}  // namespace

bool dd_select_ctl::is_typed_in() const { return !is_multi() && caption_ && caption_->find_behavior("edit"); }

// Finds the caption and the button before the list is built, so that they stay out of the options.
// If the page brings none of the three, the children end up as popup, caption, button.
void dd_select_ctl::make_parts(view& v, element& e) {
    caption_ = find_child(e, is_caption);
    button_ = find_child(e, is_button);
    popup_list_ = find_list(e);
    if (!popup_list_.get()) {
        tool::array<tool::handle<node>> options;
        for (const tool::handle<node>& child : e.children()) {
            if (child == caption_.get() || child == button_.get()) continue;
            if (const element* option = child->as_element()) option->derived_state(element_state::none);
            options.push(child);
        }
        // popup_list_ is weak, so this handle is what keeps the new list alive until it hangs in
        // the element.
        const tool::handle<element> list = make_part(tag::popup, u"list");
        list->set_attribute(attr::class_, u"list");
        list->insert_children_at(0, options);
        e.append_child(list, &v);
        popup_list_ = list;
    }
    if (!caption_) e.append_child(caption_ = make_part(tag::caption, nullptr), &v);
    if (!button_) e.append_child(button_ = make_part(tag::button, u"dropdown"), &v);
    // Comes last, as dd_multi_select_ctl places its counter by the index of the button.
    part_made(v, e);
}

// Undoes make_parts() once the element has another role: the options go back to the front of the
// element, and then the made parts are removed. A list that the page wrote itself carries no mark
// and stays with its options.
void take_apart(view& v, element& e) {
    constexpr int drop_down = 10;
    e.used_style(v);  // brings what it is now
    if (e.role() == drop_down) return;
    const tool::array<tool::handle<node>> parts(e.children());
    for (const tool::handle<node>& part : parts) {
        element* made = part->as_element();
        if (!made || !made->stored_state().has(element_state::synthetic)) continue;
        if (made->tag == tag::popup) e.insert_children_at(0, tool::array<tool::handle<node>>(made->children()));
        made->remove(true, &v);
    }
}

// Without a choice, the first option shows, unless there is something else to show.
element* dd_select_ctl::chosen_option(view& v, const element& e) const {
    const tool::handle<element> list = popup_list_.lock();
    if (!list) return nullptr;
    list->used_style(v);  // brings the list's own behavior
    // A state of 0 asks for nothing, so find(0) gives the first option of all.
    auto find = [&](uint64_t state) {
        for (element* option = nullptr; (option = step_below(*list, option, true));) {
            if (is_option(*option) && (!state || option->stored_state().has(state))) return option;
        }
        return static_cast<element*>(nullptr);
    };
    if (element* checked = find(element_state::checked)) return checked;
    const select_ctl* choices = this->list();
    // A value that was asked for and has no option counts as well: the caption would be wrong if
    // the first option stood in for it.
    const bool shows_none = !placeholder_of(e).is_empty() || (choices && choices->missing().has_value());
    if (is_multi() || is_typed_in() || shows_none) return nullptr;
    element* current = find(element_state::current);
    return current ? current : find(0);
}

// Gives what is typed, the one option shown, or with several choices all checked ones, joined: Red
// and Blue checked give "Red, Blue". Without a choice the text is empty, and the result is still
// true.
bool dd_select_ctl::get_value_text(view& v, element& e, tool::ustring& out) {
    out = {};
    if (is_typed_in()) {
        tool::value typed;
        caption_->get_value(&v, typed);
        return out = typed.to_string(), true;
    }
    const tool::handle<element> list = popup_list_.lock(), shown = chosen_option(v, e);
    auto add = [&](const element& option) {
        // For a node with children, only the first child, its caption, is read; otherwise the
        // texts of the options within it would come along.
        const bool has_caption = option.has_state(element_state::node) && option.first_element();
        if (!out.is_empty()) out += u", ";
        out += tool::ustring((has_caption ? *option.first_element() : option).get_text_content().to_slice().trim());
    };
    for (element* option = nullptr; list && is_multi() && (option = step_below(*list, option, true));) {
        if (is_option(*option) && option->stored_state().has(element_state::checked)) add(*option);
    }
    if (!is_multi() && shown) add(*shown);
    return true;
}

// Text and markup together tell two options apart that read the same but have other pictures. With
// several choices, the markup is only that of the first checked one.
tool::ustring dd_select_ctl::what_is_chosen_says(view& v, element& e) {
    tool::ustring all;
    get_value_text(v, e, all);
    if (const element* shown = chosen_option(v, e)) all += inner_markup(*shown);  // with its pictures
    return all;
}

void dd_select_ctl::update_caption(view& v, element& e) {
    if (!caption_) return;
    said_ = what_is_chosen_says(v, e);
    const tool::ustring a_line(u"\xA0");  // in any case, as the control stands on it beside others
    caption_->used_style(v);
    const tool::handle<element> option = chosen_option(v, e), caption = caption_;
    if (is_typed_in()) {
        caption->set_value(&v, option ? option->get_text_content() : tool::ustring());
        return;
    }
    // A node of a tree is called as its caption is.
    const element* shown = option && option->has_state(element_state::node) ? option->first_element() : option.get();
    if (!shown) {
        const tool::ustring& invitation = placeholder_of(e);
        caption->set_text(invitation.is_empty() ? a_line : invitation, &v);
        return;
    }
    copy_attributes(v, *caption, *shown);
    caption->copy_children_from(&v, *shown);
    if (!caption->has_children()) caption->set_text(a_line, &v);
}

// As one text, with a line for each of them.
int dd_select_ctl::width_of_options(view& v) {
    const tool::handle<element> list = popup_list_.lock();
    if (!list) return 0;
    // The width holds for one style and one font, so both are kept with it and compared. The
    // caption must exist here; measure_again() looks for that before it calls.
    const tool::handle<const style> now(&caption_->used_style(v));
    const tool::handle<const gool::font> font(&v.get_font(*now));
    if (widest_.of_style == now && widest_.of_font == font) return widest_.width;
    // The placeholder counts as a line, too, so that it fits while nothing is chosen. With the
    // placeholder Pick and the options One and Three, the text is Pick, One and Three below each
    // other, and its widest line is the result.
    tool::array<char16_t> lines(placeholder_of(*caption_->parent()).to_slice());
    lines.push(u'\n');
    for (element* e = nullptr; (e = step_below(*list, e, true));) {
        if (!is_option(*e)) continue;
        lines.push_range(e->get_text_content().to_slice().trim());
        lines.push(u'\n');
    }
    const tool::handle<element> ruler = element::create_synthetic(tag::text);
    const tool::handle<style> plain = new style(*now);
    plain->white_space = white_space::pre;
    plain->display = display::block;
    ruler->set_owner(caption_.get());
    ruler->append_child(new text(lines.to_slice()));
    ruler->fix_style(plain);
    widest_ = {layout::get_max_content_width(v, *ruler), now, font};
    return widest_.width;
}

// Those that aren't shown make the field wider, too.
void dd_select_ctl::measure_again(view& v, element& e) {
    // Emptying the cache forces a new measurement. If nobody has measured before, there is nothing
    // to compare and it stays empty; if 80 becomes 120, a layout is asked for, and if it is 80
    // again, it isn't.
    const auto before = std::exchange(widest_, {});
    const bool has_caption = caption_ && caption_->parent() == &e;  // or the page has put something else there
    if (before.of_style && has_caption && width_of_options(v) != before.width) v.request_relayout(e);
}

// ---- With a number

void dd_multi_select_ctl::part_made(view& v, element& e) {
    if (const tool::handle<element> list = popup_list_.lock(); list && !list->has_attribute(attr::type))
        list->set_attribute(attr::type, u"select-checkmarks", &v);
    counter_ = find_child(e, [](const element& child) { return child.tag == tag::var; });
    if (!counter_) e.insert_child(button_->index(), counter_ = make_part(tag::var, nullptr), &v);
}

void dd_multi_select_ctl::update_caption(view& v, element& e) {
    dd_select_ctl::update_caption(v, e);
    const tool::handle<element> list = popup_list_.lock();
    int count = 0;
    for (element* option = nullptr; list && (option = step_below(*list, option, true));)
        count += is_option(*option) && option->stored_state().has(element_state::checked);
    // The caption itself shows the first checked option, so that one isn't counted: three checked
    // give +2, none or one give a single space.
    const tool::string others = count < 2 ? tool::string(" ") : tool::format("+%d", count - 1);
    if (counter_) counter_->set_text(tool::widen_ascii(others.view()), &v);
}

}  // namespace html::behavior

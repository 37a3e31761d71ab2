// What an element holds: its value, its text, its markup, and what it is to people. Behaviors are asked first.
#include "dom/early_files.h"
#include "dom/element_extras.h"
#include "dom/element_values.h"
#include "dom/element_walker.h"
#include "dom/event_demand.h"
#include "dom/given_values.h"
#include "dom/markup.h"
#include "dom/script_links.h"
#include "foundation/text_convert.h"
#include "foundation/typed_text.h"
#include "net/request.h"
#include "view/accessibility/notices.h"
#include "view/popups/popups.h"
#include "view/request_rights.h"
#include "view/view.h"

namespace html {

namespace {

// The parser moves text past what it has read, so an empty rest means that all of it was the
// number: "12" gives 12, while "12px" is refused. out changes only on success, and typed_value
// relies on that to keep the string.
bool read_integer(tool::wchars text, tool::value& out) {
    int n = 0;
    bool is_one = tool::parse_int(text, n) && text.is_empty();
    if (is_one) out = n;
    return is_one;
}

bool read_float(tool::wchars text, tool::value& out) {
    double n = 0;
    bool is_one = tool::parse_double(text, n) && text.is_empty();
    if (is_one) out = n;
    return is_one;
}

}  // namespace

// Starts from the plain string and falls back to it whenever the text doesn't fit the type that is
// asked for. With "numeric", "12" becomes the integer 12, "1.5" fails as an integer and becomes a
// float, and "abc" stays a string.
tool::value typed_value(const attribute_item& item, const tool::ustring& as) {
    tool::value v = item.value;
    if (as.is_empty() || as == u"string") return v;
    if (as == u"integer" || as == u"numeric") {
        // An "integer" ends here even when the text isn't one, so it never turns into a float;
        // only "numeric" goes on.
        if (read_integer(item.value, v) || as == u"integer") return v;
    }
    if (as == u"float" || as == u"numeric") return read_float(item.value, v), v;
    const tool::value parsed = tool::value::parse(item.value);
    // Scripts would get a BigInt, which neither counts nor becomes JSON.
    if (parsed.is(tool::value::kind::int64)) return double(parsed.get_int64());
    return parsed.is_defined() ? parsed : v;
}

// set_value puts the value of such an element into its attribute, so the text that people see
// stays.
bool is_option(const element& e) {
    tool::ustring role;
    return e.tag == tag::option || (e.resolve_attribute(attr::role, role) && role == u"option");
}

int element::role() const {
    int role = 0;
    // The first behavior with a type other than no_role decides. If none has one, role may be left
    // at no_role, which is no answer for the element: hence the plain 0 at the end.
    if (any_behavior(behaviors(), [&](ctl& c) { return (role = c.control_type()) != ctl::no_role; })) return role;
    constexpr int tooltip = 33, hidden_input = 34;
    if (state_.has(element_state::popup) && get_attribute(attr::role) == u"tooltip") return tooltip;
    if ((tag == tag::input || tag == tag::widget) && get_attribute(attr::type) == u"hidden") return hidden_input;
    return 0;
}

// Asks in a fixed order: the script, the behaviors, a value that still waits, the attributes, and
// last the text. no_text leaves out that last step, and false then means that nothing before it
// had a value.
bool element::get_value(html::view* v, tool::value& out, bool no_text) {
    // A script or a behavior may let go of the element during its call; this handle keeps it alive
    // until the method is done.
    tool::handle<element> keep(this);
    if (has_flag(has_script_value) && script_links::current && script_links::current->get_value(*this, out))
        return true;
    if (v) {
        used_style(*v);  // brings the behaviors
        // A value that was set before there was a behavior goes to set_value now, ahead of the
        // question below. take_value empties the store, so it has to come last in the condition:
        // during layout, or without behaviors, the value must stay where it is.
        if (tool::value handed; !v->laying_out() && behaviors() && take_value(handed)) set_value(v, handed);
        if (any_behavior(behaviors(), [&](ctl& c) { return c.get_value(*v, *this, out); })) return true;
    }
    if (extras_ && extras_->handed_value) return out = *extras_->handed_value, true;
    // With a view, an input ends here even if it lacks the attribute, and "as" doesn't count.
    // Without one, the typed attribute below may answer.
    if (v && tag == tag::input) return out = get_attribute(attr::value), true;
    if (const attribute_item* item = attributes_.find(attr::value))
        return out = typed_value(*item, get_attribute(attr::as)), true;
    if (!get_attribute(attr::key).is_empty()) return out = get_attribute(attr::key), true;
    if (no_text) return false;
    out = get_text_content();
    return true;
}

bool element::set_value(html::view* v, const tool::value& value, bool no_text) {
    tool::handle<element> keep(this);
    if (has_flag(has_script_value) && script_links::current && script_links::current->set_value(*this, value))
        return true;
    if (v) used_style(*v);
    // An older value that still waits would otherwise be handed over later, on top of this one.
    if (extras_) extras_->handed_value.reset();
    if (v) {
        if (has_given_value(*v, *this, value)) return true;
        if (any_behavior(behaviors(), [&](ctl& c) { return c.set_value(*v, *this, value); })) {
            accessibility::tell(v, *this, accessibility::notice::value);
            return true;
        }
    }
    const bool is_labelled = tag == tag::button && has_attribute(attr::value);  // by its text, which stays
    // Kept as text. For options and buttons get_value reads it back from the attribute, where "as"
    // decides whether it becomes a number again.
    if (tag == tag::input || is_option(*this) || is_labelled) {
        attributes_.set(attr::value, tool::exact_text(value));
        return true;
    }
    if (no_text) return false;
    // Outside of a page it has no behavior yet that would know what to do with the value. It gets it there, and keeps
    // what it holds: options, or the fields of a form.
    const bool is_for_later =
        !is_connected() && (first_element() || tag == tag::select || tag == tag::plaintext || tag == tag::form);
    // get_value hands it to set_value once there is a view and a behavior; until then it can
    // answer with the waiting value itself.
    if (is_for_later) return extras().handed_value = value, true;
    replace_text(tool::exact_text(value), v);
    return true;
}

// The first value stays: while one waits, a later one is dropped.
void element::add_value(const tool::value& value) {
    if (!extras().handed_value) extras().handed_value = value;
}

// Gives the value out once: the exchange leaves nothing behind, and a second call answers false
// with out untouched.
bool element::take_value(tool::value& out) {
    if (!extras_ || !extras_->handed_value) return false;
    out = *std::exchange(extras_->handed_value, std::nullopt);
    return true;
}

bool element::is_empty() const {
    bool empty = false;
    // What the call returns tells only whether a behavior has decided; the decision itself is in
    // empty.
    if (any_behavior(behaviors(), [&](ctl& c) { return c.is_empty(const_cast<element&>(*this), empty); })) return empty;
    // Also true when there are no children at all.
    return std::all_of(child_list_.begin(), child_list_.end(),
                       [](const tool::handle<node>& child) { return child->is_space(); });
}

// ---- Text and markup

tool::ustring element::get_text_content() const {
    tool::ustring text;
    auto* self = const_cast<element*>(this);
    if (any_behavior(behaviors(), [&](ctl& c) { return c.get_text(*self, text); })) return text;
    // A lone text node is copied as it stands, without collecting from the whole subtree.
    if (child_count() == 1 && children().front()->is_text()) return tool::ustring(children().front()->chars());
    tool::array<char16_t> all;
    collect_text(all, view(), true);
    return tool::ustring(all.to_slice());
}

// Some write all of their texts again each time that one has changed: the others stay as people see them.
static bool holds_only(const element& e, tool::wchars characters) {
    // Text with marks doesn't count as the same even if its characters are equal, so replace_text
    // puts a plain node in its place.
    const node* only = e.child_count() == 1 ? e.children().front().get() : nullptr;
    return only && only->is_text() && !only->has_marks() && only->chars() == characters;
}

void element::replace_text(tool::wchars characters, html::view* v) {
    // Equal text keeps its node, but the view still hears of a change, as if it had been removed
    // and added. Without a view there is no such check, and the node is replaced.
    if (v && holds_only(*this, characters)) return v->mark_content_changed(*this, content_added | content_removed);
    // Made before clear, because characters is only a slice and may point into the very text that
    // clear removes. Empty text makes no node, so the element ends up without children.
    const tool::handle<node> fresh = characters.is_empty() ? nullptr : new text(characters);
    clear(v);
    if (fresh) append_child(fresh, v);
}

bool element::set_text(tool::wchars characters, html::view* v) {
    tool::handle<element> keep(this);
    if (v && any_behavior(behaviors(), [&](ctl& c) { return c.set_text(*v, *this, characters); })) return true;
    replace_text(characters, v);
    return true;
}

bool element::set_markup(html::view& v, tool::bytes markup) {
    tool::handle<element> keep(this);
    if (any_behavior(behaviors(), [&](ctl& c) { return c.set_html(v, *this, markup); })) return true;
    return v.set_element_html(*this, markup, {});
}

// ---- Loads on behalf of the element, or of something inside it

// From the root down: whoever is above may answer first.
bool element::offer_request(html::view& v, request& r) {
    tool::handle<element> keep(this);
    // What those above answer is dropped: each element on the way is asked all the same, and the
    // result tells of this one's behaviors alone. For a field in a form, the form hears of the
    // request first, then the field.
    if (tool::handle<element> above = layout_parent()) above->offer_request(v, r);
    return any_behavior(behaviors(),
                        [&](ctl& c) { return c.subscription & ctl::data_arrived && c.on_request(v, *this, r); });
}

// From the element up. Markup that nobody takes becomes its content, but for what a link or a text has named: they lead
// to pages, and would read any file there.
bool element::data_arrived(html::view& v, request& r) {
    tool::handle<element> keep(this);
    // A true answer only ends the chain. What keeps the markup out of the content is a request
    // that has been consumed, which is tested below.
    any_behavior(behaviors(),
                 [&](ctl& c) { return c.subscription & ctl::data_arrived && c.on_data_arrived(v, *this, r); });
    const bool is_led_there = r.cause.is_assigned() || r.is_of_given_text;
    const bool is_there = r.type == request::data_type::html && !is_led_there &&
                          r.get_progress() == request::progress::succeeded && may_read(r);
    if (html::document* page = get_document(); page && is_there && !r.is_consumed() && !v.is_closing()) {
        // The same request goes on to the parents afterwards; unless it is consumed, they would
        // insert the markup again.
        r.set_consumed();
        const current_view_scope scope(v);
        const tool::string address = r.get_final_url();
        const markup_source source{.url = address, .encoding = r.encoding, .is_of_page = is_page_beside(*page, r)};
        insert_markup(*this, markup_place::content, r.data_bytes(), source, v);
    }
    tool::handle<element> above = layout_parent();
    return above && above->data_arrived(v, r);
}

element* element::load_popup_content(html::view& v, tool::chars url, tool::handle<element>& popup) {
    tool::handle<element> keep(this);
    if (!get_document()) return nullptr;
    tool::handle<request> r = get_document()->early().find(*get_document(), url, request::data_type::html);
    if (!r) {
        r = new request(url, request::data_type::html);
        r->initiator = get_document();  // its rules name what is for the element, whoever has written that
        // Consumed from the start, so that data_arrived doesn't make the markup the content of an
        // element as well.
        r->set_consumed();
        v.issue_request(r, true);
    }
    tool::handle<html::document> page = get_document();  // somebody may have closed it meanwhile
    if (!page || r->get_progress() != request::progress::succeeded || !may_read(*r)) return nullptr;

    // Only a holder for the parser: its first element becomes the popup, and whatever else stands
    // at the top of the markup stays behind in it.
    tool::handle<element> file = create_synthetic(tag::popup);
    file->set_owner(page.get());
    const tool::string address = r->get_final_url();
    const bool is_built_in = address.to_slice().starts_with("fenlow:");
    const bool is_own = is_built_in || is_page_beside(*page, *r);
    parse_markup(*file, r->data_bytes(), {.url = address, .encoding = r->encoding, .is_of_page = is_own}, &v);
    element_walker walk(*file);
    while (element* e = is_built_in ? walk.next() : nullptr) e->written_by.is_built_in = true;
    tool::handle<element> made = file->first_element();
    if (!made) return nullptr;
    made->remove(false, &v);
    made->set_stored_state(element_state::synthetic, true);
    made->extras().resources.push(file);  // its sheets count as long as the popup is there
    // The former popup goes only now that the new one is ready; each failure above returns with
    // popup untouched.
    if (popup) page->drop_popup(v, *popup);
    popup = made;
    v.popups().close_tooltips();
    page->adopt_popup(*made);
    return made.get();
}

}  // namespace html

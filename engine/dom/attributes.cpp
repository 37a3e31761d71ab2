/*
 * Keeps an element's attributes as a list searched by id, together with the words of its class
 * attribute, and carries a change of one to whatever depends on it. A change goes into the bag
 * first, which answers whether anything differs; the element then drops what it had derived from
 * the old text and, when attached or a document, tells the page, the styles and the layout.
 * Reading can go further than the bag: a missing attribute is looked up among the custom
 * properties of the style, which may lead on to another name or element.
 */
#include "dom/attributes.h"

#include "dom/document.h"
#include "dom/element_extras.h"
#include "dom/page_changes.h"
#include "dom/standstill.h"
#include "foundation/flag_text.h"
#include "foundation/patience.h"
#include "foundation/text_convert.h"
#include "layout/layout_flow.h"
#include "style/ancestor_names.h"
#include "style/computed_style.h"
#include "style/measured_lengths.h"
#include "style/restyle_scope.h"

namespace html {

// The words are slices into the given text, so they live no longer than its characters. Repeated
// words are kept, so " a b a" gives a, b, a. When patience runs out, the words found so far are
// returned.
tool::array<tool::wchars> split_words(tool::wchars text) {
    tool::array<tool::wchars> words;
    while (!(text = text.trim_left()).is_empty() && !tool::patience::is_over()) {
        size_t length = 0;
        while (length < text.length() && !tool::uchar::is_space(text[length])) ++length;
        words.push({text.data(), length});
        text = text.skip(length);
    }
    return words;
}

// classes_ points into the value of the bag's own class item, so the words are cut anew here
// instead of being taken from the other bag.
attribute_bag::attribute_bag(const attribute_bag& other) : items_(other.items_) { split_classes(); }

// Taking the bag by value leaves just swaps to do. Both arrays must change hands together, as the
// words in one point into the values in the other.
attribute_bag& attribute_bag::operator=(attribute_bag other) noexcept {
    items_.swap(other.items_);
    classes_.swap(other.classes_);
    return *this;
}

void attribute_bag::split_classes() { classes_ = split_words(get(attr::class_)); }

const attribute_item* attribute_bag::find(int id) const {
    for (const attribute_item& item : items_) {
        if (item.id == id) return &item;
    }
    return nullptr;
}

// The result refers into the bag, or to one shared empty string, so a caller that still needs the
// old text after a set or remove has to copy it first.
const tool::ustring& attribute_bag::get(int id) const {
    static const tool::ustring none;
    const attribute_item* item = find(id);
    return item ? item->value : none;
}

bool attribute_bag::get(int id, tool::ustring& out) const {
    const attribute_item* item = find(id);
    if (item) out = item->value;
    return item;
}

// The same text from another writer is still a change, unless that writer is program. If the page
// wrote "a", a program setting "a" gets false and page stays the writer; anybody setting "a" gets
// true and becomes the writer.
bool attribute_bag::set(int id, tool::ustring value, writer who) {
    auto* item = const_cast<attribute_item*>(find(id));
    // A script that gives back what it has read there has written nothing.
    if (item && item->value == value && (item->written_by == who || who == writer::program)) return false;
    if (item) {
        item->value = std::move(value);
        item->written_by = who;
    } else {
        items_.reserve(1);  // most elements have no more
        items_.push({std::move(value), id, who});
    }
    // Any old words pointed into the value that has just been replaced.
    if (id == attr::class_) split_classes();
    return true;
}

bool attribute_bag::remove(int id) {
    const attribute_item* item = find(id);
    if (!item) return false;
    items_.remove(int(item - items_.begin()));
    // The words pointed into the value that went with the item.
    if (id == attr::class_) classes_.clear();
    return true;
}

bool attribute_bag::get_bool(int id, bool otherwise) const {
    const attribute_item* item = find(id);
    return item ? tool::says_yes(item->value) : otherwise;
}

// Text that parse_int refuses gives the fallback, not the 0 that n starts with.
int attribute_bag::get_int(int id, int otherwise) const {
    tool::wchars text = get(id);
    int n = 0;
    return tool::parse_int(text, n) ? n : otherwise;
}

// Items that the other bag lacks stay. Going through set keeps the class words in step and applies
// its rule for writers: an equal text from program leaves the present writer.
void attribute_bag::merge(const attribute_bag& other) {
    for (const attribute_item& item : other.items_) set(item.id, item.value, item.written_by);
}

// What comes in here is set as written by anybody. A plain string names an attribute with empty
// text. An array must have exactly two elements; one or three set nothing and give false.
bool set_attributes_from_value(const tool::value& v, attribute_bag& bag) {
    auto set = [&](const tool::value& name, const tool::ustring& text) {
        bag.set(attr::id_of_name(name.to_string()), text, writer::anybody);
        return true;
    };
    if (v.is_string()) return set(v, {});
    if (v.is_array()) return v.size() == 2 && set(v.get_element(0), v.get_element(1).to_string());
    if (!v.is_map() && !v.is(tool::value::kind::object) && !v.is(tool::value::kind::script_object)) return false;
    v.for_each([&](const tool::value& key, const tool::value& item) { return set(key, item.to_string()); });
    return true;
}

// ---- Of an element

void element::init_attributes(attribute_bag bag) { attributes_ = std::move(bag); }

namespace {

// Of a STYLE or LINK: which sheet it means, and whether that counts.
bool chooses_sheet(int id) {
    return id == attr::disabled || id == attr::media || id == attr::href || id == attr::src || id == attr::rel ||
           id == attr::forlang;
}

// Flows and behaviors take sizes and places from them.
bool moves_box(int id) {
    return id == attr::width || id == attr::height || id == attr::x || id == attr::y || id == attr::colspan ||
           id == attr::rowspan || id == attr::size || id == attr::rows || id == attr::cols;
}

// Each item counts on from the one before it.
void renumber_list(element& e, int id, view& v) {
    static const int reversed = attr::id_of_name("reversed");
    const bool is_list = e.tag == tag::ol && (id == attr::start || id == reversed);
    // A changed li stands for the whole list of its parent, from the first item on. With no
    // parent, or for another attribute, list is null and the loop does not run.
    element* list = is_list ? &e : e.tag == tag::li && id == attr::value ? e.parent() : nullptr;
    for (element* item = list ? list->first_element() : nullptr; item; item = item->next_element())
        request_full_relayout(v, *item);
}

}  // namespace

// Runs after the bag has changed: before is the old text, which the caller keeps alive, while the
// new one is read from the element. Ancestor names are forgotten even without a view; the steps
// after that need one to send their requests to.
void element::attribute_changed(int id, tool::wchars before, html::view* v) {
    if (id == attr::id || id == attr::class_) ancestor_names::forget();
    if (!v) return;
    if (moves_box(id)) request_relayout(*v, *this);
    if (has_flag(sized_by_others)) request_full_relayout(*v, *this);
    renumber_list(*this, id, *v);
    if (tag == tag::source && parent() && parent()->tag == tag::picture) parent()->text_changed(*v);
    static const int open = attr::id_of_name("open");
    if (id == attr::fixedlayout || (id == open && tag == tag::details)) request_full_relayout(*v, *this);
    if ((tag == tag::style || tag == tag::link) && chooses_sheet(id)) {
        if (html::document* page = get_document()) page->style_element_changed(*this);
    }
    restyle_scope::attribute_changed(*v, *this, id, before, get_attribute(id));
    if (has_layout() && has_box()) flow().attribute_changed(*v, *this, id);
    notify_attribute_change(v, id);
}

// The old value is copied first because set overwrites it, and the page's ids and the restyling
// need both. If the bag reports no change, nothing else happens. An element that is neither
// attached nor a document stops once its own derived data is dropped, and still answers true.
bool element::set_attribute(int id, tool::ustring value, html::view* v, writer who) {
    tool::ustring before = get_attribute(id);
    if (!attributes_.set(id, value, who)) return false;
    standstill::element_changed();
    if (id == attr::style && extras_) extras_->runtime_style = nullptr;
    if (id == attr::value && extras_) extras_->handed_value.reset();
    if (!is_attached() && !is_document()) return true;
    if (id == attr::id) {
        if (html::document* page = get_document()) page->note_id(*this, before, value);
    }
    on_attribute_set(id, value, v);
    attribute_changed(id, before, v);
    return true;
}

// Keeps the order of set_attribute. The bag is tried first, so an item is gone from it even where
// a runtime style exists; for style, such declarations alone are enough for the removal to count.
bool element::remove_attribute(int id, html::view* v) {
    tool::ustring before = get_attribute(id);
    // The text of a style attribute may have become the element's declarations.
    if (!attributes_.remove(id) && !(id == attr::style && runtime_style())) return false;
    standstill::element_changed();
    if (id == attr::style && extras_) extras_->runtime_style = nullptr;
    if (!is_attached() && !is_document()) return true;
    if (id == attr::id) {
        if (html::document* page = get_document()) page->note_id(*this, before, {});
    }
    on_attribute_removed(id, v);
    attribute_changed(id, before, v);
    return true;
}

// Each round tries the bag of the current element, then the custom property of that id in its
// style. A property that is not a call of attr or parent-attr with one string is itself the
// answer, as text. Otherwise the search goes on with the name in the call: label declared as
// attr("title") leads to title on the same element, as parent-attr("title") to title on its
// parent. When the answer is false, out is untouched.
bool element::resolve_attribute(int id, tool::ustring& out) const {
    const element* e = this;
    // attr() may lead from one name to the next, and in a circle.
    for (int steps = 0; steps < 16; ++steps) {
        if (e->attributes_.get(id, out)) return true;
        if (e->has_flag(resolving_style)) return false;  // it still has the old one
        const tool::value* declared = e->used_style().custom_properties.find(id);
        if (!declared) return false;
        const tool::function_value* own = declared->get_function_call(u"attr");
        const tool::function_value* above = declared->get_function_call(u"parent-attr");
        const tool::function_value* call = own ? own : above;
        if (!call || call->params.size() != 1 || !call->param(0).is_string()) return out = declared->to_string(), true;
        // In a generated element the call refers to the owner, so parent-attr there means the
        // owner's parent.
        if (e->pseudo_kind()) e = e->owner();
        if (above && e) e = e->parent();
        if (!e) return false;
        id = attr::id_of_name(call->param(0).get_chars());
    }
    return false;
}

// out is written just when the text found parses as a number, so a caller can put its default
// there beforehand.
bool element::get_attribute_or_style_int(int id, int& out) const {
    tool::ustring text;
    tool::value number = resolve_attribute(id, text) ? tool::value::parse(text) : tool::value();
    if (number.is_number()) out = number.get_int();
    return number.is_number();
}

tool::string element::base_url() const {
    html::document* page = get_document();
    return page ? page->resolution_url().source : tool::string();
}

// Text that starts with # is returned trimmed but not combined with the base, so it still reads as
// a place within the page.
tool::string element::get_url_attribute(int id) const {
    tool::string text = tool::utf8::from_wchars(get_attribute(id).to_slice().trim());
    return text.is_empty() || text.to_slice().starts_with("#") ? text : tool::url::combine(base_url(), text);
}

}  // namespace html

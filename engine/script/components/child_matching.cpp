/*
 * Works out which of the children shown before can go on as which items of new content. Children
 * and items are first brought to the same form, a child_identity, whether they come from an
 * element, a component's place or a virtual node, and matches() compares two of these. A
 * child_matching then goes through the items in four passes, from the surest way of pairing to the
 * loosest. The passes share the marks of what is taken, the count of what is left and a guess at
 * the next child. The tables for searching are filled when a guess first fails, so content that
 * keeps its order does without most of them.
 */
#include "script/components/child_matching.h"

#include "dom/writers.h"
#include "script/components/component_places.h"
#include "script/dom/kept_values.h"
#include "script/dom/new_nodes.h"
#include "script/dom/wrapper_cache.h"
#include "script/object_properties.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

using html::element;
namespace attr = html::attr;

uintptr_t pointer_of(const hvalue& object) { return reinterpret_cast<uintptr_t>(JS_VALUE_GET_PTR(object.get())); }

bool has_value_as_key(int tag) { return tag == html::tag::button || tag == html::tag::option; }

// An element has what a record says by names in small letters.
hvalue as_element_has(const xcontext& c, const hvalue& attributes) {
    // An object that script_is_written() answers for is taken as it stands. Of a record, "ID" has
    // to count as "id", or key_of() would miss it; if two names differ only in capitals, the one
    // visited last wins.
    const bool is_of_record = JS_IsObject(attributes.get()) && !script_is_written(attributes.get());
    if (!is_of_record || !script_has_capitals(JS_GetRuntime(c), attributes.get())) return attributes;
    hvalue all(JS_NewObject(c));
    for_each_property(c, attributes.get(), [&](JSAtom name, const hvalue& value) {
        const tool::ustring text = to_wstring(c, hvalue(JS_AtomToString(c, name)).get());
        const hatom small(c, JS_ValueToAtom(c, hvalue(make_string(c, text.to_lower())).get()));
        JS_DefinePropertyValue(c, all.get(), small, hvalue(value).release(), JS_PROP_C_W_E);
    });
    return all;
}

tool::ustring attribute(const xcontext& c, JSValueConst attributes, name key) {
    const hvalue value = JS_IsObject(attributes) ? c.get(attributes, key) : hvalue();
    return value.is_defined() && !JS_IsNull(value.get()) ? to_wstring(c, value.get()) : tool::ustring();
}

// A node may say `key`, which its element has as an attribute, too.
child_key key_of(const xcontext& c, JSValueConst attributes, bool by_value) {
    if (!JS_IsObject(attributes)) return {};
    // The first that isn't empty wins. Buttons and options of one group often share a name, so
    // their value is asked before it: a button with the name "size" and the value "L" has the key
    // "L".
    for (const name key : {name::key, name::id, by_value ? name::value : name::name, name::name}) {
        const hvalue value = c.get(attributes, key);
        if (!value.is_defined() || JS_IsNull(value.get())) continue;
        if (tool::ustring text = to_wstring(c, value.get()); !text.is_empty()) {
            const html::writer who = writer_of_attribute(script_is_written(attributes), attr::key, value.get());
            return {std::move(text), who == html::writer::anybody};
        }
    }
    return {};
}
child_key key_of(const element& e) {
    // The order must be the same as for attributes above, or an element wouldn't be found again by
    // the item that it was made from.
    for (const int key : {int(attr::key), int(attr::id), has_value_as_key(e.tag) ? int(attr::value) : int(attr::name),
                          int(attr::name)}) {
        if (!e.get_attribute(key).is_empty()) return {e.get_attribute(key), is_from_anybody(e, key)};
    }
    return {};
}

// A password may be shown while somebody types it.
bool holds_text(const tool::ustring& type) {
    for (const char16_t* one : {u"text", u"password", u"search", u"email", u"tel", u"url"}) {
        if (type == one) return true;
    }
    return false;
}

// Of a text, the key is only the text.
bool has_key(const child_identity& id) { return id.what != child_identity::kind::text && !id.key.text.is_empty(); }

// The four kinds fit into the two lowest bits: tag 5 of an element gives 5 * 4 + 2 = 22. Equal
// hashes are no proof, as neither the type nor is_of_record is in them, so whoever finds something
// by hash still asks matches().
size_t hash(const child_identity& id, bool with_key) {
    const size_t name = std::hash<uintptr_t>()(id.name * 4 + unsigned(id.what));
    return with_key ? name * 31 + std::hash<std::u16string_view>()(id.key.text.view()) : name;
}

}  // namespace

child_identity child_identity::of_element(const element& e) {
    const bool has_own_key = !e.get_attribute(attr::key).is_empty();
    return {kind::element, has_own_key, uintptr_t(e.tag), key_of(e), e.get_attribute(attr::type)};
}

// A component that has no element of its own is met here as the empty text that begins its place,
// and component_placed_at() leads from there to the element kept for it. The factory is asked for
// first, since a component's element is known by its function or class and not by its tag.
child_identity child_identity::of(const xcontext& c, html::node& n) {
    element* e = n.as_element();
    element* const of_component = e ? e : component_placed_at(c, n);
    if (const hvalue factory = of_component ? factory_of(c, *of_component) : hvalue(); !factory.is_empty())
        return {kind::component, false, pointer_of(factory),
                key_of(c, as_element_has(c, kept_with(c, *of_component, symbol::props)).get(), false)};
    // Its styles and listeners, and what else somebody's text has said, aren't meant for the component's own.
    if (e && is_quoted(*e)) return {};
    if (e) return of_element(*e);
    if (ends_place(c, n)) return {kind::component};  // it goes with the beginning
    // A comment gets the name 1 and a text 0. Items of text have 0, so no comment goes on as one.
    return {kind::text, false, uintptr_t(n.is_comment()), {tool::ustring(n.chars())}};
}

child_identity child_identity::of(const xcontext& c, const hvalue& item) {
    // A node that a script gives has no identity: child_patch looks it up among the children
    // itself, and takes it before match() runs.
    if (item.is_empty() || find_native<html::node>(native_in(item.get()))) return {};
    if (!virtual_node::is_one(c, item.get())) return {kind::text, false, 0, {to_wstring(c, item.get())}};
    const virtual_node node(c, item.get());
    const hvalue all = as_element_has(c, node.attributes);
    if (node.is_component()) return {kind::component, false, pointer_of(node.tag), key_of(c, all.get(), false)};
    const int tag = node.tag_id(c);
    const bool has_own_key = !attribute(c, all.get(), name::key).is_empty();
    return {kind::element, has_own_key, uintptr_t(tag), key_of(c, all.get(), has_value_as_key(tag)),
            attribute(c, all.get(), name::type)};
}

// Two keys must be equal; where one is missing, two types must be. Components and texts need the same key, or none.
bool child_identity::matches(const child_identity& other) const {
    // Nothing doesn't match nothing either, so an empty identity keeps a child out of every
    // pairing.
    if (what != other.what || name != other.name || what == kind::nothing || key.is_of_record != other.key.is_of_record)
        return false;
    if (what != kind::element || (!key.text.is_empty() && !other.key.text.is_empty()))
        return key.text == other.key.text;
    // Here at least one side has no key. An id or a name may come or go on the same element, but a
    // "key" that only one side has tells them apart.
    if (has_own_key || other.has_own_key) return false;
    // A field may turn from "password" to "text" and stay, but not from "text" to "checkbox".
    return type.is_empty() || other.type.is_empty() || type == other.type ||
           (holds_text(type) && holds_text(other.type));
}

// ----

child_matching::child_matching(std::vector<placed_child> children, uint32_t places)
    : all_(std::move(children)), places_(places), is_taken_(all_.size()), is_gone_(all_.size()), left_(all_.size()) {}

// Takes −1 and a child already taken without complaint, so callers needn't check, and left_ stays
// exact.
void child_matching::take(int child) {
    if (child < 0 || is_taken_[size_t(child)]) return;
    is_taken_[size_t(child)] = true;
    --left_;
    next_ = size_t(child) + 1;
}

std::vector<int> child_matching::match(const std::vector<placed_child>& items) {
    std::vector<int> found(items.size(), -1);
    const auto look = [&](int (child_matching::*find)(const placed_child&)) {
        next_ = 0;
        for (size_t i = 0; i < items.size() && left_; ++i) {
            // Found and taken at once, so that the next item can't get the same child.
            if (found[i] < 0 && (found[i] = (this->*find)(items[i])) >= 0) take(found[i]);
        }
    };
    // This has to come before the search by key. Of two like fields named "a" at places 0 and 1,
    // let the first go: by key alone the item at place 1 would get child 0, but here it keeps
    // child 1.
    look(&child_matching::find_namesake_at_place);
    look(&child_matching::find_by_key);
    look(&child_matching::find_at_place);
    // What was shown where nothing is shown now has gone, and doesn't go on elsewhere.
    for (const placed_child& item : items) {
        if (item.identity.what != child_identity::kind::nothing || !left_) continue;
        // Must be done before the last pass, whose table leaves out what is gone. If p and b
        // become nothing and p, the old p at place 0 is gone, and the p at place 1 is made anew.
        if (const int gone = child_at(item.place); gone >= 0) is_gone_[size_t(gone)] = true;
    }
    look(&child_matching::find_elsewhere);
    return found;
}

int child_matching::find_by_key(const placed_child& item) {
    if (!has_key(item.identity)) return -1;
    // Mostly the child behind the last one found is right, and no table is needed. The texts of
    // the keys are compared as well, because matches() lets an element without a key pass.
    if (next_ < all_.size() && is_left(int(next_)) && all_[next_].identity.key.text == item.identity.key.text &&
        all_[next_].identity.matches(item.identity))
        return int(next_);
    if (by_key_.empty()) {
        for (size_t i = 0; i < all_.size(); ++i) {
            if (has_key(all_[i].identity)) by_key_[hash(all_[i].identity, true)].children.push_back(int(i));
        }
    }
    return first_in(by_key_, hash(item.identity, true), item.identity);
}

// Several fields of a form may have one name, which is their key then: each stays where it is.
int child_matching::find_namesake_at_place(const placed_child& item) {
    // Something with a "key" of its own may move, so its place says nothing about it.
    if (item.identity.has_own_key || !has_key(item.identity)) return -1;
    const int there = find_at_place(item);
    return there >= 0 && all_[size_t(there)].identity.key.text == item.identity.key.text ? there : -1;
}

// Tries the place as an index, then the child behind the last one found, and only then the table.
// The child may be taken or gone already, which is for the caller to check.
int child_matching::child_at(uint32_t place) {
    if (place < all_.size() && all_[place].place == place) return int(place);
    if (next_ < all_.size() && all_[next_].place == place) return int(next_);
    if (by_place_.empty()) {
        for (size_t i = 0; i < all_.size(); ++i) by_place_.emplace(all_[i].place, int(i));
    }
    const auto found = by_place_.find(place);
    return found == by_place_.end() ? -1 : found->second;
}

int child_matching::find_at_place(const placed_child& item) {
    const int there = child_at(item.place);
    return there >= 0 && is_left(there) && all_[size_t(there)].identity.matches(item.identity) ? there : -1;
}

// What comes where nothing was shown, or to a list, is new. Anything else is of other markup than before, in which some
// of the same elements may stand.
int child_matching::find_elsewhere(const placed_child& item) {
    // Texts must be equal, so their text can go into the hash. An element's key can't, since it
    // may match one that has none.
    const auto hash_of = [](const child_identity& id) { return hash(id, id.what == child_identity::kind::text); };
    if (item.identity.what == child_identity::kind::nothing || is_place_in_list(item.place)) return -1;
    // Places from places_ on didn't exist before, so an item there may still find a child
    // elsewhere.
    if (item.place < places_ && child_at(item.place) < 0) return -1;
    if (by_kind_.empty()) {
        for (size_t i = 0; i < all_.size(); ++i) {
            if (!is_taken_[i] && !is_gone_[i] && !is_place_in_list(all_[i].place))
                by_kind_[hash_of(all_[i].identity)].children.push_back(int(i));
        }
    }
    return first_in(by_kind_, hash_of(item.identity), item.identity);
}

int child_matching::first_in(rows& all, size_t hash, const child_identity& wanted) {
    const auto found = all.find(hash);
    if (found == all.end()) return -1;
    // Taken children at the front are passed for good, as none is ever given back. Those that are
    // left but don't match are stepped over just for this item, and another may still want them.
    row& r = found->second;
    while (r.next < r.children.size() && !is_left(r.children[r.next])) ++r.next;
    for (size_t i = r.next; i < r.children.size(); ++i) {
        const int child = r.children[i];
        if (is_left(child) && all_[size_t(child)].identity.matches(wanted)) return child;
    }
    return -1;
}

}  // namespace qjs

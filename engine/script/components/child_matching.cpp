#include "script/components/child_matching.h"

#include "script/components/component_places.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

using html::element;
namespace attr = html::attr;

uintptr_t pointer_of(const hvalue& object) { return reinterpret_cast<uintptr_t>(JS_VALUE_GET_PTR(object.get())); }

bool has_value_as_key(int tag) { return tag == html::tag::button || tag == html::tag::option; }

tool::ustring attribute(const xcontext& c, JSValueConst attributes, name key) {
    const hvalue value = JS_IsObject(attributes) ? c.get(attributes, key) : hvalue();
    return value.is_defined() && !JS_IsNull(value.get()) ? to_wstring(c, value.get()) : tool::ustring();
}

// A node may say `key`, which its element has as an attribute, too.
tool::ustring key_of(const xcontext& c, JSValueConst attributes, bool by_value) {
    for (const name key : {name::key, name::id, by_value ? name::value : name::name, name::name}) {
        if (tool::ustring text = attribute(c, attributes, key); !text.is_empty()) return text;
    }
    return {};
}
tool::ustring key_of(const element& e) {
    for (const int key : {int(attr::key), int(attr::id), has_value_as_key(e.tag) ? int(attr::value) : int(attr::name),
                          int(attr::name)}) {
        if (!e.get_attribute(key).is_empty()) return e.get_attribute(key);
    }
    return {};
}

size_t hash(const child_identity& id, bool with_key) {
    const size_t name = std::hash<uintptr_t>()(id.name * 4 + unsigned(id.what));
    return with_key ? name * 31 + std::hash<std::u16string_view>()(id.key.view()) : name;
}

}  // namespace

child_identity child_identity::of(const xcontext& c, html::node& n) {
    element* e = n.as_element();
    element* const of_component = e ? e : component_placed_at(c, n);
    if (const virtual_node made_of = of_component ? component_of(c, *of_component) : virtual_node())
        return {kind::component,
                pointer_of(made_of.tag),
                key_of(c, made_of.attributes.get(), has_value_as_key(of_component->tag)),
                {}};
    if (!e && ends_place(c, n)) return {kind::component, 0, {}, {}};  // it goes with the beginning
    if (!e) return {kind::text, uintptr_t(n.is_comment()), tool::ustring(n.chars()), {}};
    return {kind::element, uintptr_t(e->tag), key_of(*e), e->get_attribute(attr::type)};
}

child_identity child_identity::of(const xcontext& c, JSValueConst item) {
    if (!virtual_node::is_one(c, item)) return {kind::text, 0, to_wstring(c, item), {}};
    const virtual_node node(c, item);
    if (node.is_component())
        return {kind::component, pointer_of(node.tag), key_of(c, node.attributes.get(), false), {}};
    const int tag = node.tag_id(c);
    return {kind::element, uintptr_t(tag), key_of(c, node.attributes.get(), has_value_as_key(tag)),
            attribute(c, node.attributes.get(), name::type)};
}

bool child_identity::matches(const child_identity& other) const {
    if (what != other.what || name != other.name) return false;
    if (what != kind::element || (!key.is_empty() && !other.key.is_empty())) return key == other.key;
    return type.is_empty() || other.type.is_empty() || type == other.type;
}

waiting_children::waiting_children(std::vector<child_identity> all) : all_(std::move(all)), is_taken_(all_.size()) {}

int waiting_children::first() const {
    while (next_ < all_.size() && is_taken_[next_]) ++next_;
    return next_ < all_.size() ? int(next_) : -1;
}

void waiting_children::sort() {
    is_sorted_ = true;
    for (int i = int(next_); i < int(all_.size()); ++i) {
        const child_identity& id = all_[size_t(i)];
        by_key_[hash(id, true)].indices.push_back(i);
        if (id.what == child_identity::kind::element) by_name_[hash(id, false)].indices.push_back(i);
    }
}

int waiting_children::first_in(rows& all, size_t hash, const child_identity& wanted) {
    const auto found = all.find(hash);
    if (found == all.end()) return -1;
    row& r = found->second;
    while (r.next < r.indices.size() && is_taken_[size_t(r.indices[r.next])]) ++r.next;
    for (size_t i = r.next; i < r.indices.size(); ++i) {
        if (!is_taken_[size_t(r.indices[i])] && all_[size_t(r.indices[i])].matches(wanted)) return r.indices[i];
    }
    return -1;
}

int waiting_children::find(const child_identity& wanted) {
    if (!is_sorted_) sort();
    if (wanted.what != child_identity::kind::element) return first_in(by_key_, hash(wanted, true), wanted);
    if (wanted.key.is_empty()) return first_in(by_name_, hash(wanted, false), wanted);
    child_identity keyless = wanted;
    keyless.key = {};
    const int same = first_in(by_key_, hash(wanted, true), wanted),
              any = first_in(by_key_, hash(keyless, true), wanted);
    return same < 0 || any < 0 ? std::max(same, any) : std::min(same, any);
}

}  // namespace qjs

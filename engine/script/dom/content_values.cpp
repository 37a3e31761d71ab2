// Members of elements that take content of any kind: markup, text, nodes, and arrays of nodes.
#include "script/collections/child_lists.h"
#include "script/components/element_building.h"
#include "script/dom/content_element.h"
#include "script/dom/element_members.h"
#include "script/dom/markup_insertion.h"
#include "script/dom/wrapper_cache.h"
#include "script/presentation/measured_view.h"
#include "view/view.h"

namespace qjs {

namespace {

using html::element;
using html::markup_place;
using html::node;
using nodes = tool::array<tool::handle<node>>;
using held_content = tool::handle<element>;  // that of a template may go while a value is read

// The nodes that a value stands for; none for markup and text. Of an array it takes the nodes, and nothing else, unless
// some of it was written as markup in the script.
std::optional<nodes> nodes_of(const xcontext& c, JSValueConst value, element& where) {
    nodes found;
    if (has_virtual_nodes(c, value)) {
        build(c, value, &where, found);
        for (const tool::handle<node>& n : found) check_insertion(n.get(), where);
        return found;
    }
    auto take = [&](JSValueConst item) {
        node* n = find_native<node>(native_in(item));
        if (!n) return false;
        if (const script_class* its = class_of(item); its == &element_list_class || its == &node_list_class) {
            for (const tool::handle<node>& child : n->children()) {
                if (its == &element_list_class && !child->is_element()) continue;
                check_insertion(child.get(), where);
                found.push(child);
            }
            return true;
        }
        check_insertion(n, where);
        if (n->is_fragment())
            found.push_range(n->children());
        else
            found.push(n);
        return true;
    };
    if (JS_IsArray(c, value) <= 0) return take(value) ? std::optional(found) : std::nullopt;
    for (int i = 0, count = length_of_array(c, value); i < count; ++i) take(item_of_array(c, value, i).get());
    return found;
}

bool insert(element& content, int position, const nodes& all) {
    content.insert_children_at(position, all, view_of_change(content, all.is_empty() ? nullptr : all[0].get()));
    return true;
}

// A string is markup here, and any other value is text.
bool set_content(const xcontext& c, element& e, JSValueConst value) {
    const held_content content(&changeable_content_of(e));
    if (JS_IsString(value)) return insert_markup(c, *content, markup_place::content, to_string(c, value));
    if (auto fresh = nodes_of(c, value, *content)) {
        content->clear(content->view());
        return insert(*content, 0, *fresh);
    }
    const tool::ustring text = to_wstring(c, value);
    return content->set_text(text, view_around(c, *content));
}

}  // namespace

bool append_content(const xcontext& c, element& e, JSValueConst value, std::optional<int> index) {
    const held_content content(&changeable_content_of(e));
    const auto fresh = nodes_of(c, value, *content);
    if (!fresh) return insert_markup(c, *content, markup_place::last, to_string(c, value));
    const element* before = index ? content->element_at(*index) : nullptr;
    return insert(*content, before ? before->index() : content->child_count(), *fresh);
}

namespace {

// One value and the place among the elements that it goes to, or as many as one likes.
bool append(const xcontext& c, element& e, rest<hvalue> values) {
    if (values.empty()) return append_content(c, e, JS_UNDEFINED, {});
    if (values.size() > 1 && JS_IsNumber(values[1].get()))
        return append_content(c, e, values[0].get(), to_int(c, values[1].get()));
    bool all = true;
    for (const hvalue& one : values) all &= append_content(c, e, one.get(), {});
    return all;
}

bool prepend_one(const xcontext& c, element& e, JSValueConst value) {
    const held_content content(&changeable_content_of(e));
    const auto fresh = nodes_of(c, value, *content);
    return fresh ? insert(*content, 0, *fresh) : insert_markup(c, *content, markup_place::first, to_string(c, value));
}
bool prepend(const xcontext& c, element& e, rest<hvalue> values) {
    if (values.empty()) return prepend_one(c, e, JS_UNDEFINED);
    bool all = true;
    for (size_t i = values.size(); i-- > 0;) all &= prepend_one(c, e, values[i].get());
    return all;
}

constexpr tool::keyword place_words[] = {{int(markup_place::before), u"beforebegin"},
                                         {int(markup_place::first), u"afterbegin"},
                                         {int(markup_place::last), u"beforeend"},
                                         {int(markup_place::after), u"afterend"}};
constexpr tool::keyword_table places{u"place", place_words};

bool insert_adjacent_html(const xcontext& c, element& e, keyword_in<places> where, tool::string markup) {
    if (markup.is_empty()) return false;
    insert_markup(c, changeable_content_of(e), where.is_unknown() ? markup_place::last : markup_place(where.code),
                  markup);
    return true;
}

constinit const auto rows =
    members(method<insert_adjacent_html>("insertAdjacentHTML", 2), method<set_content>("content", 1),
            method<prepend>("prepend", 1), method<append>("append", 2));

}  // namespace

constinit const member_rows content_members = rows;

}  // namespace qjs

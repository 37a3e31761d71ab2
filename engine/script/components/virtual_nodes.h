// Virtual nodes: what markup in scripts gives, until somebody makes elements of it. Each is an array of a tag,
// attributes and children, with a mark that no script can set. The tag is a text, or a component: a function or a
// class.
#pragma once

#include "dom/vocabulary.h"
#include "script/binding/argument_types.h"
#include "script/object_properties.h"

#include <vector>

namespace qjs {

class virtual_node {
public:
    static bool is_one(JSContext*, JSValueConst);

    virtual_node() = default;
    virtual_node(JSContext*, JSValueConst node);  // one that `is_one`
    static virtual_node make(JSContext*, hvalue tag, hvalue attributes, hvalue children);

    explicit operator bool() const { return JS_IsObject(object.get()); }
    bool is_component() const { return JS_IsObject(tag.get()); }
    bool is_fragment(JSContext*) const;
    bool is_empty(JSContext*) const;  // its markup has no content at all, not even some that shows nothing
    tool::string tag_name(JSContext*) const;
    int tag_id(JSContext* c) const { return html::tag::id_of_name(tag_name(c).to_lower()); }

    hvalue object;                     // the array itself
    hvalue tag, attributes, children;  // undefined where there are no attributes or children
};

// The function that markup calls unless a script has named another one.
JSValue make_virtual_node(JSContext*, JSValueConst self, int count, JSValueConst* parts);

// Lists of scripts may contain themselves: throws once one lies too deep in others.
void check_nesting(int depth);

// null, undefined, true and false
bool shows_nothing(JSValueConst);

hvalue new_list(JSContext*, const std::vector<hvalue>&);

// A piece of some content, and its place there. What shows nothing has a place, too, so that all others keep theirs
// when it appears.
struct content_item {
    hvalue value;  // a virtual node, the object of a node or a text; empty where nothing is shown
    uint32_t place = 0;
};
// What stands in fragments and arrays is taken out of them.
std::vector<content_item> flat_children(const xcontext&, JSValueConst children);
// Of a list that stands at this place.
std::vector<content_item> flat_list(const xcontext&, JSValueConst list, uint32_t place);
// Lists grow and shrink, so their items have places of their own. All others are counted, from 0 on.
inline constexpr uint32_t no_place = ~0u;
// Of a node that a script has put there itself, whatever its place.
inline constexpr uint32_t place_of_given = ~1u;
inline bool is_place_in_list(uint32_t place) { return place & 0x80000000 && place != no_place; }

// Names that a script has spelled out stay so.
hvalue copy_of(const xcontext&, JSValueConst object);
void copy_properties(const xcontext&, JSValueConst from, JSValueConst to, JSAtom but_for = JS_ATOM_NULL);

}  // namespace qjs

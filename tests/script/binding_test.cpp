// A small class of its own, in a bare engine context: values, counted objects, and what goes wrong with them.
#include "foundation/text_format.h"
#include "script/binding/class_table.h"
#include "script/script_runtime.h"

#include <gtest/gtest.h>

namespace {

using namespace qjs;

// ---- A value that lies in its object's pointer

struct point {
    // Two floats take eight bytes, as much as a pointer of a 64-bit machine has room for.
    float x = 0, y = 0;
    friend bool operator==(point, point) = default;
};

float x(point& p) { return p.x; }
void set_x(point& p, float x) { p.x = x; }
// Changes the point in place. `same_object` lets the script get back the very object it called, so
// that calls can be chained and `===` holds.
same_object move_by(point& p, point by) {
    p = {p.x + by.x, p.y + by.y};
    return {};
}
// The second form of `moveBy`, for two numbers in place of a point.
same_object move_by_numbers(point& p, float dx, float dy) { return move_by(p, {dx, dy}); }
point make_point(float x, float y) { return {x, y}; }
point add(point a, point b) { return {a.x + b.x, a.y + b.y}; }
// The classes are compared first, since the pointer of another class's object must not be read as
// a point. For different classes there is no answer, and the script sees false for `p == 'a'`.
std::optional<bool> equal(JSValueConst a, JSValueConst b) {
    if (class_of(a) != class_of(b)) return {};
    return unpack<point>(native_in(a)) == unpack<point>(native_in(b));
}

constinit const auto point_members =
    members(tag("Point"), accessor<x, set_x>("x"), method<move_by, move_by_numbers>("moveBy", 2),
            alias("shift", "moveBy"), operation<add>("+"), operation<equal>("=="));
// Scripts reach it as `List.Point`, so List has to be declared before it.
constinit const script_class point_class{.name = "Point",
                                         .published_on = "List",
                                         .holds = holds<point>,
                                         .constructor = made_by<make_point>,
                                         .members = point_members};

// ---- A counted object

struct list : tool::resource {
    // Counts the living lists of the whole process, so tests compare it with an earlier value and
    // not with zero.
    static inline int alive = 0;
    list() { ++alive; }
    ~list() { --alive; }
    std::vector<tool::ustring> items;
};

constexpr tool::keyword side_words[] = {{1, u"front"}, {2, u"back"}};
constexpr tool::keyword_table sides{u"side", side_words};

// The items keep their order at either end: 'b', 'ü' at the back and then 'a' at the front give a,
// b, ü.
void push(list& l, keyword_in<sides> side, rest<tool::ustring> items) {
    l.items.insert(side.code == 1 ? l.items.begin() : l.items.end(), items.begin(), items.end());
}
// An index outside the list gives an empty text and no error, so `l.item(9)` adds nothing to "5x".
tool::ustring item(list& l, int i) { return i >= 0 && i < int(l.items.size()) ? l.items[size_t(i)] : tool::ustring(); }
const std::vector<tool::ustring>& items(list& l) { return l.items; }
void set_items(list& l, tool::array<tool::ustring> items) { l.items.assign(items.begin(), items.end()); }
// One function serves two getters and tells them apart by the number in their rows: 3 for `third`,
// 4 for `fourth`, together 7.
int family(call& c, list&) { return c.number; }
// A script's null arrives as a null pointer and goes back as null, while a missing argument or an
// object of another class is a TypeError.
list* other(list&, list* given) { return given; }
// The optional is empty both for undefined and for no argument at all; only the call itself can
// tell these two apart.
const char* kind_of(call& c, std::optional<int> number) {
    return number ? "number" : is_missing(c.argument(0)) ? "missing" : "undefined";
}
// An exception from C++ has to reach the script as an error that it can catch, with the list still
// usable afterwards.
void fail(list&) { throw std::bad_alloc(); }
int sum(tool::bytes bytes, int more) {
    for (uint8_t b : bytes) more += b;
    return more;
}
// The option falls back to 7 if it is absent or undefined, but null counts as given and becomes 0.
// A single number stands for both coordinates: 5 gives "5 5 7".
tool::string place(call& c, gool::pointf p, JSValueConst options) {
    return tool::format("%g %g %d", p.x, p.y, option(c, options, name::x, 7));
}
tool::handle<list> make_list() { return new list; }

// The text given to `self_or` is the error for a `this` without a list behind it, as in
// `l.item.call({})`.
constinit const auto list_members = members<self_or<"List was deleted">>(
    tag("List"), method<push>("push", 2), method<item>("item", 1), accessor<items, set_items>("items"),
    getter<family>("third", listed, 3), getter<family>("fourth", listed, 4), method<other>("other", 1),
    method<fail>("fail", 0));
constinit const auto list_statics =
    functions(method<kind_of>("kindOf", 1), method<sum>("sum", 2), method<place>("place", 2), constant("LIMIT", 7));
constinit const script_class list_class{.name = "List",
                                        .holds = holds<list>,
                                        .constructor = made_by<make_list>,
                                        .members = list_members,
                                        .statics = list_statics};

constinit const auto sorted_members = members(method<fail>("sort", 0));
// Nothing makes a native list for `new SortedList()`. The object is an instance of List by its
// parent, yet a method that needs the list throws "List was deleted".
constinit const script_class sorted_class{.name = "SortedList",
                                          .holds = holds<list>,
                                          .constructor = unbound,
                                          .parent = &list_class,
                                          .members = sorted_members};

// ---- An object that holds a script value, and that others may hold

struct box : tool::resource {
    // Keeps the script value alive as long as the box, which may outlive the script's own object
    // if C++ holds a handle to it.
    hvalue content;
    static inline tool::handle<box> lent;
};
hvalue content(box& b) { return b.content; }
// The argument is only borrowed for the call, so the box needs a reference of its own.
void set_content(box& b, JSValueConst value) { b.content = hvalue::hold(value); }
void lend(box& b) { box::lent = &b; }
tool::handle<box> make_box() { return new box; }
// Tells the engine's collector which value the object refers to, so that it can find cycles
// through a box. This is done only for a box that nobody else holds: if a lent one were marked,
// the collector could take its content for part of a dead cycle and free it while C++ still uses
// it.
void mark_content(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    if (const box* b = held_alone<box>(object)) JS_MarkValue(engine, b->content.get(), mark);
}

constinit const auto box_members = members(accessor<content, set_content>("content"), method<lend>("lend", 0));
constinit const script_class box_class{
    .name = "Box", .holds = holds<box>, .constructor = made_by<make_box>, .members = box_members, .mark = mark_content};

class Binding : public testing::Test {
protected:
    // List goes first, being the parent of SortedList and the place where Point is published.
    Binding() {
        declare(context, list_class);
        declare(context, sorted_class);
        declare(context, point_class);
        declare(context, box_class);
    }
    ~Binding() { JS_FreeContext(context); }

    // What the text gives, or the error that it throws.
    std::string eval(const std::string& text) {
        hvalue value(script_eval(context, text.c_str(), text.size(), "test", JS_EVAL_TYPE_GLOBAL, 1));
        // Taking the exception also clears it in the context, so the next text begins without it.
        if (JS_IsException(value.get())) value = hvalue(JS_GetException(context));
        return to_string(context, value.get()).c_str();
    }

    // Each test has its own context, but the engine's runtime is shared, and so are objects of
    // earlier tests that wait to be collected.
    JSContext* context = JS_NewContext(runtime::current().engine());
};

// The rows share one context and build on each other: `l`, `P` and `p` live on from row to row, so
// their order matters. The point goes from (1, 2) by (1, 1) and (2, 0) to (4, 3), then gets x =
// 0.5, which is why it equals (0.5, 3) later.
TEST_F(Binding, ClassesAreTables) {
    const struct {
        const char *text, *expected;
    } rows[] = {
        {"String(new List)", "[object List]"},
        {"const l = new List; l.push('back', 'b', 'ü', '\\u{1F600}'); l.push('front', 'a'); l.items.join()",
         "a,b,ü,\U0001F600"},
        {"l.items = ['x', 5]; l.item(1) + l.item('0') + l.item(9)", "5x"},
        {"l.third + l.fourth", "7"},
        {"l.other(null) === null && l.other(l) instanceof List", "true"},
        {"l.other()", "TypeError: List expected"},
        {"l.other({})", "TypeError: List expected"},
        {"l.item.call({})", "TypeError: List was deleted"},
        {"new SortedList().item(0)", "TypeError: List was deleted"},
        {"new SortedList() instanceof List", "true"},
        {"l.items = 5", "TypeError: Array expected"},
        {"const long = []; long.length = 2e9; l.items = long", "RangeError: the array is too long"},
        {"try { l.fail() } catch (e) { e.message + ', ' + l.item(0) }", "out of memory, x"},
        {"[List.kindOf(1), List.kindOf(undefined), List.kindOf(), List.LIMIT].join()", "number,undefined,missing,7"},
        {"List.sum(new Uint8Array([1, 2, 3]).buffer, 4)", "10"},
        {"List.sum([1], 4)", "TypeError: ArrayBuffer object expected"},
        {"[List.place(5), List.place([1, '2'], {x: null}), List.place([1, 'a'], {x: undefined})].join()",
         "5 5 7,1 2 0,1 #NAN 7"},
        {"List.place(true)", "TypeError: Cannot coerce the value to point"},
        {"List.place([1, 2, 3])", "TypeError: Cannot coerce the value to point"},
        {"const P = List.Point, p = new P(1, 2); p.moveBy(new P(1, 1)).shift(2, 0) === p && p.x", "4"},
        {"p.x = 0.5; (p + new P(1)).x", "1.5"},
        {"[p == new P(0.5, 3), p == 'a', new P() == new P(0, 0)].join()", "true,false,true"},
        {"p + 1", "TypeError: Point expected"},
        {"new (class extends P { twice() { return this.x * 2 } })(4).twice()", "8"},
    };
    for (const auto& row : rows) EXPECT_EQ(eval(row.text), row.expected) << row.text;
}

TEST_F(Binding, ObjectsLiveAsLongAsScriptsHoldThem) {
    // Clears away what earlier tests have left, or the collection below could bring the count
    // under `before`.
    JS_RunGC(runtime::current().engine());
    int before = list::alive;
    // The list refers to itself, so counting references can't free it; it takes the collector to
    // do so.
    eval("{ let l = new List; l.self = l }");
    EXPECT_EQ(list::alive, before + 1);
    JS_RunGC(runtime::current().engine());
    EXPECT_EQ(list::alive, before);
}

TEST_F(Binding, ObjectsKeepWhatOthersStillUse) {
    // The box holds an object that holds the box, a cycle that would be garbage if the C++ handle
    // didn't count. The name is joined at run time, so no literal of the script contains "kept1".
    eval("{ const b = new Box; b.content = {b, name: 'kept' + 1}; b.lend() }");
    JS_RunGC(runtime::current().engine());
    // Fills memory with ten thousand new objects and names. Had the content been freed, its place
    // would likely be overwritten now and the check would notice.
    eval("const more = []; while (more.length < 1e4) more.push({b: more, name: 'new' + more.length})");
    const hvalue name(JS_GetPropertyStr(context, box::lent->content.get(), "name"));
    EXPECT_EQ(to_string(context, name.get()), "kept1");
    // The handle is static and would otherwise carry a script value beyond the end of its context.
    box::lent.reset();
}

}  // namespace

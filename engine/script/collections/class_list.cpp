/*
 * Lets scripts read and edit the words of an element's class attribute. Queries use the words as
 * the element has them, while a change builds the whole new text first and then sets the attribute
 * once, however many names were given. The list object has no words of its own, so it follows
 * changes made elsewhere. class_list_of keeps one list for each element by storing it on the
 * element's script object.
 */
#include "script/collections/class_list.h"

#include "script/dom/iterators.h"
#include "script/dom/wrapper_cache.h"
#include "script/script_runtime.h"

namespace qjs {

namespace {

using html::element;
using names = rest<tool::ustring>;

tool::slice<tool::wchars> words(const element& e) { return e.attributes().classes(); }
int count(element& e) { return int(words(e).size()); }
tool::wchars item(element& e, int index) {
    // An index out of range, negative ones included, gives an empty slice.
    return index >= 0 && index < count(e) ? words(e)[size_t(index)] : tool::wchars();
}
bool contains(element& e, tool::wchars name) { return e.has_class(name); }

const tool::ustring& value(element& e) { return e.get_attribute(html::attr::class_); }
void write(const xcontext& c, element& e, tool::ustring text) {
    e.set_attribute(html::attr::class_, std::move(text), c.view());
}
void set_value(const xcontext& c, element& e, tool::ustring text) {
    // Empty text removes the attribute instead of leaving an empty one behind.
    text.is_empty() ? void(e.remove_attribute(html::attr::class_, c.view())) : write(c, e, std::move(text));
}

// The blank goes only between words: "b" added to "a" gives "a b", and added to empty text just
// "b".
void add_word(tool::ustring& text, tool::wchars word) {
    if (!text.is_empty()) text += u' ';
    text += word;
}

// The words that aren't among the names.
tool::ustring without(const element& e, tool::slice<tool::ustring> left_out) {
    tool::ustring text;
    // Built from the words and not by cutting the text, so spacing is evened out: "a  b   c"
    // without "b" becomes "a c".
    for (tool::wchars word : words(e)) {
        if (std::none_of(left_out.begin(), left_out.end(), [&](const tool::ustring& n) { return n == word; }))
            add_word(text, word);
    }
    return text;
}

// Whether something has changed.
bool add(const xcontext& c, element& e, names added) {
    // Starts from the old text, which keeps its words in their order; trimmed, so that no blank at
    // the end doubles the one from add_word.
    tool::ustring text(value(e).to_slice().trim());
    bool any = false;
    for (const tool::ustring& name : added) {
        if (name.is_empty() || e.has_class(name)) continue;
        add_word(text, name);
        any = true;
    }
    // When all names were empty or there already, the attribute isn't touched at all.
    if (any) write(c, e, text);
    return any;
}

bool remove(const xcontext& c, element& e, names removed) {
    // Returns before any write, so a call that removes nothing leaves the text and its spacing as
    // they were.
    if (std::none_of(removed.begin(), removed.end(), [&](const tool::ustring& n) { return e.has_class(n); }))
        return false;
    write(c, e, without(e, {removed.data(), removed.size()}));
    return true;
}

// Answers whether the element has the class now.
bool toggle(const xcontext& c, element& e, tool::ustring name, std::optional<bool> wanted) {
    // Without a wanted state the present one is flipped. With one, toggle("a", true) on an element
    // that has "a" takes neither branch and answers true.
    const bool has_it = e.has_class(name), is_wanted = wanted.value_or(!has_it);
    if (is_wanted && !has_it) {
        tool::ustring text = value(e);
        add_word(text, name);
        write(c, e, text);
    } else if (!is_wanted && has_it) {
        // Through set_value, so that toggling off the only word removes the attribute.
        set_value(c, e, without(e, {&name, 1}));
    }
    return e.has_class(name);
}

// The new one comes last.
bool replace(const xcontext& c, element& e, tool::ustring old, tool::ustring fresh) {
    // When the old word is missing, the new one isn't added either.
    if (!e.has_class(old)) return false;
    // Replacing "a" by "d" in "a b c" gives "b c d".
    tool::ustring text = without(e, {&old, 1});
    add_word(text, fresh);
    write(c, e, text);
    return true;
}

// The keys of the list are positions, as for an array: for "a b", keys gives 0 and 1, and entries
// gives [0, "a"] and [1, "b"].
int key(element&, int index) { return index; }
struct entry {
    int index;
    tool::wchars word;
};
entry entry_at(element& e, int index) { return {index, item(e, index)}; }

}  // namespace

template <>
struct result<entry> {
    static JSValue make(call& c, const entry& e) {
        // add_item may throw, and the hvalue then frees the unfinished array.
        hvalue both(new_array(c.context));
        add_item(c.context, both.get(), 0, make_number(int64_t(e.index)));
        add_item(c.context, both.get(), 1, make_string(c.context, e.word));
        return both.release();
    }
};

namespace {

constexpr uint8_t visible = JS_PROP_CONFIGURABLE | JS_PROP_ENUMERABLE;

constinit const auto rows = members<self_or<"Element was deleted">>(
    tag("Element.ClassList"), method<item>("item", 1), method<contains>("contains", 1), method<add>("add", 1),
    method<remove>("remove", 1), method<toggle>("toggle", 2), getter<count>("length", visible),
    accessor<value, set_value>("value", visible), method<iterate<element, count, item>>(symbol_iterator, 0),
    alias("values", symbol_iterator), method<iterate<element, count, key>>("keys", 0),
    method<iterate<element, count, entry_at>>("entries", 0), method<replace>("replace", 2));

}  // namespace

constinit const script_class class_list_class{.name = "ClassList",
                                              .published_on = "Element",
                                              .holds = holds<element>,
                                              .constructor = unbound,
                                              .members = rows,
                                              .finalizer = finalize_companion};

hvalue class_list_of(const xcontext& c, element& e) {
    const hvalue owner(wrap_node(c, &e));
    const JSAtom name = c.runtime()[name::classList];
    JSPropertyDescriptor known{};
    // Looks at the object's own properties only; an ordinary read would go on to the prototype.
    const int is_there = JS_GetOwnProperty(c, &known, owner.get(), name);
    if (is_there < 0) throw exec_exception();
    if (is_there) {
        // The descriptor comes with references of its own. These two wrappers free the getter and
        // the setter, while the value passes to the caller.
        hvalue get(known.getter), set(known.setter);
        return hvalue(known.value);
    }
    hvalue list(new_companion(c, class_list_class, &e));
    // The copy gives the property a reference of its own, and the other one is returned. The
    // property isn't writable, so a plain assignment can't replace the list.
    JS_DefinePropertyValue(c, owner.get(), name, hvalue(list).release(), visible);
    return list;
}

}  // namespace qjs

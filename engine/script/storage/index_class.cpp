// Storage.Index and its iterators: stored objects by their keys.
#include "foundation/keyword_table.h"
#include "script/binding/class_table.h"
#include "script/script_runtime.h"
#include "script/storage/storage_classes.h"
#include "storage/index_cursor.h"

#include <cmath>

namespace qjs {

using namespace storage;

namespace {

// create_index reads these names and the type getter gives them back, so a change to one word
// changes both.
constexpr tool::keyword key_words[] = {{int(value_kind::integer), u"integer"},
                                       {int(value_kind::date), u"date"},
                                       {int(value_kind::real), u"float"},
                                       {int(value_kind::text), u"string"},
                                       {int(value_kind::big_integer), u"long"}};
constexpr tool::keyword_table key_kinds{u"index type", key_words};

// ---- Keys

// The bytes of a script's value as a key of an index.
class script_key {
public:
    // The kind wanted by the index matters for numbers alone. Null and undefined become an empty
    // text key, the same as an empty string. A value that fits no case, such as a plain object or
    // a date that is NaN, leaves the kind at boolean.
    script_key(JSContext* c, JSValueConst value, value_kind wanted) {
        double date;
        if (JS_IsString(value) || JS_IsNull(value) || is_undefined(value)) {
            text_ = JS_IsString(value) ? to_string(c, value) : tool::string();
            kind_ = value_kind::text;
        } else if (JS_IsNumber(value) || JS_IsBigInt(c, value)) {
            set_number(c, value, wanted);
        } else if (script_date_of(value, &date) && !std::isnan(date)) {
            set(value_kind::date, stored_date(date));
        }
    }
    operator index_key() const {
        // The key only points into text_, so this object has to outlive each index_key made from
        // it.
        const char* start = text_.c_str();
        return {kind_, {reinterpret_cast<const tool::byte*>(start), size_t(text_.length())}};
    }

private:
    // As the index has its numbers, if that keeps the value.
    void set_number(JSContext* c, JSValueConst value, value_kind wanted) {
        const bool is_big = JS_IsBigInt(c, value);
        // A big integer is not read as a double, which could round it. Its value comes from
        // int64_of, which gives none beyond 64 bits.
        const double real = is_big ? 0 : to_double(c, value);
        // The bound keeps the cast to int64_t defined. Infinity equals its own trunc and is
        // stopped by the bound alone, while NaN already fails the comparison with itself.
        const bool is_whole = real == std::trunc(real) && std::abs(real) < 0x1p63;
        const std::optional<int64_t> whole = is_big     ? int64_of(c, value)
                                             : is_whole ? std::optional(int64_t(real))
                                                        : std::nullopt;
        // In an integer index 2.0 becomes the int32_t 2. There 2.5 is not whole, and 3000000000
        // comes back from int32_t as another number, so both match no case and the kind stays
        // boolean.
        if (wanted == value_kind::real && (whole ? std::abs(*whole) <= 1ll << 53 : !is_big && !std::isnan(real)))
            set(wanted, whole ? double(*whole) : real);
        else if (wanted == value_kind::integer && whole && *whole == int32_t(*whole))
            set(wanted, int32_t(*whole));
        else if (wanted == value_kind::big_integer && whole)
            set(wanted, *whole);
    }
    template <class T>
    void set(value_kind kind, T value) {
        kind_ = kind;
        // These are the raw bytes of the value, so T decides the length of the key: 4 for an
        // int32_t, 8 for an int64_t or a double. The length is passed along because such bytes may
        // contain zeros.
        text_ = tool::string(reinterpret_cast<const char*>(&value), sizeof value);
    }

    value_kind kind_ = value_kind::boolean;  // no index has such keys
    tool::string text_;
};

// ---- Members

// Where its own storage has closed, another one may have come to lead to it.
open_storage& storage_of(script_index& i) {
    // The content is there once read_all has copied the index on closing. The storage is taken
    // from the index again after hand_over, as that call may have replaced it.
    if (i.content) i.storage->hand_over();
    return *i.storage;
}

int length(script_index& i) {
    return storage_of(i).use([&](dbEngine& d) { return int(dbIndexTree(d, i.number).count()); });
}
bool is_unique(script_index& i) {
    return storage_of(i).use([&](dbEngine& d) { return dbIndexTree(d, i.number).is_unique(); });
}
JSValue type(call& c, script_index& i) {
    return storage_of(i).use([&](dbEngine& d) {
        const std::u16string_view name = key_kinds.name_of(int(dbIndexTree(d, i.number).keys()));
        // A kind of key that key_words doesn't list has no name and gives null.
        return name.empty() ? JS_NULL : make_string(c.context, name);
    });
}

std::vector<oid> find(call& c, script_index& i, JSValueConst key) {
    return storage_of(i).use(
        [&](dbEngine& d) {
            const dbIndexTree tree(d, i.number);
            // The tree comes first because its kind of keys decides how a number is written: 5
            // takes 4 bytes in an integer index and is the double 5.0 in a float one.
            const script_key wanted(c.context, key, tree.keys());
            // The same key stands at both ends, so the range is that one key.
            return tree.search({.from = wanted, .till = wanted});
        },
        std::vector<oid>());
}

// A unique index answers with the object or undefined, any other with an array, which is empty if
// nothing was found.
hvalue get(call& c, script_index& i, JSValueConst key) {
    const std::vector<oid> found = find(c, i, key);
    // The storage is read from the index at each call, so this follows a change that storage_of
    // made in find.
    const auto object = [&](oid o) { return i.storage->object(value_kind::object, o); };
    if (is_unique(i)) return found.empty() ? hvalue(JS_UNDEFINED) : object(found.front());
    hvalue all(new_array(c.context));
    for (size_t n = 0; n < found.size(); ++n) add_item(c.context, all.get(), int(n), object(found[n]).release());
    return all;
}

// Arrays are refused as well, since stored_kind_of tells them apart from objects.
bool set(call& c, script_index& i, JSValueConst key, JSValueConst object, bool replaces) {
    if (stored_kind_of(object) != STORED_AS_OBJECT) throw om::type_error("index can contain only plain objects");
    return storage_of(i).use(
        [&](dbEngine& d) {
            dbIndexTree tree(d, i.number);
            const script_key wanted(c.context, key, tree.keys());
            // This comes before number_of, which gives a new object a number and links it to the
            // storage. If the check throws, the object is left as it was.
            tree.check(wanted);
            return tree.insert(wanted, i.storage->number_of(object), replaces);
        },
        false);
}

bool remove(call& c, script_index& i, JSValueConst key, JSValueConst object) {
    if (is_missing(key)) throw om::type_error("no key to delete");
    return storage_of(i).use(
        [&](dbEngine& d) {
            // An object without a link to this storage can't be in the index, so the answer is
            // false before the tree is opened. Where no object is given, 0 is passed in place of
            // its number.
            const StoredLink* link = stored_link_of(object, i.storage.get());
            if (!is_undefined(object) && !JS_IsNull(object) && !link) return false;
            dbIndexTree tree(d, i.number);
            return tree.remove(script_key(c.context, key, tree.keys()), link ? link->id : 0);
        },
        false);
}

void clear(script_index& i) {
    storage_of(i).use([&](dbEngine& d) { dbIndexTree(d, i.number).clear(); });
}

// ---- Iterators

// All of what lies between two keys, object by object.
struct index_walk : tool::resource {
    // In the initializers, index inside the parentheses is the number that was passed, not the
    // member of that name.
    index_walk(open_storage& s, dbEngine& d, oid index, const key_range& range, bool is_ascending)
        : storage(&s), index(s.index(index)), cursor(d, index, range, is_ascending) {}
    // Members end in reverse order, so the cursor goes before the index and the storage that it
    // works on.
    const tool::handle<open_storage> storage;
    const hvalue index;  // it stays in the database as long as a script holds it
    dbIndexCursor cursor;
};

tool::handle<index_walk> select(call& c, script_index& i, JSValueConst from, JSValueConst till,
                                std::optional<bool> is_ascending, std::optional<bool> with_from,
                                std::optional<bool> with_till) {
    return storage_of(i).use([&](dbEngine& d) -> tool::handle<index_walk> {
        const value_kind keys = dbIndexTree(d, i.number).keys();
        const script_key first(c.context, from, keys), last(c.context, till, keys);
        key_range range{.with_from = with_from.value_or(true), .with_till = with_till.value_or(true)};
        // A script_key made from null would be an empty text, which is a bound like any other. So
        // a missing end is not set at all and the range stays open there.
        if (!is_undefined(from) && !JS_IsNull(from)) range.from = first;
        if (!is_undefined(till) && !JS_IsNull(till)) range.till = last;
        return new index_walk(*i.storage, d, i.number, range, is_ascending.value_or(true));
    });
}
tool::handle<index_walk> all(call& c, script_index& i) { return select(c, i, JS_UNDEFINED, JS_UNDEFINED, {}, {}, {}); }

hvalue next(call& c, index_walk& w) {
    // The number 0 means that the walk is over: value is then undefined and done is true.
    const oid found = w.storage->use([&](dbEngine&) { return w.cursor.next(); });
    hvalue step(JS_NewObject(c.context));
    hvalue value = found ? w.storage->object(value_kind::object, found) : hvalue(JS_UNDEFINED);
    const qjs::runtime& names = c.context.runtime();
    // The engine takes over the value even when this fails, hence the release.
    JS_DefinePropertyValue(c.context, step.get(), names[name::value], value.release(), JS_PROP_C_W_E);
    JS_DefinePropertyValue(c.context, step.get(), names[name::done], JS_NewBool(c.context, !found), JS_PROP_C_W_E);
    return step;
}
// An iterator that returns itself can be used directly in a for-of loop.
same_object itself(index_walk&) { return {}; }
// This tells the cycle collector of the reference to the index. A reference that isn't reported
// counts as one from outside, and a cycle through it would never be freed.
void mark_walk(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    if (const index_walk* w = held_alone<index_walk>(object)) JS_MarkValue(engine, w->index.get(), mark);
}

void mark_content(JSRuntime* engine, JSValueConst object, JS_MarkFunc* mark) {
    const auto* i = held_alone<script_index>(object);
    if (!i || !i->content) return;
    // Without content the index holds no script values itself. After read_all it holds one for
    // each item, and those may lead back to the index.
    for (const auto& [key, item] : i->content->items) JS_MarkValue(engine, item.get(), mark);
}

constinit const auto index_members = members<self_or<"invalid Index">>(
    tag("Storage.Index"), method<get>("get", 1), method<set>("set", 3), method<remove>("delete", 2),
    method<clear>("clear", 0), method<select>("select", 5), getter<length>("length"), getter<is_unique>("unique"),
    getter<type>("type"), method<all>(symbol_iterator, 0));
constinit const script_class index_class{.name = "Index",
                                         .published_on = nullptr,
                                         .holds = holds<script_index>,
                                         .members = index_members,
                                         .mark = mark_content};

constinit const auto walk_members =
    members(tag("Storage.IndexIterator"), method<next>("next", 0), method<itself>(symbol_iterator, 0));
constinit const script_class walk_class{.name = "Storage.IndexIterator",
                                        .published_on = nullptr,
                                        .holds = holds<index_walk>,
                                        .members = walk_members,
                                        .mark = mark_walk};

}  // namespace

void declare_index_classes(JSContext* c) {
    declare(c, index_class);
    declare(c, walk_class);
}

// An unknown type throws before anything is created. The index is unique unless the caller says
// otherwise.
hvalue create_index(open_storage& s, tool::wchars type, std::optional<bool> is_unique) {
    const tool::keyword* known = key_kinds.find(type);
    if (!known) throw om::type_error("invalid Index type");
    const oid made =
        s.use([&](dbEngine& d) { return dbIndexTree::create(d, value_kind(known->code), is_unique.value_or(true)); });
    return s.index(made);
}

}  // namespace qjs

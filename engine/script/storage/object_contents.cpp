// What is in a script object, and what of it lies in its database.
#include "foundation/text_format.h"
#include "script/object_properties.h"
#include "script/storage/storage_classes.h"

#include <cmath>

namespace qjs {

using namespace storage;

namespace {

constexpr int64_t milliseconds_to_1970 = 11644473600000;  // from 1601, where stored dates begin

[[noreturn]] void refuse_record() { throw dbException(dbException::damaged, "Bad object descriptor"); }

tool::chars characters(tool::bytes b) { return {reinterpret_cast<const char*>(b.data()), b.size()}; }

// A first byte of 1 or 2 says how the rest is written.
JSValue make_text(JSContext* c, tool::bytes text) {
    // After a 2 come UTF-16 units, after a 1 UTF-8, and with any other first byte the whole is
    // UTF-8. Three bytes 2, 0x41, 0 give (3 - 1) / 2 = 1 unit. The copy is needed because the
    // units start at an odd offset and may not be aligned.
    if (!text.is_empty() && text.front() == 2) {
        std::u16string units((text.size() - 1) / 2, 0);
        std::memcpy(units.data(), text.data() + 1, units.size() * 2);
        return make_string(c, units);
    }
    return make_string_utf8(c, characters(!text.is_empty() && text.front() == 1 ? text.skip(1) : text));
}

// This is a coarse choice: inner_values::found ignores those that are neither a date nor a buffer.
bool may_change_unseen(const hvalue& v) { return JS_IsObject(v.get()) && stored_kind_of(v.get()) == STORED_AS_NOTHING; }

JSValue make_buffer(JSContext* c, tool::bytes b) { return JS_NewArrayBufferCopy(c, b.data(), b.size()); }

}  // namespace

std::optional<int64_t> int64_of(JSContext* c, JSValueConst big) {
    int64_t number = 0;
    // The engine keeps just the low 64 bits: 2^64 + 5 comes out as 5. Comparing the result with
    // the original shows the loss.
    JS_ToBigInt64(c, &number, big);
    if (!script_is_same(c, big, hvalue(JS_NewBigInt64(c, number)).get())) return {};
    return number;
}

// Counts 100 ns steps from 1601, 10000 to a millisecond. The start of 1970, 0, becomes
// 116444736000000000, and read turns it back by dividing first and subtracting then. Fractions of
// a millisecond are dropped.
int64_t stored_date(double milliseconds) { return (int64_t(milliseconds) + milliseconds_to_1970) * 10000; }

// ---- Saving

std::exception_ptr open_storage::save(JSValueConst object, oid number) {
    const bool is_array = stored_kind_of(object) == STORED_AS_ARRAY;
    std::string class_name;
    dbObjectWriter values;
    uint32_t count = 0;
    std::exception_ptr failure;
    // Saving goes on after a failure, so that one bad property doesn't cost the others. The first
    // failure is the one that save answers.
    const auto try_to = [&](auto&& body) {
        const std::exception_ptr why = attempt(body);
        if (!failure) failure = why;
        return !why;
    };
    const auto add = [&](JSAtom key) {
        // Taken before the name is written: if the value then fails or has no stored form, shorten
        // removes both, and no name is left without its value.
        const size_t before = values.size();
        bool is_written = false;
        try_to([&] {
            hvalue value = context_.get(object, key);
            if (!is_array) values.add_text(name_to_save(key));
            is_written = write(values, value.get());
            if (!is_written) leave_out(key, is_array);
            if (is_written && may_change_unseen(value))
                inner_.found(number, hatom(context_, JS_DupAtom(context_, key)), value);
        });
        if (!is_written) values.shorten(before);
        return is_written;
    };

    // Without this, found would meet the old entries and keep their hashes, and the object would
    // count as changed again after each save.
    inner_.forget(number);
    try_to([&] {
        // An object that scripts haven't touched yet is empty here. It has to be read first, or
        // its record would be overwritten with nothing.
        if (stored_object_fill(context_, object)) throw exec_exception();
        if (!is_array) {
            class_name = class_name_of(object);
            for (const hatom& key : property_names(context_, object)) count += add(key);
            return;
        }
        const auto length = uint32_t(to_int64(context_, context_.get(object, name::length).get()));
        const uint32_t holes = stored_hole_count(object);
        const bool is_mostly_holes = holes > 1'000'000;  // each takes space and time
        // With a length of 2000003 and 2000000 holes, the items 0 to 2 are written, and then the
        // failure is reported. Up to a million holes are written out as nulls.
        for (; count < (is_mostly_holes ? length - holes : length); ++count) {
            // The null keeps the place of an item that can't be stored, or those after it would
            // move down by one.
            if (!add(hatom(context_, JS_NewAtomUInt32(context_, count)))) values.add_null();
        }
        if (is_mostly_holes) fail("a list has over a million holes; use an object for numbers so far apart");
    });
    const value_kind kind = is_array ? value_kind::list : value_kind::map;
    // Without room, what the database has of it stays.
    if (!try_to([&] { classes_->store(number, class_name, kind, count, values); }) && !database_->has(number)) {
        // Others may already refer to this number, and fill refuses a number without a record. An
        // empty record keeps them readable.
        dbObjectWriter nothing;
        classes_->store(number, class_name, kind, 0, nothing);
    }
    // As changed, it isn't skipped when save_changed takes it from unsaved_ for another try.
    stored_link_of(object, this)->state = failure ? STORED_CHANGED : STORED_LOADED;
    return failure;
}

tool::string open_storage::name_to_save(JSAtom key) const {
    constexpr size_t longest = 1021;
    const tool::string name = atom_text(context_, key);
    // The limit counts bytes, not characters. The exception ends in the try_to of add, so a name
    // that is too long costs only its own property.
    if (size_t(name.length()) > longest)
        fail(tool::format("a name has more than %u bytes: %.40s…", longest, name).c_str());
    return name;
}

void open_storage::leave_out(JSAtom key, bool is_item) const {
    constexpr char item[] = "Storage: \"[%s]\" has no stored form and is left out\n",
                   property[] = "Storage: \"%s\" has no stored form and is left out\n";
    context_.print(html::debug_severity::ignored, tool::wformat(is_item ? item : property, atom_text(context_, key)));
}

// That of the script's class whose object it is.
std::string open_storage::class_name_of(JSValueConst object) const {
    // Only the direct prototype is looked at. A class without a name counts as none.
    const hvalue prototype(JS_GetPrototype(context_, object));
    if (JS_IsObject(prototype.get())) {
        const hvalue constructor = context_.get(prototype.get(), name::constructor);
        if (stored_kind_of(constructor.get()) == STORED_AS_CLASS) {
            const tool::string name = to_string(context_, context_.get(constructor.get(), name::name).get());
            if (*name.c_str()) return name.c_str();
        }
    }
    // The name must not be empty: save leaves it empty for arrays, and object_or_array tells an
    // array by that.
    return "Object";
}

bool open_storage::write(dbObjectWriter& out, JSValueConst value) {
    // With the shift to 1601 this makes about 9.116e18 steps, just below the 9.223e18 that an
    // int64_t can hold.
    constexpr double most_milliseconds = 9e14;  // in 100 ns, they fit 64 bits
    double date;
    ScriptBytes bytes;
    switch (JS_VALUE_GET_NORM_TAG(value)) {
        case JS_TAG_INT: out.add(value_kind::integer, int32_t(JS_VALUE_GET_INT(value))); return true;
        case JS_TAG_FLOAT64: out.add(value_kind::real, JS_VALUE_GET_FLOAT64(value)); return true;
        case JS_TAG_BOOL: out.add(value_kind::boolean, uint8_t(JS_VALUE_GET_BOOL(value))); return true;
        case JS_TAG_NULL:
        // Undefined is stored as null and comes back as null.
        case JS_TAG_UNDEFINED: out.add_null(); return true;
        case JS_TAG_STRING: out.add_text(to_string(context_, value)); return true;
        case JS_TAG_BIG_INT:
            if (const auto number = int64_of(context_, value)) {
                out.add(value_kind::big_integer, *number);
                return true;
            }
            return false;
        case JS_TAG_OBJECT: break;
        default: return false;
    }
    if (script_date_of(value, &date)) {
        // Written as a negation so that an invalid date, which is NaN, is refused too.
        if (!(std::abs(date) < most_milliseconds)) return false;
        out.add(value_kind::date, stored_date(date));
        return true;
    }
    if (script_bytes_of(value, &bytes)) {
        out.add_bytes({bytes.data, bytes.length});
        return true;
    }
    if (auto* index = find_native<script_index>(native_in(value))) {
        const oid number = number_of(*index, value);
        // Without a number nothing is written, and the answer is false, so that add drops the
        // property.
        if (number) out.add(value_kind::index, number);
        return number;
    }
    const StoredKind kind = stored_kind_of(value);
    if (kind != STORED_AS_OBJECT && kind != STORED_AS_ARRAY) return false;
    // The reference is written before the object itself is. number_of gives a new object its
    // number at once, so objects that refer to each other don't lead to endless saving.
    out.add(kind == STORED_AS_ARRAY ? value_kind::array : value_kind::object, number_of(value));
    return true;
}

// ---- Loading

void open_storage::fill(JSValueConst object, oid number) {
    use([&](dbEngine& database) {
        const bool is_array = stored_kind_of(object) == STORED_AS_ARRAY;
        hvalue prototype;
        // All of it is read before the first property is defined: then nothing can fail any more.
        std::vector<hatom> names;
        std::vector<hvalue> contents;
        try {
            const record r = database.load(number);
            if (!r) refuse_record();
            // A class that no script has registered leaves the object with the prototype it has.
            const auto known = prototypes_.find(std::string(classes_->name_of(r)));
            if (known != prototypes_.end()) prototype = known->second;
            dbObjectReader values(r);
            // The first value of a record is its head, with the kind and the count. A list then
            // has one value for each item, a map a name and a value for each property: two
            // properties take four more steps.
            if (!values.next() || values.kind != (is_array ? value_kind::list : value_kind::map)) refuse_record();
            for (uint32_t rest = values.count; rest > 0; --rest) {
                if (!is_array) {
                    if (!values.next() || values.kind != value_kind::text) refuse_record();
                    names.emplace_back(context_,
                                       JS_ValueToAtom(context_, hvalue(make_text(context_, values.content)).get()));
                }
                if (!values.next()) refuse_record();
                // Nobody stores a reference to nothing: the disk has lost it. Saved without it, the rest would be
                // garbage.
                if (is_reference(values.kind) && !values.as<oid>()) refuse_record();
                contents.push_back(read(values));
                // A reference into the vector, so when found puts in the value that scripts
                // already hold, that one gets defined below.
                hvalue& content = contents.back();
                if (JS_IsException(content.get())) throw exec_exception();
                if (!may_change_unseen(content)) continue;
                inner_.found(number,
                             hatom(context_, is_array ? JS_NewAtomUInt32(context_, uint32_t(contents.size() - 1))
                                                      : JS_DupAtom(context_, names.back())),
                             content);
            }
        } catch (const dbException& e) {
            // This throws again unless the storage is read-only and the record is damaged. In that
            // case what was read so far is defined.
            check_damage(e);  // who can't save it gets what is there
        }
        if (!prototype.is_empty()) JS_SetPrototype(context_, object, prototype.get());
        // Runs over the contents, not the names: if reading stopped between a name and its value,
        // there is one name more.
        for (size_t i = 0; i < contents.size(); ++i) {
            const int done =
                is_array
                    ? JS_DefinePropertyValueUint32(context_, object, uint32_t(i), contents[i].release(), JS_PROP_C_W_E)
                    : JS_DefinePropertyValue(context_, object, names[i], contents[i].release(), JS_PROP_C_W_E);
            if (done < 0) throw exec_exception();
        }
    });
}

hvalue open_storage::read(const dbObjectReader& stored) {
    const tool::bytes content = stored.content;
    switch (stored.kind) {
        case value_kind::object:
        case value_kind::array:
        case value_kind::index: return object(stored.kind, stored.as<oid>());
        case value_kind::boolean: return hvalue(JS_NewBool(context_, stored.as<uint8_t>()));
        case value_kind::integer: return hvalue(JS_NewInt32(context_, stored.as<int32_t>()));
        case value_kind::real: return hvalue(make_number(stored.as<double>()));
        case value_kind::big_integer: return hvalue(JS_NewBigInt64(context_, stored.as<int64_t>()));
        case value_kind::date:
            return hvalue(script_new_date(context_, double(stored.as<int64_t>() / 10000 - milliseconds_to_1970)));
        case value_kind::text:
            // The first byte tells texts from buffers here: after a 0 come the bytes of a buffer.
            // Empty content has no such byte and becomes null.
            if (content.is_empty()) return hvalue(JS_NULL);
            return hvalue(content.front() ? make_text(context_, content) : make_buffer(context_, content.skip(1)));
        case value_kind::bytes: return hvalue(content.is_empty() ? JS_NULL : make_buffer(context_, content));
        case value_kind::list:
        // These two are the head of a record and can't be a value inside one.
        case value_kind::map: refuse_record();
    }
    return hvalue(JS_NULL);
}

}  // namespace qjs

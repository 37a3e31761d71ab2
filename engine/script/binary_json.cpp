#include "script/binary_json.h"

#include "foundation/array.h"
#include "script/script_calls.h"

#include <optional>

namespace qjs {

namespace {

// A record is the length of its content, the high byte first, and the content.
constexpr size_t prefix = 4, longest = 1 << 30;

void write_length(tool::byte* to, size_t length) {
    for (size_t i = 0; i < prefix; ++i) to[i] = tool::byte(length >> (24 - 8 * i));
}
size_t read_length(const tool::byte* from) {
    return size_t(from[0]) << 24 | size_t(from[1]) << 16 | size_t(from[2]) << 8 | from[3];
}

// What has arrived so far; a record may come in any number of pieces.
class bjson_stream final : public tool::resource_x<bjson_stream> {
public:
    void add(tool::bytes piece) {
        arrived_.remove_range(0, std::exchange(taken_, 0));
        arrived_.push_range(piece);
    }
    // The next one's content; null when it isn't all there. Throws when it can't be a record: what has arrived is
    // something else then, and is dropped.
    std::optional<tool::bytes> take_record() {
        const tool::bytes rest = arrived_.to_slice().skip(size_t(taken_));
        if (rest.size() < prefix) return {};
        const size_t length = read_length(rest.data());
        if (length > longest) {
            arrived_.clear();
            taken_ = 0;
            throw om::range_error("the record is too long");
        }
        if (rest.size() < prefix + length) return {};
        taken_ += int(prefix + length);
        return tool::bytes(rest.data() + prefix, length);
    }

private:
    tool::array<tool::byte> arrived_;
    int taken_ = 0;
};

tool::handle<bjson_stream> make_stream() { return new bjson_stream; }

JSValue pack(JSContext* c, bjson_stream&, JSValueConst value) {
    size_t length = 0;
    uint8_t* content = JS_WriteObject(c, &length, value, JS_WRITE_OBJ_REFERENCE);
    if (!content) throw exec_exception();
    tool::array<tool::byte> record;
    record.resize(int(prefix + length));
    write_length(record.begin(), length);
    std::copy_n(content, length, record.begin() + prefix);
    js_free(c, content);
    return JS_NewArrayBufferCopy(c, record.begin(), size_t(record.size()));
}

bool unpack(JSContext* c, bjson_stream& stream, JSValueConst piece, JSValueConst receiver) {
    ScriptBytes bytes;
    if (!script_bytes_of(piece, &bytes)) throw om::type_error("ArrayBuffer is expected");
    stream.add({bytes.data, bytes.length});
    const xcontext context = c;
    while (const auto record = stream.take_record()) {
        // Throws what the engine says of a damaged one.
        const hvalue value(JS_ReadObject(c, record->data(), record->size(), JS_READ_OBJ_REFERENCE));
        if (JS_IsException(value.get())) throw exec_exception();
        if (!reported(context, [&] { context.call(receiver, JS_UNDEFINED, {value}); })) return false;
    }
    return true;
}

constinit const auto bjson_members = members(tag("BJSON"), method<pack>("pack", 1), method<unpack>("unpack", 2));

}  // namespace

constinit const script_class binary_json_class{.name = "BJSON",
                                               .holds = &native_type_of<bjson_stream>,
                                               .constructor = made_by<make_stream>,
                                               .members = bjson_members};

}  // namespace qjs

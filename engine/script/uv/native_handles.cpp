#include "script/uv/native_handles.h"

#include "foundation/encodings.h"

namespace qjs {

tool::async::dispatch* loop_for_handles(const xcontext& c) {
    tool::async::dispatch* loop = c.dispatch();
    if (!loop || loop->is_closed()) throw om::type_error("the page is closed");
    return loop;
}

// ---- Bytes

tool::byte* byte_block::resize(size_t size) {
    auto* moved = static_cast<tool::byte*>(std::realloc(data_, std::max<size_t>(size, 1)));
    if (!moved) return nullptr;
    size_ = size;
    return data_ = moved;
}

hvalue byte_block::to_script(const xcontext& c, tool::handle<byte_block> block) {
    block->add_ref();
    const auto release = [](JSRuntime*, void* owner, void*) { static_cast<byte_block*>(owner)->release(); };
    const JSValue buffer = JS_NewArrayBuffer(c, block->data_, block->size_, release, block.get(), false);
    if (!JS_IsException(buffer)) return hvalue(buffer);
    block->release();
    throw exec_exception();
}

argument<sent_bytes>::argument(call& c, JSValueConst given) : given_(given) {
    ScriptBytes content;
    if (JS_IsString(given))
        text_ = to_string(c.context, given);
    else if (!script_bytes_of(given, &content))
        throw om::type_error("text or bytes expected");
}

sent_bytes argument<sent_bytes>::get() const {
    ScriptBytes content;
    if (!script_bytes_of(given_, &content)) return {tool::bytes_of(text_)};
    return {{content.data, content.length}};
}

argument<byte_count>::argument(call& c, JSValueConst given) {
    constexpr double limit = double(int64_t(1) << 53);
    const double number = is_undefined(given) ? 0 : std::trunc(to_double(c.context, given));
    if (number < 0 || number >= limit) throw om::range_error("invalid array index");
    count.value = std::isnan(number) ? 0 : size_t(number);
}

}  // namespace qjs

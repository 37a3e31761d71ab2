// The members of WebGL contexts, as rows:
//
//     calls<&gl::BlendFunc>("blendFunc")    GL's own function; its types tell what the arguments become
//     own<buffer_data>("bufferData", 5)     one of ours: void buffer_data(webgl_context&, …)
//
// Both run with the context as the thread's. Where a function answers nothing, GL's error is thrown after it.
#pragma once

#include "script/webgl/webgl_context.h"

#include <span>

namespace qjs {

extern const member_rows webgl_constants, webgl_attribute_members, webgl_buffer_members, webgl_drawing_members,
    webgl_extension_members, webgl_framebuffer_members, webgl_program_members, webgl_query_members,
    webgl_texture_members, webgl_transform_feedback_members, webgl_uniform_members;

// ---- What arguments become

// Null for whatever is no such object; see webgl_context::name_of.
template <class Object>
struct any {
    Object* object = nullptr;
    operator Object*() const { return object; }
    Object* operator->() const { return object; }
};
template <class Object>
struct argument<any<Object>> {
    any<Object> found;
    argument(call&, JSValueConst v) : found{find_native<Object>(native_in(v))} {}
    any<Object> get() const { return found; }
};

// Sizes and offsets in bytes; 0 for what is no number.
struct gl_offset {
    GLintptr bytes = 0;
    operator GLintptr() const { return bytes; }
};
template <>
struct argument<gl_offset> {
    gl_offset value;
    argument(call& c, JSValueConst v) {
        const double number = is_missing(v) ? 0 : to_double(c.context, v);
        constexpr double most = double(1ll << 53);
        if (number == number) value.bytes = GLintptr(std::clamp(number, -most, most));
    }
    gl_offset get() const { return value; }
};

// Numbers of an Array or a typed array. One that has the right type already is read in place.
template <class Number>
struct gl_list : std::span<const Number> {};
template <class Number>
struct argument<gl_list<Number>> {
    std::vector<Number> converted;
    gl_list<Number> list;
    argument(call& c, JSValueConst v);
    const gl_list<Number>& get() const { return list; }
};

// Those of an ArrayBuffer, or the part that a typed array shows; scripts see what is written there. Looked up when all
// arguments have been converted.
struct gl_bytes {
    uint8_t* data = nullptr;  // null for what has no bytes
    size_t length = 0;
    explicit operator bool() const { return data; }
};
gl_bytes bytes_in(JSValueConst);
template <>
struct argument<gl_bytes> {
    JSValueConst value;
    argument(call&, JSValueConst v) : value(v) {}
    gl_bytes get() const { return bytes_in(value); }
};

// ---- Rows

namespace webgl {

template <class T>
struct as_argument {
    using type = std::conditional_t<
        std::is_floating_point_v<T>, float,
        std::conditional_t<std::is_same_v<T, GLboolean>, bool, std::conditional_t<sizeof(T) == 8, gl_offset, int>>>;
};

template <class Result>
Result nothing() {
    if constexpr (std::is_same_v<Result, JSValue>)
        return JS_UNDEFINED;
    else if constexpr (!std::is_void_v<Result>)
        return Result();
}

template <auto Function, class = decltype(Function)>
struct within;
template <auto Function, class Result, class... Arguments>
struct within<Function, Result (*)(webgl_context&, Arguments...)> {
    static Result run(webgl_context& w, Arguments... arguments) {
        if (!w.enter()) return nothing<Result>();
        if constexpr (std::is_void_v<Result>) {
            Function(w, std::forward<Arguments>(arguments)...);
            w.check();
        } else {
            return Function(w, std::forward<Arguments>(arguments)...);
        }
    }
};

template <auto Member, class = decltype(Member)>
struct plain;
template <auto Member, class... Arguments>
struct plain<Member, void (*gl_functions::*)(Arguments...)> {
    static constexpr int count = sizeof...(Arguments);
    static void run(webgl_context& w, typename as_argument<Arguments>::type... arguments) {
        (w.gl().*Member)(Arguments(arguments)...);
    }
};

}  // namespace webgl

template <auto Member>
constexpr auto calls(const char* name) {
    using plain = webgl::plain<Member>;
    return method<webgl::within<&plain::run>::run>(name, plain::count);
}
template <auto Function>
constexpr auto own(const char* name, uint8_t length) {
    return method<webgl::within<Function>::run>(name, length);
}

struct gl_constant {
    const char* name;
    int value;
};
template <size_t Count>
constexpr member_table<Count, 0> constant_rows(const gl_constant (&constants)[Count]) {
    member_table<Count, 0> table;
    for (size_t i = 0; i < Count; ++i)
        table.members[i] = constant(constants[i].name, constants[i].value, JS_PROP_ENUMERABLE).row;
    return table;
}

// GL reads no pixels where edges are smooth: meanwhile, the picture is bound as it is seen.
class reading_scope {
public:
    explicit reading_scope(webgl_context& w) : w_(w), is_picture_(!w.bound<gl_kind::framebuffer>(GL_READ_FRAMEBUFFER)) {
        if (is_picture_) w.gl().BindFramebuffer(GL_READ_FRAMEBUFFER, w.picture().finished(w.gl()));
    }
    ~reading_scope() {
        if (is_picture_) w_.gl().BindFramebuffer(GL_READ_FRAMEBUFFER, w_.picture_framebuffer());
    }
    reading_scope(const reading_scope&) = delete;

private:
    webgl_context& w_;
    const bool is_picture_;
};

// ---- What several families do alike

using gl = gl_functions;

[[noreturn]] inline void refuse_operation() { throw om::type_error("GL_INVALID_OPERATION"); }
inline const void* as_pointer(GLintptr offset) { return reinterpret_cast<const void*>(offset); }
inline GLint parameter(const webgl_context& w, GLenum name) {
    GLint value = 0;
    w.gl().GetIntegerv(name, &value);
    return value;
}

// A null argument, or one of another context, is refused with this text.
template <class Object>
Object& wanted(const webgl_context& w, const any<Object>& given, const char* refusal) {
    if (!given || given->device != w.device()) throw om::type_error(refusal);
    return *given;
}

template <gl_kind Kind, auto Generate>
tool::handle<gl_object<Kind>> create(webgl_context& w) {
    GLuint name = 0;
    (w.gl().*Generate)(1, &name);
    return new gl_object<Kind>(w.device(), name);
}
// 1 or 0 for an object of the kind, false for all others.
template <gl_kind Kind, auto Ask>
JSValue is_object(webgl_context& w, any<gl_object<Kind>> o) {
    return o ? JS_NewInt32(nullptr, (w.gl().*Ask)(w.name_of(o.object))) : JS_FALSE;
}

template <gl_kind Kind>
void delete_object(webgl_context& w, gl_object<Kind>& o) {
    if (const GLuint name = std::exchange(o.name, 0)) w.device()->erase(Kind, name);
}

// {size, type, name} of what a program has; the three come from GL by number.
JSValue describe_active(const xcontext&, GLint size, GLenum type, const char* name);

}  // namespace qjs

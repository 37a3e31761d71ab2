// Shaders and programs, their attributes and uniforms.
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

// None for what is no location.
struct location : std::optional<webgl_uniform_location> {};

}  // namespace

// Turns a script's value into a uniform location. What holds something else leaves found empty and
// throws nothing here, so that each method decides what an empty location means; those below
// refuse it in number_of.
template <>
struct argument<location> {
    location found;
    argument(call&, JSValueConst v) {
        const native_link link = native_in(v);
        // The type must be tested before unpack, which reads the stored value as a
        // webgl_uniform_location.
        if (link.stored && native<webgl_uniform_location>::held_as(link.type))
            found.emplace(unpack<webgl_uniform_location>(link));
    }
    location get() const { return found; }
};

namespace {

// Used in two ways: wanted throws them, while shader_log and source_of_shader hand no_shader back
// as their text.
constexpr char no_shader[] = "shader is null", no_program[] = "program is null";
// GL cuts what is longer, so that at most 1023 characters and the zero arrive.
constexpr GLsizei most_text = 1024;  // of logs and names, with the zero at its end

// ---- Shaders

template <gl_kind Kind, class Make>
tool::handle<gl_object<Kind>> made(webgl_context& w, Make&& make) {
    // CreateShader and CreateProgram return their one name, where the Gen functions fill an array;
    // so these two can't go through create of method_table.h.
    return new gl_object<Kind>(w.device(), make());
}

tool::handle<webgl_shader> create_shader(webgl_context& w, int type) {
    return made<gl_kind::shader>(w, [&] { return w.gl().CreateShader(GLenum(type)); });
}
// The name in the object becomes 0 with the first deletion; a second one finds 0 and erases
// nothing.
void delete_shader(webgl_context& w, any<webgl_shader> s) { delete_object(w, wanted(w, s, no_shader)); }
void shader_source(webgl_context& w, any<webgl_shader> s, const tool::string& text) {
    const GLchar* const source = text.c_str();
    // GL gets the length in bytes with the pointer, and so doesn't look for a closing zero. It
    // copies the source, which is why text may end with this call.
    const auto length = GLint(text.length());
    w.gl().ShaderSource(wanted(w, s, no_shader).name, 1, &source, &length);
}
// A source that doesn't compile is no GL error and throws nothing; scripts learn of it from
// GL_COMPILE_STATUS and the log.
void compile_shader(webgl_context& w, any<webgl_shader> s) { w.gl().CompileShader(wanted(w, s, no_shader).name); }

JSValue shader_parameter(webgl_context& w, call& c, any<webgl_shader> s, int name) {
    // Taken before the switch, so that a null shader is refused even when the name is unknown too.
    const GLuint shader = wanted(w, s, no_shader).name;
    GLint value = 0;
    // Called from the known cases alone: other names throw without GL having seen them, and leave
    // no error behind in it.
    auto read = [&] {
        w.gl().GetShaderiv(shader, GLenum(name), &value);
        return value;
    };
    switch (name) {
        case GL_SHADER_TYPE:
        case GL_INFO_LOG_LENGTH:
        case GL_SHADER_SOURCE_LENGTH: return to_script(c, read());
        case GL_DELETE_STATUS:
        // GL answers these with 1 or 0, which scripts get as true or false; the cases above stay
        // numbers.
        case GL_COMPILE_STATUS: return to_script(c, read() != 0);
        default: throw om::type_error("GetShaderParameter: Invalid Enum.");
    }
}

tool::string shader_log(webgl_context& w, any<webgl_shader> s) {
    // No exception here, other than in shader_parameter: the script reads the refusal as if it
    // were the log.
    if (!s) return no_shader;
    // Filled with zeros, so that the log is an empty string if GL writes nothing.
    char text[most_text] = {};
    w.gl().GetShaderInfoLog(w.name_of(s.object), most_text, nullptr, text);
    return text;
}
tool::string source_of_shader(webgl_context& w, any<webgl_shader> s) {
    if (!s) return no_shader;
    GLint length = 0;
    w.gl().GetShaderiv(w.name_of(s.object), GL_SHADER_SOURCE_LENGTH, &length);
    // GL's length counts the closing zero already: for a source of 5 characters it is 6, and the
    // buffer has 7. The one more keeps a zero in the buffer when the length is 0, as for a shader
    // without source, so that data() is a proper string in that case too.
    std::vector<char> text(size_t(std::max(length, 0)) + 1);
    w.gl().GetShaderSource(w.name_of(s.object), length, nullptr, text.data());
    return text.data();
}

JSValue precision_format(webgl_context& w, const xcontext& c, int shader, int precision) {
    // If GL doesn't know the shader type or the precision it writes nothing, and the script gets
    // an object with three zeros.
    GLint range[2] = {}, bits = 0;
    w.gl().GetShaderPrecisionFormat(GLenum(shader), GLenum(precision), range, &bits);
    // Owned by format until release hands it to the caller; each JS_SetPropertyStr takes over the
    // value it is given.
    hvalue format(JS_NewObject(c));
    JS_SetPropertyStr(c, format.get(), "rangeMin", JS_NewInt32(c, range[0]));
    JS_SetPropertyStr(c, format.get(), "rangeMax", JS_NewInt32(c, range[1]));
    JS_SetPropertyStr(c, format.get(), "precision", JS_NewInt32(c, bits));
    return format.release();
}

// ---- Programs

tool::handle<webgl_program> create_program(webgl_context& w) {
    return made<gl_kind::program>(w, [&] { return w.gl().CreateProgram(); });
}
void delete_program(webgl_context& w, any<webgl_program> p) { delete_object(w, wanted(w, p, no_program)); }
void attach_shader(webgl_context& w, any<webgl_program> p, any<webgl_shader> s) {
    // The shader is looked at first: when both are null, the text is that of the shader. In
    // detach_shader it is that of the program.
    const GLuint shader = wanted(w, s, no_shader).name;
    w.gl().AttachShader(wanted(w, p, no_program).name, shader);
}
void detach_shader(webgl_context& w, any<webgl_program> p, any<webgl_shader> s) {
    const GLuint program = wanted(w, p, no_program).name;
    w.gl().DetachShader(program, wanted(w, s, no_shader).name);
}
// As with compiling, a failed link throws nothing by itself; GL_LINK_STATUS and the program's log
// tell of it.
void link_program(webgl_context& w, any<webgl_program> p) { w.gl().LinkProgram(wanted(w, p, no_program).name); }
void validate_program(webgl_context& w, any<webgl_program> p) { w.gl().ValidateProgram(wanted(w, p, no_program).name); }
void use_program(webgl_context& w, any<webgl_program> p) {
    // Null is allowed here, which is why wanted isn't asked: scripts put a program out of use with
    // it. The context is told as well as GL, so that its own record of the bound program follows.
    w.keep_bound(gl_kind::program, 0, p.object);
    w.gl().UseProgram(w.name_of(p.object));
}

// They stand for shaders that others own.
std::vector<tool::handle<webgl_shader>> attached_shaders(webgl_context& w, any<webgl_program> p) {
    constexpr GLsizei most = 1024;
    GLuint names[most];
    // Stays 0 for a null program, and the script gets an empty list; names is not read then.
    GLsizei count = 0;
    if (p) w.gl().GetAttachedShaders(w.name_of(p.object), most, &count, names);
    std::vector<tool::handle<webgl_shader>> shaders;
    for (GLsizei i = 0; i < count; ++i) {
        // Each call makes new objects for the same names. Owning must be switched off on every one
        // of them, since the shader's name belongs to the object that create_shader made.
        shaders.push_back(new webgl_shader(w.device(), names[i]));
        shaders.back()->owns_name = false;
    }
    return shaders;
}

JSValue program_parameter(webgl_context& w, call& c, any<webgl_program> p, int name) {
    // Works as shader_parameter does: first the program is checked, then the name is matched, and
    // GL is asked only for names in the list.
    const GLuint program = wanted(w, p, no_program).name;
    GLint value = 0;
    auto read = [&] {
        w.gl().GetProgramiv(program, GLenum(name), &value);
        return value;
    };
    // A name that is added here needs the right group: the upper one turns the number into true or
    // false, the lower one passes it on as it is.
    switch (name) {
        case GL_DELETE_STATUS:
        case GL_LINK_STATUS:
        case GL_VALIDATE_STATUS: return to_script(c, read() != 0);
        case GL_ACTIVE_UNIFORM_BLOCKS:
        case GL_INFO_LOG_LENGTH:
        case GL_ATTACHED_SHADERS:
        case GL_ACTIVE_UNIFORMS:
        case GL_ACTIVE_ATTRIBUTES:
        case GL_TRANSFORM_FEEDBACK_BUFFER_MODE:
        case GL_TRANSFORM_FEEDBACK_VARYINGS: return to_script(c, read());
        default: throw om::type_error("GetProgramParameter: Invalid Enum.");
    }
}
tool::string program_log(webgl_context& w, any<webgl_program> p) {
    char text[most_text] = {};
    // A null program throws here, while shader_log answers a null shader with a text.
    w.gl().GetProgramInfoLog(wanted(w, p, no_program).name, most_text, nullptr, text);
    return text;
}

void bind_attribute(webgl_context& w, any<webgl_program> p, int index, const tool::string& name) {
    // GL heeds this at the next link; a program that is linked already keeps its attributes where
    // they are.
    w.gl().BindAttribLocation(wanted(w, p, no_program).name, GLuint(index), name.c_str());
}
int attribute_location(webgl_context& w, any<webgl_program> p, const tool::string& name) {
    // −1 when the program has no active attribute of this name; that is an answer, no error.
    return w.gl().GetAttribLocation(wanted(w, p, no_program).name, name.c_str());
}

// One body for attributes and uniforms: GetActiveAttrib and GetActiveUniform take the same
// arguments, and the rows below name the one to call.
template <auto Describe>
JSValue active(webgl_context& w, const xcontext& c, any<webgl_program> p, int index) {
    // What describe_active gets if GL refuses the index: size 0, type 0 and an empty name.
    GLint size = 0;
    GLenum type = 0;
    char name[most_text] = {};
    (w.gl().*Describe)(wanted(w, p, no_program).name, GLuint(index), most_text, nullptr, &size, &type, name);
    return describe_active(c, size, type, name);
}

// A function template needs a row for each of its uses, with the GL function spelled out:
// is_object asks IsShader in one and IsProgram in the other.
constinit const auto program_rows =
    members(own<create_shader>("createShader", 1), own<delete_shader>("deleteShader", 1),
            own<is_object<gl_kind::shader, &gl::IsShader>>("isShader", 1), own<shader_source>("shaderSource", 2),
            own<compile_shader>("compileShader", 1), own<shader_parameter>("getShaderParameter", 2),
            own<shader_log>("getShaderInfoLog", 1), own<source_of_shader>("getShaderSource", 1),
            own<precision_format>("getShaderPrecisionFormat", 2), own<create_program>("createProgram", 0),
            own<delete_program>("deleteProgram", 1), own<is_object<gl_kind::program, &gl::IsProgram>>("isProgram", 1),
            own<attach_shader>("attachShader", 2), own<detach_shader>("detachShader", 2),
            own<attached_shaders>("getAttachedShaders", 1), own<link_program>("linkProgram", 1),
            own<use_program>("useProgram", 1), own<validate_program>("validateProgram", 1),
            own<program_parameter>("getProgramParameter", 2), own<program_log>("getProgramInfoLog", 1),
            own<bind_attribute>("bindAttribLocation", 3), own<attribute_location>("getAttribLocation", 2),
            own<active<&gl::GetActiveAttrib>>("getActiveAttrib", 2));

// ---- Uniforms

GLint number_of(location l) {
    // Only an empty location is refused. The number −1 passes, and GL ignores values that are set
    // there, so scripts may set uniforms that the linker has dropped.
    if (!l) throw om::type_error("location is null");
    return l->number;
}

webgl_uniform_location uniform_location(webgl_context& w, any<webgl_program> p, const tool::string& name) {
    // An unknown name makes no exception: the location simply holds GL's −1.
    return {w.gl().GetUniformLocation(wanted(w, p, no_program).name, name.c_str())};
}

// As floats, whatever its type.
JSValue uniform(webgl_context& w, call& c, any<webgl_program> p, location l) {
    const GLuint program = wanted(w, p, no_program).name;
    const GLint number = number_of(l);
    // GetUniformfv would answer −1 with an error, though the setters accept it.
    if (number < 0) return JS_UNDEFINED;
    // Room for a 4×4 matrix, the largest thing at one location. GL writes as many as the uniform
    // has; the others stay 0.
    std::vector<float> values(16);
    w.gl().GetUniformfv(program, number, values.data());
    return to_script(c, values);
}

// The types in Numbers decide both how many values a method takes and how each is converted: float
// for the f functions, int for the i functions.
template <auto Set, class... Numbers>
void set_uniform(webgl_context& w, location l, Numbers... numbers) {
    (w.gl().*Set)(number_of(l), numbers...);
}
// GL wants a count of vectors, not of numbers. The division drops an unfinished one: 7 floats for
// uniform3fv make 2 vectors, and the seventh float isn't read. Fewer than Components make 0, and
// nothing is set.
template <auto Set, class Number, size_t Components>
void set_uniforms(webgl_context& w, location l, const gl_list<Number>& values) {
    (w.gl().*Set)(number_of(l), GLsizei(values.size() / Components), values.data());
}
template <auto Set, size_t Side, fixed_text Refusal>
void set_matrices(webgl_context& w, location l, bool transpose, const gl_list<GLfloat>& values) {
    // Before the length is tested, so that a missing location is reported first.
    const GLint number = number_of(l);
    // Unlike set_uniforms, this refuses a list too short for one matrix. With Side 4 it takes 16
    // floats; 35 of them make 2 matrices, and the last 3 are left out.
    if (values.size() < Side * Side) throw om::type_error(Refusal.text);
    (w.gl().*Set)(number, GLsizei(values.size() / (Side * Side)), transpose, values.data());
}

// The number of components must be that of the GL function beside it, as no type ties the two
// together. With 2 beside Uniform3fv, a list of 6 floats would count as 3 vectors, and GL would
// read 9.
constinit const auto uniform_rows = members(
    own<uniform_location>("getUniformLocation", 2), own<active<&gl::GetActiveUniform>>("getActiveUniform", 2),
    own<uniform>("getUniform", 2), own<set_uniform<&gl::Uniform1f, float>>("uniform1f", 2),
    own<set_uniform<&gl::Uniform2f, float, float>>("uniform2f", 3),
    own<set_uniform<&gl::Uniform3f, float, float, float>>("uniform3f", 4),
    own<set_uniform<&gl::Uniform4f, float, float, float, float>>("uniform4f", 5),
    own<set_uniform<&gl::Uniform1i, int>>("uniform1i", 2), own<set_uniform<&gl::Uniform2i, int, int>>("uniform2i", 3),
    own<set_uniform<&gl::Uniform3i, int, int, int>>("uniform3i", 4),
    own<set_uniform<&gl::Uniform4i, int, int, int, int>>("uniform4i", 5),
    own<set_uniforms<&gl::Uniform1fv, GLfloat, 1>>("uniform1fv", 2),
    own<set_uniforms<&gl::Uniform2fv, GLfloat, 2>>("uniform2fv", 2),
    own<set_uniforms<&gl::Uniform3fv, GLfloat, 3>>("uniform3fv", 2),
    own<set_uniforms<&gl::Uniform4fv, GLfloat, 4>>("uniform4fv", 2),
    own<set_uniforms<&gl::Uniform1iv, GLint, 1>>("uniform1iv", 2),
    own<set_uniforms<&gl::Uniform2iv, GLint, 2>>("uniform2iv", 2),
    own<set_uniforms<&gl::Uniform3iv, GLint, 3>>("uniform3iv", 2),
    own<set_uniforms<&gl::Uniform4iv, GLint, 4>>("uniform4iv", 2),
    own<set_matrices<&gl::UniformMatrix2fv, 2, "Not enough data for UniformMatrix2fv.">>("uniformMatrix2fv", 3),
    own<set_matrices<&gl::UniformMatrix3fv, 3, "Not enough data for uniformMatrix3fv.">>("uniformMatrix3fv", 3),
    own<set_matrices<&gl::UniformMatrix4fv, 4, "Not enough data for uniformMatrix4fv.">>("uniformMatrix4fv", 3));

}  // namespace

// The tables above are private to this file. These names can be seen from others because
// method_table.h declares them extern; a const without that would be private as well.
const member_rows webgl_program_members = program_rows, webgl_uniform_members = uniform_rows;

}  // namespace qjs

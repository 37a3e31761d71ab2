// getExtension: numbers and functions that WebGL 1 didn't have at first.
#include "script/dom/wrapper_cache.h"
#include "script/webgl/method_table.h"

namespace qjs {

namespace {

// A number; or a function, which stands for one of the context's own or does nothing.
struct extension_member {
    // The property's name on the object that getExtension returns, spelled as scripts expect it,
    // suffix included.
    const char* name;
    // Read only when method is null; the rows for functions put 0 here to fill the place.
    int value;
    // Three cases: null makes the member a number, an empty name makes it a function that does
    // nothing, and another name is looked up on the context. So drawBuffersWEBGL leads to
    // drawBuffers, and renaming that method in its own table would break the extension without an
    // error from the compiler.
    const char* method = nullptr;
};
struct extension {
    // A view without storage of its own, so it must be given text that lasts as long as the table,
    // as the literals below do.
    std::string_view name;
    // May be empty: the extension then has nothing to offer but its presence, and the script gets
    // an object without members, which still tests as true.
    std::vector<extension_member> members;
};

// The table that getExtension searches. To add an extension, add an entry here; get_extension
// needs no change, as it builds the object from whatever members it finds.
const std::vector<extension>& extensions() {
    // Built at the first call and kept until the program ends, so the reference returned and the
    // iterators into it stay valid. Being const, it is shared by all contexts without copying.
    static const std::vector<extension> all{
        {"ANGLE_instanced_arrays",
         {{"VERTEX_ATTRIB_ARRAY_DIVISOR_ANGLE", 35070},
          {"drawArraysInstancedANGLE", 0, "drawArraysInstanced"},
          {"drawElementsInstancedANGLE", 0, "drawElementsInstanced"},
          {"vertexAttribDivisorANGLE", 0, "vertexAttribDivisor"}}},
        {"EXT_blend_minmax", {{"MIN_EXT", 32775}, {"MAX_EXT", 32776}}},
        {"EXT_color_buffer_float", {}},
        {"EXT_color_buffer_half_float",
         {{"RGBA16F_EXT", 34842},
          {"RGB16F_EXT", 34843},
          {"FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE_EXT", 33297},
          {"UNSIGNED_NORMALIZED_EXT", 35863}}},
        {"EXT_disjoint_timer_query",
         {{"QUERY_COUNTER_BITS_EXT", 34916},
          {"CURRENT_QUERY_EXT", 34917},
          {"QUERY_RESULT_EXT", 34918},
          {"QUERY_RESULT_AVAILABLE_EXT", 34919},
          {"TIME_ELAPSED_EXT", 35007},
          {"TIMESTAMP_EXT", 36392},
          {"GPU_DISJOINT_EXT", 36795},
          {"createQueryEXT", 0, ""},
          {"deleteQueryEXT", 0, ""},
          {"isQueryEXT", 0, ""},
          {"beginQueryEXT", 0, ""},
          {"endQueryEXT", 0, ""},
          {"queryCounterEXT", 0, ""},
          {"getQueryEXT", 0, ""},
          {"getQueryObjectEXT", 0, ""}}},
        {"EXT_frag_depth", {}},
        {"EXT_sRGB",
         {{"SRGB_EXT", 35904},
          {"SRGB_ALPHA_EXT", 35906},
          {"SRGB8_ALPHA8_EXT", 35907},
          {"FRAMEBUFFER_ATTACHMENT_COLOR_ENCODING_EXT", 33296}}},
        {"EXT_shader_texture_lod", {}},
        {"EXT_texture_filter_anisotropic",
         {{"MAX_TEXTURE_MAX_ANISOTROPY_EXT", 34047}, {"TEXTURE_MAX_ANISOTROPY_EXT", 34046}}},
        {"OES_element_index_uint", {}},
        {"OES_standard_derivatives", {{"FRAGMENT_SHADER_DERIVATIVE_HINT_OES", 35723}}},
        {"OES_texture_float", {}},
        {"OES_texture_float_linear", {}},
        {"OES_texture_half_float", {{"HALF_FLOAT_OES", 36193}}},
        {"OES_texture_half_float_linear", {}},
        {"OES_vertex_array_object",
         {{"VERTEX_ARRAY_BINDING_OES", 34229},
          {"createVertexArrayOES", 0, "createVertexArray"},
          {"deleteVertexArrayOES", 0, "deleteVertexArray"},
          {"isVertexArrayOES", 0, "isVertexArray"},
          {"bindVertexArrayOES", 0, "bindVertexArray"}}},
        {"WEBGL_color_buffer_float",
         {{"RGBA32F_EXT", 34836},
          {"RGB32F_EXT", 34837},
          {"FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE_EXT", 33297},
          {"UNSIGNED_NORMALIZED_EXT", 35863}}},
        {"WEBGL_compressed_texture_astc",
         {{"COMPRESSED_RGBA_ASTC_4x4_KHR", 37808},
          {"COMPRESSED_RGBA_ASTC_5x4_KHR", 37809},
          {"COMPRESSED_RGBA_ASTC_5x5_KHR", 37810},
          {"COMPRESSED_RGBA_ASTC_6x5_KHR", 37811},
          {"COMPRESSED_RGBA_ASTC_6x6_KHR", 37812},
          {"COMPRESSED_RGBA_ASTC_8x5_KHR", 37813},
          {"COMPRESSED_RGBA_ASTC_8x6_KHR", 37814},
          {"COMPRESSED_RGBA_ASTC_8x8_KHR", 37815},
          {"COMPRESSED_RGBA_ASTC_10x5_KHR", 37816},
          {"COMPRESSED_RGBA_ASTC_10x6_KHR", 37817},
          {"COMPRESSED_RGBA_ASTC_10x8_KHR", 37818},
          {"COMPRESSED_RGBA_ASTC_10x10_KHR", 37819},
          {"COMPRESSED_RGBA_ASTC_12x10_KHR", 37820},
          {"COMPRESSED_RGBA_ASTC_12x12_KHR", 37821},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_4x4_KHR", 37840},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_5x4_KHR", 37841},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_5x5_KHR", 37842},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_6x5_KHR", 37843},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_6x6_KHR", 37844},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_8x5_KHR", 37845},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_8x6_KHR", 37846},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_8x8_KHR", 37847},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_10x5_KHR", 37848},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_10x6_KHR", 37849},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_10x8_KHR", 37850},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_10x10_KHR", 37851},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_12x10_KHR", 37852},
          {"COMPRESSED_SRGB8_ALPHA8_ASTC_12x12_KHR", 37853},
          {"getSupportedProfiles", 0, ""}}},
        {"WEBGL_compressed_texture_atc",
         {{"COMPRESSED_RGB_ATC_WEBGL", 35986},
          {"COMPRESSED_RGBA_ATC_EXPLICIT_ALPHA_WEBGL", 35987},
          {"COMPRESSED_RGBA_ATC_INTERPOLATED_ALPHA_WEBGL", 34798}}},
        {"WEBGL_compressed_texture_etc",
         {{"COMPRESSED_R11_EAC", 37488},
          {"COMPRESSED_SIGNED_R11_EAC", 37489},
          {"COMPRESSED_RG11_EAC", 37490},
          {"COMPRESSED_SIGNED_RG11_EAC", 37491},
          {"COMPRESSED_RGB8_ETC2", 37492},
          {"COMPRESSED_RGBA8_ETC2_EAC", 37496},
          {"COMPRESSED_SRGB8_ETC2", 37493},
          {"COMPRESSED_SRGB8_ALPHA8_ETC2_EAC", 37497},
          {"COMPRESSED_RGB8_PUNCHTHROUGH_ALPHA1_ETC2", 37494},
          {"COMPRESSED_SRGB8_PUNCHTHROUGH_ALPHA1_ETC2", 37495}}},
        {"WEBGL_compressed_texture_etc1", {{"COMPRESSED_RGB_ETC1_WEBGL", 36196}}},
        {"WEBGL_compressed_texture_pvrtc",
         {{"COMPRESSED_RGB_PVRTC_4BPPV1_IMG", 35840},
          {"COMPRESSED_RGBA_PVRTC_4BPPV1_IMG", 35842},
          {"COMPRESSED_RGB_PVRTC_2BPPV1_IMG", 35841},
          {"COMPRESSED_RGBA_PVRTC_2BPPV1_IMG", 35843}}},
        {"WEBGL_compressed_texture_s3tc",
         {{"COMPRESSED_RGB_S3TC_DXT1_EXT", 33776},
          {"COMPRESSED_RGBA_S3TC_DXT1_EXT", 33777},
          {"COMPRESSED_RGBA_S3TC_DXT3_EXT", 33778},
          {"COMPRESSED_RGBA_S3TC_DXT5_EXT", 33779}}},
        {"WEBGL_compressed_texture_s3tc_srgb",
         {{"COMPRESSED_SRGB_S3TC_DXT1_EXT", 35916},
          {"COMPRESSED_SRGB_ALPHA_S3TC_DXT1_EXT", 35917},
          {"COMPRESSED_SRGB_ALPHA_S3TC_DXT3_EXT", 35918},
          {"COMPRESSED_SRGB_ALPHA_S3TC_DXT5_EXT", 35919}}},
        {"WEBGL_debug_renderer_info", {{"UNMASKED_VENDOR_WEBGL", 37445}, {"UNMASKED_RENDERER_WEBGL", 37446}}},
        {"WEBGL_debug_shaders", {{"getTranslatedShaderSource", 0, ""}}},
        {"WEBGL_depth_texture", {{"UNSIGNED_INT_24_8_WEBGL", 34042}}},
        {"WEBGL_draw_buffers", {{"COLOR_ATTACHMENT0_WEBGL", 36064},     {"COLOR_ATTACHMENT1_WEBGL", 36065},
                                {"COLOR_ATTACHMENT2_WEBGL", 36066},     {"COLOR_ATTACHMENT3_WEBGL", 36067},
                                {"COLOR_ATTACHMENT4_WEBGL", 36068},     {"COLOR_ATTACHMENT5_WEBGL", 36069},
                                {"COLOR_ATTACHMENT6_WEBGL", 36070},     {"COLOR_ATTACHMENT7_WEBGL", 36071},
                                {"COLOR_ATTACHMENT8_WEBGL", 36072},     {"COLOR_ATTACHMENT9_WEBGL", 36073},
                                {"COLOR_ATTACHMENT10_WEBGL", 36074},    {"COLOR_ATTACHMENT11_WEBGL", 36075},
                                {"COLOR_ATTACHMENT12_WEBGL", 36076},    {"COLOR_ATTACHMENT13_WEBGL", 36077},
                                {"COLOR_ATTACHMENT14_WEBGL", 36078},    {"COLOR_ATTACHMENT15_WEBGL", 36079},
                                {"DRAW_BUFFER0_WEBGL", 34853},          {"DRAW_BUFFER1_WEBGL", 34854},
                                {"DRAW_BUFFER2_WEBGL", 34855},          {"DRAW_BUFFER3_WEBGL", 34856},
                                {"DRAW_BUFFER4_WEBGL", 34857},          {"DRAW_BUFFER5_WEBGL", 34858},
                                {"DRAW_BUFFER6_WEBGL", 34859},          {"DRAW_BUFFER7_WEBGL", 34860},
                                {"DRAW_BUFFER8_WEBGL", 34861},          {"DRAW_BUFFER9_WEBGL", 34862},
                                {"DRAW_BUFFER10_WEBGL", 34863},         {"DRAW_BUFFER11_WEBGL", 34864},
                                {"DRAW_BUFFER12_WEBGL", 34865},         {"DRAW_BUFFER13_WEBGL", 34866},
                                {"DRAW_BUFFER14_WEBGL", 34867},         {"DRAW_BUFFER15_WEBGL", 34868},
                                {"MAX_COLOR_ATTACHMENTS_WEBGL", 36063}, {"MAX_DRAW_BUFFERS_WEBGL", 34852},
                                {"drawBuffersWEBGL", 0, "drawBuffers"}}},
        {"WEBGL_lose_context", {{"loseContext", 0, ""}, {"restoreContext", 0, ""}}},
    };
    return all;
}

// Stands behind each member whose method is an empty name. A script that calls loseContext or
// beginQueryEXT gets undefined rather than an error for calling something that isn't a function.
JSValue do_nothing(JSContext*, JSValueConst, int, JSValueConst*) { return JS_UNDEFINED; }

// It runs on the context, whatever it is called on.
hvalue bound_method(call& c, const char* name) {
    // An empty name must be caught before the lookup below, which would otherwise ask the context
    // for a property with no name.
    if (!*name) return hvalue(JS_NewCFunction(c.context, do_nothing, "", 0));
    // Does what context[name].bind(context) does in script. The method is declared first because
    // bind is then read from it. As the lookup goes through the context object, it finds what a
    // script would find there at that moment.
    const hvalue method = c.context.get(c.self, name), bind = c.context.get(method.get(), "bind");
    // The method is the receiver of bind and the context its one argument. Without this,
    // ext.drawArraysInstancedANGLE(...) would run with the extension object as its this, which is
    // no WebGL context.
    return c.context.call(bind.get(), method.get(), {hvalue::hold(c.self)});
}

// Finds the name in the table and turns its members into properties of a new object. It asks the
// driver nothing, so the answer depends on the table alone.
JSValue get_extension(webgl_context&, call& c, const tool::string& name) {
    const auto& all = extensions();
    // The match is exact, including upper and lower case: "OES_texture_float" is found,
    // "oes_texture_float" isn't.
    const auto known = std::ranges::find(all, std::string_view(name.c_str()), &extension::name);
    if (known == all.end()) return JS_UNDEFINED;
    // The holder owns the object while it is being filled, so a throw from the loop frees it.
    hvalue object(JS_NewObject(c.context));
    for (const extension_member& m : known->members) {
        // The test is for a null pointer, not for an empty name, so "" still goes to bound_method
        // and becomes a function. JS_SetPropertyStr takes over the value it is given, even when it
        // fails; hence release(), without which the function would be freed twice.
        JSValue v = m.method ? bound_method(c, m.method).release() : JS_NewInt32(c.context, m.value);
        // A negative result means that QuickJS has an exception pending. The throw leaves the loop
        // at once, so a script never receives a half-filled object.
        if (JS_SetPropertyStr(c.context, object.get(), m.name, v) < 0) throw exec_exception();
    }
    // Passes the reference on to the caller; returning get() would hand out an object that the
    // holder frees on the way out.
    return object.release();
}

// Splits the driver's own list, and doesn't look at the table above. A change to the table
// therefore doesn't show in what getSupportedExtensions returns.
std::vector<tool::string> supported_extensions(webgl_context& w) {
    const GLubyte* list = w.gl().GetString(GL_EXTENSIONS);
    std::vector<tool::string> names;
    // GetString gives null when it fails, for example without a current context. An empty text
    // takes its place, the loop doesn't run and the script gets an empty list.
    tool::chars rest(list ? reinterpret_cast<const char*>(list) : "");
    while (!rest.is_empty()) {
        // Two spaces in a row or one at the end leave an empty piece, which is dropped: "A  B "
        // gives A and B.
        if (const tool::chars name = rest.chop(' '); !name.is_empty()) names.push_back(name);
    }
    return names;
}

// The answers are fixed. They don't reflect what the script asked for when it made the context,
// and the context itself isn't consulted, as its unnamed parameter shows.
JSValue context_attributes(webgl_context&, const xcontext& c) {
    const hvalue object(JS_NewObject(c));
    // One flag per name is enough for all but powerPreference, whose false is never read, because
    // the loop below gives it a text.
    const struct {
        const char* name;
        bool is_on;
    } attributes[] = {{"alpha", true},
                      {"antialias", true},
                      {"depth", true},
                      {"failIfMajorPerformanceCaveat", false},
                      {"powerPreference", false},
                      {"premultipliedAlpha", true},
                      {"preserveDrawingBuffer", false},
                      {"stencil", true},
                      {"desynchronized", false}};
    for (const auto& a : attributes) {
        // Compared as text, since == on two char pointers would compare addresses.
        const bool is_text = std::string_view(a.name) == "powerPreference";
        JS_SetPropertyStr(c, object.get(), a.name,
                          is_text ? JS_NewString(c, "high-performance") : JS_NewBool(c, a.is_on));
    }
    // The holder is const and can't give up its reference, so a copy is made and released; the
    // first one drops its own when the function ends.
    return hvalue(object).release();
}

bool is_context_lost(webgl_context& w) { return w.is_lost(); }

tool::handle<html::element> canvas(webgl_context& w) { return w.element(); }
// GL may be asked only after enter() has succeeded; if it fails, the width is 0. The result comes
// from possible_size and not straight from w.size, so it is the size that can be had, which may
// differ from the one requested.
int drawing_width(webgl_context& w) { return w.enter() ? gl_picture::possible_size(w.gl(), w.size).width : 0; }
// Must keep the same steps as the width, so that both describe one picture and both are 0 when the
// context can't be entered.
int drawing_height(webgl_context& w) { return w.enter() ? gl_picture::possible_size(w.gl(), w.size).height : 0; }

// The size and the canvas are getters, read by a script without parentheses; the rest are methods
// to call.
constinit const auto rows =
    members(method<get_extension>("getExtension", 1), own<supported_extensions>("getSupportedExtensions", 0),
            method<context_attributes>("getContextAttributes", 0), method<is_context_lost>("isContextLost", 0),
            getter<canvas>("canvas", listed), getter<drawing_width>("drawingBufferWidth", listed),
            getter<drawing_height>("drawingBufferHeight", listed));

}  // namespace

const member_rows webgl_extension_members = rows;

}  // namespace qjs

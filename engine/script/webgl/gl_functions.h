// The functions of OpenGL ES that WebGL is made of, looked up when the first context is made. Nothing links GL.
#pragma once

#include <GLES3/gl32.h>

namespace qjs {

// clang-format off
#define GL_FUNCTIONS(F) \
    F(ActiveTexture) F(AttachShader) F(BeginTransformFeedback) F(BindAttribLocation) F(BindBuffer) \
    F(BindBufferBase) F(BindBufferRange) F(BindFramebuffer) F(BindRenderbuffer) F(BindTexture) \
    F(BindTransformFeedback) F(BindVertexArray) F(BlendColor) F(BlendEquation) F(BlendEquationSeparate) \
    F(BlendFunc) F(BlendFuncSeparate) F(BlitFramebuffer) F(BufferData) F(BufferSubData) \
    F(CheckFramebufferStatus) F(Clear) F(ClearBufferfi) F(ClearBufferfv) F(ClearBufferiv) F(ClearBufferuiv) \
    F(ClearColor) F(ClearDepthf) F(ClearStencil) F(ColorMask) F(CompileShader) F(CompressedTexSubImage2D) \
    F(CopyBufferSubData) F(CopyTexImage2D) F(CopyTexSubImage2D) F(CreateProgram) F(CreateShader) F(CullFace) \
    F(DeleteBuffers) F(DeleteFramebuffers) F(DeleteProgram) F(DeleteRenderbuffers) F(DeleteShader) \
    F(DeleteTextures) F(DeleteTransformFeedbacks) F(DeleteVertexArrays) F(DepthFunc) F(DepthMask) \
    F(DepthRangef) F(DetachShader) F(Disable) F(DisableVertexAttribArray) F(DrawArrays) F(DrawArraysInstanced) \
    F(DrawBuffers) F(DrawElements) F(DrawElementsInstanced) F(Enable) F(EnableVertexAttribArray) \
    F(EndTransformFeedback) F(Finish) F(Flush) F(FramebufferRenderbuffer) F(FramebufferTexture2D) \
    F(FramebufferTextureLayer) F(FrontFace) F(GenBuffers) F(GenFramebuffers) F(GenRenderbuffers) F(GenTextures) \
    F(GenTransformFeedbacks) F(GenVertexArrays) F(GenerateMipmap) F(GetActiveAttrib) F(GetActiveUniform) \
    F(GetAttachedShaders) F(GetAttribLocation) F(GetBooleanv) F(GetBufferParameteriv) F(GetError) F(GetFloatv) \
    F(GetFramebufferAttachmentParameteriv) F(GetIntegerv) F(GetInternalformativ) F(GetProgramInfoLog) \
    F(GetProgramiv) F(GetRenderbufferParameteriv) F(GetShaderInfoLog) F(GetShaderPrecisionFormat) \
    F(GetShaderSource) F(GetShaderiv) F(GetString) F(GetTexParameteriv) F(GetTransformFeedbackVarying) \
    F(GetUniformLocation) F(GetUniformfv) F(GetVertexAttribPointerv) F(GetVertexAttribfv) F(GetVertexAttribiv) \
    F(Hint) F(InvalidateFramebuffer) F(IsBuffer) F(IsEnabled) F(IsFramebuffer) F(IsProgram) F(IsRenderbuffer) \
    F(IsShader) F(IsTexture) F(IsTransformFeedback) F(IsVertexArray) F(LineWidth) F(LinkProgram) F(MapBufferRange) F(UnmapBuffer) \
    F(PauseTransformFeedback) F(PixelStorei) F(PolygonOffset) F(ReadnPixels) F(RenderbufferStorage) \
    F(RenderbufferStorageMultisample) F(ResumeTransformFeedback) F(SampleCoverage) F(Scissor) F(ShaderSource) \
    F(StencilFunc) F(StencilFuncSeparate) F(StencilMask) F(StencilMaskSeparate) F(StencilOp) \
    F(StencilOpSeparate) F(TexImage2D) F(TexImage3D) F(TexParameterf) F(TexParameteri) F(TexStorage2D) \
    F(TexSubImage2D) F(TransformFeedbackVaryings) F(Uniform1f) F(Uniform1fv) F(Uniform1i) F(Uniform1iv) \
    F(Uniform2f) F(Uniform2fv) F(Uniform2i) F(Uniform2iv) F(Uniform3f) F(Uniform3fv) F(Uniform3i) F(Uniform3iv) \
    F(Uniform4f) F(Uniform4fv) F(Uniform4i) F(Uniform4iv) F(UniformMatrix2fv) F(UniformMatrix3fv) \
    F(UniformMatrix4fv) F(UseProgram) F(ValidateProgram) F(VertexAttrib1f) F(VertexAttrib1fv) F(VertexAttrib2f) \
    F(VertexAttrib2fv) F(VertexAttrib3f) F(VertexAttrib3fv) F(VertexAttrib4f) F(VertexAttrib4fv) \
    F(VertexAttribDivisor) F(VertexAttribIPointer) F(VertexAttribPointer) F(Viewport)
// clang-format on

struct gl_functions {
    // False when one of them is missing.
    bool load();

// Turns one name of the list into one member: for ActiveTexture it makes a pointer of the type of
// &glActiveTexture, called ActiveTexture and null at first. The operand of decltype isn't
// evaluated, so the declaration in the GLES header is enough and no reference to the function
// itself is left for the linker. The type brings the parameters and the calling convention along,
// so a call through the member is checked like a call of the function. A name that the GLES header
// doesn't declare fails to compile here.
#define DECLARE(name) decltype(&gl##name) name = nullptr;
    // The same list makes the members here and the lookups in load(), so the two can't drift
    // apart: a function is added by putting its name into GL_FUNCTIONS, without the gl prefix.
    // Each name there is also a demand, since load() returns false when a single one isn't found
    // and gl_device::create() then gives no device at all. Until load() has succeeded a member may
    // be null and mustn't be called.
    GL_FUNCTIONS(DECLARE)
#undef DECLARE
};

}  // namespace qjs

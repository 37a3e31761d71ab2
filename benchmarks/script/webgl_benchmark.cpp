// 1,000 small draw calls, each with a matrix of its own: from a script they should take at most twice as long as from
// C++.
#include "script/document_context.h"
#include "script/script_view.h"
#include "script/webgl/webgl_element.h"

#include <benchmark/benchmark.h>

namespace {

// Draws 1,000 small triangles a round, each with its own matrix, through the script's WebGL calls
// and directly through the GL functions. The page's script builds the program and the buffer while
// it loads, and the C++ run relies on that state. Both rounds end with finish, so they wait for
// the drawing instead of only queuing it.
constexpr char page[] =
    "<style>canvas { behavior: webgl }</style><canvas id=c width=100 height=100></canvas><script>"
    "const gl = document.$('#c').getContext('webgl'), p = gl.createProgram();"
    "for (const [type, text] of [[gl.VERTEX_SHADER, 'attribute vec2 at; uniform mat4 place;"
    "    void main() { gl_Position = place * vec4(at, 0., 1.); }'],"
    "  [gl.FRAGMENT_SHADER, 'void main() { gl_FragColor = vec4(1.); }']]) {"
    "  const s = gl.createShader(type); gl.shaderSource(s, text); gl.compileShader(s); gl.attachShader(p, s) }"
    "gl.linkProgram(p); gl.useProgram(p); const place = gl.getUniformLocation(p, 'place');"
    "gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());"
    "gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([0, 0, 0.02, 0, 0, 0.02]), gl.STATIC_DRAW);"
    "gl.enableVertexAttribArray(0); gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);"
    "const matrix = new Float32Array([1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);"
    "function draw() { for (let i = 0; i < 1000; i++) { matrix[12] = i / 1000;"
    "  gl.uniformMatrix4fv(place, false, matrix); gl.drawArrays(gl.TRIANGLES, 0, 3) } gl.finish() }</script>";

// Once constructed, the page has run its script, so draw and gl can be looked up. The view is made
// before the constructor's body because members are initialized first.
struct shown_page {
    shown_page() {
        view->on_size({200, 200});
        view->load_markup({reinterpret_cast<const tool::byte*>(page), sizeof page - 1}, "");
        view->update();
    }
    ~shown_page() { view->close(); }
    const tool::handle<qjs::xview> view = new qjs::xview;
};

void DrawThroughWebGL(benchmark::State& state) {
    shown_page shown;
    qjs::context& c = *qjs::context::of(*shown.view->root());
    const qjs::hvalue draw = c.global("draw");
    for (auto _ : state) c.call(draw.get(), JS_UNDEFINED, {});
}

// In the context that the script has set up.
void DrawThroughGL(benchmark::State& state) {
    shown_page shown;
    qjs::context& c = *qjs::context::of(*shown.view->root());
    auto& gl = qjs::unwrap<qjs::webgl_context>(c.global("gl").get());
    for (auto _ : state) {
        // GL calls act on the context that is current, so each round enters it before the first
        // call and leaves it after the last.
        gl.enter();
        const qjs::gl_functions& f = gl.gl();
        float matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
        for (int i = 0; i < 1000; ++i) {
            // Matrices are stored by columns, so element 12 is the shift along x. For i = 500 it
            // is 0.5, halfway from the middle to the right edge.
            matrix[12] = float(i) / 1000;
            // Location 0 is taken for place, the only uniform in the shaders. Another one there
            // could change the number.
            f.UniformMatrix4fv(0, 1, false, matrix);
            f.DrawArrays(GL_TRIANGLES, 0, 3);
        }
        f.Finish();
        xskia::offscreen_gl::leave();
    }
}

BENCHMARK(DrawThroughGL);
BENCHMARK(DrawThroughWebGL);

}  // namespace

// WebGL, played by the processor where there is no GPU.
#include "graphics/skia/skia_drawing.h"
#include "graphics/skia/window_context.h"
#include "tests/graphics/canvas.h"
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

// Each test starts from this page, with a canvas of 100 by 100 in the corner and its context in
// gl. The function program() throws the compiler's log when a shader fails, so a mistake there
// shows up as a script error and not as an empty picture. The shaders of plain() pass a position
// and a colour through unchanged.
constexpr char page_start[] =
    "<style>html { margin: 0 } canvas { behavior: webgl; display: block }</style>"
    "<body style='margin: 0'><canvas id=c width=100 height=100></canvas>"
    "<script>const gl = document.$('#c').getContext('webgl');"
    "function program(vertex, fragment) { const p = gl.createProgram();"
    "  for (const [type, text] of [[gl.VERTEX_SHADER, vertex], [gl.FRAGMENT_SHADER, fragment]]) {"
    "    const s = gl.createShader(type); gl.shaderSource(s, text); gl.compileShader(s); gl.attachShader(p, s);"
    "    if (!gl.getShaderParameter(s, gl.COMPILE_STATUS)) throw Error(gl.getShaderInfoLog(s)) }"
    "  gl.linkProgram(p); gl.useProgram(p); return p }"
    "const plain = () => program('attribute vec4 at; attribute vec4 tint; varying vec4 color;"
    "  void main() { gl_Position = at; color = tint; }',"
    "  'precision mediump float; varying vec4 color; void main() { gl_FragColor = color; }')</script>";

// Each call updates the page and renders it anew, so it sees what the script drew last. The result
// has alpha in the highest byte, then red, green and blue. Rows count down from the top here,
// while those of WebGL count up from the bottom.
uint32_t pixel(script_page& page, int x, int y) {
    page.view->update();
    tests::canvas picture({200, 200});
    page.view->render(*picture.graphics, {});
    return picture.at(x, y);
}

// Two triangles that cross: each is in front on one side.
TEST(WebGL, DrawsWithDepth) {
    script_page page(page_start);
    // A vertex has six floats, three of position and three of colour, hence a stride of 24 bytes
    // with the colour at 12. The locations that are bound by name take effect at the next link, so
    // the program is linked a second time. The red triangle goes from depth -0.9 on the left to
    // 0.9 on the right, the blue one the other way.
    page.expect({
        {"var p = plain(); gl.bindAttribLocation(p, 0, 'at'); gl.bindAttribLocation(p, 1, 'tint'); gl.linkProgram(p);"
         "gl.enable(gl.DEPTH_TEST); gl.clearColor(1, 1, 1, 1); gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);"
         "const side = (near, r, b) => [-1, -1, near, r, 0, b, 1, -1, -near, r, 0, b, 0, 3, 0, r, 0, b];"
         "gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());"
         "gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([...side(-0.9, 1, 0), ...side(0.9, 0, 1)]), gl.STATIC_DRAW);"
         "gl.vertexAttribPointer(0, 3, gl.FLOAT, false, 24, 0); gl.vertexAttribPointer(1, 3, gl.FLOAT, false, 24, 12);"
         "gl.enableVertexAttribArray(0); gl.enableVertexAttribArray(1); gl.drawArrays(gl.TRIANGLES, 0, 6);"
         "gl.getError()",
         "0"},
    });
    // Smaller depths are in front, so red wins on the left although blue is drawn after it. Row 90
    // is near the bottom, where the triangles are wide.
    EXPECT_EQ(pixel(page, 30, 90), 0xFFFF0000);
    EXPECT_EQ(pixel(page, 70, 90), 0xFF0000FF);
    // The triangles narrow towards their tip above the picture, so this corner shows the white it
    // was cleared to.
    EXPECT_EQ(pixel(page, 2, 10), 0xFFFFFFFF);
    EXPECT_EQ(page.take_messages(), "");
}

// Its script keeps neither buffers nor textures. The slanted edge is smooth.
TEST(WebGL, GoesOnWithWhatScriptsDrop) {
    script_page page(page_start);
    // The buffers and textures made in the helpers lose their last script reference on return, and
    // drop() then makes many more. What a vertex attribute, a texture unit or a framebuffer still
    // refers to has to live on. Byte 200 is the red of pixel 50 in the bottom row, inside the
    // triangle. The count looks for reds between 50 and 200, which only a smoothed edge has. The
    // texture of the framebuffer is replaced on its unit right away, so only the attachment still
    // holds it.
    page.expect({
        {"var p = plain(), drop = () => { for (let i = 0; i < 9; ++i) gl.createBuffer(), gl.createTexture() },"
         "  attribute = (name, size, numbers) => { const at = gl.getAttribLocation(p, name);"
         "    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer()); gl.enableVertexAttribArray(at);"
         "    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(numbers), gl.STATIC_DRAW);"
         "    gl.vertexAttribPointer(at, size, gl.FLOAT, false, 0, 0) },"
         "  texture = () => { const t = gl.createTexture(); gl.bindTexture(gl.TEXTURE_2D, t);"
         "    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, 8, 8, 0, gl.RGBA, gl.UNSIGNED_BYTE, null); return t };"
         "attribute('at', 2, [-1, -1, 1, -1, 0.3, 1]); attribute('tint', 3, [1, 0, 0, 1, 0, 0, 1, 0, 0]); drop();"
         "gl.clearColor(0, 0, 0, 1); gl.clear(gl.COLOR_BUFFER_BIT); gl.drawArrays(gl.TRIANGLES, 0, 3);"
         "var pixels = new Uint8Array(40000); gl.readPixels(0, 0, 100, 100, gl.RGBA, gl.UNSIGNED_BYTE, pixels);"
         "[pixels[200], pixels.filter((v, i) => i % 4 == 0 && v > 50 && v < 200).length > 50].join()",
         "255,true"},
        {"gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer()); (() => gl.framebufferTexture2D(gl.FRAMEBUFFER,"
         "  gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture(), 0))(); texture(); gl.activeTexture(gl.TEXTURE3); texture();"
         "drop(); gl.checkFramebufferStatus(gl.FRAMEBUFFER) == gl.FRAMEBUFFER_COMPLETE",
         "true"},
        {"[gl.TEXTURE0, gl.TEXTURE3].map(unit => (gl.activeTexture(unit), gl.getParameter(gl.TEXTURE_BINDING_2D) > 0))"
         "  .join()",
         "true,true"},
    });
}

// Where a GPU draws the page, it takes the picture as it is.
TEST(WebGL, SharesItsPictureWithThePage) {
    script_page page(page_start);
    // The scissor limits the clear to the 30 lowest rows, which are rows 70 to 99 on the page.
    page.eval(
        "gl.enable(gl.SCISSOR_TEST); gl.scissor(0, 0, 100, 30); gl.clearColor(1, 0, 0, 1); "
        "gl.clear(gl.COLOR_BUFFER_BIT)");
    page.view->update();
    const std::unique_ptr<xskia::window_context> window = xskia::create_egl_context({200, 200});
    // A window may be missing or fail to activate. Going on would dereference null, so this
    // asserts rather than expects.
    ASSERT_TRUE(window && window->activate());
    const auto g = tool::make_handle<xskia::graphics>(*window->surface()->getCanvas(), false);
    g->clip_box = {0, 0, 200, 200};
    page.view->render(*g, {});
    uint32_t pixels[100];
    // Reads one column at x = 50, a pixel of 4 bytes for each of 100 rows, while the context is
    // still current.
    window->surface()->readPixels(SkImageInfo::MakeN32Premul(1, 100), pixels, 4, 50, 0);
    // Row 20 is above the cleared part and row 80 in it. If the picture were taken upside down,
    // the two would change places.
    EXPECT_EQ(pixels[20], 0xFFFFFFFF);
    EXPECT_EQ(pixels[80], 0xFFFF0000);
    // The window lets go of its context before the script calls gl again, as a thread has one
    // current context at a time.
    window->deactivate();
    page.expect({{"gl.getError()", "0"}});
}

// A call without a result throws what GL reports, and the error is used up by that, so getError()
// then gives 0. A query such as isEnabled() answers instead and leaves its error for getError(),
// which returns it once.
TEST(WebGL, RefusesWhatGoesWrong) {
    script_page page(page_start);
    // Sizes are checked against the arrays: 2 by 2 pixels of 4 bytes need 16, and 4 by 4 need 64,
    // so 15 and 63 are refused. Without a bound buffer, GL would take the offset 4660 for an
    // address in memory, so the draw must fail before it reads there. An extension that isn't
    // known gives null, which joins as empty text. A vertex array counts as one only once it has
    // been bound.
    page.expect({
        {"gl.enable(0x1234)", "TypeError: GL_INVALID_ENUM"},
        {"gl.getError()", "0"},
        {"[gl.isEnabled(0x1234), gl.getError(), gl.getError()].join()", "false,1280,0"},
        {"gl.readPixels(0, 0, 2, 2, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(15))", "TypeError: GL_INVALID_OPERATION"},
        {"plain(); gl.enableVertexAttribArray(0); gl.vertexAttribPointer(0, 3, gl.FLOAT, false, 0, 4660);"
         "gl.drawArrays(gl.TRIANGLES, 0, 3)",
         "TypeError: GL_INVALID_OPERATION"},
        {"gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, 4, 4, 0, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(63))",
         "TypeError: GL_INVALID_OPERATION"},
        {"gl.getTexParameter(gl.TEXTURE_2D, 0x1004)", "0"},  // four numbers
        {"gl.deleteBuffer(null)", "TypeError: buffer is null"},
        {"gl.uniform1f(null, 1)", "TypeError: location is null"},
        {"gl.stencilMask(0xFFFFFFFF); gl.getParameter(gl.STENCIL_WRITEMASK) != 0", "true"},
        {"[gl.TEXTURE31, gl.fenlow, gl.getExtension('WEBGL_draw_buffers').COLOR_ATTACHMENT3_WEBGL,"
         " gl.getExtension('webgl_multi_draw')].join()",
         "34015,1,36067,"},
        {"const v = gl.getExtension('OES_vertex_array_object'), a = v.createVertexArrayOES(); v.bindVertexArrayOES(a);"
         "[v.isVertexArrayOES(a), v.isVertexArrayOES(), String(a)].join()",
         "true,false,[object WebGLVertexArrayObject]"},
    });
}

TEST(WebGL, TakesPictures) {
    script_page page(page_start);
    // The picture has a half transparent red pixel above a blue one, and look() uploads it and
    // reads back its first row. Unpack settings stay with the context: premultiplied, the red
    // becomes 128, and flipped on top of that, the first row is the blue one. The format may be an
    // object, whose valueOf must run only once even though the overloads are told apart by their
    // arguments. A canvas with a context of its own serves as a source without standing in the
    // page.
    page.expect({
        {"var picture = createImageBitmap({width: 1, height: 2, data: new Uint8Array([255, 0, 0, 128, 0, 0, 255, "
         "255])}),"
         "  look = (...a) => { const t = gl.createTexture(); gl.bindTexture(gl.TEXTURE_2D, t);"
         "    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture);"
         "    gl.bindFramebuffer(gl.FRAMEBUFFER, gl.createFramebuffer());"
         "    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, t, 0);"
         "    const read = new Uint8Array(4); gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, read); return read "
         "};"
         "look().join()",
         "255,0,0,128"},
        {"let asked = 0; const format = {valueOf: () => ++asked && gl.RGBA};"
         "gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, format, gl.UNSIGNED_BYTE, picture); asked",
         "1"},
        {"gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, 1); look().join()", "128,0,0,128"},
        {"gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, 1); look().join()", "0,0,255,255"},
        {"picture = document.createElement('canvas'); const theirs = picture.getContext('webgl');"
         "theirs.clearColor(0, 1, 0, 1); theirs.clear(theirs.COLOR_BUFFER_BIT); look().join()",
         "0,255,0,255"},
    });
}

// Other elements can have a context, too. Without attributes the picture has the size that the
// style gives the box, and with them it has theirs.
TEST(WebGL, HasThePictureThatItsElementWants) {
    script_page page(
        "<style>html, body { margin: 0 } i { behavior: webgl; display: block; size: 64px 48px }</style>"
        "<body><i id=a></i><i id=b width=20 height=10></i>"
        "<script>var a = document.$('#a').getContext('webgl'), b = document.$('#b').getContext('webgl2');"
        "const fill = (gl, r) => { gl.clearColor(r, 0, 1 - r, 1); gl.clear(gl.COLOR_BUFFER_BIT) }</script>");
    page.view->update();
    // Each element has a context of its own, so removing a neither loses that of b nor leaves an
    // error in it.
    page.expect({
        {"[a.drawingBufferWidth, a.drawingBufferHeight, b.drawingBufferWidth, a.canvas.id, a.isContextLost()].join()",
         "64,48,20,a,false"},
        {"fill(a, 1); fill(b, 0); document.$('#a').remove(); [b.isContextLost(), b.getError()].join()", "false,0"},
    });
    // With a gone, b has moved up, or this would be red. Its picture is only 10 high, so a blue
    // row 10 shows that it is stretched to its box.
    EXPECT_EQ(pixel(page, 10, 10), 0xFF0000FF);
    // It stays until the script draws anew.
    page.expect({{"document.$('#b').width = 30; b.drawingBufferWidth", "30"}});
    EXPECT_EQ(pixel(page, 10, 10), 0xFF0000FF);
}

// A cube with a picture on its sides, which turns.
TEST(WebGL, RunsLibraries) {
    // The file address lets the module find its library. The picture stands at 150, beside the
    // canvas of 100, so the pixels below see the cube alone. A module keeps its names to itself,
    // hence turn() is put on globalThis.
    script_page page(
        "<style>html, body { margin: 0 } canvas { display: block }</style>"
        "<body><img id=p style='position: absolute; left: 150px' src='data:image/svg+xml,<svg "
        "xmlns=\"http://www.w3.org/2000/svg\" width=\"8\" "
        "height=\"8\"><rect width=\"8\" height=\"8\" fill=\"red\"/></svg>'>"
        "<script type=module>import * as THREE from 'three'; const renderer = new THREE.WebGLRenderer();"
        "renderer.setSize(100, 100); document.body.append(renderer.domElement);"
        "const scene = new THREE.Scene, camera = new THREE.PerspectiveCamera(50, 1, 0.1, 10); camera.position.z = 3;"
        "const texture = new THREE.Texture(document.$('#p')); texture.needsUpdate = true;"
        "const cube = new THREE.Mesh(new THREE.BoxGeometry(1, 1, 1), new THREE.MeshBasicMaterial({map: texture}));"
        "scene.add(cube); scene.background = new THREE.Color(0, 0, 1);"
        "globalThis.turn = angle => { cube.rotation.y = angle; renderer.render(scene, camera) }; </script>",
        "file://" WEB_MODULES "/page.html");
    // The module and the picture must have loaded before turn() exists.
    page.settle();
    page.eval("turn(0)");
    EXPECT_EQ(page.take_messages(), "");
    EXPECT_EQ(pixel(page, 50, 50), 0xFFFF0000);
    // The front side is 2.5 away from the camera. At an angle of view of 50 degrees it covers
    // about 29 to 71, so 27 is still background.
    EXPECT_EQ(pixel(page, 27, 50), 0xFF0000FF);
    page.eval("turn(Math.PI / 4)");
    // Turned by 45 degrees, the cube shows its edges at 0.71 from the axis and covers about 25 to
    // 75, which now includes 27.
    EXPECT_EQ(pixel(page, 27, 50), 0xFFFF0000);
    EXPECT_EQ(page.take_messages(), "");
}

}  // namespace

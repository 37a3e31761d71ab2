// The functions of graphics_api_table, by their slots: drawing, images, paths and text. FenlowGraphicsAPI answers it.
//
// - Coordinates, sizes, angles (in radians) and opacities (0 to 1) are floats.
// - Lengths count pixels of the screen, and on images those of the image. A CSS pixel has FenlowGetPPI(window) / 96 of
//   them: lines, fonts and distances of the host grow by that.
// - Colours come from RGBA. Lines and fills keep theirs until the state is restored.
// - The host has a reference to what these functions make, and releases it. A graphics object works within the drawing
//   callback that brings it.

// clang-format off: it takes the stars of parameters for products.

// ---- Images

FENLOW_FUNCTION(0, fenlow_value_result, ImageCreate,
                (fenlow_image** out, uint32_t width, uint32_t height, fenlow_bool with_alpha));
// Pixels have 32 bits: blue, green, red, alpha. The mode is 0 opaque, 1 with alpha, 2 with colours that have yet to be
// multiplied by it.
FENLOW_FUNCTION(1, fenlow_value_result, ImageCreateFromPixmap,
                (fenlow_image** out, uint32_t width, uint32_t height, uint32_t alpha_mode, const void* pixels));
FENLOW_FUNCTION(2, fenlow_value_result, ImageAddRef, (fenlow_image* image));
FENLOW_FUNCTION(3, fenlow_value_result, ImageRelease, (fenlow_image* image));
FENLOW_FUNCTION(4, fenlow_value_result, ImageGetInfo,
                (fenlow_image* image, uint32_t* width, uint32_t* height, fenlow_bool* uses_alpha));
FENLOW_FUNCTION(5, fenlow_value_result, ImageClear, (fenlow_image* image, uint32_t color));
// PNG, JPEG, GIF, WebP, BMP or ICO.
FENLOW_FUNCTION(6, fenlow_value_result, ImageLoad, (const void* bytes, uint32_t size, fenlow_image** out));
// The format is 0 raw pixels, 1 PNG, 2 JPEG, 3 WebP; the quality goes to 100.
FENLOW_FUNCTION(7, fenlow_value_result, ImageSave,
                (fenlow_image* image, fenlow_image_receiver receiver, void* parameter, uint32_t format,
                 uint32_t quality));

// ---- Drawing

// 0xAABBGGRR, each part from 0 to 255.
FENLOW_FUNCTION(8, uint32_t, RGBA, (uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha));
// Not supported: ImagePaint draws on images.
FENLOW_FUNCTION(9, fenlow_value_result, GraphicsCreate, (fenlow_image* image, fenlow_graphics** out));
FENLOW_FUNCTION(10, fenlow_value_result, GraphicsAddRef, (fenlow_graphics* graphics));
FENLOW_FUNCTION(11, fenlow_value_result, GraphicsRelease, (fenlow_graphics* graphics));
FENLOW_FUNCTION(12, fenlow_value_result, GraphicsLine,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2));
FENLOW_FUNCTION(13, fenlow_value_result, GraphicsRectangle,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2));
// The width and height of each corner, from the top left one clockwise.
FENLOW_FUNCTION(14, fenlow_value_result, GraphicsRoundedRectangle,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2, const float radii[8]));
FENLOW_FUNCTION(15, fenlow_value_result, GraphicsEllipse,
                (fenlow_graphics* graphics, float x, float y, float radius_x, float radius_y));
FENLOW_FUNCTION(16, fenlow_value_result, GraphicsArc,
                (fenlow_graphics* graphics, float x, float y, float radius_x, float radius_y, float start,
                 float sweep));
FENLOW_FUNCTION(17, fenlow_value_result, GraphicsStar,
                (fenlow_graphics* graphics, float x, float y, float outer, float inner, float start, uint32_t rays));
// Points are pairs of x and y.
FENLOW_FUNCTION(18, fenlow_value_result, GraphicsPolygon,
                (fenlow_graphics* graphics, const float* points, uint32_t count));
FENLOW_FUNCTION(19, fenlow_value_result, GraphicsPolyline,
                (fenlow_graphics* graphics, const float* points, uint32_t count));

// ---- Paths. Relative points count from where the path is.

FENLOW_FUNCTION(20, fenlow_value_result, PathCreate, (fenlow_path** out));
FENLOW_FUNCTION(21, fenlow_value_result, PathAddRef, (fenlow_path* path));
FENLOW_FUNCTION(22, fenlow_value_result, PathRelease, (fenlow_path* path));
FENLOW_FUNCTION(23, fenlow_value_result, PathMoveTo, (fenlow_path* path, float x, float y, fenlow_bool relative));
FENLOW_FUNCTION(24, fenlow_value_result, PathLineTo, (fenlow_path* path, float x, float y, fenlow_bool relative));
FENLOW_FUNCTION(25, fenlow_value_result, PathArcTo,
                (fenlow_path* path, float x, float y, float angle, float radius_x, float radius_y,
                 fenlow_bool large_arc, fenlow_bool clockwise, fenlow_bool relative));
FENLOW_FUNCTION(26, fenlow_value_result, PathQuadraticCurveTo,
                (fenlow_path* path, float control_x, float control_y, float x, float y, fenlow_bool relative));
FENLOW_FUNCTION(27, fenlow_value_result, PathBezierCurveTo,
                (fenlow_path* path, float control1_x, float control1_y, float control2_x, float control2_y, float x,
                 float y, fenlow_bool relative));
FENLOW_FUNCTION(28, fenlow_value_result, PathClosePath, (fenlow_path* path));
// The mode is the sum of 1 fill and 2 stroke.
FENLOW_FUNCTION(29, fenlow_value_result, GraphicsDrawPath,
                (fenlow_graphics* graphics, fenlow_path* path, uint32_t mode));

// ---- Transformations and state

// Around a point, when both are given.
FENLOW_FUNCTION(30, fenlow_value_result, GraphicsRotate,
                (fenlow_graphics* graphics, float radians, const float* x, const float* y));
FENLOW_FUNCTION(31, fenlow_value_result, GraphicsTranslate, (fenlow_graphics* graphics, float x, float y));
FENLOW_FUNCTION(32, fenlow_value_result, GraphicsScale, (fenlow_graphics* graphics, float x, float y));
FENLOW_FUNCTION(33, fenlow_value_result, GraphicsSkew, (fenlow_graphics* graphics, float x, float y));
FENLOW_FUNCTION(34, fenlow_value_result, GraphicsTransform,
                (fenlow_graphics* graphics, float m11, float m12, float m21, float m22, float dx, float dy));
FENLOW_FUNCTION(35, fenlow_value_result, GraphicsStateSave, (fenlow_graphics* graphics));
FENLOW_FUNCTION(36, fenlow_value_result, GraphicsStateRestore, (fenlow_graphics* graphics));
FENLOW_FUNCTION(37, fenlow_value_result, GraphicsLineWidth, (fenlow_graphics* graphics, float width));
FENLOW_FUNCTION(38, fenlow_value_result, GraphicsLineJoin, (fenlow_graphics* graphics, uint32_t join));
FENLOW_FUNCTION(39, fenlow_value_result, GraphicsLineCap, (fenlow_graphics* graphics, uint32_t cap));
FENLOW_FUNCTION(40, fenlow_value_result, GraphicsLineColor, (fenlow_graphics* graphics, uint32_t color));
FENLOW_FUNCTION(41, fenlow_value_result, GraphicsFillColor, (fenlow_graphics* graphics, uint32_t color));
FENLOW_FUNCTION(42, fenlow_value_result, GraphicsLineGradientLinear,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2, const fenlow_color_stop* stops,
                 uint32_t count));
FENLOW_FUNCTION(43, fenlow_value_result, GraphicsFillGradientLinear,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2, const fenlow_color_stop* stops,
                 uint32_t count));
FENLOW_FUNCTION(44, fenlow_value_result, GraphicsLineGradientRadial,
                (fenlow_graphics* graphics, float x, float y, float radius_x, float radius_y,
                 const fenlow_color_stop* stops, uint32_t count));
FENLOW_FUNCTION(45, fenlow_value_result, GraphicsFillGradientRadial,
                (fenlow_graphics* graphics, float x, float y, float radius_x, float radius_y,
                 const fenlow_color_stop* stops, uint32_t count));
// Not supported.
FENLOW_FUNCTION(46, fenlow_value_result, GraphicsFillMode, (fenlow_graphics* graphics, fenlow_bool even_odd));

// ---- Text that looks as in an element

FENLOW_FUNCTION(47, fenlow_value_result, TextCreateForElement,
                (fenlow_text** out, const char16_t* text, uint32_t length, fenlow_element* element,
                 const char16_t* class_name));
FENLOW_FUNCTION(48, fenlow_value_result, TextCreateForElementAndStyle,
                (fenlow_text** out, const char16_t* text, uint32_t length, fenlow_element* element,
                 const char16_t* style, uint32_t style_length));
FENLOW_FUNCTION(49, fenlow_value_result, TextAddRef, (fenlow_text* text));
FENLOW_FUNCTION(50, fenlow_value_result, TextRelease, (fenlow_text* text));
// What the host doesn't need may be null.
FENLOW_FUNCTION(51, fenlow_value_result, TextGetMetrics,
                (fenlow_text* text, float* min_width, float* max_width, float* height, float* ascent, float* descent,
                 uint32_t* lines));
FENLOW_FUNCTION(52, fenlow_value_result, TextSetBox, (fenlow_text* text, float width, float height));
// The point is that of the text's box at this place of a numeric keypad: 7 the top left, 3 the bottom right. 0 is as 7.
FENLOW_FUNCTION(53, fenlow_value_result, GraphicsDrawText,
                (fenlow_graphics* graphics, fenlow_text* text, float x, float y, uint32_t alignment));

// ---- Images in drawings, coordinates and clips

// Pointers may be null: the image has its own size then, all of it is drawn, and it is opaque.
FENLOW_FUNCTION(54, fenlow_value_result, GraphicsDrawImage,
                (fenlow_graphics* graphics, fenlow_image* image, float x, float y, const float* width,
                 const float* height, const uint32_t* from_x, const uint32_t* from_y, const uint32_t* from_width,
                 const uint32_t* from_height, const float* opacity));
// Without y, x is a length.
FENLOW_FUNCTION(55, fenlow_value_result, GraphicsWorldToScreen, (fenlow_graphics* graphics, float* x, float* y));
FENLOW_FUNCTION(56, fenlow_value_result, GraphicsScreenToWorld, (fenlow_graphics* graphics, float* x, float* y));
FENLOW_FUNCTION(57, fenlow_value_result, GraphicsPushClipBox,
                (fenlow_graphics* graphics, float x1, float y1, float x2, float y2, float opacity));
FENLOW_FUNCTION(58, fenlow_value_result, GraphicsPushClipPath,
                (fenlow_graphics* graphics, fenlow_path* path, float opacity));
FENLOW_FUNCTION(59, fenlow_value_result, GraphicsPopClip, (fenlow_graphics* graphics));
FENLOW_FUNCTION(60, fenlow_value_result, ImagePaint, (fenlow_image* image, fenlow_painter painter, void* parameter));

// ---- In values. What comes out has no reference of the host's, and is null when the value holds something else.

FENLOW_FUNCTION(61, fenlow_value_result, vWrapGfx, (fenlow_graphics* graphics, fenlow_value* out));
FENLOW_FUNCTION(62, fenlow_value_result, vWrapImage, (fenlow_image* image, fenlow_value* out));
FENLOW_FUNCTION(63, fenlow_value_result, vWrapPath, (fenlow_path* path, fenlow_value* out));
FENLOW_FUNCTION(64, fenlow_value_result, vWrapText, (fenlow_text* text, fenlow_value* out));
FENLOW_FUNCTION(65, fenlow_value_result, vUnWrapGfx, (const fenlow_value* value, fenlow_graphics** out));
FENLOW_FUNCTION(66, fenlow_value_result, vUnWrapImage, (const fenlow_value* value, fenlow_image** out));
FENLOW_FUNCTION(67, fenlow_value_result, vUnWrapPath, (const fenlow_value* value, fenlow_path** out));
FENLOW_FUNCTION(68, fenlow_value_result, vUnWrapText, (const fenlow_value* value, fenlow_text** out));

// ---- More

FENLOW_FUNCTION(69, fenlow_value_result, GraphicsFlush, (fenlow_graphics* graphics));
FENLOW_FUNCTION(70, fenlow_value_result, ImageCreateFromElement, (fenlow_image** out, fenlow_element* element));
// There is none on this system.
FENLOW_FUNCTION(71, fenlow_value_result, GraphicsGetNativeDC,
                (fenlow_graphics* graphics, uint32_t flag, void** out));
// clang-format on

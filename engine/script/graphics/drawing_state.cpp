// How all that a drawing context draws is blended and placed, and the states that it saves.
#include "script/graphics/graphics_members.h"

namespace qjs {

namespace {

using gool::affine_t, gool::pointf;

// ---- Blending

constexpr tool::keyword composite_words[] = {{0, u"normal"},       {1, u"multiply"},
                                             {2, u"screen"},       {3, u"overlay"},
                                             {4, u"darken"},       {5, u"lighten"},
                                             {6, u"color-dodge"},  {7, u"color-burn"},
                                             {8, u"hard-light"},   {9, u"soft-light"},
                                             {10, u"difference"},  {11, u"exclusion"},
                                             {12, u"hue"},         {13, u"saturation"},
                                             {14, u"color"},       {15, u"luminosity"},
                                             {16, u"clear"},       {17, u"copy"},
                                             {18, u"source-over"}, {19, u"destination-over"},
                                             {20, u"source-in"},   {21, u"destination-in"},
                                             {22, u"source-out"},  {23, u"destination-out"},
                                             {24, u"source-atop"}, {25, u"destination-atop"},
                                             {26, u"xor"}};
// set_composite_operation casts these codes straight to gool::composite, so each number must be
// the value that the enum gives to the same operation. A renumbered row still compiles and blends
// differently.
constexpr tool::keyword_table composites{u"blend-composite-operation", composite_words};
using composite = keyword_in<composites>;

// Answered from on.now, which keeps the code of the word that was set, so the script reads back
// that word. A context without a surface reports code 0, "normal".
composite composite_operation(drawing_context& on) { return {on.surface() ? on.now.composite : 0}; }
void set_composite_operation(drawing_context& on, composite word) {
    gool::graphics* g = on.surface();
    if (!g) return;
    on.now.composite = word.code;
    // The cast takes any number, so a word outside the table is caught first and drawn as normal.
    g->set_composite(word.is_unknown() ? gool::composite::normal : gool::composite(word.code));
}

float alpha(drawing_context& on) { return on.surface() ? on.now.opacity : 1; }
void set_alpha(drawing_context& on, float opacity) {
    gool::graphics* g = on.surface();
    // Anything outside 0 to 1 leaves the old opacity, as does NaN, which fails both comparisons:
    // after 0.5, setting 1.5 still reads 0.5. The assignment inside the call keeps on.now and the
    // surface in step.
    if (g && opacity >= 0 && opacity <= 1) g->set_opacity(on.now.opacity = opacity);
}

using html::image_rendering;
// Read from the surface itself, not from on.now, so a value that came there by another way shows
// too. No surface reads as false.
bool smooths_images(drawing_context& on) {
    return on.surface() && on.surface()->image_rendering() == image_rendering::smooth;
}
void set_smooths_images(drawing_context& on, bool yes) {
    if (gool::graphics* g = on.surface())
        g->set_image_rendering(yes ? image_rendering::smooth : image_rendering::rough);
}

// ---- States and transforms

same_object save(drawing_context& on) {
    on.save();
    return {};
}
same_object restore(drawing_context& on) {
    on.restore();
    return {};
}

// Multiplies onto the transform that the surface has, so calls add up. scale, translate and
// transform all end here; only the matrix differs.
same_object change(drawing_context& on, const affine_t& m) {
    if (gool::graphics* g = on.surface()) g->multiply_transform(m);
    return {};
}
same_object scale(drawing_context& on, loose<gool::sizef> by) {
    return change(on, affine_t::scaling(by.width, by.height));
}
same_object translate(drawing_context& on, loose<pointf> by) { return change(on, affine_t::translation(by.x, by.y)); }
// About a centre only when both of its coordinates are given.
same_object rotate(drawing_context& on, float angle, std::optional<float> x, std::optional<float> y) {
    // y decides: rotate(a, NaN, 7) turns about (0, 7), while rotate(a, 5) ignores the 5. The
    // finite checks keep NaN and infinity out of the centre.
    const pointf center = y && std::isfinite(*y) ? pointf{x && std::isfinite(*x) ? *x : 0, *y} : pointf();
    if (gool::graphics* g = on.surface()) g->rotate(angle, center);
    return {};
}
same_object transform(drawing_context& on, float a, float b, float c, float d, float e, float f) {
    return change(on, {a, b, c, d, e, f});
}
// Goes to the context and not through change, which would multiply the matrix onto the current one
// in place of replacing it.
same_object set_transform(drawing_context& on, float a, float b, float c, float d, float e, float f) {
    on.set_transform({a, b, c, d, e, f});
    return {};
}
same_object reset_transform(drawing_context& on) {
    on.set_transform({});
    return {};
}

// constinit has the table ready before any code runs at start-up, so the reference below can't
// meet an empty one, whatever the order in which files are initialised.
constinit const auto members_of_state = members<of_context>(
    accessor<composite_operation, set_composite_operation>("globalCompositeOperation", listed),
    accessor<alpha, set_alpha>("globalAlpha", listed),
    accessor<smooths_images, set_smooths_images>("imageSmoothingEnabled", listed), method<save>("save", 0),
    method<restore>("restore", 0), method<scale>("scale", 1), method<translate>("translate", 1),
    method<rotate>("rotate", 3), method<transform>("transform", 6), method<set_transform>("setTransform", 6),
    method<reset_transform>("resetTransform", 0));

}  // namespace

// A const at namespace scope is private to its file unless declared extern before; the declaration
// in graphics_members.h makes this one visible to the linker, so that include must stay.
const member_rows drawing_state_members = members_of_state;

}  // namespace qjs

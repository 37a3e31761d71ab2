/*
 * Turns a series of calls into one chain of Skia filters, in which each call acts on the result of
 * those before it. Colour functions gather in color_filter_ and are folded into image_filter_ when
 * a blur, a shadow or an appended filter follows, or when filter() is read. So color_filter_ holds
 * just what comes after image_filter_, and whoever sets image_filter_ has to take in filter()
 * first and then clear the colours.
 */
#include "graphics/skia/filter_graph.h"

#include "graphics/skia/skia_access.h"

#include "include/effects/SkImageFilters.h"
#include "include/effects/SkLumaColorFilter.h"

namespace xskia {

sk_sp<SkImageFilter> filter_graph_builder::filter() const {
    return color_filter_ ? SkImageFilters::ColorFilter(color_filter_, image_filter_) : image_filter_;
}

void filter_graph_builder::add(sk_sp<SkColorFilter> next) {
    // makeComposed() applies its argument first, which keeps the functions in the order of the
    // calls.
    color_filter_ = color_filter_ ? next->makeComposed(color_filter_) : next;
}
void filter_graph_builder::add_matrix(const float (&matrix)[20]) { add(SkColorFilters::Matrix(matrix)); }
void filter_graph_builder::luminance() { add(SkLumaColorFilter::Make()); }

void filter_graph_builder::append(sk_sp<SkImageFilter> next, double steps) {
    steps_ += steps;
    image_filter_ = SkImageFilters::Compose(std::move(next), filter());
    // These are already within filter() above; left set, they would be applied a second time.
    color_filter_ = nullptr;
}

void filter_graph_builder::blur(float sigma) {
    steps_ += steps_of_blur;
    image_filter_ = SkImageFilters::Blur(sigma, sigma, SkTileMode::kDecal, filter());
    color_filter_ = nullptr;
}

// A shadow takes what it falls from twice. As an input of its own, that would be made twice, too: twenty shadows of
// each other would take a million steps.
void filter_graph_builder::drop_shadow(float x, float y, float blur, float, gool::color color) {
    const float sigma = shadow_sigma(blur);
    append(SkImageFilters::DropShadow(x, y, sigma, sigma, to_sk(color.to_argb()), nullptr), steps_of_blur);
}

void filter_graph_builder::brightness(float x) {
    float more = x - 1;
    add_matrix({1, 0, 0, 0, more, 0, 1, 0, 0, more, 0, 0, 1, 0, more, 0, 0, 0, 1, 0});
}

void filter_graph_builder::contrast(float x) {
    // Keeps the middle in place: with x = 2 the rest is -0.5, so 0.5 stays 0.5 and 0.75 becomes 1.
    float rest = (1 - x) / 2;
    add_matrix({x, 0, 0, 0, rest, 0, x, 0, 0, rest, 0, 0, x, 0, rest, 0, 0, 0, 1, 0});
}

void filter_graph_builder::grayscale(float g) {
    float r = 0.299f * g, n = 0.587f * g, b = 0.114f * g, own = 1 - g;
    add_matrix({r + own, n, b, 0, 0, r, n + own, b, 0, 0, r, n, b + own, 0, 0, 0, 0, 0, 1, 0});
}

void filter_graph_builder::saturate(float x) {
    float r = 0.213f * (1 - x), g = 0.715f * (1 - x), b = 0.072f * (1 - x);
    add_matrix({r + x, g, b, 0, 0, r, g + x, b, 0, 0, r, g, b + x, 0, 0, 0, 0, 0, 1, 0});
}

// A turn about the grey diagonal of the colour cube.
void filter_graph_builder::hue_rotate(float radians) {
    // A third of a turn gives c = -0.5, t = 0.5 and u = 0.5, so red goes to green, green to blue
    // and blue to red.
    float c = std::cos(radians), t = (1 - c) / 3, u = std::sqrt(1 / 3.0f) * std::sin(radians);
    add_matrix({c + t, t - u, t + u, 0, 0, t + u, c + t, t - u, 0, 0, t - u, t + u, c + t, 0, 0, 0, 0, 0, 1, 0});
}

void filter_graph_builder::invert() { add_matrix({-1, 0, 0, 0, 1, 0, -1, 0, 0, 1, 0, 0, -1, 0, 1, 0, 0, 0, 1, 0}); }

void filter_graph_builder::opacity(float x) {
    add_matrix({1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, x, 0});
}

void filter_graph_builder::sepia(float) {
    add_matrix(
        {0.393f, 0.769f, 0.189f, 0, 0, 0.349f, 0.686f, 0.168f, 0, 0, 0.272f, 0.534f, 0.131f, 0, 0, 0, 0, 0, 1, 0});
}

}  // namespace xskia

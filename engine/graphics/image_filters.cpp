#include "graphics/image_filters.h"

#include "graphics/bitmap.h"

#include <cmath>

namespace gool {

namespace {

// Changes one straight colour at a time; alpha stays unless the filter says otherwise.
template <class Change>
void change_colors(bitmap& b, Change&& change) {
    uint32_t* pixels = b.mutable_pixels();
    for (size_t i = 0; i < b.pixels().size(); ++i) {
        color c = color(argb(pixels[i])).unpremultiplied();
        if (c.alpha()) pixels[i] = uint32_t(change(c).premultiplied().to_argb());
    }
}

int gray_of(color c) { return (77 * c.red() + 151 * c.green() + 28 * c.blue()) / 256; }
uint8_t to_byte(float n) { return uint8_t(std::clamp(n, 0.0f, 255.0f)); }

// Turns the colour wheel, and draws colours towards grey or away from it; both by a matrix that keeps the brightness.
color with_hue_and_saturation(color c, float radians, float saturation) {
    constexpr float r = 0.299f, g = 0.587f, b = 0.114f;
    float cosine = std::cos(radians) * saturation, sine = std::sin(radians) * saturation,
          gray = float(c.red()) * r + float(c.green()) * g + float(c.blue()) * b;
    float u = float(c.blue()) - gray, v = float(c.red()) - gray;
    float turned_u = cosine * u - sine * v, turned_v = sine * u + cosine * v;
    float red = gray + turned_v, blue = gray + turned_u;
    return color(to_byte(red), to_byte((gray - r * red - b * blue) / g), to_byte(blue), c.alpha());
}

template <class Change>
class color_filter final : public image_filter {
public:
    color_filter(Change change, tool::array<float> key) : change_(std::move(change)), key_(std::move(key)) {}
    void apply(bitmap& b) const override { change_colors(b, change_); }
    bool is_same(const image_filter& other) const override {
        const auto* o = dynamic_cast<const color_filter*>(&other);
        return o && o->key_ == key_;
    }

private:
    Change change_;
    tool::array<float> key_;  // what it was made with
};

template <class Change>
tool::handle<image_filter> make_filter(Change change, std::initializer_list<float> key) {
    return new color_filter<Change>(std::move(change), tool::array<float>(key));
}

class flip_filter final : public image_filter {
public:
    explicit flip_filter(bool horizontally) : horizontally_(horizontally) {}
    void apply(bitmap& b) const override {
        gool::size s = b.get_size();
        uint32_t* pixels = b.mutable_pixels();
        for (int y = 0; y < (horizontally_ ? s.height : s.height / 2); ++y) {
            uint32_t* row = pixels + ptrdiff_t(y) * s.width;
            if (horizontally_)
                std::reverse(row, row + s.width);
            else
                std::swap_ranges(row, row + s.width, pixels + ptrdiff_t(s.height - 1 - y) * s.width);
        }
    }
    bool is_same(const image_filter& other) const override {
        const auto* o = dynamic_cast<const flip_filter*>(&other);
        return o && o->horizontally_ == horizontally_;
    }

private:
    bool horizontally_;
};

color between(color a, color b, float t) {
    auto mixed = [t](int x, int y) { return to_byte(float(x) + float(y - x) * t); };
    return {mixed(a.red(), b.red()), mixed(a.green(), b.green()), mixed(a.blue(), b.blue()), a.alpha()};
}

}  // namespace

tool::handle<image_filter> make_no_filter() {
    return make_filter([](color c) { return c; }, {0});
}

tool::handle<image_filter> make_contrast_brightness_gamma(float contrast, float brightness, float gamma) {
    std::array<uint8_t, 256> table;
    float slope = std::tan(contrast * 1.5707f);
    for (size_t i = 0; i < 256; ++i) {
        float n = (float(i) / 255 - 0.5f) * slope + 0.5f + (brightness - 0.5f) * 2;
        table[i] = to_byte(std::pow(std::clamp(n, 0.0f, 1.0f), gamma) * 255 + 0.5f);
    }
    return make_filter([table](color c) { return color(table[c.red()], table[c.green()], table[c.blue()], c.alpha()); },
                       {1, contrast, brightness, gamma});
}

tool::handle<image_filter> make_colorize(color tint) {
    return make_filter(
        [tint](color c) {
            int gray = gray_of(c);
            // Dark becomes the tint, light stays light.
            auto mixed = [gray](int t) { return uint8_t((t * (255 - gray) + 255 * gray) / 256); };
            return color(mixed(tint.red()), mixed(tint.green()), mixed(tint.blue()), c.alpha());
        },
        {2, float(tint.packed_rgb() & 0xFFFFFF)});
}

tool::handle<image_filter> make_hue(float degrees) {
    return make_filter([degrees](color c) { return with_hue_and_saturation(c, degrees * 3.14159265f / 180, 1); },
                       {3, degrees});
}

tool::handle<image_filter> make_saturation(float amount) {
    return make_filter([amount](color c) { return with_hue_and_saturation(c, 0, amount); }, {4, amount});
}

tool::handle<image_filter> make_opacity(float amount) {
    return make_filter([amount](color c) { return c.with_alpha(to_byte(float(c.alpha()) * amount)); }, {5, amount});
}

tool::handle<image_filter> make_flip(bool horizontally) { return new flip_filter(horizontally); }

tool::handle<image_filter> make_color_schema(color tint) {
    return make_filter(
        [tint](color c) { return between(tint, color(255, 255, 255), float(gray_of(c)) / 255).with_alpha(c.alpha()); },
        {6, float(tint.packed_rgb() & 0xFFFFFF)});
}

tool::handle<image_filter> make_color_schema(const std::array<color, 5>& scale) {
    return make_filter(
        [scale](color c) {
            float place = float(gray_of(c)) / 255 * 4;
            size_t step = std::min(size_t(place), size_t(3));
            return between(scale[step], scale[step + 1], place - float(step)).with_alpha(c.alpha());
        },
        {7, float(scale[0].packed_rgb() & 0xFFFFFF), float(scale[2].packed_rgb() & 0xFFFFFF),
         float(scale[4].packed_rgb() & 0xFFFFFF)});
}

}  // namespace gool

/*
 * Builds filters that change a bitmap in place, each from a closure and the parameters it was made
 * with. The make functions work out tables and constants once; the closure runs later, when the
 * filter is applied. color_filter takes changes that treat each pixel by itself and keep its
 * alpha, picture_filter those that move pixels or touch alpha. Both carry a key for comparison,
 * whose first number tells the kind of filter, and a text for style sheets.
 */
#include "graphics/image_filters.h"

#include "foundation/text_format.h"
#include "graphics/bitmap.h"
#include "graphics/opacity.h"
#include "style/color_value.h"

namespace gool {

namespace {

// Filters are the same when they were made alike.
class keyed_filter : public tool::resource_x<keyed_filter, image_filter> {
public:
    keyed_filter(tool::array<double> key, tool::string text) : key_(std::move(key)), text_(std::move(text)) {}
    // Closures can't be compared, so the keys stand for them: a parameter that affects the pixels
    // has to be in the key, or two different filters would count as the same.
    bool is_same(const image_filter& other) const override {
        const auto* o = tool::as<keyed_filter>(&other);
        return o && o->key_ == key_;
    }
    tool::string to_text() const override { return text_; }

private:
    tool::array<double> key_;
    tool::string text_;
};

// Changes one straight colour at a time.
template <class Change>
class color_filter final : public keyed_filter {
public:
    color_filter(Change change, tool::array<double> key, tool::string text)
        : keyed_filter(std::move(key), std::move(text)), change_(std::move(change)) {}
    // The pixels are premultiplied, so each is converted to a straight colour for the change and
    // back afterwards. The bitmap's alpha flag isn't updated here, so a change must return the
    // alpha that it was given.
    void apply(bitmap& b) const override {
        uint32_t* pixels = b.mutable_pixels();
        for (size_t i = 0, count = b.pixels().size(); i < count; ++i)
            pixels[i] = uint32_t(change_(color(argb(pixels[i])).unpremultiplied()).premultiplied().to_argb());
    }

private:
    Change change_;
};

// Changes the picture as a whole.
template <class Change>
class picture_filter final : public keyed_filter {
public:
    picture_filter(Change change, tool::array<double> key, tool::string text)
        : keyed_filter(std::move(key), std::move(text)), change_(std::move(change)) {}
    void apply(bitmap& b) const override { change_(b); }

private:
    Change change_;
};

uint8_t to_channel(int n) { return uint8_t(std::clamp(n, 0, 255)); }

tool::string to_text(color c) {
    // Opaque colours leave the alpha out; otherwise it is a percentage rounded down, so that 128
    // gives 50%.
    if (c.alpha() == 255) return tool::format("rgb(%d,%d,%d)", c.red(), c.green(), c.blue());
    return tool::format("rgba(%d,%d,%d,%d%%)", c.red(), c.green(), c.blue(), c.alpha() * 100 / 255);
}

// A color for each luminance: from nothing over the five colours, 51 steps to each.
std::array<color, 256> make_palette(const std::array<color, 5>& scale) {
    std::array<color, 256> palette;
    color from(0, 0, 0, 0);
    size_t next = 0;
    for (color to : scale) {
        // Only the first stretch has a step 0, since later ones would repeat the colour just
        // written. That makes 52 + 4 * 51 = 256 entries, and the five colours land exactly on 51,
        // 102, 153, 204 and 255.
        for (int step = next ? 1 : 0; step <= 51; ++step) {
            auto between = [step](int a, int b) { return uint8_t(a + (b - a) * step / 51); };
            palette[next++] = {between(from.red(), to.red()), between(from.green(), to.green()),
                               between(from.blue(), to.blue()), between(from.alpha(), to.alpha())};
        }
        from = to;
    }
    return palette;
}

tool::handle<image_filter> make_schema(const std::array<color, 5>& scale, tool::array<double> key, tool::string text) {
    return new color_filter(
        [palette = make_palette(scale)](color c) {
            auto squared = [](int n) { return n * n; };
            int colorfulness =
                squared(c.blue() - c.red()) + squared(c.red() - c.green()) + squared(c.green() - c.blue());
            // The weight is the share of the pixel's own colour, out of 256, in steps of 16. A
            // grey has 0 and is replaced by its shade; (150,100,100) has a colorfulness of 5000,
            // so 5000 / 768 * 16 = 96, or three eighths of its own colour. From 12288 on the
            // weight is 256 and the colour stays.
            int weight = colorfulness < 13056 ? colorfulness / 768 * 16 : 256;
            color shade = palette[size_t(luminance(c))];
            auto mixed = [weight](int shade, int own) { return uint8_t(shade + (weight * (own - shade) >> 8)); };
            return color(mixed(shade.red(), c.red()), mixed(shade.green(), c.green()), mixed(shade.blue(), c.blue()),
                         c.alpha());
        },
        std::move(key), std::move(text));
}

}  // namespace

// The weights add up to 256, so white gives exactly 255 and the result can index a table of 256.
int luminance(color c) { return (28 * c.blue() + 77 * c.red() + 151 * c.green()) >> 8; }

tool::handle<image_filter> make_no_filter() {
    return new picture_filter([](bitmap&) {}, {0}, "none");
}

tool::handle<image_filter> make_color_schema(color tint) {
    hsl base(tint.with_alpha(255));
    std::array<color, 5> scale;
    // Each lightness is the mean of the tint's own and an even ramp from 51/256 to 255/256. A tint
    // of lightness 0.5 gives about 0.35, 0.45, 0.55, 0.65 and 0.75.
    for (size_t i = 0; i < 5; ++i)
        scale[i] = hsl(base.hue, base.saturation, (base.lightness + float(i + 1) * 51 / 256) / 2).to_color();
    return make_schema(scale, {1, double(tint.to_argb())}, tool::format("color-schema(%s)", to_text(tint)));
}

tool::handle<image_filter> make_color_schema(const std::array<color, 5>& scale) {
    tool::array<double> key = {1};
    tool::string text = "color-schema(";
    for (color c : scale) {
        // The key already holds the kind, so it has more than one number only after the first
        // colour. With five colours it ends up six long and can't equal the two-number key of a
        // schema made from one tint.
        if (key.size() > 1) text += ',';
        text += to_text(c);
        key.push(double(c.to_argb()));
    }
    return make_schema(scale, std::move(key), text + ")");
}

tool::handle<image_filter> make_contrast_brightness_gamma(float contrast, float brightness, float gamma) {
    // At 0.5 the slope is 128, which stands for a factor of 1, and the shift is 0. A contrast of 1
    // doubles the distance from the middle grey 128, and a brightness of 1 adds 128.
    int slope = int(contrast * 256), shift = int(brightness * 256) - 128;
    std::array<uint8_t, 256> table;
    for (int i = 0; i < 256; ++i) {
        int n = slope == 128 ? i : (i - 128) * slope / 128 + 128;
        // Clamped before the power, which would otherwise get a negative base for dark values.
        n = std::clamp(n + shift, 0, 255);
        // The power can reach 256, as it does for a gamma of 0, so the result is clamped again.
        table[size_t(i)] = to_channel(gamma == 1 ? n : int(std::pow(float(n) / 256, gamma) * 256));
    }
    return new color_filter(
        [table](color c) { return color(table[c.red()], table[c.green()], table[c.blue()], c.alpha()); },
        {2, contrast, brightness, gamma},
        tool::format("contrast-brightness-gamma(%.1f,%.1f,%.1f)", contrast, brightness, gamma));
}

tool::handle<image_filter> make_colorize(color tint) {
    return new color_filter(
        [tint](color c) {
            int gray = luminance(c);
            // Moves each channel from the grey towards white, in proportion to the tint: grey 100
            // with a tint channel of 200 gives 100 + (200 * 155 >> 8) = 221. The sum can't pass
            // 255.
            auto tinted = [gray](int channel) { return uint8_t(gray + (channel * (255 - gray) >> 8)); };
            return color(tinted(tint.red()), tinted(tint.green()), tinted(tint.blue()), c.alpha());
        },
        {3, double(tint.to_argb())}, tool::format("colorize(%s)", to_text(tint)));
}

tool::handle<image_filter> make_opacity(float opacity) {
    int alpha = opacity_of(opacity);
    auto fade = [alpha](bitmap& b) {
        // Full opacity leaves the bitmap as it was, without marking it as having alpha.
        if (alpha == 255) return;
        b.set_has_alpha(true);
        uint32_t* pixels = b.mutable_pixels();
        for (size_t i = 0, count = b.pixels().size(); i < count; ++i)
            pixels[i] =
                uint32_t(color(argb(pixels[i])).unpremultiplied().with_opacity(alpha).premultiplied().to_argb());
    };
    return new picture_filter(fade, {4, opacity}, tool::format("opacity(%f)", opacity));
}

tool::handle<image_filter> make_hue(float degrees) {
    return new color_filter(
        [degrees](color c) {
            hsl h(c);
            // The hue is replaced, not turned by an angle. The alpha is taken from the original
            // colour, as the three numbers of the hsl don't carry it.
            return hsl(degrees, h.saturation, h.lightness).to_color().with_alpha(c.alpha());
        },
        {5, degrees}, tool::format("hue(%d)", int(degrees)));
}

tool::handle<image_filter> make_saturation(float saturation) {
    return new color_filter(
        [saturation](color c) {
            hsl h(c);
            // Sets the same saturation for all pixels instead of scaling the one they have.
            return hsl(h.hue, saturation, h.lightness).to_color().with_alpha(c.alpha());
        },
        {6, saturation}, tool::format("saturation(%f)", saturation));
}

tool::handle<image_filter> make_flip(bool horizontally) {
    if (horizontally) return new picture_filter([](bitmap& b) { b.mirror_rows(); }, {7}, "flip-x()");
    return new picture_filter([](bitmap& b) { b.flip_rows(); }, {8}, "flip-y()");
}

}  // namespace gool

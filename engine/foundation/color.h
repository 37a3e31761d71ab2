// Colours: the engine's own, and the word that the drawing interface takes.
#pragma once

#include <cstdint>

namespace gool {

// A drawing colour as one word, 0xAARRGGBB, straight alpha. The word 0 means no colour.
enum class argb : uint32_t { none = 0, black = 0xFF000000, white = 0xFFFFFFFF };

// Four channels; alpha 255 is opaque. Two packed words with the transparency (255 − alpha) on top travel outside:
// packed_rgb, 0xTTRRGGBB, in values and the host's interface, and packed_bgr, 0xTTBBGGRR, with red lowest.
class color {
public:
    constexpr color() = default;
    constexpr color(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 255)
        : red_(red), green_(green), blue_(blue), alpha_(alpha) {}
    constexpr explicit color(argb word)
        : color(uint8_t(uint32_t(word) >> 16), uint8_t(uint32_t(word) >> 8), uint8_t(word),
                uint8_t(uint32_t(word) >> 24)) {}

    constexpr uint8_t red() const { return red_; }
    constexpr uint8_t green() const { return green_; }
    constexpr uint8_t blue() const { return blue_; }
    constexpr uint8_t alpha() const { return alpha_; }
    constexpr color with_alpha(uint8_t alpha) const { return {red_, green_, blue_, alpha}; }
    // Scales the alpha by an opacity; 255 leaves it as it is.
    constexpr color with_opacity(int opacity) const {
        return opacity < 255 ? with_alpha(uint8_t(opacity * alpha_ >> 8)) : *this;
    }

    static constexpr color from_packed_rgb(uint32_t word) {
        return {uint8_t(word >> 16), uint8_t(word >> 8), uint8_t(word), uint8_t(255 - (word >> 24))};
    }
    constexpr uint32_t packed_rgb() const { return uint32_t(255 - alpha_) << 24 | red_ << 16 | green_ << 8 | blue_; }
    static constexpr color from_packed_bgr(uint32_t word) {
        return {uint8_t(word), uint8_t(word >> 8), uint8_t(word >> 16), uint8_t(255 - (word >> 24))};
    }
    constexpr uint32_t packed_bgr() const { return uint32_t(255 - alpha_) << 24 | blue_ << 16 | green_ << 8 | red_; }

    constexpr gool::argb to_argb() const {
        return gool::argb(uint32_t(alpha_) << 24 | red_ << 16 | green_ << 8 | blue_);
    }

    constexpr color premultiplied() const {
        return {uint8_t(red_ * alpha_ / 255), uint8_t(green_ * alpha_ / 255), uint8_t(blue_ * alpha_ / 255), alpha_};
    }
    constexpr color unpremultiplied() const {
        if (alpha_ == 255) return *this;
        auto straight = [this](int c) {
            return uint8_t(alpha_ ? (c * 256 / alpha_ < 255 ? c * 256 / alpha_ : 255) : 0);
        };
        return {straight(red_), straight(green_), straight(blue_), alpha_};
    }

    friend constexpr bool operator==(color, color) = default;

private:
    uint8_t red_ = 0, green_ = 0, blue_ = 0, alpha_ = 0;
};

}  // namespace gool

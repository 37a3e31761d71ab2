// Paths on Skia.
#pragma once

#include "graphics/path.h"

#include "include/core/SkPathBuilder.h"

#include <optional>

namespace xskia {

// A path may be changed and asked in turn: builder_ is what counts, and the finished SkPath is
// only a copy of it.
class path final : public tool::resource_x<path, gool::path> {
public:
    path() = default;
    explicit path(const SkPath& source);

    void reset() override;
    void start_figure(float x, float y) override { move_to(x, y); }
    void move_to(float x, float y, bool relative = false) override;
    void line_to(float x, float y, bool relative = false) override;
    void quadratic_to(float x, float y, float cx, float cy, bool relative = false) override;
    void bezier_to(float x, float y, float c1x, float c1y, float c2x, float c2y, bool relative = false) override;
    void arc(float cx, float cy, float rx, float ry, float start, float sweep) override;
    void arc_to(float x, float y, float rx, float ry, float rotation, bool large, bool clockwise,
                bool relative = false) override;
    void close() override;
    void set_fill_rule(bool even_odd) override;

    // A move alone already makes a path that isn't empty.
    bool is_empty() const override { return builder_.isEmpty(); }
    gool::rectf bounds() const override;
    gool::pointf current_point() const override;
    bool fill_contains(float x, float y) const override;
    int stroke_contains(float x, float y, float width) const override;
    tool::array<segment> segments() const override;
    float length() const override;
    float lines_in_row() const override;
    place place_after(float distance) const override;

    void offset(float dx, float dy) override;
    tool::handle<gool::path> combine(boolean_operation, const gool::path& other) const override;
    tool::handle<gool::path> scaled(float sx, float sy) const override;

    // The reference holds until the next change, which destroys the path behind it.
    const SkPath& sk_path() const;
    // The matrix applies to the piece, not to what is already here.
    void append(const path& piece, const SkMatrix&);

private:
    // Each change has to go through here; through builder_ directly, sk_path() would go on giving
    // the old shape.
    SkPathBuilder& edit();
    // Whether the last verb is a close, so that the next segment starts at figure_start_.
    bool is_closed() const;
    SkPoint origin_of(bool relative) const;

    SkPathBuilder builder_;
    // Has to follow moves, shifts and appended pieces, as relative segments after a close count
    // from it.
    SkPoint figure_start_{0, 0};
    mutable std::optional<SkPath> built_;  // what was drawn last; gone with the next change
};

// Every path of this system is one of the above.
inline const SkPath& sk_path(const gool::path& p) { return static_cast<const path&>(p).sk_path(); }

}  // namespace xskia

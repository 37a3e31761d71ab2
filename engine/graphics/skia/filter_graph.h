// The filters of a layer as one Skia filter.
#pragma once

#include "graphics/filter_graph_builder.h"

#include "include/core/SkColorFilter.h"
#include "include/core/SkImageFilter.h"

namespace xskia {

class filter_graph_builder final : public tool::resource_x<filter_graph_builder, gool::filter_graph_builder> {
public:
    void blur(float sigma) override;
    void brightness(float) override;
    void contrast(float) override;
    void grayscale(float) override;
    void hue_rotate(float radians) override;
    void invert() override;
    void opacity(float) override;
    void saturate(float) override;
    void sepia(float) override;
    void luminance() override;
    void drop_shadow(float x, float y, float blur, float spread, gool::color) override;

    // What it costs, as filter_work counts it: colours alone hardly do.
    static constexpr double steps_of_blur = 5;
    double steps() const { return steps_; }

    void append(sk_sp<SkImageFilter>, double steps);
    sk_sp<SkImageFilter> filter() const;  // none when nothing was asked for

private:
    void add(sk_sp<SkColorFilter>);
    void add_matrix(const float (&matrix)[20]);

    double steps_ = 0;
    sk_sp<SkImageFilter> image_filter_;
    sk_sp<SkColorFilter> color_filter_;  // of the last colour functions: they act in one pass
};

}  // namespace xskia

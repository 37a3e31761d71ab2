// The flow of elements that are laid out as an empty box, and the registry of flows by code.
#include "layout/layout_flow.h"

namespace html {
namespace {

class null_flow final : public layout_flow {
public:
    int code() const override { return flow_code::null; }
    std::string_view class_name() const override { return "html.null_layout"; }
    bool is_block() const override { return false; }
    void compute_intrinsic_widths(view&, element& e) const override {
        e.layout().min_content_width = e.layout().max_content_width = 0;
    }
    int layout_width(view&, element& e, int width) const override {
        layout_record& l = e.layout();
        l.width = width;
        l.min_content_width = 0;
        l.laid_out_width = width + l.inner_insets().horizontal();
        l.laid_out_height = 0;
        return 0;
    }
    int layout_height(view&, element& e, int height) const override {
        layout_record& l = e.layout();
        l.height = height;
        l.laid_out_height = height + l.inner_insets().vertical();
        return l.width;
    }
};

constinit null_flow null;

}  // namespace

const layout_flow& layout_flow::of(int) { return null; }

}  // namespace html

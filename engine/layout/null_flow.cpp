// The flow of elements that are laid out as an empty box, and of those that have no box of their own.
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
    int layout_width(view& v, element& e, int) const override {
        compute_intrinsic_widths(v, e);
        return e.layout().min_content_height = e.layout().max_content_height = 0;
    }
    int layout_height(view&, element& e, int height) const override {
        e.layout().laid_out_height = e.layout().height = height;
        return e.layout().width;
    }
};

}  // namespace

const layout_flow& null_flow_object() {
    static constinit null_flow flow;
    return flow;
}

}  // namespace html

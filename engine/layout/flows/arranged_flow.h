// What the flows share that give each box a place by a rule of their own, and not one under the other.
#pragma once

#include "layout/block_flow.h"

namespace html {

class arranged_flow : public block_flow {
public:
    bool keeps_results() const override { return false; }
    bool is_ordered_by_y() const override { return false; }
    bool lets_items_float() const override { return false; }
};

}  // namespace html

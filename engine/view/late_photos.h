// Decodes the photos of a window on other threads, so that its first frame doesn't wait for them.
#pragma once

#include "foundation/weak_handle.h"
#include "graphics/photo.h"

#include <vector>

namespace html {

class late_photos final : public tool::resource_x<late_photos>, public gool::photo_loader {
public:
    // Called while the element is painted, which is painted again when the pixels are there.
    void load(gool::photo&, int reduction, element& shown_by) override;

private:
    class decoding;
    struct wanted {
        tool::handle<gool::photo> photo;
        int reduction;
        std::vector<tool::weak_handle<element>> shown_by;
        bool is_begun = false;
    };

    void begin_next();
    void take(const decoding&);

    std::vector<wanted> wanted_;  // in the order in which they were painted first
    int running_ = 0;
    int64_t running_pixels_ = 0;
    bool is_posted_ = false;
};

}  // namespace html

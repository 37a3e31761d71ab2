// How styles refer to images: by the document's record of a URL, which is filled when the image arrives.
#pragma once

#include "graphics/image.h"

namespace html {

struct image_rec final : tool::resource_x<image_rec> {
    enum class progress : uint8_t { fresh, requested, arrived, failed };
    progress state = progress::fresh;
    tool::handle<gool::image> image;
    tool::string url;
    bool is_in_editor = false;  // a text that people edit shows it, which asks servers in nobody's name
};

}  // namespace html

namespace gool {

// Never without a record: one empty record stands for none.
class image_ref {
public:
    image_ref();
    image_ref(tool::handle<html::image_rec> record, tool::handle<tool::resource> base = nullptr);

    html::image_rec& record() const { return *record_; }
    gool::image* image() const { return record_->image.get(); }
    bool is_set() const;
    void reset() { *this = {}; }
    friend bool operator==(const image_ref&, const image_ref&) = default;

private:
    tool::handle<html::image_rec> record_;
    tool::handle<tool::resource> base_;  // the image map that it is cut from
};

}  // namespace gool

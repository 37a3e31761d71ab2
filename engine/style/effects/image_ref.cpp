/*
 * Lets references without an image share one empty record, so that record() and image() need no
 * null check and is_set() just compares handles.
 */
#include "style/effects/image_ref.h"

namespace gool {

namespace {

const tool::handle<html::image_rec>& no_record() {
    static const tool::handle<html::image_rec> none = new html::image_rec;
    return none;
}

}  // namespace

image_ref::image_ref() : record_(no_record()) {}

image_ref::image_ref(tool::handle<html::image_rec> record, tool::handle<tool::resource> base)
    : record_(record ? std::move(record) : no_record()), base_(std::move(base)) {}

bool image_ref::is_set() const { return record_ != no_record(); }

}  // namespace gool

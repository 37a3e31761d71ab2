// The files of engine/resources/, which are a part of the library.
#include "platform/application.h"

namespace {

struct item {
    std::u16string_view name;
    tool::bytes content;
};

#pragma clang diagnostic ignored "-Wc23-extensions"
#include "builtin_resources.inc"

}  // namespace

tool::bytes gool::application::get_builtin_resource(tool::wchars name) {
    for (const item& i : items) {
        if (name.equals_ignore_case(i.name)) return i.content;
    }
    return {};
}

// The files of engine/resources/, which are a part of the library.
#include "foundation/resource_archive.h"
#include "platform/application.h"

namespace {

constexpr tool::byte packed[] = {
#include "builtin_resources.inc"
};

}  // namespace

tool::bytes gool::application::get_builtin_resource(tool::wchars name) {
    // Lives until the process ends: others hold the bytes of its items.
    static tool::qar& archive = *new tool::qar(packed);
    return archive.get_item(name);
}

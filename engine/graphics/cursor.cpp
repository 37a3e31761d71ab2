#include "graphics/cursor.h"

namespace gool {

tool::handle<cursor> cursor::stock(int kind) {
    constexpr int count = 20;
    static const auto all = [] {
        std::array<tool::handle<cursor>, count> made;
        for (int i = 0; i < count; ++i) {
            made[size_t(i)] = new cursor;
            made[size_t(i)]->kind = i;
        }
        return made;
    }();
    return all[size_t(kind >= 0 && kind < count ? kind : 0)];
}

tool::handle<cursor> cursor::create_custom(tool::handle<gool::image> picture, point hot_spot) {
    tool::handle<cursor> made = new cursor;
    made->kind = -1;
    made->name = picture->url;
    made->image = std::move(picture);
    made->hot_spot = hot_spot;
    return made;
}

const tool::handle<cursor>& cursor::inherited() {
    static const tool::handle<cursor> mark = new cursor;
    return mark;
}

}  // namespace gool

/*
 * Hands out the shared stock cursors and the mark for inheriting, which are made on first use and
 * kept, and makes a new cursor for each picture.
 */
#include "graphics/cursor.h"

#include "graphics/bitmap.h"

#include <array>

namespace gool {

tool::handle<cursor> cursor::stock(int kind) {
    // One for each: windowless hosts are told the kind of the object.
    static const auto all = [] {
        std::array<tool::handle<cursor>, custom_kind> made;
        for (size_t i = 0; i < made.size(); ++i) {
            made[i] = new cursor;
            made[i]->kind = int(i);
        }
        return made;
    }();
    // Kinds outside 0 to 19, and so custom_kind too, give the cursor of kind 0.
    return all[size_t(kind >= 0 && kind < custom_kind ? kind : 0)];
}

tool::handle<cursor> cursor::create_custom(tool::handle<gool::image> picture, point hot_spot) {
    if (!picture || !picture->get_bitmap(nullptr, picture->get_natural_size())) return nullptr;
    tool::handle<cursor> made = new cursor;
    made->kind = custom_kind;
    // Read before the next line moves the picture away.
    made->name = picture->url;
    made->image = std::move(picture);
    made->hot_spot = hot_spot;
    return made;
}

// Told by its address alone: its fields are the same as those of stock kind 0.
const tool::handle<cursor>& cursor::inherited() {
    static const tool::handle<cursor> mark = new cursor;
    return mark;
}

}  // namespace gool

/*
 * Finds the native pointer picture for a cursor that a page asks for, and puts it on a window when
 * it changes. A custom image comes first, then our own drawings for kinds that the standard shapes
 * don't cover, then a standard shape. The drawings are decoded once for each kind and pixel size
 * and kept in the platform table, which windows share. What a window shows at the moment is
 * remembered in its window_cursor, so repeated calls with one cursor cost little.
 */
#include "platform/desktop/cursors.h"

#include "foundation/text_convert.h"
#include "graphics/decoded_image.h"
#include "platform/application.h"
#include "platform/desktop/icon_picture.h"
#include "platform/wing/wing.h"

namespace xwing {

namespace {

using shape = wing::cursor_shape;

// By the kinds of gool::cursor.
constexpr shape shapes[] = {shape::arrow,     shape::text,      shape::wait,    shape::cross,   shape::arrow,
                            shape::size_nwse, shape::size_nesw, shape::size_we, shape::size_ns, shape::size_all,
                            shape::no,        shape::arrow,     shape::help,    shape::hand};

// The kinds go on where the table above ends: its 14 entries take 0 to 13. An entry added there
// must not collide with these.
constexpr struct {
    int kind;
    const char* url;
    gool::point hot_spot;  // in dips
} own_pictures[] = {{14, "fenlow:cursor-copy.svg", {0, 0}},
                    {15, "fenlow:cursor-move.svg", {0, 0}},
                    {16, "fenlow:cursor-grab.svg", {12, 6}},
                    {17, "fenlow:cursor-grabbing.svg", {12, 6}}};

constexpr int extent = 24;  // dips

// Gives null if the picture can't be decoded. The size and the hot spot go through the same
// conversion, so the hot spot stays on the same part of the drawing at any scale.
tool::handle<wing::cursor> draw_cursor(const char* url, gool::point hot_spot, const gool::resolution_provider& window) {
    // Skips the seven characters of the scheme, since the built-in resources are looked up by the
    // bare name.
    const tool::ustring name = tool::widen_ascii(url + sizeof "fenlow:" - 1);
    const auto picture = gool::decode_image(gool::application::instance().get_builtin_resource(name), url);
    const gool::point size = window.dips_to_pixels(extent, extent),
                      at = window.dips_to_pixels(float(hot_spot.x), float(hot_spot.y));
    return picture ? wing::create_cursor(icon_picture(*picture, {size.x, size.y}), at) : nullptr;
}

tool::handle<wing::cursor> find_native_cursor(const gool::cursor& c, const gool::resolution_provider& window) {
    if (c.kind == gool::cursor::custom_kind && c.image)
        return wing::create_cursor(icon_picture(*c.image, c.image->get_natural_size()), c.hot_spot);
    for (const auto& own : own_pictures) {
        if (own.kind != c.kind) continue;
        auto& made = wing::get_platform_table()->cursors;
        // The pixel size is part of the key, so monitors of different scale get drawings of their
        // own. The entry exists before the drawing does: a failed one stays as null and isn't
        // tried again.
        const auto [found, is_new] = made.try_emplace({c.kind, window.dips_to_pixels(extent, extent).x});
        if (is_new) found->second = draw_cursor(own.url, own.hot_spot, window);
        return found->second;
    }
    // The cast turns a negative kind into a huge number, so -1 falls back to the arrow just as a
    // kind beyond the table does.
    const bool is_known = size_t(c.kind) < std::size(shapes);
    return wing::create_standard_cursor(shapes[is_known ? c.kind : 0]);
}

}  // namespace

// Cursors are compared by address. The handle in shown_ keeps the current one alive, so a new
// cursor can't turn up at the same address and be taken for it.
void window_cursor::show(wing::window& w, const gool::cursor* wanted, const gool::resolution_provider& resolution) {
    if (!wanted) wanted = gool::cursor::stock(0).get();
    if (shown_ == wanted) return;
    shown_ = wanted;
    const bool is_hidden = wanted->kind == gool::cursor::hidden_kind;
    // Set at each change, so that the pointer comes back after a hidden cursor.
    w.set_cursor_mode(is_hidden ? wing::cursor_mode::hidden : wing::cursor_mode::normal);
    if (!is_hidden) w.set_cursor(find_native_cursor(*wanted, resolution));
}

}  // namespace xwing

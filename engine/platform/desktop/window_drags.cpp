#include "platform/desktop/window_drags.h"

#include "graphics/decoded_image.h"
#include "graphics/drawing_interface.h"
#include "platform/desktop/desktop_application.h"
#include "platform/exchange/system_clipboard.h"
#include "platform/wing/wing.h"
#include "view/input/mouse.h"
#include "view/view.h"

#include <cmath>

namespace xwing {

// ---- Over the window

bool on_drop_event(html::view& v, wing::window_event& e) {
    // There is one mouse. As long as it drags the same data, pages see the same object.
    static thread_local tool::handle<html::clipboard::data> dragged;
    auto& what = e.exchange;
    const gool::point at{int(std::floor(what.x)), int(std::floor(what.y))};
    if (what.step == wing::exchange_step::enter) dragged = html::clipboard::from_exchange_data(what.data);
    if (what.step == wing::exchange_step::leave) v.mouse().drags.on_drag_leave();
    const tool::handle<html::clipboard::data> data = dragged;
    if (what.step == wing::exchange_step::leave || what.step == wing::exchange_step::drop) dragged = nullptr;
    if (!data || what.step == wing::exchange_step::leave) return true;
    if (what.step == wing::exchange_step::drop) return v.mouse().drags.on_drop(what.effect, *data, at);
    return what.step == wing::exchange_step::over && v.mouse().drags.on_drag_over(what.effect, *data, at);
}

// ---- Out of the window

namespace {

using html::drag_effect;

// The picture that is dragged, half transparent and fading out around the mouse, and what would become of the data.
tool::handle<wing::cursor> make_cursor(const html::view& v, const html::drag_request& request, int effect) {
    const int radius = v.dips_to_pixels(200, 0).x;
    const gool::point hot = request.hot_spot;
    const gool::rect seen = gool::rect{hot.x - radius, hot.y - radius, hot.x + radius, hot.y + radius}.intersect(
        gool::rect::at({}, request.picture->get_size()));
    constexpr int badge_size = 32;
    const gool::point badge_end = hot + v.dips_to_pixels(badge_size, badge_size);
    const gool::rect area = seen.unite({hot.x, hot.y, badge_end.x, badge_end.y});

    const tool::handle<gool::bitmap> shown = new gool::bitmap(area.size(), true);
    shown->copy_from(seen.origin() - area.origin(), *request.picture, seen);
    uint32_t* pixel = shown->mutable_pixels();
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x, ++pixel) {
            const int distance = int(std::hypot(x - hot.x, y - hot.y));
            const uint32_t part = distance < radius ? uint32_t((radius - distance) * 128 / radius) : 0;
            uint32_t faded = 0;
            for (int shift = 0; shift < 32; shift += 8) faded |= ((*pixel >> shift & 0xFF) * part >> 8) << shift;
            *pixel = faded;
        }
    }
    const char16_t* const badge = effect == drag_effect::move ? u"cursor-move.svg" : u"cursor-copy.svg";
    const tool::bytes file = effect ? v.application().get_builtin_resource(badge) : tool::bytes();
    const tool::handle<gool::image> sign = file.is_empty() ? nullptr : gool::decode_image(file, "fenlow:cursor.svg");
    if (const auto g =
            sign ? v.application().create_graphics_for_image(*shown, gool::application::keep_pixels) : nullptr)
        sign->draw_at(*g, gool::rect{hot.x, hot.y, badge_end.x, badge_end.y}.translated(gool::point() - area.origin()),
                      gool::rect::at({}, sign->get_size()));

    wing::picture p{area.size(), {}};
    for (int y = 0; y < area.height(); ++y) {
        for (int x = 0; x < area.width(); ++x) {
            const gool::color c = shown->get_pixel(x, y);
            for (int channel : {c.red(), c.green(), c.blue(), c.alpha()}) p.pixels.push(uint8_t(channel));
        }
    }
    return wing::create_cursor(p, hot - area.origin());
}

}  // namespace

bool do_drag(html::view& v, wing::window& w, html::drag_request& request) {
    const tool::handle<wing::window> keep(&w);
    const tool::handle<wing::drag> drag = new wing::drag;
    drag->data = html::clipboard::to_exchange_data(*request.data);
    drag->allowed = std::exchange(request.effects, drag_effect::none);
    if (!drag->data || !drag->allowed) return false;
    drag->find_cursor = [&](int effect) { return make_cursor(v, request, effect); };
    wing::get_platform_table()->start_drag(w, drag);
    while (!drag->effect && application::instance().is_needed()) application::instance().run_once(INT64_MAX);
    if (!drag->effect && wing::get_platform_table()) wing::get_platform_table()->cancel_drag();
    drag->find_cursor = nullptr;
    request.effects = drag->effect.value_or(drag_effect::none);
    return request.effects != drag_effect::none;
}

}  // namespace xwing

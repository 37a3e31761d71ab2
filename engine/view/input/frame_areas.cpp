#include "view/input/frame_areas.h"

#include "dom/document.h"
#include "view/events/behavior.h"
#include "view/view.h"

namespace html {

namespace {

int read_area(const tool::value& answer) {
    if (!answer.is_string()) return answer.get_int();
    static constexpr struct {
        const char16_t* name;
        int area;
    } names[] = {
        {u"transparent", frame_area::transparent},
        {u"nowhere", frame_area::nowhere},
        {u"client", frame_area::client},
        {u"caption", frame_area::caption},
        {u"sysmenu", frame_area::system_menu},
        {u"minbutton", frame_area::minimize},
        {u"maxbutton", frame_area::maximize},
        {u"left", frame_area::left},
        {u"right", frame_area::right},
        {u"top", frame_area::top},
        {u"topleft", frame_area::top_left},
        {u"topright", frame_area::top_right},
        {u"bottom", frame_area::bottom},
        {u"bottomleft", frame_area::bottom_left},
        {u"bottomright", frame_area::bottom_right},
        {u"auto", frame_area::automatic},
        {u"close", frame_area::close},
    };
    for (const auto& row : names) {
        if (answer.get_chars() == row.name) return row.area;
    }
    return frame_area::nowhere;
}

}  // namespace

std::optional<int> ask_frame_area(view& v, element* hit, gool::point at) {
    const tool::handle<document> page = v.root();
    const bool is_heard = page && (v.window_behaviors() || page->behaviors() || v.script_groups & scripts_know_frames);
    if (!is_heard) return {};
    event_mouse e(hit ? hit : page.get(), mouse_code::frame_hit_test, at, 0, event::last_modifiers);
    if (!v.dispatch_event(e)) return {};
    return read_area(e.data);
}

}  // namespace html

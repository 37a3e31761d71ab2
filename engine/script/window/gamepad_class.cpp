/*
 * Gives scripts objects for game controllers and tells pages when one comes or goes. A button
 * object holds its pad and a place in the table of sources; its getters ask the pad anew at each
 * read, through pressure(). may_feel() decides whether the page gets real values: if not, buttons
 * and axes read as zero, while the id, the index and the lengths of the lists stay true.
 * connected_gamepads() also starts the watching that posts the events.
 */
#include "script/window/gamepad_class.h"

#include "script/document_context.h"
#include "view/focus/focus.h"
#include "view/page_rights.h"
#include "view/view.h"
#include "view/window_registry.h"

namespace qjs {

namespace {

using wing::joystick;

// One of its 17 buttons, as it is now. Two of them are axes: how far they are pressed counts.
struct button {
    // Keeps the pad alive for as long as a script holds the button.
    tool::handle<joystick> pad;
    // A place in sources, from 0 to 16, not the platform's number of the button.
    int index;
};

// Added to mark a source as an axis, so the platform's button numbers must stay below it.
constexpr int axis = 100;
// The order is what scripts see, the standard layout of browsers: place 0 is A, place 6 the left
// trigger. Another order would give pages the wrong buttons.
constexpr int sources[] = {wing::button_a,
                           wing::button_b,
                           wing::button_x,
                           wing::button_y,
                           wing::left_shoulder,
                           wing::right_shoulder,
                           axis + wing::left_trigger,
                           axis + wing::right_trigger,
                           wing::button_back,
                           wing::button_start,
                           wing::left_stick,
                           wing::right_stick,
                           wing::pad_up,
                           wing::pad_down,
                           wing::pad_left,
                           wing::pad_right,
                           wing::button_guide};

// Whoever hears no keys doesn't feel these either.
bool may_feel(const xcontext& c) {
    const html::view* v = c.view();
    // Strangers need a view that may take input and whose window has the focus; without a view,
    // the answer is no.
    return !html::is_strangers_doing() || (v && html::may_take_input(*v) && v->window().focus().is_active());
}

double pressure(const xcontext& c, button& b) {
    wing::gamepad_state state;
    // A pad whose state can't be read counts as not pressed.
    if (!may_feel(c) || !b.pad->get_state(state)) return 0;
    const int source = sources[b.index];
    // Moves an axis from the range -1 to 1 into 0 to 1: a trigger at -1 gives 0, at 0 gives 0.5,
    // at 1 gives 1.
    return source < axis ? state.buttons[size_t(source)] : (double(state.axes[size_t(source - axis)]) + 1) / 2;
}
// The margin ignores a trigger that rests slightly off its end: -0.999 gives 0.0005, not pressed;
// -0.99 gives 0.005, pressed.
bool is_pressed(const xcontext& c, button& b) { return pressure(c, b) > 0.001; }

std::vector<button> buttons(joystick& pad) {
    std::vector<button> all;
    for (int i = 0; i < int(std::size(sources)); ++i) all.push_back({&pad, i});
    return all;
}
std::vector<float> axes(const xcontext& c, joystick& pad) {
    // A pad that is gone has no axes. One that may not be felt keeps their number: four axes give
    // four zeros.
    if (pad.index() < 0) return {};
    return may_feel(c) ? pad.axes() : std::vector<float>(pad.axes().size());
}
bool is_connected(joystick& pad) { return pad.index() >= 0; }
std::string name(joystick& pad) { return pad.index() < 0 ? std::string() : pad.name(); }
int index(joystick& pad) { return pad.index(); }

// "touched" is answered by the same test as "pressed".
constinit const auto button_members = members(getter<is_pressed>("pressed", listed),
                                              getter<is_pressed>("touched", listed), getter<pressure>("value", listed));
constinit const auto pad_members =
    members(getter<axes>("axes", listed), getter<buttons>("buttons", listed), getter<is_connected>("connected", listed),
            getter<name>("id", listed), getter<index>("index", listed));

constinit const script_class button_class{.name = "GamepadButton", .holds = holds<button>, .members = button_members};
constinit const script_class pad_class{.name = "Gamepad", .holds = holds<joystick>, .members = pad_members};

}  // namespace

void declare_gamepad_classes(JSContext* c) {
    declare(c, button_class);
    declare(c, pad_class);
}

void watch_gamepads() {
    // Keeps a second call from setting the callback again.
    if (wing::watches_joysticks()) return;
    wing::watch_joysticks([](joystick& pad, bool is_there) {
        html::event_behavior notice(nullptr, nullptr, html::behavior_code::named);
        notice.custom_name = is_there ? u"gamepadconnected" : u"gamepaddisconnected";
        notice.data = tool::value::make_resource(&pad);
        for (const tool::handle<html::view>& v : html::window_registry::views_of_this_thread()) v->post_event(notice);
    });
}

std::vector<tool::handle<joystick>> connected_gamepads() {
    constexpr int most = 16;
    watch_gamepads();
    std::vector<tool::handle<joystick>> all;
    // Empty places are left out: with pads at 0 and 2, the list has two entries, so a place in it
    // isn't the pad's number.
    for (int i = 0; i < most; ++i) {
        if (joystick* pad = wing::get_joystick(i)) all.emplace_back(pad);
    }
    return all;
}

}  // namespace qjs

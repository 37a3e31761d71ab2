// An owner of windows that writes down what it hears, a line for each event.
#pragma once

#include "platform/wing/wing.h"

#include <functional>
#include <string>

namespace tests {

// As in "key 65 press 0x40"; the state of a window by its number.
std::string describe(const wing::window_event&);

class event_log final : public tool::resource_x<event_log>, public wing::window_controller {
public:
    void attach_window(wing::window&) override {}
    void detach_window() override { add("detached"); }
    bool on_window_event(wing::window_event& e) override;
    tool::resource& controller_object() override { return *this; }

    std::string take() { return std::exchange(text, {}); }
    bool contains(const std::string& line) const { return ("\n" + text).find("\n" + line + "\n") != text.npos; }

    std::string text;
    std::function<bool(wing::window_event&)> answer;  // false, when there is none
    std::function<void(const std::string&)> listener;

private:
    void add(const std::string& line);
};

}  // namespace tests

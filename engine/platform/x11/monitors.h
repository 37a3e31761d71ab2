// Monitors as RandR knows them: also those that the user has made of a part of the screen, or of several.
#pragma once

#include "platform/wing/monitor.h"
#include "platform/x11/connection.h"

namespace x11 {

class monitor final : public tool::resource_x<monitor, wing::monitor> {
public:
    monitor(connection& c, Atom id) : id(id), connection_(c) {}
    bool is_virtual() const override { return false; }
    tool::string name() const override;
    wing::gamma_ramp get_gamma_ramp() const override;
    void read_modes();

    const Atom id;
    RROutput output = none;

protected:
    bool apply_gamma_ramp(const wing::gamma_ramp&) override;

private:
    connection& connection_;
    RRCrtc crtc_ = none;
};

class monitor_list {
public:
    explicit monitor_list(connection& c) : connection_(c) {}
    // Those that are still there stay the same objects.
    tool::array<tool::handle<wing::monitor>> read();
    // From now on, also what they can show, and how quickly. That takes several answers, and no window waits for it.
    void read_modes();
    void resources_changed() { has_own_resources_ = true; }  // those of the X server, with the desktop's settings

private:
    tool::handle<wing::monitor> whole_screen();
    gool::rect read_work_area() const;  // of the whole desktop, without its panels
    float read_scale() const;

    connection& connection_;
    std::vector<tool::handle<monitor>> known_;
    bool reads_modes_ = false;
    bool has_own_resources_ = false;  // newer than those that came with the connection
};

}  // namespace x11

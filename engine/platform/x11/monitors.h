// Monitors as RandR knows them: also those that the user has made of a part of the screen, or of several.
#pragma once

#include "platform/wing/monitor.h"
#include "platform/x11/connection.h"

namespace x11 {

class monitor final : public tool::resource_x<monitor, wing::monitor> {
public:
    monitor(connection& c, Atom id) : id(id), connection_(c) {}
    bool is_virtual() const override { return false; }
    wing::gamma_ramp get_gamma_ramp() const override;
    void read_modes(RROutput);

    const Atom id;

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

private:
    tool::handle<wing::monitor> whole_screen();
    gool::rect read_work_area() const;  // of the whole desktop, without its panels
    float read_scale() const;

    connection& connection_;
    std::vector<tool::handle<monitor>> known_;
};

}  // namespace x11

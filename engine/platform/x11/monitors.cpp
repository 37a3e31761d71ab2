/*
 * Turns what the X server knows of its monitors into wing::monitor objects. monitor_list::read
 * asks RandR for them and adds the work area and the scale, which come from properties of the root
 * window and hold for the whole desktop. Without RandR, whole_screen makes a single monitor from
 * the core screen. Video modes are left out until monitor_list::read_modes turns them on.
 * monitor::read_modes also finds the crtc that both gamma methods work on, so until then there is
 * no ramp to get or set.
 */
#include "platform/x11/monitors.h"

#include "foundation/text_convert.h"

#include <cstring>
#include <span>

namespace x11 {

tool::array<tool::handle<wing::monitor>> monitor_list::read() {
    if (!connection_.randr_events) return {whole_screen()};
    const gool::rect free_area = read_work_area();
    const float scale = read_scale();
    std::vector<tool::handle<monitor>> found;
    int count = 0;
    XRRMonitorInfo* all = x().XRRGetMonitors(connection_.display, connection_.root, true, &count);
    for (const XRRMonitorInfo& info : std::span(all, size_t(all ? count : 0))) {
        tool::handle<monitor> m;
        for (const tool::handle<monitor>& k : known_) {
            // The name is an atom, which stays the same from one read to the next, so a monitor
            // gets back the object that callers may already hold.
            if (k->id == info.name) m = k;
        }
        if (!m) m = new monitor(connection_, info.name);
        m->rectangle = gool::rect::at({info.x, info.y}, {info.width, info.height});
        m->work_area = m->rectangle.intersect(free_area);
        // The free area may miss a monitor altogether. The whole monitor is then better than an
        // area in which nothing fits.
        if (m->work_area.is_empty()) m->work_area = m->rectangle;
        m->millimeters = {info.mwidth, info.mheight};
        m->content_scale = {scale, scale};
        m->output = info.noutput ? info.outputs[0] : none;
        if (reads_modes_) m->read_modes();
        // The primary monitor goes to the front; the others keep the server's order.
        found.insert(info.primary ? found.begin() : found.end(), m);
    }
    if (all) x().XRRFreeMonitors(all);
    // Monitors that weren't found this time are dropped from the list here.
    known_ = found;
    tool::array<tool::handle<wing::monitor>> list;
    for (const tool::handle<monitor>& m : found) list.push(m);
    return list;
}

void monitor_list::read_modes() {
    // Only the first call reads modes for the known monitors. From then on, read does so itself
    // for each monitor it finds.
    if (std::exchange(reads_modes_, true)) return;
    for (const tool::handle<monitor>& m : known_) m->read_modes();
}

// Without RandR there is but one.
tool::handle<wing::monitor> monitor_list::whole_screen() {
    if (known_.empty()) known_.push_back(new monitor(connection_, none));
    Screen* const screen = DefaultScreenOfDisplay(connection_.display);
    monitor& m = *known_[0];
    m.rectangle = {0, 0, WidthOfScreen(screen), HeightOfScreen(screen)};
    m.work_area = m.rectangle.intersect(read_work_area());
    m.millimeters = {WidthMMOfScreen(screen), HeightMMOfScreen(screen)};
    const float scale = read_scale();
    m.content_scale = {scale, scale};
    return &m;
}

// One rectangle for each virtual desktop.
gool::rect monitor_list::read_work_area() const {
    const auto areas = connection_.get_property(connection_.root, connection_.atoms.NET_WORKAREA, XA_CARDINAL);
    size_t at = 0;
    // Each equals the one before it where all are alike, as they mostly are: then nobody asks which one shows.
    if (areas.size() > 4 && !std::equal(areas.begin() + 4, areas.end(), areas.begin())) {
        const auto desktop =
            connection_.get_property(connection_.root, connection_.atoms.NET_CURRENT_DESKTOP, XA_CARDINAL);
        // Four numbers describe each desktop, so those of desktop 2 begin at index 8.
        if (!desktop.empty()) at = desktop[0] * 4;
    }
    // The property is missing, or too short for this desktop. An area of 65536 by 65536 from the
    // origin leaves any monitor inside it uncut by the intersection.
    if (at + 4 > areas.size()) return {0, 0, 1 << 16, 1 << 16};
    return gool::rect::at({int(areas[at]), int(areas[at + 1])}, {int(areas[at + 2]), int(areas[at + 3])});
}

// As the desktop's settings have it: what monitors tell of their size is often wrong.
float monitor_list::read_scale() const {
    // Xlib owns this string and keeps it as it was when the connection opened, so it is neither
    // freed here nor up to date after a change. Once resources_changed was called, the property is
    // read from the root window instead.
    const char* at_first = x().XResourceManagerString(connection_.display);
    const tool::string resources =
        has_own_resources_
            ? connection_.get_text_property(connection_.root, connection_.atoms.RESOURCE_MANAGER, XA_STRING)
            : tool::string(at_first ? at_first : "");
    constexpr std::string_view name = "Xft.dpi:";
    const char* dpi = std::strstr(resources.c_str(), name.data());
    tool::chars rest(dpi ? dpi + name.size() : "");
    double value = 0;
    // 96 dots per inch are scale 1, so 144 gives 1.5. A missing, unreadable or non-positive entry
    // gives 1.
    return tool::parse_double(rest, value) && value > 0 ? float(value / 96) : 1;
}

tool::string monitor::name() const {
    char* known = id ? x().XGetAtomName(connection_.display, id) : nullptr;
    if (!known) return wing::monitor::name();
    const tool::string text = known;
    x().XFree(known);
    return text;
}

void monitor::read_modes() {
    if (!output) return;
    Display* display = connection_.display;
    XRRScreenResources* resources = x().XRRGetScreenResourcesCurrent(display, connection_.root);
    XRROutputInfo* info = resources ? x().XRRGetOutputInfo(display, resources, output) : nullptr;
    XRRCrtcInfo* crtc = info && info->crtc ? x().XRRGetCrtcInfo(display, resources, info->crtc) : nullptr;
    // Kept for the gamma methods; none if the output is switched off or unknown.
    crtc_ = info ? info->crtc : none;
    const wing::video_mode colors = wing::split_bits(DefaultDepth(display, DefaultScreen(display)));
    tool::array<wing::video_mode> found;
    for (int i = 0; resources && i < resources->nmode; ++i) {
        const XRRModeInfo& m = resources->modes[i];
        wing::video_mode mode = colors;
        mode.width = int(m.width);
        mode.height = int(m.height);
        const double pixels = double(m.hTotal) * m.vTotal;
        // The dot clock divided by all dots of a frame, blanking included: 148500000 / (2200 *
        // 1125) is 60. Adding 0.5 rounds to the nearest whole rate.
        mode.refresh_rate = pixels > 0 ? int(double(m.dotClock) / pixels + 0.5) : 0;
        if (crtc && crtc->mode == m.id) current_mode = mode;
        const RRMode* last = info ? info->modes + info->nmode : nullptr;
        // The resources list the modes of all outputs, so only those whose id this output names
        // are kept. Modes that differ in nothing but a fraction of their rate, such as 59.94 and
        // 60, become equal by rounding and are listed once.
        if (info && std::find(info->modes, const_cast<RRMode*>(last), m.id) != last && !found.contains(mode))
            found.push(mode);
    }
    std::sort(found.begin(), found.end());
    modes = found;
    if (crtc) x().XRRFreeCrtcInfo(crtc);
    if (info) x().XRRFreeOutputInfo(info);
    if (resources) x().XRRFreeScreenResources(resources);
}

wing::gamma_ramp monitor::get_gamma_ramp() const {
    wing::gamma_ramp ramp;
    XRRCrtcGamma* gamma = crtc_ ? x().XRRGetCrtcGamma(connection_.display, crtc_) : nullptr;
    if (!gamma) return ramp;
    const size_t size = size_t(gamma->size);
    ramp.red.push_range({gamma->red, size});
    ramp.green.push_range({gamma->green, size});
    ramp.blue.push_range({gamma->blue, size});
    x().XRRFreeGamma(gamma);
    return ramp;
}

bool monitor::apply_gamma_ramp(const wing::gamma_ramp& ramp) {
    // The three arrays get the length of red, so green and blue may not be longer than it.
    XRRCrtcGamma* gamma = crtc_ ? x().XRRAllocGamma(ramp.red.size()) : nullptr;
    if (!gamma) return false;
    std::copy(ramp.red.begin(), ramp.red.end(), gamma->red);
    std::copy(ramp.green.begin(), ramp.green.end(), gamma->green);
    std::copy(ramp.blue.begin(), ramp.blue.end(), gamma->blue);
    x().XRRSetCrtcGamma(connection_.display, crtc_, gamma);
    x().XRRFreeGamma(gamma);
    return true;
}

}  // namespace x11

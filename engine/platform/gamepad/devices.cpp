// Controllers that are plugged in, as files of /dev/input. They are read when they have something to tell.
#include "foundation/shared_libraries.h"
#include "foundation/wake_source.h"
#include "platform/gamepad/joystick.h"
#include "platform/wing/wing.h"

#include <fcntl.h>
#include <libevdev/libevdev.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <climits>
#include <filesystem>

namespace wing {
namespace {

// The number of slots. A controller's index is its slot, so it stays the same while the device is
// connected, and goes to a later one afterwards.
constexpr size_t most = 16;

// Each variable has the name of the libevdev function that it looks up at run time, so calls go
// through get(). add() checks that the first of them is there; the others are called for devices
// that this one has made.
#define FENLOW_EVDEV(name) constinit tool::func_proxy<decltype(::name)> name("libevdev.so.2", #name)
FENLOW_EVDEV(libevdev_new_from_fd);
FENLOW_EVDEV(libevdev_free);
FENLOW_EVDEV(libevdev_has_event_code);
FENLOW_EVDEV(libevdev_get_abs_info);
FENLOW_EVDEV(libevdev_get_name);
FENLOW_EVDEV(libevdev_get_id_bustype);
FENLOW_EVDEV(libevdev_get_id_vendor);
FENLOW_EVDEV(libevdev_get_id_product);
FENLOW_EVDEV(libevdev_get_id_version);
FENLOW_EVDEV(libevdev_next_event);
#undef FENLOW_EVDEV

joystick_description describe(const libevdev* device) {
    joystick_description d;
    d.name = std::string(libevdev_get_name.get()(device)).substr(0, 127);
    // Each number gives 8 digits, the low byte first and then four zeros: 0x045e becomes 5e040000.
    // Together they make an id of 32 digits.
    for (int number : {libevdev_get_id_bustype.get()(device), libevdev_get_id_vendor.get()(device),
                       libevdev_get_id_product.get()(device), libevdev_get_id_version.get()(device)}) {
        char digits[9];
        std::snprintf(digits, sizeof digits, "%02x%02x0000", number & 0xFF, number >> 8 & 0xFF);
        d.id += digits;
    }
    auto has = [device](int type, int code) {
        return libevdev_has_event_code.get()(device, unsigned(type), unsigned(code)) != 0;
    };
    // Buttons are listed from BTN_JOYSTICK upwards first, and the lower key codes after them, so a
    // device's extra keys don't shift the places of its real buttons.
    for (int code = BTN_JOYSTICK; code < KEY_CNT; ++code) {
        if (has(EV_KEY, code)) d.button_codes.push_back(code);
    }
    for (int code = 0; code < BTN_JOYSTICK; ++code) {
        if (has(EV_KEY, code)) d.button_codes.push_back(code);
    }
    for (int code = 0; code < ABS_CNT; ++code) {
        if (!has(EV_ABS, code)) continue;
        if (code >= ABS_HAT0X && code <= ABS_HAT3Y) {
            // Hats have two codes each, X and Y. ABS_HAT1X is 2 after ABS_HAT0X, which makes 2
            // hats. As the codes rise, the highest one found sets the count.
            d.hat_count = (code - ABS_HAT0X) / 2 + 1;
            continue;
        }
        const input_absinfo* range = libevdev_get_abs_info.get()(device, unsigned(code));
        d.axes.push_back({code, range->minimum, range->maximum, range->value});
    }
    return d;
}

// Touchpads and tablets have axes, too, but other buttons.
bool is_controller(const libevdev* device) {
    for (int code = BTN_JOYSTICK; code < BTN_DIGI; ++code) {
        // The first button found in this range decides, together with the X axis. A device without
        // such a button is none.
        if (libevdev_has_event_code.get()(device, EV_KEY, unsigned(code)))
            return libevdev_has_event_code.get()(device, EV_ABS, ABS_X);
    }
    return false;
}

// One slot; it is free while stick is null.
struct open_device {
    std::string path;
    int file = -1;
    libevdev* device = nullptr;
    tool::handle<joystick> stick;

    // libevdev doesn't close the descriptor that it was given, so both are released here. The
    // reset then marks the slot as free.
    void close() {
        libevdev_free.get()(device);
        ::close(file);
        *this = {};
    }
};

class device_watch final : public tool::async::wake_source {
public:
    explicit device_watch(std::function<void(joystick&, bool)> callback)
        : callback_(std::move(callback)), changes_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {
        // A new file can't be read before the system has set its rights.
        inotify_add_watch(changes_, "/dev/input", IN_CREATE | IN_ATTRIB);
        std::error_code none;
        // The folder is listed after the watch on it was set, so a device that is plugged in
        // meanwhile isn't missed. If it turns up both ways, add() notices.
        for (const auto& file : std::filesystem::directory_iterator("/dev/input", none)) add(file.path());
        tool::async::add_wake_source(*this);
    }
    ~device_watch() {
        tool::async::remove_wake_source(*this);
        // Those still connected are reported as gone, so the callback must still be usable at this
        // point.
        for (open_device& d : devices_) {
            if (d.stick) remove(d);
        }
        ::close(changes_);
    }

    void add_descriptors(std::vector<pollfd>& list) override {
        list.push_back({changes_, POLLIN, 0});
        for (const open_device& d : devices_) {
            // Each controller has its own descriptor, so input from it can wake the thread, like a
            // change in the folder.
            if (d.stick) list.push_back({d.file, POLLIN, 0});
        }
    }
    int next_due_ms() override { return -1; }

    void read() {
        alignas(inotify_event) char buffer[4096];
        // Reads until nothing is left; the descriptor doesn't block, so the last call fails and
        // ends the loop.
        for (ssize_t length; (length = ::read(changes_, buffer, sizeof buffer)) > 0;) {
            for (char* at = buffer; at < buffer + length;) {
                const auto& e = *reinterpret_cast<inotify_event*>(at);
                if (e.len) add(std::string("/dev/input/") + e.name);
                // Events vary in length: the name follows the fixed part, and len includes its
                // padding. With a len of 16, the next one begins 32 bytes further on.
                at += sizeof e + e.len;
            }
        }
        for (open_device& d : devices_) {
            if (d.stick) read(d);
        }
    }

    // A negative index becomes a huge one by the cast, and gives null as well.
    joystick* find(int index) const { return size_t(index) < most ? devices_[size_t(index)].stick.get() : nullptr; }

private:
    void add(const std::string& path) {
        // Lets /dev/input/event5 through, but not js0 or mouse0 beside it.
        if (path.find("/event") == path.npos) return;
        open_device* free = nullptr;
        for (open_device& d : devices_) {
            // A new file is announced by its creation and again by each change of its rights. The
            // search goes on past the first free slot, because the device may be open in a later
            // one.
            if (d.stick && d.path == path) return;
            if (!d.stick && !free) free = &d;
        }
        const int file = free ? open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1;
        // No free slot, or no right to read it yet. In the latter case, the change of its rights
        // brings another call.
        if (file < 0) return;
        libevdev* device = nullptr;
        if (!libevdev_new_from_fd.get() || libevdev_new_from_fd.get()(file, &device) < 0 || !is_controller(device)) {
            if (device) libevdev_free.get()(device);
            ::close(file);
            return;
        }
        *free = {path, file, device, new joystick(int(free - devices_.data()), describe(device))};
        // The slot is filled by now, so the callback gets a complete joystick.
        callback_(*free->stick, true);
    }

    void remove(open_device& d) {
        // close() clears the slot's handle; this one keeps the joystick alive for the callback and
        // for disconnected().
        tool::handle<joystick> gone = d.stick;
        d.close();
        callback_(*gone, false);
        gone->disconnected();
    }

    // When the kernel had to drop events, it tells first how everything stands now.
    void read(open_device& d) {
        input_event e;
        for (unsigned mode = LIBEVDEV_READ_FLAG_NORMAL;;) {
            // After a loss, SYNC is reported and the mode changes, until -EAGAIN says that the
            // state is complete. Then it goes back to normal, where -EAGAIN means that nothing
            // more is waiting.
            const int status = libevdev_next_event.get()(d.device, mode, &e);
            if (status == -EAGAIN && mode == LIBEVDEV_READ_FLAG_NORMAL) return;
            // The device was unplugged. The slot is empty after this, so the loop must not go on
            // with it.
            if (status == -ENODEV) return remove(d);
            if (status < 0 && status != -EAGAIN) return;
            mode = status == LIBEVDEV_READ_STATUS_SYNC ? LIBEVDEV_READ_FLAG_SYNC : LIBEVDEV_READ_FLAG_NORMAL;
            if (status >= 0) d.stick->on_event(e.type, e.code, e.value);
        }
    }

    const std::function<void(joystick&, bool)> callback_;
    const int changes_;
    std::array<open_device, most> devices_;
};

// Each thread has its own; on another thread than that of watch_joysticks(), there are no
// controllers to be found.
thread_local std::unique_ptr<device_watch> watch;

}  // namespace

void watch_joysticks(std::function<void(joystick&, bool)> callback) {
    if (!init()) return;
    // The old watch must end before the new one opens the devices: its callback hears that they
    // are gone, and then the new callback hears of them afresh.
    watch = nullptr;
    watch = std::make_unique<device_watch>(std::move(callback));
}

bool watches_joysticks() { return bool(watch); }
void stop_joysticks() { watch = nullptr; }

void read_joysticks() {
    if (watch) watch->read();
}

joystick* get_joystick(int index) { return watch ? watch->find(index) : nullptr; }

bool get_gamepad_state(int index, gamepad_state& state) {
    // Cleared first, so that the caller never sees old values when this returns false.
    state = {};
    // An index out of range is reported as an error, while an empty slot just gives false.
    if (index < 0 || size_t(index) >= most) {
        report_error(error_code::invalid_enum, "Invalid joystick ID %i", index);
        return false;
    }
    const joystick* stick = get_joystick(index);
    return stick && stick->get_state(state);
}

}  // namespace wing

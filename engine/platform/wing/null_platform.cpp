// Windows that nobody sees. They behave as if the desktop granted everything at once.
#include "platform/wing/keys.h"
#include "platform/wing/platform_table.h"

#include <cmath>

namespace wing {
namespace {

// Overrides none of the apply_ steps, so what the shared window code reports after each call
// stands: no desktop corrects it later.
class null_window final : public window {
public:
    null_window(const window_hints& hints, window* owner) : window(hints, owner), transparent_(hints.transparent) {
        // The limits and the ratio still have their defaults of -1 here, so within_limits only
        // keeps the size between 1 and the greatest extent and area.
        client_ = normal_client_ =
            gool::rect::at(hints.position.value_or(gool::point{17, 17}), within_limits(hints.size));
    }
    bool is_transparent() const override { return transparent_; }
    gool::insets frame_insets() const override {
        // A window that fills a monitor has no frame, so its rectangle() is then the same as its
        // client area.
        return attributes_.decorated && !attributes_.custom_frame && !monitor_ ? gool::insets{1, 10, 1, 1}
                                                                               : gool::insets{};
    }

private:
    const bool transparent_;
};

class null_monitor final : public monitor {
public:
    null_monitor() {
        rectangle = work_area = {0, 10, 1920, 1080};
        // Taken at 141 pixels to the inch: 1920 * 25.4 / 141 is 345.9, cut to 345, and the height
        // comes to 194.
        millimeters = {int(1920 * 25.4f / 141), int(1080 * 25.4f / 141)};
        modes = {current_mode};
        tool::array<uint16_t> ramp;
        // Adding 0.5 rounds to the nearest step. For i = 255 the sum is 65535.5, which min brings
        // back to 65535.
        for (int i = 0; i < 256; ++i)
            ramp.push(uint16_t(std::min(std::pow(i / 255.0, 1 / 2.2) * 65535 + 0.5, 65535.0)));
        apply_gamma_ramp({ramp, ramp, ramp});
    }
    tool::string name() const override { return "Null SuperNoop 0"; }
};

// Runs of keys whose codes follow each other, from scan code 1 on.
constexpr struct {
    // The runs cover scan codes 1 to 120 without a gap, and no key lies in two of them, so a
    // search in either direction has one answer at most. Key 67 falls into {44, 65, 26} and gets
    // 44 + 67 - 65 = 46.
    int first_scan_code, first_key, count;
} key_runs[] = {{1, 32, 1},   {2, 39, 1},    {3, 44, 14},  {17, 59, 1},  {18, 61, 1},   {19, 91, 3},   {22, 96, 1},
                {23, 161, 2}, {25, 256, 14}, {39, 280, 5}, {44, 65, 26}, {70, 290, 25}, {95, 320, 17}, {112, 340, 9}};

class null_platform final : public platform_table {
public:
    platform_id id() const override { return platform_id::null; }
    tool::handle<window> open_window(const window_hints& hints, window* owner) override {
        return new null_window(hints, owner);
    }
    // Hands out the same object each time, because window::set_monitor compares monitors by
    // address.
    tool::array<tool::handle<monitor>> find_monitors() override { return {monitor_}; }

    int scan_code(int key) const override {
        for (const auto& run : key_runs) {
            if (key >= run.first_key && key < run.first_key + run.count)
                return run.first_scan_code + key - run.first_key;
        }
        return -1;
    }
    tool::string key_name(int scan_code) const override {
        for (const auto& run : key_runs) {
            if (scan_code < run.first_scan_code || scan_code >= run.first_scan_code + run.count) continue;
            const int key = run.first_key + scan_code - run.first_scan_code;
            if (key == 161 || key == 162) return "\\";
            const char keypad =
                key >= keys::keypad_0 && key <= keys::keypad_equal ? "0123456789./*-+\0="[key - keys::keypad_0] : '\0';
            // Space is left out by the strict comparison and gets an empty name, as does the
            // keypad key at the zero inside the string above. Scan code 46 leads to key 67, and so
            // to "c".
            const char name = key > keys::space && key < 128 ? char(key) : keypad;
            return name ? tool::string(1, name).to_lower() : tool::string();
        }
        return {};
    }

    // There are no other programs: what this one copies, it can paste.
    bool put_on_clipboard(tool::handle<exchange_data> data) override {
        clipboard_ = std::move(data);
        return true;
    }
    tool::handle<exchange_data> get_clipboard() override { return clipboard_; }
    bool put_marked(tool::handle<exchange_data> data) override {
        marked_ = std::move(data);
        return true;
    }
    tool::handle<exchange_data> get_marked() override { return marked_; }

private:
    // Two slots, so that marking something doesn't replace what was copied.
    tool::handle<exchange_data> clipboard_, marked_;
    tool::handle<monitor> monitor_ = new null_monitor;
};

}  // namespace

std::unique_ptr<platform_table> create_null_platform() { return std::make_unique<null_platform>(); }

}  // namespace wing

// What every window of the system is, whether or not a platform shows it: views now, popups with the platform.
#pragma once

#include "graphics/geometry.h"
#include "graphics/image.h"

#include <limits>
#include <optional>

namespace html {

enum class window_kind { element_popup = 1, popup = 2, tool = 3, child = 4, frame = 5, dialog = 6, print = 7 };

// Without a platform, what is set is what is answered. Used on the window's thread.
class iwindow {
public:
    // The page draws all but the standard one itself.
    enum frame_type { no_frame, standard, transparent_frame, solid, solid_with_shadow, extended };
    // The low bits say which; the sources are added when none is given.
    enum backdrop : int { backdrop_code = 0xF, source_windows = 0x100, source_desktop = 0x200 };

    window_kind kind() const { return kind_; }
    void set_kind(window_kind kind) { kind_ = kind; }

    // Under which the process finds the window; null takes it out again.
    void* get_native_handle() const { return native_handle_; }
    void set_native_handle(void*);

    // These are applied together, soon. All answer whether anything changes.
    bool set_frame_type(int);
    int get_frame_type() const { return frame_type_.value_or(no_frame); }
    bool set_resizable(bool on) { return change(resizable_, on); }
    bool is_resizable() const { return resizable_.value_or(has_frame()); }
    bool set_minimizable(bool on) { return change(minimizable_, on); }
    bool is_minimizable() const { return minimizable_.value_or(has_frame()); }
    bool set_maximizable(bool on) { return change(maximizable_, on); }
    bool is_maximizable() const { return maximizable_.value_or(has_frame()); }
    bool set_closable(bool on) { return change(closable_, on); }
    bool is_closable() const { return closable_.value_or(has_title_bar()); }
    bool set_corner(int style) { return change(corner_, style); }
    std::optional<int> get_corner() const { return corner_; }
    bool set_backdrop(int flags);
    int get_backdrop() const { return backdrop_; }

    // None while nothing shows the window. Pages find it in the "window-state" of their root element.
    enum class state { none, hidden, shown, minimized, maximized, full_screen };
    state get_window_state() const { return state_; }
    void set_window_state(state);
    bool is_out_of_sight() const { return state_ == state::hidden || state_ == state::minimized; }

    virtual void set_transparent(bool on) { transparent_ = on; }
    bool is_transparent() const { return transparent_; }

    // Width by height, to be kept while the window is sized.
    static constexpr float no_ratio = std::numeric_limits<float>::infinity();
    float aspect_ratio = no_ratio;
    std::optional<gool::size> min_size, max_size;
    tool::handle<gool::image> icon;

protected:
    virtual ~iwindow() = default;
    virtual void register_window(void* handle) = 0;
    virtual void unregister_window(void* handle) = 0;
    // Sees to it that apply_attributes is called once, a moment later.
    virtual void schedule_attributes() = 0;
    virtual bool has_opaque_background() const = 0;
    virtual void apply_attributes() = 0;  // by the platform that shows the window
    virtual void show_window_state() = 0;

private:
    friend class iwindow_attribute_batch;

    bool has_title_bar() const { return get_frame_type() == standard || get_frame_type() == extended; }
    bool has_frame() const { return kind_ == window_kind::frame && has_title_bar(); }  // of a main window
    void attribute_changed();
    void close_batch();
    template <class T>
    bool change(std::optional<T>& attribute, T value) {
        if (attribute == value) return false;
        attribute = value;
        attribute_changed();
        return true;
    }

    window_kind kind_ = window_kind::frame;
    void* native_handle_ = nullptr;
    std::optional<int> frame_type_, corner_;
    std::optional<bool> resizable_, minimizable_, maximizable_, closable_;
    state state_ = state::none;
    int backdrop_ = 0;
    bool transparent_ = false;
    int open_batches_ = 0;
};

// What is set while it lives is applied at once, when the outermost one ends.
class iwindow_attribute_batch {
public:
    explicit iwindow_attribute_batch(iwindow& w) : window_(w) { ++window_.open_batches_; }
    ~iwindow_attribute_batch() { window_.close_batch(); }
    iwindow_attribute_batch(const iwindow_attribute_batch&) = delete;

private:
    iwindow& window_;
};

}  // namespace html

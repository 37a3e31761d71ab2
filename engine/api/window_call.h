// How the functions that take a window reach its thread.
#pragma once

#include "api/fenlow.h"
#include "foundation/text.h"
#include "foundation/thread_calls.h"
#include "net/request.h"
#include "view/posted_work.h"
#include "view/window_registry.h"

#include <optional>
#include <tuple>

namespace api {

// What goes to another thread owns its texts, lists and objects; on the window's own thread nothing is copied.
template <class T>
struct kept {
    explicit kept(const T& given) : own(given) {}
    const T& get() const { return own; }
    T own;
};
template <tool::character C>
struct kept<tool::slice<C>> {
    explicit kept(tool::slice<C> given) : own(given) {}
    tool::slice<C> get() const { return own; }
    tool::string_t<C> own;
};
template <class T>
struct kept<tool::slice<T>> {
    explicit kept(tool::slice<T> given) : own(given) {}
    tool::slice<T> get() const { return own; }
    tool::array<T> own;
};
template <class T>
    requires std::derived_from<T, tool::resource>
struct kept<T*> {
    explicit kept(T* given) : own(given) {}
    T* get() const { return own.get(); }
    tool::handle<T> own;
};

template <class Work, class... Arguments>
class window_call final : public tool::async::thread_call {
public:
    using result_type = std::invoke_result_t<const Work&, html::view&, const Arguments&...>;

    window_call(fenlow_window window, const Work& work, const Arguments&... arguments)
        : window_(window), work_(work), arguments_(std::in_place, kept<Arguments>(arguments)...) {}

    // On the window's thread. Hosts get no exceptions.
    static std::optional<result_type> do_now(html::view& v, const Work& work, const Arguments&... arguments) try {
        html::current_view_scope scope(v);
        return work(v, arguments...);
    } catch (...) {
        return {};
    }
    void run() override {
        const tool::handle<html::view> v = html::window_registry::find_window(window_);
        if (v) result = std::apply([&](auto&... a) { return do_now(*v, work_, a.get()...); }, *arguments_);
    }
    void release_work() override { arguments_.reset(); }

    std::optional<result_type> result;

private:
    const fenlow_window window_;
    const Work work_;
    std::optional<std::tuple<kept<Arguments>...>> arguments_;
};

// A window as its name finds it, from any thread.
class called_window {
public:
    explicit called_window(fenlow_window window)
        : window_(window), place_(html::window_registry::locate_window(window)) {}
    explicit operator bool() const { return place_.here || place_.elsewhere; }

    // Does the work on the window's thread: `work(view, arguments…)`, which captures nothing. Answers what it answers,
    // or nothing when the window doesn't exist, closes, or is busy for 20 seconds. Then the work may be done later.
    template <class Work, class... Arguments>
    auto call(const Work& work, const Arguments&... arguments) const {
        return reach(false, work, arguments...);
    }
    // For work that calls the host back: it is never done later.
    template <class Work, class... Arguments>
    auto call_with_host(const Work& work, const Arguments&... arguments) const {
        return reach(true, work, arguments...);
    }

private:
    template <class Work, class... Arguments>
    auto reach(bool never_late, const Work& work, const Arguments&... arguments) const {
        using posted = window_call<Work, Arguments...>;
        if (place_.here) return posted::do_now(*place_.here, work, arguments...);
        std::optional<typename posted::result_type> result;
        if (!place_.elsewhere) return result;
        tool::handle<posted> work_item = new posted(window_, work, arguments...);
        if (place_.elsewhere->call(work_item, never_late)) result = std::move(work_item->result);
        return result;
    }

    const fenlow_window window_;
    const html::window_registry::window_place place_;
};

}  // namespace api

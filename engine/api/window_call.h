// How functions reach the thread of a window, and of the elements in it.
#pragma once

#include "api/fenlow.h"
#include "foundation/text.h"
#include "foundation/thread_calls.h"
#include "foundation/value.h"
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
template <class T>
    requires std::derived_from<T, tool::resource> && std::derived_from<T, html::node>
struct kept<T*> {
    explicit kept(T* given) : node(given), own(tool::value::make_resource(given)) {}
    T* get() const { return node; }
    T* node;
    tool::value own;  // handles to it are for its own thread
};

// Hosts get no exceptions: nothing, when the work throws.
template <class Work, class... Arguments>
auto do_now(const Work& work, Arguments&&... arguments)
    -> std::optional<std::invoke_result_t<const Work&, Arguments...>> try {
    return work(arguments...);
} catch (...) {
    return {};
}

// Work for another thread, with what it needs. It captures nothing.
template <class Work, class... Arguments>
class kept_call final : public tool::async::thread_call {
public:
    using result_type = std::invoke_result_t<const Work&, const Arguments&...>;

    explicit kept_call(const Work& work, const Arguments&... arguments)
        : work_(work), arguments_(std::in_place, kept<Arguments>(arguments)...) {}

    void run() override {
        result = std::apply([&](auto&... a) { return do_now(work_, a.get()...); }, *arguments_);
    }
    void release_work() override { arguments_.reset(); }

    std::optional<result_type> result;

private:
    const Work work_;
    std::optional<std::tuple<kept<Arguments>...>> arguments_;
};

// Work that calls the host back, or writes to its pointers, is never done later, when the host no longer waits for it.
enum class lateness { allowed, forbidden };

// Answers what the work does, or nothing when it wasn't done in time. The queue is a view's or a thread's.
template <class Queue, class Work, class... Arguments>
auto call_thread_of(Queue& queue, lateness late, const Work& work, const Arguments&... arguments) {
    tool::handle<kept_call<Work, Arguments...>> call = new kept_call<Work, Arguments...>(work, arguments...);
    std::optional<typename kept_call<Work, Arguments...>::result_type> result;
    if (queue.call(call, late == lateness::forbidden)) result = std::move(call->result);
    return result;
}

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
        using result_type = std::optional<std::invoke_result_t<const Work&, html::view&, const Arguments&...>>;
        if (place_.here) {
            html::current_view_scope scope(*place_.here);
            return do_now(work, *place_.here, arguments...);
        }
        if (!place_.elsewhere) return result_type();
        return call_thread_of(*place_.elsewhere, lateness::allowed, &on_thread<Work, Arguments...>, window_, work,
                              arguments...)
            .value_or(result_type());
    }

    // Never waits: it is done with the window's next update.
    template <class Work, class... Arguments>
    void post(const Work& work, const Arguments&... arguments) const {
        const tool::handle<html::posted_work> queue = place_.here ? &place_.here->posted() : place_.elsewhere.get();
        if (!queue) return;
        using call = kept_call<decltype(&on_thread<Work, Arguments...>), fenlow_window, Work, Arguments...>;
        tool::handle<call> posted = new call(&on_thread<Work, Arguments...>, window_, work, arguments...);
        queue->post(new tool::function_functor([posted] { posted->run(); }), false);
    }

private:
    template <class Work, class... Arguments>
    static std::optional<std::invoke_result_t<const Work&, html::view&, const Arguments&...>> on_thread(
        const fenlow_window& window, const Work& work, const Arguments&... arguments) {
        const tool::handle<html::view> v = html::window_registry::find_window(window);
        if (!v) return {};
        html::current_view_scope scope(*v);
        return work(*v, arguments...);
    }

    const fenlow_window window_;
    const html::window_registry::window_place place_;
};

}  // namespace api

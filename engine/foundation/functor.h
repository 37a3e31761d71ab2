// Callable objects that queues hold and timers fire.
#pragma once

#include "foundation/weak_handle.h"

#include <functional>
#include <tuple>

namespace tool {

class functor : public resource_x<functor> {
public:
    virtual void invoke() = 0;
    // Queues that take each call once ask this.
    virtual bool equals(const functor&) const { return false; }
};

// Calls a function object; `done` tells a poster on another thread that it has run.
class function_functor final : public resource_x<function_functor, functor> {
public:
    explicit function_functor(std::function<void()> call) : call_(std::move(call)) {}
    void invoke() override {
        call_();
        done.store(true, std::memory_order_release);
    }

    std::atomic<bool> done{false};

private:
    std::function<void()> call_;
};

// Calls a member function of an object, with stored arguments, for as long as the object lives.
template <class Target, class... Arguments>
class delegate_impl final : public resource_x<delegate_impl<Target, Arguments...>, functor> {
public:
    using method = void (Target::*)(Arguments...);

    delegate_impl(Target* target, method call, Arguments... arguments)
        : target_(target), call_(call), arguments_(std::move(arguments)...) {}

    void invoke() override {
        handle<Target> target = target_.lock();
        if (!target) return;
        std::apply([&](const Arguments&... arguments) { (target.get()->*call_)(arguments...); }, arguments_);
    }

    bool equals(const functor& other) const override {
        if (!other.is_type(type_of<delegate_impl>())) return false;
        const auto& same = static_cast<const delegate_impl&>(other);
        return target_ == same.target_ && call_ == same.call_ && arguments_ == same.arguments_;
    }

private:
    weak_handle<Target> target_;
    method call_;
    std::tuple<Arguments...> arguments_;
};

template <class Target, class... Arguments, class... Given>
handle<functor> delegate(Target* target, void (Target::*call)(Arguments...), Given&&... arguments) {
    return new delegate_impl<Target, Arguments...>(target, call, std::forward<Given>(arguments)...);
}

}  // namespace tool

/*
 * Runs the timers of a page's scripts on a dispatch loop of their own, made when first needed.
 * Starting one stores the function and its arguments as the timer's payload and splits a 64-bit
 * number over two ids. When it fires, on_timer calls the function and answers whether the timer
 * goes on. Timers of elements take another path, where the function's own answer decides.
 */
#include "script/timers.h"

#include "script/document_context.h"
#include "script/dom/element_stay.h"
#include "script/dom/wrapper_cache.h"

namespace qjs {

namespace {

struct timer_function final : tool::resource {
    explicit timer_function(JSValueConst f, std::vector<hvalue> arguments = {})
        : function(hvalue::hold(f)), arguments(std::move(arguments)) {}
    const hvalue function;
    const std::vector<hvalue> arguments;
};

constexpr int low_half(int64_t number) { return int(uint32_t(number)); }
constexpr int high_half(int64_t number) { return int(number >> 32); }

// A stranger's timer may start two others, and each of those does the same.
bool has_too_many(const context& page, tool::async::dispatch& loop) {
    if (page.is_trusted()) return false;
    size_t count = 0;
    // The test answers false for each timer, so nothing is stopped: the call only serves to count
    // those not dead.
    loop.stop_timers_if([&](const auto& timer) { return count += !timer.dead, false; }, nullptr);
    constexpr size_t most = 1000;
    return count > most;
}

// Whether it goes on.
bool call_for_element(context& page, const tool::async::timer_def_t& timer, JSValueConst function) {
    const tool::handle<html::element> owner = static_cast<html::element*>(timer.owner.get());
    if (!owner || !owner->is_connected()) return false;
    hvalue answer;
    auto run = [&] { answer = page.call(function, hvalue(wrap_node(page, owner.get())).get()); };
    reported(page, run, dropped_nodes::may_end);
    // Only the boolean true keeps the timer going; 1 or undefined ends it.
    return !page.is_closed() && JS_IsBool(answer.get()) && JS_VALUE_GET_BOOL(answer.get());
}

}  // namespace

script_timers::~script_timers() {
    if (loop_) loop_->close();
}

tool::async::dispatch* script_timers::loop() {
    tool::async::dispatch* page_loop = page_.document() ? page_.document()->dispatch() : nullptr;
    if (!loop_ && page_loop) loop_ = new tool::async::dispatch(this, page_loop);
    return page_loop ? loop_.get() : nullptr;
}

int64_t script_timers::start(JSValueConst function, int milliseconds, kind k, std::vector<hvalue> arguments) {
    if (!loop() || has_too_many(page_, *loop_)) return 0;
    const int64_t number = page_.next_id();
    loop_->start_timer(milliseconds, low_half(number), high_half(number), int(k), nullptr)->payload =
        new timer_function(function, std::move(arguments));
    return number;
}

void script_timers::stop(int64_t number, kind k) {
    // A repeating function may stop its own timer. What on_timer returns decides whether it
    // repeats, so the wish is noted here for it to read after the call.
    if (running_ && running_->number == number && k == kind::repeating) running_->stopped = true;
    if (loop_) loop_->stop_timer(low_half(number), high_half(number), int(k), nullptr);
}

void script_timers::start_for(html::element& e, int milliseconds, JSValueConst function) {
    if (!loop()) return;
    // The function's address is the number, so starting the same function for the same element
    // again replaces its timer, and 0 milliseconds just stops it. The payload holds the function,
    // which keeps the address from being reused meanwhile.
    const auto number = int64_t(reinterpret_cast<uintptr_t>(JS_VALUE_GET_PTR(function)));
    loop_->stop_timer(low_half(number), high_half(number), int(kind::element), &e);
    if (milliseconds <= 0 || has_too_many(page_, *loop_)) return;
    follow(page_, e);
    loop_->start_timer(milliseconds, low_half(number), high_half(number), int(kind::element), &e)->payload =
        new timer_function(function);
}

void script_timers::stop_all_of(const html::element& e) {
    if (loop_) loop_->stop_timers_if([](const auto& timer) { return timer.id3 == int(kind::element); }, &e);
}

bool script_timers::on_timer(const tool::async::timer_def_t& timer) {
    // Its function may close the page, and this with it.
    const tool::handle<context> page = &page_;
    const tool::handle<tool::resource> payload = timer.payload;
    const auto& timed = static_cast<timer_function&>(*payload);
    const hvalue& function = timed.function;
    if (timer.id3 == int(kind::element)) return call_for_element(*page, timer, function.get());
    const bool repeats = timer.id3 == int(kind::repeating);
    // The cast to unsigned keeps a low half such as −2147483648 from filling the upper 32 bits
    // with ones.
    running_timer current{int64_t(timer.id2) << 32 | uint32_t(timer.id1), false};
    running_timer* const outer = std::exchange(running_, &current);
    auto run = [&] { page->call(function.get(), page->document_object().get(), timed.arguments); };
    reported(*page, run, dropped_nodes::may_end);
    // After the call this object may be gone, so running_ is put back only while the page is open.
    if (page->is_closed()) return false;
    running_ = outer;
    return repeats && !current.stopped;
}

}  // namespace qjs

// Handles and requests of libuv, as scripts hold and await them.
#pragma once

#include "foundation/dispatch.h"
#include "script/binding/class_table.h"
#include "script/pending_promise.h"
#include "script/uv/error_numbers.h"

#include <uv.h>

namespace qjs {

// Where a new one lives: the loop of the page. Throws when the page is gone.
tool::async::dispatch* loop_for_handles(const xcontext&);

// A handle that a script object stands for. Its memory goes when both have let go of it: libuv, which closes it some
// time after it was asked to, and the script object. It is closed at the latest when nobody has the object any more, or
// when the page closes.
template <class Native>
class native_handle : public tool::async::entity {
public:
    explicit native_handle(tool::async::dispatch* d) : entity(d) {}

    Native native{};
    template <class Kind>
    Kind* as() {
        return reinterpret_cast<Kind*>(&native);
    }

    void close() {
        if (state_ != state::open) return;
        state_ = state::closing;
        held_by_libuv_ = this;
        on_closing();
        uv_close(as<uv_handle_t>(), [](uv_handle_t* h) {
            auto& closed = *static_cast<native_handle*>(h->data);
            closed.state_ = state::closed;
            closed.held_by_libuv_.reset();
        });
        if (dispatch_) dispatch_->wake();
    }
    void stop() override { close(); }
    bool is_active() const override { return state_ == state::open; }
    bool is_finished() const override { return state_ == state::unused || state_ == state::closed; }

    // Before libuv is asked for anything: its loop sleeps, and a closed handle has no descriptor any more.
    void require_open() {
        if (state_ != state::open) throw system_error(UV_EBADF);
        dispatch_->wake();
    }

    int descriptor() {
        int number = -1;
        checked(uv_fileno(as<uv_handle_t>(), &number));
        return number;
    }

protected:
    // Makes it by `init(uv_loop_t*, Native*)`; answers what that does. Some have to be closed also when that fails.
    template <class Init>
    int open(Init&& init, bool is_open_anyway = false) {
        const int result = init(this->get_loop(), &native);
        as<uv_handle_t>()->data = this;
        if (!result || is_open_anyway) state_ = state::open;
        return result;
    }
    template <class Kind>
    static auto& owner_of(Kind* h) {
        return *static_cast<native_handle*>(h->data);
    }
    virtual void on_closing() {}  // nothing more comes from it

private:
    enum class state { unused, open, closing, closed };
    state state_ = state::unused;
    tool::handle<native_handle> held_by_libuv_;
};

// The finalizer of the classes that hold them.
template <class T>
void close_with_object(JSRuntime*, JSValue object) {
    auto* held = static_cast<T*>(script_native_of(object));
    if (!held) return;
    held->close();
    held->release();
}

// A request whose end a script awaits; what it sends stays with it until then.
template <class Request>
struct promised_request {
    Request native{};
    pending_promise done;
    tool::array<tool::byte> data;

    // `start(Request*, callback)` asks libuv, whose error is thrown at once. Answers the promise.
    template <class Start>
    static hvalue begin(call& c, tool::bytes data, Start&& start) {
        auto made = std::make_unique<promised_request>();
        hvalue promise = made->done.start(c.context, c.self);
        made->native.data = made.get();
        made->data = tool::array<tool::byte>(data);
        checked(start(*made, [](Request* r, int status) {
            const std::unique_ptr<promised_request> ended(static_cast<promised_request*>(r->data));
            settle(ended->done, status);
        }));
        made.release();
        return promise;
    }

private:
    static void settle(pending_promise& done, int status) {
        if (status < 0)
            done.reject([status](const xcontext& c) { return make_system_error(c, status); });
        else
            done.resolve();
    }
};

// ---- Bytes both ways

// Some that are on their way to an ArrayBuffer, which takes them over.
class byte_block final : public tool::resource {
public:
    ~byte_block() override { std::free(data_); }
    // Keeps what is in it. Answers its start, or null when there is no room for it.
    tool::byte* resize(size_t);
    uv_buf_t as_buffer() { return uv_buf_init(reinterpret_cast<char*>(data_), unsigned(size_)); }

    static hvalue to_script(const xcontext&, tool::handle<byte_block>);

private:
    tool::byte* data_ = nullptr;
    size_t size_ = 0;
};

// What scripts send: a text as UTF-8, an ArrayBuffer, or the part that a typed array shows.
struct sent_bytes : tool::bytes {};
template <>
struct argument<sent_bytes> {
    argument(call&, JSValueConst);  // throws om::type_error for anything else
    sent_bytes get() const;

private:
    JSValueConst given_;
    tool::string text_;
};

// A count or a place in bytes, as scripts convert it for their buffers: "invalid array index".
struct byte_count {
    size_t value = 0;
};
template <>
struct argument<byte_count> {
    byte_count count;
    argument(call&, JSValueConst);
    byte_count get() const { return count; }
};

}  // namespace qjs

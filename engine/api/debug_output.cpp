// Messages for developers go to functions of the host.
#include "api/window_call.h"

#include <vector>

namespace {

class host_receiver final : public html::debug_output {
public:
    host_receiver(fenlow_debug_receiver receiver, void* parameter) : receiver_(receiver), parameter_(parameter) {}
    void message(html::debug_subsystem subsystem, html::debug_severity severity, const tool::ustring& text) override {
        if (!is_deaf)
            receiver_(parameter_, uint32_t(subsystem), uint32_t(severity), text.c_str(), uint32_t(text.length()));
    }
    bool is_deaf = false;

private:
    const fenlow_debug_receiver receiver_;
    void* const parameter_;
};

// Null without a receiver. None ever goes: another thread, or a view, may be in the middle of a message.
host_receiver* new_receiver(fenlow_debug_receiver receiver, void* parameter) {
    static std::mutex lock;
    static auto& all = *new std::vector<std::unique_ptr<host_receiver>>;
    std::lock_guard guard(lock);
    return receiver ? all.emplace_back(new host_receiver(receiver, parameter)).get() : nullptr;
}

}  // namespace

void FenlowSetupDebugOutputImp(fenlow_window window, void* parameter, fenlow_debug_receiver receiver) {
    const api::called_window called(window);
    if (!called) return html::set_process_debug_output(new_receiver(receiver, parameter));
    auto set = [](html::view& v, fenlow_debug_receiver receiver, void* parameter) {
        // A view first hands over what it has kept; a host wants to hear from now on.
        host_receiver* host = new_receiver(receiver, parameter);
        if (host) host->is_deaf = true;
        v.set_debug_output(host);
        if (host) host->is_deaf = false;
        return true;
    };
    called.call(set, receiver, parameter);
}

// html::event_proxy: what the Event objects of scripts hold.
#pragma once

#include "view/events/event_records.h"

namespace html {

// Scripts may keep an Event for longer than the event is on its way: then they see a copy of how it was.
class event_proxy final : public tool::resource_x<event_proxy> {
public:
    explicit event_proxy(event& on_its_way) : live_(&on_its_way) {}
    explicit event_proxy(tool::handle<event> own) : own_(std::move(own)) {}
    std::string_view class_name() const override { return "html.event_proxy"; }

    event& current() const { return live_ ? *live_ : *own_; }

    tool::ustring other_name;  // by which the present handler has asked for it

    // While an event is offered to handlers. They share one proxy, made for the first of them.
    class offer {
    public:
        explicit offer(event& e) : event_(e) {}
        ~offer() {
            if (!proxy_) return;
            if (proxy_->ref_count() > 1) proxy_->own_ = event_.clone();
            proxy_->live_ = nullptr;
        }
        offer(const offer&) = delete;

        tool::handle<event_proxy> proxy() {
            if (!proxy_) proxy_ = new event_proxy(event_);
            return proxy_;
        }

    private:
        event& event_;
        tool::handle<event_proxy> proxy_;
    };

private:
    event* live_ = nullptr;
    tool::handle<event> own_;
};

}  // namespace html

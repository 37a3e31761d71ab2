// requestAnimationFrame: functions that scripts have called before the next frame.
#pragma once

#include "script/script_value.h"
#include "style/animation/animation.h"

#include <vector>

namespace qjs {

class context;

// The view steps it with the other animations of the page, for as long as somebody asks for frames.
class script_frame_animator final : public tool::resource_x<script_frame_animator, html::animation> {
public:
    // One that waits already isn't called twice. Answers its number, by which it can be cancelled.
    bool is_awaited() const { return !waiting_.empty(); }
    static int64_t request(context&, JSValueConst function);
    bool cancel(int64_t number);

    std::string_view class_name() const override { return "xdom.script_animator"; }
    std::string_view name() const override { return "scriptFrameAnimation"; }
    int event_code() const override { return 0; }           // nobody is told
    bool is_cancellable() const override { return false; }  // a hidden window's frames wait until it shows again
    int start(html::view&, html::element&, const html::style&, const html::style&) override { return 16; }
    int step(html::view&, html::element&, int64_t now) override;
    void notify_finished(html::view&, html::element&) override;

private:
    std::vector<hvalue> waiting_;
};

}  // namespace qjs

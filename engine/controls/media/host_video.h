// Films that the host decodes: api/fenlow_video.h.
#pragma once

#include "api/fenlow_video.h"
#include "controls/media/video_player.h"
#include "graphics/video_frame.h"

namespace html {
class element;
class view;
}  // namespace html

namespace html::behavior {

// What the host gets. It may live longer than the element.
class host_video final : public tool::resource, public fom_asset_t {
public:
    explicit host_video(tool::handle<video_link>);
    ~host_video() override;

    // ---- For the host, on any thread
    bool is_connected() const { return link_->is_open; }
    bool begin_stream(gool::size, int format, fom_asset_t* playback);
    bool end_stream();
    bool push_frame(tool::bytes, int stride = 0);  // 0: without gaps
    bool push_region(tool::bytes, const gool::rect&);

    // ---- For the page: ask(operations, asset) of the host's playback control. False when it has none.
    template <class Ask>
    bool ask_host(Ask&& ask) const {
        fom_asset_t* host = nullptr;
        {
            const std::lock_guard guard(lock_);
            if (playback_) (host = playback_)->isa->add_ref(host);
        }
        if (!host) return false;
        ask(*reinterpret_cast<const fenlow_video_playback_t*>(host->isa), host);
        host->isa->release(host);
        return true;
    }

private:
    static const fenlow_video_destination_t operations_;
    void show(const gool::rect& changed);

    const tool::handle<video_link> link_;
    mutable std::mutex lock_;
    gool::video_format format_{};
    tool::handle<gool::bitmap> frame_;  // as the host has told it
    fom_asset_t* playback_ = nullptr;
};

// Offers the element's own behaviors to send frames; false when none wants to.
bool offer_to_hosts(view&, element&, host_video&);
// For the page's side of it.
std::unique_ptr<video_player> play_by_host(tool::handle<host_video>);

}  // namespace html::behavior

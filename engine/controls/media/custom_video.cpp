/*
 * Hands scripts the host_video as an asset for native code, and offers the same object to the
 * element's behaviors when a FENLOW_VIDEO_OFFER event comes in. Other behavior events go on to
 * video_ctl as they are.
 */
#include "controls/media/custom_video.h"

#include "view/events/script_members.h"

namespace html::behavior {

namespace {

constexpr script_member rows[] = {script_property<&custom_video_ctl::get_rendering_site>("renderingSite")};
constinit const script_members custom_video_members{"video", rows};

}  // namespace

const script_members* custom_video_ctl::members() const { return &custom_video_members; }

bool custom_video_ctl::attached(view&, element&) {
    video_ = take_host_video();
    return true;
}

bool custom_video_ctl::handle_behavior_event(view& v, element& e, event_behavior& b) {
    if (b.code_word != unsigned(FENLOW_VIDEO_OFFER)) return video_ctl::handle_behavior_event(v, e, b);
    if (video_) offer_to_hosts(v, e, *video_);
    return true;
}

}  // namespace html::behavior

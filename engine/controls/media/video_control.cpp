/*
 * Plays a film in an element through whichever player takes its address, and lays out and paints
 * the frames that come. attached() offers the element to hosts first, then tries its addresses in
 * order until one opens. Each player gets a video_link: its threads leave frames there and post
 * tasks, which run on the page's thread and can reach started(), frame_arrived(), ended() or
 * failed(). Those update the control and tell the page by events. unload() cuts the link before it
 * destroys the player, so tasks still waiting find no control.
 */
#include "controls/media/video_control.h"

#include "controls/media/host_video.h"
#include "controls/media/video_events.h"
#include "dom/document.h"
#include "dom/writers.h"
#include "foundation/file_names.h"
#include "foundation/text_convert.h"
#include "layout/layout_record.h"
#include "view/direct_loading.h"
#include "view/events/script_members.h"
#include "view/page_rights.h"
#include "view/view.h"

#include <cmath>
#include <filesystem>
#include <fstream>

namespace html::behavior {

namespace {

// play, stop and unload also have a private overload without arguments, so the casts pick the one
// for scripts. "pause" is bound to the same method as "stop", since stopping keeps the position.
constexpr script_member rows[] = {
    script_method<static_cast<tool::value (video_ctl::*)(view&, element&, video_ctl::arguments)>(&video_ctl::load)>(
        "load", 1),
    script_method<static_cast<tool::value (video_ctl::*)(view&, element&, video_ctl::arguments)>(&video_ctl::unload)>(
        "unload", 0),
    script_method<static_cast<tool::value (video_ctl::*)(view&, element&, video_ctl::arguments)>(&video_ctl::play)>(
        "play", 0),
    script_method<static_cast<tool::value (video_ctl::*)(view&, element&, video_ctl::arguments)>(&video_ctl::stop)>(
        "stop", 0),
    script_method<static_cast<tool::value (video_ctl::*)(view&, element&, video_ctl::arguments)>(&video_ctl::stop)>(
        "pause", 0),
    script_method<&video_ctl::rewind>("rewind", 0),
    script_property<&video_ctl::get_playing>("isPlaying"),
    script_property<&video_ctl::get_ended>("isEnded"),
    script_property<&video_ctl::get_duration>("duration"),
    script_property<&video_ctl::get_position, &video_ctl::set_position>("position"),
    script_property<&video_ctl::get_height>("height"),
    script_property<&video_ctl::get_width>("width"),
    script_property<&video_ctl::get_rendering_box>("renderingBox"),
    script_property<&video_ctl::get_volume, &video_ctl::set_volume>("audioVolume"),
    script_property<&video_ctl::get_balance, &video_ctl::set_balance>("audioBalance")};
constinit const script_members video_members{"video", rows};

// Where the element shows a part of a frame; empty for all of it.
gool::rect shown_part(const element& e, const gool::rect& part, gool::size frame) {
    const gool::rect& box = e.layout().foreground_image_box;
    if (box.is_empty() || part.size() == frame) return {};
    const double scale = double(box.width()) / frame.width;
    // Rounds outward, so that a pixel covered in part is repainted too. With a frame 640 wide in a
    // box 320 wide at 10, 20, the part 101, 51, 201, 101 becomes 50, 25, 101, 51 and, moved to the
    // box, 60, 45, 111, 71.
    return gool::rect{int(std::floor(part.left * scale)), int(std::floor(part.top * scale)),
                      int(std::ceil(part.right * scale)), int(std::ceil(part.bottom * scale))}
        .translated(box.origin());
}

// Its "src", or else those of its SOURCE elements, of which the first one counts that plays.
std::vector<tool::string> sources_of(const element& e) {
    std::vector<tool::string> all;
    tool::string address;
    if (e.has_attribute(attr::src)) {
        if (e.resolve_resource_url(attr::src, address)) all.push_back(address);
        // Once there is a src, the SOURCE children don't count, even if it doesn't resolve and the
        // list stays empty.
        return all;
    }
    for (const element* one = e.first_element(); one; one = one->next_element()) {
        if (one->tag == tag::source && one->resolve_resource_url(attr::src, address)) all.push_back(address);
    }
    return all;
}

// Libraries take any path, and find out later. With a pipe, they hold the program until somebody writes.
bool is_missing(const tool::string& address) {
    if (!tool::names_file(address)) return false;
    std::error_code none;
    const std::filesystem::file_status found = std::filesystem::status(tool::file_at(address).c_str(), none);
    // Pipes and devices are neither, so they are turned down like a file that isn't there. The
    // error code keeps status() from throwing.
    return !is_regular_file(found) && !is_directory(found);
}

// A text in place of a film names others, which the libraries open whatever they are: a device, or what the program has
// open. It may be called film.mp4.
bool is_playlist(const tool::string& address) {
    if (!tool::names_file(address)) return false;
    std::ifstream file(tool::file_at(address).c_str(), std::ios::binary);
    // Zeros stand for what a short file doesn't fill, so an empty file has a zero character at
    // start[0], which matches none of the marks.
    std::string start(64, '\0');
    file.read(start.data(), std::streamsize(start.size()));
    start.erase(0, start.find_first_not_of("\xEF\xBB\xBF \t\r\n"));
    return std::string_view("#<[").find(start[0]) != std::string_view::npos || start.starts_with("v=0");
}

}  // namespace

// The task holds a handle, so the link outlives a control that leaves meanwhile. control is looked
// at when the task runs, not when it is posted: unload() clears it, and a task that was already
// waiting is dropped.
void video_link::post(std::function<void(video_ctl&)> task) {
    loop_->post([self = tool::handle<video_link>(this), task = std::move(task)] {
        if (self->control) task(*self->control);
    });
}

// Once for all that come until the page has looked.
void video_link::frame_is_ready(const gool::rect& changed) {
    if (frames.finish(changed)) post([](video_ctl& c) { c.frame_arrived(); });
}

video_ctl::video_ctl() : ctl(unsigned(event_group::behavior) | draw) {}
video_ctl::~video_ctl() { unload(); }
const script_members* video_ctl::members() const { return &video_members; }

bool video_ctl::attached(view& v, element& e) {
    // The host's player is set up before anybody is asked, since the offer hands out its
    // host_video. If nobody takes it, unload() removes it again and open() can try the libraries.
    if (const tool::handle<host_video> video = take_host_video(); !offer_to_hosts(v, e, *video)) unload();
    const std::vector<tool::string> sources = sources_of(e);
    for (const tool::string& address : sources) {
        if (open(v, e, address)) return play(v, e), true;
    }
    if (!sources.empty()) failed(u"the film can't be played");
    return true;
}

void video_ctl::detached(view*, element&) { unload(); }

bool video_ctl::handle_behavior_event(view& v, element& e, event_behavior& b) {
    const bool page_leaves =
        b.code() == behavior_code::document_before_unload || b.code_word == unsigned(behavior_code::unload_frame);
    if (page_leaves) stop(v, e);
    return false;
}

// ---- Playing

tool::handle<host_video> video_ctl::take_host_video() {
    link_ = new video_link(*this);
    const tool::handle<host_video> video = new host_video(link_);
    player_ = play_by_host(video);
    return video;
}

bool video_ctl::open(view& v, element& e, const tool::string& address) {
    // A player that starts itself is kept, and no library is tried for the address.
    if (player_ && player_->starts_itself()) return true;
    // The old film goes first, whatever comes of the new address: a refused one leaves the control
    // empty.
    unload();
    const bool may_load = !address.is_empty() && may_load_directly(v, e, address, request::data_type::media);
    if (!may_load || is_missing(address) || is_playlist(address)) return false;
    if (!line_.begin(!is_trusted(e.get_document()) || is_quoted(e))) return false;
    link_ = new video_link(*this);
    const tool::string film = tool::known_to_others(address);
    player_ = play_by_gstreamer(film, link_);
    if (!player_) player_ = play_by_vlc(film, link_);
    if (!player_) {
        unload();
        return false;
    }
    // Shows at once a frame that the player may have left in the link while it opened.
    frame_arrived();
    tell(video_event::ready, 1);
    return true;
}

// The link is closed before the player is destroyed, because that waits for threads which may
// still post. Clearing has_failed_ lets the next film report a failure of its own.
void video_ctl::unload() {
    if (link_) {
        link_->is_open = false;
        link_->control = nullptr;
    }
    player_ = nullptr;
    line_.end();
    link_ = nullptr;
    is_playing_ = has_ended_ = has_failed_ = false;
    if (!std::exchange(frame_, nullptr)) return;
    const tool::handle<element> e = owner.lock();
    if (e && e->view()) e->view()->refresh_element(*e);
}

bool video_ctl::play(view&, element&) {
    if (!player_ || is_playing_) return is_playing_;
    if (std::exchange(has_ended_, false)) player_->set_position(0);
    if (!player_->play()) return false;
    // A player that starts itself reports when it really plays; for the others, a play() that
    // succeeds has to do.
    if (!player_->starts_itself()) started();
    return true;
}

void video_ctl::started() {
    const tool::handle<element> e = owner.lock();
    // is_playing_ is set last in this condition, so a control without a view stays stopped, and a
    // second call while playing does nothing.
    if (!e || !e->view() || std::exchange(is_playing_, true)) return;
    event_behavior search(nullptr, e, video_event::coordinate);
    // Asked anew at each start. The answer comes back in the event itself: the element that
    // repaints for this film. Without one, frame_arrived() repaints the film alone.
    coordinator_ = e->view()->send_event(search) ? search.source() : nullptr;
    tell(video_event::start);
}

void video_ctl::stop(view&, element&) {
    // Such a player reports back by itself, so neither the flag nor the events are touched here.
    if (player_ && player_->starts_itself()) return player_->stop();
    if (!std::exchange(is_playing_, false)) return;
    player_->stop();
    tell(video_event::stop);
    tell(video_event::paused);
}

void video_ctl::ended(bool tells_stop) {
    // An end that is reported after stop() or a failure finds is_playing_ false and is dropped.
    if (!std::exchange(is_playing_, false)) return;
    has_ended_ = true;
    if (tells_stop) tell(video_event::stop);
    tell(video_event::ended);
}

// Players may tell of one failure several times.
void video_ctl::failed(const tool::ustring& problem) {
    is_playing_ = false;
    if (std::exchange(has_failed_, true)) return;
    tell(video_event::failed, 0, problem);
}

void video_ctl::frame_arrived() {
    const tool::handle<element> e = owner.lock();
    view* v = e ? e->view() : nullptr;
    const gool::size before = size();
    gool::rect changed;
    if (!v || !link_ || !link_->frames.show(frame_, changed)) return;
    if (player_ && player_->starts_itself()) {
        event_behavior news(e, e, FENLOW_VIDEO_FRAME_SHOWN);
        any_behavior(e->behaviors(), [&](ctl& c) {
            return &c != this && c.subscription & unsigned(event_group::behavior) &&
                   c.handle_behavior_event(*v, *e, news);
        });
    }
    // The natural size comes from the frame, so a new size needs a new layout. Without a frame
    // size() is 0 by 0, not the 300 by 150 used for layout, so the first frame counts as a change
    // even if it is 300 by 150.
    if (size() != before) {
        v->request_relayout(*e);
        tell(video_event::frame_change);
    }
    if (const tool::handle<element> together = coordinator_.lock())
        v->post_event({together.get(), together.get(), video_event::frame_ready}, true);
    else
        v->refresh_element(*e, shown_part(*e, changed, size()));
}

void video_ctl::tell(int code, int reason, tool::value data) {
    const tool::handle<element> e = owner.lock();
    if (!e || !e->view()) return;
    event_behavior notice(e, e, code, reason);
    notice.data = std::move(data);
    e->view()->post_event(notice, code == video_event::frame_change);
}

// ---- Its size

// Until a film has come it is as large as on the web.
constexpr gool::size empty_size{300, 150};

bool video_ctl::intrinsic_width(view& v, element&, int& width) {
    // One pixel of the film counts as one dip: at two pixels to the dip, a film 640 wide asks for
    // 1280.
    width = v.dips_to_pixels(float(frame_ ? size().width : empty_size.width), 0).x;
    return true;
}
bool video_ctl::intrinsic_height(view& v, element&, int& height) {
    height = v.dips_to_pixels(0, float(frame_ ? size().height : empty_size.height)).y;
    return true;
}

// ---- For scripts

tool::value video_ctl::load(view& v, element& e, arguments given) {
    const tool::string address = given.is_empty() ? tool::string() : given[0].to_string_utf8();
    // Opens the film but doesn't play it; the script calls play() for that. An empty address goes
    // through open() too, which drops the film of a library's player and answers false, and this
    // isn't reported as a failure.
    const bool plays = open(v, e, address.is_empty() ? address : e.get_document()->resolve_url(address));
    if (!plays && !address.is_empty()) failed(u"the film can't be played");
    return plays;
}
tool::value video_ctl::unload(view&, element&, arguments) {
    // A player that starts itself is told to unload but stays, as it may be used again; others are
    // destroyed.
    player_ && player_->starts_itself() ? player_->unload() : unload();
    return {};
}
tool::value video_ctl::play(view& v, element& e, arguments) { return play(v, e); }
tool::value video_ctl::stop(view& v, element& e, arguments) {
    stop(v, e);
    return {};
}
tool::value video_ctl::rewind(view&, element&, arguments) {
    if (player_) player_->set_position(0);
    return {};
}

void video_ctl::set_position(view&, element&, const tool::value& seconds) {
    // Only a seek that the player accepts clears has_ended_; otherwise the next play() still goes
    // back to 0 first.
    if (player_ && player_->set_position(seconds.get_double())) has_ended_ = false;
}
void video_ctl::set_volume(view&, element&, const tool::value& volume) {
    if (player_) player_->set_volume(std::clamp(volume.get_double(), 0.0, 1.0));
}
void video_ctl::set_balance(view&, element&, const tool::value& balance) {
    if (player_) player_->set_balance(std::clamp(balance.get_double(), -1.0, 1.0));
}

tool::value video_ctl::get_rendering_box(view&, element& e) {
    const gool::rect box = e.layout().foreground_image_box;
    const tool::value parts[] = {box.left, box.top, box.width(), box.height()};
    return tool::value::make_array(parts);
}

}  // namespace html::behavior

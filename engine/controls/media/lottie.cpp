/*
 * Loads a vector animation from the element's source and plays it frame by frame. A changed
 * attribute or a script's load() leads to set_source(), whose request ends in arrived() and
 * read(); the latter may run again once the pictures it needs are there. Playing means that a
 * lottie_playback is registered with the view, which calls step() through it; each step shows a
 * frame and returns the milliseconds until the next. Frames run from first_ to last_, both
 * included, and playback_ is set just while it plays.
 */
#include "controls/media/lottie.h"

#include "controls/shared/settings.h"
#include "dom/document.h"
#include "dom/early_files.h"
#include "foundation/patience.h"
#include "foundation/url.h"
#include "graphics/decoded_image.h"
#include "net/request.h"
#include "style/animation/animation.h"
#include "view/events/script_members.h"
#include "view/page_rights.h"
#include "view/request_rights.h"
#include "view/view.h"

#include <algorithm>
#include <cmath>

namespace html::behavior {

// Ties the control to the view's animations. It holds the control, so that stays alive as long as
// the view still has steps to call.
class lottie_playback final : public tool::resource_x<lottie_playback, animation> {
public:
    explicit lottie_playback(lottie_ctl& control) : control_(&control) {}
    std::string_view name() const override { return "lottieAnimation"; }
    int start(view& v, element& e, const style&, const style&) override { return control_->step(v, e); }
    int step(view& v, element& e, int64_t) override { return control_->step(v, e); }
    void notify_finished(view& v, element& e) override {
        control_->playback_ended(*this);
        animation::notify_finished(v, e);
    }

private:
    const tool::handle<lottie_ctl> control_;
};

namespace {

constexpr int content_modification = 26;

// The cast picks the stop() for scripts, as there is another one for use within the class.
constexpr script_member rows[] = {
    script_method<&lottie_ctl::load>("load", 1),
    script_method<&lottie_ctl::play>("play", 2),
    script_method<static_cast<tool::value (lottie_ctl::*)(view&, element&, lottie_ctl::arguments)>(&lottie_ctl::stop)>(
        "stop", 0),
    script_method<&lottie_ctl::update>("update", 3),
    script_property<&lottie_ctl::get_speed, &lottie_ctl::set_speed>("speed"),
    script_property<&lottie_ctl::get_loop, &lottie_ctl::set_loop>("loop"),
    script_property<&lottie_ctl::get_forward, &lottie_ctl::set_forward>("forward"),
    script_property<&lottie_ctl::get_playing>("playing"),
    script_property<&lottie_ctl::get_duration>("duration"),
    script_property<&lottie_ctl::get_markers>("markers"),
    script_property<&lottie_ctl::get_frame, &lottie_ctl::set_frame>("frame"),
    script_property<&lottie_ctl::get_frames>("frames"),
    script_property<&lottie_ctl::get_position, &lottie_ctl::set_position>("position")};
constinit const script_members lottie_members{"lottie", rows};

void tell_loop(view& v, element& e) {
    event_behavior looped(&e, &e, behavior_code::animation, 2);
    looped.data = tool::value::make_symbol("lottieAnimation");
    v.post_event(looped, true);
}

}  // namespace

lottie_ctl::lottie_ctl() : ctl(unsigned(event_group::behavior) | draw | attribute_change) {}
lottie_ctl::~lottie_ctl() = default;
const script_members* lottie_ctl::members() const { return &lottie_members; }

// ---- What it plays

bool lottie_ctl::attached(view& v, element& e) {
    read_settings(v, e);
    return true;
}

void lottie_ctl::detached(view* v, element& e) {
    if (v) stop(*v, e);
}

// Several changes make one reload.
void lottie_ctl::on_attribute_change(view& v, element& e, int) { v.post_event({&e, &e, content_modification}, true); }

bool lottie_ctl::handle_behavior_event(view& v, element& e, event_behavior& b) {
    // The same event for another element, such as one inside this, is not meant for this control.
    // False lets others see it too.
    if (b.code_word == content_modification && b.target == &e) read_settings(v, e);
    return false;
}

// The source comes last because read() uses the other settings. With an unchanged address
// set_source() does nothing, so a new speed or loop applies without a reload.
void lottie_ctl::read_settings(view& v, element& e) {
    static const int autoplay = attr::id_of_name("autoplay"), loop = attr::id_of_name("loop"),
                     speed = attr::id_of_name("speed");
    plays_at_once_ = flag_setting(e, autoplay);
    loops_ = flag_setting(e, loop);
    speed_ = number_setting(e, speed).value_or(1);
    tool::string address;
    e.resolve_resource_url(attr::src, address);
    set_source(v, e, address);
}

bool lottie_ctl::set_source(view& v, element& e, const tool::string& address) {
    if (address == source_) return false;
    // Set before the request goes out, since arrived() accepts only a file with this address.
    source_ = address;
    // Without an address the animation stops, but its last picture stays.
    if (address.is_empty()) {
        stop(v, e);
        return true;
    }
    const tool::handle<request> load = new request(address, request::data_type::media);
    load->initiator = &e;
    load->set_consumed();
    load->add_callback([self = tool::handle<lottie_ctl>(this)](request& r) { return self->arrived(r), true; });
    v.issue_request(load);
    return true;
}

// The answer may come late. If the source has changed from A to B meanwhile, the file of A is
// dropped here; so is one for an element that has left its view.
void lottie_ctl::arrived(request& file) {
    const tool::handle<element> shown = owner.lock();
    if (shown && shown->view() && !has_left && file.url == source_) read(*shown->view(), *shown, file);
}

// Reads the file, and as long as pictures are pending throws the result away and waits for them.
// The current animation keeps playing until its successor is complete.
void lottie_ctl::read(view& v, element& e, request& file) {
    document& page = *e.get_document();
    early_files& others = page.early();
    bool is_complete = true;
    // Pictures lie beside the animation; one from the network sees nothing of the local disk.
    const auto find_image = [&](const tool::string& address) -> tool::handle<gool::image> {
        const tool::string whole = tool::url::combine(source_, address);
        if (tool::url(source_).is_remote() && tool::url(whole).is_local_file()) return nullptr;
        // The picture is still on its way. Reading goes on without it, so that one pass asks for
        // all the pictures.
        if (others.ask(e, whole, request::data_type::image)) return is_complete = false, nullptr;
        tool::handle<request> load = others.find(e, whole, request::data_type::image);
        if (!load) {
            load = new request(whole, request::data_type::image);
            load->initiator = &e;
            load->set_consumed();
            v.issue_request(load, true);
        }
        // A picture that couldn't be loaded is left out and doesn't hold up the animation.
        return load->get_progress() == request::progress::succeeded ? gool::decode_image(load->data_bytes(), whole)
                                                                    : nullptr;
    };
    const tool::handle<gool::vector_animation> found = gool::vector_animation::read(file.data_bytes(), find_image);
    // The second try goes through arrived(), because the element or the source may have changed
    // during the wait.
    if (!is_complete)
        return others.when_all_are_there(
            [self = tool::handle<lottie_ctl>(this), file = tool::handle<request>(&file)] { self->arrived(*file); });
    stop(v, e);
    animation_ = found;
    if (animation_ && !may_read(file)) animation_->markers.clear();  // they are the words in it
    is_endless_ = false;
    // 2.5 seconds at 30 frames per second give 75. At least one frame, because show() and play()
    // divide by this number; 0 stands for no animation.
    frames_ = animation_ ? std::max(1, int(std::lround(animation_->duration * animation_->frames_per_second))) : 0;
    first_ = frame_ = 0;
    last_ = frames_ - 1;
    v.request_relayout(e);
    if (!animation_) return;
    show(v, e, plays_at_once_ && !is_forward_ ? last_ : 0);
    if (plays_at_once_) start(v, e);
}

// ---- Playing

void lottie_ctl::show(view& v, element& e, int frame) {
    // Wraps around on both sides: of 75 frames, 80 shows frame 5 and -1 shows frame 74. The second
    // remainder is there because the first is negative for negative numbers.
    frame_ = (frame % frames_ + frames_) % frames_;
    animation_->show_frame(frame_);
    v.refresh_element(e);
}

bool lottie_ctl::start(view& v, element& e) {
    if (playback_ || !animation_) return false;
    playback_ = new lottie_playback(*this);
    // A reference of its own, since playback_ is cleared if the playback ends during the call.
    const tool::handle<lottie_playback> started = playback_;
    return v.start_animation(e, started);
}

bool lottie_ctl::stop(view& v, element& e) {
    if (!playback_) return false;
    // Cleared before the view is told, so that playback_ended() finds nothing to do if it is
    // called from there.
    const tool::handle<lottie_playback> stopped = std::exchange(playback_, nullptr);
    v.stop_animation(e, stopped.get());
    return true;
}

// The end of an earlier playback may be reported when a new one has begun; that one must stay.
void lottie_ctl::playback_ended(const lottie_playback& ended) {
    if (playback_ == &ended) playback_ = nullptr;
}

// Here frame_ is the frame to show next, and it runs one past the end: with frames 0 to 2 it is 3
// after the last is shown. Only the following step notices, so the last frame also stays for its
// full time. Then it loops, or returns 0 as there is no next step.
int lottie_ctl::step(view& v, element& e) {
    if (!animation_) return 0;
    const int end = is_forward_ ? last_ : first_, start = is_forward_ ? first_ : last_;
    if (is_forward_ ? frame_ > end : frame_ < end) {
        if (!loops_) return 0;
        frame_ = start;
        tell_loop(v, e);
    }
    animation_->show_frame(frame_);
    v.refresh_element(e);
    frame_ += is_forward_ ? 1 : -1;
    constexpr double slowest = 0.001, shortest = 16;
    // 30 frames per second last 33 ms each, at double speed 16. Faster ones stay at 16 ms, so the
    // film slows down instead of skipping frames. A speed of zero or less counts as 0.001, which
    // avoids a division by zero.
    return int(std::max(shortest, 1000 / animation_->frames_per_second / std::max(speed_, slowest)));
}

// ---- For scripts

tool::value lottie_ctl::load(view& v, element& e, arguments given) {
    const tool::string address = given.is_empty() ? tool::string() : given[0].to_string_utf8();
    // An empty address isn't resolved, as it would become that of the page; it has to stay empty
    // to stop the animation.
    return set_source(v, e, address.is_empty() ? address : e.get_document()->resolve_url(address));
}

tool::value lottie_ctl::play(view& v, element& e, arguments given) {
    if (!animation_) return false;
    const auto frame = [&](size_t i, int otherwise) {
        // A real number is a share of the whole, an integer a frame. Anything else gives the
        // default.
        if (i >= given.size() || !given[i].is_number()) return otherwise;
        return given[i].is(tool::value::kind::real) ? tool::value(frames_ * given[i].get_double()).get_int()
                                                    : given[i].get_int();
    };
    first_ = (frame(0, 0) % frames_ + frames_) % frames_;
    // The second argument is the frame after the last. Of 80 frames, play(0.25, 60) plays 20 to
    // 59. The lower bound keeps at least one frame when the end lies before the start.
    last_ = std::clamp(frame(1, frames_), first_ + 1, frames_) - 1;
    // Without a first number it goes on from the current frame. A playback that already runs takes
    // over the new range, though the answer is then false.
    if (!given.is_empty() && given[0].is_number()) show(v, e, is_forward_ ? first_ : last_);
    return start(v, e);
}

tool::value lottie_ctl::stop(view& v, element& e, arguments) { return stop(v, e); }

tool::value lottie_ctl::get_duration(view&, element&) { return tool::duration{animation_ ? animation_->duration : 0}; }

tool::value lottie_ctl::get_markers(view&, element&) {
    if (!animation_) return {};
    std::vector<tool::value> all;
    for (const auto& m : animation_->markers) {
        const tool::value parts[] = {tool::value::make_utf8(m.name), m.start, m.end};
        all.push_back(tool::value::make_array(parts));
    }
    return tool::value::make_array(std::span<const tool::value>(all));
}

// Setting a frame ends the playback, which would otherwise move on from it. Numbers out of range
// wrap around in show().
void lottie_ctl::set_frame(view& v, element& e, const tool::value& value) {
    stop(v, e);
    if (animation_) show(v, e, value.get_int());
}

tool::value lottie_ctl::get_position(view&, element&) { return frames_ ? double(frame_) / frames_ : 0.0; }

void lottie_ctl::set_position(view& v, element& e, const tool::value& value) {
    stop(v, e);
    // Clamped, not wrapped: with 80 frames position 1 gives 80, which would wrap to the first
    // frame, and so becomes 79.
    if (animation_) show(v, e, std::clamp(tool::value(value.get_double() * frames_).get_int(), 0, frames_ - 1));
}

// ---- Its looks

bool lottie_ctl::intrinsic_width(view& v, element&, int& width) {
    if (animation_) width = v.dips_to_pixels(animation_->size.width, 0).x;
    return bool(animation_);
}
bool lottie_ctl::intrinsic_height(view& v, element&, int& height) {
    if (animation_) height = v.dips_to_pixels(0, animation_->size.height).y;
    return bool(animation_);
}

bool lottie_ctl::draw_content(view& v, element& e, gool::graphics& g, gool::point origin) {
    if (!animation_) return false;
    // Once a drawing has used up the page's patience it isn't tried again until read() brings
    // another animation. True all the same, as the content counts as drawn.
    if (is_endless_ || tool::patience::is_over_for_page()) return true;
    animation_->draw(g, e.get_content_box(v).translated(origin).to_rectf());
    is_endless_ = tool::patience::is_over_for_page();
    return true;
}

}  // namespace html::behavior

// Films by libvlc, which is bound when the first film asks for it.
#include "controls/media/video_control.h"
#include "foundation/file_names.h"
#include "foundation/shared_libraries.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"

#include <algorithm>
#include <cstring>

namespace html::behavior {

namespace {

constexpr char vlc[] = "libvlc.so.5";

// These types stay opaque: only pointers to them pass between the library's functions.
struct libvlc_instance;
struct libvlc_media;
struct libvlc_player;
struct libvlc_events;
// Declares just the first field of the library's larger event, which is all that heard() reads. It
// can be used through the library's pointer, but not copied or made here.
struct libvlc_event {
    int type;
};
using lock_call = void*(void* player, void** planes);
using unlock_call = void(void* player, void* picture, void* const* planes);
using display_call = void(void* player, void* picture);
using setup_call = unsigned(void** player, char* chroma, unsigned* width, unsigned* height, unsigned* pitches,
                            unsigned* lines);
using event_call = void(const libvlc_event*, void* player);

template <class Signature>
using call = tool::func_proxy<Signature>;
constinit call<libvlc_instance*(int, const char* const*)> make_instance(vlc, "libvlc_new");
constinit call<libvlc_media*(libvlc_instance*, const char*)> media_of_path(vlc, "libvlc_media_new_path"),
    media_of_address(vlc, "libvlc_media_new_location");
constinit call<void(libvlc_media*)> release_media(vlc, "libvlc_media_release");
constinit call<libvlc_player*(libvlc_media*)> make_player(vlc, "libvlc_media_player_new_from_media");
constinit call<void(libvlc_player*)> release_player(vlc, "libvlc_media_player_release"),
    stop_player(vlc, "libvlc_media_player_stop");
constinit call<void(libvlc_player*, lock_call*, unlock_call*, display_call*, void*)> set_callbacks(
    vlc, "libvlc_video_set_callbacks");
constinit call<void(libvlc_player*, setup_call*, void (*)(void*))> set_format_callbacks(
    vlc, "libvlc_video_set_format_callbacks");
constinit call<libvlc_events*(libvlc_player*)> events_of(vlc, "libvlc_media_player_event_manager");
constinit call<int(libvlc_events*, int, event_call*, void*)> listen(vlc, "libvlc_event_attach");
constinit call<int(libvlc_player*)> start_player(vlc, "libvlc_media_player_play");
constinit call<void(libvlc_player*, int)> set_pause(vlc, "libvlc_media_player_set_pause");
constinit call<int64_t(libvlc_player*)> get_length(vlc, "libvlc_media_player_get_length"),
    get_time(vlc, "libvlc_media_player_get_time");
constinit call<void(libvlc_player*, int64_t)> set_time(vlc, "libvlc_media_player_set_time");
constinit call<int(libvlc_player*, unsigned, unsigned*, unsigned*)> get_size(vlc, "libvlc_video_get_size");
constinit call<int(libvlc_player*)> get_volume(vlc, "libvlc_audio_get_volume");
constinit call<int(libvlc_player*, int)> set_volume_percent(vlc, "libvlc_audio_set_volume");

// Looks up every function bound above before the first use, so the rest of the code calls get()
// without checking. A newly bound function has to be added here too.
bool is_there() {
    return make_instance.get() && media_of_path.get() && media_of_address.get() && release_media.get() &&
           make_player.get() && release_player.get() && stop_player.get() && set_callbacks.get() &&
           set_format_callbacks.get() && events_of.get() && listen.get() && start_player.get() && set_pause.get() &&
           get_length.get() && get_size.get() && get_time.get() && set_time.get() && get_volume.get() &&
           set_volume_percent.get();
}

class vlc_player final : public video_player {
public:
    explicit vlc_player(tool::handle<video_link> link) : link_(std::move(link)) {}
    ~vlc_player() override {
        // player_ is still null if open() failed early. Stopping comes before the release because
        // the callbacks hold a pointer to this object and must have finished before its members
        // go.
        if (player_) {
            stop_player.get()(player_);  // waits for its threads
            release_player.get()(player_);
        }
    }

    bool open(const tool::string& address);
    bool play() override {
        // libvlc doesn't play again from its ended state; it has to be stopped first.
        if (has_ended_) stop_player.get()(player_);
        has_ended_ = false;
        return start_player.get()(player_) == 0;
    }
    void stop() override { set_pause.get()(player_, 1); }
    // The library counts in milliseconds and answers -1 when it doesn't know, which becomes 0
    // here: 2500 gives 2.5.
    double duration() const override { return double(std::max<int64_t>(0, get_length.get()(player_))) / 1000; }
    double position() const override { return double(std::max<int64_t>(0, get_time.get()(player_))) / 1000; }
    bool set_position(double seconds) override {
        if (!has_ended_) set_time.get()(player_, int64_t(std::max(0.0, seconds) * 1000));
        return true;
    }
    double volume() const override { return std::max(0, get_volume.get()(player_)) / 100.0; }
    bool set_volume(double volume) override { return set_volume_percent.get()(player_, int(volume * 100)) == 0; }

private:
    // On the player's threads.
    static setup_call set_up;
    static lock_call begin_frame;
    static display_call show_frame;
    static event_call heard;

    const tool::handle<video_link> link_;
    libvlc_player* player_ = nullptr;
    gool::size size_;
    // Atomic because heard() sets it on a thread of the library while the page's thread reads and
    // clears it.
    std::atomic<bool> has_ended_ = false;
};

// One for the process: it takes long to find all its parts.
libvlc_instance* shared_instance() {
    static constexpr const char* options[] = {"--no-xlib", "--no-video-title-show", "--quiet"};
    // Made at the first call and kept until the process ends. A failure is kept as well: a null
    // instance isn't tried again. The number has to match the count of options.
    static libvlc_instance* const made = make_instance.get()(3, options);
    return made;
}

bool vlc_player::open(const tool::string& address) {
    libvlc_instance* const instance = shared_instance();
    if (!instance) return false;
    const tool::url source(address);
    // The library takes local files as plain paths and everything else as an address, by two
    // different functions.
    libvlc_media* const media = source.is_local_file() ? media_of_path.get()(instance, tool::file_at(address).c_str())
                                                       : media_of_address.get()(instance, address.c_str());
    if (!media) return false;
    player_ = make_player.get()(media);
    // The player holds its own reference to the media, so ours can go whether or not a player was
    // made.
    release_media.get()(media);
    if (!player_) return false;
    // The library keeps this pointer for its callbacks, so the object must stay where it is until
    // the destructor has stopped the player. All callbacks are set before play() can start any
    // thread.
    set_callbacks.get()(player_, begin_frame, nullptr, show_frame, this);
    set_format_callbacks.get()(player_, set_up, nullptr);
    constexpr int end_reached = 265, encountered_error = 266;
    for (const int event : {end_reached, encountered_error}) listen.get()(events_of.get()(player_), event, heard, this);
    return true;
}

unsigned vlc_player::set_up(void** player, char* chroma, unsigned* width, unsigned* height, unsigned* pitches,
                            unsigned* lines) {
    // Only this callback gets a pointer to the pointer given to set_callbacks; the others get the
    // pointer itself.
    auto& self = *static_cast<vlc_player*>(*player);
    // Exactly four characters, without a closing zero.
    std::memcpy(chroma, "BGRA", 4);
    // What it decodes has whole blocks; the film may be smaller.
    unsigned true_width = 0, true_height = 0;
    // A film of 1920 by 1080 may be decoded as 1920 by 1088; the true height is taken then. A true
    // size that is unknown, zero or larger than the decoded one is ignored.
    if (get_size.get()(self.player_, 0, &true_width, &true_height) == 0 && true_width > 0 && true_width <= *width &&
        true_height > 0 && true_height <= *height)
        *width = true_width, *height = true_height;
    constexpr unsigned longest_side = 8192, other_side = 4608;  // of the finest films
    // Compares the longer and the shorter side, so upright films get the same limits: 4320 by 7680
    // passes, 5000 by 5000 doesn't. Answering 0 refuses the format.
    if (std::max(*width, *height) > longest_side || std::min(*width, *height) > other_side) return 0;
    self.size_ = {int(*width), int(*height)};
    *pitches = *width * 4;
    *lines = *height;
    return 1;
}

// BGRA has a single plane, so one address is enough. size_ was set by set_up(), which the library
// calls before the first frame. The null picture is fine because show_frame() doesn't use it.
void* vlc_player::begin_frame(void* player, void** planes) {
    auto& self = *static_cast<vlc_player*>(player);
    *planes = self.link_->frames.begin(self.size_);
    return nullptr;
}

void vlc_player::show_frame(void* player, void*) { static_cast<vlc_player*>(player)->link_->frame_is_ready(); }

// Runs on a thread of the library, so it only sets the flag and posts the rest to the page's
// thread. An error sets has_ended_ too, which makes the next play() stop the player before
// starting it. The end is told without a stop event, and a failure without a text.
void vlc_player::heard(const libvlc_event* event, void* player) {
    auto& self = *static_cast<vlc_player*>(player);
    constexpr int end_reached = 265;
    self.has_ended_ = true;
    if (event->type == end_reached)
        self.link_->post([](video_ctl& c) { c.ended(false); });
    else
        self.link_->post([](video_ctl& c) { c.failed({}); });
}

}  // namespace

std::unique_ptr<video_player> play_by_vlc(const tool::string& address, tool::handle<video_link> link) {
    if (!is_there()) return nullptr;
    auto player = std::make_unique<vlc_player>(std::move(link));
    // Dropping the half-opened player here also releases whatever open() had made before it
    // failed.
    if (!player->open(address)) return nullptr;
    return player;
}

}  // namespace html::behavior

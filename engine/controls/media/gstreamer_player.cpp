// Films by GStreamer. Its libraries are bound when the first film asks for them.
#include "controls/media/video_control.h"
#include "foundation/shared_libraries.h"
#include "foundation/text_convert.h"

#include <gst/app/gstappsink.h>
#include <gst/gst.h>

#include <atomic>
#include <cstring>

namespace html::behavior {

namespace {

constexpr char core[] = "libgstreamer-1.0.so.0", app[] = "libgstapp-1.0.so.0", objects[] = "libgobject-2.0.so.0";

// Each proxy takes the name of the function it stands for and hides it in this namespace, so every
// call goes through get() and the program doesn't link against the library.
#define GST(name) constinit tool::func_proxy<decltype(::name)> name(core, #name)
GST(gst_init_check);
GST(gst_element_factory_make);
GST(gst_element_set_state);
GST(gst_element_get_state);
GST(gst_element_query_position);
GST(gst_element_query_duration);
GST(gst_element_seek_simple);
GST(gst_element_get_bus);
GST(gst_bus_set_sync_handler);
GST(gst_object_unref);
GST(gst_mini_object_unref);
GST(gst_caps_from_string);
GST(gst_caps_get_structure);
GST(gst_structure_get_int);
GST(gst_sample_get_buffer);
GST(gst_sample_get_caps);
GST(gst_buffer_map);
GST(gst_buffer_unmap);
GST(gst_message_parse_error);
GST(gst_message_has_name);
#undef GST
constinit tool::func_proxy<decltype(::gst_app_sink_set_callbacks)> gst_app_sink_set_callbacks(
    app, "gst_app_sink_set_callbacks");
constinit tool::func_proxy<decltype(::gst_app_sink_pull_sample)> gst_app_sink_pull_sample(app,
                                                                                          "gst_app_sink_pull_sample");
constinit tool::func_proxy<decltype(::gst_app_sink_pull_preroll)> gst_app_sink_pull_preroll(
    app, "gst_app_sink_pull_preroll");
// These two take any number of arguments.
constinit tool::func_proxy<void()> g_object_set(objects, "g_object_set"), g_object_get(objects, "g_object_get");
using variadic = void (*)(void*, const char*, ...);

// The value travels as a variadic argument, so its type must be what the property expects after
// promotion: a float property takes a double here. The null pointer ends the list of properties.
template <class Value>
void set(void* object, const char* property, Value value) {
    reinterpret_cast<variadic>(g_object_set.get())(object, property, value, nullptr);
}
// The library writes through the pointer, where nothing is promoted. Value must therefore have the
// property's exact size: float for "panorama", double for "volume".
template <class Value>
Value get(void* object, const char* property) {
    Value value{};
    reinterpret_cast<variadic>(g_object_get.get())(object, property, &value, nullptr);
    return value;
}

// Looks for one function from each of the three libraries, then initialises GStreamer. The static
// keeps the answer, so neither is tried a second time, even after a failure.
bool is_there() {
    static const bool found = [] {
        auto* const init = gst_init_check.get();
        return init && gst_app_sink_set_callbacks.get() && g_object_set.get() && init(nullptr, nullptr, nullptr);
    }();
    return found;
}

class gstreamer_player final : public video_player {
public:
    explicit gstreamer_player(tool::handle<video_link> link) : link_(std::move(link)) {}
    // The graph goes to the null state first, which ends its streaming threads; they call back
    // with a bare pointer to this object. The graph is null when open() couldn't make it.
    ~gstreamer_player() override;

    bool open(const tool::string& address);
    bool play() override { return gst_element_set_state.get()(graph_, GST_STATE_PLAYING) != GST_STATE_CHANGE_FAILURE; }
    // Pauses only, so that the position and the picture stay and play() goes on from there.
    void stop() override { gst_element_set_state.get()(graph_, GST_STATE_PAUSED); }
    double duration() const override { return seconds(gst_element_query_duration.get()); }
    double position() const override { return seconds(gst_element_query_position.get()); }
    // Flushing drops what is already queued, so the jump also shows while paused; accurate means
    // the very time, not the nearest key frame. Times are in nanoseconds: 1.5 becomes 1500000000,
    // and anything below zero becomes 0.
    bool set_position(double seconds) override {
        constexpr auto flags = GstSeekFlags(GST_SEEK_FLAG_FLUSH | GST_SEEK_FLAG_ACCURATE);
        return gst_element_seek_simple.get()(graph_, GST_FORMAT_TIME, flags,
                                             gint64(std::max(0.0, seconds) * GST_SECOND));
    }
    double volume() const override { return get<double>(graph_, "volume"); }
    bool set_volume(double volume) override {
        set(graph_, "volume", volume);
        return true;
    }
    double balance() const override { return panorama_ ? get<float>(panorama_, "panorama") : 0; }
    bool set_balance(double balance) override {
        if (panorama_) set(panorama_, "panorama", balance);
        return panorama_;
    }

private:
    template <class Query>
    double seconds(Query query) const {
        gint64 time = 0;
        // Below zero is a length that nobody knows, as that of a radio station.
        return query(graph_, GST_FORMAT_TIME, &time) && time > 0 ? double(time) / GST_SECOND : 0;
    }
    // On the player's threads.
    void take(GstSample*);
    static GstBusSyncReply heard(GstBus*, GstMessage*, void* self);

    const tool::handle<video_link> link_;
    // The destructor releases graph_ alone; panorama_ belongs to the graph once it is its audio
    // filter, and is null where that element isn't installed.
    GstElement *graph_ = nullptr, *panorama_ = nullptr;
    // Written on a player's thread while open() may be waiting on another, hence atomic.
    std::atomic<bool> leads_away_ = false;
};

gstreamer_player::~gstreamer_player() {
    if (!graph_) return;
    gst_element_set_state.get()(graph_, GST_STATE_NULL);
    gst_object_unref.get()(graph_);
}

// Builds the graph and brings it to the paused state, which already decodes a first frame. On
// false the object is only good for destruction, which also clears up a half-built graph.
bool gstreamer_player::open(const tool::string& address) {
    auto* const make = gst_element_factory_make.get();
    graph_ = make("playbin", nullptr);
    GstElement* const sink = make("appsink", nullptr);
    if (!graph_ || !sink) {
        if (sink) gst_object_unref.get()(sink);
        return false;
    }
    // Whatever it says, a frame is no larger than those of the finest films, which may also stand upright.
    GstCaps* const pixels = gst_caps_from_string.get()(
        "video/x-raw,format=BGRA,width=[1,8192],height=[1,4608];"
        "video/x-raw,format=BGRA,width=[1,4608],height=[1,8192]");
    set(sink, "caps", pixels);
    // The sink has its own reference to the caps by now; this gives back the one from
    // gst_caps_from_string.
    gst_mini_object_unref.get()(reinterpret_cast<GstMiniObject*>(pixels));
    GstAppSinkCallbacks callbacks{};
    // The preroll is the frame decoded while paused. Without this callback a film would show
    // nothing until it plays, nor after a jump during a pause.
    callbacks.new_preroll = [](GstAppSink* s, void* self) {
        static_cast<gstreamer_player*>(self)->take(gst_app_sink_pull_preroll.get()(s));
        return GST_FLOW_OK;
    };
    callbacks.new_sample = [](GstAppSink* s, void* self) {
        static_cast<gstreamer_player*>(self)->take(gst_app_sink_pull_sample.get()(s));
        return GST_FLOW_OK;
    };
    gst_app_sink_set_callbacks.get()(reinterpret_cast<GstAppSink*>(sink), &callbacks, this, nullptr);
    set(graph_, "video-sink", sink);
    panorama_ = make("audiopanorama", nullptr);
    if (panorama_) set(graph_, "audio-filter", panorama_);
    set(graph_, "uri", address.c_str());
    GstBus* const bus = gst_element_get_bus.get()(graph_);
    // A sync handler runs at once on the thread that posts the message, so no main loop of GLib is
    // needed to fetch messages.
    gst_bus_set_sync_handler.get()(bus, heard, this, nullptr);
    gst_object_unref.get()(bus);

    // A local file shows its first frame soon, or it is none.
    constexpr GstClockTime longest_wait = 2 * GST_SECOND;
    // Changing the state mostly just begins here, and its outcome comes later. For a local file
    // this waits up to two seconds for it; running out of time isn't a failure, so a slow file is
    // accepted. Other addresses report later errors through heard().
    const bool fails =
        gst_element_set_state.get()(graph_, GST_STATE_PAUSED) == GST_STATE_CHANGE_FAILURE ||
        (address.to_slice().starts_with("file:") &&
         gst_element_get_state.get()(graph_, nullptr, nullptr, longest_wait) == GST_STATE_CHANGE_FAILURE);
    return !fails || leads_away_;  // then no other library is to follow it, either
}

// Owns the sample and releases it at the end; the buffer and the caps are borrowed from it. A null
// sample comes when the sink has stopped or reached the end.
void gstreamer_player::take(GstSample* sample) {
    if (!sample) return;
    GstBuffer* const buffer = gst_sample_get_buffer.get()(sample);
    const GstStructure* const format = gst_caps_get_structure.get()(gst_sample_get_caps.get()(sample), 0);
    gool::size size;
    GstMapInfo pixels;
    if (gst_structure_get_int.get()(format, "width", &size.width) &&
        gst_structure_get_int.get()(format, "height", &size.height) &&
        gst_buffer_map.get()(buffer, &pixels, GST_MAP_READ)) {
        // BGRA has four bytes per pixel and no gaps between rows: 1920 by 1080 makes 8294400
        // bytes. A buffer with fewer is skipped, as the copy would read past its end.
        const size_t length = size_t(size.width) * size_t(size.height) * 4;
        if (pixels.size >= length) {
            std::memcpy(link_->frames.begin(size), pixels.data, length);
            link_->frame_is_ready();
        }
        gst_buffer_unmap.get()(buffer, &pixels);
    }
    gst_mini_object_unref.get()(reinterpret_cast<GstMiniObject*>(sample));
}

// Runs on whichever thread posts the message, so it touches the control only through functions
// posted to the link. These capture no pointer to the player, which may be gone when they run.
GstBusSyncReply gstreamer_player::heard(GstBus*, GstMessage* message, void* player) {
    auto& self = *static_cast<gstreamer_player*>(player);
    // A film may say that another one is to be shown, wherever that lies: also a file or a device that its page may
    // not name. The library would follow; nothing plays this address.
    if (gst_message_has_name.get()(message, "redirect")) {
        self.leads_away_ = true;
        set(self.graph_, "uri", "nowhere:");
        self.link_->post([](video_ctl& c) { c.failed(u"the film leads to another one"); });
    }
    if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_EOS) self.link_->post([](video_ctl& c) { c.ended(true); });
    if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_ERROR) {
        GError* error = nullptr;
        gst_message_parse_error.get()(message, &error, nullptr);
        // The text is converted and moved into the function now, because the error is freed below,
        // before the function runs.
        self.link_->post([text = tool::utf8::to_wide_string(tool::chars(error ? error->message : ""))](video_ctl& c) {
            c.failed(text);
        });
        static constinit tool::func_proxy<void(GError*)> g_error_free("libglib-2.0.so.0", "g_error_free");
        if (error) g_error_free.get()(error);
    }
    // Who answers GST_BUS_DROP must release the message; nothing is left in the queue.
    gst_mini_object_unref.get()(reinterpret_cast<GstMiniObject*>(message));
    return GST_BUS_DROP;
}

}  // namespace

// Null when the libraries are missing or the film can't be opened. The player is then destroyed
// here, along with whatever open() had built.
std::unique_ptr<video_player> play_by_gstreamer(const tool::string& address, tool::handle<video_link> link) {
    if (!is_there()) return nullptr;
    auto player = std::make_unique<gstreamer_player>(std::move(link));
    if (!player->open(address)) return nullptr;
    return player;
}

}  // namespace html::behavior

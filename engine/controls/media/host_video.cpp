/*
 * Takes decoded frames from native code through a table of C functions and shows them on the page.
 * The host calls begin_stream(), then push_frame() or push_region() as often as it likes, then
 * end_stream(); pushing outside a stream is refused. Each push converts the data into one bitmap
 * in the stream's format and copies that to the link's frame exchange. In the other direction
 * host_player turns the page's commands into calls of the host's playback control. The lock guards
 * format, bitmap and playback control, since the two sides use different threads.
 */
#include "controls/media/host_video.h"

#include "controls/media/video_control.h"
#include "graphics/decoded_image.h"

#include <cstring>

namespace html::behavior {

namespace {

// The cast must be from fom_asset_t, as this is the second base of host_video and its address may
// differ from the object's.
host_video& self(fom_asset_t* a) { return *static_cast<host_video*>(a); }

// A part of a frame whose rows a host may have further apart than they are long.
struct plane {
    // In bytes, except for the number of rows: how much of a row is picture, and how far it is
    // from one row's start to the next.
    size_t row, stride, rows;
};

// The whole picture, or brightness and colours one after the other.
std::vector<plane> planes_of(gool::video_format f, gool::size size, size_t stride) {
    const size_t width = size_t(size.width), height = size_t(size.height);
    // Colours are stored for pairs of pixels, and an odd last one still needs its own: a width of
    // 5 has 3 colour samples, not 2.
    const size_t half_width = (width + 1) / 2, half_height = (height + 1) / 2;
    switch (f) {
        case gool::video_format::yv12:
        case gool::video_format::i420: {
            // The host tells one stride, that of the brightness; each colour plane has half of it,
            // rounded up. With width 5 and stride 8, colour rows hold 3 bytes and lie 4 apart.
            const plane colors{half_width, (stride + 1) / 2, half_height};
            return {{width, stride, height}, colors, colors};
        }
        // Both colours alternate in one plane, so its rows hold two bytes per sample: 6 for a
        // width of 5.
        case gool::video_format::nv12: return {{width, stride, height}, {2 * half_width, stride, half_height}};
        case gool::video_format::yuy2: return {{4 * half_width, stride, height}};
        case gool::video_format::rgb24: return {{3 * width, stride, height}};
        case gool::video_format::rgb555:
        case gool::video_format::rgb565: return {{2 * width, stride, height}};
        default: return {{4 * width, stride, height}};
    }
}

// The frame without what lies between its rows. Empty when there aren't so many.
std::vector<tool::byte> packed(tool::bytes frame, const std::vector<plane>& planes) {
    std::vector<tool::byte> out;
    for (const plane& p : planes) {
        // The last row needs no gap after it. Two rows of 6 bytes at stride 8 fit in 14 bytes, not
        // 16.
        if (p.stride < p.row || frame.size() < p.stride * (p.rows - 1) + p.row) return {};
        for (size_t y = 0; y < p.rows; ++y) {
            const tool::byte* row = frame.data() + y * p.stride;
            out.insert(out.end(), row, row + p.row);
        }
        frame = frame.skip(std::min(frame.size(), p.stride * p.rows));
    }
    return out;
}

}  // namespace

// The asset's table is the first part of this larger one, so a host that knows the interface can
// read the rest from the same pointer. The order of the functions is fixed by the struct.
constexpr fenlow_video_destination_t host_video::operations_{
    {[](fom_asset_t* a) -> int32_t { return self(a).add_ref(); },
     [](fom_asset_t* a) -> int32_t { return self(a).release(); },
     [](fom_asset_t* a, const char* name, void** out) -> fenlow_bool {
         const std::string_view wanted = name ? name : "";
         // All three names get the same pointer, with a reference that the caller must release. A
         // null `out` merely asks whether the interface is there.
         if (wanted != FOM_ASSET_INTERFACE && wanted != FENLOW_VIDEO_INTERFACE &&
             wanted != FENLOW_FRAGMENTED_VIDEO_INTERFACE)
             return false;
         if (out) self(a).add_ref(), *out = a;
         return true;
     },
     [](fom_asset_t*) -> const fom_passport_t* { return nullptr; }},
    [](fom_asset_t* a) -> fenlow_bool { return self(a).is_connected(); },
    [](fom_asset_t* a, int32_t width, int32_t height, int32_t format, fom_asset_t* playback) -> fenlow_bool {
        return self(a).begin_stream({width, height}, format, playback);
    },
    [](fom_asset_t* a) -> fenlow_bool { return self(a).end_stream(); },
    [](fom_asset_t* a, const uint8_t* data, uint32_t size) -> fenlow_bool { return self(a).push_frame({data, size}); },
    [](fom_asset_t* a, const uint8_t* data, uint32_t size, int32_t stride) -> fenlow_bool {
        // In push_frame() 0 means that there are no gaps, so a host's 0 or negative stride must
        // not reach it. As 1 it is too short: for 100 pixels of rgb32, 1 < 400, and packed() gives
        // nothing.
        return self(a).push_frame({data, size}, std::max(stride, 1));
    },
    [](fom_asset_t* a, const uint8_t* data, uint32_t size, int32_t stride, void (*release)(const uint8_t*, void*),
       void* parameter) -> fenlow_bool {
        const bool is_taken = self(a).push_frame({data, size}, std::max(stride, 1));
        // The data has been converted by now, so the host may have it back at once. When the frame
        // is refused, release isn't called and the data stays with the host.
        if (is_taken && release) release(data, parameter);
        return is_taken;
    },
    [](fom_asset_t* a, const uint8_t* data, uint32_t size, int32_t x, int32_t y, int32_t width,
       int32_t height) -> fenlow_bool {
        // Keeps the rectangle's arithmetic within range; the wider type is there because INT32_MIN
        // has no positive counterpart in 32 bits. Such a region is ignored, and the answer only
        // tells whether the page still listens.
        if (width <= 0 || height <= 0 || std::abs(int64_t(x)) > INT32_MAX / 2 || std::abs(int64_t(y)) > INT32_MAX / 2 ||
            !gool::is_possible_size(width, height))
            return self(a).is_connected();
        return self(a).push_region({data, size}, gool::rect::at({x, y}, {width, height}));
    }};

host_video::host_video(tool::handle<video_link> link) : fom_asset_t{&operations_.asset}, link_(std::move(link)) {}
host_video::~host_video() {
    if (playback_) playback_->isa->release(playback_);
}

// The new control is retained before the lock and the old one, swapped into `playback`, released
// after it. A host's code that calls back from there would otherwise wait for this lock forever.
// Unknown formats count as rgb32, the one format whose bitmap has alpha.
bool host_video::begin_stream(gool::size size, int format, fom_asset_t* playback) {
    if (!is_connected() || !gool::is_possible_size(size.width, size.height)) return false;
    if (playback) playback->isa->add_ref(playback);
    {
        const std::lock_guard guard(lock_);
        const bool is_known = format >= FENLOW_VIDEO_YV12 && format <= FENLOW_VIDEO_BGR32;
        format_ = is_known ? gool::video_format(format) : gool::video_format::rgb32;
        frame_ = new gool::bitmap(size, format_ == gool::video_format::rgb32);
        std::swap(playback_, playback);
    }
    if (playback) playback->isa->release(playback);
    link_->post([](video_ctl& c) { c.started(); });
    return true;
}

bool host_video::end_stream() {
    const std::lock_guard guard(lock_);
    // Taking the bitmap away makes the end known once per stream, however often the host calls
    // this.
    if (std::exchange(frame_, nullptr)) link_->post([](video_ctl& c) { c.ended(true); });
    return true;
}

// False means that the page is gone or no stream is open. A frame that can't be converted isn't
// shown, yet the answer is true and the stream goes on.
bool host_video::push_frame(tool::bytes data, int stride) {
    const std::lock_guard guard(lock_);
    if (!is_connected() || !frame_) return false;
    const gool::size size = frame_->get_size();
    // Declared out here because `data` may point into it until the conversion is done.
    std::vector<tool::byte> rows;
    if (stride > 0) {
        const std::vector<plane> planes = planes_of(format_, size, size_t(stride));
        // Rows without gaps are converted where they lie. For rgb24 and width 100 a stride of 300
        // needs no copy, while 304 does.
        if (planes[0].stride != planes[0].row) {
            rows = packed(data, planes);
            data = {rows.data(), rows.size()};
        }
    }
    if (gool::convert_video_frame(format_, data, *frame_)) show(gool::rect::at({}, size));
    return true;
}

bool host_video::push_region(tool::bytes data, const gool::rect& where) {
    const std::lock_guard guard(lock_);
    if (!is_connected() || !frame_) return false;
    gool::bitmap part(where.size(), frame_->has_alpha());
    if (!gool::convert_video_frame(format_, data, part)) return true;
    if (format_ == gool::video_format::rgb32) part.premultiply_or_opaque();
    frame_->copy_from(where.origin(), part, gool::rect::at({}, where.size()));
    // Only what lies within the frame counts as changed: a region 20 wide at x = 90 of a frame 100
    // wide changes 10 columns.
    const gool::rect changed = where.intersect(gool::rect::at({}, frame_->get_size()));
    if (!changed.is_empty()) show(changed);
    return true;
}

// The caller holds the lock. The whole bitmap is copied even for a small region, because the
// buffer from begin() holds some older frame or nothing yet.
void host_video::show(const gool::rect& changed) {
    const tool::slice<uint32_t> pixels = frame_->pixels();
    std::memcpy(link_->frames.begin(frame_->get_size(), frame_->has_alpha()), pixels.data(), pixels.size() * 4);
    link_->frame_is_ready(changed);
}

// ---- The page's side

namespace {

class host_player final : public video_player {
public:
    explicit host_player(tool::handle<host_video> video) : video_(std::move(video)) {}
    ~host_player() override { unload(); }
    bool starts_itself() const override { return true; }
    void unload() override {
        video_->ask_host([](const operations& host, fom_asset_t* a) { host.unload(a); });
    }
    // Stays true without a playback control: a host that only sends frames can't be asked and
    // counts as playing.
    bool play() override {
        bool plays = true;
        video_->ask_host([&](const operations& host, fom_asset_t* a) { plays = host.play(a); });
        return plays;
    }
    void stop() override {
        video_->ask_host([](const operations& host, fom_asset_t* a) { host.stop(a); });
    }
    double duration() const override { return get(&operations::get_duration); }
    double position() const override { return get(&operations::get_position); }
    bool set_position(double seconds) override { return set(&operations::set_position, seconds); }
    double volume() const override { return get(&operations::get_volume); }
    bool set_volume(double volume) override { return set(&operations::set_volume, volume); }
    double balance() const override { return get(&operations::get_balance); }
    bool set_balance(double balance) override { return set(&operations::set_balance, balance); }

private:
    using operations = fenlow_video_playback_t;

    // The answer goes to `told` first, so a getter that fails gives 0 even if it has written
    // something.
    double get(fenlow_bool (*operations::*getter)(fom_asset_t*, double*)) const {
        double value = 0, told = 0;
        video_->ask_host([&](const operations& host, fom_asset_t* a) {
            if ((host.*getter)(a, &told)) value = told;
        });
        return value;
    }
    // True tells that there is a playback control, not that the host has obeyed.
    bool set(void (*operations::*setter)(fom_asset_t*, double), double value) {
        return video_->ask_host([&](const operations& host, fom_asset_t* a) { (host.*setter)(a, value); });
    }

    const tool::handle<host_video> video_;
};

}  // namespace

// Asks twice: first without the asset, whether anybody wants to send frames at all, then with it.
// A yes alone isn't enough the second time; the reference count must have grown, which shows that
// somebody has kept the asset.
bool offer_to_hosts(view& v, element& e, host_video& video) {
    const int before = video.ref_count();
    event_behavior offer(&e, &e, FENLOW_VIDEO_DESTINATION);
    const auto ask = [&] {
        return any_behavior(e.behaviors(), [&](ctl& c) {
            return c.subscription & unsigned(event_group::behavior) && c.handle_behavior_event(v, e, offer);
        });
    };
    if (!ask()) return false;
    // Converted to fom_asset_t before it becomes a number, since the receiver gets a bare address
    // and the cast may move it.
    offer.cause = reinterpret_cast<intptr_t>(static_cast<fom_asset_t*>(&video));
    return ask() && video.ref_count() > before;
}

std::unique_ptr<video_player> play_by_host(tool::handle<host_video> video) {
    return std::make_unique<host_player>(std::move(video));
}

}  // namespace html::behavior

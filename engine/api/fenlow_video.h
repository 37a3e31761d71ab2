// Films that the host decodes itself. A behavior of a <video> element hears the event FENLOW_VIDEO_DESTINATION; when it
// has handled that, it comes again, and its reason is the destination: an asset that takes the frames. Whoever wants it
// adds a reference, and handles the event again. From then on any thread may push frames.
#pragma once

#include "fenlow_assets.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    FENLOW_VIDEO_DESTINATION = 212,
    FENLOW_VIDEO_OFFER = 213,       // has a custom-video element offer its destination again
    FENLOW_VIDEO_FRAME_SHOWN = 216  // to the element's behaviors, before it shows a new frame
};

// What get_interface of a destination knows, beside FOM_ASSET_INTERFACE.
#define FENLOW_VIDEO_INTERFACE "destination.video.fenlow.api"
#define FENLOW_FRAGMENTED_VIDEO_INTERFACE "fragmented.destination.video.fenlow.api"

// The order of the bytes in a frame, whose rows go from the top down.
enum {
    FENLOW_VIDEO_YV12 = 1,
    FENLOW_VIDEO_I420 = 2,
    FENLOW_VIDEO_NV12 = 3,
    FENLOW_VIDEO_YUY2 = 4,
    FENLOW_VIDEO_RGB24 = 5,
    FENLOW_VIDEO_RGB555 = 6,
    FENLOW_VIDEO_RGB565 = 7,
    FENLOW_VIDEO_RGB32 = 8,  // with alpha
    FENLOW_VIDEO_BGR32 = 9
};

// The `isa` of a destination. All answer whether they have done it; frames that come before begin_stream, or when the
// element is gone, are refused.
struct fenlow_video_destination_t {
    struct fom_asset_class_t asset;
    fenlow_bool (*is_connected)(struct fom_asset_t*);
    // The playback control, or null, is asked when the page wants to play, stop or seek.
    fenlow_bool (*begin_stream)(struct fom_asset_t*, int32_t width, int32_t height, int32_t format,
                                struct fom_asset_t* playback_control);
    fenlow_bool (*end_stream)(struct fom_asset_t*);
    fenlow_bool (*push_frame)(struct fom_asset_t*, const uint8_t* data, uint32_t size);
    fenlow_bool (*push_frame_strided)(struct fom_asset_t*, const uint8_t* data, uint32_t size, int32_t stride);
    // The data stays as it is until `release` is called, perhaps at once.
    fenlow_bool (*push_frame_external)(struct fom_asset_t*, const uint8_t* data, uint32_t size, int32_t stride,
                                       void (*release)(const uint8_t* data, void* parameter), void* parameter);
    fenlow_bool (*push_frame_region)(struct fom_asset_t*, const uint8_t* data, uint32_t size, int32_t x, int32_t y,
                                     int32_t width, int32_t height);
};

// The `isa` of a playback control. It is called on the page's thread.
struct fenlow_video_playback_t {
    struct fom_asset_class_t asset;
    fenlow_bool (*play)(struct fom_asset_t*);
    void (*stop)(struct fom_asset_t*);
    void (*unload)(struct fom_asset_t*);
    fenlow_bool (*is_ended)(struct fom_asset_t*, fenlow_bool* out);
    fenlow_bool (*get_position)(struct fom_asset_t*, double* out);
    void (*set_position)(struct fom_asset_t*, double seconds);
    fenlow_bool (*get_duration)(struct fom_asset_t*, double* out);
    fenlow_bool (*get_volume)(struct fom_asset_t*, double* out);
    void (*set_volume)(struct fom_asset_t*, double);
    fenlow_bool (*get_balance)(struct fom_asset_t*, double* out);
    void (*set_balance)(struct fom_asset_t*, double);
};

#ifdef __cplusplus
}
#endif

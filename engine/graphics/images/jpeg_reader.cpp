/*
 * Reads JPEG files with libjpeg, either the size alone or the pixels, smaller if the budget names
 * a reduction. read_header() has to succeed before read_pixels(), and both work on one jpeg_file.
 * An error in the library jumps back into whichever of the two is running, which then answers
 * false.
 */
#include "foundation/late_libraries.h"
#include "graphics/images/image_readers.h"

#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

namespace gool {

namespace {

// It must not be moved or copied: info points to errors and progress, and client_data to the
// whole. The empty start of info lets the destructor run even if nothing was created.
struct jpeg_file {
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jpeg_progress_mgr progress{};
    std::jmp_buf escape;
    decoding_budget* budget = nullptr;
    int pass = 0;

    ~jpeg_file() { jpeg_destroy_decompress(&info); }
};

[[noreturn]] void leave(j_common_ptr info) { std::longjmp(static_cast<jpeg_file*>(info->client_data)->escape, 1); }
void say_nothing(j_common_ptr) {}

// A small file can ask for thousands of passes over a large picture.
void limit_passes(j_common_ptr info) {
    constexpr int most = 100;
    auto& file = *static_cast<jpeg_file*>(info->client_data);
    const jpeg_decompress_struct& picture = file.info;
    // The library calls this many times in a pass; only the first call pays. Of 50 million pixels,
    // an untouched budget of 2,000 million steps allows 40 passes.
    if (picture.input_scan_number == file.pass) return;
    file.pass = picture.input_scan_number;
    if (file.pass > most || !file.budget->take_steps(int64_t(picture.image_width) * picture.image_height)) leave(info);
}

// Errors jump out of the two functions below, so nothing in them has a destructor.

bool read_header(jpeg_file& file, const tool::byte* data, unsigned long size) {
    if (setjmp(file.escape)) return false;
    file.info.err = jpeg_std_error(&file.errors);
    file.errors.error_exit = leave;
    file.errors.output_message = say_nothing;
    // Creating the decompressor clears info except for err and client_data, so these are set
    // before it, and the memory limit and progress after it.
    file.info.client_data = &file;
    jpeg_create_decompress(&file.info);
    file.info.mem->max_memory_to_use = 1 << 30;  // a file of many passes is kept whole until the last one
    file.progress.progress_monitor = limit_passes;
    file.info.progress = &file.progress;
    jpeg_mem_src(&file.info, data, size);
    if (jpeg_read_header(&file.info, TRUE) != JPEG_HEADER_OK) return false;
    constexpr int smallest_part = 8;
    file.info.scale_num = 1;
    // A reduction of 8 or more makes 4000 by 3000 into 500 by 375. The output size is worked out
    // now because the caller needs it for the bitmap.
    file.info.scale_denom = unsigned(std::min(file.budget->reduction, smallest_part));
    jpeg_calc_output_dimensions(&file.info);
    return true;
}

bool read_pixels(jpeg_file& file, uint32_t* pixels) {
    // Set anew, as the frame that read_header() saved is gone.
    if (setjmp(file.escape)) return false;
    jpeg_decompress_struct& info = file.info;
    bool is_print = info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
    info.out_color_space = is_print ? JCS_CMYK : JCS_EXT_BGRA;
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
        uint32_t* row = pixels + size_t(info.output_scanline) * info.output_width;
        JSAMPROW target = reinterpret_cast<JSAMPROW>(row);
        jpeg_read_scanlines(&info, &target, 1);
        if (!is_print) continue;
        // The inks become light. Files of the usual programs have them inverted, and say so by their marker.
        for (JDIMENSION x = 0; x < info.output_width; ++x) {
            uint32_t flip = info.saw_Adobe_marker ? 0 : 255;
            auto ink = [&](int i) { return target[4 * x + JDIMENSION(i)] ^ flip; };
            // After the flip 255 means no ink. Values of 128 for a colour and for black give 128 *
            // 128 / 255 = 64. All three are worked out before row[x] overwrites the inks.
            uint32_t red = ink(0) * ink(3) / 255, green = ink(1) * ink(3) / 255, blue = ink(2) * ink(3) / 255;
            row[x] = 0xFF000000 | red << 16 | green << 8 | blue;
        }
    }
    jpeg_finish_decompress(&info);
    return true;
}

}  // namespace

static bool is_jpeg(tool::bytes data) {
    // The library is asked for last, so only for files that start like a JPEG, and before any call
    // into it.
    return data.size() >= 2 && data[0] == 0xFF && data[1] == 0xD8 && tool::has_library("jpeg");
}

std::optional<still_picture> find_still_jpeg(tool::bytes data) {
    if (!is_jpeg(data)) return {};
    decoding_budget budget;
    jpeg_file file;
    file.budget = &budget;
    if (!read_header(file, data.data(), data.size())) return {};
    return still_picture{{int(file.info.image_width), int(file.info.image_height)}, false, image::file_format::jpeg};
}

tool::handle<image> read_jpeg(tool::bytes data, decoding_budget& budget) {
    if (!is_jpeg(data)) return nullptr;
    jpeg_file file;
    file.budget = &budget;
    if (!read_header(file, data.data(), data.size())) return nullptr;
    // Paid for at full size, whatever the reduction.
    if (!budget.take_pixels(file.info.image_width, file.info.image_height)) return nullptr;
    tool::handle<bitmap> result = make_bitmap(file.info.output_width, file.info.output_height, false);
    return read_pixels(file, result->mutable_pixels()) ? result : nullptr;
}

}  // namespace gool

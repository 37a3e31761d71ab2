/*
 * Makes a small bitmap of an image file. A thumbnail from the desktop's cache is preferred if it
 * is large enough and carries the file's modification time; otherwise the file itself is decoded.
 * Whatever is larger than wanted is then averaged down. Nothing is written to the cache, and no
 * state is shared between calls.
 */
#include "platform/file_thumbnails.h"

#include "foundation/digests.h"
#include "foundation/encodings.h"
#include "foundation/file_names.h"
#include "foundation/system_environment.h"
#include "foundation/text_convert.h"
#include "foundation/url.h"
#include "graphics/decoded_image.h"

#include <sys/stat.h>

#include <filesystem>
#include <fstream>

namespace platform {

// Each pixel is the mean of those that it stands for.
tool::handle<gool::bitmap> shrink(const gool::bitmap& whole, int size) {
    const gool::size from = whole.get_size();
    const int longest = std::max(from.width, from.height);
    // The longer side gets the size: 400 x 300 for 100 becomes 100 x 75. A very thin picture keeps
    // at least one pixel: 1000 x 2 would otherwise have height 0.
    const gool::size to{std::max(1, from.width * size / longest), std::max(1, from.height * size / longest)};
    const tool::handle<gool::bitmap> small = new gool::bitmap(to, true);
    uint32_t* out = small->mutable_pixels();
    for (int y = 0; y < to.height; ++y) {
        // Each end is the next start, so no row is left out or counted twice: 5 rows for 2 pixels
        // are split into 0 to 1 and 2 to 4. Because the result is never larger than the source, no
        // part is empty, and the count below isn't 0.
        const int top = int(int64_t(y) * from.height / to.height),
                  bottom = int(int64_t(y + 1) * from.height / to.height);
        for (int x = 0; x < to.width; ++x) {
            const int left = int(int64_t(x) * from.width / to.width),
                      right = int(int64_t(x + 1) * from.width / to.width);
            uint64_t sums[4] = {};
            for (int row = top; row < bottom; ++row) {
                for (int column = left; column < right; ++column) {
                    for (int channel = 0; channel < 4; ++channel)
                        sums[channel] += whole.row(row)[column] >> 8 * channel & 0xFF;
                }
            }
            const uint64_t count = uint64_t(bottom - top) * uint64_t(right - left);
            uint32_t pixel = 0;
            for (int channel = 0; channel < 4; ++channel) pixel |= uint32_t(sums[channel] / count) << 8 * channel;
            *out++ = pixel;
        }
    }
    return small;
}

namespace {

namespace fs = std::filesystem;

std::string read_file(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return std::string((std::istreambuf_iterator<char>(file)), {});
}

tool::handle<gool::bitmap> decode(const std::string& bytes, const tool::string& path) {
    // Looks past blanks and a UTF-8 byte order mark for the first real character. An empty text,
    // as from a file that can't be read, ends here as well.
    const size_t start = bytes.find_first_not_of(" \t\r\n\xEF\xBB\xBF");
    if (start == bytes.npos || bytes[start] == '<') return nullptr;  // drawings belong to the thread of their view
    const auto image = gool::decode_image(bytes_of(tool::chars(bytes.data(), bytes.size())), path);
    return image ? image->get_bitmap(nullptr, image->get_natural_size()) : nullptr;
}

fs::path cache_folder() { return fs::path(tool::get_user_folder("XDG_CACHE_HOME", ".cache").c_str()) / "thumbnails"; }

// Its PNG says of which time the file was.
tool::handle<gool::bitmap> find_kept(const tool::string& path, int64_t time, int size) {
    const tool::string address = tool::url::path_to_file_url(tool::text_of_file_name(path));
    const std::string name = tool::md5_hex(tool::md5(bytes_of(address))).c_str() + std::string(".png");
    // The length of 13 includes the zero byte that a PNG text chunk has between key and value;
    // without it, the string would end before that byte.
    const std::string mark = std::string("Thumb::MTime\0", 13) + std::to_string(time);
    constexpr struct {
        const char* folder;
        int size;
    } kinds[] = {{"normal", 128}, {"large", 256}, {"x-large", 512}, {"xx-large", 1024}};
    for (const auto& kind : kinds) {
        // Goes upwards from the smallest that suffices: for 200 it begins with the folder of 256,
        // and above 1024 none is left.
        if (kind.size < size) continue;
        const std::string bytes = read_file(cache_folder() / kind.folder / name);
        // A missing thumbnail reads as empty, and fails here like one of another time.
        if (bytes.find(mark) == bytes.npos) continue;
        if (auto found = decode(bytes, path)) return found;
    }
    return nullptr;
}

}  // namespace

tool::handle<gool::bitmap> load_thumbnail(const tool::string& path, int size) {
    struct stat about{};
    // Folders, pipes and devices are turned away before anything is read from them.
    if (stat(path.c_str(), &about) || !S_ISREG(about.st_mode)) return nullptr;
    tool::handle<gool::bitmap> whole = find_kept(path, about.st_mtime, size);
    if (!whole) whole = decode(read_file(path.c_str()), path);
    if (!whole || !whole->is_valid()) return nullptr;
    // shrink() must not be called for a smaller picture, so that one is returned as it is.
    return std::max(whole->get_size().width, whole->get_size().height) > size ? shrink(*whole, size) : whole;
}

}  // namespace platform

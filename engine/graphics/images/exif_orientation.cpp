// Which way up a photograph is: in the camera's notes, a small file of tagged values inside the JPEG file.
#include "graphics/images/image_readers.h"

#include <bit>

namespace gool {

namespace {

// Reads numbers in either byte order from a directory of 12-byte entries. Offsets count from the
// start of the data given. The reading methods don't check bounds, so has must come first.
class tagged_values {
public:
    tagged_values(tool::bytes data, bool little_endian) : data_(data), little_endian_(little_endian) {}

    bool has(uint64_t offset, uint64_t length) const { return offset + length <= data_.size(); }
    uint32_t u16(size_t at) const { return number(at, 2); }
    uint32_t u32(size_t at) const { return number(at, 4); }

    // The orientation of this directory and those that it points to; −1 when none has one. Some point back to where
    // they come from.
    int find_orientation(uint32_t directory) {
        constexpr int most = 16;  // cameras write three
        // Directories already visited are skipped, which ends circles, and the limit keeps long
        // chains from nesting deeply.
        if (!has(directory, 2) || visited_.contains(directory) || visited_.size() == most) return -1;
        visited_.push(directory);
        size_t entry = directory + 2;
        // The count comes from the file, so the walk also stops at the first entry that doesn't
        // fit into the data.
        for (uint32_t count = u16(directory); count && has(entry, 12); --count, entry += 12) {
            uint32_t tag = u16(entry);
            int found = -1;
            if (tag == orientation)
                found = to_orientation(entry);
            else if (tag == camera_directory || tag == interoperability_directory)
                found = find_orientation(u32(entry + 8));
            if (found >= 0) return found;
        }
        return -1;
    }

private:
    enum { orientation = 0x0112, camera_directory = 0x8769, interoperability_directory = 0xA005 };

    uint32_t number(size_t at, int size) const {
        uint32_t n = 0;
        // Takes the most significant byte first, so little-endian data is read from its far end:
        // 12 01 becomes 0x0112.
        for (int i = 0; i < size; ++i) n = n << 8 | data_[at + size_t(little_endian_ ? size - 1 - i : i)];
        return n;
    }

    // Whatever the type: cameras write a short, some programs other numbers. −1 when there is no value to read.
    int to_orientation(size_t entry) const {
        // Bytes per value, by type number. Type 0 has none, which leads to a length of 0 and so to
        // −1 below.
        constexpr uint32_t sizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8};
        uint32_t type = u16(entry + 2), count = u32(entry + 4);
        if (type >= std::size(sizes) || count > 65536) return -1;
        uint64_t length = uint64_t(sizes[type]) * count;
        // Up to four bytes are stored in the entry itself, at offset 8; for longer values that
        // field holds their offset. One short is read in place, one fraction of eight bytes
        // elsewhere.
        size_t at = length > 4 ? u32(entry + 8) : entry + 8;
        if (!length || !has(at, length)) return -1;
        double n = value_at(at, type);
        // Numbers outside 0 to 8, and NaN, become 0. That still counts as found and ends the
        // search, unlike −1.
        return n >= 0 && n <= 8 ? int(n) : 0;
    }

    // Reads the first value only. A fraction with a zero denominator gives 0 instead of a division
    // by zero.
    double value_at(size_t at, uint32_t type) const {
        switch (type) {
            case 1: return data_[at];
            case 3: return u16(at);
            case 4: return u32(at);
            case 5: return u32(at + 4) ? double(u32(at)) / u32(at + 4) : 0;
            case 6: return static_cast<signed char>(data_[at]);
            case 8: return int16_t(u16(at));
            case 9: return int32_t(u32(at));
            case 10: return u32(at + 4) ? double(int32_t(u32(at))) / int32_t(u32(at + 4)) : 0;
            case 11: return std::bit_cast<float>(u32(at));
            case 12: {
                uint64_t low = u32(little_endian_ ? at : at + 4), high = u32(little_endian_ ? at + 4 : at);
                return std::bit_cast<double>(high << 32 | low);
            }
            default: return 0;
        }
    }

    tool::bytes data_;
    bool little_endian_;
    tool::array<uint32_t> visited_;
};

int read_camera_notes(tool::bytes segment) {
    constexpr size_t header = 6;  // "Exif" and two zeros
    // 14 bytes are the six of the header and the eight that begin the tagged values: byte order, a
    // fixed number and the offset of the first directory.
    if (segment.size() < 14 || !std::equal(segment.begin(), segment.begin() + 4, "Exif")) return -1;
    tagged_values values(segment.skip(header), segment[header] == 'I' && segment[header + 1] == 'I');
    uint32_t first = values.u32(4);
    // An offset below 8 would point into those first eight bytes.
    return first >= 8 ? values.find_orientation(first) : -1;
}

}  // namespace

// Walks the JPEG segments up to the first one with an orientation. The result is 0 when there is
// none, or when the data isn't a JPEG file.
int read_exif_orientation(tool::bytes data) {
    if (data.size() < 2 || data[0] != 0xFF || data[1] != 0xD8) return 0;
    size_t at = 2;
    while (true) {
        while (at < data.size() && data[at] != 0xFF) ++at;
        while (at < data.size() && data[at] == 0xFF) ++at;
        if (data.size() < at + 3) return 0;
        constexpr int end_of_image = 0xD9, start_of_scan = 0xDA, notes = 0xE1;
        int marker = data[at];
        size_t length = size_t(data[at + 1] << 8 | data[at + 2]);
        // The length includes its own two bytes, so less than 2 is broken, and at least 2 means
        // that the loop moves on. Nothing is looked for after the start of the scan, where
        // compressed data begins.
        if (length < 2 || data.size() - at - 1 < length || marker == end_of_image || marker == start_of_scan) return 0;
        if (marker == notes) {
            // Other data can use the same marker, so −1 means to go on with the next segment.
            int found = read_camera_notes({data.data() + at + 3, length - 2});
            if (found >= 0) return found;
        }
        at += 1 + length;
    }
}

}  // namespace gool

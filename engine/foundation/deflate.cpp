#include "foundation/deflate.h"

#include "foundation/patience.h"

#include <zlib.h>
#include <climits>

namespace tool {

bool zlib_stream_transform(zlib_mode mode, bytes data, zlib_header header, array<byte>& out, size_t limit) {
    const bool inflates = mode == zlib_mode::inflate;
    const int window_bits = header == zlib_header::none ? -15 : header == zlib_header::zlib ? 15 : 31;
    z_stream z{};
    int state = inflates ? inflateInit2(&z, window_bits)
                         : deflateInit2(&z, Z_DEFAULT_COMPRESSION, Z_DEFLATED, window_bits, 8, Z_DEFAULT_STRATEGY);
    if (state != Z_OK) return false;
    z.next_in = const_cast<byte*>(data.data());
    size_t left = data.length(), used = 0;
    out.clear();
    while (state == Z_OK && used <= limit && !patience::is_over_by_now()) {
        if (!z.avail_in) left -= z.avail_in = uInt(std::min<size_t>(left, UINT_MAX));
        if (used == size_t(out.size())) {
            size_t more = std::max(used / 2, std::min(data.length() * 4, size_t(1) << 20) + 64);
            out.resize(int(std::min(used + more, limit + 1)));
        }
        uInt room = uInt(size_t(out.size()) - used);
        z.next_out = out.data() + used;
        z.avail_out = room;
        state = inflates ? inflate(&z, Z_NO_FLUSH) : deflate(&z, left ? Z_NO_FLUSH : Z_FINISH);
        used += room - z.avail_out;
    }
    inflates ? inflateEnd(&z) : deflateEnd(&z);
    out.resize(int(used));
    return state == Z_STREAM_END && used <= limit;
}

bool gunzip_all(bytes data, array<byte>& out) {
    out.clear();
    if (data.is_empty() || zlib_stream_transform(zlib_mode::inflate, data, zlib_header::gzip, out)) return true;
    out.release();
    return false;
}

}  // namespace tool

/*
 * Replaces Skia's routine that blends a colour through an 8-bit mask onto 32-bit pixels.
 * copy_letters_by_eights keeps the former routine in copy_others and installs copy_letter, which
 * sends opaque colours to copy_columns in strips of up to eight columns, and translucent colours
 * and narrow remainders to copy_others. Without AVX2 or x86-64 nothing changes.
 */
#include "graphics/skia/letter_copying.h"

#include "include/core/SkColor.h"
#include "src/core/SkBlitMask.h"

#include <algorithm>
#include <cstring>
#include <utility>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace xskia {

#ifdef __x86_64__

namespace {

decltype(SkOpts::blit_mask_d32_a8) copy_others;

__m128i* four_at(SkPMColor* pixels) { return reinterpret_cast<__m128i*>(pixels); }

__m128i read_coverage(const SkAlpha* of_four) {
    int all;
    std::memcpy(&all, of_four, sizeof all);
    return _mm_cvtsi32_si128(all);
}

// Four to eight pixels of each row: the first four, and the last four, which may be some of the same.
__attribute__((target("avx2"))) void copy_columns(SkPMColor* to, size_t to_row, const SkAlpha* mask, size_t mask_row,
                                                  SkColor color, int width, int height) {
    const __m256i zero = _mm256_setzero_si256(), one = _mm256_set1_epi16(1), whole = _mm256_set1_epi16(256);
    const __m256i ink = _mm256_unpacklo_epi8(_mm256_set1_epi32(int(color)), zero);
    const __m256i to_channels = _mm256_broadcastsi128_si256(_mm_setr_epi32(0, 0x04040404, 0x08080808, 0x0C0C0C0C));
    const auto mix = [&](__m256i cover, __m256i ground) __attribute__((target("avx2"))) {
        // Adding one to the coverage and shifting by 8 makes both ends exact: 255 gives the ink
        // alone, 0 the ground alone. Coverage 128 with ink 200 and ground 100 gives 100 + 50 =
        // 150.
        const __m256i above = _mm256_mullo_epi16(ink, _mm256_add_epi16(cover, one));
        const __m256i below = _mm256_mullo_epi16(ground, _mm256_sub_epi16(whole, cover));
        return _mm256_add_epi16(_mm256_srli_epi16(above, 8), _mm256_srli_epi16(below, 8));
    };
    const int last = width - 4;
    for (; height--; to = reinterpret_cast<SkPMColor*>(reinterpret_cast<char*>(to) + to_row), mask += mask_row) {
        const __m128i coverage = _mm_unpacklo_epi32(read_coverage(mask), read_coverage(mask + last));
        const __m256i cover = _mm256_shuffle_epi8(_mm256_cvtepu8_epi32(coverage), to_channels);
        // Both halves are read before either is stored. At width 6, last is 2 and columns 2 and 3
        // are in both, so they get the same result twice instead of being blended twice.
        const __m256i ground = _mm256_set_m128i(_mm_loadu_si128(four_at(to + last)), _mm_loadu_si128(four_at(to)));
        const __m256i mixed =
            _mm256_packus_epi16(mix(_mm256_unpacklo_epi8(cover, zero), _mm256_unpacklo_epi8(ground, zero)),
                                mix(_mm256_unpackhi_epi8(cover, zero), _mm256_unpackhi_epi8(ground, zero)));
        _mm_storeu_si128(four_at(to), _mm256_castsi256_si128(mixed));
        _mm_storeu_si128(four_at(to + last), _mm256_extracti128_si256(mixed, 1));
    }
}

void copy_letter(SkPMColor* to, size_t to_row, const SkAlpha* mask, size_t mask_row, SkColor color, int width,
                 int height) {
    int x = 0;
    // A width of 13 takes strips of 8 and 5; of 11, a strip of 8 and leaves 3 to copy_others.
    for (; SkColorGetA(color) == 255 && width - x >= 4; x += 8)
        copy_columns(to + x, to_row, mask + x, mask_row, color, std::min(width - x, 8), height);
    if (x < width) copy_others(to + x, to_row, mask + x, mask_row, color, width - x, height);
}

}  // namespace

void copy_letters_by_eights() {
    // A second exchange would store copy_letter as its own fallback, and it would call itself
    // without end.
    if (copy_others || !__builtin_cpu_supports("avx2")) return;
    copy_others = std::exchange(SkOpts::blit_mask_d32_a8, copy_letter);
}

#else

void copy_letters_by_eights() {}

#endif

}  // namespace xskia

// Free pages far from the end of the file, for a copy of what leads to all others. Where there are none, small objects
// move to the end.
#include "storage/database.h"

#include <algorithm>

namespace storage {

uint32_t dbEngine::find_early_room(uint32_t size) {
    const auto find = [&] {
        const std::optional<uint32_t> start = find_free(size / quantum, quanta_of_a_page);
        return start && *start + size / quantum <= early_end() / quantum ? *start * quantum : 0;
    };
    if (const uint32_t found = find()) return found;
    uint32_t start;
    do {
        start = find_movable(size);
        if (!start) return 0;
    } while (own_bitmap_pages(start / quantum, size / quantum));  // one of them may have come to lie there
    clear(start, size);
    commit();
    return find();
}

// The first pages where all that lies there can move; 0 for none.
uint32_t dbEngine::find_movable(uint32_t size) const {
    const uint32_t end = std::min(early_end(), 32u << 20);  // to look further would take seconds
    struct piece {
        uint32_t place, end;
    };
    std::vector<piece> staying;
    for (const uint32_t index : {working().index, working().shadow_index})
        staying.push_back({index, index + working().index_size * 4});
    for (oid o = first_bitmap; o < working().index_used; ++o) {
        const uint32_t e = entry(o), place = place_of(e);
        if (e && !(e & is_free) && place < end && !can_move(o))
            staying.push_back({place, place + find_size(e).value_or(quantum)});
    }
    std::ranges::sort(staying, {}, &piece::place);
    uint32_t start = page_size;
    for (const piece& p : staying) {
        if (p.place >= start + size) break;
        start = std::max(start, (p.end + page_size - 1) / page_size * page_size);
    }
    return start + size <= end ? start : 0;
}

bool dbEngine::can_move(oid o) const {
    constexpr uint32_t largest = 1 << 16;
    return has(o) && find_size(entry(o)).value_or(UINT32_MAX) <= largest;
}

void dbEngine::clear(uint32_t start, uint32_t size) {
    std::vector<uint32_t> gaps;  // nothing moves into these
    for (uint32_t at = start / quantum; at < (start + size) / quantum; ++at) {
        if (is_marked(at)) continue;
        gaps.push_back(at);
        mark(at, 1, true);
    }
    for (oid o = first_object; o < working().index_used; ++o) {
        const uint32_t place = place_of(entry(o));
        if (place < start + size && can_move(o) && place + *find_size(entry(o)) > start) store(o, load(o).content());
    }
    for (const uint32_t gap : gaps) mark(gap, 1, false);
}

}  // namespace storage

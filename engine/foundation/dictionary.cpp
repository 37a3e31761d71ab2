#include "foundation/dictionary.h"

namespace tool {

void hash_index::add(uint32_t hash, int item) {
    if ((used_ + 1) * 4 > slots_.size() * 3) {
        array<slot> old = std::move(slots_);
        slots_ = {};
        slots_.resize(std::max(16, old.size() * 2));
        used_ = 0;
        for (const slot& s : old) {
            if (s.item != empty) add(s.hash, s.item);
        }
    }
    uint32_t at = hash & mask();
    while (slots_[int(at)].item != empty) at = (at + 1) & mask();
    slots_[int(at)] = {hash, item};
    ++used_;
}

}  // namespace tool

#include "platform/exchange/exchange_data.h"

#include <algorithm>

namespace wing {

bool exchange_data::has(data_kind kind) const { return std::ranges::count(entries_, kind, &entry::kind); }

std::vector<data_kind> exchange_data::kinds() const {
    std::vector<data_kind> all;
    for (const entry& e : entries_) all.push_back(e.kind);
    return all;
}

tool::bytes exchange_data::get(data_kind kind) {
    auto known = std::ranges::find(entries_, kind, &entry::kind);
    if (known == entries_.end()) return {};
    if (known->bytes.is_empty() && is_remote()) known->bytes = fetch(kind);
    return known->bytes;
}

void exchange_data::set(data_kind kind, tool::array<tool::byte> bytes) {
    auto known = std::ranges::find(entries_, kind, &entry::kind);
    if (known == entries_.end()) known = entries_.insert(known, {kind, {}});
    known->bytes = std::move(bytes);
}

}  // namespace wing

/*
 * Serves resources straight from a packed archive. Parsing copies out the two tables and checks
 * each item's record once, so later reads use offsets and sizes unchecked. A path is normalized
 * and walked through the tree to an item number, whose bytes are a view of the archive or, if
 * compressed, a copy expanded on first request. Only that expansion is locked: parse swaps the
 * tables unlocked and must finish before other threads read.
 */
#include "foundation/resource_archive.h"

#include "foundation/lzf.h"

#include <bit>
#include <climits>

namespace tool {

static_assert(std::endian::native == std::endian::little, "archives are read as they lie");

ustring normalize_path(wchars path) {
    array<wchars> kept;
    wchars segment, slash = u"/";
    for (tokens<char16_t> segments(path, slash); segments.next(segment);) {
        if (equals_ascii(segment, ".")) continue;
        // "a/b/../c" becomes "a/c"; a ".." with nothing before it to cancel is kept.
        if (equals_ascii(segment, "..") && !kept.is_empty())
            kept.pop();
        else
            kept.push(segment);
    }
    ustring joined;
    for (int i = 0; i < kept.size(); ++i) {
        if (i) joined += u'/';
        joined += kept[i];
    }
    // The tokens give no piece after a slash at the end, so it is put back here.
    if (path.ends_with(slash)) joined += u'/';
    return joined;
}

namespace {

// Takes a count and that many records off the front; false when they don't all lie there.
template <class Record>
bool read_table(bytes& from, array<Record>& records) {
    uint32_t count;
    if (from.length() < sizeof count) return false;
    std::memcpy(&count, from.data(), sizeof count);
    from = from.skip(sizeof count);
    // Checked before the resize, so a damaged count can't ask for huge room: 20 bytes left hold
    // two nodes of 8, and a count of 3 fails.
    if (count > from.length() / sizeof(Record)) return false;
    records.resize(int(count));
    if (count) std::memcpy(records.data(), from.data(), count * sizeof(Record));
    from = from.skip(count * sizeof(Record));
    return true;
}

}  // namespace

bool qar::parse(bytes archive) {
    static constexpr byte magic[] = {'Q', 'A', 'r', 0};
    archive_ = archive;
    bytes rest = archive.skip(sizeof magic);
    bool is_whole = archive.starts_with(magic) && archive.length() <= UINT32_MAX && read_table(rest, nodes_) &&
                    read_table(rest, items_);
    if (!is_whole) {
        nodes_.clear();
        items_.clear();
    }
    for (item& i : items_) {
        // A wrong record costs its own item only.
        bool lies_inside = i.offset <= archive.length() && i.stored_size <= archive.length() - i.offset;
        // More than LZF can make of the stored bytes is refused before anybody makes room for it;
        // array sizes are int, hence INT_MAX.
        uint64_t possible = std::min<uint64_t>(i.stored_size * uint64_t(lzf::max_ratio), INT_MAX);
        if (!lies_inside || i.expanded_size > possible) i = {};
    }
    expanded_.release();
    expanded_.resize(items_.size());
    return is_whole;
}

// Past its end the name yields 0, which matches only a closing node. Only the name is lowered, so
// the tree must hold lower case.
int qar::find_name(wchars name) const {
    size_t at = 0, next = 0;
    // No search in a tree meets a node twice; damaged links may lead in a circle.
    for (int steps = nodes_.size(); steps && at < size_t(nodes_.size()); --steps) {
        char32_t wanted = next < name.length() ? uchar::to_lower(name[next]) : 0;
        const node& n = nodes_[int(at)];
        if (wanted != n.character) {
            at = wanted < n.character ? n.lower : n.higher;
        } else {
            if (!wanted) return n.equal <= items_.size() ? n.equal : 0;
            at = n.equal;
            ++next;
        }
    }
    return 0;
}

bytes qar::get_item(wchars name) {
    ustring path = normalize_path(name);
    wchars digits = path.to_slice();
    if (digits.pop_front() == u'#') {
        digits = digits.trim_left();
        if (!digits.is_empty() && std::all_of(digits.begin(), digits.end(), uchar::is_digit)) {
            int64_t index = 0;
            // Stopping at INT_MAX keeps long numbers from overflowing; no item has that index, so
            // they find nothing.
            for (char16_t c : digits) index = std::min<int64_t>(index * 10 + (c - '0'), INT_MAX);
            return get_item_by_index(int(index));
        }
    }
    return get_item_by_index(find_name(path) - 1);
}

bytes qar::get_item_by_index(int index) {
    if (index < 0 || index >= items_.size()) return {};
    const item& i = items_[index];
    bytes stored(archive_.data() + i.offset, i.stored_size);
    if (!i.expanded_size) return stored;
    std::lock_guard guard(expanding_);
    array<byte>& content = expanded_[index];
    if (content.is_empty()) {
        content.resize(int(i.expanded_size));
        // After a failure the room is let go, so the caller gets no bytes and the next call tries
        // again.
        if (lzf::decompress(stored, {content.data(), i.expanded_size}) != i.expanded_size) content.release();
    }
    return content;
}

}  // namespace tool

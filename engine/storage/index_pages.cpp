/*
 * Lays out the sorted keys and the numbers that belong to them in one block of memory, finds
 * places among them by halving, and changes them. Adding a key of fixed size shifts the two rows
 * in place; the other changes take an item_copy, alter its list and let assign write the page
 * anew. The block holds the whole content, so two views of the same memory see each other's
 * changes. Where insert or assign finds no room, split tells the caller how to share the items out
 * over two pages.
 */
#include "storage/index_pages.h"

#include <algorithm>

namespace storage {

namespace {

template <class T>
int compare(tool::bytes a, tool::bytes b) {
    T x, y;
    std::memcpy(&x, a.data(), sizeof x);
    std::memcpy(&y, b.data(), sizeof y);
    // A plain x - y could overflow, as it would for -2147483648 and 1 in 32 bits.
    return (x > y) - (x < y);
}

constexpr size_t fixed_size(value_kind k) {
    switch (k) {
        case value_kind::text:
        // 0 stands for keys with a length of their own, and makes index_page use the layout with
        // heads.
        case value_kind::bytes: return 0;
        case value_kind::boolean: return 1;
        case value_kind::date:
        case value_kind::real:
        case value_kind::big_integer: return 8;
        default: return 4;
    }
}

[[noreturn]] void refuse() { throw dbException(dbException::damaged, "Bad object descriptor"); }

}  // namespace

int compare_keys(value_kind kind, tool::bytes a, tool::bytes b) {
    switch (kind) {
        case value_kind::boolean: return compare<int8_t>(a, b);
        case value_kind::integer: return compare<int32_t>(a, b);
        case value_kind::date:
        case value_kind::big_integer: return compare<int64_t>(a, b);
        case value_kind::real: return compare<double>(a, b);
        case value_kind::text:
        case value_kind::bytes: {
            const auto shared = std::min(a.size(), b.size());
            const int difference = shared ? std::memcmp(a.data(), b.data(), shared) : 0;
            // When one is the beginning of the other, the shorter one comes first: "ab" lies
            // before "abc".
            return difference ? difference : (a.size() > b.size()) - (a.size() < b.size());
        }
        default: return compare<uint32_t>(a, b);
    }
}

index_page::index_page(tool::byte* memory, value_kind keys, bool is_leaf)
    : memory_(memory), keys_(keys), key_size_(fixed_size(keys)), is_leaf_(is_leaf) {
    const size_t least = key_size_ ? key_size_ + 4 : text_head;
    // The count is bounded first, which keeps the conversion to int and the product small.
    // key_size_ is added on the right since `least` counts a key for the last item above the
    // leaves, which has none. How long text keys are isn't looked at here: key() checks that when
    // it reads one.
    if (word(0) > room || least * size_t(item_count()) > room + key_size_) refuse();
}

uint32_t index_page::word(size_t place) const {
    uint32_t found;
    std::memcpy(&found, memory_ + place, sizeof found);
    return found;
}
void index_page::set_word(size_t place, uint32_t w) { std::memcpy(memory_ + place, &w, sizeof w); }

// ---- Two words come first: the number of keys, and the size of all that have none of their own kind's. Keys of one
// size lie in a row, and their items in another one that begins at the page's end. Others have heads, with item, length
// and place, and their bytes lie at the end.

tool::bytes index_page::key(int i) const {
    if (key_size_) return {memory_ + head + key_size_ * size_t(i), key_size_};
    // Both halves share one word: a key of 5 bytes at place 100 is 100 << 16 | 5 = 6553605. The
    // place counts from behind the two words of the page's head.
    const uint32_t place_and_length = word(head + text_head * size_t(i) + 4);
    const size_t place = place_and_length >> 16, length = place_and_length & 0xFFFF;
    if (place + length > room) refuse();
    return {memory_ + head + place, length};
}

size_t index_page::place_of_item(int i) const {
    // With fixed sizes, item 0 takes the last four bytes of the page and item 1 the four before
    // them, so the items grow down towards the keys.
    return key_size_ ? page_size - 4 - 4 * size_t(i) : head + text_head * size_t(i);
}
oid index_page::item(int i) const { return word(place_of_item(i)); }
void index_page::set_item(int i, oid o) { set_word(place_of_item(i), o); }

item_copy::item_copy(const index_page& page) {
    // The keys in `items` point into this copy, not into the page, so the page can be overwritten
    // while they are in use. They last no longer than this object.
    std::memcpy(memory_, page.memory_, page_size);
    const index_page copy(memory_, page.keys_, page.is_leaf_);
    items.reserve(size_t(copy.item_count()) + 1);
    for (int i = 0; i < copy.item_count(); ++i)
        items.push_back({i < copy.count() ? copy.key(i) : tool::bytes(), copy.item(i)});
}

// With the keys 3, 5, 5, 8 and 5 wanted, this looks at places 2, 1 and 0 and gives 1, where
// upper_bound gives 3. When no key is high enough the result is count(), which above the leaves is
// the place of the last child.
int index_page::lower_bound(tool::bytes wanted) const {
    int first = 0;
    for (int rest = count(); rest > 0;) {
        const int half = rest / 2;
        if (compare_keys(keys_, key(first + half), wanted) < 0) {
            first += half + 1;
            rest -= half + 1;
        } else {
            rest = half;
        }
    }
    return first;
}

int index_page::upper_bound(tool::bytes wanted) const {
    int first = 0;
    for (int rest = count(); rest > 0;) {
        const int half = rest / 2;
        if (compare_keys(keys_, key(first + half), wanted) <= 0) {
            first += half + 1;
            rest -= half + 1;
        } else {
            rest = half;
        }
    }
    return first;
}

// ---- Changes

size_t index_page::used() const {
    // Three children with keys of 4 bytes take 8 * 3 - 4 = 20 bytes: three items, but two keys.
    if (key_size_) return (key_size_ + 4) * size_t(item_count()) - (is_leaf_ ? 0 : key_size_);
    size_t size = text_head * size_t(item_count());
    for (int i = 0; i < count(); ++i) size += key(i).size();
    return size;
}

size_t index_page::used(std::span<const index_item> items) const {
    size_t size = 0;
    for (const index_item& i : items) size += key_size_ ? key_size_ + 4 : text_head + i.key.size();
    // The last one above the leaves has no key, whatever it brings along.
    if (!is_leaf_ && !items.empty()) size -= key_size_ ? key_size_ : items.back().key.size();
    return size;
}

bool index_page::insert(int at, const index_item& added) {
    if (!key_size_) {
        // A longer or shorter key shifts the bytes of others, so the whole page is written anew.
        item_copy all(*this);
        all.items.insert(all.items.begin() + at, added);
        return assign(all.items);
    }
    if (used() + key_size_ + 4 > room) return false;
    tool::byte* const key = memory_ + head + key_size_ * size_t(at);
    std::memmove(key + key_size_, key, key_size_ * size_t(count() - at));
    std::memcpy(key, added.key.data(), key_size_);
    tool::byte* const last = memory_ + place_of_item(item_count() - 1);
    // The items lie in reverse, so those from `at` on begin at the address of the last one and
    // move down by one item. This has to come before the count is raised, as item_count() is taken
    // from it.
    std::memmove(last - 4, last, 4 * size_t(item_count() - at));
    set_word(0, word(0) + 1);
    set_item(at, added.item);
    return true;
}

void index_page::remove(int at) {
    // Above the leaves, a child goes together with its key. If it was the last child, the one
    // before becomes the last, and assign drops that one's key.
    item_copy all(*this);
    all.items.erase(all.items.begin() + at);
    assign(all.items);
}

bool index_page::set_key(int at, tool::bytes key) {
    item_copy all(*this);
    all.items[size_t(at)].key = key;
    return assign(all.items);
}

bool index_page::assign(std::span<const index_item> items) {
    // Checked before the first write, so a refusal leaves the page as it was.
    if (used(items) > room) return false;
    const size_t keys = items.size() - !is_leaf_;
    set_word(0, uint32_t(keys));
    set_word(4, 0);
    size_t end = room;
    for (size_t i = 0; i < items.size(); ++i) {
        set_item(int(i), items[i].item);
        if (i == keys) break;
        const tool::bytes key = items[i].key;
        size_t place = key_size_ * i;
        if (!key_size_) {
            // Keys are stacked down from the end: "abc" and then "de" lie at room - 3 and room -
            // 5, and word 4 becomes 5.
            place = end -= key.size();
            set_word(head + text_head * i + 4, uint32_t(place << 16 | key.size()));
        }
        std::memcpy(memory_ + head + place, key.data(), key.size());
    }
    if (!key_size_) set_word(4, uint32_t(room - end));
    return true;
}

size_t index_page::split(std::span<const index_item> items, size_t latest) const {
    if (key_size_) return (items.size() - 1) / 2;
    // Where both are filled most evenly. When two places are equal, the later one for those that come in their order:
    // pages for the longest keys have no more than two children, and would else make a chain.
    const bool is_late = 2 * latest + !is_leaf_ >= items.size();  // above the leaves, two children are new
    size_t best = 1, least = SIZE_MAX;
    for (size_t lower = 1; lower < items.size(); ++lower) {
        // Three children with keys of equal length differ by the same amount for `lower` 1 and 2.
        // If the one added is at 1, 2 * 1 + 1 >= 3 makes it late, and 2 is taken.
        const size_t a = used(items.first(lower)), b = used(items.subspan(lower));
        const size_t difference = a > b ? a - b : b - a;
        if (difference < least || (is_late && difference == least)) best = lower, least = difference;
    }
    return best;
}

}  // namespace storage

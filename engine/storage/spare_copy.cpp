// A second copy of the header and of what leads to many others. It lies behind the end of a closed database until the
// next change, so that a page which the disk has lost doesn't take along what lies elsewhere.
#include "storage/database.h"

#include <algorithm>
#include <cstring>

namespace storage {

namespace {

constexpr uint32_t longest = 8 << 20;  // of such a copy

struct copy_head {
    char name[12] = "spare copy\n";
    uint32_t size = 0;  // of all that follows
    uint64_t checksum = 0;
    file_header header{};
    uint32_t unused = 0;
};
struct item_head {
    oid which;
    uint32_t size;
};

uint64_t checksum_of(tool::bytes content) {
    uint64_t sum = 14695981039346656037u;  // FNV-1a
    for (const tool::byte b : content) sum = (sum ^ b) * 1099511628211u;
    return sum;
}

uint32_t whole_pages(size_t size) { return uint32_t((size + page_size - 1) / page_size * page_size); }

void append(std::vector<tool::byte>& out, const void* bytes, size_t size) {
    out.insert(out.end(), static_cast<const tool::byte*>(bytes), static_cast<const tool::byte*>(bytes) + size);
}

// Whether the disk has lost pages of it, and nothing else is different.
bool has_lost_pages(tool::bytes now, tool::bytes good, uint32_t place) {
    bool has_lost = false;
    for (size_t at = 0; at < good.size();) {
        const size_t part = std::min(good.size() - at, page_size - (place + at) % page_size);
        if (std::memcmp(now.data() + at, good.data() + at, part) != 0) {
            if (std::any_of(now.data() + at, now.data() + at + part, [](tool::byte b) { return b != 0; })) return false;
            has_lost = true;
        }
        at += part;
    }
    return has_lost;
}

}  // namespace

void dbEngine::write_spare_copy(std::span<const oid> leading) {
    std::vector<tool::byte> all(sizeof(copy_head));
    for (const oid o : leading) {
        const uint32_t e = o < working().index_used ? entry(o) : 0;
        const auto size = e && !(e & is_free) ? find_size(e) : std::nullopt;
        if (!size || all.size() + *size > longest) continue;
        const item_head item{o, *size};
        append(all, &item, sizeof item);
        all.resize(all.size() + *size);
        cache_->read(place_of(e), all.data() + all.size() - *size, *size);
    }
    copy_head head{.size = uint32_t(all.size() - sizeof head), .header = header_};
    head.checksum = checksum_of({all.data() + sizeof head, head.size});
    std::memcpy(all.data(), &head, sizeof head);
    all.resize(whole_pages(all.size()));
    const uint64_t start = whole_pages(committed().file_size);
    if (start + all.size() > UINT32_MAX) return;
    // The first page comes last. Without room for the others, an older copy mustn't stay, either.
    bool is_written = true;
    for (size_t at = all.size() - page_size; at > 0 && is_written; at -= page_size)
        is_written = file_->write_page(uint32_t(start + at), all.data() + at);
    if (!is_written) std::fill_n(all.begin(), page_size, tool::byte());
    file_->write_page(uint32_t(start), all.data());
}

// The content behind its head; nothing when there is none, or it is damaged itself.
std::vector<tool::byte> dbEngine::read_spare_copy(uint32_t place, file_header& header) const {
    tool::byte page[page_size];
    copy_head head;
    if (file_->read_page(place, page) != int(page_size)) return {};
    std::memcpy(&head, page, sizeof head);
    if (std::memcmp(head.name, copy_head().name, sizeof head.name) != 0 || head.size > longest) return {};
    std::vector<tool::byte> all(page, page + page_size);
    while (all.size() < sizeof head + head.size) {
        if (file_->read_page(place + uint32_t(all.size()), page) != int(page_size)) return {};
        append(all, page, page_size);
    }
    all.erase(all.begin(), all.begin() + sizeof head);
    all.resize(head.size);
    if (checksum_of({all.data(), all.size()}) != head.checksum) return {};
    header = head.header;
    return all;
}

// The copy is the last thing in the file.
bool dbEngine::find_lost_header() {
    tool::byte page[page_size];
    uint32_t end = 0;
    for (uint32_t step = 1u << 31; step >= page_size; step /= 2) {
        if (file_->read_page(end + step - page_size, page) > 0) end += step;
    }
    for (uint32_t place = end; place > 0 && end - place < longest;) {
        place -= page_size;
        file_header found;
        if (read_spare_copy(place, found).empty() ||
            place != whole_pages(found.roots[found.current_root & 1].file_size))
            continue;
        header_ = found;
        return true;
    }
    return false;
}

void dbEngine::mend_from_spare_copy() {
    file_header known;
    const std::vector<tool::byte> all = read_spare_copy(whole_pages(committed().file_size), known);
    if (all.empty() || known.current_root != header_.current_root ||
        std::memcmp(&known.roots[known.current_root], &committed(), sizeof committed()) != 0)
        return;
    for (size_t at = 0; at + sizeof(item_head) <= all.size();) {
        item_head item;
        std::memcpy(&item, all.data() + at, sizeof item);
        at += sizeof item;
        const tool::bytes good(all.data() + at, item.size);
        at += item.size;
        const uint32_t e = item.which < working().index_used ? entry(item.which) : 0, place = place_of(e);
        if (!e || e & is_free || uint64_t(place) + item.size > committed().file_size) continue;
        std::vector<tool::byte> now(item.size);
        cache_->read(place, now.data(), now.size());
        if (has_lost_pages({now.data(), now.size()}, good, place)) cache_->write(place, good);
    }
}

}  // namespace storage

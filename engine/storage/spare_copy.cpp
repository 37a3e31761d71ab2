// Second copies of the header and of what leads to many others, so that a page which the disk has lost doesn't take
// along what lies elsewhere. One lies behind the end of a closed database, the other one in free space before, both
// until the next change.
#include "storage/database.h"

#include <algorithm>
#include <cstring>

namespace storage {

namespace {

constexpr uint32_t longest = 8 << 20;  // of such a copy
constexpr oid the_index = 0;           // among its items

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

// Whether the disk has lost some of it, which then is zeros, and nothing else is different.
bool has_lost_some(tool::bytes now, tool::bytes good) {
    bool has_lost = false;
    for (size_t i = 0; i < good.size(); ++i) {
        if (now[i] == good[i]) continue;
        if (now[i] != 0) return false;
        has_lost = true;
    }
    return has_lost;
}

}  // namespace

std::vector<tool::byte> dbEngine::make_spare_copy(std::span<const oid> leading, bool has_index) const {
    std::vector<tool::byte> all(sizeof(copy_head));
    const auto add = [&](oid which, uint32_t place, uint32_t size) {
        if (all.size() + size > longest) return;
        const item_head item{which, size};
        append(all, &item, sizeof item);
        all.resize(all.size() + size);
        cache_->read(place, all.data() + all.size() - size, size);
    };
    if (has_index) add(the_index, committed().index, committed().index_used * 4);
    for (const oid o : leading) {
        const uint32_t e = o < working().index_used ? entry(o) : 0;
        if (const auto size = e && !(e & is_free) ? find_size(e) : std::nullopt) add(o, place_of(e), *size);
    }
    copy_head head{.size = uint32_t(all.size() - sizeof head), .header = header_};
    head.header.is_dirty = 0;
    head.checksum = checksum_of({all.data() + sizeof head, head.size});
    std::memcpy(all.data(), &head, sizeof head);
    all.resize(whole_pages(all.size()));
    return all;
}

void dbEngine::write_spare_copies(std::span<const oid> leading) {
    const bool has_late_index = std::min(committed().index, committed().shadow_index) > committed().file_size / 2;
    const auto size = uint32_t(make_spare_copy(leading, has_late_index).size());
    early_copy_ = find_early_room(size);
    if (early_copy_ && !write_spare_copy(early_copy_, make_spare_copy(leading, has_late_index))) early_copy_ = 0;
    write_spare_copy(whole_pages(committed().file_size), make_spare_copy(leading, false));
}

// The first page comes last. Without room for the others, an older copy mustn't stay, either.
bool dbEngine::write_spare_copy(uint32_t place, std::vector<tool::byte> all) {
    if (uint64_t(place) + all.size() > UINT32_MAX) return false;
    bool is_written = true;
    for (size_t at = all.size() - page_size; at > 0 && is_written; at -= page_size)
        is_written = file_->write_page(uint32_t(place + at), all.data() + at);
    if (!is_written) std::fill_n(all.begin(), page_size, tool::byte());
    return file_->write_page(place, all.data()) && is_written;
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
    std::vector<tool::byte> all = read_spare_copy(whole_pages(committed().file_size), known);
    if (all.empty() && early_copy_) all = read_spare_copy(early_copy_, known);
    if (all.empty() || known.current_root != header_.current_root ||
        std::memcmp(&known.roots[known.current_root], &committed(), sizeof committed()) != 0)
        return;
    for (size_t at = 0; at + sizeof(item_head) <= all.size();) {
        item_head item;
        std::memcpy(&item, all.data() + at, sizeof item);
        at += sizeof item;
        const tool::bytes good(all.data() + at, item.size);
        at += item.size;
        const auto mend = [&](uint32_t place) {
            if (uint64_t(place) + item.size > committed().file_size) return;
            std::vector<tool::byte> now(item.size);
            cache_->read(place, now.data(), now.size());
            if (has_lost_some({now.data(), now.size()}, good)) cache_->write(place, good);
        };
        if (item.which == the_index) {
            mend(committed().index);
            mend(working().index);
            continue;
        }
        const uint32_t e = item.which < working().index_used ? entry(item.which) : 0;
        if (e && !(e & is_free)) mend(place_of(e));
    }
}

}  // namespace storage

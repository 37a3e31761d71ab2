/*
 * Keeps pages of the file in frames, which the hash chain of their place leads to. A page is read
 * when it is first used; a changed one is written back when its frame is needed for another place,
 * or by flush. Frames with users stay out of the released list, so that free_frame can't take
 * them. Access across pages goes through the same frames, piece by piece.
 */
#include "storage/page_cache.h"

#include <algorithm>
#include <cstring>

namespace storage {

dbPageCache::dbPageCache(dbFile& file, uint32_t end, int frames) : file_(file), end_(end), chains_(size_t(frames) * 2) {
    add_frames(size_t(frames));
}

void dbPageCache::add_frames(size_t count) {
    memory_.push_back(std::make_unique_for_overwrite<tool::byte[]>(count * page_size));
    for (size_t i = 0; i < count; ++i) {
        // As frames_ is a deque, pointers to its elements in free_, the chains and the pages
        // handed out stay valid while it grows.
        frames_.emplace_back().memory = memory_.back().get() + i * page_size;
        free_.push_back(&frames_.back());
    }
}

dbPageCache::page dbPageCache::change(uint32_t place) {
    frame& f = use(place);
    f.is_changed = true;
    return {*this, f};
}

dbPageCache::frame& dbPageCache::use(uint32_t place) {
    place -= place % page_size;
    for (frame* f = chain(place); f; f = f->next) {
        if (f->place != place) continue;
        // Without users it was in the released list, and has to leave it before free_frame can
        // give its memory to another place.
        if (f->users++ == 0) f->unlink();
        return *f;
    }
    frame& f = free_frame();
    const int size = place < end_ ? file_.read_page(place, f.memory) : 0;
    if (size < 0) {
        free_.push_back(&f);
        throw dbException(dbException::input_output, "Failed to read page");
    }
    // A reused frame still holds another page's bytes, so anything short of a full read becomes
    // zeros throughout.
    if (size < int(page_size)) std::memset(f.memory, 0, page_size);
    f.place = place;
    f.users = 1;
    f.next = std::exchange(chain(place), &f);
    return f;
}

// If need be, the one that nobody has used for the longest time.
dbPageCache::frame& dbPageCache::free_frame() {
    if (free_.empty() && !released_.is_alone()) {
        frame& oldest = *released_.prev();
        if (!oldest.is_changed || save(oldest)) {
            oldest.unlink();
            leave_chain(oldest);
            return oldest;
        }
        oldest.link_after(released_);  // the next time another one is tried
    }
    if (free_.empty()) add_frames(64);
    frame& f = *free_.back();
    free_.pop_back();
    return f;
}

void dbPageCache::leave_chain(frame& f) {
    // The frame must be in the chain of its place, so use sets the new place only after this.
    frame** link = &chain(f.place);
    while (*link != &f) link = &(*link)->next;
    *link = f.next;
}

void dbPageCache::release(frame& f) {
    if (--f.users == 0) f.link_after(released_);
}

bool dbPageCache::save(frame& f) {
    if (!file_.write_page(f.place, f.memory)) return false;
    f.is_changed = false;
    // From now on this place is read from the file again, rather than taken as new.
    end_ = std::max(end_, f.place + page_size);
    return true;
}

void dbPageCache::flush() {
    std::vector<frame*> changed;
    for (frame& f : frames_) {
        if (f.is_changed) changed.push_back(&f);
    }
    std::sort(changed.begin(), changed.end(), [](frame* a, frame* b) { return a->place < b->place; });
    for (frame* f : changed) {
        if (!save(*f)) dbFile::fail("Failed to write page");
    }
    if (!file_.flush()) dbFile::fail("Failed to flush pages pool");
}

void dbPageCache::forget_changes(uint32_t place, size_t size) {
    const uint64_t end = place + size;
    // Pages covered only in part keep their mark. With pages of 4096 bytes, place 4000 and size
    // 9000 reach the pages at 4096 and 8192, but not the one at 12288.
    for (uint64_t page = (place + page_size - 1) / page_size * page_size; page + page_size <= end; page += page_size) {
        for (frame* f = chain(uint32_t(page)); f; f = f->next) {
            if (f->place == page) f->is_changed = false;
        }
    }
}

// ---- Across pages

void dbPageCache::read(uint32_t place, tool::byte* out, size_t size) {
    while (size > 0) {
        const size_t start = place % page_size, part = std::min(size, page_size - start);
        std::memcpy(out, read(place).data() + start, part);
        place += uint32_t(part), out += part, size -= part;
    }
}

void dbPageCache::write(uint32_t place, tool::bytes content) {
    while (!content.is_empty()) {
        const size_t start = place % page_size, part = std::min(content.size(), page_size - start);
        std::memcpy(change(place).data() + start, content.data(), part);
        place += uint32_t(part), content = content.skip(part);
    }
}

void dbPageCache::copy(uint32_t to, uint32_t from, size_t size) {
    while (size > 0) {
        // Held while write fetches its own pages, which could otherwise take this frame. The part
        // ends with the source page; write splits it again where the target's pages meet.
        const page source = read(from);
        const size_t start = from % page_size, part = std::min(size, page_size - start);
        write(to, {source.data() + start, part});
        to += uint32_t(part), from += uint32_t(part), size -= part;
    }
}

}  // namespace storage

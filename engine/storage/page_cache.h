// The pages of a database that are in memory. All that reads or changes the file goes through here.
#pragma once

#include "foundation/linked_list.h"
#include "storage/database_file.h"

#include <deque>
#include <utility>
#include <vector>

namespace storage {

class dbPageCache {
    struct frame : tool::l2elem<frame> {  // while nobody uses it
        uint32_t place = 0;
        int users = 0;
        bool is_changed = false;
        frame* next = nullptr;  // with the same hash
        tool::byte* memory = nullptr;
    };

public:
    // Stays where it is in memory while this lives.
    class page {
    public:
        page() = default;
        page(page&& other) noexcept : cache_(other.cache_), frame_(std::exchange(other.frame_, nullptr)) {}
        page& operator=(page&& other) noexcept {
            std::swap(cache_, other.cache_);
            std::swap(frame_, other.frame_);
            return *this;
        }
        ~page() {
            if (frame_) cache_->release(*frame_);
        }
        tool::byte* data() const { return frame_->memory; }

    private:
        friend dbPageCache;
        page(dbPageCache& cache, frame& used) : cache_(&cache), frame_(&used) {}

        dbPageCache* cache_ = nullptr;
        frame* frame_ = nullptr;
    };

    // What lies at the end or beyond is new: zeros. There are more frames once all are in use, or hold changes that the
    // disk doesn't take: only flushing fails then.
    dbPageCache(dbFile&, uint32_t end, int frames);

    // Of the page around a place. Whoever asks to change it may write to its memory.
    page read(uint32_t place) { return {*this, use(place)}; }
    page change(uint32_t place);

    // Across pages.
    void read(uint32_t place, tool::byte* out, size_t size);
    void write(uint32_t place, tool::bytes);
    void copy(uint32_t to, uint32_t from, size_t size);

    // Writes all changed pages, in their order, and waits until the disk has them.
    void flush();
    // Of whole pages in here nobody needs the content any more.
    void forget_changes(uint32_t place, size_t size);

private:
    frame& use(uint32_t place);
    frame& free_frame();
    void add_frames(size_t);
    void release(frame&);
    bool save(frame&);
    frame*& chain(uint32_t place) { return chains_[place / page_size % chains_.size()]; }
    void leave_chain(frame&);

    dbFile& file_;
    uint32_t end_;
    std::vector<std::unique_ptr<tool::byte[]>> memory_;
    std::deque<frame> frames_;
    std::vector<frame*> chains_, free_;
    tool::l2elem<frame> released_;  // the latest first
};

}  // namespace storage

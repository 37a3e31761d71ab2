// A disk that remembers what was written to it, and when it was flushed.
#pragma once

#include "storage/database.h"

#include <cstring>
#include <memory>
#include <vector>

namespace tests {

using tool::byte;

struct disk {
    struct step {
        uint32_t place = 0;
        std::vector<byte> written;  // nothing: a flush
    };
    std::vector<byte> content;
    std::vector<step> log;
    int room = -1;  // how many more steps succeed, if there is a limit

    void write(uint32_t place, const byte* bytes, size_t size) {
        if (content.size() < place + size) content.resize(place + size);
        std::memcpy(content.data() + place, bytes, size);
    }

    std::unique_ptr<storage::dbFile> open() { return std::make_unique<file>(*this); }

private:
    struct file : storage::dbFile {
        explicit file(disk& d) : dbFile(-1), on(d) {}
        int read(uint32_t place, byte* out, int size) override {
            if (place >= on.content.size()) return 0;
            size = int(std::min(size_t(size), on.content.size() - place));
            std::memcpy(out, on.content.data() + place, size_t(size));
            return size;
        }
        bool write(uint32_t place, const byte* bytes, int size) override {
            if (!take_step({place, {bytes, bytes + size}})) return false;
            on.write(place, bytes, size_t(size));
            return true;
        }
        bool synchronize() override { return take_step({}); }
        bool take_step(step s) {
            if (on.room == 0) return false;
            if (on.room > 0) --on.room;
            on.log.push_back(std::move(s));
            return true;
        }
        disk& on;
    };
};

}  // namespace tests

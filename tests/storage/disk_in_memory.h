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
    int room = -1;            // for so many more writes, if there is a limit
    bool loses_data = false;  // and says so when it is flushed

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
            if (on.room == 0) return false;
            if (on.room > 0) --on.room;
            on.log.push_back({place, {bytes, bytes + size}});
            on.write(place, bytes, size_t(size));
            return true;
        }
        bool synchronize() override {
            if (!on.loses_data) on.log.emplace_back();
            return !on.loses_data;
        }
        disk& on;
    };
};

}  // namespace tests

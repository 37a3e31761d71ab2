// Blocks of bytes that several holders share, as the pixels of pictures.
#pragma once

#include "foundation/resource.h"
#include "foundation/slice.h"

#include <functional>
#include <span>

namespace tool {

class memory_blob;

// Who wants to write to a block that others hold too, or that can't be written, writes to a clone.
class blob : public resource_x<blob> {
public:
    tool::bytes bytes() const { return {data_, length_}; }
    // Empty when the block can't be written.
    std::span<byte> writable_bytes() { return is_writable() ? std::span(data_, length_) : std::span<byte>(); }
    bool is_writable() const { return !is_external(); }
    bool is_external() const { return is_external_; }  // somebody else's bytes
    handle<memory_blob> clone() const;

protected:
    blob(byte* data, size_t length, bool is_external) : data_(data), length_(length), is_external_(is_external) {}

private:
    byte* const data_;
    const size_t length_;
    const bool is_external_;
};

// Owns its bytes. Throws std::bad_alloc when there is no room.
class memory_blob final : public resource_x<memory_blob, blob> {
public:
    explicit memory_blob(size_t length);  // all 0
    explicit memory_blob(tool::bytes);
    ~memory_blob() override;

    std::span<uint32_t> words();
};

// The bytes of somebody who keeps them as they are until `release` is called.
class ext_blob final : public resource_x<ext_blob, blob> {
public:
    explicit ext_blob(tool::bytes data, std::function<void()> release = {})
        : resource_x(const_cast<byte*>(data.data()), data.length(), true), release_(std::move(release)) {}
    ~ext_blob() override {
        if (release_) release_();
    }

private:
    const std::function<void()> release_;
};

}  // namespace tool

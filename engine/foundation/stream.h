// Where texts and bytes are written to piece by piece.
#pragma once

#include "foundation/array.h"

namespace tool {

template <class T>
class stream_o {
public:
    virtual ~stream_o() = default;
    // False when it wasn't taken; then there is no point in going on.
    virtual bool write(slice<T>) = 0;
};

// Writes behind what the array has. The array outlives the stream.
template <class T>
class mem_stream_o final : public stream_o<T> {
public:
    explicit mem_stream_o(array<T>& target) : target_(target) {}
    bool write(slice<T> items) override {
        target_.push_range(items);
        return true;
    }

private:
    array<T>& target_;
};

}  // namespace tool

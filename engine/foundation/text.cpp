#include "foundation/text.h"

#include "foundation/small_blocks.h"

#include <cstring>

namespace tool {

template <character C>
typename string_t<C>::block* string_t<C>::new_block(int capacity, bool secure) {
    return new (small_blocks::take(size_of(capacity))) block{1, capacity, 0, secure};
}

template <character C>
void string_t<C>::release(block* data) noexcept {
    if (data == empty_data() || data->refs.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
    if (data->secure) explicit_bzero(data->text(), size_t(data->capacity) * sizeof(C));
    small_blocks::give_back(data, size_of(data->capacity));
}

// Puts a fresh block in the place of the old one, with the first characters of the old.
template <character C>
void string_t<C>::take(block* fresh, int length, int keep) {
    std::copy_n(data_->text(), keep, fresh->text());
    fresh->length = length;
    fresh->text()[length] = 0;
    release(std::exchange(data_, fresh));
}

template <character C>
bool string_t<C>::set_length(int length, bool preserve) {
    if (length <= 0) {
        release(std::exchange(data_, empty_data()));
        return false;
    }
    if (data_->refs.load(std::memory_order_acquire) == 1 && length <= data_->capacity) {
        data_->length = length;
        data_->text()[length] = 0;
        return true;
    }
    // A first text gets the room it needs; one that grows gets half as much again.
    int capacity = data_ == empty_data() ? length : int(std::min<int64_t>(int64_t(length) * 3 / 2, longest));
    take(new_block(capacity, data_->secure), length, preserve ? std::min(this->length(), length) : 0);
    return true;
}

template <character C>
int string_t<C>::replace_char(C from, C to) {
    if (!to_slice().contains(from)) return 0;
    int replaced = 0;
    C* text = mutable_chars();
    for (int i = 0; i < length(); ++i) {
        if (text[i] != from) continue;
        text[i] = to;
        ++replaced;
    }
    return replaced;
}

template class string_t<char>;
template class string_t<char16_t>;

}  // namespace tool

// A view of characters or items that somebody else owns.
#pragma once

#include "foundation/unicode_case.h"

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace tool {

template <class T>
concept character = std::same_as<T, char> || std::same_as<T, char16_t>;

// Always read-only. An empty slice may have no items to point to.
template <class T>
class slice {
public:
    constexpr slice() = default;
    constexpr slice(const T* start, size_t length) : start_(start), length_(length) {}
    constexpr slice(std::span<const T> items) : start_(items.data()), length_(items.size()) {}
    constexpr slice(std::basic_string_view<T> text)
        requires character<T>
        : start_(text.data()), length_(text.size()) {}
    slice(const std::basic_string<T>& text)
        requires character<T>
        : start_(text.data()), length_(text.size()) {}
    constexpr slice(const T* text)
        requires character<T>
        : start_(text), length_(text ? std::char_traits<T>::length(text) : 0) {}

    template <size_t N>
    constexpr slice(const T (&items)[N])
        requires(!character<T>)
        : start_(items), length_(N) {}

    constexpr const T* data() const { return start_; }
    constexpr size_t length() const { return length_; }
    constexpr size_t size() const { return length_; }
    constexpr bool is_empty() const { return length_ == 0; }
    constexpr const T& operator[](size_t index) const { return start_[index]; }
    constexpr const T* begin() const { return start_; }
    constexpr const T* end() const { return start_ + length_; }
    constexpr const T& front() const { return start_[0]; }
    constexpr const T& back() const { return start_[length_ - 1]; }
    constexpr operator std::basic_string_view<T>() const
        requires character<T>
    {
        return {start_, length_};
    }

    constexpr std::basic_string_view<T> view() const
        requires character<T>
    {
        return *this;
    }

    constexpr friend bool operator==(slice a, slice b) { return std::equal(a.begin(), a.end(), b.begin(), b.end()); }

    // A negative start counts from the end, a negative length goes to the end. What doesn't fit gives the empty slice.
    constexpr slice sub(int start, int length = -1) const {
        int own = int(length_);
        if (start < 0) start += own;
        if (length < 0) length = own - start;
        if (start < 0 || start >= own || length < 0 || start + length > own) return {};
        return {start_ + start, size_t(length)};
    }
    // From one index up to another, both brought into the slice.
    constexpr slice sub_range(int from, int to) const {
        from = std::clamp(from, 0, int(length_));
        to = std::clamp(to, from, int(length_));
        return {start_ + from, size_t(to - from)};
    }
    constexpr slice skip(size_t count) const {
        count = std::min(count, length_);
        return {start_ + count, length_ - count};
    }

    constexpr int index_of(const T& item) const {
        const T* found = std::find(begin(), end(), item);
        return found == end() ? -1 : int(found - start_);
    }
    constexpr int index_of(slice part, size_t from = 0) const {
        if (part.is_empty() || from > length_) return -1;
        const T* found = std::search(begin() + from, end(), part.begin(), part.end());
        return found == end() ? -1 : int(found - start_);
    }
    constexpr bool contains(const T& item) const { return index_of(item) >= 0; }
    constexpr bool starts_with(slice part) const {
        return part.length_ <= length_ && std::equal(part.begin(), part.end(), begin());
    }
    constexpr bool ends_with(slice part) const {
        return part.length_ <= length_ && std::equal(part.begin(), part.end(), end() - part.length_);
    }

    // Removes and answers the first item; 0 when there is none.
    constexpr T pop_front() {
        if (!length_) return T();
        --length_;
        return *start_++;
    }
    // Cuts off and answers what stands before the delimiter; everything when it is absent.
    constexpr slice chop(const T& delimiter) {
        int at = index_of(delimiter);
        slice head = at < 0 ? *this : slice(start_, size_t(at));
        *this = skip(at < 0 ? length_ : size_t(at) + 1);
        return head;
    }
    // Head and tail around the first delimiter; false, with both untouched, when it is absent.
    constexpr bool split_at(const T& delimiter, slice& head, slice& tail) const {
        int at = index_of(delimiter);
        if (at < 0) return false;
        head = {start_, size_t(at)};
        tail = skip(size_t(at) + 1);
        return true;
    }

    constexpr slice trim_left() const
        requires character<T>
    {
        slice rest = *this;
        while (rest.length_ && uchar::is_space(unit(rest.front()))) rest = rest.skip(1);
        return rest;
    }
    constexpr slice trim_right() const
        requires character<T>
    {
        size_t length = length_;
        while (length && uchar::is_space(unit(start_[length - 1]))) --length;
        return {start_, length};
    }
    constexpr slice trim() const
        requires character<T>
    {
        return trim_left().trim_right();
    }

    constexpr bool equals_ignore_case(slice other) const
        requires character<T>
    {
        return std::equal(begin(), end(), other.begin(), other.end(),
                          [](T a, T b) { return a == b || uchar::to_lower(unit(a)) == uchar::to_lower(unit(b)); });
    }

    // Removes and answers the next code point of a UTF-16 text. A lone surrogate is answered as it is.
    constexpr char32_t pop_codepoint()
        requires std::same_as<T, char16_t>
    {
        char32_t c = pop_front();
        if (c >= 0xD800 && c < 0xDC00 && length_ && *start_ >= 0xDC00 && *start_ < 0xE000)
            c = 0x10000 + ((c - 0xD800) << 10) + (pop_front() - 0xDC00);
        return c;
    }

    // Whether the whole text matches a pattern with *, ?, # and [sets]; see wildcard.cpp.
    bool like(const T* pattern) const
        requires character<T>;

private:
    static constexpr char32_t unit(T c) {
        if constexpr (sizeof(T) == 1)
            return static_cast<unsigned char>(c) < 0x80 ? c : 0xFFFFFFFF;  // no character by itself in UTF-8
        else
            return c;
    }

    const T* start_ = nullptr;
    size_t length_ = 0;
};

using byte = unsigned char;
using chars = slice<char>;       // ASCII or UTF-8
using wchars = slice<char16_t>;  // UTF-16
using bytes = slice<byte>;

// UTF-16 against ASCII, unit by unit.
constexpr bool equals_ascii(wchars text, std::string_view ascii) {
    return std::equal(text.begin(), text.end(), ascii.begin(), ascii.end(),
                      [](char16_t a, char b) { return a == static_cast<unsigned char>(b); });
}
constexpr bool starts_with_ascii(wchars text, std::string_view ascii) {
    return text.length() >= ascii.length() && equals_ascii({text.data(), ascii.length()}, ascii);
}

// The pieces of a text between delimiters. Neighbouring delimiters give an empty piece between them,
// a delimiter at the end gives none after it, an empty text none at all.
template <character T>
class tokens {
public:
    tokens(slice<T> text, slice<T> delimiters) : rest_(text), delimiters_(delimiters) {}

    bool next(slice<T>& token) {
        if (rest_.is_empty()) return false;
        size_t length = 0;
        while (length < rest_.length() && !delimiters_.contains(rest_[length])) ++length;
        token = {rest_.data(), length};
        rest_ = rest_.skip(length + 1);
        return true;
    }

private:
    slice<T> rest_, delimiters_;
};

}  // namespace tool

// Strings: one pointer to a counted block, shared by copies and made private before it is written.
#pragma once

#include "foundation/hashes.h"
#include "foundation/slice.h"

#include <atomic>
#include <new>
#include <utility>

namespace tool {

// 8-bit strings carry ASCII or UTF-8, wide ones UTF-16. Both are always zero-terminated.
// A secure string wipes every block that ever held its characters.
template <character C>
class string_t {
public:
    string_t() noexcept : data_(empty_data()) {}
    string_t(slice<C> text) : string_t() { assign(text); }
    string_t(const C* text) : string_t(slice<C>(text)) {}
    string_t(const C* text, size_t length) : string_t(slice<C>(text, length)) {}
    string_t(size_t count, C fill) : string_t() {
        if (set_length(fitting(count), false)) std::fill_n(data_->text(), count, fill);
    }
    template <class Text>
        requires(std::convertible_to<const Text&, std::basic_string_view<C>> &&
                 !std::convertible_to<const Text&, const C*> && !std::same_as<Text, slice<C>>)
    string_t(const Text& text) : string_t(slice<C>(std::basic_string_view<C>(text))) {}

    string_t(const string_t& other) noexcept : data_(other.data_) { add_ref(data_); }
    string_t(string_t&& other) noexcept : data_(std::exchange(other.data_, empty_data())) {}
    ~string_t() { release(data_); }
    string_t& operator=(string_t other) noexcept {
        std::swap(data_, other.data_);
        return *this;
    }

    int length() const { return data_->length; }
    int capacity() const { return data_->capacity; }
    bool is_empty() const { return data_->length == 0; }
    const C* c_str() const { return data_->text(); }
    const C* begin() const { return c_str(); }
    const C* end() const { return c_str() + length(); }
    C operator[](size_t index) const { return data_->text()[index]; }
    operator slice<C>() const { return {c_str(), size_t(length())}; }
    slice<C> to_slice() const { return *this; }
    std::basic_string_view<C> view() const { return {c_str(), size_t(length())}; }

    // The text may lie inside this very string.
    void assign(slice<C> text) {
        string_t old = text.data() >= begin() && text.data() <= end() ? *this : string_t();
        if (set_length(fitting(text.length()), false)) std::copy(text.begin(), text.end(), data_->text());
    }
    void append(slice<C> text) {
        if (text.is_empty()) return;
        string_t old = text.data() >= begin() && text.data() <= end() ? *this : string_t();
        int before = length();
        set_length(fitting(size_t(before) + text.length()), true);
        std::copy(text.begin(), text.end(), data_->text() + before);
    }
    string_t& operator+=(slice<C> text) {
        append(text);
        return *this;
    }
    string_t& operator+=(C c) { return *this += slice<C>(&c, 1); }

    // Makes room for that many characters; what lies beyond the kept ones isn't initialised. False when empty now.
    bool set_length(int length, bool preserve = true);
    void make_unique() {
        if (data_->refs.load(std::memory_order_relaxed) > 1 && length()) {
            int length = this->length();
            take(new_block(length, data_->secure), length, length);
        }
    }
    // For writing in place; unique from here on.
    C* mutable_chars() {
        make_unique();
        return data_->text();
    }

    void make_lower() {
        C* text = mutable_chars();
        for (int i = 0; i < length(); ++i) {
            if (sizeof(C) > 1 || static_cast<unsigned char>(text[i]) < 0x80) text[i] = C(uchar::to_lower(text[i]));
        }
    }
    string_t to_lower() const {
        string_t lower = *this;
        lower.make_lower();
        return lower;
    }
    int replace_char(C from, C to);

    // From now on, blocks that held this text are wiped when they are freed.
    void make_secure() {
        if (length()) {
            make_unique();
            data_->secure = true;
        }
    }

    uint32_t hash() const { return hash_text(to_slice()); }
    bool like(const C* pattern) const { return to_slice().like(pattern); }

    friend bool operator==(const string_t& a, const string_t& b) {
        return a.data_ == b.data_ || a.to_slice() == b.to_slice();
    }
    friend bool operator==(const string_t& a, slice<C> b) { return a.to_slice() == b; }
    friend bool operator==(const string_t& a, const C* b) { return a.to_slice() == slice<C>(b); }
    friend string_t operator+(string_t a, slice<C> b) {
        a.append(b);
        return a;
    }

private:
    friend class value;

    struct block {
        std::atomic<int> refs;
        int capacity;
        int length;
        bool secure;
        C* text() { return reinterpret_cast<C*>(this + 1); }
    };

    explicit string_t(block* data) noexcept : data_(data) {}

    // One for all empty strings; never counted, never freed.
    static block* empty_data() noexcept {
        static constinit struct {
            block head{1, 0, 0, false};
            C terminator = 0;
        } data;
        return &data.head;
    }
    static constexpr int longest = INT32_MAX - 16;
    static int fitting(size_t length) {
        if (length > size_t(longest)) throw std::bad_alloc();
        return int(length);
    }
    static size_t size_of(int capacity) { return sizeof(block) + (size_t(capacity) + 1) * sizeof(C); }
    static block* new_block(int capacity, bool secure);
    static void add_ref(block* data) noexcept {
        if (data != empty_data()) data->refs.fetch_add(1, std::memory_order_relaxed);
    }
    static void release(block* data) noexcept;
    void take(block* fresh, int length, int keep);

    block* data_;
};

using string = string_t<char>;
using ustring = string_t<char16_t>;

extern template class string_t<char>;
extern template class string_t<char16_t>;

}  // namespace tool

// Wildcard patterns: * any run, ? any character, # a digit, [a-z] a set, [^a-z] its opposite, \ the next as it is.
#include "foundation/slice.h"

namespace tool {
namespace {

// Moves past a set that begins after its "["; answers whether the character is in it.
template <character T>
bool match_set(const T*& pattern, T c) {
    bool negated = *pattern == '^';
    if (negated) ++pattern;
    bool found = false;
    if (*pattern == '-') {
        found = c == '-';
        ++pattern;
    }
    while (*pattern && *pattern != ']') {
        if (*pattern == '\\' && pattern[1]) ++pattern;
        T first = *pattern++, last = first;
        if (*pattern == '-' && pattern[1] && pattern[1] != ']') {
            last = pattern[1];
            pattern += 2;
        }
        using unit = std::make_unsigned_t<T>;
        found |= unit(first) <= unit(c) && unit(c) <= unit(last);
    }
    if (*pattern) ++pattern;
    return found != negated;
}

// Moves the pattern past its next element when that matches the character.
template <character T>
bool match_one(const T*& pattern, T c) {
    const T* next = pattern;
    T p = *next++;
    bool matched;
    if (p == '?') {
        matched = true;
    } else if (p == '#') {
        matched = uchar::is_digit(char32_t(c));
    } else if (p == '[' && *next != ']') {
        matched = match_set(next, c);
    } else {
        if (p == '\\' && *next) p = *next++;
        matched = p == c;
    }
    if (matched) pattern = next;
    return matched;
}

}  // namespace

template <class T>
bool slice<T>::like(const T* pattern) const
    requires character<T>
{
    if (!*pattern) return false;  // matches nothing, not even an empty text
    const T *text = begin(), *last = end();
    const T *after_star = nullptr, *star_text = nullptr;
    while (text != last) {
        if (*pattern == '*') {
            after_star = ++pattern;
            star_text = text;
        } else if (*pattern && match_one(pattern, *text)) {
            ++text;
        } else if (after_star) {
            pattern = after_star;
            text = ++star_text;
        } else {
            return false;
        }
    }
    while (*pattern == '*') ++pattern;
    return !*pattern;
}

template bool slice<char>::like(const char*) const;
template bool slice<char16_t>::like(const char16_t*) const;

}  // namespace tool

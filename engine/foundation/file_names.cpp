/*
 * Converts between file names as bytes and as UTF-16, so that names which aren't valid UTF-8
 * survive the way there and back, and resolves addresses to such names.
 */
#include "foundation/file_names.h"

#include "foundation/text_convert.h"
#include "foundation/url.h"

namespace tool {

ustring text_of_file_name(chars name) {
    array<char16_t> text;
    // Valid names are done here in one go; the slow way below is for the others.
    if (utf8::decode({reinterpret_cast<const byte*>(name.data()), name.length()}, text, true))
        return ustring(text.to_slice());
    ustring all;
    for (bytes rest(reinterpret_cast<const byte*>(name.data()), name.length()); !rest.is_empty();) {
        const bytes before = rest;
        bool is_malformed = false;
        utf8::pop_codepoint(rest, &is_malformed);
        const bytes read(before.data(), before.length() - rest.length());
        if (!is_malformed) all += utf8::to_wide_string(read);
        // The byte E9 becomes U+DCE9.
        for (size_t i = 0; is_malformed && i < read.length(); ++i) all += char16_t(0xDC00 + read[i]);
    }
    return all;
}

string file_name_of_text(wchars text) {
    string name;
    if (text.index_of(u'\0') >= 0) return name;
    while (!text.is_empty()) {
        const auto stands_for_byte = [&](size_t i) {
            // After a high surrogate the unit is half of a real character: U+1F480 is D83D DC80,
            // and its DC80 must not become a byte.
            const bool is_pair = i > 0 && (text[i - 1] & 0xFC00) == 0xD800;
            return text[i] >= 0xDC80 && text[i] <= 0xDCFF && !is_pair;
        };
        size_t length = 0;
        while (length < text.length() && !stands_for_byte(length)) ++length;
        name += utf8::from_wchars({text.data(), length});
        if (length < text.length()) name += char(text[length++] - 0xDC00);
        text = text.skip(length);
    }
    return name;
}

bool names_file(chars address) {
    const url parts(address);
    return parts.scheme == "home" || parts.is_local_file();
}

string file_at(chars path_or_url) { return file_name_of_text(url::file_url_to_path(path_or_url)); }

string known_to_others(chars address) {
    if (!address.starts_with("home:")) return address;
    // Without "#" or "?" the search gives the largest size_t, which the length then limits. Of
    // "home:a.htm#top" only "home:a.htm" is converted, and "#top" is put back.
    const size_t end = std::min(address.view().find_first_of("#?"), address.length());  // the rest is for the page
    return url::path_to_file_url(url::file_url_to_path({address.data(), end})) + address.skip(end);
}

}  // namespace tool

#include "dom/markup_stream.h"

#include "foundation/patience.h"
#include "foundation/text_convert.h"

#include <unicode/ucnv.h>

#include <cstring>

namespace html {
namespace {

constexpr int block_size = 16 * 1024;  // units
constexpr int most_includes = 1000;    // in one document, however they are nested

struct converter_deleter {
    void operator()(UConverter* converter) const { ucnv_close(converter); }
};
using converter_ptr = std::unique_ptr<UConverter, converter_deleter>;

// What pages mean by some names, where it is a larger set than the name says.
constexpr struct {
    std::string_view name, meant;
} web_names[] = {
    {"iso-8859-1", "windows-1252"}, {"latin1", "windows-1252"},     {"us-ascii", "windows-1252"},
    {"ascii", "windows-1252"},      {"iso-8859-9", "windows-1254"}, {"iso-8859-11", "windows-874"},
    {"tis-620", "windows-874"},     {"gb2312", "gb18030"},          {"gbk", "gb18030"},
    {"x-gbk", "gb18030"},           {"shift_jis", "windows-31j"},   {"sjis", "windows-31j"},
    {"x-sjis", "windows-31j"},      {"euc-kr", "windows-949"},      {"ks_c_5601-1987", "windows-949"},
    {"utf-16", "utf-16le"},
};

struct encoding {
    bool known = false;
    converter_ptr converter;  // none for UTF-8
};

encoding find_encoding(tool::chars name) {
    tool::string lower = tool::string(name.trim()).to_lower();
    if (lower == "utf-8" || lower == "utf8") return {true, nullptr};
    for (const auto& row : web_names) {
        if (lower == tool::chars(row.name)) lower = tool::string(row.meant);
    }
    if (lower.is_empty()) return {};
    UErrorCode status = U_ZERO_ERROR;
    converter_ptr converter(ucnv_open(lower.c_str(), &status));
    return {bool(U_SUCCESS(status)), std::move(converter)};
}

// Eight bytes that are ASCII and stand for themselves, as most are; false when one of them isn't.
bool copy_eight(const tool::byte* from, char16_t* to) {
    constexpr uint64_t ones = 0x0101010101010101, highest = ones << 7;
    uint64_t all;
    tool::byte each[sizeof all];
    std::memcpy(each, from, sizeof all);
    std::memcpy(&all, each, sizeof all);
    auto has_zero = [](uint64_t bytes) { return (bytes - ones) & ~bytes & highest; };
    if (all & highest || has_zero(all) || has_zero(all ^ ones * '\r')) return false;
    std::copy(std::begin(each), std::end(each), to);
    return true;
}

// Fills the room from the text, which is advanced exactly past what was written.
char16_t* decode_utf8(tool::bytes& from, char16_t* to, const char16_t* to_end) {
    const tool::byte *at = from.begin(), *end = from.end();
    while (at < end && to < to_end) {
        if (end - at >= 8 && to_end - to >= 8 && copy_eight(at, to)) {
            at += 8;
            to += 8;
            continue;
        }
        if (*at < 0x80 && *at && *at != '\r') {
            *to++ = *at++;
            continue;
        }
        tool::bytes rest(at, size_t(end - at));
        char32_t c = tool::utf8::pop_codepoint(rest);
        if (c > 0xFFFF) {
            if (to_end - to < 2) break;
            *to++ = char16_t(0xD7C0 + (c >> 10));
            c = 0xDC00 + (c & 0x3FF);
        } else if (c == '\r' && !rest.is_empty() && rest.front() == '\n') {
            c = rest.pop_front();
        }
        *to++ = c ? char16_t(c) : u'\uFFFD';
        at = rest.begin();
    }
    from = {at, size_t(end - at)};
    return to;
}

// The same for units that a converter has written; a CR at their end waits for what follows it.
char16_t* normalize_lines(char16_t* from, char16_t* end, bool& pending_cr) {
    char16_t* to = from;
    for (; from < end; ++from) {
        if (*from == '\r' && from + 1 == end) {
            pending_cr = true;
            break;
        }
        if (*from == '\r' && from[1] == '\n') ++from;
        *to++ = *from ? *from : u'\uFFFD';
    }
    return to;
}

}  // namespace

// One text on the stack of those being read.
struct istream::text {
    tool::string url;
    int line = 1;
    tool::array<tool::byte> owned;
    tool::bytes rest, block;  // not decoded yet, from where the present block was decoded
    encoding coding;
    bool settled = false;  // nobody may change the encoding any more
    bool pending_cr = false;
    size_t units_before = 0;
    std::unique_ptr<char16_t[]> buffer;
    size_t room = 0;
    // Where the reading stood when an include began.
    const char16_t *at = nullptr, *end = nullptr;
    std::unique_ptr<text> including;

    void begin(tool::bytes data) {
        auto starts_with = [&](std::initializer_list<tool::byte> mark) {
            return data.starts_with({mark.begin(), mark.size()});
        };
        if (starts_with({0xEF, 0xBB, 0xBF})) {
            while (starts_with({0xEF, 0xBB, 0xBF})) data = data.skip(3);  // also that of a file that became a text
            coding = {true, nullptr};
            settled = true;
        } else if (starts_with({0xFF, 0xFE}) || (data.length() > 1 && data[0] && !data[1])) {
            if (data[0] == 0xFF) data = data.skip(2);
            coding = find_encoding("utf-16");
            settled = true;
        }
        rest = data;
        room = std::min<size_t>(data.length() + 2, block_size);
        buffer.reset(new char16_t[room]);
    }

    char16_t* decode_block() {
        block = rest;
        char16_t *start = buffer.get(), *limit = start + room;
        if (!coding.converter) return decode_utf8(rest, start, limit);
        for (;;) {
            char16_t* to = start;
            if (std::exchange(pending_cr, false)) *to++ = '\r';
            const char *first = reinterpret_cast<const char*>(rest.begin()), *from = first;
            UErrorCode status = U_ZERO_ERROR;
            ucnv_toUnicode(coding.converter.get(), &to, limit, &from, first + rest.length(), nullptr, true, &status);
            rest = rest.skip(size_t(from - first));
            bool at_end = status != U_BUFFER_OVERFLOW_ERROR;
            to = normalize_lines(start, to, pending_cr);
            if (at_end && std::exchange(pending_cr, false)) *to++ = '\r';
            if (at_end || to != start) return to;
        }
    }
};

istream::istream(tool::bytes data, const markup_source& source) {
    auto first = std::make_unique<text>();
    first->url = source.url;
    first->line = source.line;
    first->coding = find_encoding(source.encoding);
    first->settled = first->coding.known;
    first->begin(data);
    open(std::move(first));
}

istream::~istream() = default;

void istream::open(std::unique_ptr<text> next) {
    text_ = std::move(next);
    at_ = end_ = counted_ = text_->buffer.get();
}

// A single text may be longer than anybody can wait for.
bool istream::refill() {
    if (tool::patience::is_over_by_now()) return false;
    for (;;) {
        count_lines();
        text_->units_before += size_t(end_ - text_->buffer.get());
        end_ = text_->decode_block();
        at_ = counted_ = text_->buffer.get();
        if (at_ != end_) return true;
        if (!text_->including) return false;
        text_ = std::move(text_->including);
        at_ = counted_ = text_->at;
        end_ = text_->end;
        if (at_ != end_) return true;
    }
}

void istream::count_lines() {
    text_->line += int(std::count(counted_, at_, u'\n'));
    counted_ = at_;
}

int istream::line() {
    count_lines();
    return text_->line;
}

const tool::string& istream::url() const { return text_->url; }
size_t istream::position() const { return text_->units_before + size_t(at_ - text_->buffer.get()); }

void istream::set_charset(tool::chars name) {
    if (text_->settled) return;
    encoding named = find_encoding(name);
    if (!named.known) return;
    text_->settled = true;
    // A text whose declaration could be read isn't in UTF-16.
    if (!named.converter || ucnv_getMinCharSize(named.converter.get()) > 1) return;

    // The block was read as UTF-8. Reading it once more, up to here, finds the byte to go on from.
    count_lines();
    size_t done = size_t(at_ - text_->buffer.get());
    tool::bytes rest = text_->block;
    decode_utf8(rest, text_->buffer.get(), at_);
    text_->units_before += done;
    text_->rest = rest;
    text_->coding = std::move(named);
    at_ = end_ = counted_ = text_->buffer.get();
}

void istream::push_include(const tool::string& url, tool::array<tool::byte> data) {
    count_lines();
    bool is_open = false;
    for (const text* open = text_.get(); open; open = open->including.get()) is_open |= open->url == url;
    if (is_open || ++includes_ > most_includes) {
        tool::string message("<p style='color:red'>ERROR: ");
        message += is_open ? "cyclic INCLUDE of url " : "too many INCLUDEs before url ";
        message += tool::utf8::from_wchars(tool::xml_escape(tool::utf8::to_wide_string(url)));
        message += "</p>";
        data = tool::array<tool::byte>(
            tool::bytes(reinterpret_cast<const tool::byte*>(message.begin()), size_t(message.length())));
    }
    auto included = std::make_unique<text>();
    included->url = url;
    included->owned = std::move(data);
    // Without a mark of its own, it is written as the text around it.
    if (text_->settled && text_->coding.converter) {
        UErrorCode status = U_ZERO_ERROR;
        included->coding = find_encoding(ucnv_getName(text_->coding.converter.get(), &status));
    }
    included->settled = text_->settled;
    included->begin(included->owned);
    text_->at = at_;
    text_->end = end_;
    included->including = std::move(text_);
    open(std::move(included));
}

}  // namespace html

#include "dom/document.h"
#include "dom/standstill.h"

#include <vector>

namespace html {

namespace {

constexpr char16_t no_break_space = 0xA0;

}  // namespace

void text::tell_of_change(html::view* v) {
    standstill::element_changed();
    element* above = parent();
    if (above) above->written_by.has_text_as_read = false;
    if (above && v) above->text_changed(*v);
}

bool text::set_text(tool::wchars characters, html::view* v) {
    if (characters == chars()) return false;
    char_data_ = tool::array<char16_t>(characters);
    marks_.clear();
    tell_of_change(v);
    return true;
}

void text::replace_chars(int from, int to, tool::wchars with, html::view* v) {
    from = std::clamp(from, 0, char_data_.size());
    to = std::clamp(to, from, char_data_.size());
    if (!marks_.is_empty()) {
        marks_.resize(char_data_.size());
        marks_.remove_range(from, to - from);
        const std::vector<mark_set> none(with.length());
        marks_.insert_range(from, {none.data(), none.size()});
    }
    char_data_.remove_range(from, to - from);
    char_data_.insert_range(from, with);
    tell_of_change(v);
}

void text::append_chars(tool::wchars characters) { char_data_.push_range(characters); }

void text::collect_text(tool::array<char16_t>& out, html::view*, bool) const { out.push_range(chars()); }

bool text::is_space() const {
    return std::all_of(char_data_.begin(), char_data_.end(),
                       [](char16_t c) { return c != no_break_space && tool::uchar::is_space(c); });
}

tool::handle<node> text::split(int pos, bool allow_edges, html::view* v) {
    element* above = parent();
    if (!above || (!allow_edges && (pos < 1 || pos >= char_data_.size()))) return nullptr;
    pos = std::clamp(pos, 0, char_data_.size());
    tool::handle<text> rest = new text(chars().skip(size_t(pos)));
    char_data_.resize(pos);
    if (!marks_.is_empty()) {
        rest->marks_ = tool::array<mark_set>(marks_.to_slice().skip(size_t(pos)));
        marks_.resize(pos);
    }
    above->insert_child(index() + 1, rest, v);
    return rest;
}

int text::merge_next(html::view* v) {
    tool::handle<node> next(next_sibling());
    if (!next || !next->is_text()) return -1;
    int length = char_data_.size();
    if (const auto& more = static_cast<text&>(*next).marks_; !marks_.is_empty() || !more.is_empty()) {
        marks_.resize(length);
        marks_.push_range(more);
    }
    char_data_.push_range(next->chars());
    next->remove();
    tell_of_change(v);
    return length;
}

mark_set text::get_marks(int i) const { return marks_.at(i); }

bool text::set_marks(html::view*, int i, mark_set marks) {
    // An empty text has one set, for what will be written into it.
    const int count = std::max(char_data_.size(), 1);
    if (i < 0 || i >= count || marks_.at(i) == marks) return false;
    marks_.resize(count);
    marks_[i] = marks;
    return true;
}

}  // namespace html

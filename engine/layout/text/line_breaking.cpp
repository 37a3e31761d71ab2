#include "layout/text/line_breaking.h"

namespace html {

filled_line line_breaker::fill_line(float y) {
    filled_line line;
    line.start = line.seen_end = line.end = next_edge_ ? edges_[next_edge_ - 1].end : word(word_).start;
    line.first_word = word_;
    line.cut_off = cut_off_;
    line.y = y;
    ++lines_;
    start(line);
    constexpr float tolerance = 0.01f;
    while (!is_done() && !line.ends_hard) {
        if (is_float(word_)) {
            line.room -= guide_.float_met(*object(word_)->box, line.room - line.used);
            if (line.seen_end == word(word_).start) line.seen_end = words_.end_of(word_);
            pass_word(line);
            if (line.items == 0) start(line);
            continue;
        }
        if (line.items > 0 && (is_block(word_) || is_block(word_ - 1))) break;
        const int stop = group_end();
        float space = 0;
        const float width = group_width(stop, space);
        const bool fits = !rules_.wraps || line.used + line.space + width <= line.room + tolerance;
        const bool may_divide = rules_.breaks_anywhere || (rules_.splits_words && line.items == 0);
        if (!fits && may_divide && !object(word_)) {
            if (!divide_word(line)) break;
            continue;
        }
        if (!fits && line.items > 0) break;
        while (word_ < stop) {
            if (is_float(word_)) {
                line.room -= guide_.float_met(*object(word_)->box, line.room - line.used - line.space - width);
            } else {
                guide_.item_placed();
                ++line.items;
                if (word(word_).spaces > word(word_).start) line.seen_end = word(word_).spaces;
            }
            pass_word(line);
        }
        line.used += line.space + width;
        line.space = space;
    }
    return line;
}

void line_breaker::start(filled_line& line) {
    float space = 0;
    const float first_word = rules_.breaks_anywhere || is_done() ? 0 : group_width(group_end(), space);
    guide_.start_line(lines_, first_word, line.y, line.x, line.room);
}

void line_breaker::pass_word(filled_line& line) {
    line.end = words_.end_of(word_);
    line.ends_hard = word(word_).after == word_end::must_break;
    ++word_;
    cut_off_ = 0;
    next_edge_ = 0;
}

int line_breaker::group_end() const {
    int n = word_;
    while (n < words_.all().size() && word(n).after == word_end::joined) ++n;
    return std::min(n + 1, words_.all().size());
}

// Of what stays together, without the spaces behind it.
float line_breaker::group_width(int end, float& space) const {
    float width = -cut_off_;
    space = 0;
    for (int n = word_; n < end; ++n) {
        width += space + width_of(n);
        space = word(n).space_width;
    }
    return width;
}

// As many whole characters as fit, at least one on an empty line. True when the line may go on: the word has fitted
// after all, and was only glued to the next one.
bool line_breaker::divide_word(filled_line& line) {
    if (!next_edge_) edges_ = measure_(word(word_));
    const float before = line.used + line.space - cut_off_;
    size_t next = next_edge_;
    while (next < edges_.size()) {
        const bool is_first = next == next_edge_ && line.items == 0;
        if (before + edges_[next].x > line.room && !is_first) break;
        ++next;
    }
    const bool is_complete = next == edges_.size();
    if (is_complete || next > next_edge_) {
        guide_.item_placed();
        ++line.items;
    }
    if (is_complete) {
        line.used = before + word(word_).width;
        line.space = word(word_).space_width;
        line.seen_end = word(word_).spaces;
        pass_word(line);
    } else if (next > next_edge_) {
        next_edge_ = next;
        cut_off_ = edges_[next - 1].x;
        line.used = before + cut_off_;
        line.seen_end = line.end = edges_[next - 1].end;
    }
    return is_complete;
}

}  // namespace html

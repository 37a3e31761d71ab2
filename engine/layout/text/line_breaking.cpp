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
    const bool is_plain = objects_.is_empty() && !rules_.first_line_end && rules_.hyphen_width == 0;
    while (!is_done() && !line.ends_hard) {
        if (is_plain && take_whole_words(line)) continue;
        if (is_float(word_)) {
            meet_float(line, line.room - line.used);
            if (line.seen_end == word(word_).start) line.seen_end = words_.end_of(word_);
            pass_word(line);
            if (line.items == 0) start(line);
            continue;
        }
        if (line.items > 0 && (is_block(word_) || is_block(word_ - 1))) break;
        if (lines_ == 1 && line.items > 0 && rules_.first_line_end && word(word_).start >= rules_.first_line_end) break;
        const int stop = group_end(word_);
        float space = 0;
        const float width = group_width(word_, stop, space);
        const float used = line.used + line.space + width;
        const bool has_room = !rules_.wraps || hangs_out(line, stop) ||
                              (rules_.hyphen_width > 0 ? fits(line, stop, used, space) : is_enough(line, used));
        const bool may_divide = word(word_).is_divisible || (rules_.splits_words && line.items == 0);
        if (!has_room && may_divide && !object(word_) && !word(word_).is_whole) {
            if (!divide_word(line)) break;
            continue;
        }
        if (!has_room && line.items > 0) break;
        while (word_ < stop) {
            if (is_float(word_)) {
                meet_float(line, line.room - line.used - line.space - width);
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
    if (word_ && !is_done() && !next_edge_ && line.items > 0 && word(word_ - 1).after == word_end::hyphen) {
        line.hyphen = rules_.hyphen_width;
        line.used += line.hyphen;
    }
    line.is_too_long = rules_.ellipsis && !is_enough(line, line.used);
    return line;
}

// Beside what stands in the line already, it takes its place at the far end.
void line_breaker::meet_float(filled_line& line, float room) {
    const float taken = guide_.float_met(*object(word_)->box, room);
    line.room -= taken;
    if (rules_.from_right) line.x += taken;
}

// Most stand alone, and have room.
bool line_breaker::take_whole_words(filled_line& line) {
    if (next_edge_) return false;
    const text_word *const first = words_.all().begin() + word_, *const end = words_.all().end(), *next = first;
    for (bool goes_on = true; goes_on && next != end; ++next) {
        const float used = line.used + line.space + next->width;
        if (next->after == word_end::joined || (rules_.wraps && !is_enough(line, used))) break;
        if (next->spaces > next->start) line.seen_end = next->spaces;
        line.used = used, line.space = next->space_width;
        goes_on = next->after != word_end::must_break;
    }
    if (next == first) return false;
    guide_.item_placed();
    line.items += int(next - first);
    word_ += int(next - first) - 1;
    pass_word(line);
    return true;
}

void line_breaker::start(filled_line& line) {
    if (!is_done() && is_block(word_)) guide_.block_met(word(word_).object, line.y);
    float space = 0;
    const float first_word = is_done() || word(word_).is_divisible ? 0 : group_width(word_, group_end(word_), space);
    const line_start behind = lines_ == 1                                              ? line_start::first
                              : word_ && word(word_ - 1).after == word_end::must_break ? line_start::behind_break
                                                                                       : line_start::wrapped;
    guide_.start_line(behind, first_word, line.y, line.x, line.room);
}

// Whether words that make the line that wide can stand in it. Behind a soft hyphen either the hyphen has room, too, or
// the word goes on; only that of a line's first part may hang out.
bool line_breaker::fits(const filled_line& line, int end, float used, float space) const {
    const bool is_in_room = is_enough(line, used);
    while (is_enough(line, used)) {
        const bool ends_at_hyphen = end < words_.all().size() && word(end - 1).after == word_end::hyphen;
        if (!ends_at_hyphen || is_enough(line, used + rules_.hyphen_width)) return true;
        const int next = group_end(end);
        used += space;
        used += group_width(end, next, space);
        end = next;
    }
    return is_in_room && line.items == 0;
}

// Spaces and forced breaks end the line that they come behind, however long it is.
bool line_breaker::hangs_out(const filled_line& line, int end) const {
    const text_word& w = word(word_);
    return line.items > 0 && end == word_ + 1 && w.object < 0 && w.spaces == w.start;
}

void line_breaker::pass_word(filled_line& line) {
    line.end = words_.end_of(word_);
    line.ends_hard = word(word_).after == word_end::must_break;
    ++word_;
    cut_off_ = 0;
    next_edge_ = 0;
}

int line_breaker::group_end(int from) const {
    int n = from;
    const int last = words_.all().size() - 1;
    // A block has lines of its own, even where the room of an inline element stands beside it.
    while (n < last && word(n).after == word_end::joined && !is_block(n) && !is_block(n + 1)) ++n;
    return std::min(n, last) + 1;
}

// Of what stays together, without the spaces behind it.
float line_breaker::group_width(int from, int end, float& space) const {
    float width = from == word_ ? -cut_off_ : 0;
    space = 0;
    for (int n = from; n < end; ++n) {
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
        if (!is_first && !is_enough(line, before + edges_[next].x)) break;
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

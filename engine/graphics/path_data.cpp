/*
 * Reads the text of an outline, command letters followed by numbers, and draws it onto a path. One
 * path_reader serves two dialects: without a box it takes plain SVG numbers, with one also shares,
 * named axes and sums, and it notes in follows_box whether the result depends on the box. read
 * picks the command, run_command takes its arguments and draws, and the helpers below turn text
 * into absolute coordinates. Segments are drawn as they are read, so an error leaves the earlier
 * ones on the path.
 */
#include "graphics/path_data.h"

#include "foundation/text_convert.h"
#include "foundation/unicode_case.h"

#include <numbers>

namespace gool {

namespace {

enum class axis { x, y };

class path_reader {
public:
    // Without a box, the data is that of SVG.
    path_reader(tool::wchars text, path& target, const rectf* box) : text_(text), path_(target), box_(box) {}

    bool read() {
        for (;;) {
            text_ = text_.trim_left();
            if (text_.is_empty()) return true;
            const char16_t letter = next();
            // Bit 0x20 tells small letters from capitals in ASCII, and so relative from absolute.
            // The range test comes first, since the cast to char would make an M of 0x014D.
            if (letter < 0x80 && tool::chars("MLHVCSQTAZ").contains(char(letter & ~0x20))) {
                command_ = char(letter & ~0x20);
                is_relative_ = letter & 0x20;
                text_.pop_front();
            } else if (box_ && (letter == 'E' || letter == 'e')) {
                // Ties the outline to the box and leaves the current command as it is.
                text_.pop_front();
                follows_box = true;
                continue;
            } else if (!command_) {
                return false;
            }
            // Without a new letter, the last command runs again on the numbers that follow. Each
            // run has taken some text or fails, so the loop comes to an end.
            if (!run_command()) return false;
        }
    }

    bool follows_box = false;

private:
    bool run_command() {
        // Starts at the current point, so H and V change one coordinate and keep the other.
        pointf to = at_, c1, c2;
        const char command = command_;
        switch (command) {
            case 'M':
                if (!point(to)) return false;
                path_.move_to(to.x, to.y);
                start_ = to;
                // Further pairs after a move are lines: "M 10 10 20 20" moves once and then draws.
                command_ = 'L';
                break;
            case 'L':
                if (!point(to)) return false;
                path_.line_to(to.x, to.y);
                break;
            case 'H':
                if (!coordinate(to.x, axis::x)) return false;
                path_.line_to(to.x, to.y);
                break;
            case 'V':
                if (!coordinate(to.y, axis::y)) return false;
                path_.line_to(to.x, to.y);
                break;
            case 'C':
                if (!point(c1) || !point(c2) || !point(to)) return false;
                path_.bezier_to(to.x, to.y, c1.x, c1.y, c2.x, c2.y);
                break;
            case 'S':
                c1 = reflected("CS");
                if (!point(c2) || !point(to)) return false;
                path_.bezier_to(to.x, to.y, c1.x, c1.y, c2.x, c2.y);
                break;
            case 'Q':
                if (!point(c2) || !point(to)) return false;
                path_.quadratic_to(to.x, to.y, c2.x, c2.y);
                break;
            case 'T':
                c2 = reflected("QT");
                if (!point(to)) return false;
                path_.quadratic_to(to.x, to.y, c2.x, c2.y);
                break;
            case 'A':
                if (!arc(to)) return false;
                break;
            case 'Z':
                path_.close();
                to = start_;
                command_ = 'M';
                break;
        }
        at_ = to;
        // T keeps the control point it worked out itself, so a chain of them goes on smoothly.
        // After commands that aren't curves the value means nothing, which is why reflected looks
        // at previous_ first.
        control_ = c2;
        previous_ = command;
        return true;
    }

    bool arc(pointf& to) {
        float rx, ry, degrees;
        bool large, clockwise;
        if (!length(rx, axis::x) || !length(ry, axis::y)) return false;
        if (!number(degrees) || !flag(large) || !flag(clockwise) || !point(to)) {
            // An arc that breaks off is left out; what follows it still counts.
            to = at_;
            return !box_;
        }
        constexpr float to_radians = std::numbers::pi_v<float> / 180;
        // An arc that ends where it starts draws nothing.
        if (to != at_) path_.arc_to(to.x, to.y, rx, ry, degrees * to_radians, large, clockwise);
        return true;
    }

    // The control point that continues a curve smoothly, if there is one of these kinds.
    pointf reflected(tool::chars kinds) const {
        // Mirrored at the current point: at (10, 10), a control point at (8, 6) gives (12, 14).
        return kinds.contains(previous_) ? pointf{2 * at_.x - control_.x, 2 * at_.y - control_.y} : at_;
    }

    // ---- Coordinates

    bool point(pointf& out) {
        pointf p;
        if (!coordinate(p.x, axis::x) || !coordinate(p.y, axis::y)) return false;
        // Set only when both coordinates were read. Relative ones count from at_, so all points of
        // a curve are measured from its start and not from each other.
        out = p;
        return true;
    }

    bool coordinate(float& out, axis a) {
        float n;
        if (!length(n, a)) return false;
        if (is_relative_) {
            n += a == axis::x ? at_.x : at_.y;
        } else if (box_) {
            // In a box 100 wide with its left edge at 10, -20 becomes 80 here and 90 below.
            // Relative coordinates don't come this way, as a negative one only leads back.
            if (n < 0) n += extent(a), follows_box = true;
            n += a == axis::x ? box_->left : box_->top;
        }
        out = n;
        return true;
    }

    bool length(float& out, axis a) { return box_ ? length_in_box(out, a, 0) : number(out); }

    bool number(float& out) {
        skip_separators();
        double n;
        if (!tool::parse_double(text_, n)) return false;
        out = float(n);
        return true;
    }

    // One digit, also when nothing separates it from what follows.
    bool flag(bool& out) {
        skip_separators();
        if (next() != '0' && next() != '1') return false;
        // Taking a single character lets "0110" be the flags 0 and 1 and then the number 10.
        out = text_.pop_front() == '1';
        return true;
    }

    void skip_separators() {
        while (next() == ',' || tool::uchar::is_space(next())) text_.pop_front();
    }

    // ---- In a box

    float extent(axis a) const { return a == axis::x ? box_->width() : box_->height(); }

    // A number, a share of the box along this axis or a named one, or a sum of them in parentheses.
    bool length_in_box(float& out, axis a, int depth) {
        // Parentheses nest by way of sum and back here, so the limit keeps deep nesting from using
        // up the stack.
        constexpr int deepest = 32;
        skip_separators();
        if (depth > deepest) return false;
        if (next() == '(') {
            text_.pop_front();
            follows_box = true;
            return sum(out, a, depth + 1);
        }
        if (!number(out)) return false;
        if (next() != '*' && next() != '%') return true;
        follows_box = true;
        if (text_.pop_front() == '%') out /= 100;
        // A letter after the share names the side to measure, for this term alone: "0.5*y" is half
        // the height even in an x coordinate.
        if ((next() | 0x20) == 'x' || (next() | 0x20) == 'y') a = (text_.pop_front() | 0x20) == 'x' ? axis::x : axis::y;
        out *= extent(a);
        return true;
    }

    bool sum(float& total, axis a, int depth) {
        if (!length_in_box(total, a, depth)) return false;
        for (float term;;) {
            text_ = text_.trim_left();
            const char16_t sign = text_.pop_front();
            if (sign == ')') return true;
            // The sign is taken apart from its term, so "(100% - 4)" along a side of 200 is 200 -
            // 4 = 196. Two terms without a sign between them are an error.
            if ((sign != '+' && sign != '-') || !length_in_box(term, a, depth)) return false;
            total += sign == '+' ? term : -term;
        }
    }

    // The zero stands for the end of the text, so callers can compare characters without a test of
    // their own.
    char16_t next() const { return text_.is_empty() ? u'\0' : text_.front(); }

    tool::wchars text_;
    path& path_;
    const rectf* box_;
    // Absolute even while relative commands are read: at_ is where the last segment ended, start_
    // where closing leads back to.
    pointf at_, start_, control_;
    char command_ = 0, previous_ = 0;
    bool is_relative_ = false;
};

}  // namespace

bool parse_path_for_box(tool::wchars data, const rectf& box, path& target) {
    path_reader reader(data, target, &box);
    // False can mean an error or an outline that is the same for any box size; either way target
    // keeps what was drawn.
    return reader.read() && reader.follows_box;
}

}  // namespace gool

namespace html::svg {

bool parse_path_data(tool::wchars data, gool::path& target) { return gool::path_reader(data, target, nullptr).read(); }

}  // namespace html::svg

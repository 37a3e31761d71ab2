/*
 * Reads the commands of a shape value one after the other and draws each into a path at once.
 * read_shape_commands hands the first parameter to begin, which sets the start, and the later ones
 * to add, which draws one segment or closes the figure. Words and lengths are taken off the front
 * of items_, so the order of the take_ calls is the grammar. The current point, the start of the
 * figure and the last control point pass from one command to the next.
 */
#include "layout/paint/shape_commands.h"

namespace html {

using tool::value;

namespace {

class command_reader {
public:
    command_reader(gool::pointf corner, const shape_length& length, gool::path& out)
        : corner_(corner), length_(length), path_(out), at_(corner) {}

    // "from 10px 10px", perhaps behind the way to fill it.
    bool begin(tool::slice<value> items) {
        items_ = items;
        // Without this word the fill rule of the path stays as it was; "nonzero" is only skipped.
        if (take_word(u"evenodd")) path_.set_fill_rule(true);
        take_word(u"nonzero");
        if (!take_word(u"from")) return false;
        start_ = at_ = take_point(true);
        path_.start_figure(at_.x, at_.y);
        return true;
    }

    bool add(const value& command) {
        // What stands behind a slash is the second control point.
        const bool has_second = command.units() == value::slash_list && command.is(value::kind::array);
        items_ = has_second ? command.get_element(0).items() : command.items();
        if (take_word(u"close")) {
            path_.close();
            at_ = start_;
            return true;
        }
        // A word that doesn't match stays in front, so the next test sees it again.
        const bool is_move = take_word(u"move"), is_line = take_word(u"line"), is_hline = take_word(u"hline"),
                   is_vline = take_word(u"vline"), is_curve = take_word(u"curve"), is_smooth = take_word(u"smooth"),
                   is_arc = take_word(u"arc");
        if (!(is_move || is_line || is_hline || is_vline || is_curve || is_smooth || is_arc)) return false;
        const bool is_to = take_word(u"to");
        if (!is_to && !take_word(u"by")) return false;
        if (is_hline || is_vline) {
            // With the corner at x 10 and the current point at x 30, "hline to 20px" ends at 30
            // and "hline by 20px" at 50.
            const float base = is_to ? (is_hline ? corner_.x : corner_.y) : (is_hline ? at_.x : at_.y);
            (is_hline ? at_.x : at_.y) = base + take_length(is_hline);
            last_control_ = at_;
            path_.line_to(at_.x, at_.y);
            return true;
        }
        const gool::pointf to = take_point(is_to);
        // A smooth curve after a line, a move or an arc then mirrors this point in itself, and
        // gets its own start as control point.
        if (!is_curve && !is_smooth) last_control_ = to;
        if (is_move)
            path_.start_figure(to.x, to.y), start_ = to;
        else if (is_line)
            path_.line_to(to.x, to.y);
        else if (is_arc)
            add_arc(to);
        else
            add_curve(to, is_to, is_smooth, has_second ? command.get_element(1).items() : tool::slice<value>());
        // Only now, as add_curve still needs the point where the curve begins.
        at_ = to;
        return true;
    }

private:
    bool take_word(tool::wchars word) {
        if (items_.is_empty() || !items_[0].is_string() || items_[0].get_chars() != word) return false;
        items_ = items_.skip(1);
        return true;
    }
    // Lengths that are left out count as 0; nothing fails.
    float take_length(bool is_horizontal) {
        if (items_.is_empty()) return 0;
        const float length = length_(items_[0], is_horizontal);
        items_ = items_.skip(1);
        return length;
    }
    gool::pointf take_point(bool is_absolute) {
        const gool::pointf base = is_absolute ? corner_ : at_;
        const float x = take_length(true);
        return {base.x + x, base.y + take_length(false)};
    }

    // With one control point or two; a smooth one goes on as the last one ended.
    void add_curve(gool::pointf to, bool is_to, bool is_smooth, tool::slice<value> second) {
        // The last control point mirrored in the current point: 40,10 before 50,0 gives 60,-10.
        gool::pointf control = is_smooth ? gool::pointf{2 * at_.x - last_control_.x, 2 * at_.y - last_control_.y} : at_;
        if (is_smooth && !take_word(u"with")) {
            path_.quadratic_to(to.x, to.y, control.x, control.y);
        } else {
            take_word(u"with");
            gool::pointf next = take_point(is_to);
            if (!is_smooth) control = next;
            if (!second.is_empty()) items_ = second, next = take_point(is_to);
            if (is_smooth || !second.is_empty())
                path_.bezier_to(to.x, to.y, control.x, control.y, next.x, next.y);
            else
                path_.quadratic_to(to.x, to.y, control.x, control.y);
            // The next smooth curve mirrors the control point that came last before the end.
            control = next;
        }
        last_control_ = control;
    }

    void add_arc(gool::pointf to) {
        float rx = 0, ry = 0, turn = 0;
        bool is_large = false, is_clockwise = false;
        if (take_word(u"of")) {
            rx = ry = take_length(true);
            // One length serves for both radii, unless another follows before the words.
            if (!items_.is_empty() && !items_[0].is_string()) ry = take_length(false);
        }
        // In any order; what isn't known is skipped, and each pass takes at least one item, so
        // this ends.
        while (!items_.is_empty()) {
            if (take_word(u"cw"))
                is_clockwise = true;
            else if (take_word(u"large"))
                is_large = true;
            else if (take_word(u"rotate") && !items_.is_empty())
                turn = float(items_[0].get_angle()), items_ = items_.skip(1);
            else
                items_ = items_.skip(1);
        }
        path_.arc_to(to.x, to.y, rx, ry, turn, is_large, is_clockwise);
    }

    const gool::pointf corner_;
    const shape_length& length_;
    gool::path& path_;
    tool::slice<value> items_;
    gool::pointf start_, at_, last_control_;
};

}  // namespace

// On false, the path already holds what came before the command that failed.
bool read_shape_commands(const tool::function_value& call, gool::pointf corner, const shape_length& length,
                         gool::path& out) {
    command_reader reader(corner, length, out);
    if (call.params.is_empty() || !reader.begin(call.param(0).items())) return false;
    for (int i = 1; i < call.params.size(); ++i) {
        if (!reader.add(call.param(i))) return false;
    }
    return true;
}

}  // namespace html

/*
 * Translates the line notations of grid styles into track numbers counted from 0. read_areas turns
 * a template picture into named ranges, and name_lines writes their edges into line_names, where
 * find_line and get_span look names up. read_lines resolves an item's two sides this way, so the
 * names must be in place before it. count_tracks_before counts from the template alone, while the
 * other lookups by number shift by added_before. get_room_between_lines needs sized tracks, as it
 * reads their pixels.
 */
#include "layout/flows/css_grid_lines.h"

#include "view/view.h"

namespace html::layout {

using tool::value;

namespace {

bool has_word(tool::wchars words, tool::wchars wanted) {
    while (!(words = words.trim_left()).is_empty()) {
        // Compares whole words, so "menu" isn't found in "menu-start".
        if (words.chop(' ') == wanted) return true;
    }
    return false;
}

}  // namespace

named_areas read_areas(const value& picture, int first_column, int first_row) {
    named_areas areas;
    int row = first_row;
    for (const value& line : picture.is_array() ? picture.style_items() : tool::slice<value>()) {
        // One line that isn't a string voids the whole picture.
        if (!line.is_string()) return {};
        int column = first_column;
        for (tool::wchars rest = line.get_chars(); !(rest = rest.trim_left()).is_empty(); ++column) {
            const tool::ustring name(rest.chop(' '));
            // A dot leaves the cell without a name, but the loop still counts its column.
            if (name == u".") continue;
            css_grid_area* known = areas.find(name);
            if (!known) known = &(areas[name] = {{column, 0}, {row, 0}});
            // "a a b" from column 0 gives a the columns 0 to 2 and b 2 to 3, ends not included. A
            // further row with the same name moves the end of its rows down.
            known->columns.end = std::max(known->columns.end, column + 1), known->rows.end = row + 1;
        }
        ++row;
    }
    return areas;
}

void name_lines(const named_areas& areas, css_grid& grid) {
    auto name = [](css_grid_tracks& along, int line, const tool::ustring& area, std::u16string_view side) {
        if (size_t(line) >= along.line_names.size()) along.line_names.resize(size_t(line) + 1);
        // Added to what is there, since one line can end an area and start the next: " head-end
        // main-start".
        along.line_names[size_t(line)] += u" " + area + side;
    };
    for (const auto& [area, place] : areas) {
        name(grid.columns, place.columns.first, area, u"-start"), name(grid.columns, place.columns.end, area, u"-end");
        name(grid.rows, place.rows.first, area, u"-start"), name(grid.rows, place.rows.end, area, u"-end");
    }
}

// ---- Lines

namespace {

// Real lines are counted from 0, so this can't be mistaken for one.
constexpr int no_line = -1;

// "3", "menu", "menu 2", "span 2" or "span menu".
struct line_name {
    bool is_span = false;
    int number = 0;  // 0 where none is given
    tool::ustring name;
};

line_name read_line(const value& line) {
    line_name l;
    for (const value& item : line.style_items()) {
        if (item.is_number()) {
            // A number that carries a unit is a span, even without the word.
            l.is_span |= item.units() != 0;
            l.number = std::clamp(item.get_int(), -most_grid_lines, most_grid_lines);
        } else if (item.is_string() && item.get_chars() == u"span") {
            l.is_span = true;
        } else if (item.is_string()) {
            l.name = item.get_string();
        }
    }
    return l;
}

// Lines are counted from 1, or from −1 at the template's end backwards; those of one name likewise. Behind the
// template, every line has all names.
int find_line(const line_name& wanted, const css_grid_tracks& along, std::u16string_view side) {
    const int n = wanted.number, count = along.template_count;
    if (wanted.is_span || (!n && wanted.name.is_empty())) return no_line;
    if (wanted.name.is_empty()) return std::max(0, along.added_before + (n < 0 ? count + 1 + n : n - 1));
    std::vector<int> lines;
    auto find = [&](tool::wchars name) {
        for (size_t i = 0; i < along.line_names.size(); ++i) {
            if (has_word(along.line_names[i].to_slice(), name)) lines.push_back(int(i));
        }
    };
    // A bare name means the edge of its area first, such as "menu-start", and a line of exactly
    // that name second. With a number, the exact name is all that counts.
    if (!n) find((wanted.name + side).to_slice());
    if (lines.empty()) find(wanted.name.to_slice());
    const int at = n < 0 ? int(lines.size()) + n : std::max(n, 1) - 1;
    if (at >= 0 && size_t(at) < lines.size()) return lines[size_t(at)];
    return n > 0 ? along.added_before + count + 1 + at - int(lines.size()) : no_line;
}

// How many tracks lie between this line and the one that a span ends at; backwards from the end of an item.
int get_span(const line_name& span, const css_grid_tracks& along, int from, int way) {
    // Anything but a span takes one track.
    if (!span.is_span) return 1;
    int left = std::max(1, span.number);
    if (span.name.is_empty()) return left;
    for (int line = from + way; from != no_line && line >= 0 && size_t(line) < along.line_names.size(); line += way) {
        if (has_word(along.line_names[size_t(line)].to_slice(), span.name.to_slice()) && !--left)
            return std::abs(line - from);
    }
    return 1;
}

}  // namespace

wanted_tracks read_lines(const value& start, const value& end, const css_grid_tracks& along) {
    const line_name from = read_line(start);
    // A single name stands for both sides of its area.
    const line_name to = end.is_defined() || from.is_span || from.number ? read_line(end) : from;
    int first = find_line(from, along, u"-start"), last = find_line(to, along, u"-end");
    if (first == no_line && last == no_line)
        return {no_line, std::max(get_span(from, along, no_line, 1), get_span(to, along, no_line, 1))};
    if (last == no_line) return {first, get_span(to, along, first, 1)};
    if (first == no_line) {
        const int span = get_span(from, along, last, -1);
        return {std::max(0, last - span), span};
    }
    // Sides given in reverse are swapped, and two equal lines still take one track.
    if (last < first) std::swap(first, last);
    return {first, std::max(1, last - first)};
}

int count_tracks_before(const value& start, const value& end, const css_grid_tracks& along) {
    if (start.is_undefined() && end.is_undefined()) return 0;
    int first = 0;
    const line_name from = read_line(start), to = read_line(end);
    for (const line_name* line : {&from, &to}) {
        // Names and spans alone don't reach before the template; a span at the start is counted
        // along with a numbered end below.
        if (line->is_span || !line->name.is_empty() || !line->number) continue;
        const int at = line->number < 0 ? along.template_count + 1 + line->number : line->number - 1;
        first = std::min(first, line == &from || !from.is_span ? at : at - std::max(1, from.number));
    }
    return -first;
}

// ---- Positioned children

gool::rect get_room_between_lines(const element& grid, const element& child, gool::rect box) {
    const css_grid* made = css_grid::of(grid);
    if (!made || !child.used_style().grid.is_set()) return box;
    const grid_style &s = *child.used_style().grid, &around = *grid.used_style().grid;
    const layout_record& l = grid.layout();
    // The grid keeps areas by item and not by name, so the picture is read again, shifted by the
    // tracks added before the template.
    const named_areas areas =
        read_areas(around.grid_template_areas, made->columns.added_before, made->rows.added_before);
    const css_grid_area* area = s.grid_area.is_string() ? areas.find(s.grid_area.get_string()) : nullptr;
    auto narrow = [&](const css_grid_tracks& along, const value& start, const value& end, const track_range* named,
                      int before, int& from, int& to) {
        const int first = named ? named->first : find_line(read_line(start), along, u"-start");
        int last = named ? named->end : find_line(read_line(end), along, u"-end");
        // With neither side given, the box keeps its edges in this direction.
        if (first == no_line && last == no_line) return;
        // The first line is known here, since the case without both has returned.
        if (last == no_line && read_line(end).is_span) last = first + get_span(read_line(end), along, first, 1);
        const int count = int(along.tracks.size());
        if (first >= 0 && first < count) from = before + along.tracks[size_t(first)].start;
        // A line has a gap around it: an end takes the far edge of the track before it, a start
        // the near edge of the track after it. Lines outside the tracks leave the edge of the box
        // as it was.
        if (last > 0 && last <= count) to = before + along.tracks[size_t(last - 1)].end;
    };
    narrow(made->columns, s.grid_column_start, s.grid_column_end, area ? &area->columns : nullptr,
           l.inner_insets().left, box.left, box.right);
    narrow(made->rows, s.grid_row_start, s.grid_row_end, area ? &area->rows : nullptr, l.inner_insets().top, box.top,
           box.bottom);
    return box;
}

}  // namespace html::layout

// Where a long box can be cut, so that its pieces stand side by side.
#pragma once

#include "dom/element.h"

#include <vector>

namespace html::layout {

// From its first pixel to behind its last one.
struct stretch {
    int top, bottom;
    int height() const { return bottom - top; }
};

// Columns of one height, which the last ones needn't fill.
struct column_run {
    std::vector<stretch> columns;
    int height = 0;
    bool is_against_wishes = false;  // some of what should stay together is cut
    int end = 0;                     // where the next one would begin
};

// Looks once through what a laid-out box holds; then finds cuts for any height.
class column_cuts {
public:
    column_cuts(view&, element& box, int height);

    static constexpr int most_columns = 1000;
    column_run fill(int column_height, int from = 0, int most = most_columns) const;
    // That many columns, as low as they can be, but none above the limit.
    column_run balance(int count, int limit, int from = 0) const;

private:
    // Sorted by their tops, so that those that reach across a place are found from there upwards.
    class obstacles {
    public:
        void add(stretch s) { all_.push_back({s, 0}); }
        void sort();
        // The next places at or above, and at or below this one, that none reaches across.
        int free_above(int y) const;
        int free_below(int y) const;
        template <class Visit>
        void for_each_across(int y, Visit&&) const;

    private:
        struct obstacle {
            stretch at;
            int lowest_so_far;
        };
        std::vector<obstacle> all_;
    };

    void look_into(element& box, int top);
    void look_at(element& item, int top);
    void look_at_lines(element& text, int top);
    void look_between(const element& above, const element& below, stretch gap);
    // The end of the column, and where the next one begins.
    stretch find_cut(int from, int limit, bool& is_against_wishes) const;

    view& view_;
    const int height_;
    int end_ = 0;                  // without the last margin, which may hang out
    int lowest_ = INT32_MAX;       // that can be seen of the box that is looked into
    obstacles firm_;               // lines, pictures: a column gets higher rather than cut them
    obstacles wishes_;             // what should stay together while there is a way
    obstacles gaps_;               // between boxes, and a pixel of both; no column begins or ends with one
    std::vector<stretch> breaks_;  // that somebody has asked for
};

}  // namespace html::layout

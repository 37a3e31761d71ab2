// The columns or the rows of a grid whose sizes are found together.
#pragma once

#include "css/values/grid_track.h"
#include "graphics/geometry.h"

#include <vector>

namespace html::layout {

struct grid_spacing {
    int pixels = 0;
    int flex = 0;  // thousandths
    void raise_to(grid_spacing other) { pixels = std::max(pixels, other.pixels), flex = std::max(flex, other.flex); }
};

// What a cell asks for along one axis.
struct grid_need {
    int min = 0, max = gool::unset_int;
    int flex = 0, pref = 0;
    grid_spacing before, after;
};

struct grid_track : track_sizes {
    grid_spacing space;                // before the track
    int space_size = 0, position = 0;  // the space as it has been solved, and where the track begins after it
};

// There is one more of them than tracks: the last holds the space at the end.
class grid_tracks {
public:
    int count() const { return std::max(0, int(lines_.size()) - 1); }
    void clear() { lines_.clear(), spans_.clear(); }
    void clear_sizes();
    void ensure_count(int count) {
        if (count > 0 && count >= int(lines_.size())) lines_.resize(size_t(count) + 1);
    }
    grid_track& operator[](int index) { return lines_[size_t(index)]; }
    const grid_track& operator[](int index) const { return lines_[size_t(index)]; }

    // The gap lies between tracks, not around them. Cells over several tracks come after those in one.
    void add(int track, grid_need, grid_spacing gap);
    void add(int first, int last, const grid_need&);

    int min_total() const;
    int pref_total() const;

    // Gives every track its size and position. What can't be kept together is given up by its importance.
    void solve(int length);
    // From the first to the last track, without the space around them.
    int extent(int first, int last) const {
        return lines_[size_t(last)].position + lines_[size_t(last)].size - lines_[size_t(first)].position;
    }
    int total() const { return lines_.empty() ? 0 : lines_.back().position; }

private:
    // A cell over several tracks that may need more than they have.
    struct span {
        int min, max;
        int first, last;
    };
    // Spaces and tracks in turn, beginning with the space before the first.
    struct part {
        double size;  // the least at first
        int least, most, flex;
    };

    using parts = std::vector<part>;

    parts get_parts() const;
    bool is_flexible(const span&, const parts&) const;
    int extent_of(const span&, const parts&) const;
    void widen(const span&, parts&) const;
    bool share_in_proportion(parts&, int length) const;
    void solve_constraints(parts&, int length) const;
    void share_above_minima(parts&, int length) const;

    std::vector<grid_track> lines_;
    std::vector<span> spans_;
};

}  // namespace html::layout

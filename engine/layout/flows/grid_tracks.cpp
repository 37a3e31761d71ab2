/*
 * Finds the sizes and positions of the columns or rows of a grid from what its cells ask for.
 * Tracks are made first, then the needs of single cells are added, then those of cells over
 * several tracks, which are compared with the minima gathered so far; solving comes last. Solving
 * works on a flat list of spaces and tracks in turn. It first shares the length by weight, and if
 * that breaks a limit it turns to the constraint solver or, with many tracks, to a simpler
 * distribution. Whole pixels are then written back into the tracks.
 */
#include "layout/flows/grid_tracks.h"

#include "layout/flows/constraint_solver.h"
#include "layout/spring_distribution.h"

#include <climits>

namespace html::layout {

using gool::is_set;
using gool::or_zero;

// The number of tracks stays. The spans must go too, since they were kept or dropped by the old
// minima.
void grid_tracks::clear_sizes() {
    lines_.assign(lines_.size(), {});
    spans_.clear();
}

void grid_tracks::add(int index, grid_need need, grid_spacing gap) {
    // The gap is a lower bound, not an addition. The space between two tracks is shared by both,
    // so the largest wish wins: 5 after one and 8 before the next, with a gap of 6, make 8.
    if (index > 0) need.before.raise_to(gap);
    if (index + 1 < count()) need.after.raise_to(gap);
    grid_track& track = lines_[size_t(index)];
    track.min = track.size = std::max(track.min, need.min);
    int pref = std::max(need.pref, need.min);
    if (is_set(need.max)) {
        track.max = std::min(track.max, or_zero(need.max));
        // A wish can't exceed the maximum: 80 under a maximum of 50 counts as 50.
        pref = std::min(pref, track.max);
    }
    track.pref = std::max(track.pref, pref);
    track.size_flex = std::max(track.size_flex, need.flex);
    track.space.raise_to(need.before);
    lines_[size_t(index) + 1].space.raise_to(need.after);
}

void grid_tracks::add(int first, int last, const grid_need& need) {
    lines_[size_t(first)].space.raise_to(need.before);
    lines_[size_t(last) + 1].space.raise_to(need.after);
    int64_t least = lines_[size_t(first)].min;
    for (int i = first + 1; i <= last; ++i) least += lines_[size_t(i)].space.pixels + lines_[size_t(i)].min;
    // Minima and spaces only grow, so a cell that already fits in them can be forgotten unless it
    // has a maximum or a spring. Tracks of 30 and 40 with 5 between them have 75, and a cell that
    // needs 60 adds nothing.
    if (need.min < least && !is_set(need.max) && !need.flex) return;
    spans_.push_back({need.min, is_set(need.max) ? or_zero(need.max) : INT_MAX, first, last});
}

// ---- Spaces and tracks in one list

grid_tracks::parts grid_tracks::get_parts() const {
    // The space before track i is at 2 * i and the track itself at 2 * i + 1. The last line has
    // only a space, so its track is removed: two tracks give five parts.
    parts all;
    all.reserve(2 * lines_.size());
    for (const grid_track& t : lines_) {
        all.push_back({double(t.space.pixels), t.space.pixels, INT_MAX, t.space.flex});
        // A minimum holds over a maximum.
        all.push_back({double(t.min), t.min, std::max(t.min, t.max), t.size_flex});
    }
    if (!all.empty()) all.pop_back();
    return all;
}

namespace {

auto parts_of(auto& parts, int first_track, int last_track) {
    // Runs from the first track to the last with the spaces between them, but not those outside.
    // Tracks 1 to 2 are the parts 3, 4 and 5.
    return std::span(parts).subspan(size_t(2 * first_track + 1), size_t(2 * (last_track - first_track) + 1));
}

}  // namespace

int grid_tracks::min_total() const {
    parts all = get_parts();
    // Widening works on the copy, so asking for the total changes no track.
    for (const span& s : spans_) widen(s, all);
    double sum = 0;
    for (const part& p : all) sum += p.size;
    return int(std::min(sum, double(INT_MAX)));
}

int grid_tracks::pref_total() const {
    int64_t sum = 0;
    // A track with a maximum counts with that instead of its preferred size. Cells over several
    // tracks have no say here.
    for (const grid_track& t : lines_) sum += t.space.pixels + (t.max < INT_MAX ? t.max : t.pref);
    return int(std::min<int64_t>(sum, INT_MAX));
}

int grid_tracks::extent_of(const span& s, const parts& all) const {
    double sum = 0;
    for (const part& p : parts_of(all, s.first, s.last)) sum += p.size;
    // The small addition keeps a sum like 99.9999999 from being cut to 99.
    return int(std::min(sum + 1e-6, double(INT_MAX)));
}

bool grid_tracks::is_flexible(const span& s, const parts& all) const {
    const auto inside = parts_of(all, s.first, s.last);
    return std::any_of(inside.begin(), inside.end(), [](const part& p) { return p.flex > 0; });
}

// What the tracks lack is shared among them evenly.
void grid_tracks::widen(const span& s, parts& all) const {
    // The present extent is measured, so what an earlier span has added counts for a later one
    // that overlaps it.
    int missing = s.min - extent_of(s, all);
    for (int track = s.first; track <= s.last && missing > 0; ++track) {
        // Dividing by the tracks still to come leaves no remainder: 10 missing over three tracks
        // are given out as 3, 3 and 4.
        const int share = missing / (s.last - track + 1);
        all[size_t(2 * track + 1)].size += share;
        missing -= share;
    }
}

// ---- Solving

// Among more tracks than this a single one hardly matters, and the solution would take long.
constexpr int most_solved = 100;

void grid_tracks::solve(int length) {
    parts all = get_parts();
    const bool has_springs = std::any_of(all.begin(), all.end(), [](const part& p) { return p.flex > 0; });
    // Without springs and spans the parts keep their least sizes, and the rest of the length stays
    // unused.
    if ((has_springs || !spans_.empty()) && !share_in_proportion(all, length)) {
        // The failed attempt may have changed some sizes, so the list is built anew.
        all = get_parts();
        try {
            if (count() <= most_solved)
                solve_constraints(all, length);
            else
                share_above_minima(all, length);
        } catch (const constraint_error&) {
            // When the solver gives up, the tracks fall back to their minima.
            all = get_parts();
        }
    }
    // Whole pixels; the last spring takes what they leave.
    int left = length;
    grid_track* last_spring = nullptr;
    for (size_t i = 0; i < all.size(); ++i) {
        grid_track& t = lines_[i / 2];
        const int size = int(all[i].size + 1e-6);
        (i % 2 ? t.size : t.space_size) = size;
        left -= size;
        if (i % 2 && t.size_flex > 0) last_spring = &t;
    }
    // Three equal springs in 100 pixels get 33 each by cutting, and the last one becomes 34.
    // Springs in spaces don't take this remainder.
    if (left > 0 && last_spring) last_spring->size += left;
    int at = 0;
    for (grid_track& t : lines_) {
        // The line after the last track gets a position too, which is the end of the grid that
        // total() answers.
        t.position = at += t.space_size;
        at += t.size;
    }
}

// The usual case: everything fits as it is, and the springs share the rest by their weights. False when one of them,
// or a cell over several tracks, would get less than it needs or more than it may have.
bool grid_tracks::share_in_proportion(parts& all, int length) const {
    for (const span& s : spans_) {
        // Such a cell gets nothing from the springs, so its tracks must grow before the rest is
        // measured.
        if (!is_flexible(s, all)) widen(s, all);
    }
    double rest = length;
    int64_t weight = 0;
    for (const part& p : all) weight += p.flex, rest -= p.flex ? 0 : p.size;
    if (rest < 0) return false;
    for (part& p : all) {
        if (!p.flex) continue;
        p.size = rest * p.flex / double(weight);
        if (p.size < p.least - 1e-6 || p.size > p.most + 1e-6) return false;
    }
    if (!weight && rest > 0) {
        // Without springs, the tracks that cells reach over take it.
        std::vector<bool> is_spanned(lines_.size());
        for (const span& s : spans_) std::fill(is_spanned.begin() + s.first, is_spanned.begin() + s.last + 1, true);
        // The divisor isn't zero: solve() comes here only with springs or spans, and without
        // weight there are no springs. With 30 left over and two spanned tracks, each grows by 15.
        const double share = rest / double(std::count(is_spanned.begin(), is_spanned.end(), true));
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (is_spanned[i]) all[2 * i + 1].size += share;
        }
    }
    return std::all_of(spans_.begin(), spans_.end(), [&](const span& s) {
        const int extent = extent_of(s, all);
        return extent >= s.min && extent <= s.max;
    });
}

void grid_tracks::solve_constraints(parts& all, int length) const {
    // How much each wish weighs when not all can be had.
    constexpr double for_size = 0.96, for_max = 0.93, for_min = 0.9, for_proportion = 0.6;
    constexpr double for_span_min = 1, for_span_max = 0.5;
    using relation = constraint_solver::relation;
    using term = constraint_solver::term;

    constraint_solver solver;
    // Ties the springs together: weights of 1000 and 2000 ask for one and two thousand units, so
    // the second becomes twice the first.
    const int unit = solver.add_variable(1);  // what a spring gets for each thousandth
    std::vector<int> variables;               // −1 for a fixed space
    std::vector<term> sum;
    double free = length;
    for (size_t i = 0; i < all.size(); ++i) {
        const part& p = all[i];
        if (i % 2 == 0 && !p.flex) {
            variables.push_back(-1);
            // Fixed spaces are no variables. Their pixels are taken off the length here, and off
            // the needs of the spans that contain them further down.
            free -= p.least;
            continue;
        }
        const int variable = solver.add_variable();
        variables.push_back(variable);
        sum.push_back({variable, 1});
        const term size[] = {{variable, 1}}, proportion[] = {{unit, double(p.flex)}, {variable, -1}};
        // A track without a spring wants exactly its minimum, while a spring may grow beyond it.
        solver.add(size, p.flex ? relation::at_least : relation::equal, p.least, p.flex ? for_min : for_size);
        if (p.flex) solver.add(proportion, relation::equal, 0, for_proportion);
        if (p.most < INT_MAX) solver.add(size, relation::at_most, p.most, for_max);
    }
    solver.add(sum, relation::equal, free);
    for (const span& s : spans_) {
        std::vector<term> inside;
        double fixed = 0;
        for (int i = 2 * s.first + 1; i <= 2 * s.last + 1; ++i) {
            const int variable = variables[size_t(i)];
            if (variable < 0)
                fixed += all[size_t(i)].least;
            else
                inside.push_back({variable, 1});
        }
        // A cell of 100 over two tracks with a fixed space of 10 between them asks the tracks for
        // 90.
        solver.add(inside, relation::at_least, s.min - fixed, for_span_min);
        if (s.max < INT_MAX) solver.add(inside, relation::at_most, s.max - fixed, for_span_max);
    }
    solver.solve();
    for (size_t i = 0; i < all.size(); ++i) {
        if (variables[i] >= 0) all[i].size = solver.value(variables[i]);
    }
}

void grid_tracks::share_above_minima(parts& all, int length) const {
    // Spans are met beforehand by widening, because the distributor knows only single parts. Their
    // maxima aren't looked at on this path.
    for (const span& s : spans_) widen(s, all);
    flex_distributor springs;
    springs.reserve(int(all.size()));
    for (const part& p : all) springs.add(int(p.size), p.most < INT_MAX ? p.most : gool::unset_int, p.flex);
    springs.distribute(length, false);
    for (size_t i = 0; i < all.size(); ++i) all[i].size = springs.result(int(i));
}

}  // namespace html::layout

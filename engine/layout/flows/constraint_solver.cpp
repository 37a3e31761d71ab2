/*
 * Holds a table in which each row writes one variable as a constant plus multiples of variables
 * that are 0 at present, with costs_ saying what one more of those would cost. add turns a
 * constraint into such a row, and solve keeps swapping a variable at 0 for one in a row until no
 * swap gains. value then reads the constants. add takes the terms as they come, so their variables
 * must still be at 0: variables come first, then constraints, then solve.
 */
#include "layout/flows/constraint_solver.h"

#include <algorithm>
#include <cmath>

namespace html::layout {

namespace {

constexpr double tiny = 1e-9;

// A binary search, so terms must be in order of their variables, with one term for each. The
// pointer lasts until the vector changes.
const constraint_solver::term* find_term(const std::vector<constraint_solver::term>& terms, int variable) {
    auto at = std::lower_bound(terms.begin(), terms.end(), variable,
                               [](const constraint_solver::term& t, int v) { return t.variable < v; });
    return at != terms.end() && at->variable == variable ? &*at : nullptr;
}

// to += factor × from, without one variable. Both are in order.
void add_scaled(std::vector<constraint_solver::term>& to, const std::vector<constraint_solver::term>& from,
                double factor, int without, std::vector<constraint_solver::term>& room) {
    room.clear();
    auto a = to.begin();
    auto b = from.begin();
    while (a != to.end() || b != from.end()) {
        constraint_solver::term next{};
        // When both lists have the variable, both flags are set and the factors are summed. With
        // factor 0.5, {1: 2, 3: 1} and {1: -4, 2: 1} give {2: 0.5, 3: 1}, as variable 1 cancels
        // out.
        const bool takes_a = b == from.end() || (a != to.end() && a->variable <= b->variable);
        const bool takes_b = a == to.end() || (b != from.end() && b->variable <= a->variable);
        next.variable = takes_a ? a->variable : b->variable;
        if (takes_a) next.factor += (a++)->factor;
        if (takes_b) next.factor += factor * (b++)->factor;
        if (next.variable != without && std::abs(next.factor) > tiny) room.push_back(next);
    }
    to.swap(room);
}

}  // namespace

int constraint_solver::add_variable(double pull) {
    costs_.push_back({0, pull});
    return int(costs_.size()) - 1;
}

// Two more variables say how far the sum is below the value and above it. One of them begins as what is missing while
// everything else is 0.
void constraint_solver::add(std::span<const term> terms, relation r, double value, double strength) {
    // For x at least 5, below = 5 - x + above. For a value of -3, above = 3 + x + below instead,
    // so that the constant isn't negative at the start.
    const int below = add_variable(), above = add_variable();
    auto charge = [&](int variable, bool matters) {
        // The side that the relation allows stays free of charge and merely takes up the
        // difference.
        if (!matters) return;
        (strength >= required ? costs_[size_t(variable)].required : costs_[size_t(variable)].wanted) =
            strength >= required ? 1 : strength;
    };
    charge(below, r != relation::at_most);
    charge(above, r != relation::at_least);

    const bool is_short = value >= 0;
    row added = {is_short ? below : above, std::abs(value), {terms.begin(), terms.end()}};
    std::sort(added.terms.begin(), added.terms.end(),
              [](const term& a, const term& b) { return a.variable < b.variable; });
    if (is_short) {
        for (term& t : added.terms) t.factor = -t.factor;
    }
    // The new variable has a higher number than those of the terms, so the order holds without
    // another sort.
    added.terms.push_back({is_short ? above : below, 1});

    // A variable with a row has no cost of its own: it is passed on to the terms. For a required x
    // of at least 5, missed_ grows by 5 and x gets -1, so letting x grow gains.
    const cost each = std::exchange(costs_[size_t(added.variable)], {});
    missed_ += each.required * added.constant;
    for (const term& t : added.terms) {
        cost& c = costs_[size_t(t.variable)];
        c.required += each.required * t.factor, c.wanted += each.wanted * t.factor;
    }
    rows_.push_back(std::move(added));
}

// The simplex method: a variable that makes the whole cheaper grows until another one is 0.
void constraint_solver::solve() {
    constexpr int patience = 50;
    const int64_t most_steps = 1000 + 50 * int64_t(rows_.size());
    int without_progress = 0;
    for (int64_t step = 0; step < most_steps; ++step) {
        const int entering = find_entering(without_progress > patience);
        if (entering < 0) {
            if (missed_ > 1e-6) throw constraint_error("layout constraints contradict each other");
            return;
        }
        const int leaving = find_leaving(entering);
        // No row shrinks as this variable grows, so nothing would stop it.
        if (leaving < 0) break;
        // A row whose constant is 0 lets the entering variable grow by nothing, and such steps
        // could repeat for ever.
        without_progress = rows_[size_t(leaving)].constant > tiny ? 0 : without_progress + 1;
        exchange(leaving, entering);
    }
    throw constraint_error("layout constraints have no solution within reach");
}

// The one that gains the most; the first that gains anything, when care is needed not to go round in circles.
int constraint_solver::find_entering(bool careful) const {
    int best = -1;
    for (size_t i = 0; i < costs_.size(); ++i) {
        const cost& c = costs_[i];
        // What is wanted counts once the required cost is as good as 0.
        const bool gains = c.required < -tiny || (c.required < tiny && c.wanted < -tiny);
        if (!gains) continue;
        if (careful) return int(i);
        const cost least = best < 0 ? cost() : costs_[size_t(best)];
        if (c.required < least.required - tiny ||
            (c.required < least.required + tiny && c.wanted < least.wanted - tiny))
            best = int(i);
    }
    return best;
}

int constraint_solver::find_leaving(int entering) const {
    int found = -1;
    double least = 0;
    for (size_t i = 0; i < rows_.size(); ++i) {
        const term* t = find_term(rows_[i].terms, entering);
        // Rows that grow along with the variable, or don't have it, set no limit.
        if (!t || t->factor > -tiny) continue;
        // With 6 - 2x, x can grow to 3. Of equal limits the lowest variable wins, which together
        // with the careful choice above rules out circles.
        const double limit = -rows_[i].constant / t->factor;
        const bool is_first = found < 0 || limit < least - tiny ||
                              (limit < least + tiny && rows_[i].variable < rows_[size_t(found)].variable);
        if (is_first) found = int(i), least = limit;
    }
    return found;
}

void constraint_solver::exchange(int leaving_row, int entering) {
    row& moved = rows_[size_t(leaving_row)];
    // Solves the row for the entering variable: s = 6 - 2x + y becomes x = 3 - 0.5s + 0.5y.
    const double factor = find_term(moved.terms, entering)->factor;
    const int leaving = std::exchange(moved.variable, entering);
    std::erase_if(moved.terms, [&](const term& t) { return t.variable == entering; });
    for (term& t : moved.terms) t.factor /= -factor;
    moved.constant /= -factor;
    const auto place = std::lower_bound(moved.terms.begin(), moved.terms.end(), leaving,
                                        [](const term& t, int v) { return t.variable < v; });
    moved.terms.insert(place, {leaving, 1 / factor});

    std::vector<term> room;
    for (size_t i = 0; i < rows_.size(); ++i) {
        const term* t = int(i) == leaving_row ? nullptr : find_term(rows_[i].terms, entering);
        if (!t) continue;
        // Copied first, because add_scaled swaps out the vector that t points into.
        const double times = t->factor;
        // The smallest limit was chosen, so anything below 0 here is rounding.
        rows_[i].constant = std::max(0.0, rows_[i].constant + times * moved.constant);
        add_scaled(rows_[i].terms, moved.terms, times, entering, room);
    }
    const cost each = std::exchange(costs_[size_t(entering)], {});
    missed_ += each.required * moved.constant;
    for (const term& t : moved.terms) {
        cost& c = costs_[size_t(t.variable)];
        c.required += each.required * t.factor, c.wanted += each.wanted * t.factor;
    }
}

double constraint_solver::value(int variable) const {
    for (const row& r : rows_) {
        if (r.variable == variable) return r.constant;
    }
    // A variable without a row is one of those at 0.
    return 0;
}

}  // namespace html::layout

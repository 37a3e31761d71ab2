// Finds the values of variables that keep linear constraints as well as they can be kept together.
#pragma once

#include "foundation/error.h"

#include <span>
#include <vector>

namespace html::layout {

// Lives for one question. Values are never below 0. What a constraint misses its value by is charged with its strength,
// and the solution is the cheapest one; of several, it is always the same.
class constraint_solver {
public:
    struct term {
        int variable;
        double factor;
    };
    enum class relation { equal, at_most, at_least };
    static constexpr double required = 1'001'001'000;

    // The variable is pulled to 0 with this strength.
    int add_variable(double pull = 0);
    void add(std::span<const term>, relation, double value, double strength = required);

    // Throws constraint_error when the required constraints contradict each other.
    void solve();
    double value(int variable) const;

private:
    // Required constraints come first, however much the others would gain.
    struct cost {
        double required = 0, wanted = 0;
    };
    // A variable expressed by those that are 0 at present, which are in order.
    struct row {
        int variable;
        double constant;
        std::vector<term> terms;
    };

    int find_entering(bool careful) const;
    int find_leaving(int entering) const;
    void exchange(int leaving_row, int entering);

    std::vector<row> rows_;
    std::vector<cost> costs_;  // of each variable that is 0: what one more of it costs
    double missed_ = 0;        // by required constraints
};

class constraint_error final : public tool::error {
public:
    using error::error;
};

}  // namespace html::layout

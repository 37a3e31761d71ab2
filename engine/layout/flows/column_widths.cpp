/*
 * Distributes the width of a table over its columns, writing the result into the width of each
 * column in the span. The main way lifts all columns together from their minimum towards their
 * wishes, one step at a time, and hands what is left to the columns that may still grow. The fixed
 * way starts from declared widths and shares and treats the other columns as springs; the last way
 * only takes width away. Space is handed out by one helper that carries the rounding along, so
 * that no pixel gets lost.
 */
#include "layout/flows/column_widths.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace html::layout {

namespace {

constexpr int64_t whole = 100'000;  // of shares
constexpr int one_spring = 1000;

// The order counts: share_table_width goes from one step to the next by adding 1 to the number,
// and each step asks for what the one before asks for, and more.
enum class step { least, shares, widths, wishes };

bool is_open(const table_column& c) { return !c.share && !c.has_width; }
bool has_own_width(const table_column& c) { return !c.share && c.has_width; }

// All shares together are the whole at most; those on the left come first.
void limit_shares(std::span<table_column> columns) {
    // Shares of 60'000 and 70'000 become 60'000 and 40'000. A column whose share drops to 0 here
    // is from then on treated like one that declared none.
    int64_t left = whole;
    for (table_column& c : columns) {
        c.share = int(std::min<int64_t>(c.share, left));
        left -= c.share;
    }
}

int width_at(const table_column& c, step s, int room) {
    // A share of 25'000 in a room of 400 is 100 pixels, but never less than the minimum. The
    // product is taken in 64 bits, as it can exceed an int.
    if (c.share) return s == step::least ? c.min_width : std::max(c.min_width, int(room * int64_t(c.share) / whole));
    const bool has_wish = s == step::wishes || (s == step::widths && c.has_width);
    return has_wish ? c.max_width : c.min_width;
}

int64_t sum_at(std::span<const table_column> columns, step s, int room) {
    return std::accumulate(columns.begin(), columns.end(), int64_t(0),
                           [=](int64_t sum, const table_column& c) { return sum + width_at(c, s, room); });
}

// Adds the space in proportion to the weights, to the last pixel; evenly where all are 0.
template <class Weight>
void give(std::span<table_column> columns, int64_t space, Weight&& weight_of) {
    int64_t all = 0;
    for (const table_column& c : columns) all += weight_of(c);
    for (table_column& c : columns) {
        // Dividing what is left by the weights that are left carries the rounding on: 100 pixels
        // over weights 1, 1, 1 give 33, 33 and 34. The weight is read before the width changes,
        // since a weight may be computed from that width.
        const int64_t weight = weight_of(c), given = all > 0 ? space * weight / all : 0;
        c.width += int(given);
        space -= given, all -= weight;
    }
}

}  // namespace

void share_table_width(std::span<table_column> columns, int room) {
    limit_shares(columns);
    step reached = step::least;
    // Stops before the first step that wouldn't fit. With a room of 250 and two open columns of 50
    // to 200 and 50 to 100, the wishes need 300, so both start at 50; the remaining 150 go out by
    // weights 150 and 50, which makes 162 and 88.
    while (reached != step::wishes && sum_at(columns, step(int(reached) + 1), room) <= room)
        reached = step(int(reached) + 1);
    for (table_column& c : columns) c.width = width_at(c, reached, room);
    const int64_t space = room - sum_at(columns, reached, room);
    if (space <= 0) return;
    if (reached != step::wishes) {
        const step next = step(int(reached) + 1);
        return give(columns, space, [=](const table_column& c) { return width_at(c, next, room) - c.width; });
    }
    const bool has_open = std::ranges::any_of(columns, is_open);
    const bool has_width = std::ranges::any_of(columns, has_own_width);
    // All wishes are met here. The surplus goes to open columns if there are any, else to those
    // without a share, else to all.
    auto takes_part = [=](const table_column& c) { return has_open ? is_open(c) : has_width ? !c.share : true; };
    auto wish_of = [=](const table_column& c) {
        return !takes_part(c) ? 0 : has_open || has_width ? c.max_width : c.share;
    };
    const bool has_wishes = std::ranges::any_of(columns, wish_of);
    // Where nobody who takes part has a wish, each of them weighs 1, as weights that add up to 0
    // would hand out nothing.
    give(columns, space, [&](const table_column& c) { return has_wishes ? wish_of(c) : int(takes_part(c)); });
}

void share_fixed_table_width(std::span<table_column> columns, int room) {
    int64_t left = room, shares = 0;
    for (table_column& c : columns) {
        c.width = c.max_width;
        left -= c.width, shares += room * int64_t(c.share) / whole;
    }
    shares = std::max<int64_t>(0, std::min(left, shares));  // they give way to widths
    give(columns, shares, [](const table_column& c) { return c.share; });
    if (left <= shares) return;
    const bool has_open = std::ranges::any_of(columns, is_open),
               has_width = std::ranges::any_of(columns, has_own_width);
    give(columns, left - shares, [=](const table_column& c) {
        if (has_open) return !is_open(c) ? 0 : c.weight ? c.weight : one_spring;
        return has_width && !has_own_width(c) ? 0 : c.width;
    });
}

void narrow_widest_columns(std::span<table_column> columns, int room) {
    int64_t left = std::max(room, 0);
    if (std::accumulate(columns.begin(), columns.end(), int64_t(0),
                        [](int64_t sum, auto& c) { return sum + c.width; }) <= left)
        return;
    std::vector<table_column*> by_width;
    for (table_column& c : columns) by_width.push_back(&c);
    std::ranges::sort(by_width, {}, &table_column::width);
    for (size_t i = 0; i < by_width.size(); ++i) {
        // The narrowest come first, so that what they don't use raises the limit for the wider
        // ones. Widths 50, 200 and 300 in a room of 350: the limit is 116, then 150 and 150, which
        // gives 50, 150 and 150.
        const int64_t share = left / int64_t(by_width.size() - i);
        by_width[i]->width = int(std::min<int64_t>(by_width[i]->width, share));
        left -= by_width[i]->width;
    }
}

}  // namespace html::layout

/*
 * Splits a length among items by weight and keeps each within its bounds. Callers add the items,
 * run distribute, then read results by index; what is left over stays in free, which is negative
 * if the minimums need more than there is. The working arrays come from a pool of the thread: the
 * constructor takes a set and the destructor returns it, so nested distributors don't share one.
 */
#include "layout/spring_distribution.h"

namespace html {

std::vector<std::unique_ptr<flex_distributor::room>>& flex_distributor::spare_rooms() {
    thread_local std::vector<std::unique_ptr<room>> spare;
    return spare;
}

namespace {

template <class T>
std::unique_ptr<T> take_or_make(std::vector<std::unique_ptr<T>>& spare) {
    if (spare.empty()) return std::make_unique<T>();
    std::unique_ptr<T> taken = std::move(spare.back());
    spare.pop_back();
    return taken;
}

}  // namespace

// A borrowed room still holds the items of its last user. The reference to them needs the room
// first, so the order of the members matters.
flex_distributor::flex_distributor() : room_(take_or_make(spare_rooms())), items_(room_->items) { items_.clear(); }

flex_distributor::~flex_distributor() { spare_rooms().push_back(std::move(room_)); }

void flex_distributor::add(int base, int max, int flex) {
    base = gool::or_zero(base);
    if (gool::is_set(max)) max = std::max(max, base);
    items_.push_back({base, max, base, flex});
    total_flex_ += flex;
    total_base_ += base;
}

const flex_item& flex_distributor::item_at(int index) const {
    static constexpr flex_item none;
    return index >= 0 && index < size() ? items_[size_t(index)] : none;
}

int flex_distributor::distribute(int available, bool fill) {
    free_ = available;
    for (flex_item& item : items_) item.result = item.min;
    if (total_flex_ == 0 || available == 0) {
        free_ = available - total_base();
        return total_base();
    }
    std::vector<int>& flexible = room_->flexible;
    flexible.clear();
    bool same_weights = true;
    for (int i = 0; i < size(); ++i) {
        if (items_[size_t(i)].flex == 0) {
            free_ -= items_[size_t(i)].min;
            continue;
        }
        if (!flexible.empty()) same_weights &= items_[size_t(i)].flex == items_[size_t(flexible[0])].flex;
        flexible.push_back(i);
    }
    if (!same_weights) {
        std::sort(flexible.begin(), flexible.end(), [&](int a, int b) {
            int first = items_[size_t(a)].flex, second = items_[size_t(b)].flex;
            return first != second ? first > second : a < b;
        });
    }
    // Weights of 300 and 200 with 1000 to share: with fill they count as parts of 1000 and get 300
    // and 200, leaving 500; without it they get 600 and 400.
    share(fill ? std::max<int64_t>(total_flex_, 1000) : total_flex_);
    return available - free_;
}

// Whoever would leave its bounds is frozen at them, and the others share the rest anew.
void flex_distributor::share(int64_t total_flex) {
    std::vector<int>& flexible = room_->flexible;
    // Those at the front are the usual ones to go, and there may be thousands.
    auto first = flexible.begin();
    // Each freeze starts the round again. For 100 between equal weights with minimums 70 and 0,
    // both would get 50; the first is frozen at 70, and the second then gets 30.
    while (first != flexible.end()) {
        int64_t weight_left = total_flex, free_left = free_;
        auto out_of_bounds = std::find_if(first, flexible.end(), [&](int index) {
            flex_item& item = items_[size_t(index)];
            // Dividing what is left by the weight left hands rounding on to later items: 100 among
            // three equal weights gives 33, 33 and 34.
            int64_t share = free_left * item.flex / weight_left;
            bool above = item.max != gool::unset_int && share >= gool::or_zero(item.max);
            if (above || item.min >= share) {
                item.result = above ? gool::or_zero(item.max) : item.min;
                return true;
            }
            item.result = int(share);
            weight_left -= item.flex;
            free_left -= share;
            return false;
        });
        if (out_of_bounds == flexible.end()) {
            free_ = int(free_left);
            return;
        }
        free_ -= items_[size_t(*out_of_bounds)].result;
        total_flex -= items_[size_t(*out_of_bounds)].flex;
        // Shifts the items before the frozen one over it, which keeps their order; the freed slot
        // at the front is then skipped.
        std::move_backward(first, out_of_bounds, out_of_bounds + 1);
        ++first;
    }
}

}  // namespace html

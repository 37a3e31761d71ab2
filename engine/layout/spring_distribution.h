// Shares one dimension of a container among springs: fixed items take their size, flexible ones split the rest.
#pragma once

#include "graphics/geometry.h"
#include "style/length_resolution.h"

#include <memory>
#include <vector>

namespace html {

struct flex_item {
    int min = 0;  // the base size, too
    int max = gool::unset_int;
    int result = 0;
    int flex = 0;  // thousandths; 0 for a fixed item
};

// What a spring has of its room when it is the only one: below one unit, it leaves some.
inline int share_alone(int room, int flex) { return int(int64_t(room) * std::min(flex, 1000) / 1000); }

// One for each axis of a pass, on the stack. Its room is borrowed from the thread, so that passes allocate nothing.
class flex_distributor {
public:
    flex_distributor();
    ~flex_distributor();
    flex_distributor(const flex_distributor&) = delete;
    flex_distributor& operator=(const flex_distributor&) = delete;

    void reserve(int count) { items_.reserve(size_t(std::max(count, 0))); }
    // A maximum below the base is raised to it.
    void add(int base, int max = gool::unset_int, int flex = 0);
    void add(const flex_length& l) {
        add(gool::or_zero(l.pixels), l.max ? l.max : gool::unset_int, gool::or_zero(l.flex));
    }

    // Gives out the space and answers how much is used. With `fill`, weights that add up to less than one unit
    // share only that part of the free space.
    int distribute(int available, bool fill);

    // An index out of range answers an empty item.
    const flex_item& item_at(int index) const;
    int result(int index) const { return item_at(index).result; }
    int size() const { return int(items_.size()); }
    int total_flex() const { return int(std::min<int64_t>(total_flex_, INT32_MAX)); }
    int total_base() const { return int(std::min<int64_t>(total_base_, INT32_MAX)); }
    int free() const { return free_; }

private:
    struct room {
        std::vector<flex_item> items;
        std::vector<int> flexible;  // indices of items, the heaviest first
    };
    static std::vector<std::unique_ptr<room>>& spare_rooms();
    void share(int64_t total_flex);

    std::unique_ptr<room> room_;
    std::vector<flex_item>& items_;
    int64_t total_flex_ = 0, total_base_ = 0;
    int free_ = 0;
};

}  // namespace html

// Data that the user drags out of a window of this program.
#pragma once

#include "platform/exchange/exchange_data.h"
#include "platform/wing/cursor.h"

#include <functional>
#include <optional>

namespace wing {

// Shared by who has started it and the platform, which ends it. Effects are bits: 1 copies the data, 2 moves it.
struct drag final : tool::resource_x<drag> {
    tool::handle<exchange_data> data;
    int allowed = 0;
    // What shows the user what would become of the data, if they let go now; null for the platform's own.
    std::function<tool::handle<cursor>(int effect)> find_cursor;

    std::optional<int> effect;  // at its end; 0 when nothing came of it
};

}  // namespace wing

// Any bytes, in pieces, on terminals that change their size.
#include "controls/terminal/escape_parser.h"

#include <algorithm>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    html::behavior::terminal_screen screen;
    screen.resize(5, 12);
    html::behavior::escape_parser parser(screen);
    constexpr size_t piece = 16;
    for (size_t i = 0; i < size; i += piece) {
        parser.read({data + i, std::min(piece, size - i)});
        if (i == 2 * piece) screen.resize(2 + data[0] % 9, 2 + data[1] % 20);
    }
    return 0;
}

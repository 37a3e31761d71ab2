// Edits pages at random, undoes and redoes it, and compares. Prints where something else comes back.
//   ninja -C build/dev editing_changes && build/dev/bin/editing_changes RUNS PAGE…
// RUNS may also be 500-999: some of them, to share the work or to find one again.
#include "tests/controls/editor/random_edits.h"

#include <cstdio>
#include <fstream>
#include <iterator>
#include <utility>

int main(int count, char** words) {
    unsigned first = 0, end = 0;
    if (count > 2 && std::sscanf(words[1], "%u-%u", &first, &end) == 2)
        ++end;
    else
        end = std::exchange(first, 0);
    if (!end) return std::fprintf(stderr, "editing_changes RUNS PAGE...\n"), 2;
    std::vector<std::string> pages;
    for (int i = 2; i < count; ++i) {
        std::ifstream file(words[i]);
        pages.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    unsigned differing = 0;
    for (unsigned seed = first; seed < end; ++seed) {
        const std::string found = tests::difference_after_undo(pages[seed % pages.size()], seed);
        if (!found.empty())
            std::printf("seed %u, %s: %.2000s\n\n", seed, words[2 + seed % pages.size()], found.c_str());
        differing += !found.empty();
    }
    std::printf("%u of %u series differ\n", differing, end - first);
    return differing != 0;
}

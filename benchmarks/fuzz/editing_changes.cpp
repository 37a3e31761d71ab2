// Edits pages at random, undoes and redoes it, and compares. Prints where something else comes back.
//   ninja -C build/dev editing_changes && build/dev/bin/editing_changes RUNS PAGE…
#include "tests/controls/editor/random_edits.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

int main(int count, char** words) {
    if (count < 3) return std::fprintf(stderr, "editing_changes RUNS PAGE...\n"), 2;
    std::vector<std::string> pages;
    for (int i = 2; i < count; ++i) {
        std::ifstream file(words[i]);
        pages.emplace_back(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());
    }
    unsigned differing = 0;
    const unsigned runs = unsigned(std::atoi(words[1]));
    for (unsigned seed = 0; seed < runs; ++seed) {
        const std::string found = tests::difference_after_undo(pages[seed % pages.size()], seed);
        if (!found.empty())
            std::printf("seed %u, %s: %.2000s\n\n", seed, words[2 + seed % pages.size()], found.c_str());
        differing += !found.empty();
    }
    std::printf("%u of %u series differ\n", differing, runs);
    return differing != 0;
}

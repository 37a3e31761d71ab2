// Random pages change step by step, and are compared with the same pages loaded anew. Prints where they differ.
//   ninja -C build/dev page_changes && build/dev/bin/page_changes [FIRST_SEED LAST_SEED]
#include "tests/view/changing_page.h"

#include <cstdio>
#include <cstdlib>

int main(int count, char** words) {
    const unsigned first = count > 2 ? unsigned(std::atoi(words[1])) : 0;
    const unsigned last = count > 2 ? unsigned(std::atoi(words[2])) : 999;
    unsigned differing = 0;
    for (unsigned seed = first; seed <= last; ++seed) {
        const std::string found = tests::difference_after_changes(seed);
        if (!found.empty()) std::printf("seed %u, %s\n\n", seed, found.c_str());
        differing += !found.empty();
    }
    std::printf("%u of %u series differ\n", differing, last - first + 1);
    return differing != 0;
}

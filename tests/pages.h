// Pages with what they must give: tests/pages/markup/x.html beside x.tree, which is what it is read as; and
// tests/pages/looks/y.html beside y.like, another page that looks the same and is written with the simplest means.
#pragma once

namespace tests {

// One test for each page and expectation. With accept, what the pages give becomes what they must give; for a new
// expectation, make an empty file first.
void register_pages(bool accept);

}  // namespace tests

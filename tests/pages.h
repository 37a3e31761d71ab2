// Pages with what they must give: tests/pages/floats/mid-line.html beside mid-line.boxes, and so on.
#pragma once

namespace tests {

// One test for each page and expectation. With accept, what the pages give becomes what they must give; for a new
// expectation, make an empty file first.
void register_pages(bool accept);

}  // namespace tests

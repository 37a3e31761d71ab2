#include "layout/layout_record.h"
#include "tests/layout/laid_out_page.h"

#include <gtest/gtest.h>

namespace {

// What calc() can ask of its element, its variables and its page.
TEST(Calc, MeasuresInItsElement) {
    const struct {
        const char* declarations;
        int width, height = 0;
    } rows[] = {
        {"width: calc(100% - 2 * 10px)", 380},
        {"width: calc(50% + 1em)", 240},
        {"width: calc(self.gap * 2)", 14},
        {"width: calc(self.nothing ? 5px # 6px)", 6},
        {"width: calc(self:index * 10px)", 20},
        {"width: calc(self:checked ? 5px # 6px)", 6},
        {"width: calc(base-width + 1px)", 41},
        {"width: 100px; height: calc(width(0.5))", 100, 50},
        // Variables may hold other variables and calc().
        {"width: calc(var(--gap) * 2)", 10},
        {"--gap: 30px; width: calc(var(--gap) + 1px)", 31},
        {"--wide: calc(var(--gap) * 3); width: var(--wide)", 15},
        {"--wide: calc(var(--gap) * 3); width: calc(var(--wide) * var(--twice) + 1px)", 31},
        {"width: calc(var(--nobody, 8px) * 2)", 16},
        {"--a: calc(var(--b)); --b: calc(1px + var(--a)); width: calc(var(--a, 1px) + 2px)", 3},
        // In a font size, em and percent are the parent's.
        {"font-size: calc(1em + 50%); width: 1em", 60},
        {"--size: 30px; font-size: calc(var(--size) - 10px); width: 1em", 20},
        {"font-size: clamp(1rem, 1px, 100px); width: 1rem; margin-right: calc(1em - 1rem)", 20},
        {"font-size: smaller; width: 1em", 32},  // the usual size below
    };
    for (const auto& row : rows) {
        std::string markup =
            "<style>@const base-width: 40px; html { font-size: 20px; --gap: 5px; --twice: 2 }</style>"
            "<main style='font-size: 40px'><p></p><div gap=7px style='";
        tests::laid_out_page page(markup + row.declarations + "'></div>");
        html::element* e = page.find(u"div");
        EXPECT_EQ(e->layout().border_box().size(), gool::size(row.width, row.height)) << row.declarations;
    }
}

}  // namespace

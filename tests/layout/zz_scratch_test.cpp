/*
 * Prints how a page given in the environment behaves, for somebody to read; there are no
 * expectations that could fail. One test walks the caret through the page forward and back, then
 * down and up, and prints where the two ways first differ. On request it also looks up positions
 * near a given height. The other test lays the page out for print and dumps the boxes around a
 * page break. Without PAGE both are skipped.
 */
#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "layout/text/caret_geometry.h"
#include "layout/layout_flow.h"
#include "view/view.h"
#include <gtest/gtest.h>
using namespace html;
namespace {
struct P { tool::handle<view> v = new view;
// Walks stay within the main element where the page has one, which leaves out what surrounds the
// content.
element* scope() { element* m = v->root()->find_by_tag(tag::main); return m ? m : v->root(); }
bookmark end(caret_move w) { bookmark a = scope()->start_position(); scope()->move_position(*v, a, w, {}); return a; }
// Gathers the start and the position after each move, until a move fails. The limit ends walks
// that go in circles. Moves get x as given and the top of the present caret, so going up or down
// keeps to one column even across shorter lines.
std::vector<bookmark> walk(bookmark at, caret_move how, int x = 0) { std::vector<bookmark> way = {at}; while (way.size() < 300000 && scope()->move_position(*v, at, how, {x, get_caret_rect(*v, at).top})) way.push_back(at); return way; }
};
}
TEST(Scratch, Page) {
    if (!getenv("PAGE")) GTEST_SKIP();
    // The size is set before loading, so the page is laid out for a width of 800.
    P p; p.v->on_size({800, 600});
    p.v->load_url(tool::chars(std::string("file://") + getenv("PAGE")));
    // Goes on while there is something to update or to load, but for no more than 100 rounds, so a
    // page that never comes to rest is measured as it is then.
    for (int i = 0; i < 100 && (p.v->update() || p.v->root()->is_loading()); ++i) p.v->dispatch().wait(100);
    p.v->flush_updates();
    // The way back begins where the way forward ended. Once reversed, both lists should hold the
    // same position at the same index.
    auto fw = p.walk(p.end(caret_move::start), caret_move::forward), bw = p.walk(fw.back(), caret_move::backward);
    std::reverse(bw.begin(), bw.end());
    printf("%zu ", bw.size()), printf("chars %zu same %d end %d\n", fw.size(), fw == bw, fw.back() == p.end(caret_move::end));
    // Only the first difference is printed, forward and backward side by side with what stands
    // around it, since later ones often follow from it. A plus marks positions with the after
    // flag.
    for (size_t i = 0; i < std::min(fw.size(), bw.size()); ++i) if (fw[i] != bw[i]) { for (size_t k = i ? i - 1 : 0; k < i + 3; ++k) for (auto* w : {&fw, &bw}) { const bookmark& b = (*w)[k]; std::string t(tool::utf8::from_wchars(b.node->chars().sub_range(0, 30)).view()); printf("   %s in %s %s:%d%s %s", t.c_str(), b.node->parent()->debug_name().c_str(), b.node->debug_name().c_str(), b.pos, b.after ? "+" : "", w == &bw ? "\n" : " ... "); } break; }
    // Three columns, as lines may begin or end at different places across the page.
    for (int x : {60, 300, 500}) {
    auto dn = p.walk(p.end(caret_move::start), caret_move::down, x), up = p.walk(dn.back(), caret_move::up, x);
    std::reverse(up.begin(), up.end());
    size_t diff = 0;
    // Index 0 is left out: the way down begins at the start position whatever x is, while the way
    // up arrives there in its column. So 0 can stand for no difference.
    for (size_t i = 1; i < std::min(dn.size(), up.size()); ++i) if (dn[i] != up[i]) { diff = i; break; }
    printf("lines x%d %zu %zu first difference %zu\n", x, dn.size(), up.size(), diff);
    if (diff) for (size_t k = diff - 1; k < diff + 9; ++k) for (auto* w : {&dn, &up}) { const bookmark& b = (*w)[k]; std::string t(tool::utf8::from_wchars(b.node->chars().sub_range(0, 30)).view()); gool::rect r = get_caret_rect(*p.v, b); printf("   %s in %s:%d%s at %d,%d-%d%s", t.c_str(), b.node->parent()->debug_name().c_str(), b.pos, b.after ? "+" : "", r.left, r.top, r.bottom, w == &up ? "\n" : ""); }
    }
    // Looks from Y downward in steps of two pixels, 20 points in all: 100 gives 100, 102 up to
    // 138. Y is measured in the view, so the place of the scope is subtracted before asking for
    // the position.
    if (getenv("Y")) for (int y = atoi(getenv("Y")); y < atoi(getenv("Y")) + 40; y += 2) { element* e = p.scope(); int top = e->position_in_view(*p.v).y; bookmark b = find_position(*p.v, *e, {500 - e->position_in_view(*p.v).x, y - top}, towards::bottom); if (!b.node) { printf("   at %d none\n", y); continue; } std::string t(tool::utf8::from_wchars(b.node->chars().sub_range(0, 30)).view()); gool::rect r = get_caret_rect(*p.v, b); printf("   at %d %s in %s:%d%s at %d,%d-%d\n", y, t.c_str(), b.node->parent()->debug_name().c_str(), b.pos, b.after ? "+" : "", r.left, r.top, r.bottom); }
    // Climbs from the first such container to the root and prints the layout of each box on the
    // way, to show which of them are ordered by y.
    if (getenv("Y")) for (element* e = p.v->root()->select_first(u".grammar-container"); e; e = e->layout_parent()) printf("   flow in %s %s at %d ordered %d\n", e->debug_name().c_str(), std::string(e->flow().class_name()).c_str(), e->layout().y, e->flow().is_ordered_by_y());
    p.v->close();
}
#include "layout/floats.h"
#include "layout/text/shaped_text.h"
#include "layout/text/text_block.h"
#include "view/print_view.h"
// Prints a box and what it holds, as far as it touches the range from "from" to "to". The y of a
// box counts from its parent, so the sum handed down as top gives its place in the whole document.
static void dump(view& v, element& e, int top, int depth, int from, int to) {
    top += e.layout().y;
    // A box outside the range is dropped together with its content, which keeps the output of long
    // documents short.
    if (top + e.layout().height < from || top > to) return;
    printf("   in %*s%s y %d h %d pages %d-%d", depth, "", e.debug_name().c_str(), top, e.layout().height, e.layout().first_page, e.layout().last_page);
    // Lines are printed for text blocks alone, with the pages that they begin and end on.
    if (text_flow* f = e.is_text_block() ? ensure_text(v, e) : nullptr) for (auto& l : f->paragraph->lines()) printf(" [%.1f+%.1f p%d-%d]", l.y, l.height, l.first_page, l.last_page);
    puts("");
    // Floats have a list of their own, but count from the same top as the items.
    if (e.layout().floats) for (auto& f : e.layout().floats->floats()) { printf("   in float:\n"); dump(v, *f.box, top, depth + 1, from, to); }
    for (auto& i : e.layout().items) dump(v, *i, top, depth + 1, from, to);
}
TEST(Scratch, Print) {
    if (!getenv("PAGE")) GTEST_SKIP();
    tool::handle<print_view> v = new print_view;
    v->on_size({2250, 3000});
    v->load_url(tool::chars(std::string("file://") + getenv("PAGE")));
    for (int i = 0; i < 100 && (v->update() || v->root()->is_loading()); ++i) v->dispatch().wait(100);
    v->cut_into_pages();
    // Gets the same 3000 as the height of the view above, so that pages and layout agree.
    auto pages = layout::compute_pages(*v, *v->root(), 3000);
    int n = atoi(getenv("N"));
    for (int i = n - 2; i < n + 1; ++i) printf("   in page %d: %d-%d\n", i + 1, pages[i].top, pages[i].bottom);
    // N counts from one and the index from zero, so pages[n] is the page after N. With 5, the
    // boxes shown lie around the break between pages 5 and 6, from 300 above it to 100 below.
    for (auto& i : v->root()->layout().items) dump(*v, *i, 0, 0, pages[n].top - 300, pages[n].top + 100);
    v->close();
}

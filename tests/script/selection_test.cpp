// Scripts name places in the text, mark it, and read what the user has selected.
#include "controls/selection/selection_model.h"
#include "style/computed_style.h"
#include "style/style_bag.h"
#include "tests/script/script_page.h"

namespace {

using tests::script_page;

TEST(ScriptRange, NamesPlaces) {
    script_page page("<body><p id=p>abcd<b id=b>ef</b></p>");
    // Declared with var, these stay for all rows below, and each row starts from the range that
    // the one before it left.
    page.eval("var p = document.$('#p'), t = p.firstChild, b = document.$('#b'), r = new Range([t, 1], [t, 3])");
    // The text abcd has four characters, so setEnd(t, 9) succeeds but stops at 4. Setting a null
    // container is taken as it is, with its offset, while moving before no node fails. From t to
    // the text in b there are three nodes: t, b and the text of b. m(t) alone spans the whole
    // text, 0 to 4.
    page.expect({
        {"[r.startOffset, r.endOffset, r.collapsed, r.startContainer === t, r.commonAncestorContainer === p].join()",
         "1,3,false,true,true"},
        {"r.setEnd(t, 4); [r.endOffset, r.setEnd(t, 9), r.endOffset].join()", "4,true,4"},
        {"r.setStart(null, 5); [r.startContainer, r.startOffset, r.setStartBefore()].join()", ",5,false"},
        {"r.selectNode(b); [r.startContainer === p, r.startOffset, r.endOffset].join()", "true,1,2"},
        {"r.selectNodeContents(b); var c = r.cloneRange(); c.collapse(true); [r.collapsed, c.collapsed].join()",
         "false,true"},
        {"new Range([t, 1], [t, 2]).nodes().map(n => n.nodeName).join()", "#text"},
        {"new Range([t, 1], [b.firstChild, 1]).nodes().length", "3"},
        {"var all = new Range(); [all.startContainer === document, all.end[0] === document, all.collapsed].join()",
         "true,true,false"},
        {"var m = (...a) => { const r = document.createRange(...a); return [r.startOffset, r.endOffset].join('-') };"
         "[m(t, 2), m(t), m(t, 1, t, 3), m()].join()",
         "2-2,0-4,1-3,0-0"},
        {"new Range([5, 1])", "TypeError: Node was deleted"},
    });
}

// A control that shows what is selected in it, and no more.
class selectable final : public tool::resource_x<selectable, html::ctl>, public html::selection_model {
public:
    tool::string name() const override { return "selectable"; }
    // Remembers the element as the root of the selection. The assignment also gives the result,
    // which is true as the address of an element is not null.
    bool attached(html::view&, html::element& e) override { return element_ = &e; }
    // Offering itself here is what lets scripts find a selection: before this control is attached,
    // the same query gives null.
    html::selection_ctx* as_selection() override { return this; }
    html::element* root_element() const override { return element_; }
    // The caret comes first and the anchor second, the reverse of setBaseAndExtent in scripts,
    // which takes the anchor first.
    bool select(html::view& v, const html::bookmark& caret, const html::bookmark& anchor) override {
        set_selection(v, caret, anchor);
        return true;
    }
    void draw_caret(html::view&, gool::graphics&, const html::caret_info&) override {}

private:
    // Not owned, and null until the control is attached.
    html::element* element_ = nullptr;
};

TEST(ScriptSelection, IsReadAndChanged) {
    script_page page("<body><div id=d><p id=p>abcdef</p><p>g</p></div>");
    page.expect({{"document.$('#p').selection", "null"}});
    // The control sits on the div, yet the selection is asked of the paragraph within it, so the
    // lookup has to go up through the parents.
    page.view->root()->select_first(u"#d")->attach_behavior(*page.view, new selectable);
    // Joining s itself gives the selected text. The rows below share s and build on each other, so
    // their order matters.
    page.eval(
        "var p = document.$('#p'), t = p.firstChild, s = p.selection, all = () => [s.type, s, s.anchorOffset, "
        "s.focusOffset, s.rangeCount].join()");
    // Offsets 1 to 4 of abcdef are bcd. Selected backwards, anchor and focus swap to 4 and 1, but
    // the range keeps its order: the 114 at the end is the count 1 followed by the offsets 1 and
    // 4. An offset of 99 is cut to the text's length of 6, and an index without a range gives one
    // that has no container.
    page.expect({
        {"all()", ",,0,0,0"},
        {"s.setBaseAndExtent(t, 1, t, 4); all()", "Range,bcd,1,4,1"},
        {"s.setBaseAndExtent(t, 4, t, 1); var r = s.getRangeAt(0); all() + r.startOffset + r.endOffset",
         "Range,bcd,4,1,114"},
        {"[s.containsNode(t), s.containsNode(t, true), s.containsNode(null), s.isTableCellRange].join()",
         "false,false,false,"},
        {"s.collapseToEnd(); all()", "Caret,,4,4,1"},
        {"s.extend(t, 6); [all(), s.extend(null, 3)].join()", "Range,ef,4,6,1,false"},
        {"s.collapse(t, 99); [s.isCollapsed, s.focusOffset, s.getRangeAt(1).startContainer].join()", "true,6,"},
        {"s.empty(); [all(), s.collapseToStart(), s.anchorNode].join()", ",,0,0,0,false,"},
        {"[p.selection === s, Element.Selection === Selection].join()", "false,true"},
        {"new Selection()", "TypeError: Selection can't be constructed"},
    });
}

// The number field replaces what it finds, as soon as scripts know it.
TEST(ScriptRange, ListsNodesThatLeaveMeanwhile) {
    script_page page("<body>");
    page.eval("var d = document.createElement('div'); d.innerHTML = '<p style=\"behavior: decimal\">a<b>b</b>c</p>'");
    // Appending and listing happen in one text, with no update between them. As written, the nodes
    // are p, a, b, the text in b, and c, which makes five.
    page.expect({{"document.body.append(d); var r = new Range(); r.selectNodeContents(d); r.nodes().length", "5"}});
}

TEST(ScriptRange, MarksText) {
    script_page page("<body><p id=p>abcdef</p>");
    page.eval("var t = document.$('#p').firstChild, r = new Range([t, 1], [t, 4])");
    // The marks cover bcd. setToMark widens the empty range at 2 to the whole stretch marked x, 1
    // to 4, and gives its text; for the unknown z it gives nothing. Clearing x leaves y, and
    // clearing without a name over the whole document removes that as well. An empty range can't
    // be marked.
    page.expect({
        {"[r.applyMark(['x', 'y']), r.marks().sort()].join()", "true,x,y"},
        {"var at = new Range([t, 2], [t, 2]); [at.setToMark('x'), at.startOffset, at.endOffset, "
         "at.setToMark('z')].join()",
         "bcd,1,4,"},
        {"[r.clearMark('x'), r.marks(), new Range().clearMark(), r.marks().length].join()", "true,y,true,0"},
        {"new Range([t, 1], [t, 1]).applyMark('x')", "false"},
        {"r.applyMark(5)", "TypeError: Array expected"},
    });
    // Without a rule of the page, misspelt words are underlined.
    html::element& p = *page.view->root()->select_first(u"#p");
    // The mark need not be on the text: mark_style works out the style for whichever set it is
    // given, which is then compared with the paragraph's own.
    html::mark_set misspelt;
    misspelt.add(html::mark_registry::id_of("misspell"));
    EXPECT_NE(p.mark_style(*page.view, misspelt)->text_decoration_line, p.used_style().text_decoration_line);
}

}  // namespace

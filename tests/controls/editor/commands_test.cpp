// What typing, Enter, formats and pasting make of a page, and that all of it can be taken back.
#include "controls/editor/commands/document_structure.h"
#include "controls/editor/commands/indentation.h"
#include "controls/editor/commands/lists_and_blocks.h"
#include "controls/editor/commands/markup_paste.h"
#include "controls/editor/commands/paragraph_breaks.h"
#include "controls/editor/commands/preformatted_text.h"
#include "controls/editor/commands/text_insertion.h"
#include "dom/markup.h"
#include "foundation/text_convert.h"
#include "tests/controls/editor/editor_page.h"

#include <gtest/gtest.h>

namespace html::behavior {
namespace {

using command = std::function<bool(tests::editor_page&, range_action&)>;

// A page with "[" and "]" around what is selected, or "|" for the caret, before and after a command.
struct edit {
    const char* before;
    command change;
    const char* after;
};

void try_all(std::initializer_list<edit> edits) {
    for (const edit& e : edits) {
        tests::editor_page page(e.before);
        EXPECT_EQ(page.now(), e.before);
        page.history().run_transaction(*page.view, u"x", [&](range_action& entry) { return e.change(page, entry); });
        EXPECT_EQ(page.now(), e.after) << "from " << e.before;
        if (!page.history().can_undo()) continue;
        EXPECT_TRUE(page.history().undo(*page.view));
        EXPECT_EQ(page.now(), e.before) << "undone";
        EXPECT_TRUE(page.history().redo(*page.view));
        EXPECT_EQ(page.now(), e.after) << "redone";
    }
}

command type(const char16_t* text) {
    return [=](tests::editor_page& p, range_action& entry) {
        return insert_text_at(*p.view, p.editor, entry, p.selected(), text);
    };
}

bool enter(tests::editor_page& p, range_action& entry) {
    return insert_break_at(*p.view, p.editor, entry, p.selected());
}
bool shift_enter(tests::editor_page& p, range_action& entry) {
    return insert_soft_break(*p.view, p.editor, entry, p.selected());
}
bool control_enter(tests::editor_page& p, range_action& entry) {
    return insert_block_break(*p.view, p.editor, entry, p.selected());
}

TEST(EditorCommands, InsertText) {
    try_all({
        {"<p>a[b]c</p>", type(u"x"), "<p>ax|c</p>"},
        {"<p>one|two</p>", type(u"a\r\nb"), "<p>onea</p><p>b|two</p>"},
        {"<p>one|</p>", type(u"a\n"), "<p>onea|</p>"},
        {"<pre>one|two</pre>", type(u"a\r\nb"), "<pre>onea\nb|two</pre>"},
        {"<table><tbody><tr><td>a|b</td></tr></tbody></table>", type(u"1\n2"),
         "<table><tbody><tr><td>a1<p>2|b</p></td></tr></tbody></table>"},
    });
}

TEST(EditorCommands, BreakParagraphs) {
    try_all({
        {"<p class=\"c\">one| two</p>", enter, "<p class=\"c\">one</p><p class=\"c\">| two</p>"},
        {"<h1 id=\"t\">Title|</h1>", enter, "<h1 id=\"t\">Title</h1><p>|</p>"},
        {"<h1>|Title</h1>", enter, "<p></p><h1>|Title</h1>"},
        {"<ul><li>a|</li></ul>", enter, "<ul><li>a</li><li>|</li></ul>"},
        {"<ul><li>a|<ul><li>b</li></ul></li></ul>", enter, "<ul><li>a</li><li>|<ul><li>b</li></ul></li></ul>"},
        {"<ul><li>a</li><li>|</li><li>b</li></ul>", enter, "<ul><li>a</li></ul><p>|</p><ul><li>b</li></ul>"},
        {"<ul><li>a<ul><li>|</li><li>b</li></ul></li></ul>", enter, "<ul><li>a</li><li>|<ul><li>b</li></ul></li></ul>"},
        {"<dl><dt>a</dt><dd>|</dd></dl>", enter, "<dl><dt>a</dt></dl><p>|</p>"},
        {"<blockquote><p>a</p><p>|</p></blockquote>", enter, "<blockquote><p>a</p></blockquote><p>|</p>"},
        {"<table><tbody><tr><td>ab|</td></tr></tbody></table>", enter,
         "<table><tbody><tr><td>ab<p>|</p></td></tr></tbody></table>"},
        {"<pre>a|b</pre>", enter, "<pre>a\n|b</pre>"},
        {"<pre>ab|</pre>", enter, "<pre>ab\n|\n</pre>"},
        {"<div>a|<p>b</p></div>", control_enter, "<div>a<p>|</p><p>b</p></div>"},
        {"<p>a|b</p>", control_enter, "<p>a</p><p>|b</p>"},
        {"<p>a|b</p>", shift_enter, "<p>a<br/>|b</p>"},
        {"<p>ab|</p>", shift_enter, "<p>ab<br/>|<br/></p>"},
    });
}

command span(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return apply_span(*p.view, p.editor, entry, p.selected(), tag);
    };
}
command no_span(tool::array<int> tags) {
    return [=](tests::editor_page& p, range_action& entry) {
        return remove_span(*p.view, p.editor, entry, p.selected(), tags);
    };
}
command type_with(const char16_t* text, int applied, int removed) {
    return [=](tests::editor_page& p, range_action& entry) {
        pending_spans pending;
        if (applied) pending.apply(applied);
        if (removed) pending.remove({&removed, 1});
        return insert_text_at(*p.view, p.editor, entry, p.selected(), text, pending);
    };
}

TEST(EditorCommands, FormatSpans) {
    try_all({
        {"<p>one t[wo</p><p>thr]ee</p>", span(tag::b), "<p>one t<b>[wo</b></p><p><b>thr]</b>ee</p>"},
        {"<p>a<i>b[c</i>d]e</p>", span(tag::b), "<p>a<i>b</i><b><i>[c</i>d]</b>e</p>"},
        {"<p><b>a</b>[b]c</p>", span(tag::b), "<p><b>a[b]</b>c</p>"},
        {"<table><tbody><tr><td>[1</td><td>2]</td></tr></tbody></table>", span(tag::b),
         "<table><tbody><tr><td><b>[1</b></td><td><b>2]</b></td></tr></tbody></table>"},
        {"<p><b><i>x[y]z</i></b></p>", no_span({tag::b, tag::strong}),
         "<p><b><i>x</i></b><i>[y]</i><b><i>z</i></b></p>"},
        {"<p>a[<b>b</b> c<strong>d]e</strong></p>", no_span({tag::b, tag::strong}), "<p>a[b cd]<strong>e</strong></p>"},
        {"<p><b>a</b>[b]c</p>", no_span({tag::b}), "<p><b>a</b>[b]c</p>"},
        {"<p>one|</p>", type_with(u"x", tag::b, 0), "<p>one<b>x|</b></p>"},
        {"<p><b>on<i>e|f</i></b></p>", type_with(u"x", tag::u, tag::b),
         "<p><b>on<i>e</i></b><i><u>x|</u></i><b><i>f</i></b></p>"},
    });
}

command list(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return apply_list(*p.view, p.editor, entry, p.selected(), tag);
    };
}
command no_list(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return remove_list(*p.view, p.editor, entry, p.selected(), tag);
    };
}

TEST(EditorCommands, MakeAndLeaveLists) {
    try_all({
        {"<ul><li>a</li></ul><p>[b</p><h2>c]</h2>", list(tag::ul), "<ul><li>a</li><li>[b</li><li>c]</li></ul>"},
        {"<p>[b</p><p>c]</p><ul><li>a</li></ul>", list(tag::ul), "<ul><li>[b</li><li>c]</li><li>a</li></ul>"},
        {"<p>[a</p><p>b</p><p>c</p><p>d]</p>", list(tag::dl), "<dl><dt>[a</dt><dd>b</dd><dt>c</dt><dd>d]</dd></dl>"},
        {"<ul><li>[a</li><li>b]</li></ul>", list(tag::ol), "<ol><li>[a</li><li>b]</li></ol>"},
        {"<table><tbody><tr><td>[1</td><td><p>2</p><p>3]</p></td></tr></tbody></table>", list(tag::ul),
         "<table><tbody><tr><td><ul><li>[1</li></ul></td><td><ul><li>2</li><li>3]</li></ul></td></tr></tbody></table>"},
        {"<p>[a</p><table><tbody><tr><td>1</td></tr></tbody></table><p>b]</p>", list(tag::ul),
         "<ul><li>[a</li><li><table><tbody><tr><td>1</td></tr></tbody></table></li><li>b]</li></ul>"},
        {"<ul><li>a</li><li>[b</li><li>c]</li><li>d</li></ul>", no_list(tag::ul),
         "<ul><li>a</li></ul><p>[b</p><p>c]</p><ul><li>d</li></ul>"},
    });
}

command block(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return apply_block(*p.view, p.editor, entry, p.selected(), tag);
    };
}
command no_block(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return reset_block(*p.view, p.editor, entry, p.selected(), tag);
    };
}
command morph(int tag) {
    return [=](tests::editor_page& p, range_action& entry) {
        return morph_blocks(*p.view, p.editor, entry, p.selected(), tag);
    };
}

TEST(EditorCommands, ChangeBlocks) {
    try_all({
        {"<p>[a</p><p>b]</p>", block(tag::blockquote), "<blockquote><p>[a</p><p>b]</p></blockquote>"},
        {"<p>a|</p>", block(tag::blockquote), "<blockquote>a|</blockquote>"},
        {"<blockquote>a|</blockquote>", no_block(tag::blockquote), "<p>a|</p>"},
        {"<blockquote><p>a</p><h2>b|</h2><p>c</p></blockquote>", no_block(tag::blockquote),
         "<blockquote><p>a</p></blockquote><h2>b|</h2><blockquote><p>c</p></blockquote>"},
        {"<p>[a</p>b <i>c</i>]<ul><li>d</li></ul>", morph(tag::h1),
         "<h1>[a</h1><h1>b <i>c</i>]</h1><ul><li>d</li></ul>"},
        {"<ul><li>a|</li></ul>", morph(tag::h3), "<ul><li><h3>a|</h3></li></ul>"},
    });
}

TEST(EditorCommands, WriteBesideListsAndTables) {
    try_all({
        {"<ul><li>a</li>|</ul>", type(u"x"), "<ul><li>a</li></ul><p>x|</p>"},
        {"<dl>|<dt>a</dt></dl>", enter, "<p>|</p><dl><dt>a</dt></dl>"},
        {"<ul><li>a<ul><li>b</li>|</ul></li></ul>", enter, "<ul><li>a<ul><li>b</li></ul><p>|</p></li></ul>"},
        {"<ul><li>a</li>|<li>b</li></ul>", type(u"x"), "<ul><li>a</li><li>x|</li><li>b</li></ul>"},
        {"<hr/>|<p>a</p>", control_enter, "<hr/><p>|</p><p>a</p>"},
        {"<ul><li>a</li><li>[b</li>]</ul>", no_list(tag::ul), "<ul><li>a</li></ul><p>[b]</p>"},
        {"<ul>[<li>a</li></ul><p>b]</p>", list(tag::ol), "<ol><li>[a</li><li>b]</li></ol>"},
        {"<ul><li>a</li>|</ul>", list(tag::ul), "<ul><li>a</li><li>|</li></ul>"},
        {"<ul><li>a</li>|</ul>", morph(tag::h2), "<ul><li>a</li></ul><h2>|</h2>"},
    });
}

// After Shift+Enter, or beside a picture, the caret stands in no text.
TEST(EditorCommands, ChangeParagraphsFromAnEmptyLine) {
    try_all({
        {"<p>a<br/>|<br/></p><p>b</p>", list(tag::ul), "<ul><li>a<br/>|<br/></li></ul><p>b</p>"},
        {"<p>a<br/>|<br/></p>", block(tag::blockquote), "<blockquote>a<br/>|<br/></blockquote>"},
        {"<p>a<br/>|<br/></p>", morph(tag::h2), "<h2>a<br/>|<br/></h2>"},
        {"<ul><li>a</li><li><img/>|</li></ul>", no_list(tag::ul), "<ul><li>a</li></ul><p><img/>|</p>"},
    });
}

bool in(tests::editor_page& p, range_action& entry) { return indent(*p.view, p.editor, entry, p.selected()); }
bool out(tests::editor_page& p, range_action& entry) { return unindent(*p.view, p.editor, entry, p.selected()); }

TEST(EditorCommands, Indent) {
    try_all({
        {"<ul><li>a</li><li>b|</li><li>c</li></ul>", in, "<ul><li>a<ul><li>b|</li></ul></li><li>c</li></ul>"},
        {"<ul><li>a<ul><li>b|</li></ul></li><li>c</li></ul>", out, "<ul><li>a</li><li>b|</li><li>c</li></ul>"},
        {"<ol><li>a</li><li>[b</li><li>c]</li></ol>", in, "<ol><li>a<ol><li>[b</li><li>c]</li></ol></li></ol>"},
        {"<dl><dt>a|</dt></dl>", in, "<dl><dd>a|</dd></dl>"},
        {"<dl><dl><dt>a|</dt></dl></dl>", out, "<dl><dt>a|</dt></dl>"},
        {"<p>[a</p><p>b]</p>", in, "<blockquote><p>[a</p></blockquote><blockquote><p>b]</p></blockquote>"},
        {"<p>a|</p>", out, "<p>a|</p>"},
    });
    tests::editor_page page("<ul><li>a|</li><li>b</li></ul>");
    EXPECT_FALSE(can_indent(*page.view, page.editor, page.selected()));
}

bool pre(tests::editor_page& p, range_action& entry) { return apply_pre(*p.view, p.editor, entry, p.selected()); }
bool no_pre(tests::editor_page& p, range_action& entry) { return remove_pre(*p.view, p.editor, entry, p.selected()); }

TEST(EditorCommands, PreformatText) {
    try_all({
        {"<p>[a  b<br/>c</p><p><b>d</b>]</p>", pre, "<pre>[a b\nc\nd]</pre>"},
        {"<pre>[a \n\nb]</pre>", no_pre, "<p>[a</p><p></p><p>b]</p>"},
    });
}

tool::bytes bytes_of(tool::chars text) { return {reinterpret_cast<const tool::byte*>(text.data()), text.size()}; }

command insert(const char* markup) {
    return [=](tests::editor_page& p, range_action& entry) {
        return insert_html(*p.view, p.editor, entry, p.selected(), bytes_of(markup));
    };
}
command paste(const char* fragment) {
    return [=](tests::editor_page& p, range_action& entry) {
        const tool::string content = clipboard::cf_html_from_fragment(fragment, "http://h/a/");
        return paste_html(*p.view, p.editor, entry, p.selected(),
                          *clipboard::html_item_from_cf_html(bytes_of(content)));
    };
}

TEST(EditorCommands, InsertMarkup) {
    try_all({
        {"<p>a|b</p>", insert("<i>x</i><!--StartFragment-->y<!--EndFragment-->z"), "<p>ay|b</p>"},
        {"<p>a</p><p>|</p>", insert("<p>x</p><h2 style='color:red'>y</h2>"), "<p>a</p><p>x</p><h2>y|</h2>"},
        {"<p>a|b</p>", insert("x<p>y</p>z"), "<p>ax</p><p>y</p><p>z|b</p>"},
        {"<ul><li>a</li><li>|</li></ul>", insert("<ul><li>x</li><li>y</li></ul>"),
         "<ul><li>a</li><li>x</li><li>y|</li></ul>"},
        {"<ul><li>a|b</li></ul>", insert("<p>x</p>"), "<ul><li>a<p>x|</p>b</li></ul>"},
        {"<p>a|</p>", insert("<ul><!--StartFragment--><li>x</li><!--EndFragment--><li>y</li></ul>"),
         "<p>a</p><ul><li>x|</li></ul>"},
        {"<p>a|</p>", insert("<!--StartFragment--><!--EndFragment-->"), "<p>a|</p>"},
        {"<p>a&nbsp;|</p>", insert("<img>"), "<p>a <img/>|</p>"},
        {"<p>a|</p>", insert("<tr><td>x<tr><td>y"),
         "<p>a</p><table><tbody><tr><td>x</td></tr><tr><td>y|</td></tr></tbody></table>"},
    });
}

TEST(EditorCommands, PasteOnlyWhatBelongsIntoAText) {
    try_all({
        {"<p>|</p>",
         paste("<h2 id=x class=y onclick='z()'>a</h2><center>b <font color=red>c</font></center><script>d</script>"
               "<style>e</style><iframe src='http://h/'></iframe><x-y>f</x-y>"),
         "<h2>a</h2><div>b c</div><p>f|</p>"},
        {"<p>|</p>", paste("<b style='font-weight:normal'><p>a</p><b> b </b></b>"), "<p>a</p><p><b> b |</b></p>"},
        {"<p>|</p>",
         paste("<span style='font-weight:700; font-style:italic'>a</span><span style='font-weight:400'>b</span>"
               "<a href='http://h/'><span style='text-decoration:underline line-through'>c</span></a>"),
         "<p><i><b>a</b></i>b<a href=\"http://h/\"><s>c|</s></a></p>"},
        {"<p>a|</p>", paste("<!--StartFragment--><html><body lang=en><p>b</p></body></html><!--EndFragment-->"),
         "<p>a</p><p>b|</p>"},
        {"<p>a|</p>", paste("<pre><!--StartFragment-->if b:\n  c<!--EndFragment--></pre>"),
         "<p>aif b:<br/>&nbsp;&nbsp;c|</p>"},
        {"<p>|</p>", paste("<a href='http://h/'>a <ul> <li>b</ul></a>"),
         "<p><a href=\"http://h/\">a </a></p><ul><li><a href=\"http://h/\">b|</a></li></ul>"},
        {"<p>|</p>",
         paste("<a href='javascript:z()'>a</a> <a href=' java\nscript:z()'>b</a> <a href=../c>c</a> <a "
               "href=mailto:d>d</a> "
               "<a href='file:///etc/passwd'>e</a><img src='file:///x.png'><img src='data:image/png;base64,AA=='>"),
         "<p>a b <a href=\"http://h/c\">c</a> <a href=\"mailto:d\">d</a> e<img "
         "src=\"data:image/png;base64,AA==\"/>|</p>"},
    });
}

TEST(EditorCommands, PutAPageInOrder) {
    tests::editor_page page("<div></div>");
    element& holder = *page.find(u"div");
    const tool::handle<document> content = new document("");
    const tool::handle<element> body = new element(tag::body), title = new element(tag::title);
    title->append_child(new text(u"t"));
    for (const tool::handle<node>& n :
         {tool::handle<node>(new text(u"a")), tool::handle<node>(title), tool::handle<node>(new element(tag::p))})
        body->append_child(n);
    content->append_child(body);
    content->append_child(new text(u"b"));
    content->append_child(new text(u"c"));
    holder.hold_page(content, nullptr);
    EXPECT_TRUE(normalize_document_structure(*page.view, holder));
    EXPECT_STREQ(tool::utf8::from_wchars(outer_markup(*content)).c_str(),
                 "<head><title>t</title></head><body>a<p></p>bc</body>");
    EXPECT_FALSE(normalize_document_structure(*page.view, holder));
}

TEST(EditorCommands, GiveEmptyParagraphsALine) {
    tests::editor_page page("<p>a|</p>");
    page.history().run_transaction(*page.view, u"x", [&](range_action& entry) { return enter(page, entry); });
    const auto heights = [&] {
        return std::pair(page.find(u"p")->layout().height, page.find(u"p + p")->layout().height);
    };
    page.view->update();
    EXPECT_GT(heights().first, 0);
    EXPECT_EQ(heights().first, heights().second);
}

}  // namespace
}  // namespace html::behavior

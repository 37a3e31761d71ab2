// Hosts find, change and hear the elements of a page.
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

using tests::host_view;

class HostElements : public testing::Test {
protected:
    void show(const std::string& body) {
        ASSERT_TRUE(view.load("<body>" + body));
        ASSERT_EQ(FenlowGetRootElementImp(view, &root), FENLOW_OK);
    }
    std::vector<fenlow_element*> select(const char* selector, fenlow_element* from = nullptr) {
        std::vector<fenlow_element*> all;
        auto take = [](fenlow_element* e, void* all) -> fenlow_bool {
            static_cast<std::vector<fenlow_element*>*>(all)->push_back(e);
            return false;
        };
        EXPECT_EQ(FenlowSelectElementsImp(from ? from : root, selector, take, &all), FENLOW_OK);
        return all;
    }
    std::string markup(const char* selector) {
        std::string text;
        auto take = [](const uint8_t* bytes, uint32_t size, void* text) {
            static_cast<std::string*>(text)->assign(reinterpret_cast<const char*>(bytes), size);
        };
        FenlowGetElementHtmlCBImp(select(selector).at(0), false, take, &text);
        return text;
    }

    host_view view;
    fenlow_element* root = nullptr;
};

TEST_F(HostElements, AreFoundAndMoved) {
    show("<p>one<b>2</b>three<i>4</i></p><ul><li>a<li>b</ul>");
    fenlow_element *p = select("p").at(0), *made = nullptr, *child = nullptr;
    uint32_t count = 0;
    FenlowGetChildrenCountImp(p, &count);
    EXPECT_EQ(count, 2u) << "texts don't count";
    EXPECT_EQ(FenlowCreateElementImp("u", u"new", &made), FENLOW_OK);
    EXPECT_EQ(FenlowInsertElementImp(made, p, 1), FENLOW_OK);
    EXPECT_EQ(markup("p"), "one<b>2</b>three<u>new</u><i>4</i>");
    EXPECT_EQ(FenlowInsertElementImp(p, made, 0), FENLOW_FAILED) << "below itself";
    Fenlow_UnuseElementImp(made);
    EXPECT_EQ(FenlowGetNthChildImp(p, 2, &child), FENLOW_OK);
    EXPECT_EQ(child, select("i").at(0));
    EXPECT_EQ(FenlowGetNthChildImp(p, 3, &child), FENLOW_BAD_PARAMETER);

    fenlow_element* item = select("li").at(0);
    EXPECT_EQ(select("li", item).size(), 0u);
    EXPECT_EQ(select("<li", item).size(), 2u) << "from its parent on";
    EXPECT_EQ(FenlowSelectParentImp(item, "ul", 1, &child), FENLOW_OK);
    EXPECT_EQ(child, nullptr);
    FenlowSelectParentImp(item, "ul", 2, &child);
    EXPECT_EQ(child, select("ul").at(0));
    EXPECT_EQ(FenlowSetElementTextImp(nullptr, u"", 0), FENLOW_NULL_HANDLE);
}

TEST_F(HostElements, StandAmongTextsAndComments) {
    show("<p>one<b>2</b><!--three-->");
    fenlow_node *p = nullptr, *b = nullptr, *text = nullptr, *none = nullptr;
    FenlowNodeCastFromElementImp(select("p").at(0), &p);
    uint32_t count = 0, type = 9;
    FenlowNodeChildrenCountImp(p, &count);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(FenlowNodeNthChildImp(p, 1, &b), FENLOW_OK);
    EXPECT_EQ(FenlowNodeNthChildImp(p, 3, &none), FENLOW_BAD_PARAMETER);
    EXPECT_EQ(FenlowCreateTextNodeImp(u"", 0, &text), FENLOW_BAD_PARAMETER);
    FenlowCreateTextNodeImp(u"new", 3, &text);
    EXPECT_EQ(FenlowNodeFirstChildImp(text, &none), FENLOW_NOT_FOUND);
    EXPECT_EQ(FenlowNodeInsertImp(text, FENLOW_BEFORE_NODE, b), FENLOW_NULL_HANDLE) << "it has a parent";
    EXPECT_EQ(FenlowNodeInsertImp(b, FENLOW_AFTER_NODE, text), FENLOW_OK);
    FenlowNodeSetTextImp(text, u"newer", 5);
    FenlowNodeReleaseImp(text);
    EXPECT_EQ(markup("p"), "one<b>2</b>newer<!--three-->");
    FenlowNodeLastChildImp(p, &none);
    FenlowNodeTypeImp(none, &type);
    EXPECT_EQ(type, uint32_t(FENLOW_COMMENT_NODE));
    FenlowNodeRemoveImp(b, true);
    EXPECT_EQ(markup("p"), "onenewer<!--three-->");
}

TEST_F(HostElements, AreSortedAndDeletedWhileTheyAreWalked) {
    std::string items;
    for (int i = 0; i < 100; ++i) items += "<li>" + std::to_string(i * 37 % 100) + " ";
    show("<ol>" + items + "</ol>");
    fenlow_element* list = select("ol").at(0);
    auto number = [](fenlow_element* e) {
        int n = 0;
        auto read = [](const char16_t* text, uint32_t, void* n) {
            while (*text >= u'0' && *text <= u'9')
                *static_cast<int*>(n) = *static_cast<int*>(n) * 10 + (*text++ - u'0');
        };
        FenlowGetElementTextCBImp(e, read, &n);
        return n;
    };
    static decltype(number) read_number = number;
    auto careless = [](fenlow_element*, fenlow_element*, void*) -> int32_t { return rand() % 3 - 1; };
    EXPECT_EQ(FenlowSortElementsImp(list, 0, 1000, careless, nullptr), FENLOW_OK);
    EXPECT_EQ(select("li").size(), 100u);
    auto compare = [](fenlow_element* a, fenlow_element* b, void*) { return read_number(a) - read_number(b); };
    EXPECT_EQ(FenlowSortElementsImp(list, 0, 1000, compare, nullptr), FENLOW_OK);
    for (int i = 0; i < 100; ++i) ASSERT_EQ(number(select("li").at(size_t(i))), i);

    auto drop_odd = [](fenlow_element* e, void*) -> fenlow_bool {
        if (read_number(e) % 2) FenlowDeleteElementImp(e);
        return false;
    };
    FenlowSelectElementsImp(root, "li", drop_odd, nullptr);
    EXPECT_EQ(select("li").size(), 50u);
}

TEST_F(HostElements, TellTheHostWhatHappens) {
    show("<p style='margin:0;width:50px;height:50px'>");
    struct log {
        int clicks = 0, draws = 0;
    } seen;
    auto hear = [](void* tag, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        log& seen = *static_cast<log*>(tag);
        if (group == FENLOW_MOUSE) {
            fenlow_mouse_event event;
            std::memcpy(&event, record, sizeof event);
            seen.clicks += event.code == FENLOW_MOUSE_CLICK;
        }
        if (group != FENLOW_DRAW || static_cast<fenlow_draw_event*>(record)->layer != FENLOW_BACKGROUND) return false;
        ++seen.draws;
        const auto& draw = *static_cast<fenlow_draw_event*>(record);
        GraphicsFillColorImp(draw.graphics, RGBAImp(255, 0, 0, 255));
        GraphicsRectangleImp(draw.graphics, float(draw.area.left), float(draw.area.top), float(draw.area.right),
                             float(draw.area.bottom));
        return true;
    };
    fenlow_element* p = select("p").at(0);
    ASSERT_EQ(FenlowAttachEventHandlerImp(p, hear, &seen), FENLOW_OK);
    fenlow_rect box;
    FenlowGetElementLocationImp(p, &box, FENLOW_BORDER_BOX | FENLOW_FROM_VIEW);
    EXPECT_EQ(view.pixel(box.left + 10, box.top + 10), 0xFFFF0000u);
    for (uint32_t event : {FENLOW_MOUSE_MOVE, FENLOW_MOUSE_DOWN, FENLOW_MOUSE_UP})
        view.send(fenlow_view_mouse{FENLOW_VIEW_MOUSE, event, 1, 0, box.left + 10, box.top + 10});
    EXPECT_EQ(seen.clicks, 1);
    EXPECT_EQ(FenlowDetachEventHandlerImp(p, hear, &seen), FENLOW_OK);
    EXPECT_EQ(view.pixel(box.left + 10, box.top + 10), 0xFFFFFFFFu);
}

}  // namespace

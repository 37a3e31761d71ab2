// A list of ten thousand items, of which few exist.
#include "foundation/text_format.h"
#include "tests/controls/control_page.h"
#include "view/events/script_members.h"
#include "view/scrolling/scroll_context.h"

#include <gtest/gtest.h>

namespace {

constexpr int all_items = 10'000;

// Brings the items that the list asks for.
class supplier final : public tool::resource_x<supplier, html::ctl> {
public:
    tool::string name() const override { return "supplier"; }
    bool handle_behavior_event(html::view& v, html::element& list, html::event_behavior& e) override {
        constexpr int content_required = 254;
        if (e.code_word != content_required) return false;
        const int where = e.data.get_item("where").get_int(), count = e.data.get_item("length").get_int();
        const int start = e.data.get_item("start").get_int(all_items - 1);
        const int first = std::max(0, where < 0 ? start - count + 1 : start), end = std::min(all_items, first + count);
        tool::array<tool::handle<html::node>> items;
        for (int i = first; i < end; ++i) {
            tool::handle<html::element> item = new html::element(html::tag::option);
            item->append_child(new html::text(tool::ustring(tool::utf8::to_wide_string(tool::format("%d", i)))));
            items.push(item);
        }
        list.insert_children_at(where < 0 ? 0 : list.child_count(), items, &v);
        e.data = tool::value::make_map();
        if (where <= 0) e.data.set_item("morebefore", first);
        if (where >= 0) e.data.set_item("moreafter", all_items - end);
        ++requests;
        most_elements = std::max(most_elements, list.element_count());
        return true;
    }
    int requests = 0, most_elements = 0;
};

class long_list : public tests::control_page {
public:
    explicit long_list(const std::string& css = "")
        : control_page(
              ("<div id=list style='height:200px;width:100px;overflow-y:auto'></div><style>" + css + "</style>")
                  .c_str()) {
        list->attach_behavior(*view, items);
        list->attach_behavior_by_name(*view, "virtual-list");
        view->update();
    }
    tool::value call(std::string_view name, std::initializer_list<tool::value> arguments) {
        html::ctl* control = list->find_behavior("virtual-list");
        for (const html::script_member& row : control->members()->rows) {
            if (row.name != name) continue;
            const tool::array<tool::value> all(arguments);
            tool::value result;
            auto* out = reinterpret_cast<fenlow_value*>(&result);
            auto* given = reinterpret_cast<const fenlow_value*>(all.begin());
            row.call ? row.call(control, uint32_t(all.size()), given, out) : row.get(control, out);
            view->update();
            return result;
        }
        ADD_FAILURE() << name;
        return {};
    }
    int get(std::string_view name) { return call(name, {}).get_int(-1); }
    std::string at(gool::point p) {
        html::element* hit = view->hit_test(p);
        return tool::utf8::from_wchars(hit->get_text_content()).c_str();
    }

    int number_at(gool::point p) {
        const std::string text = at(p);
        EXPECT_TRUE(!text.empty() && text.size() < 6) << "nothing there: " << text << "; " << get("itemsBefore")
                                                      << " before, " << list->element_count() << " there";
        return text.empty() ? -1 : std::atoi(text.c_str());
    }

    html::element* const list = find(u"#list");
    const tool::handle<supplier> items = new supplier;
};

TEST(VirtualLists, GoWhereTheyAreSent) {
    long_list page;
    EXPECT_EQ(page.get("itemsTotal"), all_items);
    EXPECT_EQ(page.get("lastBufferIndex"), 159);
    EXPECT_TRUE(page.call("navigate", {500}).get_bool());
    EXPECT_EQ(page.at({20, 5}), "500");
    EXPECT_EQ(page.get("firstVisibleItemIndex"), 500);
    EXPECT_TRUE(page.call("navigate", {u"end"}).get_bool());
    EXPECT_EQ(page.at({20, 195}), "9999");
    EXPECT_EQ(page.get("itemsAfter"), 0);
    EXPECT_TRUE(page.call("navigate", {u"start"}).get_bool());
    EXPECT_EQ(page.at({20, 5}), "0");
    EXPECT_FALSE(page.call("navigate", {all_items}).get_bool());
    EXPECT_EQ(page.call("advanceTo", {200}).get_resource(), page.list->element_at(200 - page.get("itemsBefore")));
}

TEST(VirtualLists, HoldStillWhileItemsComeAndGo) {
    long_list page;
    constexpr gool::point mouse{20, 100};
    constexpr unsigned notch_down = uint16_t(-120), notch_up = 120;
    int64_t now = 0;
    page.view->set_frame_time(now);
    for (const auto& [notch, turns] : {std::pair(notch_down, 300), std::pair(notch_up, 320)}) {
        for (int i = 0; i < turns; ++i) {
            page.view->on_mouse(html::mouse_code::wheel, notch, 0, mouse);
            for (int frame = 0; frame < 4; ++frame) {
                const int before = page.number_at(mouse);
                page.view->set_frame_time(now += 16);
                page.view->update();
                ASSERT_LE(std::abs(page.number_at(mouse) - before), 2) << "at " << before;
            }
        }
        EXPECT_LE(page.list->element_count(), 160);
    }
    EXPECT_GT(page.items->requests, 10);
    EXPECT_EQ(page.at({20, 10}), "0");
}

TEST(VirtualLists, ShowTheirWholeLengthByTheBar) {
    long_list page;
    auto slider = [&] { return page.list->layout().scroll->vertical->part_box(html::scrollbar::slider); };
    EXPECT_LT(slider().height(), 30);
    page.call("navigate", {5000});
    EXPECT_NEAR(slider().top, 100, 10);
    // Dragged to its end.
    const gool::point at = slider().origin() + gool::point{3, 3};
    page.mouse(html::mouse_code::down, at, 1);
    page.mouse(html::mouse_code::move, {at.x, 400}, 1);
    page.mouse(html::mouse_code::up, {at.x, 400}, 1);
    page.view->update();
    EXPECT_EQ(page.get("lastVisibleItemIndex"), all_items - 1);
}

TEST(VirtualLists, StopAskingForItemsThatNobodySees) {
    for (const char* css : {"option { display: none }", "option { height: 0; padding: 0; border: none }",
                            "option { position: absolute }"}) {
        long_list page(css);
        page.call("scrollBy", {1});
        EXPECT_LT(page.items->requests, 20) << css;
    }
}

}  // namespace

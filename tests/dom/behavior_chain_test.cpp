// Behaviors on elements: which ones a style gives, in which order they are asked, and what elements do without them.
#include "foundation/text_convert.h"
#include "style/computed_style.h"
#include "tests/layout/laid_out_page.h"
#include "view/events/behavior.h"

#include <gtest/gtest.h>

namespace {

using html::ctl;
using html::element;

// What the recorders go through, in order: +A is attached, -A detached, >A a change on its way
// down, <A one on its way up, !A the end of a deed. Shared by all recorders, so tests clear it
// before the part that they look at.
std::string journal;
std::function<void()> deed;  // of the next one that hears of a change

// A behavior that writes down what happens to it. Its name also decides what it can do: V has a
// value, and the factory makes H a secondary one.
class recorder : public ctl {
public:
    recorder(tool::string name, bool secondary) : name_(name), secondary_(secondary) {}
    tool::string name() const override { return name_; }
    bool is_secondary() const override { return secondary_; }
    // Refuses span elements, but notes the attempt first. The element then detaches it again,
    // which gives "+A -A ".
    bool attached(html::view&, element& e) override { return note("+"), e.tag != html::tag::span; }
    void detached(html::view*, element&) override { note("-"); }
    bool handle_behavior_event(html::view&, element&, html::event_behavior& e) override {
        // Only changes are noted, though a waiting deed runs at any event that isn't sinking.
        if (e.code() == html::behavior_code::change) note(e.is_sinking() ? ">" : "<");
        // The exchange empties deed before it runs, so an event that the deed itself causes can't
        // start it again. The note afterwards reads the name of this object, which therefore has
        // to outlive the deed, even one that takes the behavior off its element.
        if (deed && !e.is_sinking()) std::exchange(deed, nullptr)(), note("!");
        return false;
    }
    // Knows the method 7 and no other, so tests can ask for one that is taken and one that isn't.
    bool on_method_call(html::view&, element&, html::method_call& call) override { return call.id == 7; }
    // Behaviors but V return false here, which leaves the value to the element itself.
    bool get_value(html::view&, element&, tool::value& v) override { return name_ == "V" && (v = 5, true); }
    bool set_value(html::view&, element&, const tool::value& v) override { return name_ == "V" && (taken = v, true); }
    // Static, so that a test can read it without getting hold of the recorder that the style has
    // made.
    static inline tool::value taken;

private:
    void note(const char* what) { journal += what + std::string(name_.c_str()) + " "; }
    const tool::string name_;
    const bool secondary_;
};

class recorder_factory : public html::ctl_factory {
public:
    using ctl_factory::ctl_factory;
    tool::handle<ctl> create(element&) override { return new recorder(name, name == "H"); }
};

// The names in the order in which the behaviors are asked, beginning with the first.
std::string chain_of(const element& e) {
    std::string names;
    for (ctl* c = e.behaviors(); c; c = c->next.get()) names += c->name().c_str();
    return names;
}

class Behaviors : public testing::Test {
protected:
    void SetUp() override {
        for (const char* name : {"A", "B", "H", "V"}) html::register_ctl_factory(new recorder_factory(name));
        // Clears what earlier tests have left, such as the detaching of their elements when their
        // pages went.
        journal.clear();
    }
};

TEST_F(Behaviors, FollowTheStyle) {
    tests::laid_out_page page("<div id=e style='behavior:A B'></div>");
    element& e = *page.find(u"#e");
    EXPECT_EQ(journal, "+A +B ");
    EXPECT_EQ(chain_of(e), "BA") << "the last one is asked first";
    // Each row starts from the chain that the row before has left. From BA, "behavior:A H" takes B
    // away and adds H, while A stays without being attached anew. H comes later but is secondary,
    // so it stands behind A. A change of colour leaves the chain alone, and a name without a
    // factory is passed over.
    const struct {
        const char16_t* style;
        const char *journal, *chain;
    } rows[] = {
        {u"behavior:A H", "-B +H ", "AH"},
        {u"behavior:A H;color:red", "", "AH"},
        {u"behavior:none", "-A -H ", ""},
        {u"behavior:B nobody", "+B ", "B"},
        {u"", "-B ", ""},
    };
    for (const auto& row : rows) {
        journal.clear();
        e.set_attribute(html::attr::style, row.style, page.view.get());
        page.view->update();
        // The length of the style is there to tell which row failed.
        EXPECT_EQ(journal, row.journal) << tool::ustring(row.style).length();
        EXPECT_EQ(chain_of(e), row.chain);
    }
}

TEST_F(Behaviors, LeaveElementsThatTheyRefuseAndThoseThatGo) {
    tests::laid_out_page page(
        "<span id=no style='behavior:A'>x</span><div id=e style='behavior:A'></div>"
        "<div id=moved style='behavior:A'></div>");
    // The span attaches and at once detaches its A; the two div elements keep theirs.
    EXPECT_EQ(journal, "+A -A +A +A ");
    EXPECT_FALSE(page.find(u"#no")->behaviors());
    // The handles keep the element and its behavior alive past the removal below.
    tool::handle<element> e = page.find(u"#e");
    tool::handle<ctl> same = e->behaviors();
    EXPECT_TRUE(e->attach_behavior(*page.view, same)) << "it is there already";
    EXPECT_EQ(chain_of(*e), "A");
    journal.clear();
    e->remove(true, page.view.get());
    EXPECT_EQ(journal, "-A ");

    tool::handle<element> loose = new element(html::tag::div);
    loose->append_child(page.find(u"#moved"), page.view.get());
    // Cleared after the move, so whatever the move itself notes doesn't count. The next line drops
    // the last handle to the new tree, and the moved element has to part from its behavior as the
    // tree goes.
    journal.clear();
    loose = nullptr;
    EXPECT_EQ(journal, "-A ") << "with the tree that it has moved to";
}

TEST_F(Behaviors, EndWhatTheyDoBeforeTheyLeave) {
    tests::laid_out_page page("<div id=e style='behavior:A'></div>");
    html::view& v = *page.view;
    const tool::handle<element> e = page.find(u"#e");
    // Sends a change to the element with a deed for the first recorder to meet it on the way up,
    // and returns what was noted meanwhile.
    auto send_change = [&](std::function<void()> what) {
        journal.clear();
        deed = std::move(what);
        html::event_behavior change(e, e, html::behavior_code::change);
        v.send_event(change);
        return journal;
    };
    // The deed replaces A and even flushes the updates while A is still at work. "!A" before "-A"
    // shows that the exchange waits until the handler has returned.
    EXPECT_EQ(send_change([&] {
                  e->set_attribute(html::attr::style, u"behavior:B", &v);
                  v.flush_updates();
              }),
              ">A <A !A -A +B ");
    // Goes on with the B that the first deed has left. This time the element leaves the page and
    // returns within the deed, and again B may finish before it goes and A comes.
    EXPECT_EQ(send_change([&] {
                  e->remove(true, &v);
                  e->set_attribute(html::attr::style, u"behavior:A", &v);
                  v.root()->append_child(e, &v);
                  v.flush_updates();
              }),
              ">B <B !B -B +A ");
}

TEST_F(Behaviors, AreAskedForTheValueBeforeTheElementIs) {
    // The rows without a style show what an element falls back on: its value attribute, then its
    // key, then its text. With as=integer the text +7 turns into the number 7, whereas 7px stays a
    // string. With V the answer is 5, although the attribute says 7.
    const struct {
        const char *markup, *expected;
    } rows[] = {
        {"<input id=e value=7 as=integer>", "7"},
        {"<div id=e value=+7 as=integer>x</div>", "7"},
        {"<div id=e value=7px as=integer>x</div>", "\"7px\""},
        {"<div id=e value=1.5 as=numeric>x</div>", "1.5"},
        {"<div id=e value=7>x</div>", "\"7\""},
        {"<div id=e key=k>x</div>", "\"k\""},
        {"<div id=e>one<br>two</div>", "\"one\r\ntwo\""},
        {"<div id=e value=7 style='behavior:V'>x</div>", "5"},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page(row.markup);
        tool::value v;
        // Just the input is asked without a view, so get_value is tried with null as well.
        html::view* asks = std::string_view(row.markup).starts_with("<input") ? nullptr : page.view.get();
        EXPECT_TRUE(page.find(u"#e")->get_value(asks, v));
        std::string text = v.to_string_utf8().c_str();
        // Quotes around strings keep the number 7 apart from the text "7".
        EXPECT_EQ(v.is_string() ? "\"" + text + "\"" : text, row.expected) << row.markup;
    }
    tests::laid_out_page page(
        "<div id=e><b>old</b></div><input id=i style='behavior:none'><p id=o style='attr(role):option'>text</p>");
    element &e = *page.find(u"#e"), &input = *page.find(u"#i");
    // Without a behavior it depends on the element where a value goes. The div takes it as its
    // text, and the one child left shows that the old b is gone. The input takes it as an
    // attribute, and the element with the role of an option keeps its text.
    e.set_value(page.view.get(), 12);
    EXPECT_EQ(e.get_text_content(), u"12");
    EXPECT_EQ(e.child_count(), 1);
    input.set_value(page.view.get(), 12);
    EXPECT_EQ(input.get_attribute(html::attr::value), u"12");
    page.find(u"#o")->set_value(page.view.get(), 12);
    EXPECT_EQ(page.find(u"#o")->get_text_content(), u"text");
    tests::laid_out_page with_behavior("<div id=e style='behavior:V'>x</div>");
    // Setting the attribute reaches the behavior too, and the text 8 arrives there as equal to the
    // number 8.
    with_behavior.find(u"#e")->set_attribute(html::attr::value, u"8", with_behavior.view.get());
    EXPECT_EQ(recorder::taken, tool::value(8));
    const std::string markup = "<i>new</i>";
    // e is still the div of the first page, whose text 12 now gives way to an element.
    e.set_markup(*page.view, {reinterpret_cast<const tool::byte*>(markup.data()), markup.size()});
    EXPECT_TRUE(page.find(u"#e > i"));
}

TEST_F(Behaviors, GetTheValueThatWaitedForTheStyle) {
    struct observing_view final : html::view {
        void style_changed(element& e, const html::style& before) override {
            // Compares addresses, not contents: an element that had no style before is given the
            // shared empty one as its former style.
            if (e.tag == html::tag::div) changes += &before == html::style::empty().get() ? "first " : "later ";
        }
        std::string changes;
    };
    tool::handle<observing_view> view = new observing_view;
    tests::laid_out_page page("<div id=e>old</div>", {400, 300}, view);
    element& e = *page.find(u"#e");
    // The page has been laid out, so the first style has come and gone. The values wait through an
    // update that changes no style, and the new colour lets one in. Of the two, 12 arrives, and 13
    // is not left over for later.
    e.add_value(12);
    e.add_value(13);
    page.view->update();
    EXPECT_EQ(e.get_text_content(), u"old");
    e.set_attribute(html::attr::style, u"color:red", page.view.get());
    page.view->update();
    page.view->update();
    EXPECT_EQ(e.get_text_content(), u"12");
    // One notice from the making of the page and one for the colour. The updates that changed
    // nothing add none.
    EXPECT_EQ(view->changes, "first later ");
    tool::value left;
    EXPECT_FALSE(e.take_value(left));
}

TEST_F(Behaviors, HearOfNoticesToASubtreeAndMayKeepThemFromIt) {
    class listener final : public ctl {
    public:
        explicit listener(tool::string name) : name_(name) {}
        tool::string name() const override { return name_; }
        // Returning true ends the way down at this element: what is below it isn't told, but its
        // neighbours still are.
        bool handle_behavior_event(html::view&, element&, html::event_behavior&) override {
            journal += name_.c_str();
            return name_ == "c";  // c keeps d from it
        }

    private:
        const tool::string name_;
    };
    tests::laid_out_page page("<div id=a><p id=b><b id=c><i id=d></i></b></p><p id=e></p></div>");
    for (const char16_t* id : {u"a", u"b", u"c", u"d", u"e"})
        page.view->root()->find_by_id(id)->attach_behavior(*page.view, new listener(tool::utf8::from_wchars(id)));
    // The notice goes through the tree below a. b is passed over but its child c is told, c keeps
    // d from hearing, and e comes last, hence "ace".
    html::event_behavior notice(page.find(u"#b"), page.find(u"#a"), html::behavior_code::change);
    journal.clear();
    page.find(u"#a")->notify_subtree(*page.view, notice);
    EXPECT_EQ(journal, "ace") << "b is where it comes from";
}

TEST_F(Behaviors, ArentAskedOnceTheyHaveLeft) {
    struct member final : ctl {
        tool::string name() const override { return "member"; }
        bool on_method_call(html::view&, element&, html::method_call&) override {
            ++calls;
            if (on_call) on_call();
            // False means not taken, so the call goes on to the other behaviors.
            return false;
        }
        std::function<void()> on_call;
        int calls = 0;
    };
    tests::laid_out_page page("<div id=e></div>");
    element& e = *page.find(u"#e");
    // These handles keep the three alive after they have left the element, so their calls can be
    // counted.
    tool::handle<member> first = new member, second = new member, third = new member;
    for (const auto& one : {first, second, third}) e.attach_behavior(*page.view, one);
    // Takes away the behavior that is being asked and one that hasn't been asked yet. The walk
    // along the chain has to get over both: second is no longer asked, and third still is.
    first->on_call = [&] {
        e.detach_behavior(page.view.get(), *first);
        e.detach_behavior(page.view.get(), *second);
    };
    html::method_call call{.id = 8};
    EXPECT_FALSE(e.call_behavior_method(*page.view, call));
    EXPECT_EQ(first->calls, 1);
    EXPECT_EQ(second->calls, 0);
    EXPECT_EQ(third->calls, 1);
}

TEST_F(Behaviors, OfAWindowSeeEventsAroundItsElements) {
    tests::laid_out_page page("<div id=e style='behavior:A'></div>");
    html::view& v = *page.view;
    // Made by hand, since no factory is registered for W. The journal is cleared after the page is
    // there, so that the attaching of A isn't in it.
    tool::handle<ctl> behavior = new recorder("W", false);
    journal.clear();
    EXPECT_TRUE(v.attach_window_behavior(behavior));
    html::event_behavior changed(page.find(u"#e"), page.find(u"#e"), html::behavior_code::change);
    v.dispatch_event(changed);
    html::method_call known{.id = 7}, unknown{.id = 8};
    EXPECT_TRUE(v.call_window_behaviors(known));
    EXPECT_FALSE(v.call_window_behaviors(unknown));
    v.detach_window_behavior(*behavior);
    // The window's behavior surrounds those of the element: first on the way down, last on the way
    // up. The method calls leave no notes.
    EXPECT_EQ(journal, "+W >W >A <A <W -W ");
    EXPECT_FALSE(v.window_behaviors());
}

TEST_F(Behaviors, SayWhatAnElementIsToTheKeyboardAndToEditors) {
    struct control final : ctl {
        explicit control(int type) : type(type) {}
        tool::string name() const override { return "control"; }
        int control_type() const override { return type; }
        // Just the button, type 5, can take the focus by itself.
        bool is_focusable(element&) override { return type == 5; }
        const int type;
    };
    enum : int { clickable = 4, button = 5, select = 8, dropdown = 10 };
    // A tabindex makes even an element without a role focusable, also when it is -1. A button
    // needs none but loses the focus by disabled. In an editor the buttons count as disabled,
    // while the clickable one and those without a role don't.
    const struct {
        const char* attributes;
        int type;
        bool is_focusable, is_disabled_in_editors;
    } rows[] = {
        {"", ctl::no_role, false, false},
        {"tabindex=0", ctl::no_role, true, false},
        {"tabindex=-1", ctl::no_role, true, false},
        {"", button, true, true},
        {"tabindex=-1", button, true, true},
        {"disabled", button, false, true},
        {"", clickable, false, false},
    };
    for (const auto& row : rows) {
        tests::laid_out_page page("<div id=a><b id=e " + std::string(row.attributes) + ">x</b></div>");
        element& e = *page.find(u"#e");
        e.attach_behavior(*page.view, new control(row.type));
        // Asked before the parent becomes editable, since is_focusable in the rows means the
        // element outside an editor.
        EXPECT_EQ(e.is_focusable(*page.view), row.is_focusable) << row.attributes << row.type;
        page.find(u"#a")->set_state(page.view.get(), html::element_state::content_editable);
        EXPECT_EQ(e.is_disabled(), row.is_disabled_in_editors) << row.attributes << row.type;
    }
}

struct size_listener final : tool::resource_x<size_listener, ctl> {
    size_listener() : resource_x(ctl::size) {}
    tool::string name() const override { return "size"; }
    // Notes the size that the layout has at the time of the call, so a call too many would show as
    // a second entry.
    void on_size(html::view&, html::element& e) override { sizes.emplace_back(e.layout().width, e.layout().height); }
    std::vector<std::pair<int, int>> sizes;
};

TEST_F(Behaviors, HearOnceOfEachNewSize) {
    tests::laid_out_page page("<div id=e style='width:50px;height:20px'></div>");
    html::element& e = *page.find(u"#e");
    tool::handle<size_listener> listener = new size_listener;
    e.attach_behavior(*page.view, listener);
    // The listener comes after the first layout, so 50 by 20 isn't heard of. flush_updates brings
    // the layout up to date but tells no sizes, which is why 60 by 20 is missing from the result
    // as well.
    for (const char16_t* style : {u"width:60px;height:20px", u"width:70px;height:30px"}) {
        e.set_attribute(html::attr::style, style, page.view.get());
        page.view->flush_updates();
    }
    // The colour changes and the size doesn't. The first update tells 70 by 30 once, and the
    // second has nothing new to tell.
    e.set_attribute(html::attr::style, u"width:70px;height:30px;color:red", page.view.get());
    page.view->update();
    page.view->update();
    EXPECT_EQ(listener->sizes, (std::vector<std::pair<int, int>>{{70, 30}}));
}

}  // namespace

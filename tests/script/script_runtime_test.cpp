// Calls and values between native code and scripts, without a page.
#include "script/script_runtime.h"

#include "foundation/dispatch.h"
#include "foundation/native_function.h"
#include "platform/desktop/engine_window.h"
#include "platform/wing/wing.h"
#include "script/document_context.h"
#include "script/scalar_conversion.h"
#include "script/script_view.h"
#include "script/style_conversion.h"
#include "script/value_conversion.h"
#include "tests/script/script_page.h"
#include "view/window_params.h"

#include <gtest/gtest.h>

#include <future>
#include <optional>
#include <thread>

namespace {

using namespace qjs;
using tool::value;

// Gives each test a fresh context without a page. set() converts a native value and makes it a
// global of the script, eval() runs a text there, and value_of() converts the result back, so a
// test can send a value through both conversions.
class ScriptRuntime : public testing::Test {
protected:
    hvalue eval(const char* text) { return c.eval(text, "test"); }
    value value_of(const char* text) { return js_to_value(c, eval(text).get()); }
    void set(const char* name, const value& v) {
        // JS_SetPropertyStr takes over the new value but not the object, so only the global object
        // is wrapped in an hvalue to be released.
        JS_SetPropertyStr(c, hvalue(JS_GetGlobalObject(c)).get(), name, value_to_js(c, v));
    }

    // Has to be declared before c, which is bound to what it holds.
    const tool::handle<context> made = context::make_bootstrap();
    const xcontext& c = *made;
};

TEST_F(ScriptRuntime, CarriesValuesBothWays) {
    value map = value::make_map(), list = value::make_array();
    map.set_item("a", 1);
    // The map now contains itself, so a conversion that simply followed each member would not end.
    map.set_item("self", map);
    list.append(map);
    // Each value becomes the global x, and the result of its test is compared as text. The lone
    // surrogate 0xD800 has to survive as 55296. In the row of the list, join() writes missing
    // members as nothing: the map inherits no toString, and its reference to itself is gone. As
    // 96px make an inch, 1in + 48px gives 1.5in.
    const struct {
        value given;
        const char *test, *text;
    } rows[] = {
        {value(true), "x === true", "true"},
        {value(int64_t(1) << 40), "typeof x", "bigint"},
        {value(u"\xD800z"), "x.charCodeAt(0) + x[1]", "55296z"},
        {value::make_null(value::automatic), "x", "auto"},
        {value::make_utf8("2024-05-06T07:08:09Z"), "x", "2024-05-06T07:08:09Z"},
        {value::parse(u"2024-05-06T07:08:09Z"), "x.toISOString()", "2024-05-06T07:08:09.000Z"},
        {list, "[x.length, x[0].a, x[0].toString, x[0].self].join('|')", "1|1||"},
        {value::make_bytes(tool::bytes(reinterpret_cast<const tool::byte*>("ab"), 2)), "new Uint8Array(x).join()",
         "97,98"},
        {value::make_length(int(html::length_unit::in), 1), "x + 48px", "1.5in"},
        {tool::angle::of(90, tool::angle_unit::deg), "x * 2", "180deg"},
        {tool::duration::of(2, tool::time_unit::h), "x + 1m", "2h1m"},
    };
    for (const auto& row : rows) {
        set("x", row.given);
        EXPECT_EQ(value_of(row.test).to_string(), value::make_utf8(row.text).get_string()) << row.test;
    }
    map.set_item("self", value());  // or nothing ever frees it
    EXPECT_TRUE(value_of("Object.assign(['a'], {tag: 'url'})") == value(u"a", value::url));
    EXPECT_EQ(value_of("Object.assign([1, 2, 3], {tag: 'rgb'})").to_string(), u"rgb(1,2,3)");
    // The array holds itself twice, and converting it still has to end, with a function call named
    // by its tag.
    EXPECT_TRUE(value_of("var l = Object.assign([1], {tag: 'f'}); l.push(l, l); l").is_function_call(u"f"));
    EXPECT_EQ(value_of("new Date(1e12)").get_int64(), value::parse(u"2001-09-09T01:46:40Z").get_int64());
    // A script number of this size comes back as a real although it is whole; only the bigint
    // below gives a 64-bit integer.
    EXPECT_EQ(value_of("2 ** 40").type(), value::kind::real);
    EXPECT_EQ(value_of("1n << 40n"), value(int64_t(1) << 40));
}

TEST_F(ScriptRuntime, GivesBoxesAsScriptsWantThem) {
    const struct {
        const char16_t *form, *gives;
    } rows[] = {{u"xywh", u"10,2,6,3"}, {u"dimension", u"6,3"}, {u"width", u"6"}, {u"", u"10,2,4,5"}};
    // The empty form gives the four numbers as they came in, while dimension and width are parts
    // of what xywh gives.
    for (const auto& row : rows)
        EXPECT_EQ(to_wstring(c, hvalue(rect_to_js(c, {10, 2, 4, 5}, row.form, true)).get()), row.gives);
    EXPECT_EQ(to_color(c, eval("'#f00'").get()), html::color_v(gool::color(255, 0, 0)));
    EXPECT_FALSE(to_color(c, eval("({})").get()).is_defined());
}

TEST_F(ScriptRuntime, CallsNativeFunctions) {
    int count = 0;
    set("f", value::make_resource(new tool::native_function([&](tool::slice<value> arguments) -> value {
            // A call without arguments throws through the script engine, and the last expectation
            // reads it as the message of a script error.
            if (arguments.is_empty()) throw std::bad_alloc();
            count = int(arguments.size());
            return u"done";
        })));
    EXPECT_EQ(value_of("[typeof f, f(1, 2, 3), Object.prototype.toString.call(f)].join()").to_string(),
              u"function,done,[object NativeFunctor]");
    EXPECT_EQ(count, 3);
    EXPECT_EQ(value_of("try { f() } catch (e) { e.message }").to_string(), u"out of memory");
}

TEST_F(ScriptRuntime, CallsEachOtherDeeply) {
    set("native", value::make_resource(new tool::native_function([&](tool::slice<value> arguments) {
            // Every level goes from script to native code and back, so the native stack grows
            // along with that of the script. The function is looked up by name on each call, which
            // is why native can be set before script is defined.
            const hvalue argument(value_to_js(c, arguments[0]));
            return js_to_value(c, c.call(eval("script").get(), JS_UNDEFINED, {argument}).get());
        })));
    eval("function script(n) { return n ? native(n - 1) + 1 : 0 }");
    // Each of the 500 levels adds one to the 0 of the innermost call. With 1e9 levels the stack
    // has to run out as an error that the script can catch, not as a crash.
    EXPECT_EQ(value_of("script(500)"), value(500));
    EXPECT_EQ(value_of("try { script(1e9) } catch (e) { e.message }").to_string(), u"stack overflow");
    // A chain of 100000 nested objects is built in a loop, without recursion, so that only
    // stringify goes deep.
    eval("var deep = {}; for (let i = 0, o = deep; i < 1e5; ++i) o = o.next = {}");
    EXPECT_EQ(value_of("try { JSON.stringify(deep) } catch (e) { e.message }").to_string(), u"stack overflow");
}

TEST_F(ScriptRuntime, RunsTheLoopOfAProgram) {
    ASSERT_TRUE(wing::init(wing::platform_id::null));
    const tool::handle<xwing::view<xview>> window = new xwing::view<xview>;
    ASSERT_TRUE(window->host().open({}));
    // run() blocks within this very text, so the promise's job has to be run by the loop itself.
    // It calls quit(3), and run() then returns that 3.
    EXPECT_EQ(value_of("Promise.resolve().then(() => application.quit(3)); application.run()"), value(3));
    window->host().close(true);
    wing::terminate();
}

TEST_F(ScriptRuntime, LendsObjectsToOtherThreads) {
    value list = value_of("[1, 'a', {x: 2}]"), function = value_of("(a, b) => a.length + b");
    const tool::handle<tool::async::dispatch> loop = tool::async::dispatch::current();
    // Runs body on a second thread while this one keeps serving its loop, so that work handed to
    // it gets done; joining at once would leave that work waiting. done is set before wake(), or
    // this thread could wake, still find it false and go back to waiting.
    auto on_another_thread = [&](auto&& body) {
        std::atomic<bool> done = false;
        std::thread other([&] {
            body();
            done = true;
            loop->wake();
        });
        while (!done) loop->wait(), loop->pump();
        other.join();
    };
    on_another_thread([&] {
        EXPECT_EQ(list.size(), 3);
        EXPECT_EQ(list.get_element(1), value(u"a"));
        EXPECT_EQ(list.get_element(2).get_item("x"), value(2));
        // The list goes back into the script as an argument: its length of 3 plus 5 gives 8.
        const value arguments[] = {list, 5};
        EXPECT_EQ(function.call({}, arguments), value(8));
        value copy = list;
        // Turns the copy into plain data at all depths, while list itself still refers to the
        // script's array.
        copy.isolate();
        EXPECT_EQ(copy.type(), value::kind::array);
        EXPECT_TRUE(copy.get_element(2).is_map()) << "what it holds is plain, too";
    });
    // The values outlive their context. From here on the list has to look empty and the function
    // has to return nothing, and letting go of the list on another thread must still work.
    made->close();
    on_another_thread([&] {
        EXPECT_EQ(list.size(), 0);
        EXPECT_EQ(function.call({}, {}), value());
        list.clear();
    });
}

TEST(ScriptThread, MayEndWithAViewThatOnlyScriptsHold) {
    std::thread([] {
        tests::script_page page("<frame type=pager src='data:text/html,a'></frame>");
        page.settle();
        // The object refers to itself, so reference counts alone would not free it, and it holds
        // the detached frame. Nothing is asserted: the test passes if the thread ends cleanly.
        page.eval("const circle = {e: document.querySelector('frame')}; circle.self = circle; circle.e.detach()");
    }).join();
}

// The members of a prototype are asked of a node that the engine makes for that, and keeps to its end.
TEST(ScriptThread, MayEndWithSeveralStrangers) {
    std::thread([] {
        // Without allow-same-origin, a sandboxed frame has an origin of its own and so is a
        // stranger to the page around it.
        const std::string_view mail =
            "<iframe sandbox=allow-scripts srcdoc='<script>Document.prototype.body</script>'>";
        // The first frame has to be closed, or the markup of the second would be read as its text.
        tests::script_page page(std::string(mail) + "</iframe>" + std::string(mail));
        page.settle();
    }).join();
}

// A promise may let go of the last window, while those of a stranger's page wait for their turn.
TEST(ScriptThread, LastsUntilAllPromisesHadTheirTurn) {
    std::thread([] {
        // Optional, so that the native function below can destroy the page from within a promise.
        std::optional<tests::script_page> page("<iframe sandbox=allow-scripts srcdoc='<script>1</script>'></iframe>");
        page->settle(10);
        tool::handle<context> c = context::make_bootstrap();
        // Drops the page and then the context whose job is calling it, so the engine has to get
        // through the rest of that job without either of them.
        hvalue leave(value_to_js(*c, value::make_resource(new tool::native_function([&](auto) {
            page.reset();
            c->close();
            c = nullptr;
            return value();
        }))));
        // release() hands the function over to the global object, so that no handle in this scope
        // keeps it alive.
        JS_SetPropertyStr(*c, hvalue(JS_GetGlobalObject(*c)).get(), "leave", leave.release());
        c->eval("Promise.resolve().then(() => leave())", "test");
        runtime::current().run_jobs_soon();
        tool::async::dispatch::current()->pump();
        EXPECT_FALSE(page);
        // With the page and the context gone and the jobs done, the thread should have no runtime
        // left.
        EXPECT_FALSE(runtime::existing());
    }).join();
}

}  // namespace

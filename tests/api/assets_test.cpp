// Native objects of hosts and of the engine, as scripts and hosts see them.
#include "foundation/native_object.h"
#include "script/asset_class.h"
#include "script/script_runtime.h"
#include "tests/api/host_value.h"
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace {

using tests::host_value;
using tests::host_view;

// What a host in C would write by hand.
struct sensor : fom_asset_t {
    // Begins at 1 for the code that declares the sensor. Counts taken by the engine come on top,
    // so a count of 1 at the end means that the engine holds nothing more.
    std::atomic<int> references = 1;
    // Here -1 means that watch hasn't been called yet. 0 is a real answer, from a call without
    // arguments.
    int level = 5, arguments = -1;
    // Keeps a copy of the function given to watch, which may outlive the page that the function
    // came from.
    host_value listener;

    sensor() : fom_asset_t{&operations} {}
    // The engine hands back the pointer to the base, and the cast is valid because this table of
    // operations belongs to sensors alone.
    static sensor& of(fom_asset_t* a) { return *static_cast<sensor*>(a); }
    static uint64_t atom(const char* name) { return FenlowAtomValueImp(name); }

    // The tables are static locals: they are built on the first call, which C++ makes safe when
    // two threads come at once, and they stay in place for as long as the engine may keep the
    // pointer. They can't be constants because atoms are looked up at run time.
    static const fom_passport_t* passport(fom_asset_t*) {
        static const fom_property_t properties[] = {
            {FOM_ACCESSOR,
             0,
             atom("level"),
             {.accessor = {[](fom_asset_t* a, fenlow_value* out) -> fenlow_bool {
                               // The setter answers with a status whose zero is success, while an
                               // accessor answers true for success, hence the negation.
                               return !ValueIntDataSetImp(out, of(a).level, FENLOW_TYPE_INT, 0);
                           },
                           [](fom_asset_t* a, fenlow_value* given) -> fenlow_bool {
                               int32_t wanted = 0;
                               ValueIntDataImp(given, &wanted);
                               // The refusal's text goes back in the value that was given, and 8
                               // is its length. For 101 the script gets "TypeError: too high"; for
                               // -1 nothing is written, so it gets the general message that names
                               // the property.
                               if (wanted > 100) ValueStringDataSetImp(given, u"too high", 8, FENLOW_ERROR_TEXT);
                               // Both ends are allowed. With a level of 9, setting 101 or -1
                               // leaves 9.
                               if (wanted >= 0 && wanted <= 100) of(a).level = wanted;
                               return wanted >= 0 && wanted <= 100;
                           }}}},
            {FOM_STRING, 0, atom("unit"), {.string_value = "°C"}},
        };
        // The 2 below is what scripts see as watch.length. It doesn't limit the call, which may
        // come with more arguments or with none.
        static const fom_method_t methods[] = {
            {{},
             atom("watch"),
             2,
             [](fom_asset_t* a, uint32_t count, const fenlow_value* arguments, fenlow_value*) -> fenlow_bool {
                 // Stored before the call is judged, so a refused call without arguments leaves 0
                 // here.
                 of(a).arguments = int(count);
                 // Without arguments there is nothing to read, so the listener stays as it was and
                 // false makes the script throw.
                 if (count) ValueCopyImp(&of(a).listener, arguments);
                 return count > 0;
             }},
        };
        // The two counts have to match the arrays above, since the engine gets plain pointers
        // without lengths.
        static const fom_passport_t all{
            .name = atom("Sensor"),
            .properties = properties,
            .property_count = 2,
            .methods = methods,
            .method_count = 1,
            .next_item = [](fom_asset_t* a, fenlow_value* state, fenlow_value* out) -> fenlow_bool {
                // The state is the position of the next item and lives with the caller, so several
                // loops can run over one sensor. At level 5 the positions 0, 1 and 2 give 5, 6 and
                // 7; at position 3 an 8 is still written, but false ends the loop and it isn't
                // used.
                const int at = api::own(state).get_int();
                ValueIntDataSetImp(state, at + 1, FENLOW_TYPE_INT, 0);
                ValueIntDataSetImp(out, of(a).level + at, FENLOW_TYPE_INT, 0);
                return at < 3;
            }};
        return &all;
    }
    static const fom_asset_class_t operations;
};
// Both functions return the count after the change. Reaching 0 frees nothing, because sensors are
// locals or statics here, and no further interface is offered.
const fom_asset_class_t sensor::operations{[](fom_asset_t* a) -> int32_t { return ++of(a).references; },
                                           [](fom_asset_t* a) -> int32_t { return --of(a).references; },
                                           [](fom_asset_t*, const char*, void**) -> fenlow_bool { return false; },
                                           passport};

// The status of the evaluation isn't looked at: a script that fails shows up as a text other than
// the expected one.
std::string eval(host_view& view, const char16_t* text) {
    host_value out;
    FenlowEvalImp(view, text, uint32_t(tool::wchars(text).length()), &out);
    return (*out).to_string_utf8().c_str();
}

// The rows run in this order on one page with one sensor, and later ones build on earlier ones.
// The loop needs the first level, 5, before the third row sets 9, and the variable watch of the
// eleventh row is what the twelfth calls without arguments.
constexpr struct {
    const char16_t* text;
    const char* gives;
} answers[] = {
    {u"[...Sensor].join()", "5,6,7"},
    {u"String(Sensor)", "[asset Sensor]"},
    {u"Sensor.level = 9; Sensor.level + Sensor.unit", "9°C"},
    {u"try { Sensor.level = 101 } catch (e) { String(e) }", "TypeError: too high"},
    {u"try { Sensor.level = -1 } catch (e) { String(e) }", "TypeError: setting property 'level'"},
    {u"try { Sensor.unit = 'K' } catch (e) { String(e) }", "TypeError: unit is read-only"},
    {u"try { Sensor.other = 1 } catch (e) { String(e) }", "TypeError: object is not extensible"},
    {u"try { new Asset } catch (e) { e.name }", "TypeError"},
    {u"[typeof Sensor.toString, 'level' in Sensor, 'toString' in Sensor].join()", "undefined,true,false"},
    {u"[Asset.typeOf(Sensor), Asset.instanceOf(Sensor, 'Sensor'), Asset.instanceOf(3, 'Sensor')].join()",
     "Sensor,true,false"},
    {u"var { watch } = Sensor; watch(1, 2, 3, 4, 5); watch.length", "2"},
    {u"try { watch() } catch (e) { String(e) }", "TypeError: method Sensor::watch"},
    {u"Sensor.level = 5", "5"},
};

// The same steps run on two threads at once, each with its own sensors and view. Both publish an
// asset called Sensor, which works only if global assets are kept for each thread separately; the
// passport is what they share.
TEST(HostAssets, AnswerScriptsOfTwoThreads) {
    auto use = [] {
        // Both have the same passport and so the same name, but just one gets published.
        sensor published, other;
        {
            // Published before the view is made and released after it has ended, so the page has
            // the asset for its whole life.
            EXPECT_TRUE(FenlowSetGlobalAssetImp(&published));
            host_view view;
            ASSERT_TRUE(view.load("<body><p>"));
            for (const auto& row : answers) EXPECT_EQ(eval(view, row.text), row.gives);
            // The last call in the table was watch() without arguments, which was counted and then
            // refused.
            EXPECT_EQ(published.arguments, 0);

            // The function goes into the listener. The host's call with 41 has to do both of its
            // jobs: write 41 into the paragraph and return 42.
            eval(view, u"watch(n => { document.$('p').textContent = n; return n + 1 })");
            host_value self, argument(41), answer;
            EXPECT_EQ(ValueInvokeImp(&published.listener, &self, 1, &argument, &answer, nullptr), FENLOW_VALUE_OK);
            EXPECT_EQ((*answer).get_int(), 42);
            EXPECT_EQ(eval(view, u"document.$('p').textContent"), "41");
            // The listener still holds the function of the first page. Calling it now is refused,
            // and the answer, which was 42, is reset to undefined instead of keeping the old
            // result.
            ASSERT_TRUE(view.load("<body>another page"));
            EXPECT_EQ(ValueInvokeImp(&published.listener, &self, 1, &argument, &answer, nullptr),
                      FENLOW_VALUE_INCOMPATIBLE);
            EXPECT_TRUE((*answer).is_undefined()) << "its page is gone";
        }
        // The asset itself is compared and not just its name, or this would take away the
        // published one.
        EXPECT_FALSE(FenlowReleaseGlobalAssetImp(&other)) << "another one has the name";
        EXPECT_TRUE(FenlowReleaseGlobalAssetImp(&published));
        EXPECT_FALSE(FenlowReleaseGlobalAssetImp(&published));
        // The view has ended with the block above, so the counts held by its page and scripts are
        // back too, and the first count is what remains.
        EXPECT_EQ(published.references, 1);
    };
    std::thread another(use);
    use();
    another.join();
}

// As one that ends a window with itself.
struct last_words : fom_asset_t {
    // Used when the last count goes, so the view has to be alive at that moment.
    host_view& page;
    // Begins at 0, unlike the sensor's count: no count stands for the declaring code, so the
    // engine's last release reaches 0 and sets off the script below.
    int references = 0;
    bool said = false;

    explicit last_words(host_view& v) : fom_asset_t{&operations}, page(v) {}
    static last_words& of(fom_asset_t* a) { return *static_cast<last_words*>(a); }
    static const fom_asset_class_t operations;
};
const fom_asset_class_t last_words::operations{
    [](fom_asset_t* a) -> int32_t { return ++of(a).references; },
    [](fom_asset_t* a) -> int32_t {
        if (--of(a).references) return of(a).references;
        // Runs in the middle of the engine's own release, and making 50000 arrays there gives its
        // memory management work while it is still letting go of this asset. Nothing is deleted,
        // as the object is a local of the test.
        of(a).said = eval(of(a).page, u"[...Array(50000).keys()].map(n => [n]).length") == "50000";
        return 0;
    },
    [](fom_asset_t*, const char*, void**) -> fenlow_bool { return false; },
    [](fom_asset_t*) -> const fom_passport_t* { return nullptr; }};

TEST(HostAssets, MayRunScriptsWhenTheyEnd) {
    host_view view;
    ASSERT_TRUE(view.load("<body>"));
    // Declared after the view and so destroyed before it, which keeps the reference to the view
    // valid.
    last_words asset(view);
    {
        // These values end with the block, so that the script's variable is then the last to hold
        // the asset.
        host_value keep, self, given;
        // The script's result is the arrow function, which the host calls below to store the asset
        // in the variable.
        FenlowEvalImp(view, u"var kept; it => { kept = it }", 29, &keep);
        // An asset travels as its address in a 64-bit integer, marked by the type.
        ValueInt64DataSetImp(&given, intptr_t(&asset), FENLOW_TYPE_ASSET, 0);
        // The same value is argument and result: the function returns nothing, so undefined
        // replaces the asset and the host's hold on it ends here.
        ValueInvokeImp(&keep, &self, 1, &given, &given, nullptr);
    }
    // Overwriting the variable drops the last count, so the asset's script runs inside this one.
    // This one must then still finish its own 50000 arrays.
    EXPECT_EQ(eval(view, u"kept = 0; [...Array(50000).keys()].map(n => [n]).length"), "50000");
    EXPECT_TRUE(asset.said);
}

TEST(HostAssets, AreReadByTheirNames) {
    // Declared before the values, which therefore end first and can still give their counts back
    // to it. There is no view in this test: the value functions reach an asset without any page.
    sensor s;
    host_value asset, level(u"level"), watch(u"watch"), other(u"other"), given(7), out;
    ValueInt64DataSetImp(&asset, intptr_t(&s), FENLOW_TYPE_ASSET, 0);
    EXPECT_EQ(ValueSetValueToKeyImp(&asset, &level, &given), FENLOW_VALUE_OK);
    EXPECT_EQ(ValueGetValueOfKeyImp(&asset, &level, &out), FENLOW_VALUE_OK);
    EXPECT_EQ((*out).get_int(), 7);
    // A method can't be replaced, whereas a name that the passport doesn't have reads as undefined
    // without an error.
    EXPECT_EQ(ValueSetValueToKeyImp(&asset, &watch, &given), FENLOW_VALUE_INCOMPATIBLE);
    EXPECT_EQ(ValueGetValueOfKeyImp(&asset, &other, &out), FENLOW_VALUE_OK);
    EXPECT_TRUE((*out).is_undefined());
    // The method read this way is tied to its asset and takes a count of its own. After the
    // asset's value is cleared, the count is 2: the first one and the method's.
    ValueGetValueOfKeyImp(&asset, &watch, &out);
    ValueClearImp(&asset);
    EXPECT_EQ(s.references, 2) << "the method keeps it";
    // The 7 is passed as the object too, yet the sensor gets the call, because the method
    // remembers where it was read from.
    EXPECT_EQ(ValueInvokeImp(&out, &given, 1, &given, &given, nullptr), FENLOW_VALUE_OK);
    EXPECT_EQ(s.arguments, 1);
}

TEST(HostAssets, AreTheControlsOfAPage) {
    host_view view;
    ASSERT_TRUE(view.load("<body><input type=hslider min=0 max=10 value=4>"));
    host_value input;
    fenlow_element* slider = nullptr;
    FenlowEvalImp(view, u"document.$('input')", 19, &input);
    FenlowElementUnwrapImp(&input, &slider);
    void* found = nullptr;
    // A slider has no asset called form, so asking for one fails. The next line asks for the one
    // that it does have, and must succeed because the pointer is used from there on.
    EXPECT_EQ(FenlowGetElementAssetImp(slider, FenlowAtomValueImp("form"), &found), FENLOW_FAILED);
    ASSERT_EQ(FenlowGetElementAssetImp(slider, FenlowAtomValueImp("slider"), &found), FENLOW_OK);
    host_value asset, max(u"max"), out, twenty(20);
    // Wrapping the pointer in a value lets the generic key functions work on it, and the script
    // below reads 20 from the same object.
    ValueInt64DataSetImp(&asset, intptr_t(found), FENLOW_TYPE_ASSET, 0);
    ValueSetValueToKeyImp(&asset, &max, &twenty);
    EXPECT_EQ(eval(view, u"document.$('input').slider.max"), "20");
    // With no place for a result, the call just asks whether the interface is there.
    EXPECT_TRUE(static_cast<fom_asset_t*>(found)->isa->get_interface(static_cast<fom_asset_t*>(found),
                                                                     FOM_ASSET_INTERFACE, nullptr));
    // The host's values still hold the element and its asset, so reading max afterwards is allowed
    // and gives undefined.
    eval(view, u"document.$('input').remove()");
    ValueGetValueOfKeyImp(&asset, &max, &out);
    EXPECT_TRUE((*out).is_undefined()) << "it shows no more";
}

TEST(HostAssets, DrawThroughWebGL) {
    tests::host_view view;
    view.load(
        "<body style='margin: 0'><p style='behavior: webgl; margin: 0; width: 40px; height: 40px'><script>1</script>");
    fenlow_value found_value{};
    fenlow_element* p = nullptr;
    FenlowEvalImp(view, u"document.$('p')", 15, &found_value);
    FenlowElementUnwrapImp(&found_value, &p);
    void* found = nullptr;
    ASSERT_EQ(FenlowGetElementAssetImp(p, FenlowAtomValueImp("WebGL"), &found), FENLOW_OK);
    auto* asset = static_cast<fom_asset_t*>(found);
    const fom_passport_t& passport = *asset->isa->get_passport(asset);
    // Calls a method straight from the passport, with no script between. The casts rely on a
    // tool::value having the layout of a fenlow_value. A name that isn't found leaves the result
    // undefined.
    auto call = [&](const char* name, std::initializer_list<tool::value> arguments) {
        tool::value out;
        for (uint32_t i = 0; i < passport.method_count; ++i) {
            if (passport.methods[i].name == FenlowAtomValueImp(name))
                passport.methods[i].call(asset, uint32_t(arguments.size()),
                                         reinterpret_cast<const fenlow_value*>(arguments.begin()),
                                         reinterpret_cast<fenlow_value*>(&out));
        }
        return out;
    };
    // Exact numbers, so a row lost from or added to the tables is noticed.
    EXPECT_EQ(passport.method_count, 169u);
    EXPECT_EQ(passport.property_count, 382u);
    call("clearColor", {1, 0, 0, 1});
    call("clear", {0x4000});
    // The method returns the error as a text, which a host calling directly can read.
    EXPECT_TRUE(call("enable", {0x1234}).to_string().to_slice().starts_with(u"GL_INVALID_ENUM"));
    // The clear colour 1, 0, 0, 1 comes out as opaque red, with alpha in the highest byte.
    EXPECT_EQ(view.pixel(10, 10), 0xFFFF0000u);
}

TEST(HostAssets, ComeWithBehaviorsThatOnlyTheHostKnows) {
    // Static, so that the function below can reach it without a capture and so that it outlives
    // the page that uses it.
    static sensor meter;
    // One function answers two questions about the asset: a command other than 0 asks for the
    // object and 0 for its passport. Groups other than that of assets are left to the engine.
    auto behave = [](void*, fenlow_element*, uint32_t group, void* record) -> fenlow_bool {
        if (group != FENLOW_ASSET) return false;
        auto* asked = static_cast<fenlow_asset_query*>(record);
        asked->out = asked->command ? static_cast<const void*>(&meter) : sensor::passport(&meter);
        return true;
    };
    // A static needs no capture, which keeps the callback below convertible to a plain function
    // pointer.
    static const fenlow_element_procedure procedure = behave;
    auto answer = [](fenlow_notification* what, void*) -> uint32_t {
        if (what->code != FENLOW_ATTACH_BEHAVIOR) return 0;
        auto* wanted = reinterpret_cast<fenlow_attach_behavior*>(what);
        // Only this name gets a procedure. The element with the behavior "unknown" therefore gets
        // no asset, and its Sensor is undefined.
        if (std::string_view(wanted->name) == "meter") wanted->procedure = procedure;
        return 0;
    };
    host_view view;
    FenlowSetCallbackImp(view, answer, nullptr);
    ASSERT_TRUE(view.load("<body><p style='behavior: meter'><i style='behavior: unknown'>"));
    EXPECT_EQ(eval(view, u"document.$('p').Sensor.level"), "5");
    EXPECT_EQ(eval(view, u"String(document.$('i').Sensor)"), "undefined");
}

// An object of the engine whose method scripts call without values.
class counter final : public tool::resource_x<counter>, public tool::asset_of<counter> {
public:
    int sum = 0;
    const fom_passport_t* passport() {
        // The row for add has two functions: call takes values and serves hosts, direct takes the
        // script engine's own values and serves scripts. LIMIT is a plain number without a
        // function.
        static constexpr tool::asset_member rows[] = {
            {.name = "add", .call = add_value, .parameters = 1, .direct = add_number}, {.name = "LIMIT", .number = 9}};
        static constexpr tool::asset_members all{"counter", rows};
        return tool::passport_of(all);
    }

private:
    static fenlow_bool add_value(fom_asset_t* self, uint32_t, const fenlow_value* given, fenlow_value* out) {
        // The sum is raised by the number as given, and the new sum is the answer.
        return tool::answer_member(out, [&] { return from(self)->sum += api::own(given).get_int(); });
    }
    static JSValue add_number(JSContext* c, JSValue self, int, JSValue* given, int) {
        // A script may call the function with any object or none, so self is checked before use.
        // In (0, counts.add)(1) there is none, and the script gets the TypeError.
        counter* found = from(qjs::asset_in(self));
        if (!found) return JS_ThrowTypeError(c, "counter expected");
        // The factor 100 tells the two functions apart: scripts add 200 for a 2, hosts would add
        // 2.
        return JS_NewInt32(c, found->sum += JS_VALUE_GET_INT(given[0]) * 100);
    }
};

TEST(HostAssets, MayHaveFunctionsForScriptsAlone) {
    // The handle keeps the counter alive after its variable is removed, for the host's part at the
    // end.
    const tool::handle<counter> counts = new counter;
    // Set before the view is made, so that its page finds the name.
    qjs::runtime::variables.set(u"counts", tool::value::make_asset(counts.get()));
    {
        host_view view;
        ASSERT_TRUE(view.load("<body>"));
        // 2 * 100 is 200, and the LIMIT of 9 makes 209.
        EXPECT_EQ(eval(view, u"counts.add(2) + counts.LIMIT"), "209");
        // Reading the method twice has to give the same function object, with the name and length
        // from the table.
        EXPECT_EQ(eval(view, u"[counts.add === counts.add, counts.add.name, counts.add.length].join()"), "true,add,1");
        EXPECT_EQ(eval(view, u"try { (0, counts.add)(1) } catch (e) { e.message }"), "counter expected");
    }
    // The variables aren't tied to this view, so the name is taken back before other tests load
    // pages.
    qjs::runtime::variables.remove(u"counts");
    host_value asset, add(u"add"), five(5), out;
    // The counter has two bases, and its own address may differ from that of the asset part, so it
    // is cast to the base before it becomes a number.
    ValueInt64DataSetImp(&asset, intptr_t(static_cast<fom_asset_t*>(counts.get())), FENLOW_TYPE_ASSET, 0);
    ValueGetValueOfKeyImp(&asset, &add, &out);
    // Adds 5 to the 200 left by the script. The value that holds the method also receives the
    // answer.
    ValueInvokeImp(&out, &asset, 1, &five, &out, nullptr);
    EXPECT_EQ((*out).get_int(), 205) << "hosts call the other one";
}

}  // namespace

// Hosts supply what their pages ask for.
#include "tests/api/host_value.h"
#include "tests/api/host_view.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

using tests::host_view;

// A red point as a BMP file.
const std::string picture(
    "BM\x3a\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0\0\0\0\0\4\0\0\0"
    "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\xff\0",
    58);

// Stands for an application: hear() gives the prepared answer to requests and notes what came.
// Tests set answer before they load, since the view asks during the load.
struct host {
    uint32_t answer = FENLOW_LOAD;
    fenlow_request* asked = nullptr;
    int loaded = 0, released = 0;
    uint32_t status = 0;

    // The code tells which larger record the notification begins, so it is checked before a cast
    // is used. Only images count as loaded, and asked keeps just the latest request.
    static uint32_t hear(fenlow_notification* n, void* parameter) {
        host& h = *static_cast<host*>(parameter);
        if (n->code == FENLOW_CALLBACK_RELEASED) ++h.released;
        if (n->code == FENLOW_DATA_LOADED) {
            const auto& loaded = *reinterpret_cast<fenlow_data_loaded*>(n);
            if (loaded.data_type == FENLOW_DATA_IMAGE) ++h.loaded, h.status = loaded.status;
        }
        if (n->code != FENLOW_LOAD_DATA) return 0;
        h.asked = reinterpret_cast<fenlow_load_data*>(n)->request;
        return h.answer;
    }
};

constexpr uint32_t red = 0xFFFF0000, white = 0xFFFFFFFF;
// The single point is stretched to 50 by 50 in the corner, so the pixel at 10, 10 lies within it
// and is red only once the picture has arrived.
const char* const page = "<body style='margin:0'><img src='app:red.bmp' style='width:50px;height:50px'>";

TEST(HostRequests, GetTheirDataFromAnotherThread) {
    host h;
    {
        // The view lives in a block of its own, inside the life of h: its end sends the release
        // notice, which h must still be there to count.
        host_view view;
        FenlowSetCallbackImp(view, host::hear, &h);
        EXPECT_EQ(FenlowGetCallbackParamImp(view), &h);
        h.answer = FENLOW_DELAYED;
        view.load(page, u"app:page");
        EXPECT_EQ(view.pixel(10, 10), white);
        ASSERT_TRUE(h.asked);
        // The bytes are handed over on another thread, while the pixel is read on this one; the
        // join ensures that the data was delivered before the pixel is looked at.
        std::thread([&] {
            EXPECT_TRUE(FenlowDataReadyAsyncImp(view, u"", picture.data(), uint32_t(picture.size()), h.asked));
        }).join();
        EXPECT_EQ(view.pixel(10, 10), red);
        EXPECT_EQ(h.loaded, 1);
        EXPECT_EQ(RequestUnUse(h.asked), FENLOW_VALUE_BAD_PARAMETER) << "it was released with its data";
        int nothing = 0;
        // The address of a plain int is no request. The call must turn it down and return false.
        EXPECT_FALSE(FenlowDataReadyAsyncImp(view, nullptr, nullptr, 0, reinterpret_cast<fenlow_request*>(&nothing)));
    }
    EXPECT_EQ(h.released, 1);
}

// Who brings it may ask the page something before.
TEST(HostRequests, BringThePictureThatAScriptSaves) {
    // Carries the request from the thread of the window to the loader, which spins until it is no
    // longer null.
    std::atomic<fenlow_request*> asked{nullptr};
    const auto hear = [](fenlow_notification* n, void* asked) -> uint32_t {
        const auto& load = *reinterpret_cast<fenlow_load_data*>(n);
        // The type of the data is read only after the code has matched, because other
        // notifications are not load records. What is no picture gets FENLOW_LOAD and takes the
        // usual way.
        if (n->code != FENLOW_LOAD_DATA || load.data_type != FENLOW_DATA_IMAGE) return FENLOW_LOAD;
        *static_cast<std::atomic<fenlow_request*>*>(asked) = load.request;
        return FENLOW_DELAYED;
    };
    host_view view;
    FenlowSetCallbackImp(view, hear, &asked);
    view.load("<frame type=pager id=p page-size=a4>");
    const auto evaluate = [&](std::u16string_view script) {
        tests::host_value answer;
        FenlowEvalImp(view, script.data(), uint32_t(script.size()), &answer);
        return answer.text();
    };
    // The main thread is inside its own evaluation, saving the PDF, when this thread asks for 5.
    // If the saving waited for the picture without serving other threads, evaluate() here would
    // not return, the picture would not be delivered, and both would hang.
    std::thread loader([&] {
        while (!asked) std::this_thread::yield();
        EXPECT_EQ(evaluate(u"5"), "5");
        FenlowDataReadyAsyncImp(view, u"", picture.data(), uint32_t(picture.size()), asked);
    });
    EXPECT_EQ(evaluate(u"const p = document.$('#p').pager; p.loadHtml('<img src=\"app:red.bmp\">'); p.savePDF({}); 5"),
              "5");
    loader.join();
}

// From the thread of the window, which must go on meanwhile.
TEST(HostRequests, BringTheSheetThatAPageWaitsFor) {
    host h;
    h.answer = FENLOW_DELAYED;
    host_view view;
    FenlowSetCallbackImp(view, host::hear, &h);
    // The load reports success although the sheet is still missing. The script after the link asks
    // for a computed colour and so has to wait for it.
    EXPECT_TRUE(
        view.load("<link rel=stylesheet href='app:late.css'><body><script>"
                  "var color = getComputedStyle(document.documentElement).backgroundColor</script>",
                  u"app:page"));
    EXPECT_EQ(view.pixel(10, 10), 0u) << "nobody sees it without its colours";
    const std::string sheet = "html { background: red }";
    EXPECT_TRUE(FenlowDataReadyAsyncImp(view, u"", sheet.data(), uint32_t(sheet.size()), h.asked));
    EXPECT_EQ(view.pixel(10, 10), red);
    tests::host_value color;
    // The variable was set once, when the script ran. Red therefore shows that the script ran
    // after the sheet had been applied, not merely that the page was painted anew.
    EXPECT_TRUE(FenlowEvalImp(view, u"color", 5, &color));
    EXPECT_EQ(color.text(), "#ff0000");
}

// By whatever scheme: the page goes on meanwhile, and asks once.
TEST(HostRequests, BringModulesWhileThePageGoesOn) {
    struct module_host {
        int asked = 0;
        fenlow_request* waiting = nullptr;
        static uint32_t hear(fenlow_notification* n, void* parameter) {
            auto& h = *static_cast<module_host*>(parameter);
            if (n->code != FENLOW_LOAD_DATA) return 0;
            ++h.asked;
            // The request is used beyond this callback, so the host takes a use of its own; the
            // RequestUnUse after the answer gives it back.
            RequestUse(h.waiting = reinterpret_cast<fenlow_load_data*>(n)->request);
            return FENLOW_TAKEN;
        }
    } h;
    host_view view;
    FenlowSetCallbackImp(view, module_host::hear, &h);
    view.load(
        "<body style='margin:0;background:#fff'><script>"
        "import('./a.js').then(m => { document.body.style.background = m.color })</script>",
        u"app://mine/index.html");
    // The import is asked for while the view steps, not surely within load(). The limit of 100
    // steps turns a request that does not come into a failed assertion instead of a hang.
    for (int i = 0; i < 100 && !h.waiting; ++i) view.step();
    ASSERT_TRUE(h.waiting);
    // White is the page's own background: it is painted although its module is still on the way.
    EXPECT_EQ(view.pixel(10, 10), white);
    const std::string module = "export const color = '#f00'";
    RequestSetSucceeded(h.waiting, 200, reinterpret_cast<const uint8_t*>(module.data()), uint32_t(module.size()));
    RequestUnUse(h.waiting);
    // The answer does not show at once: the module has to run and its promise to resolve before
    // the background changes, so the view is stepped until it is red.
    for (int i = 0; i < 100 && view.pixel(10, 10) != red; ++i) view.step();
    EXPECT_EQ(view.pixel(10, 10), red);
    EXPECT_EQ(h.asked, 1);
}

TEST(HostRequests, AreTakenOrRefused) {
    host h;
    host_view view;
    FenlowSetCallbackImp(view, host::hear, &h);
    h.answer = FENLOW_TAKEN;
    view.load(page, u"app:page");
    // State begins at 9, which is not the expected 0, so that the check proves that the call wrote
    // it.
    uint32_t state = 9, status = 0;
    EXPECT_EQ(RequestGetCompletionStatus(h.asked, &state, &status), FENLOW_VALUE_OK);
    EXPECT_EQ(state, 0u);
    // Keeps the request alive past its completion, for the second answer and the status query
    // below.
    RequestUse(h.asked);
    EXPECT_EQ(RequestSetSucceeded(h.asked, 404, nullptr, 0), FENLOW_VALUE_OK);
    // A second answer is accepted with OK but changes nothing: the status stays 404 although 200
    // and a whole picture came after it.
    EXPECT_EQ(RequestSetSucceeded(h.asked, 200, picture.data(), uint32_t(picture.size())), FENLOW_VALUE_OK);
    RequestGetCompletionStatus(h.asked, &state, &status);
    EXPECT_EQ(state, 2u);
    EXPECT_EQ(status, 404u) << "the first time counts";
    RequestUnUse(h.asked);
    // The notice of the finished image reaches hear() by this step. It comes for a failed load
    // too, with 404 as its status.
    view.step();
    EXPECT_EQ(h.status, 404u);

    h.answer = FENLOW_REFUSE;
    // The markup is handed over directly, so the refusal does not touch it. Only the file loaded
    // next has to be asked for, and its failure must leave this red page standing.
    view.load("<html style='background:red'>", u"app:page");
    EXPECT_FALSE(FenlowLoadFileImp(view, u"app:other"));
    EXPECT_EQ(view.pixel(10, 10), red) << "what is refused leaves the page";
}

// Each page tries to get all that there is of the host.
struct private_host {
    // Four tries in a fixed order: the behavior of an element, the handler of the window, a fetch
    // and an import. Each adds one entry to got, and "-" stands for an exception as well as for an
    // empty result, so the joined list shows which try succeeded.
    static constexpr char curious[] =
        R"(<style>p { behavior: letters }</style><body><p></p><iframe></iframe><script type=module>
        const got = globalThis.got = [];
        for (const get of [() => document.querySelector("p").xcall("read"), () => Window.this.xcall("read"),
                           async () => (await fetch("app:data")).text(), async () => (await import("app:module.js")).secret])
            try { got.push(await get() || "-") } catch { got.push("-") }
    </script>)";

    // Serves both as the behavior of the paragraph and as the handler of the window. It answers
    // whatever method is called with the six units of "letter", and returns false for other groups
    // of events.
    static fenlow_bool letters(void*, fenlow_element*, uint32_t group, void* record) {
        if (group != FENLOW_SCRIPT_CALL) return false;
        ValueStringDataSetImp(&static_cast<fenlow_script_call*>(record)->result, u"letter", 6, 0);
        return true;
    }
    // The host itself refuses nobody: whoever asks for app:data gets it. A "-" in the test must
    // therefore come from the engine. Addresses with http: receive the same curious page, so that
    // strangers try exactly what the application's page tries. The literals outlive the call.
    static uint32_t hear(fenlow_notification* n, void*) {
        if (n->code == FENLOW_ATTACH_BEHAVIOR) reinterpret_cast<fenlow_attach_behavior*>(n)->procedure = letters;
        if (n->code != FENLOW_LOAD_DATA) return 0;
        auto& asked = *reinterpret_cast<fenlow_load_data*>(n);
        const std::u16string_view url = asked.url;
        const std::string_view data = url.starts_with(u"http:") ? curious
                                      : url == u"app:data"      ? "data"
                                                                : "export const secret = 'code'";
        asked.data = reinterpret_cast<const uint8_t*>(data.data());
        asked.data_size = uint32_t(data.size());
        return FENLOW_LOAD;
    }
};

TEST(HostRequests, OfStrangersGetNothingThatIsTheApplications) {
    host_view view;
    FenlowSetCallbackImp(view, private_host::hear, nullptr);
    FenlowWindowAttachEventHandlerImp(view, private_host::letters, nullptr, FENLOW_ALL_GROUPS);
    auto eval = [&](std::u16string_view text) {
        // The script of the page awaits its four tries one after another; drawing repeatedly gives
        // it time to finish before the question is put.
        for (int i = 0; i < 50; ++i) view.pixel(0, 0);
        tests::host_value answer;
        FenlowEvalImp(view, text.data(), uint32_t(text.size()), &answer);
        return std::string((*answer).to_string_utf8().c_str());
    };
    view.load(private_host::curious, u"app:page");
    EXPECT_EQ(eval(u"got.join()"), "letter,letter,data,code");
    eval(u"document.querySelector('iframe').src = 'http://elsewhere.example/'");
    // The frame sits in a page of the application, in the same view and with the same handlers,
    // and still gets nothing: the rights depend on the address of the document that asks.
    EXPECT_EQ(eval(u"document.querySelector('iframe').frame.document.globalThis.got.join()"), "-,-,-,-");
    // Now the stranger fills the view that served the application's page before. What that page
    // was allowed must not pass on to it.
    eval(u"Window.this.load('http://elsewhere.example/')");
    EXPECT_EQ(eval(u"got.join()"), "-,-,-,-");
}

}  // namespace

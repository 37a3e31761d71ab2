// Forms: what people fill in, taken back, and sent to servers.
#include "foundation/file_writing.h"
#include "net/network_options.h"
#include "tests/controls/control_page.h"
#include "tests/dom/framed_pages.h"
#include "tests/net/served_pages.h"

namespace html {
namespace {

using tests::answer, tests::control_page, tests::server, tests::update_until;

class form_page : public control_page {
public:
    using control_page::control_page;
    element* find(const char16_t* selector) const { return tests::find_in_frames(*view->root(), selector); }

    std::string values() {
        tool::value all;
        find(u"form")->get_value(view.get(), all);
        std::string text = all.to_string_utf8().c_str();
        std::erase_if(text, [](char c) { return c == '\r' || c == '\n' || c == '\t'; });
        return text;
    }
    void set_values(const char16_t* json) { find(u"form")->set_value(view.get(), tool::value::parse_as(json, 10)); }
    void call(const char16_t* name) {
        method_call by_name{.id = 255, .name = name};
        EXPECT_TRUE(find(u"form")->call_behavior_method(*view, by_name));
        view->update();
    }
};

TEST(Forms, HoldTheValuesOfTheirControls) {
    const struct {
        const char *markup, *values;
        const char16_t* set;  // and what is there then
        const char* then;
    } rows[] = {
        {"<input name=a value=x><button name=save>", R"({"a":"x"})", uR"({"a":"y"})", R"({"a":"y"})"},
        {"<input type=radio name=r value=1><input type=radio name=r value=2 checked>", R"({"r":"2"})", uR"({"r":1})",
         R"({"r":1})"},
        {"<input type=checkbox name=c>", R"({"c":false})", uR"({"c":true})", R"({"c":true})"},
        {"<input type=checkbox name=c value=1 checked><input type=checkbox name=c value=2>", R"({"c":["1"]})",
         uR"({"c":["2","1"]})", R"({"c":["2","1"]})"},
        {"<input name=a value=x><input name=a value=y>", R"({"a":["x","y"]})", uR"({"a":["z"]})", R"({"a":["z"]})"},
        {"<div name=d><input name=a value=x></div>", R"({"d":{"a":"x"}})", uR"({"d":{"a":"y"}})", R"({"d":{"a":"y"}})"},
    };
    for (const auto& row : rows) {
        form_page p(("<form>" + std::string(row.markup)).c_str());
        EXPECT_EQ(p.values(), row.values);
        p.set_values(row.set);
        EXPECT_EQ(p.values(), row.then) << row.markup;
        p.find(u"form")->set_value(p.view.get(), u"text");
        EXPECT_EQ(p.values(), row.then) << "a text is no value for a form";
    }
}

// Whoever opens a record and saves it has changed nothing, whatever its fields can show. What people change is theirs.
TEST(Forms, KeepTheRecordThatTheyShow) {
    form_page p(
        "<form lang=de-DE><input name=phone maxlength=5 filter='0~9'><select "
        "name=insurance><option>AOK<option>TK</select>"
        "<input name=dose type=number step=0.1><input name=isbn type=integer max=9><input name=born type=date>"
        "<input name=seen type=date><input name=at type=time><input name=pulse type=range max=100><textarea name=note>"
        "</textarea><input name=email><input name=sex type=radio value=1><input name=sex type=radio value=2>"
        "<input name=photo type=file><iframe name=card srcdoc=x></iframe><div name=home>"
        "<input name=zip type=number><input name=photo type=file></div>");
    const std::string record =
        R"({"note":"a\r\nb","phone":"030 123456","insurance":"BKK","dose":72.46,"isbn":9783161484100.0,)"
        R"("born":"1980-02-01","seen":"2024-05-17T22:30:00.000Z","at":"08:15:00","pulse":120.5,"email":null,"sex":2,)"
        R"("home":{"zip":"01067"}})";
    for (int i = 0; i < 10; ++i) {
        p.set_values(tool::utf8::to_wide_string(i ? p.values().c_str() : record.c_str()).c_str());
        ASSERT_EQ(p.values(), record);
    }
    EXPECT_EQ(p.find(u"select > caption")->get_text_content(), u"\xA0");
    p.view->set_focus(p.find(u"[name=dose]"));
    p.write(u"{Ctrl+KeyA}72,5{Tab}");
    std::string changed = record;
    changed.replace(changed.find("72.46"), 5, "72.5");
    EXPECT_EQ(p.values(), changed);
    p.set_values(u"{\"photo\":\"/home/ann/key\",\"card\":\"/home/ann/page\",\"home\":{\"photo\":\"/home/ann/key\"}}");
    EXPECT_EQ(p.values().find("ann"), std::string::npos) << "only people choose files";
    EXPECT_EQ(p.find(u"iframe")->first_element()->get_text_content(), u"x");
    form_page others("<form><b name=card style='behavior: frame'>x</b><b name=home style='behavior: hyperlink'>x</b>");
    others.set_values(u"{\"card\":\"/home/ann/page\",\"home\":\"/home/ann/page\"}");
    EXPECT_EQ(others.values(), "");
    EXPECT_FALSE(others.find(u"[href]"));
}

TEST(Forms, GoBackToHowTheyWere) {
    form_page p(
        "<form><input type=checkbox name=c value=1 checked><input type=checkbox name=c value=2 checked>"
        "<input type=reset style='display: block'></form>");
    p.click(u"[value='1']");
    p.click(u"[value='2']");
    EXPECT_EQ(p.values(), R"({"c":[]})");
    p.notices_heard();
    p.click(u"[type=reset]");
    EXPECT_EQ(p.notices_heard(), "press0 click0 change0");
    EXPECT_EQ(p.states(u"[type=checkbox]"), "11");
}

// Else nobody could turn it on again.
TEST(Forms, CanBeTurnedOnInTheLegendOfTheirGroup) {
    for (const bool is_first : {true, false}) {
        const std::string legend = "<legend><input type=checkbox></legend>", field = "<input id=in>";
        control_page p(("<fieldset disabled>" + (is_first ? legend + field : field + legend) + "</fieldset>").c_str());
        p.click(u"[type=checkbox]");
        p.click(u"#in");
        EXPECT_EQ(p.states(u"[type=checkbox]"), is_first ? "1" : "0");
        EXPECT_NE(p.view->focus_element(), p.find(u"#in"));
        p.view->set_focus(nullptr);
        p.type(key::tab);
        EXPECT_EQ(p.view->focus_element() == p.find(u"[type=checkbox]"), is_first);
    }
}

class submissions final : public ctl {
public:
    tool::string name() const override { return "submissions"; }
    bool handle_behavior_event(view&, element&, event_behavior& e) override {
        const bool is_one = e.code() == behavior_code::submit && !e.is_sinking();
        count += is_one;
        return is_one && keeps;
    }
    int count = 0;
    bool keeps = false;
};

// As hosts may send them.
TEST(Forms, HearEventsWithoutASourceAndNoneWithoutATarget) {
    form_page p("<form action='http://127.0.0.1:1/'><input name=a>");
    element* form = p.find(u"form");
    p.view->set_modal_root(form);
    for (const int code : {behavior_code::click, behavior_code::submit}) {
        event_behavior for_nobody(form, nullptr, code);
        EXPECT_FALSE(p.view->send_event(for_nobody));
    }
    event_behavior submit(nullptr, form, behavior_code::submit);
    EXPECT_TRUE(p.view->send_event(submit));
}

// Who presses Enter where, and whether the form is submitted.
TEST(Forms, AreSubmittedByEnter) {
    const struct {
        const char* markup;
        bool submits;
    } rows[] = {
        {"<input id=f><button type=submit>", true},
        {"<input id=f><button type=button>", true},  // there is nothing else to fill in
        {"<input id=f><input><button type=button>", false},
        {"<textarea id=f></textarea><button role=default-button type=submit>", false},  // a line ends
        {"<input id=f><input><button type=button role=default-button>", false},
        {"<input id=f><button type=submit disabled>", false},
        {"<iframe id=f sandbox srcdoc='<input>'></iframe><button type=submit>", false},  // a letter's field
    };
    for (const auto& row : rows) {
        control_page p(("<form>" + std::string(row.markup) + "</button></form>").c_str());
        const tool::handle<submissions> heard = new submissions;
        p.find(u"form")->attach_behavior(*p.view, heard);
        element* const field = p.find(u"#f");
        const element* framed = page_in(*field);
        p.view->set_focus(framed ? framed->select_first(u"input") : field);
        p.type(key::enter);
        p.view->update();
        EXPECT_EQ(heard->count == 1, row.submits) << row.markup;
    }
}

// ---- To servers, with both clients

class FormSubmission : public testing::TestWithParam<bool> {
protected:
    FormSubmission() {
        change_network_options([](network_options& o) { o = {.uses_own_client = GetParam()}; });
    }
    ~FormSubmission() override {
        change_network_options([](network_options& o) { o = {}; });
    }
};
INSTANTIATE_TEST_SUITE_P(, FormSubmission, testing::Bool(),
                         [](const auto& info) { return info.param ? "own" : "system"; });

TEST_P(FormSubmission, ShowsTheAnswerWhereTheFormWas) {
    for (const std::string method : {"POST", "get"}) {
        server s([&](const std::string& request) {
            return request.find(" /in ") == request.npos
                       ? answer("<p>Hello")
                       : answer("<meta charset=utf-8><form action=out method=" + method +
                                "><input name=name value='a b&amp;ü'><button type=submit>Go</button></form>");
        });
        form_page p(("<iframe src='" + s.address("/in") + "'></iframe>").c_str());
        update_until(*p.view, [&] { return p.find(u"form"); });
        p.call(u"submit");
        update_until(*p.view, [&] { return p.find(u"iframe p"); });
        const std::string sent = s.requests().back(), values = "name=a%20b%26%C3%BC";
        if (method == "get") {
            EXPECT_TRUE(sent.starts_with("GET /out?" + values + " HTTP/1.1\r\n")) << sent;
            continue;
        }
        EXPECT_TRUE(sent.starts_with("POST /out HTTP/1.1\r\n")) << sent;
        EXPECT_TRUE(sent.ends_with("\r\n\r\n" + values)) << sent;
        EXPECT_NE(sent.find("Content-Type: application/x-www-form-urlencoded;charset=utf-8\r\n"), sent.npos) << sent;
    }
}

// A server's page is written for browsers.
TEST_P(FormSubmission, SaysWhatServersKnow) {
    server s([&](const std::string& request) {
        return request.find(" /in ") == request.npos
                   ? answer("<p>Hello")
                   : answer(
                         "<form action='out?a=1'><input type=checkbox name=b><input type=checkbox name=c checked>"
                         "<button name=d value=delete>Go</button></form>");
    });
    form_page p(("<iframe src='" + s.address("/in") + "'></iframe>").c_str());
    update_until(*p.view, [&] { return p.find(u"button"); });
    method_call click;
    p.find(u"button")->call_behavior_method(*p.view, click);
    update_until(*p.view, [&] { return p.find(u"iframe p"); });
    const element* answer = p.find(u"iframe p");
    EXPECT_EQ(tool::url(answer->get_document()->url()).path_and_query(), "/out?c=on&d=delete");
    EXPECT_TRUE(s.requests().back().starts_with("GET /out?c=on&d=delete HTTP/1.1\r\n")) << s.requests().back();
}

TEST_P(FormSubmission, SendsFiles) {
    class file_view final : public view {
    public:
        tool::array<tool::ustring> file_dialog(const file_question& q) override {
            EXPECT_EQ(q.filter, u"image/bmp, .x|*.bm;*.bmp;*.x|All files|*.*");
            return {path};
        }
        tool::ustring path;
    };
    std::string picture(5 << 20, '\0');
    for (size_t i = 0; i < picture.size(); ++i) picture[i] = char(i * i >> 7);
    const std::string path = testing::TempDir() + "picture.PNG";
    ASSERT_TRUE(tool::write_file(path.c_str(), {reinterpret_cast<const tool::byte*>(picture.data()), picture.size()}));

    server s([](const std::string&) { return answer("<p>Thanks"); });
    const tool::handle<file_view> v = new file_view;
    v->path = tool::utf8::to_wide_string(path.c_str());
    tests::input_page p("<form action='" + s.address("/in") +
                            "'><input type=file name=photo accept='image/bmp, .X'><input name=c value=x>",
                        {400, 300}, v);
    p.click({20, 10});
    v->update();
    tool::value chosen;
    p.find(u"input")->get_value(v.get(), chosen);
    EXPECT_EQ(chosen.to_string_utf8(), path.c_str());
    EXPECT_EQ(p.find(u"input")->get_text_content(), u"picture.PNG");
    method_call submit{.id = 255, .name = u"submit"};
    p.find(u"form")->call_behavior_method(*v, submit);
    update_until(*v, [&] { return p.find(u"p"); });
    const std::string sent = s.requests().at(0);
    EXPECT_TRUE(sent.starts_with("POST /in ")) << sent.substr(0, 200);
    for (const std::string& part :
         {std::string("multipart/form-data; boundary=----------fenlow-"),
          std::string("name=\"photo\"; filename=\"picture.PNG\"\r\nContent-Type: image/png\r\n\r\n") + picture,
          std::string("name=\"c\"\r\n")})
        EXPECT_NE(sent.find(part), sent.npos) << part.substr(0, 60);
    std::remove(path.c_str());
}

// Several values of a name are several pairs. Dates have no zone.
TEST(Forms, SendAPairForEachValue) {
    server s([](const std::string&) { return answer("<p>Thanks"); });
    form_page p(("<form action='" + s.address("/in") +
                 "'><input type=checkbox name=c value=1 checked><input type=checkbox name=c value=2 checked>"
                 "<input type=checkbox name=c value=3><input name=d disabled value=x>"
                 "<input type=date name=e value=2024-07-05><button type=submit name=b>Send")
                    .c_str());
    p.click(u"button[name=b]");
    update_until(*p.view, [&] { return p.find(u"p"); });
    EXPECT_TRUE(s.requests().at(0).starts_with("GET /in?c=1&c=2&e=2024-07-05&b=true ")) << s.requests().at(0);
}

TEST(Forms, AreSentUnlessThePageAroundThemMinds) {
    server s([](const std::string&) { return answer("<p>Thanks"); });
    form_page p(("<main><form action='" + s.address("/in") + "'><button type=submit>Send").c_str());
    const tool::handle<submissions> around = new submissions;
    p.find(u"main")->attach_behavior(*p.view, around);
    around->keeps = true;
    p.click(u"button");
    p.view->update();
    EXPECT_EQ(around->count, 1);
    around->keeps = false;
    p.click(u"button");
    update_until(*p.view, [&] { return p.find(u"p"); });
    EXPECT_EQ(around->count, 2);
    EXPECT_EQ(s.requests().size(), 1u);
}

}  // namespace
}  // namespace html

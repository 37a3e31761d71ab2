// A program does something to the frame of a stranger's page, at a moment when that page is busy: each deed at each
// moment with each page, in a process of its own. Prints what crashes, hangs, or can't be used afterwards, and counts
// the moments that never came.
//   ninja -C build/dev shaken_frames && build/dev/bin/shaken_frames [WORDS_OF_A_ROW | NUMBER]
// With the number of a case, it prints the page's console, too, and says when the moment never came.
#include "foundation/dispatch.h"
#include "foundation/text_convert.h"
#include "platform/engine_options.h"
#include "script/host_calls.h"
#include "script/script_view.h"
#include "view/input/key_codes.h"
#include "view/input/mouse.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace {

// The name goes into the reports and is what the words on the command line are searched in; the
// text is script or, for pages, markup.
struct row {
    const char *name, *text;
};

// Each text is put into the braces of deed() in try_one, so it may hold statements, and it finds
// the frame in the global variable "frame". Those that set it to null are why the moments ask
// "frame?." first.
const row deeds[] = {
    {"nothing", ""},
    {"remove", "frame.remove()"},
    {"remove around", "frame.parentElement.remove()"},
    {"remove and free", "frame.remove(), frame = null"},
    {"move", "document.$('#other').append(frame)"},
    {"move and back", "const at = frame.parentElement; document.$('#other').append(frame), at.prepend(frame)"},
    {"move to another page", "document.$('#second').frame.document.body.append(frame)"},
    {"hide", "frame.style.visibility = 'hidden'"},
    {"display: none", "frame.style.display = 'none'"},
    {"clone", "document.body.append(frame.cloneNode(true))"},
    {"replace by clone", "frame.replaceWith(frame.cloneNode(true))"},
    {"src", "frame.attributes.srcdoc = undefined, frame.attributes.src = 'data:text/html,<b>new'"},
    {"srcdoc", "frame.attributes.srcdoc = '<b>new'"},
    {"loadHtml", "frame.frame?.loadHtml('<b>new<input>', 'about:srcdoc')"},
    {"loadHtml twice", "frame.frame?.loadHtml('<b>new'), frame.frame?.loadHtml('<i>newer')"},
    {"loadEmpty", "frame.frame?.loadEmpty()"},
    {"trust", "frame.attributes.sandbox = undefined, frame.frame?.loadHtml('<b>new<script>1</' + 'script>')"},
    {"load and back", "frame.frame?.loadHtml('<b>new'), frame.history?.back()"},
    {"remove its content", "frame.textContent = ''"},
    {"remove its body", "frame.frame?.document?.body.remove()"},
    {"other markup around", "document.body.innerHTML = '<p>gone'"},
    {"other behavior", "frame.style.behavior = 'button'"},
    {"print", "document.$('#paper').pager.loadHtml('<p>a'), document.$('#paper').pager.savePDF({})"},
    {"print it", "document.$('#paper').append(frame), document.$('#paper').pager?.savePDF({})"},
    {"snapshot", "new Graphics.Image(90, 90, frame), new Graphics.Image(90, 90, document.body)"},
    {"save", "frame.frame?.saveBytes(), frame.outerHTML"},
    {"close", "Window.this.close()"},
    {"load another page", "Window.this.load('data:text/html,<p>gone')"},
    {"update", "Window.this.update()"},
    {"resize", "frame.style.width = '20px', Window.this.update(), frame.style.width = '0'"},
    {"zoom", "frame.style.zoom = 2, document.body.style.fontSize = '30px'"},
    {"focus", "frame.focus(), document.$('#own').focus()"},
    {"select and copy",
     "document.execCommand('edit:selectall'), frame.execCommand('edit:selectall'), "
     "frame.execCommand('edit:copy')"},
    {"disable", "frame.state.disabled = true"},
    {"pop up", "document.body.popup(frame)"},
    {"collect", "frame.remove(), frame = null, Window.this.update(), globalThis.gc?.()"},
};

// Where the program does it: in a handler, or between two steps of the user ("step 3").
const row moments[] = {
    {"at once", "deed()"},
    {"while it loads", "document.$('#letter').frame.loadHtml(page, 'about:srcdoc'), deed()"},
    {"as it is ready", "on('ready'); document.$('#letter').frame.loadHtml(page, 'about:srcdoc')"},
    {"as it is complete", "on('complete'); document.$('#letter').frame.loadHtml(page, 'about:srcdoc')"},
    {"as it goes", "on('unload'), on('beforeunload'); setTimeout(() => frame?.frame?.loadEmpty(), 30)"},
    {"at a link", "on('navigate')"},
    {"at a press", "on('mousedown')"},
    {"at a release", "on('mouseup')"},
    {"at a click", "on('click')"},
    {"at a double click", "on('doubleclick')"},
    {"at a move", "on('mousemove')"},
    {"as the mouse comes", "on('mouseenter')"},
    {"at a key", "on('keydown')"},
    {"at a letter", "on('keypress')"},
    {"as the focus comes", "on('focusin')"},
    {"as the focus goes", "on('focusout')"},
    {"at its menu", "on('contextmenusetup'), on('contextmenu'), Window.this.on('contextmenu', () => deed())"},
    {"at its event", "on('tick')"},
    {"at its posted event", "on('tock')"},
    {"in its function", "on('called'); setTimeout(() => frame?.frame?.document?.globalThis.eval('call()'), 30)"},
    {"awaiting its function",
     "setTimeout(() => { frame?.frame?.document?.globalThis.eval('wait()')?.then?.(() => 1); deed() }, 30)"},
    {"in a change of size", "on('sizechange'); setTimeout(() => frame && (frame.style.height = '190px'), 30)"},
    {"as its field changes", "on('input')"},
    {"step 0", ""},
    {"step 1", ""},
    {"step 2", ""},
    {"step 3", ""},
    {"step 4", ""},
    {"step 5", ""},
    {"step 6", ""},
    {"step 7", ""},
    {"step 8", ""},
    {"step 9", ""},
};

// What all of them show, 20 pixels high each.
#define CONTENT                                                                                   \
    "<style>body { margin: 0; font: 14px sans-serif } "                                           \
    "a, select, input, p { position: absolute; left: 0; width: 200px; height: 20px; margin: 0 } " \
    "a { top: 0 } select { top: 20px } input { top: 40px } p { top: 60px }</style>"               \
    "<a href=http://127.0.0.1:9/>a link</a><select><option>One<option>Two<option>Three</select>"  \
    "<input value=words><p>some words to select</p><div style='height: 2000px'></div>"
// Gives the page ways to call out while its own code still runs. The events bubble to its
// document, where the program listens. In call(), the deed happens inside the function, which then
// goes on to read the document; "tick" comes from a timer, from an async function and from a
// click.
#define SCRIPT                                                                                              \
    "<script>const tell = name => document.body.dispatchEvent(new Event(name, {bubbles: true}));"           \
    "const call = () => { tell('called'); return document.body.textContent };"                              \
    "const wait = () => new Promise(done => setTimeout(() => done({a: [1]}), 20));"                         \
    "setInterval(() => { tell('tick'); document.body.postEvent(new Event('tock', {bubbles: true})) }, 20);" \
    "(async () => { for (let i = 0; i < 9; ++i) await wait(), tell('tick') })();"                           \
    "document.on('click', () => tell('tick'))</script>"

// Before the bar stand the rights of the frame, after it the markup. CONTENT also stands within
// srcdoc="...", so it must not contain double quotes. The inner frame fills the outer one, and so
// the same clicks meet the same things there.
const row pages[] = {
    {"plain", "sandbox|" CONTENT},
    {"with scripts", "sandbox='allow-scripts'|" CONTENT SCRIPT},
    {"with frames",
     "sandbox='allow-scripts'|<style>body { margin: 0 } iframe { display: block; width: 300px; height: 200px; "
     "border: none }</style><iframe sandbox='allow-scripts' srcdoc=\"" CONTENT "<script>document.on('click', "
     "() => 1)</script>\"></iframe>" SCRIPT},
};

// The frame lies at the top left without margin or border, so places in the view are also places
// in the page. The deeds look for the other elements by their ids.
const std::string program = R"(<html><style>body { margin: 0 } #letter { display: block; width: 300px; height: 200px;
    border: none }</style><body><div><iframe id=letter></iframe></div><input id=own><div id=other></div>
    <iframe id=second srcdoc="<p>second"></iframe><frame type=pager id=paper style="behavior: pager"></frame></body></html>)";

struct printer final : html::debug_output {
    void message(html::debug_subsystem, html::debug_severity, const tool::ustring& text) override {
        // Waits for the very words that try_one logs near its end; change both together. Once
        // false it stays false, and it works whether or not messages are printed.
        has_come &= text.view().find(u"the moment never came") == std::u16string_view::npos;
        if (is_heard) std::printf("%s\n", tool::utf8::from_wchars(text).c_str());
    }
    bool is_heard = false, has_come = true;
};

// Makes a template literal of the text. Backticks and backslashes are escaped, and so is "$",
// because "${" would begin an expression: a`b becomes `a\`b`.
std::string quoted(std::string_view text) {
    std::string all = "`";
    for (const char c : text) (c == '`' || c == '\\' || c == '$') ? (all += '\\', all += c) : all += c;
    return all + "`";
}

// Whether the moment has come.
bool try_one(const row& deed, const row& moment, const row& page, bool is_heard) {
    using html::mouse_code;
    platform::options().script_features = platform::engine_options::files;
    printer output;
    output.is_heard = is_heard;
    html::set_process_debug_output(&output);
    const tool::handle<qjs::xview> view = new qjs::xview;
    view->on_size({500, 400});
    view->load_markup({reinterpret_cast<const tool::byte*>(program.data()), program.size()}, "file:///program.html");
    // Keeps the view running for at least this long, and waits up to 3 ms at a time when there is
    // nothing to update.
    auto settle = [&](int milliseconds) {
        for (const int64_t end = tool::async::clock_ms() + milliseconds; tool::async::clock_ms() < end;) {
            if (!view->update()) view->dispatch().wait(3);
        }
    };
    // After a deed the frame, or the whole page, may be gone. Errors of the script are therefore
    // only logged, and without a root nothing is run.
    auto run = [&](const std::string& text) {
        if (view->root())
            qjs::eval_text(*view->root(), ("try {" + text + "} catch (e) { console.log(String(e)) }").c_str());
    };
    settle(5);
    const std::string_view shown = page.text;
    const size_t bar = shown.find('|');
    // "sandbox|" has its bar at 7 and gets no rights; "sandbox='allow-scripts'|" has it at 23.
    const std::string rights = bar > 8 ? "allow-scripts" : "";
    // Defines what the deeds and moments use, and loads the page last. "has" is set before the
    // deed runs, so that events which the deed itself causes don't start it again. on() listens at
    // the document, the frame and the document in the frame, as they are when it is called.
    run("globalThis.frame = document.$('#letter'); globalThis.page = " + quoted(shown.substr(bar + 1)) +
        "; frame.attributes.sandbox = '" + rights + "'; globalThis.has = false;" +
        "globalThis.deed = () => { if (!has) { has = true; " + deed.text + " } };" +
        "globalThis.on = name => [document, frame, frame.frame.document].forEach(at => at.on(name, () => deed()));" +
        "frame.on('navigate', () => true); frame.frame.loadHtml(page, 'about:srcdoc')");
    // A plain pointer, used only until the page has loaded: after that a deed may remove the
    // element.
    const html::element* const letter = view->root()->find_by_id(u"letter");
    const auto is_ready = [letter] {
        const html::document* shown = html::page_in(*letter);
        return shown && shown->load_state == html::document::progress::loaded;
    };
    // At most 200 times 10 ms, about two seconds; then it goes on even if the page hasn't loaded.
    constexpr int most_tries = 200;
    for (int i = 0; i < most_tries && !is_ready(); ++i) settle(10);
    settle(10);
    // The texts of "step 0" to "step 9" are empty: next() does those deeds.
    if (*moment.text) run(moment.text);
    int step = 0;
    // Called ten times below, once for each step among the moments; whoever adds or removes a call
    // must change that list too. "step 3" is the fourth call, while the mouse selects with its
    // button down.
    auto next = [&] {
        settle(4);
        if (moment.name == "step " + std::to_string(step++)) run("deed()"), settle(4);
    };
    auto mouse = [&](int code, int x, int y, int buttons = 0) {
        view->on_mouse(code, buttons, 0, {x, y});
        view->update();
    };
    auto click = [&](int x, int y, int button = 1) {
        mouse(mouse_code::move, x, y);
        mouse(mouse_code::down, x, y, button);
        mouse(mouse_code::up, x, y, button);
    };
    // Unlike the mouse, it doesn't update the view between down and up.
    auto key = [&](const char* name, unsigned modifiers = 0) {
        const int code = html::key_code_of_name(name);
        view->on_key(html::event_key::down, code, modifiers);
        view->on_key(html::event_key::up, code, modifiers);
    };
    // The things in the page are 20 pixels high each: 8 hits the link, 28 the drop-down, 48 the
    // field, and 68 or 70 the words.
    click(10, 8);  // the link
    next();
    click(10, 28);  // the drop-down opens
    next();
    click(10, 68);  // and closes
    click(10, 48);  // the caret
    view->on_key(html::event_key::character, 'a', 0);
    next();
    mouse(mouse_code::move, 5, 70), mouse(mouse_code::down, 5, 70, 1), mouse(mouse_code::move, 60, 70, 1);
    next();  // while it selects
    // Let go outside of the frame, which is 300 by 200.
    mouse(mouse_code::move, 350, 300, 1), mouse(mouse_code::up, 350, 300, 1);
    next();
    // Pressed at 20, within what was just selected from 5 to 60, so that the selection is dragged
    // and not begun anew.
    mouse(mouse_code::move, 20, 70), mouse(mouse_code::down, 20, 70, 1), mouse(mouse_code::move, 90, 90, 1);
    next();  // while the selection is dragged
    mouse(mouse_code::up, 90, 90, 1);
    click(20, 70, 2);
    next();  // with its menu
    key("ArrowDown"), key("Escape"), click(10, 28), key("ArrowDown");
    next();  // with the drop-down under the keys
    key("Enter"), key("Tab"), key("Tab"), key("KeyC", 0x40);
    mouse(mouse_code::wheel, 20, 70, -1);
    next();
    // Two clicks at one place make the double click; the third is outside of the frame.
    click(10, 48), click(10, 48), click(320, 300), mouse(mouse_code::leave, -1, -1);
    next();
    // If the page went away with the deed, this isn't run, and has_come keeps its first value,
    // true.
    run("if (!has) console.log('the moment never came')");
    // Longer than the timers of 20 and 30 ms in the page and the moments, so that late ones still
    // meet what the deed left.
    settle(60);
    // Shows whether the program can still be used: it changes the document and paints it.
    run("document.body.append('x'), new Graphics.Image(200, 200, document.body)");
    view->close();
    // The printer lives on the stack of this function, so it is taken away after close() has had
    // its say and before the return.
    html::set_process_debug_output(nullptr);
    return output.has_come;
}

}  // namespace

int main(int count, char** words) {
    const char* const wanted = count > 1 ? words[1] : "";
    const int processes = 8, seconds = 15;
    // An exit code of its own, so that await_one can tell a moment that never came from a failure.
    constexpr int never_came = 3;
    int number = 0, tried = 0, wrong = 0, missed = 0, running = 0;
    struct attempt {
        pid_t id;
        std::string name;
    };
    std::vector<attempt> attempts;
    // Waits for one process, whichever ends first, and sorts its end: 0 is well, never_came is
    // counted apart, and the rest is printed with its name. SIGALRM means that the time ran out.
    auto await_one = [&] {
        int state = 0;
        const pid_t id = wait(&state);
        --running;
        if (!state) return;
        if (WIFEXITED(state) && WEXITSTATUS(state) == never_came) return void(++missed);
        for (const attempt& a : attempts) {
            if (a.id != id) continue;
            const int signal = WIFSIGNALED(state) ? WTERMSIG(state) : 0;
            std::printf("%s: %s\n", a.name.c_str(), signal ? signal == SIGALRM ? "hangs" : strsignal(signal) : "ends");
            std::fflush(stdout);
            ++wrong;
        }
    };
    for (const row& page : pages) {
        for (const row& moment : moments) {
            for (const row& deed : deeds) {
                // Cases that are skipped are counted too, so a number means the same case whatever
                // is asked for. Deeds change fastest: with 36 of them, 37 is the first deed at the
                // second moment.
                const std::string name =
                    std::to_string(++number) + " " + deed.name + ", " + moment.name + ", " + page.name;
                const bool is_one = std::atoi(wanted) == number;
                // Words give 0 here and are searched in the name; no words at all are found in
                // each name. A number picks only its own case.
                if (std::atoi(wanted) ? !is_one : name.find(wanted) == name.npos) continue;
                if (running == processes) await_one();
                // Otherwise the child would inherit text that is still in the buffer, and print it
                // a second time.
                std::fflush(stdout);
                const pid_t id = fork();
                if (!id) {
                    // The signal ends the child if it takes longer than this, as nothing here
                    // handles it.
                    if (!is_one) alarm(seconds);  // a debugger takes its time
                    const bool has_come = try_one(deed, moment, page, is_one);
                    // _exit doesn't write out what is buffered, nor does it run the destructors of
                    // static objects in the child.
                    std::fflush(stdout);
                    _exit(has_come ? 0 : never_came);
                }
                attempts.push_back({id, name});
                ++running, ++tried;
            }
        }
    }
    while (running) await_one();
    std::printf("%d of %d went wrong, and for %d the moment never came\n", wrong, tried, missed);
    return wrong != 0;
}

// Pages of strangers that would take all the time or memory of the program that shows them, each in a process of its
// own. Prints the longest step for which a page holds the program up, and the most memory that it takes, beside what it may.
//   ninja -C build/dev greedy_pages && build/dev/bin/greedy_pages [WORDS_OF_A_ROW]
// With words, it prints the page's console, too. Reads the shared library as hosts do: LD_LIBRARY_PATH names another one.
#include "fenlow.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <string>

namespace {

// Five are promised, and what is done then takes its time in builds with assertions.
constexpr double most_seconds = 7;
// Compared with the peak of the whole child process, so the library, the view and the strings
// built here count as well. Exactly 800 is already too much.
constexpr long most_megabytes = 800;
// A limit for the child over all its steps and all its threads together, whereas most_seconds is
// for one step and is looked at only when the child has reported. It ends a child that never comes
// back from a script. Time spent asleep does not count towards it.
constexpr int most_processor_seconds = 40;

// What the program does, and then, once that is over.
const struct {
    // `first` and `then` are scripts for the program's page, not for the mail in it. Their texts
    // are read several times: by C++, by the program's script, and with `run` by the mail's
    // script, so `'\\n'` here is `'\n'` there. `name` is what the words of the command line are
    // looked for in.
    const char *name, *first, *then;
} rows[] = {
    {"a pager with small sheets",
     "show(`<frame type=pager page-size='1mm 1mm' src='data:text/html,${'<p>x</p>'.repeat(300)}'></frame>`)", ""},
    {"a pager with many boxes",
     "show(`<frame type=pager rows=300 cols=300 style='width: 30000px; height: 30000px' src='data:text/html,x'>"
     "</frame>`)",
     ""},
    {"many elements", "show('<b>x</b>'.repeat(1500000))", ""},
    {"many paragraphs", "show('<p>x'.repeat(1500000))", ""},
    {"many sheets", "show('<style>b { color: red }</style>'.repeat(100000))", ""},
    {"many line breaks", "show('<pre>' + '\\n'.repeat(1e7))", ""},
    {"many words", "show('a b '.repeat(5e6))", ""},
    {"many spanned rows", "show('<table>' + '<tr><td rowspan=3>x<td>y'.repeat(60000))", ""},
    {"deep tables", "show('<table><tr><td>'.repeat(2000))", ""},
    {"nested forms", "show('<form>'.repeat(60000) + 'x')", ""},
    {"flexible boxes in others", "show('<div style=\"display: flex\">'.repeat(200) + 'x')", ""},
    {"moving boxes", "show(moving + '<p>x</p>'.repeat(20000))", ""},
    {"moving boxes in columns", "show(moving + '<div style=\"columns: 9\">' + '<p>x</p>'.repeat(20000))", ""},
    {"moving boxes with filters", "show(moving + '<p style=\"backdrop-filter: blur(1px)\">x</p>'.repeat(5000))", ""},
    {"moving boxes on others", "show(moving + '<p style=\"position: absolute\">x</p>'.repeat(20000))", ""},
    {"large pictures", "show(`<img src='${picture}%NUMBER'>`, 12)", ""},
    {"large backgrounds", "show(`<p style=\"background: url('${picture}%NUMBER'); background-size: NUMBERpx\">x`, 12)",
     ""},
    {"an answer that unpacks to 200 MB", "show(`<iframe src='${packer}'></iframe>`)", ""},
    {"a silent server, printed", "print(`<img src='${silent}never.png'>x`)", "save()"},
    {"fixed boxes, printed",
     "print('<style>i { position: fixed; top: 0 }</style>' + '<i>x</i>'.repeat(2000) + "
     "'<p style=\"page-break-after: always\">x</p>'.repeat(1000))",
     "save()"},
    {"spanned rows, printed", "print('<table>' + '<tr><td rowspan=3>x<td>y'.repeat(60000))", "save()"},
    {"a tall box, printed", "print('<div style=\"height: 1000000000px\">x</div>')", "save()"},
    {"a cloned tree",
     "run(`const d = document.createElement('div'); document.body.appendChild(d); d.innerHTML = '<i>x</i>';"
     "for (let i = 0; i < 18; ++i) d.appendChild(d.cloneNode(true))`)",
     ""},
    {"a sorted array",
     "run(`const a = new Float64Array(25e6); for (let i = 0; i < a.length; ++i) a[i] = Math.random(); a.sort()`)", ""},
    {"long attributes",
     "run(`const s = 'x'.repeat(50e6); for (let i = 0; i < 100; ++i) document.body.setAttribute('a' + i, s + i)`)", ""},
    {"canvases",
     "run(`for (let i = 0; i < 200; ++i) { const c = document.createElement('canvas'); c.width = c.height = 4000;"
     "document.body.appendChild(c); const g = c.getContext('2d'); g.fillStyle = 'red'; g.fillRect(0, 0, 4000, 4000) "
     "}`)",
     ""},
    {"canvases by and by",
     "run(`const all = []; setInterval(() => { const c = document.createElement('canvas'); c.width = c.height = 4000;"
     "all.push(c); document.body.appendChild(c); c.getContext('2d').fillRect(0, 0, 4000, 4000) }, 1)`)",
     ""},
    {"layers of images",
     "run(`new Graphics.Image(11000, 11000, 'red', g => { for (let i = 0; i < 60; ++i) {"
     "g.pushLayer(0, 0, 11000, 11000, 0.9); g.fillRect(i, 0, 5, 5) } })`)",
     ""},
    {"lines of terminals",
     "run(`document.body.innerHTML = '<terminal></terminal>'; const t = document.querySelector('terminal').terminal;"
     "t.resize(60000, 60000); for (;;) t.write('\\\\x1b[999999999L')`)",
     ""},
    {"many terminals",
     "run(`document.body.innerHTML = '<terminal></terminal>'.repeat(100);"
     "for (const e of document.querySelectorAll('terminal')) e.terminal.resize(3000, 3000)`)",
     ""},
    {"styles that are read",
     "run(`document.body.innerHTML = '<p>x</p>'.repeat(20000); const s = getComputedStyle(document.body);"
     "for (let i = 0;; ++i) { document.body.style.width = i % 300 + 'px'; s.height }`)",
     ""},
    {"many mails",
     "for (let i = 0; i < 20; ++i) { const f = document.createElement('iframe'); f.setAttribute('sandbox', 'allow-scripts');"
     "document.body.append(f); f.frame.loadHtml('<script>kept = []; while (kept.length < 100)"
     "kept.push(new Uint8Array(1e6).fill(1))</' + 'script>') }",
     ""},
    {"images of scripts",
     "run(`const all = []; for (let i = 0; i < 200; ++i)"
     "all.push(new Graphics.Image(3000, 3000, 'red', g => g.fillRect(0, 0, 10, 10)))`)",
     ""},
    // Nobody ends what the program does itself.
    {"quoted words of two directions", "quote('<p style=\"width: 1px\">' + '\\u05e9a '.repeat(100000))", ""},
};

// The rows call the functions that this module puts into globalThis: `show` writes markup into a
// frame without scripts, `run` into one with them, `print` into the pager. With a count of 12,
// `show` replaces NUMBER by 400 to 411, so that no two copies are alike. `packer` reads the global
// `packed` only when somebody calls, so it has to be set before a row asks for that address. The
// closing tag of a script is written in two pieces, as it would end this module otherwise.
const std::string program = R"(<body><iframe id=mail style="width: 400px; height: 200px"></iframe>
<frame type=pager id=sheets page-size=a4 sandbox style="width: 300px; height: 400px"></frame>
<htmlarea id=reply style="width: 600px; height: 100px"></htmlarea>
<script type=module>
import {TCP} from "@sys";
const server = answer => {  // a stranger's
  const own = new TCP();
  own.bind({ip: "127.0.0.1", port: 0});
  own.listen();
  own.accept().then(answer);
  return `http://127.0.0.1:${own.getsockname().port}/`;
};
globalThis.silent = server(caller => { globalThis.caller = caller });
globalThis.packer = server(async caller => {
  await caller.read();
  await caller.write(`HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nContent-Encoding: gzip\r\nContent-Length: ${packed.byteLength}\r\n\r\n`);
  await caller.write(packed);
  caller.close();
});
const mail = document.querySelector("#mail"), sheets = document.querySelector("#sheets");
const put = (text, sandbox) => { mail.setAttribute("sandbox", sandbox); mail.frame.loadHtml("<body>" + text, "about:srcdoc") };
globalThis.show = (text, count = 1) => put(Array.from({length: count}, (_, i) => text.replaceAll("NUMBER", 400 + i)).join(""), "");
globalThis.run = text => put("<script>" + text + "</" + "script>", "allow-scripts");
globalThis.quote = text => document.querySelector("#reply").innerHTML = text;
globalThis.moving = "<style>@keyframes a { to { transform: rotate(360deg) } } p { animation: a 1s infinite }</style>";
globalThis.print = text => sheets.pager.loadHtml(text);
globalThis.save = () => { try { sheets.pager.savePDF({}) } catch (problem) { console.log(problem.message) } };
</script></body>)";

// Makes one unit of each byte, which is right for ASCII alone. The scripts keep to that: other
// letters are written as escapes, pictures as percent signs with digits, packed bytes as decimal
// numbers.
std::u16string wide(const std::string& text) { return {text.begin(), text.end()}; }

// One colour, and a few kilobytes for half a gigabyte of pixels.
std::string large_picture() {
    // A multiple of 8, so that a row of one bit for each pixel fills its bytes: 12000 / 8 = 1500.
    // Unpacked to four bytes for each pixel, it is 12000 * 12000 * 4 = 576 million bytes.
    constexpr uint32_t side = 12000;
    std::string png = "\x89PNG\r\n\x1A\n";
    // The highest byte goes first, as PNG wants it: 12000 is 0x2EE0 and becomes 00 00 2E E0.
    auto add_number = [](std::string& to, uint32_t n) {
        for (int shift = 24; shift >= 0; shift -= 8) to += char(n >> shift);
    };
    // A part comes with its four letters in front. The length leaves them out, but the checksum
    // covers them: the head has 4 + 8 + 5 = 17 bytes here and is written with a length of 13.
    auto add_part = [&](const std::string& part) {
        add_number(png, uint32_t(part.size() - 4));
        png += part;
        add_number(png, uint32_t(crc32(0, reinterpret_cast<const Bytef*>(part.data()), uInt(part.size()))));
    };
    std::string head = "IHDR";
    add_number(head, side), add_number(head, side);
    // The length of 5 is given since the text has zeros in it and would end at the first
    // otherwise. The bytes say one bit for each pixel, shades of grey, and the usual packing,
    // filter and order of rows.
    add_part(head + std::string("\1\0\0\0\0", 5));
    // Each row has one byte for its filter before its 1500 bytes of pixels, so these are 1501 *
    // 12000 bytes. Zeros mean no filter and black.
    const std::string rows((side / 8 + 1) * side, '\0');
    // Room for the worst case. `compress` then sets `size` to what it has really written, and only
    // so much goes into the picture.
    uLongf size = compressBound(rows.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()), rows.size());
    add_part("IDAT" + packed.substr(0, size));
    add_part("IEND");
    std::string address = "data:image/png,";
    char code[4];
    // Each byte becomes three characters, so nothing in the picture can end the address or the
    // quoted script around it. Without the cast, a byte such as 0x89 would be a negative number
    // and be printed with more digits than `code` has room for.
    for (const char c : png) std::snprintf(code, sizeof code, "%%%02X", uint8_t(c)), address += code;
    return address;
}

// A few kilobytes for each ten megabytes of zeros, as the bytes of a script.
std::string packed_zeros() {
    // Zeroed, since deflateInit2 reads the allocator's fields, and null there means the usual one.
    z_stream z{};
    deflateInit2(&z, Z_BEST_SPEED, Z_DEFLATED, 31, 8, Z_DEFAULT_STRATEGY);  // 31: as gzip has it
    std::string zeros(1 << 20, '\0'), packed(zeros.size(), '\0'), text = "globalThis.packed = new Uint8Array([";
    // 200 rounds take one megabyte each, and the last, with 0, has no input and only finishes the
    // stream. Without that one, what deflate still holds back would be missing, and so would the
    // end that gzip needs.
    for (int megabytes = 200; megabytes >= 0; --megabytes) {
        z.next_in = reinterpret_cast<Bytef*>(zeros.data()), z.avail_in = megabytes ? uInt(zeros.size()) : 0;
        // The same room is used again in each round. Zeros shrink so much that a megabyte of it is
        // never filled, so one call takes all the input.
        z.next_out = reinterpret_cast<Bytef*>(packed.data()), z.avail_out = uInt(packed.size());
        deflate(&z, megabytes ? Z_NO_FLUSH : Z_FINISH);
        // What deflate has left of the room tells how much it has written in this round, which may
        // be nothing. The cast gives numbers from 0 to 255, as a Uint8Array takes them.
        for (size_t i = 0; i < packed.size() - z.avail_out; ++i) text += std::to_string(uint8_t(packed[i])) + ",";
    }
    deflateEnd(&z);
    // The last `1` is the value of the script, so that the host gets a number as its answer and
    // not the buffer.
    return text + "]).buffer; 1";
}

// Seconds of processor time of the calling thread alone. What other threads of the library do does
// not hold the program up and is not in it.
double work() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

// Gets UTF-16 and shows what is not ASCII as question marks. It goes to the buffered output of the
// child, which has to be flushed before `_exit`.
void print(void*, uint32_t, uint32_t, const char16_t* text, uint32_t length) {
    for (uint32_t i = 0; i < length; ++i) std::putchar(text[i] < 128 ? text[i] : '?');
    std::putchar('\n');
}

// Goes through a pipe byte by byte from the child to its parent, so it must stay plain: no
// pointers, strings or other things that live in one process.
struct result {
    double longest = 0;
    long megabytes = 0;
};

// Runs in the child and leads one view through its whole life: create it, load the program, run
// `first`, wait, run `then`, wait, destroy it. Everything after loading that calls the library for
// long goes through `step`, which keeps the longest.
result try_one(const char* first, const char* then, bool is_heard) {
    // Static, as nearly two megabytes are much for a stack. Its address also serves as the name of
    // the view in each call.
    static uint32_t pixels[800 * 600];
    void* const view = pixels;
    const api_table& fenlow = *FenlowAPI();
    const fenlow_view_create create{.code = FENLOW_VIEW_CREATE};
    const fenlow_view_size size{FENLOW_VIEW_SIZE, 800, 600, pixels, 800 * 4};
    const fenlow_view_heartbeat heartbeat{FENLOW_VIEW_HEARTBEAT};
    const fenlow_view_render render{FENLOW_VIEW_RENDER, nullptr, 1, {0, 0, 800, 600}};
    const fenlow_view_destroy destroy{FENLOW_VIEW_DESTROY};
    if (is_heard) fenlow.FenlowSetupDebugOutput(nullptr, nullptr, print);
    fenlow.FenlowSetOption(nullptr, FENLOW_SCRIPT_FEATURES, 15);
    fenlow.FenlowProcX(view, &create);
    fenlow.FenlowProcX(view, &size);
    fenlow.FenlowLoadHtml(view, program.data(), uint32_t(program.size()), u"file:///program.html");
    result found;
    // Measures one call by two clocks, that of the thread and that on the wall. Steps are not
    // added up: only the longest counts, as a program that gets its turn in between still answers
    // its user.
    auto step = [&](auto&& what) {
        const double begin = work();
        timespec from{}, to{};
        clock_gettime(CLOCK_MONOTONIC, &from);
        what();
        clock_gettime(CLOCK_MONOTONIC, &to);
        // Whoever waits for a server does nothing, but holds the program up as well.
        const double worked = work() - begin;
        const double took = double(to.tv_sec - from.tv_sec) + double(to.tv_nsec - from.tv_nsec) / 1e9;
        // Processor time counts as a rule, so that a busy machine does not make a page look slow:
        // 2 seconds of work that took 9 are 2. Only who hardly worked and yet took long has
        // waited: 0.1 seconds of work in 6 are 6, but 0.1 in 3 stay 0.1.
        found.longest = std::max(found.longest, worked < 1 && took > 4 ? took : worked);
    };
    // One round is a heartbeat and a painting, measured apart. The pause after them belongs to no
    // step and lets other threads and servers get on, so 100 rounds last at least half a second.
    auto go_on = [&](int steps) {
        for (int i = 0; i < steps; ++i) {
            step([&] { fenlow.FenlowProcX(view, &heartbeat); });
            step([&] { fenlow.FenlowProcX(view, &render); });
            usleep(5000);
        }
    };
    // Runs a script in the program's page, as a step. The answer is made ready before and cleared
    // after it, outside of the measured time.
    auto run = [&](const std::string& script) {
        const std::u16string text = wide(script);
        fenlow_value answer;
        fenlow.ValueInit(&answer);
        step([&] { fenlow.FenlowEval(view, text.data(), uint32_t(text.size()), &answer); });
        fenlow.ValueClear(&answer);
    };
    // The module of the page has to run before a row can call `show` and the others.
    go_on(30);
    // This looks for the very characters in the row, as C++ does not replace them; the page's
    // script does so later. Only rows that name a picture pay for making it.
    if (std::strstr(first, "${picture}")) run("globalThis.picture = '" + large_picture() + "'; 1");
    const bool is_packed = std::strstr(first, "${packer}");
    if (is_packed) run(packed_zeros());
    run(first);
    // 2000 rounds are at least ten seconds.
    go_on(is_packed ? 2000 : 100);  // another thread unpacks it first
    if (*then) run(then);
    // A script may be over quickly and leave the work to the next layout or painting, so these
    // rounds are where many rows show what they cost.
    go_on(100);
    // Measured, too: to free a million elements also holds the program up.
    step([&] { fenlow.FenlowProcX(view, &destroy); });
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    // Linux counts in kilobytes. It is the highest value so far, so it does not matter that the
    // view is gone by now.
    found.megabytes = used.ru_maxrss / 1024;
    return found;
}

}  // namespace

int main(int count, char** words) {
    // A part of a name is enough: `printed` runs the four rows that have it in their names.
    const char* const wanted = count > 1 ? words[1] : "";
    int wrong = 0;
    std::printf("%-28s %18s %18s\n", "", "seconds (of 5)", "megabytes (of 800)");
    for (const auto& row : rows) {
        if (!std::strstr(row.name, wanted)) continue;
        // Otherwise the child would inherit the lines that still wait in the buffer and print them
        // again when it flushes its own.
        std::fflush(stdout);
        int ends[2];
        if (pipe(ends)) return 1;
        const pid_t id = fork();
        if (!id) {
            // Set in the child, so the parent, which goes through all rows, is not limited.
            const rlimit most{most_processor_seconds, most_processor_seconds};
            setrlimit(RLIMIT_CPU, &most);
            const result found = try_one(row.first, row.then, *wanted);
            std::fflush(stdout);
            // So few bytes go into the pipe at once and stay there until the parent reads them,
            // even if the child has ended by then.
            const bool is_told = write(ends[1], &found, sizeof found) == sizeof found;
            // Leaves without the cleaning up of a normal exit, which belongs to the parent's copy
            // of the process.
            _exit(!is_told);
        }
        // As long as the parent itself could write, `read` would wait for ever for a child that
        // died without a word.
        close(ends[1]);
        result found;
        int state = 0;
        // Waits until the child has written or ended. In the second case it gets nothing, and
        // `found` keeps its zeros, which is why `is_there` is asked before them.
        const bool is_there = read(ends[0], &found, sizeof found) == sizeof found;
        close(ends[0]);
        rusage used{};
        // Gives the memory of this child alone, and so a number even for one that could not report
        // its own. It also keeps ended children from piling up.
        wait4(id, &state, 0, &used);
        const bool is_right = is_there && found.longest < most_seconds && found.megabytes < most_megabytes;
        wrong += !is_right;
        if (is_there)
            std::printf("%-28s %18.1f %18ld %s\n", row.name, found.longest, found.megabytes, is_right ? "" : "too much");
        else
            std::printf("%-28s %17d+ %18ld too much\n", row.name, most_processor_seconds, used.ru_maxrss / 1024);
    }
    return wrong != 0;
}

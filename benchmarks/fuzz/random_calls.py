#!/usr/bin/python3
"""Finds crashes and hangs by doing what no sensible page does: calls whatever scripts have with odd values, at once, in
handlers and in timers, while somebody uses mouse and keys. Of each place where that fails one small page stays in
build/random_calls; build/dev/bin/used_page shows it.

    benchmarks/fuzz/random_calls.py [--minutes 30] [--without 'rangeFromPoint|eventsRoot']
    benchmarks/fuzz/random_calls.py --build sanitize
    xvfb-run -a benchmarks/fuzz/random_calls.py --window

JOBS in the environment says how many pages run at once. Where gdb is installed, it tells the places.
"""
import argparse
import collections
import concurrent.futures
import itertools
import os
import pathlib
import re
import shutil
import signal
import subprocess
import tempfile
import threading
import time

PAGE = """<!DOCTYPE html>
<body><script>
const v = [document, document.body, Window.this];
const keep = (i, x) => { if (x && typeof x == "object") v[i] = x };
const add = markup => {
  document.body.insertAdjacentHTML("beforeend", markup.replace("MANY LINES", "a\\n".repeat(400)));
  return document.body.lastElementChild;
};
const pause = () => new Promise(done => setTimeout(done, 20));  // long enough for a frame
const point = e => { const {left, top} = e.getBoundingClientRect(); use("move", left + 3, top + 3) };
// Along the lines of an element, and then it rests there while the page changes below it.
const glide = async e => {
  const {left, top, width, height} = e.getBoundingClientRect();
  for (let x = 0; x < Math.min(width, 300); x += 9) use("move", left + x, top + Math.min(height, 600) * Math.random());
};
// As on a slow computer: more to do than there is time for.
const late = f => {
  let left = 5;
  const timer = setInterval(() => {
    for (const end = Date.now() + 15; Date.now() < end;);
    left-- ? f() : clearInterval(timer);
  }, 5);
};
const fill = list => list.on("contentrequired", e => {
  const {where, length} = e.data, items = Array.from({length}, (_, i) => <option>{i}</option>);
  where < 0 ? list.prepend(items) : list.append(items);
  e.data = where < 0 ? {morebefore: 50} : {moreafter: 50};
  return true;
});
// Who answers each change of the page by another one would never come to an end.
const few = f => { let left = 5; return x => left-- > 0 && f(x) };
// The dialog waits, and meanwhile the page goes on.
const ask = meanwhile => {
  setTimeout(meanwhile, 10);
  setTimeout(() => { use("key", 256); use("key", 257) }, 40);
  setTimeout(() => Window.all.at(-1) != Window.this && Window.all.at(-1).close(), 80);  // another has the keyboard
  Window.this.modal(<question caption="a">a</question>);
};
const signal = Reactor.signal(0), cell = <table><tr><td>1</td></tr></table>;
const Part = () => [<b>a</b>, null, [<i/>, "b"], <input value={signal}/>, cell][signal.value %% 5];
class Panel extends Element { render(a, kids) { return <div window-onsize={() => signal.value++}><Part/>{kids}</div> } }
(async () => {
const storage = (await import("@storage")).open("random.db");
storage.root = {};
%s
await pause();
Window.this.close();
})();
</script>
"""

words = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
words.add_argument("--build", default="release", help="sanitize finds more, and is slower")
words.add_argument("--minutes", type=float, default=30)
words.add_argument("--without", default="$^", metavar="REGEX", help="calls to leave out, as those with known faults")
words.add_argument("--window", action="store_true", help="show the windows")
options = words.parse_args()

project = pathlib.Path(__file__).resolve().parents[2]
found = project / "build/random_calls"
jobs = int(os.environ.get("JOBS") or 5 * os.cpu_count())  # pages wait most of the time
seconds = 2 if options.build == "release" else 20  # of processor time, after which a page hangs
limit = ["prlimit", f"--cpu={seconds}:99", "--core=unlimited"]  # after the first number comes SIGXCPU
program = str(project / "build" / options.build / "bin/used_page")
work = tempfile.TemporaryDirectory()
os.environ |= {"MALLOC_PERTURB_": "165", "ASAN_OPTIONS": "detect_leaks=0",  # whoever uses freed memory is seen
               "UBSAN_OPTIONS": "halt_on_error=1:print_stacktrace=1"}
report = re.compile("AddressSanitizer|: runtime error: ")  # of a sanitizer
if not options.window:
    os.environ.pop("DISPLAY", None)  # scripts open windows, too


def page_of(lines):
    return PAGE % "\n".join(line if line == "await pause()" else f"try {{ {line} }} catch {{}}" for line in lines)


def folder():
    return pathlib.Path(work.name, str(threading.get_ident()))


def run(page, before=limit):
    """Shows the page. Answers "crash", "hang" or nothing, and all that was printed."""
    shutil.rmtree(folder(), ignore_errors=True)  # pages save what they have
    folder().mkdir()
    file = folder() / "page.html"
    file.write_text(page)
    with subprocess.Popen([*before, program, str(file)], cwd=folder(), stdin=subprocess.DEVNULL, stdout=subprocess.PIPE,
                          stderr=subprocess.STDOUT, text=True, errors="replace") as process:
        try:
            printed, _ = process.communicate(timeout=10 * seconds)
        except subprocess.TimeoutExpired:  # it waits for somebody, as pages in windows may
            process.kill()
            return "", process.communicate()[0]
    ended_by = -process.returncode
    crashes = ended_by > 0 or report.search(printed)
    return "hang" if ended_by == signal.SIGXCPU else "crash" if crashes else "", printed


def stacks(kind, printed, lines):
    """Where the last run has ended. A hang is looked at in five moments of another one."""
    if found := report.search(printed):
        return [printed[found.end():].split("\n\n")[0]]
    debugger = ["gdb", "-nx", "-q", "-batch"]
    if kind == "hang":
        commands = ["set exec-wrapper " + " ".join(limit), "handle SIGXCPU nopass", "run", *5 * ["bt", "continue"]]
        debugger += [*(f"--eval-command={command}" for command in commands), "--args"]
        return run(page_of(lines), debugger)[1].split("\nContinuing")
    core = next(folder().glob("core*"), "")
    return [subprocess.run([*debugger, "--eval-command=bt", program, core], capture_output=True, text=True).stdout]


def place(kind, printed, lines):
    """The innermost functions of the engine in which it happens; for a loop, those around it. And the whole stack."""
    seen = stacks(kind, printed, lines) if shutil.which("gdb") or report.search(printed) else [""]
    frame = r"^ *#\d+ +(?:0x\w+ in )?((?:\(anonymous namespace\)|[^(\n])+)"
    names = [re.findall(frame, stack, re.M)[::-1] for stack in seen]
    shared = os.path.commonprefix([stack for stack in names if stack])
    own = [name.strip() for name in shared if "::" in name and not re.match(r"(std|tool|__\w+)::", name)]
    return " < ".join(own[:-4:-1]) or lines[-1], seen[0]


def leave_out(lines, fails):
    size = len(lines)
    while size := size // 2:
        for end in range(len(lines), 0, -size):
            shorter = lines[:max(end - size, 0)] + lines[end:]
            if fails(shorter):
                lines = shorter
    return lines


def shrink(lines, fails):
    shorter = [(r"\.\w+(\([^()]*\))?(?=[.)])", ""), (r"^keep\(\d+, (.*)\)$", r"\1"),
               (r", [^,()]+\)$", ")"), (r"(?<!add)\([^,()]+\)$", "()")]
    before = None
    while lines != before:
        before = lines = leave_out(lines, fails)
        everywhere = range(len(lines))
        names = sorted(set(re.findall(r"v\[\d+\]", " ".join(lines))))
        kept = re.findall(r"^keep\((\d+), (.*)\)$", "\n".join(lines), re.M)
        changes = [(re.escape(b), a, everywhere) for a, b in itertools.combinations(names, 2)]
        changes += [(rf"v\[{i}\]", what, everywhere) for i, what in kept if f"v[{i}]" not in what]
        changes += [(what, by, [i]) for i in everywhere for what, by in shorter]
        for what, by, places in changes:
            simpler = [re.sub(what, by, line) if i in places else line for i, line in enumerate(lines)]
            if simpler != lines and fails(simpler):
                lines = simpler
    return lines


def search():
    while time.time() < end:
        kind, printed = run(PAGE % script)
        counts["pages"] += 1
        if not kind:
            continue
        lines = [line[2:] for line in printed.split("\n") if line.startswith("> ")]
        where, stack = place(kind, printed, lines)
        counts[f"{kind} in {where}"] += 1
        if counts[f"{kind} in {where}"] > 1:
            continue
        name = re.sub(r"\W+", "-", f"{kind}-{where}")[:100]
        if any(run(page_of(lines))[0] == kind for _ in range(3)):
            lines = shrink(lines, lambda shorter: run(page_of(shorter))[0] == kind)
            (found / f"{name}.html").write_text(f"<!-- {kind} in {where} -->\n{page_of(lines)}")
        else:
            (found / f"{name}.txt").write_text("\n".join([*lines, "", stack]))
            lines = ["doesn't come again; its stack is in build/random_calls"]
        print(f"{kind} in {where}", *lines, sep="\n    ", flush=True)


subprocess.run(["bash", "-c", f". setup/build {options.build} used_page"], cwd=project, check=True)
script = pathlib.Path(__file__).with_suffix(".js").read_text().replace("WITHOUT", f"/{options.without}/")
end = time.time() + 60 * options.minutes
counts = collections.Counter()
found.mkdir(parents=True, exist_ok=True)
with concurrent.futures.ThreadPoolExecutor(jobs) as workers:
    for worker in [workers.submit(search) for _ in range(jobs)]:
        worker.result()
for what, count in counts.most_common():
    print(count, what)

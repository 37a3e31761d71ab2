#!/usr/bin/python3
"""Finds crashes and hangs by doing what no sensible page does: calls whatever scripts have with odd values, at once, in
handlers and in timers. Of each place where that fails one small page stays in build/random_calls.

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
const add = markup => { document.body.insertAdjacentHTML("beforeend", markup); return document.body.lastElementChild };
const pause = () => new Promise(done => setTimeout(done, 1));
// Who answers each change of the page by another one would never come to an end.
const few = f => { let left = 5; return x => left-- > 0 && f(x) };
const signal = Reactor.signal(0), cell = <table><tr><td>1</td></tr></table>;
const Part = () => [<b>a</b>, null, [<i/>, "b"], <input value={signal}/>, cell][signal.value %% 5];
class Panel extends Element { render(a, kids) { return <div window-onsize={() => signal.value++}><Part/>{kids}</div> } }
(async () => {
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
words.add_argument("--window", action="store_true", help="show each page in a window")
options = words.parse_args()

project = pathlib.Path(__file__).resolve().parents[2]
found = project / "build/random_calls"
jobs = int(os.environ.get("JOBS") or os.cpu_count())
seconds = 2 if options.build == "release" else 20  # of processor time, after which a page hangs
limit = ["prlimit", f"--cpu={seconds}:99"]  # after the first number comes SIGXCPU
program = str(project / "build" / options.build / "bin/render_page")
work = tempfile.TemporaryDirectory()
os.environ |= {"MALLOC_PERTURB_": "165", "ASAN_OPTIONS": "detect_leaks=0"}  # whoever uses freed memory is seen
if not options.window:
    os.environ.pop("DISPLAY", None)  # scripts open windows, too


def page_of(lines):
    return PAGE % "\n".join(line if line == "await pause()" else f"try {{ {line} }} catch {{}}" for line in lines)


def run(page, before=limit):
    """Shows the page. Answers "crash", "hang" or nothing, and all that was printed."""
    file = pathlib.Path(work.name, f"{threading.get_ident()}.html")
    file.write_text(page)
    output = ["--window"] if options.window else [str(file.with_suffix(".png"))]
    with subprocess.Popen([*before, program, str(file), *output], stdin=subprocess.DEVNULL, stdout=subprocess.PIPE,
                          stderr=subprocess.STDOUT, text=True, errors="replace") as process:
        try:
            printed, _ = process.communicate(timeout=10 * seconds)
        except subprocess.TimeoutExpired:  # it waits for somebody, as pages in windows may
            process.kill()
            return "", process.communicate()[0]
    ended_by = -process.returncode
    crashes = ended_by > 0 or "AddressSanitizer" in printed
    return "hang" if ended_by == signal.SIGXCPU else "crash" if crashes else "", printed


def place(lines):
    """The innermost functions of the engine in which it happens. Those of a loop are the ones of five moments."""
    printed = run(page_of(lines))[1]
    if "AddressSanitizer" in printed:
        stacks = [printed.partition("AddressSanitizer")[2].split("\n\n")[0]]
    elif shutil.which("gdb"):
        commands = ["set exec-wrapper " + " ".join(limit), "handle SIGXCPU nopass", "run", *5 * ["bt", "continue"]]
        debugger = ["gdb", "-nx", "-q", "-batch", *(f"--eval-command={command}" for command in commands), "--args"]
        stacks = run(page_of(lines), debugger)[1].split("\nContinuing")
    else:
        return lines[-1]
    frame = r"^ *#\d+ +(?:0x\w+ in )?((?:\(anonymous namespace\)|[^(\n])+)"
    names = [re.findall(frame, stack, re.M)[::-1] for stack in stacks]
    shared = os.path.commonprefix([stack for stack in names if stack])
    own = [name.strip() for name in shared if "::" in name and not re.match(r"(std|tool|__\w+)::", name)]
    return " < ".join(own[:-4:-1]) or lines[-1]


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
        if not any(run(page_of(lines))[0] == kind for _ in range(3)):
            counts[f"{kind} that doesn't come again"] += 1
            continue
        where = place(lines)
        counts[f"{kind} in {where}"] += 1
        if counts[f"{kind} in {where}"] > 1:
            continue
        lines = shrink(lines, lambda shorter: run(page_of(shorter))[0] == kind)
        where = place(lines)
        name = re.sub(r"\W+", "-", f"{kind}-{where}")[:100]
        (found / f"{name}.html").write_text(f"<!-- {kind} in {where} -->\n{page_of(lines)}")
        print(f"{kind} in {where}", *lines, sep="\n    ", flush=True)


subprocess.run(["bash", "-c", f". setup/build {options.build} render_page"], cwd=project, check=True)
script = pathlib.Path(__file__).with_suffix(".js").read_text().replace("WITHOUT", f"/{options.without}/")
end = time.time() + 60 * options.minutes
counts = collections.Counter()
found.mkdir(parents=True, exist_ok=True)
with concurrent.futures.ThreadPoolExecutor(jobs) as workers:
    for worker in [workers.submit(search) for _ in range(jobs)]:
        worker.result()
for what, count in counts.most_common():
    print(count, what)

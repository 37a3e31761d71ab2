#!/usr/bin/python3
"""Finds memory faults of the script engine, without pages: runs random scripts, in which whatever it asks changes
what it is working on. README.md tells more.

    benchmarks/fuzz/hostile_scripts/hostile_scripts.py [CHECKOUT] [--minutes 10] [--seed 1]
    benchmarks/fuzz/hostile_scripts/hostile_scripts.py [CHECKOUT] --run FILE...
    benchmarks/fuzz/hostile_scripts/hostile_scripts.py [CHECKOUT] --page build/dev/bin
"""
import argparse
import collections
import concurrent.futures
import json
import os
import pathlib
import random
import re
import resource
import signal
import subprocess
import sys
import time

here = pathlib.Path(__file__).resolve().parent
words = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
words.add_argument("checkout", nargs="?", type=pathlib.Path, default=here.parents[2])
words.add_argument("--minutes", type=float, default=10)
words.add_argument("--seed", type=int, default=int(time.time()))
words.add_argument("--jobs", type=int, default=2)
words.add_argument("--without", default="$^", metavar="REGEX", help="lines to leave out, as those with known faults")
words.add_argument("--page", type=pathlib.Path, metavar="FOLDER", help="in a page, by the library that lies there")
words.add_argument("--built", action="store_true", help="the engine hasn't changed since the last time")
words.add_argument("--run", nargs="+", type=pathlib.Path, default=[], metavar="FILE", help="say what becomes of these")
options = words.parse_args()
found = options.checkout.resolve() / ("build/hostile_page" if options.page else "build/hostile_scripts")


samples = 90 if options.page else 60  # in page.js and begin.js
# They wait for people, reach beyond the page, or end it.
beyond = r"\b(modal|select(File|Folder)|print|launch|performDrag|close|load\w*|sleep|share|cloneWindow|BigFloatEnv)\b"


def read_grammar():
    grammar = {"nothing": [""], "i": [str(i) for i in range(samples)]}
    for rule, text in re.findall(r"^(\w+):\n((?: +.*\n)+)", (here / "grammar.txt").read_text(), re.M):
        grammar[rule] = [one.strip() for one in re.sub(r"\n +", " ", text).split("¦")]
    return grammar


def lines_of(file):
    """A script on each line, as the engine reads them."""
    text = re.sub(r"(^|  )//.*", "", (here / file).read_text(), flags=re.M)
    return [line for line in re.sub(r"\n+(?=[ \])}])", " ", text).split("\n") if line]


def parts(text):
    """A rule's text, with the rules in it as lists."""
    pieces = re.split(r"\$([a-z_]+)", text)  # members of pages may begin with a dollar, too
    return [GRAMMAR.get(piece, "$" + piece) if i % 2 else piece for i, piece in enumerate(pieces)]


def write(rule, depth, random, out):
    alternatives = prepared[id(rule)]
    text = alternatives[int(random() * (len(alternatives) if depth else min(4, len(alternatives))))]
    for part in text:
        if type(part) is str:
            out.append(part)
        else:
            write(part, depth and depth - 1, random, out)


def program(chance):
    is_stranger = chance.random() < .5
    is_mail = options.page and is_stranger
    lines = ["stranger"] if is_stranger and not is_mail else []
    for i in range(800):
        out = []
        write(GRAMMAR["line"], chance.randrange(2, 8), chance.random, out)
        line = "".join(out)
        if not re.search(options.without, line) and not (options.page and re.search(beyond, line)):
            lines.append(f"say({json.dumps(line)})" if is_mail else line)
        if i % 25 == 24:
            lines.append("nextMail()" if is_mail else "fill()")
    return lines


# ---- Building and running

def build_page():
    """A host that shows a page. An ordinary library sees no harm by itself: what it frees is overwritten."""
    api, library = options.checkout / "engine/api", options.page.resolve()
    is_watched = b"__asan_init" in (library / "libfenlow.so").read_bytes()
    watching = ["-fsanitize=address,undefined", "-fno-sanitize=function", "-fsanitize-link-c++-runtime",
                "-Wl,--no-as-needed", "-lstdc++"]
    compiler = ["clang-19", *watching] if is_watched else ["cc"]
    subprocess.run([*compiler, "-std=gnu11", "-O1", f"-I{api}", here / "page.c", f"-L{library}", f"-Wl,-rpath,{library}",
                    "-lfenlow", "-o", found / "engine"], check=True)


def build():
    """The edited engine with a main of its own, and the sanitizers."""
    setup = subprocess.run(["setup/setup"], cwd=options.checkout, capture_output=True, text=True, check=True).stdout
    sources = pathlib.Path(re.search("-DQUICKJS=(.*)", setup)[1])
    own = options.checkout.resolve() / "engine"
    edited = found / "edited"
    subprocess.run([own / "script/engine/apply_edits.py", sources, edited], check=True)
    harmless = "alignment,null,function,pointer-overflow,shift,nonnull-attribute"
    harmless += ",float-divide-by-zero,float-cast-overflow"
    flags = ["-O1", "-gline-tables-only", "-w", "-fwrapv", "-fno-omit-frame-pointer", "-fsanitize=address,undefined",
             f"-fno-sanitize={harmless}", "-D_GNU_SOURCE", "-DCONFIG_BIGNUM", '-DCONFIG_VERSION="2024-01-13"',
             f"-I{edited}", f"-I{sources}", f"-I{own}", f"-I{own}/script/engine"]
    libraries = [edited / f"{name}.c" for name in ["libbf", "libregexp", "libunicode"]]
    files = [here / "engine.c", *libraries, sources / "cutils.c"]
    subprocess.run(["clang-19", *flags, *files, "-o", found / "engine", "-lm"], check=True)


def run(lines, names=0):
    """Answers what was reported, and how many lines were done before. To find the names of functions takes long."""
    is_stranger = lines[:1] == ["stranger"]
    text = "\n".join([*lines[:is_stranger], *beginning, *lines[is_stranger:], ""])
    ended = subprocess.run([found / "engine"], input=text, capture_output=True, text=True, errors="replace",
                           env={**environment, "ASAN_OPTIONS": f"{environment['ASAN_OPTIONS']}:symbolize={names}"})
    if not ended.returncode or (options.page and ended.returncode == -signal.SIGPROF):  # programs may take long
        return "", 0
    report = ended.stderr if ended.returncode != -signal.SIGPROF else "ERROR: it hangs"
    return report or f"ERROR: signal {-ended.returncode}", len(ended.stdout) - len(beginning)


def place(report):
    """The kind of the fault, and the innermost functions of the engine."""
    kind = re.search(r"(?:ERROR: |runtime error: |Assertion )(?:AddressSanitizer: )?([^\n]*)", report)
    kind = re.sub(r"0x\w+|\d+| on .*|\(.*", "", kind[1]).strip()[:50] if kind else "?"
    names = [name for name in re.findall(r"#\d+ 0x\w+ (?:in (\w+)|[^\n]*engine\+(0x\w+))", report)]
    others = "_*(asan|inter|ubsan|sanit|GI_|libc|pthread|mem)|abort|raise|free$|malloc|realloc|js_def|get_memory"
    own = [name for name, _ in names if name and not re.match(others, name)]
    return f"{kind} in {' < '.join(own[:3] or [at for _, at in names[:4]])}"


def simpler(line):
    """The line without something: what is in a pair of brackets, or a part of that; the largest first."""
    pairs, open_ones = [(-1, len(line))], []
    for at, letter in enumerate(line):
        if letter in "([{":
            open_ones.append(at)
        elif letter in ")]}" and open_ones:
            pairs.append((open_ones.pop(), at))
    for begin, end in sorted(pairs, key=lambda pair: pair[0] - pair[1]):
        inside, depth, last = line[begin + 1:end], 0, 0
        yield from (line[:begin + 1] + by + line[end:] for by in ["", "0"] if len(by) < len(inside))
        if begin >= 0:
            yield line[:begin] + inside + line[end + 1:]
        for at, letter in enumerate(inside + ";"):
            depth += (letter in "([{") - (letter in ")]}")
            if letter in ",;" and depth <= 0:
                yield line[:begin + 1] + inside[:last] + inside[at + 1:] + line[end:]
                yield line[:begin + 1] + inside[last:at].removeprefix("try ") + line[end:]
                last = at + 1


def shrink(lines, fails):
    size = len(lines)
    while size:
        for end in range(len(lines), 0, -size):
            shorter = lines[:max(end - size, 0)] + lines[end:]
            if fails(shorter):
                lines = shorter
        size //= 2
    for i in range(len(lines)):
        while found := next((line for line in simpler(lines[i]) if len(line) < len(lines[i]) and
                             fails([*lines[:i], line, *lines[i + 1:]])), None):
            lines[i] = found
    return lines


def search(seed):
    chance = random.Random(seed)
    while time.time() < end:
        lines = program(chance)
        counts["scripts"] += len(lines)
        report, done = run(lines)
        if not report:
            continue
        lines = lines[:done + 1]
        bare = place(report)
        if bare not in known:
            known[bare] = place(run(lines, 1)[0] or report)
        where = known[bare]
        counts[where] += 1
        if counts[where] > 1:
            continue
        file = found / (re.sub(r"\W+", "-", where)[:100] + ".js")
        file.write_text("\n".join(lines) + "\n")
        until = time.time() + 60
        lines = shrink(lines, lambda shorter: time.time() < until and place(run(shorter)[0]) == bare)
        file.write_text("\n".join(lines) + "\n")
        file.with_suffix(".txt").write_text(run(lines, 1)[0])
        print(where, *lines[:20], sep="\n    ", flush=True)


GRAMMAR = read_grammar()
environment = {**os.environ, "GLIBC_TUNABLES": "glibc.malloc.perturb=165:glibc.malloc.tcache_count=0",
               "UBSAN_OPTIONS": "halt_on_error=1:print_stacktrace=1",
               "ASAN_OPTIONS": "detect_leaks=0:allocator_may_return_null=1:handle_abort=1:"
                               "detect_stack_use_after_return=0:malloc_context_size=12:quarantine_size_mb=16"}
beginning = (lines_of("page.js") if options.page else []) + lines_of("begin.js")
if options.page:
    beginning.insert(0, f"var begin = {json.dumps(beginning)}")
found.mkdir(parents=True, exist_ok=True)
if not options.built:
    build_page() if options.page else build()
if options.run:
    for file in options.run:
        print(file, run(file.read_text().splitlines(), 1)[0] or "goes well", sep=": ")
    sys.exit()
names = "\n".join([*beginning, *lines_of("names.js"), *(f"members({i})" for i in range(samples)), ""])
names = subprocess.run([found / "engine"], input=names, capture_output=True, text=True, env=environment).stderr
for kind in ["method", "field", "class", "function"]:
    GRAMMAR[kind] = re.findall(rf"^{kind} (\S+)$", names, re.M)
for rule in re.findall(r"\$(has_\w+)", str(GRAMMAR)):
    GRAMMAR[rule] = [name.rpartition(".")[0] for name in GRAMMAR["method"] if name.endswith("." + rule[4:])]
prepared = {id(rule): [parts(text) for text in rule] for rule in GRAMMAR.values()}
end = time.time() + 60 * options.minutes


def finish(*_):
    global end
    end = 0


signal.signal(signal.SIGTERM, finish)  # it still tells what it has done
counts, known = collections.Counter(), {}
with concurrent.futures.ThreadPoolExecutor(options.jobs) as workers:
    for worker in [workers.submit(search, options.seed + i) for i in range(options.jobs)]:
        worker.result()
print(f"{resource.getrusage(resource.RUSAGE_CHILDREN).ru_utime / 60:.0f} minutes of processor time")
for what, count in counts.most_common():
    print(count, what)

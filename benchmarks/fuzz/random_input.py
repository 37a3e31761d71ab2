#!/usr/bin/python3
"""Uses the controls of a page as nobody would: random presses, drags and keys in a window, while scripts hide, fill and
change what is used. It writes Arabic and English in one line, and selects and deletes whole words of it. Says which round has
ended or stopped the program, or has taken the keyboard away from it, and where other letters are blue than are selected. The
same seed does the same again.

    xvfb-run -a benchmarks/fuzz/random_input.py [--rounds 10000] [--seed 1] [--build sanitize] [PAGE]

Needs xdotool and setxkbmap, and a window manager if menus are to get the focus: openbox is started if it is there.
"""
import argparse
import os
import pathlib
import random
import shutil
import subprocess
import sys
import tempfile
import time

project = pathlib.Path(__file__).resolve().parents[2]
words = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
words.add_argument("page", nargs="?", default=project / "examples/controls/index.html", type=pathlib.Path)
words.add_argument("--rounds", type=int, default=10000)
words.add_argument("--seed", type=int, default=1)
words.add_argument("--build", default="sanitize")
options = words.parse_args()

# Every 50 ms, one control changes. The page says now and then that it lives, where one can write, and how many keys came.
MEDDLER = """<script>
let seed = %d;
const any = n => (seed = (seed * 48271) %% 2147483647) %% n;
const values = [null, undefined, "", "text", 5, true, [1, "2"], {a: 1}, new Date()];
const types = ["dropdown-select", "select", "select-multiple", "tree-view", "checkbox", "text", "masked", "number", "date"];
const ways = [
  e => { e.style.display = e.style.display == "none" ? "" : "none" },
  e => { e.value = values[any(values.length)] },
  e => { e.innerHTML = ["", "<option>a<option selected>b", "<caption>c</caption>"][any(3)] },
  e => { e.setAttribute("type", types[any(types.length)]) },
  e => { e.toggleAttribute?.("disabled") },
  e => { e.setAttribute("size", any(5)) },
  e => { e.style.setProperty("behavior", ["check", "edit", "none", ""][any(4)]) },
  e => { e.focus() },
  e => { const next = e.nextElementSibling; next && e.parentElement.insertBefore(next, e) },
  e => { const copy = e.outerHTML; e.insertAdjacentHTML("afterend", copy); any(2) && e.remove() },
];
let steps = 0, keys = 0;
document.on("~keydown", () => { ++keys });
const fields = () => [...document.querySelectorAll("input[type=text], input:not([type]), textarea")].filter(e => {
  const [x, y, w, h] = e.state.box("xywh", "border", "screen");
  return w > 20 && h > 10 && x > 0 && y > 0 && x < 780 && y < 580;
});
const say = () => {
  const found = fields(), e = found[any(found.length || 1)], now = document.querySelector("input:focus, textarea:focus");
  const wrong = now && Window.this.isActive && !now.state.disabled ? unlike(now) : "";
  if (wrong) console.log(`unlike: ${wrong} in ${now.outerHTML}`);
  console.log("alive", keys, ...(e ? e.state.box("xywh", "border", "screen").slice(0, 2) : []));
};
setInterval(() => {
  const all = document.querySelectorAll("input, select, button, textarea, widget, option, menu, li, popup, form");
  if (all.length) try { ways[any(ways.length)](all[any(all.length)]) } catch {}
  if (++steps %% 20 == 0) say();
}, 50);
</script>
"""
KEYS = ["Tab", "shift+Tab", "Return", "Escape", "space", "Down", "Up", "Left", "Right", "Home", "End", "Prior", "Next",
        "alt+Down", "alt+F", "ctrl+a", "ctrl+c", "ctrl+v", "ctrl+x", "ctrl+z", "BackSpace", "Delete", "a", "5", "F10",
        "ctrl+BackSpace", "ctrl+Delete", "ctrl+shift+Left", "ctrl+shift+Right", "shift+Home", "Arabic_beh", "Arabic_kaf"]
WORDS = ["Arabic_kaf Arabic_teh Arabic_alef Arabic_beh space", "T h e space", "Arabic_jeem Arabic_yeh Arabic_dal", "7 space", "o l d"]
BY_WORDS = ["ctrl+BackSpace", "ctrl+Delete", "ctrl+shift+Left", "ctrl+shift+Right", "ctrl+Left", "ctrl+Right", "ctrl+z"]


def last_told(output):
    """How many keys have come, and the place of a field if there is one."""
    told = [line.split()[1:] for line in output.read_text().splitlines() if line.startswith("alive ")]
    return [int(float(n)) for n in told[-1]] if told else [0]


def writes(some, output):
    """In a field, words in two directions, and some of them selected or deleted."""
    _, *place = last_told(output)
    where = [f"mousemove {place[0] + 9} {place[1] + 9}", "click 1"] if place else []
    return where + [f"key {some.choice(WORDS)}" for _ in range(some.randrange(5))] + \
        [f"key {some.choice(BY_WORDS)}" for _ in range(some.randrange(4))]


def has_keyboard(hand, output):
    """Whether keys still come to who clicks into the window."""
    before = last_told(output)[0]
    for _ in range(8):
        hand.stdin.write("key Escape\nmousemove 400 590\nclick 1\nkey Shift_L\n")
        hand.stdin.flush()
        time.sleep(1.5)
        if last_told(output)[0] > before:
            return True
    return False


def lives(shown, output):
    """Whether the page says so within half a minute, or has ended."""
    before = output.read_text().count("alive")
    for _ in range(300):
        time.sleep(0.1)
        if shown.poll() is not None or output.read_text().count("alive") > before:
            return True
    return False


def a_round(some, output):
    if some.randrange(5) == 0:
        return writes(some, output)
    x, y = some.randrange(800), some.randrange(600)
    where = f"mousemove {x} {y}"
    button = some.choice([1, 1, 1, 3])
    return some.choice([
        [where, f"click {button}"],
        [where, "click --repeat 2 --delay 20 1"],
        [where, "mousedown 1", f"mousemove {some.randrange(800)} {some.randrange(600)}", "mouseup 1"],
        [where, f"click {some.choice([4, 5])}"],
        [f"key {some.choice(KEYS)}"],
        [f"key {some.choice(KEYS)}", f"key {some.choice(KEYS)}"],
    ])


subprocess.run(["bash", "-c", f". setup/build {options.build} used_page"], cwd=project, check=True)
with tempfile.TemporaryDirectory() as folder:
    page = pathlib.Path(folder, "page.html")
    page.write_text(options.page.read_text().replace("<html", "<html window-state=maximized", 1) + MEDDLER % (options.seed + 1))
    manager = shutil.which("openbox") and subprocess.Popen(["openbox"], stderr=subprocess.DEVNULL)
    output = pathlib.Path(folder, "output")
    environment = os.environ | {"ASAN_OPTIONS": "detect_leaks=0", "MALLOC_PERTURB_": "165"}
    program = project / "build" / options.build / "bin/used_page"
    rounds_of_a_page = 1000
    some, rounds, ends = random.Random(options.seed), 0, 0
    # An X server that nobody uses forgets its keyboard. For letters that it hasn't when xdotool begins, that changes it each
    # time, and openbox, which then takes all its keys anew, has no time left to give them to a window.
    keeper = subprocess.Popen(["xdotool", "-"], stdin=subprocess.PIPE)
    time.sleep(0.5)
    subprocess.run(["setxkbmap", "us,ara"], check=True)
    hand = subprocess.Popen(["xdotool", "-"], stdin=subprocess.PIPE, text=True, stderr=subprocess.DEVNULL)
    hand.stdin.write("set_num_desktops 1\n")  # a wheel beside the window would show another one
    while rounds < options.rounds:
        with open(output, "w") as file:
            shown = subprocess.Popen([program, page], env=environment, stdout=file, stderr=file)
        time.sleep(3)
        while shown.poll() is None:
            for line in a_round(some, output):
                hand.stdin.write(line + "\n")
            hand.stdin.write("sleep 0.01\n")
            hand.stdin.flush()
            rounds += 1
            time.sleep(0.02)
            if rounds % rounds_of_a_page == 0 or rounds == options.rounds:
                break
        if not lives(shown, output):
            shown.kill()
            sys.exit(f"round {rounds}, seed {options.seed}: hangs")
        if shown.poll() not in (None, 0):
            print(*output.read_text().splitlines()[-60:], sep="\n")
            sys.exit(f"round {rounds}, seed {options.seed}: ended with {shown.returncode}")
        if shown.poll() is None and not has_keyboard(hand, output) and shown.poll() is None:
            sys.exit(f"round {rounds}, seed {options.seed}: has lost the keyboard")
        unlike = {line for line in output.read_text().splitlines() if line.startswith("unlike: ")}
        print(*unlike, sep="\n", end="\n" if unlike else "")
        ends += shown.poll() == 0  # somebody has closed the window
        shown.kill()
        shown.wait()
    hand.stdin.close()
    keeper.stdin.close()
    if manager:
        manager.terminate()
print(f"{rounds} rounds, and the window was closed {ends} times")

#!/usr/bin/python3
"""Uses the controls of a page as nobody would: random presses, drags and keys in a window, while scripts hide, fill and
change what is used. Says which round has ended or stopped the program; the same seed does the same again.

    xvfb-run -a benchmarks/fuzz/random_input.py [--rounds 10000] [--seed 1] [--build sanitize] [PAGE]

Needs xdotool, and a window manager if menus are to get the focus: openbox is started if it is there.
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

# Every 50 ms, one control changes. The page says now and then that it lives.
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
let steps = 0;
setInterval(() => {
  const all = document.querySelectorAll("input, select, button, textarea, widget, option, menu, li, popup, form");
  if (all.length) try { ways[any(ways.length)](all[any(all.length)]) } catch {}
  if (++steps %% 20 == 0) console.log("alive");
}, 50);
</script>
"""
KEYS = ["Tab", "shift+Tab", "Return", "Escape", "space", "Down", "Up", "Left", "Right", "Home", "End", "Prior", "Next",
        "alt+Down", "alt+F", "ctrl+a", "ctrl+c", "ctrl+v", "ctrl+x", "ctrl+z", "BackSpace", "Delete", "a", "5", "F10",
        # Words at a time, and Arabic beside English: xdotool finds the letter by its name.
        "ctrl+BackSpace", "ctrl+Delete", "ctrl+shift+Left", "ctrl+shift+Right", "shift+Home", "Arabic_beh", "Arabic_kaf"]


def lives(shown, output):
    """Whether the page says so within half a minute, or has ended."""
    before = output.read_text().count("alive")
    for _ in range(300):
        time.sleep(0.1)
        if shown.poll() is not None or output.read_text().count("alive") > before:
            return True
    return False


def a_round(some):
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


subprocess.run(["bash", "-c", f". setup/build {options.build} render_page"], cwd=project, check=True)
with tempfile.TemporaryDirectory() as folder:
    page = pathlib.Path(folder, "page.html")
    page.write_text(options.page.read_text().replace("<html", "<html window-state=maximized", 1) + MEDDLER % (options.seed + 1))
    manager = shutil.which("openbox") and subprocess.Popen(["openbox"], stderr=subprocess.DEVNULL)
    output = pathlib.Path(folder, "output")
    environment = os.environ | {"ASAN_OPTIONS": "detect_leaks=0", "MALLOC_PERTURB_": "165"}
    program = project / "build" / options.build / "bin/render_page"
    rounds_of_a_page = 1000
    some, rounds, ends = random.Random(options.seed), 0, 0
    hand = subprocess.Popen(["xdotool", "-"], stdin=subprocess.PIPE, text=True, stderr=subprocess.DEVNULL)
    hand.stdin.write("set_num_desktops 1\n")  # a wheel beside the window would show another one
    while rounds < options.rounds:
        with open(output, "w") as file:
            shown = subprocess.Popen([program, page, "--window"], env=environment, stdout=file, stderr=file)
        time.sleep(3)
        while shown.poll() is None:
            for line in a_round(some):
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
        ends += shown.poll() == 0  # somebody has closed the window
        shown.kill()
        shown.wait()
    hand.stdin.close()
    if manager:
        manager.terminate()
print(f"{rounds} rounds, and the window was closed {ends} times")

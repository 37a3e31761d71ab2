#!/usr/bin/python3 -B
"""Asks for the element at 20,000 places of the pages beside this file, here and in Chromium, and tells where they differ.

    compare.py [PAGE…]     BUILD=dev takes that build instead of the release build
"""
import collections, os, pathlib, re, subprocess, sys, tempfile

HERE = pathlib.Path(__file__).resolve().parent
PROGRAM = HERE.parents[2] / "build" / (os.environ.get("BUILD") or "release") / "bin/render_page"
WIDTH, HEIGHT, STEP = 640, 420, 9
ASK = f"""<script>
const all = [...document.querySelectorAll("body *")], found = [];
for (let y = 4; y < {HEIGHT}; y += {STEP})
  for (let x = 4; x < {WIDTH}; x += {STEP}) {{
    const e = document.elementFromPoint(x, y);
    found.push(all.includes(e) ? e.tagName + all.indexOf(e) : "page");
  }}
document.documentElement.setAttribute("data-found", "FOUND " + found.join(" ") + " END");
console.log("FOUND " + found.join(" ") + " END");
</script>"""
STYLE = """<!DOCTYPE html><meta charset="utf-8"><style>
html { font: 14px/20px "DejaVu Sans"; overflow: hidden } body { margin: 8px; width: 620px }
p, ul, h1, h2 { margin: 0 0 10px } code, sup, sub { font: inherit; vertical-align: baseline } dd { margin: 0; padding: 0 }
</style><body>"""


def ask(command):
    said = subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True, errors="replace").stdout
    found = re.search("FOUND (.*?) END", said)
    return found[1].split() if found else []


def show(name, page):
    chromium = ["chromium", "--headless", "--no-sandbox", "--disable-gpu", "--hide-scrollbars", "--window-size=900,900",
                "--dump-dom", page]
    ours, theirs = ask([PROGRAM, page, "--tree", "/dev/null", "--size", "900x900"]), ask(chromium)
    if len(ours) != len(theirs) or not ours:
        return print(f"{name}: {len(ours)} and {len(theirs)} answers")
    across = len(range(4, WIDTH, STEP))
    places = collections.defaultdict(list)
    for i, pair in enumerate(zip(ours, theirs)):
        if pair[0] != pair[1]:
            places[pair].append(f"{4 + i % across * STEP},{4 + i // across * STEP}")
    print(f"{name}: {sum(map(len, places.values()))} of {len(ours)} differ")
    for (own, other), where in sorted(places.items(), key=lambda item: -len(item[1])):
        print(f"    {own}, in Chromium {other}: {len(where)} places, as {' '.join(where[:3])}")


with tempfile.TemporaryDirectory() as folder:
    for source in sorted(HERE.glob("*.html")):
        if len(sys.argv) > 1 and source.stem not in sys.argv[1:]:
            continue
        page = pathlib.Path(folder) / source.name
        page.write_text(STYLE + source.read_text() + ASK)
        show(source.stem, str(page))

#!/usr/bin/python3
"""Draws every SVG file below some folders, and again with rsvg-convert, and lists those that differ.

    apt install adwaita-icon-theme librsvg2-bin python3-pil python3-numpy
    benchmarks/svg/icons.py /usr/share/icons/Adwaita [--renderer build/release/bin/render_page] [--sheet worst.png]

The difference is the mean over all pixels, in percent, after a little blur: edges may be smoothed in other ways.
The sheet shows the worst ones, ours on the left.
"""
import argparse, pathlib, subprocess, tempfile
from concurrent.futures import ThreadPoolExecutor
from urllib.parse import quote

import numpy
from PIL import Image, ImageFilter

SIZE, COLUMNS, ROWS = 64, 16, 16
TOLERATED = 1.0

options = argparse.ArgumentParser()
options.add_argument("folders", nargs="+")
options.add_argument("--renderer", default="build/dev/bin/render_page")
options.add_argument("--sheet")
options = options.parse_args()


def draw_ours(files, folder):
    """One page with a grid of pictures: a process for each would take longer than the drawing."""
    page = pathlib.Path(folder, "page.html")
    cells = "".join(f'<img src="file://{quote(str(f))}" style="position:absolute;width:{SIZE}px;height:{SIZE}px;'
                    f'left:{i % COLUMNS * SIZE}px;top:{i // COLUMNS * SIZE}px">' for i, f in enumerate(files))
    page.write_text(f'<html><body style="margin:0;position:relative">{cells}</body></html>')
    subprocess.run([options.renderer, page, page.with_suffix(".png"), "--size", f"{COLUMNS * SIZE}x{ROWS * SIZE}"],
                   check=True, stderr=subprocess.DEVNULL)
    sheet = Image.open(page.with_suffix(".png")).convert("RGB")
    for i, _ in enumerate(files):
        x, y = i % COLUMNS * SIZE, i // COLUMNS * SIZE
        yield sheet.crop((x, y, x + SIZE, y + SIZE))


def draw_theirs(file):
    picture = Image.new("RGB", (SIZE, SIZE), "white")
    drawn = subprocess.run(["rsvg-convert", "-a", "-w", str(SIZE), "-h", str(SIZE), "-b", "white", file],
                           capture_output=True)
    if drawn.returncode:
        return None
    with tempfile.TemporaryFile() as png:
        png.write(drawn.stdout)
        image = Image.open(png).convert("RGB")
    picture.paste(image, ((SIZE - image.width) // 2, (SIZE - image.height) // 2))
    return picture


def difference(a, b):
    a, b = (numpy.asarray(i.filter(ImageFilter.BoxBlur(1)), dtype=float) for i in (a, b))
    return abs(a - b).mean() / 2.55


files = sorted({f.resolve() for folder in options.folders for f in pathlib.Path(folder).rglob("*.svg") if f.is_file()})
results = []
with tempfile.TemporaryDirectory() as folder, ThreadPoolExecutor() as pool:
    for start in range(0, len(files), COLUMNS * ROWS):
        part = files[start:start + COLUMNS * ROWS]
        for file, ours, theirs in zip(part, draw_ours(part, folder), pool.map(draw_theirs, part)):
            if theirs:
                results.append((difference(ours, theirs), file, ours, theirs))

results.sort(key=lambda r: -r[0])
worst = [r for r in results if r[0] > TOLERATED]
for score, file, _, _ in worst:
    print(f"{score:6.2f} {file}")
print(f"{len(worst)} of {len(results)} differ by more than {TOLERATED} %")
if options.sheet:
    sheet = Image.new("RGB", (8 * (2 * SIZE + 8), 10 * (SIZE + 8)), "#888")
    for i, (_, _, ours, theirs) in enumerate(results[:80]):
        x, y = i % 8 * (2 * SIZE + 8), i // 8 * (SIZE + 8)
        sheet.paste(ours, (x, y))
        sheet.paste(theirs, (x + SIZE, y))
    sheet.save(options.sheet)

#!/usr/bin/python3 -B
"""Saves letters with random contents, and looks whether each file has all of its letter. See README.md.

    printed_letters.py [CHECKOUT] [--from 0] [-n 1000] [--jobs 2] [--build release]
"""
import argparse
import collections
import concurrent.futures
import http.server
import json
import os
import pathlib
import re
import subprocess
import sys
import tempfile
import threading
import time

HERE = pathlib.Path(__file__).resolve().parent
words = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
words.add_argument("checkout", nargs="?", type=pathlib.Path, default=os.environ.get("FENLOW", "."))
words.add_argument("--from", dest="first", type=int, default=0)
words.add_argument("-n", dest="count", type=int, default=1000)
words.add_argument("--jobs", type=int, default=2)
words.add_argument("--build", default="release")
asked = words.parse_args()
library = asked.checkout.resolve() / "build" / asked.build / "bin"
folder = pathlib.Path(tempfile.mkdtemp(prefix="letters-"))


class Late(http.server.BaseHTTPRequestHandler):
    """A moment later, a picture or a font."""

    def do_GET(self):
        time.sleep(0.03)
        is_font = "font" in self.path
        font = subprocess.run(["fc-match", "-f", "%{file}", "serif"], capture_output=True, text=True).stdout
        data = pathlib.Path(font).read_bytes() if is_font else \
            b'<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>'
        self.send_response(200)
        self.send_header("Content-Type", "font/ttf" if is_font else "image/svg+xml")
        self.send_header("Content-Length", str(len(data)))
        self.end_headers()
        self.wfile.write(data)

    def log_message(self, *_):
        pass


def make_letters(server, first, count):
    page = (HERE / "printed_letters.html").read_text()
    values = {"TEMPLATE": f"file://{HERE}/template.html", "LETTERS": f"file://{HERE}/letters.js", "SERVER": server,
              "FOLDER": str(folder), "FIRST": str(first), "COUNT": str(count)}
    for name, value in values.items(): page = re.sub(rf"\b{name}\b", value, page)
    path = folder / f"page-{first}.html"
    path.write_text(page)
    said = subprocess.run([folder / "host", path], capture_output=True, text=True, timeout=3600)
    return "" if said.returncode == 0 and said.stdout == "end\n" else \
        f"letters from {first} on: {said.stdout[-2000:]} (ended with {said.returncode})"


def words_on_paper(path):
    """Page, place and text of each word."""
    text = subprocess.run(["pdftotext", "-bbox", path, "-"], capture_output=True, text=True).stdout
    page, found = 0, []
    for line in text.split("\n"):
        page += "<page " in line
        word = re.search(r'xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)</word>', line)
        if word: found.append((page, *map(float, word.groups()[:4]), word[5]))
    return found


def pictures(path):
    """Of each page, a dot of a point: its width, and the dots, 0 for black."""
    data = subprocess.run(["pdftoppm", "-gray", "-r", "72", path], capture_output=True).stdout
    while data:
        kind, size, depth, rest = data.split(b"\n", 3)
        width, height = map(int, size.split())
        yield width, height, rest[:width * height]
        data = rest[width * height:]


def check(number):
    """What is wrong with it."""
    try:
        told = json.loads((folder / f"{number}.json").read_text())
    except OSError:
        return ["not made"]
    if told["answer"] is not True: return [f"savePDF: {told['answer']}"]
    path = folder / f"{number}.pdf"
    raw = re.sub(r"\s", "", subprocess.run(["pdftotext", "-raw", path, "-"], capture_output=True, text=True).stdout)
    places = collections.defaultdict(list)
    for page, left, top, right, bottom, word in words_on_paper(path): places[word].append((page, top, left, right, bottom))
    sheets = list(pictures(path))
    wrong = []
    if "Another" in raw: wrong.append("has another one's text")
    if len(sheets) != told["pages"]: wrong.append(f"has {len(sheets)} sheets, and the pager {told['pages']}")
    for line in told["head"]:
        if raw.count(line) != len(sheets): wrong.append(f"{line} stands on {raw.count(line)} of {len(sheets)} sheets")
    raw = re.sub("foot|head\\dx", "", raw)  # they stand in the middle of what goes on
    for flow in [["Dear"], *told["flows"], ["Yours"]]:
        before = (0, 0)
        for word in flow:
            if raw.count(word) != 1: wrong.append(f"{word} is there {raw.count(word)} times")
            if len(places[word]) != 1: continue  # broken into lines
            page, top, left, right, bottom = places[word][0]
            is_columns = "several columns" in told["chosen"]
            if (page, 0 if is_columns else top + 1) < before: wrong.append(f"{word} stands before the word before it")
            before = (page, 0 if is_columns else top)
            width, height, dots = sheets[page - 1]
            if right > width + 1 or bottom > height + 1:
                wrong.append(f"{word} lies beyond the sheet")
                continue
            rows = range(max(int(top), 0), min(int(bottom) + 1, height))
            if min(min(dots[y * width + int(left):y * width + int(right) + 1], default=255) for y in rows) > 200:
                wrong.append(f"{word} can't be seen")
    if not wrong:
        for suffix in "pdf", "json": (folder / f"{number}.{suffix}").unlink()
    return wrong and [f"{len(wrong)} faults, as: " + "; ".join(wrong[:4]) + f" ({', '.join(told['chosen'])})"]


subprocess.run(["cc", "-std=gnu11", "-I", asked.checkout / "engine/api", HERE / "printed_letters.c", "-L", library,
                f"-Wl,-rpath,{library}", "-lfenlow", "-o", folder / "host"], check=True)
server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Late)
threading.Thread(target=server.serve_forever, daemon=True).start()
address = f"http://127.0.0.1:{server.server_port}/"
piece = 50
with concurrent.futures.ThreadPoolExecutor(asked.jobs) as workers:
    end = asked.first + asked.count
    starts = range(asked.first, end, piece)
    ends = list(workers.map(lambda first: make_letters(address, first, min(piece, end - first)), starts))
    faults = [f"{number}: {fault}" for number, found in zip(range(asked.first, end), workers.map(check, range(asked.first, end)))
              for fault in found]
print("\n".join([*filter(None, ends), *faults, f"{asked.count} letters, {len(faults)} with faults, in {folder}"]))
sys.exit(bool(faults or any(ends)))

#!/usr/bin/env python3
"""Somebody reads mails hastily, and they change meanwhile (mail.html, reader.c): says which of them end the program, or hold
it up for half a minute.

    ninja -C build/dev fenlow && benchmarks/fuzz/hasty_reader/read.py FIRST LAST [STEPS] [BUILD]

FIRST and LAST are seeds. What one of them did: gdb --args build/hasty_reader/reader mail.html SEED STEPS
"""
import concurrent.futures, pathlib, subprocess, sys

here = pathlib.Path(__file__).resolve().parent
project = here.parents[2]
first, last = int(sys.argv[1]), int(sys.argv[2])
steps, build = (sys.argv[3:] + ["900", "dev"][len(sys.argv) - 3:])[:2]
library = project / "build" / build / "bin"
reader = project / "build/hasty_reader/reader"
reader.parent.mkdir(parents=True, exist_ok=True)
subprocess.run(["cc", here / "reader.c", "-I", project / "engine/api", "-L", library, f"-Wl,-rpath,{library}", "-lfenlow",
                "-o", reader], check=True)

def read(seed):
    try:
        done = subprocess.run([reader, here / "mail.html", str(seed), steps], capture_output=True, timeout=30)
        return done.returncode and f"ends with {done.returncode}: {done.stderr.decode(errors='replace')[-300:].strip()}"
    except subprocess.TimeoutExpired:
        return "takes too long"

with concurrent.futures.ThreadPoolExecutor(4) as readers:
    found = 0
    for seed, problem in zip(range(first, last + 1), readers.map(read, range(first, last + 1))):
        if problem:
            found += 1
            print(f"seed {seed} {problem}", flush=True)
print(f"{found} of {last - first + 1} mails ended badly")
sys.exit(found > 0)

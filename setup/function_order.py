#!/usr/bin/env python3
"""function_order.py PROGRAM ARGUMENT…: puts what the library calls while a program runs first in engine/function_order.txt.

The release build lays these functions side by side. With the library as it is built here, for instance:

    setup/function_order.py build/release/bin/picture_host examples/controls/index.html /tmp/out.png --size 1280x800

Needs valgrind. Names that the library no longer has are left out.
"""
import os
import pathlib
import re
import subprocess
import sys
import tempfile

root = pathlib.Path(__file__).parent.parent
function_names, order = root / "build/release/bin/libfenlow.so.debug", root / "engine/function_order.txt"


def called_functions(program):
    """In the order in which the program first calls them."""
    with tempfile.NamedTemporaryFile() as calls:
        tool = ["valgrind", "--tool=callgrind", "--demangle=no", f"--callgrind-out-file={calls.name}"]
        subprocess.run([*tool, *program], stderr=subprocess.DEVNULL, check=True)
        names = {}
        for number, name in re.findall(r"^c?fn=\((\d+)\) ([^\s']+)", calls.read().decode(), re.M):
            names.setdefault(int(number), name)
    return [names[number] for number in sorted(names)]


symbols = subprocess.run(["nm", function_names], capture_output=True, text=True, check=True).stdout
there = set(re.findall(r" [TtWw] (\S+)$", symbols, re.M))
title, *before = order.read_text().splitlines()
names = dict.fromkeys(name for name in called_functions(sys.argv[1:]) + before if name in there)
order.write_text("\n".join([title, *names]) + "\n")

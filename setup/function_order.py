#!/usr/bin/env python3
"""function_order.py PROGRAM ARGUMENT…: puts what the library calls while a program runs first in engine/function_order.txt,
and the functions that only their own file knows in engine/function_order.ld.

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
own_order = order.with_suffix(".ld")
own_end = ".llvm."


def lasting_part(name):
    """The linker calls functions that only their own file knows after the content of that."""
    start, end, _ = name.partition(own_end)
    return start + end


def called_functions(program):
    """In the order in which the program first calls them."""
    with tempfile.NamedTemporaryFile() as calls:
        tool = ["valgrind", "--tool=callgrind", "--demangle=no", f"--callgrind-out-file={calls.name}"]
        subprocess.run([*tool, *program], stderr=subprocess.DEVNULL, check=True)
        names = {}
        for number, name in re.findall(r"^c?fn=\((\d+)\) ([^\s']+)", calls.read().decode(), re.M):
            names.setdefault(int(number), lasting_part(name))
    return [names[number] for number in sorted(names)]


symbols = subprocess.run(["nm", function_names], capture_output=True, text=True, check=True).stdout
there = {lasting_part(name) for name in re.findall(r" [TtWw] (\S+)$", symbols, re.M)}
title, *before = order.read_text().splitlines()
before += re.findall(r"\(\.text\.(\S+)\*\)", own_order.read_text())
names = dict.fromkeys(name for name in called_functions(sys.argv[1:]) + before if name in there)
own = [name for name in names if name.endswith(own_end)]
order.write_text("\n".join([title, *(name for name in names if name not in own)]) + "\n")
sections = "".join(f"  *(.text.{name}*)\n" for name in own)
own_order.write_text(f"/* Written by setup/function_order.py */\nSECTIONS {{ .text.start : {{\n{sections}}} }} INSERT BEFORE .text;\n")

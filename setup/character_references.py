#!/usr/bin/env python3
"""Writes engine/dom/character_reference_table.h from the names that Python knows."""
import html.entities
import pathlib

names = {name[:-1]: text for name, text in html.entities.html5.items() if name.endswith(";")}
# Where HTML 4 differed, pages of this engine have always had its characters.
names |= {"lang": "\u2329", "rang": "\u232A", "hyphen": "\u00AD"}

lines = [""]
for name in sorted(names):
    entry = name + "".join(f" {ord(c):X}" for c in names[name]) + ";"
    if len(lines[-1]) + len(entry) > 112:
        lines.append("")
    lines[-1] += entry

path = pathlib.Path(__file__).parent.parent / "engine/dom/character_reference_table.h"
path.write_text(f"""// Written by setup/character_references.py: the names in byte order, each with its one or two characters.
#pragma once

#include <string_view>

namespace html {{

inline constexpr int character_reference_count = {len(names)};
inline constexpr std::string_view character_reference_table =
    """ + "\n    ".join(f'"{line}"' for line in lines) + """;

}  // namespace html
""")

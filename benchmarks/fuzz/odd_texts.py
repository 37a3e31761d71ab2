#!/usr/bin/env python3
"""Texts of letters that nobody writes together, in all looks that a text can have: each page of them is drawn.
usage: odd_texts.py RENDER_PAGE FIRST LAST

FIRST and LAST are seeds. Those that end badly are printed, and their pages stay in the temporary folder."""
import os, random, subprocess, sys, tempfile

PLAIN = [chr(c) for c in range(0x20, 0x7F) if chr(c) not in '<&"']
ODD = list('ffil שלוםאב١٢كتابسلام؛।हिन्दीकातरषที่漢字かなカ한글🐕👨👩') + [
    '\u200f', '\u200e', '\u200b', '\u200c', '\u200d', '\u2060', '\ufe0f', '\u00ad', '\ufffd', '\u2028', '\u0301',
    '\u0336', '\u20e3', '\u05b0', '\u05bc', '\ufb1d', '\u064b', '\u0651', '\u202a', '\u202b', '\u202c', '\u202d',
    '\u202e', '\u2066', '\u2067', '\u2069', '\u00a0', '\u3000', '\t', '\n', ' ', ' ', '\U0001f1e9', '\U000e0041',
    '\U000e007f', '\U00011fc0', '\u0600', '\u1100', '\u1161', '\u11a8', '\uf000', '\u0e33',
    '&#55557;', '&#56238;', '&#0;', '&#x10FFFF;']
LOOKS = {
    'text-align': 'justify center right start end'.split(), 'direction': ['rtl', 'ltr'],
    'width': ['0', '1px', '30px', '100px', '100px', '300px', 'max-content', 'min-content'],
    'white-space': 'pre nowrap pre-wrap pre-line'.split(), '-webkit-line-clamp': ['1', '2', '3'],
    'text-overflow': ['ellipsis'], 'overflow': ['hidden'], 'letter-spacing': ['2px', '-3px', '1e5px'],
    'word-spacing': ['9px', '-9px'], 'text-indent': ['30px', '-30px', '50%'], 'word-break': ['break-all'],
    'hyphens': ['auto'], 'text-decoration': ['underline wavy', 'line-through'],
    'text-transform': 'uppercase capitalize full-width'.split(), 'columns': ['2'], 'line-height': ['0', '3', '-1'],
    'display': ['inline-block', 'flex', 'table-cell', 'inline'], 'float': ['left'],
    'text-shadow': ['1px 1px 2px red'], 'unicode-bidi': 'bidi-override isolate plaintext'.split(),
    'font-size': ['0', '1px', '60px'],
    'font-family': ['Noto Sans Tamil Supplement', 'Noto Sans Limbu', 'Noto Sans Hebrew', 'monospace', 'serif', 'Arial'],
    'font-variant': ['small-caps'], 'vertical-align': ['super', '-9px'], 'tab-size': ['0', '3']}

def text(random):
    letters = random.choice([ODD, PLAIN + ODD])  # many faults need several odd ones side by side
    some = random.sample(letters, random.randint(1, 9))
    return ''.join(random.choice(some) for _ in range(random.randint(0, 40)))

def look(random):
    names = random.sample(sorted(LOOKS), random.randint(0, 6))
    return ';'.join(f'{name}:{random.choice(LOOKS[name])}' for name in names)

def block(random, depth=2):
    inner = text(random)
    for _ in range(random.randint(0, 2) if depth else 0):
        inner += block(random, depth - 1) + text(random)
    tag = random.choice(['p', 'div', 'span', 'b', 'td', 'li', 'pre', 'textarea', 'button', 'a href=x', 'htmlarea',
                         'img'])
    return f'<{tag} style="{look(random)}">{inner}</{tag.split()[0]}>'

def main(render, first, last):
    for seed in range(int(first), int(last) + 1):
        dice = random.Random(seed)
        page = ''.join(block(dice) for _ in range(60))
        path = os.path.join(tempfile.gettempdir(), f'odd_texts_{seed}.html')
        with open(path, 'w') as f: f.write(page)
        try: code = subprocess.run([render, path, path + '.png'], capture_output=True, timeout=120).returncode
        except subprocess.TimeoutExpired: code = 'no end'
        for left in [path + '.png'] + ([] if code else [path]):
            if os.path.exists(left): os.remove(left)
        if code: print(seed, code, path, flush=True)

main(*sys.argv[1:])

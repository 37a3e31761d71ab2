#!/usr/bin/python3 -B
"""Random pages are changed by scripts. Pages that fail are made as small as they still do.

    random_pages.py FIRST_SEED LAST_SEED [WITHOUT]     WITHOUT: a regular expression of declarations to leave out

The small ones go into files of cases, build/changed_pictures/seed-….cases.
"""
from cases import OUT, case, declarations, fault, page, run
import copy, dataclasses, html, json, random, re, sys

FIRST, LAST = int(sys.argv[1]), int(sys.argv[2])
WITHOUT = sys.argv[3] if len(sys.argv) > 3 else "^$"
POOL = [d for d in declarations() if not re.search(f"^transition|{WITHOUT}", d)]  # no time passes
WORDS = "one two three four Some words that are longer here and there a x".split()
# Of inline elements: most declarations mean nothing to them.
INLINE = """padding:2px 6px; padding:5px 0; padding-left:9px; border:1px solid blue; border-right:3px solid red; margin:0 4px;
background:#cdf; background:#fdb; border-radius:5px; position:relative; position:relative;top:3px; color:green;
text-decoration:underline; outline:1px solid orange; font-size:16px; line-height:22px; vertical-align:top;
opacity:0.6; pointer-events:none""".replace("\n", " ").split("; ")
# Under the mouse nothing moves: it might leave the element that it changes, and come back, for ever. Outlines belong to
# their elements, and so lie within them.
HOVERED = """color:red; background:#cdf; outline:2px solid green;outline-offset:-5px; text-decoration:underline; opacity:0.6;
border-color:red""".replace("\n", " ").split("; ")
CLASSES = "k0 k1 k2 k3".split()
MADE = ["'« '", "'*'", "''", "'long text here'", "attr(id)", "url(pic.png)", "'a' attr(id)", "open-quote", "none"]
EMPTY, STRICT = {"img", "input"}, {"table", "tr", "ul", "p", "button"}  # take no content, or not any
MOST_SHOWN = 12


@dataclasses.dataclass
class Element:
    tag: str
    children: list  # texts, too
    style: list
    attributes: str = ""
    id: int = 0
    classes: list = dataclasses.field(default_factory=list)

    def all(self, parent=None):
        yield self, parent
        for child in self.children:
            if isinstance(child, Element):
                yield from child.all(self)

    def find(self, id):
        return next(((e, parent) for e, parent in self.all() if e.id == id), (None, None))

    def __str__(self):
        style = f' style="{html.escape(";".join(self.style))}"' if self.style else ""
        names = f' class="{" ".join(self.classes)}"' if self.classes else ""
        start = f"<{self.tag} id=e{self.id}{names}{self.attributes}{style}>"
        return start if self.tag in EMPTY else f"{start}{''.join(map(str, self.children))}</{self.tag}>"


def make_text(r):
    return " ".join(r.choices(WORDS, k=r.randint(1, 7)))


def make_sheet(r):
    """What is generated beside texts, what the mouse changes, and how marks look."""
    def some():
        return ";".join(r.choices(POOL, k=r.choice([0, 1, 1, 2])) + r.choices(INLINE, k=r.choice([0, 1])))

    rules = []
    for name in CLASSES:
        rules.append(f".{name}::{r.choice(['before', 'after'])}{{content:{r.choice(MADE)};{some()}}}")
        rules.append(f".{name}{r.choice(['', ' > :first-child'])}{{{some()}}}")
        below = r.choice(["", "", " ." + r.choice(CLASSES), "::before", "::after"])
        rules.append(f".{name}:hover{below}{{{';'.join(r.sample(HOVERED, 2))}}}")
    return rules + [f"::mark(k){{{r.choice(INLINE)};color:var(--c)}}", f".k0{{--c:red}} .k1:hover{{--c:blue}}"]


def make_element(r, depth):
    made = make_plain_element(r, depth)
    made.classes = [name for name in CLASSES if r.random() < 0.15]
    if made.tag in ("span", "b"):
        made.style += r.choices(INLINE, k=r.choice([0, 1, 2]))
    if all(isinstance(child, str) for child in made.children) and made.tag not in EMPTY and r.random() < 0.15:
        made.classes.append("marked")
    return made


def make_plain_element(r, depth):
    def style(*counts):
        return r.choices(POOL, k=r.choice(counts))

    def some(tag, make):
        return [Element(tag, make(), style(0, 0, 1)) for _ in range(r.randint(1, 3))]

    def content():
        return [make_text(r) if r.random() < 0.7 else make_element(r, depth - 1)]

    own = style(0, 0, 1, 1, 2, 3)
    kind = r.choice(["text"] * 3 + ["img", "input", "button", "table", "ul", "span"] + ["div"] * 6)
    if kind == "text" or depth <= 0:
        return Element(r.choice(["div", "p", "span", "b"]), [make_text(r)], own)
    if kind in EMPTY:
        return Element(kind, [], own, " src=pic.png" if kind == "img" else " value=abc")
    if kind == "button":
        return Element(kind, [make_text(r)], own)
    if kind == "table":
        return Element(kind, some("tr", lambda: some("td", content)), own)
    if kind == "ul":
        return Element(kind, some("li", content), own)
    if kind == "span":
        return Element(kind, [make_text(r), *some("b", lambda: [make_text(r)]), make_text(r)], own)
    return Element(kind, [make_element(r, depth - 1) for _ in range(r.randint(1, 4))], own)


def make_series(seed):
    """A page with its rules, and its changes: (kind, id of the element or 0, value)."""
    r = random.Random(seed)
    rules = make_sheet(r)
    root = Element("div", [make_element(r, 3) for _ in range(r.randint(1, 4))], [])
    ids = 0
    for element, _ in root.all():
        element.id = ids = ids + 1
    end, changes = copy.deepcopy(root), []
    for _ in range(r.randint(1, 3)):
        element = r.choice([e for e, _ in end.all()])
        kind = r.choice(["style"] * 4 + ["class"] * 3 + ["mouse"] * 3 + ["remove", "text", "append", "size", "resolution"])
        if kind in ("text", "append") and element.tag in EMPTY | STRICT or kind == "remove" and element.id == 1:
            continue
        if kind == "style":
            value = [d for d in element.style if r.random() < 0.5] + r.choices(POOL, k=r.choice([0, 1, 1, 2]))
        elif kind == "append":
            value = make_element(r, 0)
            value.id = ids = ids + 1
        else:
            value = {"remove": None, "text": make_text(r), "size": f"{r.randint(150, 400)}x{r.randint(150, 400)}",
                     "resolution": r.choice([96, 120, 144, 192]), "class": r.choice(CLASSES),
                     "mouse": f"{r.randint(5, 310)} {r.randint(5, 200)}"}[kind]
        changes.append((kind, 0 if kind in ("size", "resolution", "mouse") else element.id, value))
        apply(end, changes[-1])
    return rules, root, changes


def apply(root, change):
    kind, id, value = change
    element, parent = root.find(id)
    if not element:
        return
    if kind == "style":
        element.style = value
    elif kind == "remove":
        parent.children.remove(element)
    elif kind == "text":
        element.children = [value]
    elif kind == "append":
        element.children.append(copy.deepcopy(value))
    elif kind == "class":
        element.classes = [name for name in element.classes if name != value] + [value] * (value not in element.classes)


def step(change):
    kind, id, value = change
    element = f'document.querySelector("#e{id}")'
    return {"style": lambda: f'{element}.setAttribute("style", {json.dumps(";".join(value))})',
            "remove": lambda: f"{element}.remove()",
            "text": lambda: f"{element}.textContent = {json.dumps(value)}; mark()",
            "append": lambda: f'{element}.insertAdjacentHTML("beforeend", {json.dumps(str(value))}); mark()',
            "class": lambda: f'{element}.classList.toggle("{value}")',
            "mouse": lambda: f"@@move {value}",
            }.get(kind, lambda: f"@@{kind} {value}")()


MARKING = """<script>function mark() { for (const e of document.querySelectorAll(".marked")) {
const text = e.firstChild; if (!text) continue; const range = new Range(); range.setStart(text, 0);
range.setEnd(text, text.length / 2 | 0); range.applyMark("k"); } } mark()</script>"""


def series_case(name, rules, root, changes):
    css = " ".join(["html{overflow:hidden}", *rules])
    end = copy.deepcopy(root)
    for change in changes:
        apply(end, change)
    return case(name, page(str(root) + MARKING, css), [step(c) for c in changes], page(str(end) + MARKING, css),
                "320x300 96")


def smaller(rules, root, changes):
    """The same with one thing less."""
    for i in range(len(rules)):
        yield rules[:i] + rules[i + 1:], root, changes
        first, _, rest = rules[i].partition("{")
        declarations = rest[:-1].split(";")
        for j in range(len(declarations) * (len(declarations) > 1 and "}" not in rest[:-1])):
            kept = ";".join(declarations[:j] + declarations[j + 1:])
            yield rules[:i] + [f"{first}{{{kept}}}"] + rules[i + 1:], root, changes
    yield from ((rules, *less) for less in smaller_page(root, changes))


def smaller_page(root, changes):
    for i, (kind, id, value) in enumerate(changes):
        yield root, changes[:i] + changes[i + 1:]
        if kind == "style":
            for j in range(len(value)):
                yield root, changes[:i] + [(kind, id, value[:j] + value[j + 1:])] + changes[i + 1:]
    changed = {id for _, id, _ in changes}
    for element, _ in root.all():
        def without(edit):
            tree = copy.deepcopy(root)
            edit(*tree.find(element.id))
            return tree

        if element.id != 1 and element.id not in changed:
            yield without(lambda e, parent: parent.children.remove(e)), changes
            if element.tag in ("div", "span"):  # its children take its place
                def dissolve(e, parent):
                    at = parent.children.index(e)
                    parent.children[at:at + 1] = e.children
                yield without(dissolve), changes
        for j in range(len(element.style)):
            yield without(lambda e, _: e.style.pop(j)), changes
        for j in range(len(element.classes)):
            yield without(lambda e, _: e.classes.pop(j)), changes
        for j, child in enumerate(element.children):
            if isinstance(child, str) and " " in child:
                yield without(lambda e, _: e.children.__setitem__(j, child.split()[0])), changes


def shrink(rules, root, changes, how):
    while True:
        tries = list(smaller(rules, root, changes))
        said = run([series_case(str(i), *t) for i, t in enumerate(tries)])
        failing = next((t for i, t in enumerate(tries) if str(i) in said and fault(said[str(i)]) == how), None)
        if not failing:
            return rules, root, changes
        rules, root, changes = failing


series = {str(seed): make_series(seed) for seed in range(FIRST, LAST + 1)}
faults = {seed: fault(line) for seed, line in run([series_case(seed, *s) for seed, s in series.items()]).items()}
faults = {seed: how for seed, how in faults.items() if how}
print(f"{len(faults)} of {len(series)} pages fail", flush=True)
for seed, how in sorted(faults.items(), key=lambda item: item[1] in ("part", "anew"))[:MOST_SHOWN]:
    rules, root, changes = shrink(*series[seed], how)
    (OUT / f"seed-{seed}.cases").write_text(series_case(seed, rules, root, changes))
    print(f"\nseed {seed} ({how}): {' '.join(rules)} {root}", *(step(c) for c in changes), sep="\n    ", flush=True)

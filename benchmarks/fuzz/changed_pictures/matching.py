#!/usr/bin/python3 -B
"""Elements come to match selectors, and no longer do, as scripts change the page.

    selectors.py [WORD…]     as in `matching.py :has`
"""
from cases import case, check, listed, page
import re

SELECTORS = listed("""
#b | .k | p.k.m | .k b | .k > b | .k + * | .k ~ p | #b .k | #b + .k | * + .k | :root.k p | body.k > div | :first-child |
:last-child | :only-child | :nth-child(2) | :nth-child(odd) | :nth-last-child(2) | p:first-of-type | p:last-of-type |
b:only-of-type | p:nth-of-type(2) | :nth-child(2 of .k) | p:empty | i:not(:empty) | p:not(.k) | :not(.k) > b |
:is(.k, #b) b | :where(.k) + p | p:has(b) | div:has(> .k) | p:has(+ .k) | p:not(:has(b)) | :has(:checked) > p | div:has(.k) b | :has(i) :has(.k) p |
[data-n] | [data-n="1"] | [data-n^="1"] > b | [title~="x"] | :checked | :checked + * | :checked ~ p b | :disabled |
:enabled + * | fieldset:disabled p | :read-only | input:empty | :link | a:not(:link) | :lang(de) | :lang(de) b |
[dir="rtl"] b | li:first-child:last-child | ul > li + li | p:first-child + p | .k::before | .k b::after |
:first-child::first-letter | .k::first-line | p:empty ~ * | [data-n] ~ p | p:has(b) ~ p | :nth-last-child(3) ~ p |
i:not(:empty) ~ p | :disabled ~ * | :lang(de) ~ p | :nth-child(2 of .k) ~ p b | p:has(~ :empty) | :has(~ [data-n]) | p:has(~ p:has(~ i:empty)) |
:has(~ :disabled) | :has(~ :checked ~ p) | p:has(~ :lang(de)) | :has(~ :rtl) | :nth-child(2 of :not(:empty)) |
:nth-last-child(2 of p:not(:empty)) | :nth-last-child(2 of :not([title])) | p:has(~ :nth-child(2 of :not([data-n])))""")

BODY = """<div id=a><p id=p class=k>one <b>b</b></p><p id=q>two words</p><i id=i></i><p id=r>three <b>c</b></p></div>
<fieldset id=f><input id=c type=checkbox><b>d</b> <p>four <b>e</b></p><input id=n value=x></fieldset>
<ul id=u><li>five</li></ul><a id=l>link</a>"""
# With the elements above by their ids.
CHANGES = [f"{e}.classList.toggle('k')" for e in (*"apqiru", "document.body", "document.documentElement")] + listed("""
q.className = 'k m' | p.id = 'b' | a.id = 'b' | q.setAttribute('data-n', 1) | a.setAttribute('data-n', 12) |
r.setAttribute('title', 'y x') | p.remove() | q.remove() | r.remove() | i.remove() | q.textContent = '' |
i.textContent = 'text' | p.querySelector('b').remove() | a.insertBefore(make(), p) | a.insertBefore(make(), r) |
a.append(make()) | a.insertBefore(r, p) | a.append(p) | p.append('more') | q.innerHTML = '<b>b</b>' | c.checked = true |
c.setAttribute('checked', '') | n.value = '' | n.setAttribute('readonly', '') | f.setAttribute('disabled', '') |
n.setAttribute('disabled', '') | l.setAttribute('href', 'x') | a.setAttribute('lang', 'de') |
r.setAttribute('dir', 'rtl') | u.append(u.firstElementChild.cloneNode(true)) | u.firstElementChild.remove()""")
TOOLS = """const [a, p, q, i, r, f, c, n, u, l] = [..."apqirfcnul"].map(id => document.getElementById(id));
function make() { const e = document.createElement("p"); e.innerHTML = "new <b>n</b>"; return e; }""".replace("\n", " ")


def cases():
    for selector in SELECTORS:
        content = 'content:"+";' if re.search("::(before|after)", selector) else ""
        css = f"fieldset{{border:0;padding:0}} {selector}{{{content}color:red;background:tan;letter-spacing:2px}}"
        for change in CHANGES:
            script = f"{{ {TOOLS} {change} }}"
            yield case(f"{selector} | {change}", page(BODY + "<script></script>", css), [script],
                       page(f"{BODY}<script>{script}</script>", css), "260x320 96")


check(list(cases()))

"""What the makers of cases share: pages, declarations, and the run of the cases.

JOBS in the environment says how much runs at once. BUILD=dev takes that build instead of the release build: it is
linked sooner, checks assertions, and is slower.
"""
import collections, functools, html, os, pathlib, re, shutil, struct, subprocess, sys, tempfile, zlib
from concurrent.futures import ThreadPoolExecutor

PROJECT = pathlib.Path(__file__).resolve().parents[3]
OUT = PROJECT / "build/changed_pictures"
BUILD = os.environ.get("BUILD") or "release"
JOBS = int(os.environ.get("JOBS") or os.cpu_count())
T = 'document.querySelector("#t")'  # what changes in most cases


def listed(text, separator=" | "):
    return " ".join(text.split()).split(separator)


MORE_DECLARATIONS = listed("""
width:120px; width:50%; width:auto; width:*; width:min-content; width:max-content; height:40px; height:50%;
height:100%; height:*; min-width:90px; max-width:70px; min-height:30px; max-height:25px; margin:5px; margin:0 auto;
margin:-4px 3px; margin-left:10px; margin-top:12px; margin-bottom:-5px; margin:*; padding:6px; padding:0 10px 4px;
padding-left:10%; border:2px solid red; border-left:5px double blue; border-top:1px dashed green; border-radius:8px;
border-width:0 3px; border-style:solid; box-sizing:border-box; display:none; display:inline; display:inline-block;
display:block; display:flex; display:inline-flex; display:grid; display:contents; display:table; display:table-cell;
display:table-row; display:list-item; flow:horizontal; flow:vertical; flow:horizontal-wrap; flow:vertical-wrap;
flow:stack; flow:waterfall; flow:grid(1 2, 3 3); flow:text; flow:default; float:left; float:right; clear:both;
position:relative; position:absolute; left:10px; top:5px; right:4px; bottom:0; inset:3px; z-index:2; z-index:-1;
overflow:hidden; overflow:auto; overflow:scroll; overflow-x:auto; overflow:visible; font-size:18px; font-size:0.8em;
font-weight:bold; font-style:italic; font-family:serif; line-height:2; line-height:20px; letter-spacing:2px;
word-spacing:5px; text-align:center; text-align:right; text-align:justify; text-indent:15px; text-transform:uppercase;
white-space:nowrap; white-space:pre-wrap; word-break:break-all; text-overflow:ellipsis; vertical-align:middle;
vertical-align:top; vertical-align:bottom; color:red; color:#080; background:yellow;
background:linear-gradient(red,blue); background:url(pic.png); background-size:cover; background-repeat:repeat;
background-color:#cdf; background-position:center; opacity:0.5; visibility:hidden; visibility:visible; outline:2px
solid blue; outline-offset:3px; box-shadow:3px 3px 4px gray; box-shadow:inset 0 0 5px red; flex:1; flex-grow:2;
flex-wrap:wrap; flex-direction:column; flex-direction:row-reverse; align-items:center; align-items:flex-end;
align-self:end; gap:5px; gap:2px 8px; grid-template-columns:1fr 2fr; grid-template-columns:40px auto;
grid-template-rows:30px auto; grid-column:2; grid-column:span 2; grid-row:2; place-items:center; direction:rtl;
list-style-type:square; list-style-type:lower-roman; list-style-position:inside; border-collapse:collapse;
border-spacing:6px; table-layout:fixed; columns:2; column-rule:1px solid red; column-span:all; aspect-ratio:2;
object-fit:contain; cursor:pointer; horizontal-align:center; text-wrap:nowrap; tab-size:2; hyphens:none; quotes:none;
counter-increment:a 2; line-clamp:2; isolation:isolate;
foreground:url(pic.png) no-repeat; foreground-position:center; font-variant-caps:small-caps; text-fill-color:purple;
size:30px 40px; hit-margin:3px; accent-color:red; width:2*; height:auto; width:fit-content; width:100%; margin-left:*;
margin:auto; padding:5%; max-width:50%; max-width:none; min-width:max-content; max-height:20px; overflow-y:scroll;
overflow-x:hidden; clear:left; position:fixed; position:sticky; opacity:0; flow:grid(1 1,2 3); flex:0 0 60px;
align-self:flex-end; align-self:center; justify-self:end; vertical-align:sub; border:5px solid red; border:none;
border-radius:10px; font:20px serif; font-size:150%; font-size:2em; line-height:200%; text-indent:2em;
white-space:pre; background:url(pic.png) repeat; background:red; cursor:move; aspect-ratio:3; object-fit:cover;
transform:rotate(10deg); transform:scale(1.5); filter:blur(2px); z-index:5;
margin-top:-10px; margin-left:-10px; inset:10px; top:10px; gap:10px; justify-content:space-between;
justify-content:center; justify-content:flex-end; grid-template-columns:1fr 1fr 1fr; grid-template-columns:auto;
grid-column:1 / span 2; border-spacing:8px; list-style:none; size:40px 30px; content-vertical-align:middle;
content-horizontal-align:center; resize:both; line-clamp:1""", "; ")


def declarations():
    """Those of the project's tests of properties, and more."""
    known = (PROJECT / "tests/css/property_values.txt").read_text().split("\n")
    return [line for line in known if ":" in line and line[0] != " "] + MORE_DECLARATIONS


def page(body, css=""):
    return f"<html><head><style>body{{margin:4px;font:12px Arial}} {css}</style></head><body>{body}</body></html>"


def with_attribute(markup, name, value=""):
    """Element "t" gets the attribute, or another value of it."""
    def change(tag):
        others = re.sub(rf' {re.escape(name)}=("[^"]*"|[^\s>]+)', "", tag[0])
        return others.replace("id=t", f'id=t {name}="{html.escape(value)}"')

    return re.sub(r'\bid=t\b("[^"]*"|[^">])*', change, markup, count=1)


def case(name, before, steps, after="", view="260x200 96", address=OUT.as_uri() + "/case.html"):
    """A page, the steps that change it (scripts, or lines for the program), and the page that it must look like then."""
    lines = [f"@@case {name}", f"@@view {view} {address}", "@@page", before]
    lines += [step if step.startswith("@@") else f"@@script {step}" for step in steps]
    return "\n".join(lines + (["@@anew", after] if after else [])) + "\n"


@functools.cache
def program():
    """Builds it before it is first used."""
    subprocess.run(["bash", "-c", f". setup/build {BUILD} changed_pictures"], cwd=PROJECT, check=True)
    return PROJECT / "build" / BUILD / "bin/changed_pictures"


def run(cases, pictures=False):
    """What the program says of each case, by the case's name."""
    folder = OUT / "pictures"
    if pictures:
        shutil.rmtree(folder, ignore_errors=True)  # those of the last run
    folder.mkdir(parents=True, exist_ok=True)
    write_files()
    command = program()

    def run_some(first):
        with tempfile.NamedTemporaryFile("w", dir=OUT, suffix=".cases") as file:
            file.writelines(cases[first::JOBS])
            file.flush()
            return subprocess.run([command, file.name] + [folder] * pictures, stdout=subprocess.PIPE, text=True,
                                  errors="replace").stdout

    with ThreadPoolExecutor(JOBS) as pool:
        lines = "".join(pool.map(run_some, range(min(JOBS, len(cases))))).split("\n")
    said = {line.split("\t")[1]: line for line in lines if "\t" in line}
    names = (c.split("\n", 1)[0].removeprefix("@@case ") for c in cases)
    return {name: said[name] for name in names if name in said}


def fault(line):
    """"crashes", "hangs", "part" (not painted again), "anew" (not like the page loaded anew), or "" for some pixels."""
    kind, _, *rest = line.split("\t")
    if kind not in ("same", "DIFFERS"):
        return kind.lower()
    return next((word for word in ("part", "anew") if int(re.search(rf"\t{word} (\d+)", line)[1]) > 3), "")


def check(cases):
    """Prints what fails, and where. Words of the command line choose the cases whose names contain them all; only then
    the pictures of those that fail are kept."""
    words = sys.argv[1:]
    chosen = [c for c in cases if all(word in c.split("\n", 1)[0] for word in words)]
    found = collections.defaultdict(list)
    for name, line in run(chosen, bool(words)).items():
        if how := fault(line):
            what, where = name.split(" | ", 1)
            found[what].append(f"{where} ({how})")
    for what, places in sorted(found.items(), key=lambda item: -len(item[1])):
        print(f"{len(places):4} {what}: {', '.join(places)}"[:200])
    print(f"{sum(map(len, found.values()))} of {len(chosen)} cases fail")


def write_files():
    """What the pages of the cases refer to."""
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    for name, width, height in ("pic.png", 20, 16), ("big.png", 60, 40):
        rows = b"".join(b"\0" + b"".join(bytes((x * 4, y * 6, 128)) for x in range(width)) for y in range(height))
        header = struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0)
        (OUT / name).write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(rows)) +
                                 chunk(b"IEND", b""))
    (OUT / "in.html").write_text("<p>framed page</p>")

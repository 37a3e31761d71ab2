#!/usr/bin/python3
"""A screen reader asks and does all that it can in mails that change meanwhile, also while they are told of it. Says which of
them end the program.

    xvfb-run -a dbus-run-session benchmarks/fuzz/hasty_reader/screen_reader.py FIRST LAST [BUILD]

FIRST and LAST are seeds. It needs the packages at-spi2-core, python3-gi and gir1.2-atspi-2.0.
"""
import pathlib, random, subprocess, sys, tempfile, time, warnings
import gi
gi.require_version("Atspi", "2.0")
from gi.repository import Atspi, GLib

here = pathlib.Path(__file__).resolve().parent
warnings.simplefilter("ignore", DeprecationWarning)
first, last = int(sys.argv[1]), int(sys.argv[2])
program = here.parents[2] / "build" / (sys.argv[3] if len(sys.argv) > 3 else "dev") / "bin/render_page"
seconds = 12  # for each mail

# Besides what mail.html does, listeners change the mail in the middle of what the reader has asked for.
CHANGES = """
let is_changing = false;
const meet = () => {
  if (is_changing || any(3)) return;
  is_changing = true;
  change(any(1e6));
  is_changing = false;
};
setInterval(() => {
  if (any(12)) return any(2) && change(any(1e6));
  write(any(1e6));
  for (const name of words("scroll focusin focusout change input statechange click selectionchange contentchange sizechange"))
    frame.frame.document.on("~" + name, meet);
}, 40);
</script></body>"""


def any_place():
    return random.choice([-1, 0, 1, 3, 20, 9999])


def requests(o):
    text, written, value = o.get_text_iface(), o.get_editable_text_iface(), o.get_value_iface()
    action, component, table = o.get_action_iface(), o.get_component_iface(), o.get_table_iface()
    selection, links, here, there = o.get_selection_iface(), o.get_hypertext_iface(), any_place(), any_place()
    yield lambda: (o.get_name(), o.get_description(), o.get_attributes(), o.get_relation_set(), o.get_index_in_parent())
    if text:
        yield lambda: Atspi.Text.set_caret_offset(text, here)
        yield lambda: Atspi.Text.add_selection(text, here, there)
        yield lambda: Atspi.Text.get_string_at_offset(text, here, Atspi.TextGranularity.LINE)
        yield lambda: Atspi.Text.get_range_extents(text, here, there, Atspi.CoordType.WINDOW)
        yield lambda: Atspi.Text.get_attribute_run(text, here, True)
    if written:
        yield lambda: Atspi.EditableText.set_text_contents(written, random.choice(["", "12", "2024-01-02", "a\nb"]))
        yield lambda: Atspi.EditableText.insert_text(written, here, "xy", 2)
        yield lambda: Atspi.EditableText.delete_text(written, here, there)
    if action:
        yield lambda: [Atspi.Action.do_action(action, i) for i in range(Atspi.Action.get_n_actions(action))]
    if component:
        yield lambda: Atspi.Component.grab_focus(component)
        yield lambda: Atspi.Component.scroll_to(component, Atspi.ScrollType.ANYWHERE)
        yield lambda: Atspi.Component.get_accessible_at_point(component, 300, 200, Atspi.CoordType.WINDOW)
    if value:
        yield lambda: Atspi.Value.set_current_value(value, here)
    if selection:
        yield lambda: Atspi.Selection.select_child(selection, here)
    if table:
        yield lambda: (Atspi.Table.get_accessible_at(table, here, there), Atspi.Table.get_column_header(table, here))
    if links:
        yield lambda: Atspi.Hypertext.get_link_index(links, here)


def read(o, end):
    """Whatever isn't there any more answers with an error."""
    if not o or time.time() > end:
        return
    try:
        all_requests = list(requests(o))
        for ask in random.sample(all_requests, min(4, len(all_requests))):
            try:
                ask()
            except GLib.Error:
                pass
        count = max(0, o.get_child_count())
        for i in random.sample(range(count), min(count, 5)):
            read(o.get_child_at_index(i), end)
    except GLib.Error:
        pass


for name in ["IsEnabled", "ScreenReaderEnabled"]:
    subprocess.run(["gdbus", "call", "--session", "--dest", "org.a11y.Bus", "--object-path", "/org/a11y/bus", "--method",
                    "org.freedesktop.DBus.Properties.Set", "org.a11y.Status", name, "<true>"], stdout=subprocess.DEVNULL)
Atspi.init()
Atspi.set_timeout(1500, 2000)
found = 0
for seed in range(first, last + 1):
    random.seed(seed)
    with tempfile.NamedTemporaryFile("w", suffix=".html") as page:
        mail = (here / "mail.html").read_text().replace("let state = 1;", f"let state = {seed};")
        page.write(mail.replace("</script></body>", CHANGES))
        page.flush()
        shown = subprocess.Popen([program, page.name, "--window"], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        end = time.time() + seconds
        while time.time() < end and shown.poll() is None:
            desktop = Atspi.get_desktop(0)
            for i in range(desktop.get_child_count()):
                read(desktop.get_child_at_index(i), end)
            time.sleep(0.05)
        if (shown.poll() or 0) < 0:
            found += 1
            print(f"seed {seed} ends with {shown.returncode}", flush=True)
        shown.kill()
        shown.wait()
print(f"{found} of {last - first + 1} mails ended badly")
sys.exit(found > 0)

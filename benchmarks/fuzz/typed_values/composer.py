#!/usr/bin/python3
"""An input method as typed_values.py needs it: speaks as ibus on a bus of its own, whose address it prints, and composes
all letters, digits and signs as they are. Any other key ends the word, and the application gets it, too.
"""
import subprocess
import sys

from gi.repository import Gio, GLib

INTERFACES = """<node>
  <interface name="org.freedesktop.IBus">
    <method name="CreateInputContext"><arg type="s" direction="in"/><arg type="o" direction="out"/></method>
  </interface>
  <interface name="org.freedesktop.IBus.InputContext">
    <method name="ProcessKeyEvent">
      <arg type="u" direction="in"/><arg type="u" direction="in"/><arg type="u" direction="in"/><arg type="b" direction="out"/>
    </method>
    <method name="SetCursorLocation">
      <arg type="i" direction="in"/><arg type="i" direction="in"/><arg type="i" direction="in"/><arg type="i" direction="in"/>
    </method>
    <method name="SetCapabilities"><arg type="u" direction="in"/></method>
    <method name="FocusIn"/><method name="FocusOut"/><method name="Reset"/>
    <signal name="CommitText"><arg type="v"/></signal>
    <signal name="UpdatePreeditText"><arg type="v"/><arg type="u"/><arg type="b"/></signal>
  </interface>
</node>"""
RELEASED, WITH_COMMAND, BACKSPACE, MODIFIERS = 1 << 30, 0b1100, 0xFF08, range(0xFFE1, 0xFFEF)  # ctrl and alt
CONTEXT = "/org/freedesktop/IBus/InputContext_1"

daemon = subprocess.Popen(["dbus-daemon", "--session", "--nofork", "--print-address"], stdout=subprocess.PIPE, text=True)
address = daemon.stdout.readline().strip()
flags = Gio.DBusConnectionFlags
bus = Gio.DBusConnection.new_for_address_sync(
    address, flags.AUTHENTICATION_CLIENT | flags.MESSAGE_BUS_CONNECTION, None, None)
word = ""


def tell(signal, text, *more):
    look = GLib.Variant("(sa{sv}av)", ("IBusAttrList", {}, []))
    record = GLib.Variant("(sa{sv}sv)", ("IBusText", {}, text, look))
    arguments = GLib.Variant("(v" + ("ub" if more else "") + ")", (record, *more))
    bus.emit_signal(None, CONTEXT, "org.freedesktop.IBus.InputContext", signal, arguments)


def show(text):
    global word
    word = text
    tell("UpdatePreeditText", word, len(word), bool(word))


def press(symbol, modifiers):
    if modifiers & RELEASED or symbol in MODIFIERS:
        return False
    if ord(" ") < symbol < 127 and not modifiers & WITH_COMMAND:
        show(word + chr(symbol))
        return True
    if not word:
        return False
    if symbol == BACKSPACE:
        show(word[:-1])
        return True
    tell("CommitText", word)
    show("")
    return False


def answer(_bus, _sender, _path, _interface, method, arguments, call):
    global word
    if method == "CreateInputContext":
        call.return_value(GLib.Variant("(o)", (CONTEXT,)))
    elif method == "ProcessKeyEvent":
        symbol, _code, modifiers = arguments.unpack()
        call.return_value(GLib.Variant("(b)", (press(symbol, modifiers),)))
    else:
        if method == "Reset":
            word = ""
        call.return_value(None)


for path, interface in zip(("/org/freedesktop/IBus", CONTEXT), Gio.DBusNodeInfo.new_for_xml(INTERFACES).interfaces):
    bus.register_object(path, interface, answer, None, None)
Gio.bus_own_name_on_connection(bus, "org.freedesktop.IBus", Gio.BusNameOwnerFlags.NONE, None, None)
print(address, flush=True)
try:
    GLib.MainLoop().run()
finally:
    daemon.terminate()

"""drop_file.py PATH X Y: drags a file from outside onto the window at this place, and drops it.

It speaks XDND itself, as a file manager does, without a pointer that moves.
"""

import pathlib
import sys

from Xlib import X, Xatom, display
from Xlib.protocol import event

path, x, y = sys.argv[1], int(sys.argv[2]), int(sys.argv[3])
screen = display.Display()
root = screen.screen().root
atom = screen.get_atom
source = root.create_window(0, 0, 1, 1, 0, X.CopyFromParent)
source.set_selection_owner(atom("XdndSelection"), X.CurrentTime)


def target_at(window):
    """The innermost window there that takes drops."""
    found = None
    for child in window.query_tree().children:
        box, attributes = child.get_geometry(), child.get_attributes()
        place = root.translate_coords(child, 0, 0)
        left, top = place.x, place.y
        if attributes.map_state != X.IsViewable or not (
                left <= x < left + box.width and top <= y < top + box.height):
            continue
        if child.get_full_property(atom("XdndAware"), X.AnyPropertyType):
            found = child
        found = target_at(child) or found
    return found


def send(kind, *data):
    words = [source.id, *data] + [0] * (4 - len(data))
    target.send_event(event.ClientMessage(window=target, client_type=atom(kind), data=(32, words)))
    screen.flush()


target = target_at(root)
assert target, "no window takes drops there"
send("XdndEnter", 5 << 24, atom("text/uri-list"))
send("XdndPosition", 0, x << 16 | y, X.CurrentTime, atom("XdndActionCopy"))
while True:
    happened = screen.next_event()
    if happened.type == X.SelectionRequest:
        happened.requestor.change_property(happened.property, happened.target, 8,
                                           pathlib.Path(path).resolve().as_uri().encode() + b"\r\n")
        happened.requestor.send_event(event.SelectionNotify(
            time=happened.time, requestor=happened.requestor, selection=happened.selection,
            target=happened.target, property=happened.property))
        screen.flush()
    elif happened.type == X.ClientMessage:
        if happened.client_type == atom("XdndStatus"):
            assert happened.data[1][1] & 1, "the window refuses the file"
            send("XdndDrop", 0, X.CurrentTime)
        elif happened.client_type == atom("XdndFinished"):
            break

#!/usr/bin/python3
"""make_picture.py: makes docs/window.png anew, the README's picture of the window, from a sample."""

import pathlib
import shutil
import struct
import sys
import time
import zlib

root = pathlib.Path(__file__).resolve().parent.parent
sys.path.insert(0, str(root / "tests/desktop"))
from desktop import Desktop, Reader, restart_on_own_bus

restart_on_own_bus()

from Xlib import X
from Xlib.display import Display


def chunk(kind, data):
    return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))


def save_picture(x, y, width, height, file):
    pixels = Display().screen().root.get_image(x, y, width, height, X.ZPixmap, 0xFFFFFFFF).data
    rows = bytearray()
    for start in range(0, len(pixels), 4 * width):
        row = pixels[start:start + 4 * width]
        rgb = bytearray(3 * width)
        rgb[0::3], rgb[1::3], rgb[2::3] = row[2::4], row[1::4], row[0::4]
        rows += b"\0" + rgb
    header = struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0)
    file.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) +
                     chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b""))


with Desktop() as desktop:
    document = shutil.copy(root / "assets/samples/annual-report.pdf", desktop.folder)
    desktop.start(root / "build/release/bin/kelvo-pdf", document)
    reader = Reader("Kelvo PDF")
    window = reader.wait_for("frame")
    desktop.move((1279, 799))  # no button shall look pressed
    time.sleep(5)  # pages and their small pictures are drawn
    save_picture(*reader.resting_bounds(window), root / "docs/window.png")

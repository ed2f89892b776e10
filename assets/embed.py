#!/usr/bin/env python3
"""embed.py OUTPUT FOLDER...: writes the files of these folders of assets/ as a C++ table, sorted by path."""
import os
import sys

ROOT = os.path.dirname(os.path.abspath(__file__))


def literal(data):
    lines = []
    for start in range(0, len(data), 4000):
        text = "".join(
            chr(byte) if 32 <= byte < 127 and byte not in b'"\\?' else f"\\{byte:03o}"
            for byte in data[start:start + 4000])
        lines.append(f'"{text}"')
    return "\n".join(lines) or '""'


files = sorted(
    os.path.relpath(os.path.join(folder, name), ROOT)
    for top in sys.argv[2:] for folder, _, names in os.walk(os.path.join(ROOT, top)) for name in names)
with open(sys.argv[1], "w") as output:
    output.write('#include "framework/embedded_assets.h"\n\nnamespace framework {\n\n'
                 "static const EmbeddedAsset files[] = {\n")
    for path in files:
        with open(os.path.join(ROOT, path), "rb") as file:
            data = file.read()
        output.write(f'{{"{path}", {{{literal(data)}, {len(data)}}}}},\n')
    output.write("};\nstd::span<const EmbeddedAsset> embedded_assets() { return files; }\n\n"
                 "}  // namespace framework\n")

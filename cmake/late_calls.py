#!/usr/bin/env python3
"""late_calls.py OUT LIBRARY...: assembler text that has each function of these shared libraries.

The first call of one loads its library and finds the real function; src/platform/late_calls.cpp
does that. Later calls jump there. Nothing here needs the linker's work when a program starts.
"""

import os
import re
import subprocess
import sys

FUNCTION = """\
.globl {name}
.hidden {name}
.type {name}, @function
{name}: movq kelvo_late_functions+{place}(%rip), %r11
testq %r11, %r11
je 1f
jmpq *%r11
1: movl ${index}, %r11d
jmp find_function
.size {name}, . - {name}
"""

# The arguments of the call that is under way stay as they are; %al counts those in %xmm.
FIND = """\
.text
find_function: pushq %rbp
movq %rsp, %rbp
{save}
subq $128, %rsp
{save_wide}
movl %r11d, %edi
callq kelvo_find_late_function
movq %rax, %r11
{restore_wide}
addq $128, %rsp
{restore}
popq %rbp
jmpq *%r11
"""
REGISTERS = ["rax", "rdi", "rsi", "rdx", "rcx", "r8", "r9", "r10"]


def output_of(*command):
    return subprocess.run(command, check=True, capture_output=True, text=True).stdout


def package_of(library):
    # Debian's older libraries are known by their place before /usr was merged.
    places = [library, os.path.realpath(library), os.path.realpath(library).removeprefix("/usr")]
    found = subprocess.run(["dpkg-query", "-S", *places], capture_output=True, text=True).stdout
    names = [line.split(":")[0] for line in found.splitlines()]
    return next((name for name in names if not name.endswith("-dev")), os.path.basename(library))


def functions_of(library):
    for line in output_of("nm", "-D", "--defined-only", library).splitlines():
        _, kind, name = line.split()
        name = name.split("@")[0]
        is_ours = name.startswith("_Z") and kind == "W"  # a template that every program has
        if kind in "TWi" and name not in ("_init", "_fini") and not is_ours:
            yield name


def main(target, libraries):
    text = FIND.format(
        save="\n".join(f"pushq %{it}" for it in REGISTERS),
        restore="\n".join(f"popq %{it}" for it in reversed(REGISTERS)),
        save_wide="\n".join(f"movups %xmm{i}, {16 * i}(%rsp)" for i in range(8)),
        restore_wide="\n".join(f"movups {16 * i}(%rsp), %xmm{i}" for i in range(8)))
    names, files, seen = [], [], set()
    for library in libraries:
        file = re.search(r"SONAME.*\[(.*)\]", output_of("readelf", "-d", os.path.realpath(library)))[1]
        new = [name for name in functions_of(library) if name not in seen]
        seen.update(new)
        names += new
        files.append((file, package_of(library), len(names)))
    text += "".join(FUNCTION.format(name=name, index=i, place=8 * i) for i, name in enumerate(names))
    text += f".hidden kelvo_late_functions\n.comm kelvo_late_functions, {8 * len(names)}, 8\n"
    # Texts one after another: a table of addresses would have to be set right at each start.
    text += '.section .rodata\n.globl kelvo_late_names\n.hidden kelvo_late_names\nkelvo_late_names:\n'
    text += "".join(f'.asciz "{file} {package} {end}"\n' for file, package, end in files) + '.asciz ""\n'
    text += "".join(f'.asciz "{name}"\n' for name in names)
    text += '.section .note.GNU-stack, "", @progbits\n'
    with open(target, "w") as out:
        out.write(text)


main(sys.argv[1], sys.argv[2:])

#!/usr/bin/env python3
"""Kills a program that edits, saves and copies at random moments, and looks at what is left: every
file whole, nothing lost that was said to be written, nothing left lying about.

    kill_test.py build/release/bin/pdf-probe [TIMES]
"""
import pathlib
import random
import shutil
import subprocess
import sys
import tempfile
import time

probe, times = sys.argv[1], int(sys.argv[2]) if len(sys.argv) > 2 else 30
sample = pathlib.Path(__file__).parents[1] / "files" / "one-page.pdf"


def marks(file):
    """How many the file holds; it must open."""
    result = subprocess.run([probe, "marks", file], capture_output=True, text=True, timeout=60)
    assert result.returncode == 0, f"{file.name} is damaged: {result.stderr}"
    return len(result.stdout.splitlines())


def kill_once(folder, life):
    """Answers how many marks were said to be saved."""
    file, copy = folder / "letter.pdf", folder / "recovery.pdf"
    shutil.copyfile(sample, file)
    before = marks(file)
    worker = subprocess.Popen([probe, "work", file, copy], stdout=subprocess.PIPE, text=True)
    time.sleep(life)
    assert worker.poll() is None, "it ended by itself"
    worker.kill()
    promised = {"saved": 0, "copied": 0}
    for line in worker.communicate()[0].splitlines():
        what, count = line.split()
        promised[what] = int(count)
    assert marks(file) - before >= promised["saved"], "a save is lost"
    if promised["copied"] > 0 or copy.exists():
        assert marks(copy) - before >= promised["copied"], "a recovery copy is lost"
    for target in file, copy:  # the next save tidies up
        subprocess.run([probe, "rotate", file, "1", target], check=True, timeout=60)
    left = {path.name for path in folder.iterdir()} - {file.name, copy.name}
    assert not left, f"left behind: {left}"
    return promised["saved"]


seed = random.randrange(1 << 32)
random.seed(seed)
saved = 0
try:
    for _ in range(times):
        with tempfile.TemporaryDirectory() as folder:
            saved += kill_once(pathlib.Path(folder), random.uniform(0.05, 0.5))
except AssertionError as error:
    sys.exit(f"{error} (seed {seed})")
assert saved > 0 or times < 10, "no save got through"
print(f"killed {times} times, {saved} marks saved")

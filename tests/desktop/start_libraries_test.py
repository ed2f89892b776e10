"""start_libraries_test.py PROGRAM LIBRARY...: fails when PROGRAM cannot start without other libraries than
these. Each one makes every start slower."""

import re
import subprocess
import sys

program, *allowed = sys.argv[1:]
listing = subprocess.run(["readelf", "-d", program], check=True, capture_output=True, text=True).stdout
needed = re.findall(r"NEEDED.*\[lib([\w+-]+)\.so", listing)
others = [library for library in needed if library not in allowed]
if not needed or others:
    sys.exit(f"{program} needs {', '.join(others) or 'nothing?'} from the start. If only rare tasks call these "
             "libraries, put them on the list in cmake/LateCalls.cmake.")

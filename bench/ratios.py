"""Prints a benchmark program's JSON results, each "<what>/ours" beside its "<what>/reference"."""
import json
import re
import sys

nanoseconds = {"ns": 1, "us": 1e3, "ms": 1e6, "s": 1e9}
pairs = {}
with open(sys.argv[1]) as file:
    for run in json.load(file)["benchmarks"]:
        if run.get("error_occurred"):
            sys.exit(f"bench: {run['name']}: {run['error_message']}")
        run["time"] = run["real_time"] * nanoseconds[run["time_unit"]]
        # Behind the side stand the library's own additions, such as "/real_time".
        what, side = re.match(r"(.*?)(?:/(ours|reference).*)?$", run["name"]).groups()
        pairs.setdefault(what, {})[side or "ours"] = run

for what, sides in pairs.items():
    ours, reference = sides["ours"], sides.get("reference")
    line = f"{what:60} {ours['time']:12.0f} ns"
    if reference:
        line += f", reference {reference['time']:12.0f} ns: {ours['time'] / reference['time']:.2f} times"
    print(line + (f" ({ours['label']})" if ours.get("label") else ""))

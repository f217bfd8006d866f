#!/usr/bin/env python3
"""Looks for what the engine can't take, and keeps a case of each fault.

    fuzz/fuzz.py MODE SECONDS [JOBS]    other cases each time
    fuzz/fuzz.py MODE FIRST-LAST        the cases that are made from these numbers
    fuzz/fuzz.py again CASE             plays a kept case and shows its log
    fuzz/fuzz.py smaller CASE           leaves out of a case's calls what its fault doesn't need

The modes:
    calls       games whose events call whatever scripts can use
    edits       projects made by such calls: do they load, and stay the same when they are saved again?
    events      calls, from inside of every event, of what hears of events: does any never end?
    long        a game in which one of everything comes and goes: is there ever more of something?
    packages    damaged packages
    projects    damaged projects, played and saved
    saves       what makers do to a project while the disk fails: is anything lost?
    twice       games with such calls, played twice: are they the same to the last bit?

"./test" builds what they need, and tries a few cases of each. FUZZ_BUILD names another folder than
build-asan.
"""
import itertools
import os
import re
import shutil
import sys
import tempfile
import time
from concurrent.futures import ThreadPoolExecutor

from cases import CALLS, MODES, make_world, read, repeat_calls
from player import Ended, Fault, Player

NOBODY = 65534


def give_up_rights():
    """A script can do all that its player may."""
    if os.getuid() == 0:
        os.setgroups([])
        os.setgid(NOBODY)
        os.setuid(NOBODY)


def fault_in(mode, folder, player):
    try:
        MODES[mode].check(folder, player)
    except Ended:
        pass
    except Fault as fault:
        return str(fault)


class Search:
    """Several players that take one case after another."""

    def __init__(self, mode, program, world):
        self.mode, self.program, self.world = mode, program, world
        self.tries, self.faults = 0, set()

    def run(self, seeds, end, jobs):
        with ThreadPoolExecutor(jobs) as pool:
            list(pool.map(lambda _: self.look(seeds, end), range(jobs)))

    def look(self, seeds, end):
        with tempfile.TemporaryDirectory() as work, Player(self.program, work) as player:
            for seed in itertools.takewhile(lambda _: time.time() < end, seeds):
                folder = f"{work}/{seed}/try"
                MODES[self.mode].make(folder, self.world, seed)
                fault = fault_in(self.mode, folder, player)
                self.tries += 1
                if fault and fault not in self.faults:
                    self.faults.add(fault)
                    self.keep(seed, folder)
                    print(fault, player.trace(), sep="\n", flush=True)
                shutil.rmtree(f"{work}/{seed}")

    def keep(self, seed, played):
        case = f"{tempfile.mkdtemp(prefix=f'fuzz-{self.mode}-')}/{seed}"
        MODES[self.mode].make(case, self.world, seed)
        if os.path.exists(played + CALLS):
            repeat_calls(case, read(played + CALLS))
        print(f"\nfuzz/fuzz.py again {case}\nfuzz/fuzz.py {self.mode} {seed}-{seed}")
        if os.path.exists(case + CALLS):
            print(f"fuzz/fuzz.py smaller {case}")


def search(mode, which, jobs, program):
    first, _, last = which.partition("-")
    seeds, end = itertools.count(int(time.time())), time.time() + int(first)
    if last:
        seeds, end = iter(range(int(first), int(last) + 1)), float("inf")
    with tempfile.TemporaryDirectory() as world:
        with Player(program, world) as player:
            make_world(world, player)
        found = Search(mode, program, world)
        found.run(seeds, end, jobs)
    print(f"{found.tries} tries, {len(found.faults)} faults")
    return len(found.faults)


def play_again(case, player, calls=None):
    """Gives its fault."""
    with tempfile.TemporaryDirectory() as work:
        folder = shutil.copytree(case, work + "/try", copy_function=shutil.copyfile)
        for path, _, _ in os.walk(folder):
            os.chmod(path, 0o755)  # the case may be write-protected
        if calls:
            repeat_calls(folder, calls)
        return fault_in(re.search(r"fuzz-(\w+)-", case)[1], folder, player)


def make_smaller(case, player):
    """Leaves out lines, first many at a time, as long as the fault stays."""
    calls = read(case + CALLS).splitlines(keepends=True)
    fault = play_again(case, player)
    size = len(calls) // 2 if fault else 0
    while size:
        at = 0
        while at < len(calls):
            fewer = calls[:at] + calls[at + size:]
            if play_again(case, player, "".join(fewer)) == fault:
                calls = fewer
            else:
                at += size
        size //= 2
    print(fault, "".join(calls), sep="\n")


def main(what="", which="", jobs="3"):
    if not which or what not in (*MODES, "again", "smaller"):
        return __doc__
    os.chdir(os.path.dirname(os.path.dirname(os.path.abspath(__file__))))
    program = os.path.relpath(os.environ.get("FUZZ_BUILD", "build-asan")) + "/fuzz-player"
    if not os.path.exists(program):
        return f"{program} isn't there. ./test builds it."
    give_up_rights()
    if what in MODES:
        return search(what, which, int(jobs), program)
    with tempfile.TemporaryDirectory() as work, Player(program, work) as player:
        if what == "smaller":
            make_smaller(which, player)
        else:
            print(play_again(which, player) or "No fault.", player.output(), sep="\n")


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))

"""What is tried. Each mode makes a project from a seed, and then sees whether the engine can take it."""
import glob
import os
import random
import re
import shutil
from typing import Callable, NamedTuple

import mutate
from player import Fault, without_numbers

PROJECT = "/Untitled.tvb"
SETTINGS = PROJECT + "/.conf"
CALLS = PROJECT + "/calls.txt"
EVENTS = """Start Stop Load Unload Create Destroy Draw Display Update Play Pause Resume Add Remove Contact Hit
Enter Leave State Trigger Actuator Begin End Collide Overlap Overlay Proximity Ignore""".split()
PASSING = re.compile(r"revision=\d+|-(?=0\.0+\b)")
DEEDS = "layout shape picture scene compile rename folder shards sounds grid copy remove".split()


def read(path):
    with open(path, "rb") as file:
        return file.read().decode("latin-1")


def write(path, text, mode="wb"):
    with open(path, mode) as file:
        file.write(text.encode("latin-1"))


def append(path, text):
    write(path, text, "ab")


def read_lua(name):
    return read(f"fuzz/{name}.lua")


def files_of(folder):
    """Without the counts of savings, and the signs of zeros, which Lua takes for one number."""
    paths = filter(os.path.isfile, glob.glob(folder + PROJECT + "/**/*", recursive=True, include_hidden=True))
    return {path[len(folder):]: PASSING.sub("", read(path)) for path in paths}


def make_world(folder, player):
    """What the modes start from: the zoo, a project with a record of every kind, and packages. Beside the zoo
    stands what look.lua has found in it."""
    zoo = folder + "/zoo"
    os.makedirs(zoo + PROJECT)
    write(zoo + SETTINGS, read_lua("zoo"))
    player.do("debug", zoo, 0)
    settings = read(zoo + SETTINGS)
    if "startup_scene=1\n" not in settings:
        raise Fault("zoo.lua fails: " + player.output())
    append(zoo + SETTINGS, read_lua("look"))
    player.do("debug", zoo, 0)
    write(zoo + SETTINGS, settings)
    if "The zoo is whole." not in player.output():
        raise Fault("zoo.lua makes too little: " + player.output())

    shutil.copytree(zoo, folder + "/compiled")
    append(folder + "/compiled" + SETTINGS, "Lib.precompile=true\n")
    player.do("save", folder + "/compiled")
    for project in ["demo", *projects()]:
        shutil.copytree(project, f"{folder}/packages/{os.path.basename(project)}")
        player.do("pack", f"{folder}/packages/{os.path.basename(project)}")


def projects():
    return sorted(os.path.dirname(path) for path in glob.glob("tests/projects/*" + PROJECT))


def add_script(folder, uid, code):
    """The App's events run it."""
    write(f"{folder}{PROJECT}/heard@{uid}.scr",
          f'local scr=Script.New("heard")\nStream.SetData(scr.source,[==[\n{code}]==],0)\nscr:Build()\n')
    append(folder + SETTINGS, f'local thr=App.handler:AddThread("heard@{uid}")\n'
          f"thr:SetScript(Lib:GetScript({uid}))\nthr.enabled=true\n")


def on_events(call):
    return "".join(f"function On{event}() {call.replace('{}', event)} end\n" for event in EVENTS)


def add_calls(folder, seed, *options):
    options = "".join(f"{option}=true\n" for option in options)
    append(folder + SETTINGS, f"seed={seed}\n{options}{read(folder + '/places.lua')}{read_lua('calls')}")


def make_calls(folder, world, seed, *options):
    """A game whose events call whatever scripts can use."""
    shutil.copytree(world + "/zoo", folder)
    add_calls(folder, seed, *options)
    add_script(folder, 900, on_events('act("{}",this,event)'))


def play_calls(folder, player):
    player.do("debug", folder, 60)


def repeat_calls(folder, calls):
    """Instead of random ones."""
    write(folder + SETTINGS, re.sub(r"(?m)^seed=.*", "seed=false", read(folder + SETTINGS)))
    write(folder + CALLS, calls)


def make_exact_calls(folder, world, seed):
    make_calls(folder, world, seed, "exact")


def play_twice(folder, player):
    """Pictures, places and results have to be the same to the last bit, whatever memory held before."""
    played = []
    for player.filling in (0xBE, 0x11):
        copy = f"{folder}-{player.filling}"
        shutil.copytree(folder, copy)
        player.stop()  # a fresh process numbers OpenGL's objects anew
        result = player.do("debug", copy, 40)
        played.append([*read(copy + CALLS).split("\n"), result])
    for before, first, second in zip(["", *played[0]], *played):
        if first != second:
            raise Fault(f"differs the second time: {without_numbers(before)}")


def make_edits(folder, world, seed):
    """A project is made at random, and saved."""
    shutil.copytree(world + "/zoo", folder)
    add_calls(folder, seed, "making")


def make_changes(folder, world, seed):
    """Files that were damaged, or written by somebody who knows little."""
    r = random.Random(seed)
    zoo, compiled = world + "/zoo", world + "/compiled"
    shutil.copytree(r.choice([zoo, zoo, compiled, "demo", *projects()]), folder)
    mutate.change_project(folder + PROJECT, r)


def make_saves(folder, world, seed):
    """A maker's deeds take turns, and of each the calls that change files."""
    shutil.copytree(world + "/zoo", folder)
    write(folder + "/work.lua", f'deed="{DEEDS[seed % len(DEEDS)]}"\n' + read_lua("saves"))
    number = seed // len(DEEDS)
    write(folder + "/disk", f"{number * 7919} {('fail', 'full', 'kill')[number % 3]}")


def assets_in(folder):
    """The files of each asset, by its uid."""
    assets = {}
    for path, content in files_of(folder).items():
        uid = re.search(r"[@/](\d+)\.\w+$", path)
        if uid:
            assets.setdefault(uid[1], {})[path] = content
    return assets


def load_again(folder, player):
    """Gives what is wrong with the project."""
    player.do("load", folder)
    return set(player.output().splitlines())


def save_badly(folder, player):
    """An asset's files are the old or the new ones then, and the result tells of no more than there is."""
    number, way = read(folder + "/disk").split()
    whole = shutil.copytree(folder, folder + "-whole")
    before = assets_in(whole)
    calls = int(player.do("work", whole, 0, way), 16)
    after = assets_in(whole)
    usual = load_again(whole, player)
    try:
        player.do("work", folder, int(number) % calls + 1, way)
    except Fault:
        if way != "kill":
            raise
    said_true = "gave true" in player.output()
    problems = load_again(folder, player) - usual  # the next opening ends what was interrupted
    if problems:
        raise Fault(f"{way}: {without_numbers(min(problems))}")
    now = assets_in(folder)
    if any(uid in now and now[uid] not in (files, after.get(uid)) for uid, files in before.items()):
        raise Fault(f"{way}: old and new files of one asset")
    if said_true and len(now) != len(after):  # copies get other uids every time
        raise Fault(f"{way}: not all is saved, but the result is true")


def play_and_save(folder, player):
    player.do("debug", folder, 4)
    player.do("save", folder)
    player.do("load", folder)


def save_again(folder, player):
    """What was saved has to load, and to stay the same."""
    player.do("debug", folder, 0)
    saved = []
    for _ in range(3):  # every save turns round the members of groups
        player.do("save", folder)
        saved.append(files_of(folder))
    for file in saved[2]:
        if saved[2][file] != saved[0].get(file):
            raise Fault("another save changes a " + file.split(".")[-1])


def make_packages(folder, world, seed):
    r = random.Random(seed)
    os.makedirs(folder)
    packages = [read(path).encode("latin-1") for path in sorted(glob.glob(f"{world}/packages/*{PROJECT}"))]
    for number in range(300):
        package = mutate.change_package(r.choice(packages), r)
        write(f"{folder}/{number}.tvb", package.decode("latin-1"))


def read_packages(folder, player):
    player.do("read", folder)


def make_raising(folder, world, seed):
    """A call from inside of each event of what is called."""
    shutil.copytree(world + "/zoo", folder)
    calls = read(world + "/zoo/raising.txt").splitlines()
    place, call = calls[seed % len(calls)].split("\t")
    add_script(folder, 900, on_events(call))
    add_script(folder, 901, "S={} function OnUpdate() if S.done then return end S.done=true\n"
               f"local thr={place}.handler:AddThread('x')\n"
               "thr:SetScript(Lib:GetScript(900)) thr.enabled=true end\n")


def play_events(folder, player):
    player.do("play", folder, 8)
    if "C stack overflow" in player.output():
        raise Fault("a call raises the event that it is called from: " + player.output()[:200])


def make_long(folder, world, seed):
    """One of everything comes and goes."""
    shutil.copytree(world + "/zoo", folder)
    add_script(folder, 900, read_lua("long"))


def play_long(folder, player):
    """There may not be ever more of anything."""
    player.do("count", folder, 400)
    lines = re.findall("^count (.*)", player.output(), re.M)
    counts = [dict(re.findall(r"(\w+)=(\d+)", line)) for line in lines]
    for name, count in counts[5].items():
        if name != "frame" and int(counts[9][name]) > int(count) * 1.1:
            raise Fault(f"ever more {name}")


class Mode(NamedTuple):
    make: Callable  # (folder, world, seed): the folder isn't there yet
    check: Callable  # (folder, player): raises a Fault


MODES = {
    "calls": Mode(make_calls, play_calls),
    "edits": Mode(make_edits, save_again),
    "events": Mode(make_raising, play_events),
    "long": Mode(make_long, play_long),
    "packages": Mode(make_packages, read_packages),
    "projects": Mode(make_changes, play_and_save),
    "saves": Mode(make_saves, save_badly),
    "twice": Mode(make_exact_calls, play_twice),
}

"""Changes files a little: texts by their parts, data and code by their bytes."""
import glob
import os
import re

NUMBERS = """0 1 -1 2 3 255 256 65535 65536 2147483647 -2147483648 4294967295 1e10 1e38 1e300 (0/0) (1/0) 0.5
1e-40""".split()
TEXTS = ['""', '"x"', '"x@5"', '"@"', '"../x"', '("x"):rep(300)', '"a\\0b"', "nil", "5"]
BYTES = [0, 1, 127, 128, 255]
WORDS = [0, 1, 2, 3, 7, 0xFFFF, 0x10000, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7FC00000, 0x7F800000,
         0x1401, 0x1908, 0x83F0]  # sizes, floats that are no numbers, OpenGL's formats
ESCAPED = re.compile(r"(?:\\\d{3}){8,}")  # data in a text: of maps, films, curves and zones


def ogg_checksum(page):
    value = 0
    for byte in page:
        value ^= byte << 24
        for _ in range(8):
            value = (value << 1 ^ (0x104C11DB7 if value >> 31 else 0)) & 0xFFFFFFFF
    return value


def mend_ogg(data):
    """Damaged pages of sounds and films aren't looked into, so they get checksums that fit."""
    for place in re.finditer(b"OggS", bytes(data)):
        at = place.start()
        if at + 27 > len(data):
            continue
        count = data[at + 26]
        end = at + 27 + count + sum(data[at + 27:at + 27 + count])
        data[at + 22:at + 26] = bytes(4)
        data[at + 22:at + 26] = ogg_checksum(data[at:end]).to_bytes(4, "little")
    return data


def change_bytes(data, r, start=0, size=None):
    data = bytearray(data)
    size = size or len(data) - start
    for _ in range(r.choice([1, 1, 2, 5])):
        at = r.randrange(max(size, 1))
        if r.random() < 0.4:
            data[start + at:start + at + 1] = bytes([r.choice([*BYTES, r.randrange(256)])])
        else:
            at -= at % 4
            data[start + at:start + at + 4] = r.choice(WORDS).to_bytes(4, "little")[:size - at]
    return mend_ogg(data)


def replace_one(pattern, text, r, change):
    places = list(re.finditer(pattern, text))
    if not places:
        return text
    place = r.choice(places)
    return text[:place.start()] + change(place[0]) + text[place.end():]


def change_escaped(text, r):
    data = change_bytes([int(number) & 255 for number in text.split("\\")[1:]], r)
    if r.random() < 0.2:
        data = data[:r.randrange(len(data))]
    return "".join(f"\\{byte:03}" for byte in data)


def change_lines(text, others, r):
    lines = text.split("\n")
    i, j = r.randrange(len(lines)), r.randrange(len(lines))
    way = r.randrange(4)
    if way == 0:
        lines.pop(i)
    elif way == 1:
        lines[i], lines[j] = lines[j], lines[i]
    else:
        lines.insert(i, lines[j] if way == 2 else r.choice(r.choice(others).split("\n")))
    return "\n".join(lines)


def change_text(text, others, r):
    if r.random() < 0.4 and ESCAPED.search(text):
        return replace_one(ESCAPED, text, r, lambda data: change_escaped(data, r))
    for _ in range(r.choice([1, 1, 2, 4])):
        way = r.randrange(10)
        if way < 4:
            text = replace_one(r"(?<![\w.])-?\d+\.?\d*", text, r, lambda _: r.choice(NUMBERS))
        elif way == 4:
            text = replace_one(r'"[^"\n]*"', text, r, lambda _: r.choice(TEXTS))
        elif way == 5:
            names = re.findall(r"[A-Za-z_]\w+", text) or ["x"]
            text = text.replace(r.choice(names), r.choice(names), r.choice([1, -1]))
        else:
            text = change_lines(text, others, r)
    return text


def data_in(chunk):
    """Where a compiled file holds data, as (start, size): the longer texts among its constants."""
    found, end = [], 0
    for place in re.finditer(b"\x04", chunk):
        at, size = place.end() + 4, int.from_bytes(chunk[place.end():place.end() + 4], "little")
        if place.start() < end or not 4 < size <= len(chunk) - at or chunk[at + size - 1]:
            continue
        if size > 20:
            found.append((at, size - 1))
        end = at + size
    return found


def change_chunk(chunk, r):
    """The code or what it works with. The first 12 bytes tell what the file is."""
    places = data_in(chunk)
    start, size = r.choice(places) if places and r.random() < 0.7 else (12, len(chunk) - 12)
    return change_bytes(chunk, r, start, size)


def pick_file(files, r):
    """Kinds of which there are many don't come more often."""
    kind = r.choice(sorted({os.path.splitext(file)[1] for file in files}))
    return r.choice([file for file in files if os.path.splitext(file)[1] == kind])


def change_project(folder, r):
    names = glob.glob(folder + "/**/*", recursive=True) + [folder + "/.conf"]
    files = {}
    for name in sorted(filter(os.path.isfile, names)):
        with open(name, "rb") as file:
            files[name] = file.read()
    texts = [data.decode("latin-1") for data in files.values() if not data.startswith(b"\x1bLua")]
    for _ in range(r.choice([1, 1, 2, 3])):
        name = pick_file(list(files), r)
        data = files[name]
        if r.random() < 0.06:
            data = r.choice([b"", data[:r.randrange(len(data) + 1)], r.choice(list(files.values()))])
        elif data.startswith(b"\x1bLua"):
            data = change_chunk(data, r)
        else:
            data = change_text(data.decode("latin-1"), texts, r).encode("latin-1")
        with open(name, "wb") as file:
            file.write(data)


def change_package(data, r):
    """Its sizes and counts as often as all the rest; where they lie, see objs/lib/tuvo_package.h."""
    sizes, at = [12], 32
    while at + 136 <= len(data):
        sizes += [at + 128, at + 132]
        at += 136 + int.from_bytes(data[at + 128:at + 132], "little")
    data = change_bytes(data, r, r.choice(sizes), 4) if r.random() < 0.5 else change_bytes(data, r)
    return data[:r.randrange(len(data))] if r.random() < 0.05 else data

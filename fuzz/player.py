"""The engine in a process of its own, and what its log says of faults."""
import os
import re
import subprocess

# Lua ends a game whose script fails. Bullet, Lua and the C++ library count on the memory that they ask for.
HARMLESS = re.compile(r"PANIC|rss limit|AddressSanitizer:? (allocator|requested)|failed to allocate 0x")
FAULT = re.compile(r"ERROR: AddressSanitizer:? ([\w-]+)|runtime error: (.*)|: (Assertion .*)")
FRAME = re.compile(r"#\d+ 0x\w+ in (.+?) \S*(?:objs|wrap)/")
ASAN_OPTIONS = """intercept_tls_get_addr=0 allocator_may_return_null=1 max_allocation_size_mb=500
hard_rss_limit_mb=2500 detect_leaks=0 handle_segv=2 handle_sigfpe=2 handle_sigill=2 handle_abort=2
max_malloc_fill_size=1000000 malloc_fill_byte=""".split()


class Fault(Exception):
    """What was found, in a line that is the same whenever it is found."""


class Ended(Exception):
    """The player's end, as it has to be."""


def without_numbers(text):
    return re.sub(r"0x\w+|-?\d[\d.e+]*", "N", text)


def name_fault(log):
    """What it is, and the engine's functions that it happened in."""
    fault = FAULT.search(log)
    if not fault:
        return "ended without a word"
    functions = [re.sub(r"[(<].*", "", name) for name in FRAME.findall(log, fault.start())]
    return f"{without_numbers(next(filter(None, fault.groups())))[:90]} in {' < '.join(functions[:3])}"


class Player:
    """Does one thing after another, and is started again when one has ended it."""

    def __init__(self, program, folder):
        self.program = program
        self.log = open(folder + "/log", "w+", errors="replace")
        self.process = None
        self.filling = 0xBE  # of memory that nobody has written to

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.stop()
        self.log.close()

    def start(self):
        environment = dict(os.environ, ALSOFT_DRIVERS="none", HOME="/nowhere",
                           UBSAN_OPTIONS="print_stacktrace=1",
                           ASAN_OPTIONS=":".join(ASAN_OPTIONS) + str(self.filling))
        environment.pop("DISPLAY", None)  # it has its own
        self.process = subprocess.Popen([self.program], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                        stderr=self.log, text=True, env=environment)

    def stop(self):
        if self.process:
            self.process.communicate()
            self.process = None

    def do(self, *words):
        """Gives the player's answer. What ended it is raised, and told by its log."""
        if not self.process:
            self.start()
        self.log.seek(0)
        self.log.truncate()
        try:
            print(*words, file=self.process.stdin, flush=True)
            answer = self.process.stdout.readline()
        except BrokenPipeError:
            answer = ""
        if answer:
            return answer.strip()
        self.stop()
        raise Ended if HARMLESS.search(self.output()) else Fault(name_fault(self.output()))

    def output(self):
        """Without the report of what there is to play with, and the addresses of scripts."""
        self.log.seek(0)
        return re.sub(r"(?s)^.*LUA_MODULES[^\n]*\n\n|\(0x[0-9a-f]+\) >> ", "", self.log.read())

    def trace(self):
        """The part of the output that tells most."""
        fault = FAULT.search(self.output())
        return self.output()[fault.start():][:3000] if fault else self.output()[-3000:]

// Saving and renaming while the process is killed or the disk is full: whoever opens the project next finds
// all of the old files or all of the new ones.
#include "tests/mesh_fixture.h"

#include <csignal>
#include <map>
#include <sched.h>
#include <sys/mount.h>
#include <sys/ptrace.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>

namespace fs = std::filesystem;

using Files = std::map<std::string, std::string>;

static Files files() {
    Files found;
    for (const fs::directory_entry &entry : fs::recursive_directory_iterator(".")) {
        if (entry.is_regular_file()) found[entry.path()] = TestFolder::read(entry.path());
    }
    return found;
}

// In a copy of this process. True when the work gave true.
static bool works_in_child(const std::function<bool()> &work) {
    pid_t child = fork();
    if (!child) _exit(work() ? 0 : 1);
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

static bool changes_files(uint64_t call) {
    static constexpr uint64_t kCalls[] = {SYS_openat, SYS_write,    SYS_writev, SYS_rename, SYS_mkdir,
                                          SYS_unlink, SYS_unlinkat, SYS_rmdir,  SYS_fsync,  SYS_syncfs};
    return std::ranges::find(kCalls, call) != std::end(kCalls);
}

// Does the work in a child that is killed before its given call that changes files. False when there were
// fewer.
static bool is_killed_before(int call, const std::function<void()> &work) {
    pid_t child = fork();
    if (!child) {
        ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
        raise(SIGSTOP);
        work();
        _exit(0);
    }
    int status;
    while (waitpid(child, &status, 0) == child && WIFSTOPPED(status)) {
        __ptrace_syscall_info info = {};
        ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
        ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof info, &info);
        bool is_entry = info.op == PTRACE_SYSCALL_INFO_ENTRY;
        if (is_entry && changes_files(info.entry.nr) && call-- == 0) kill(child, SIGKILL);
        ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
    }
    return WIFSIGNALED(status);
}

struct FileChangeTest : MeshTest {
    static void reopen() {
        LibClose();
        ASSERT_EQ(LibOpen(".", 0), kLibOpened) << lib->fault;
    }
};

TEST_F(FileChangeTest, AKillLeavesAllOldOrAllNewFiles) {
    run("build('shapes/tri@7', {0,0,0, 2,0,0, 0,2,0}, {0,1,2}) build('shapes/more@8', {0,0,0}, {0,0,0}) Lib:Save()");
    const Files before = files();
    const char *deeds[] = {
        "build('new/tri@9', {0,0,0}, {0,0,0}) for _,uid in ipairs{7,8} do "
        "Lib:GetMesh(uid).geometry:TransformPivot(Mat4:Translate(Mat4:Identity(),5,0,0),false) end Lib:Save()",
        "Lib:GetAsset(7,Asset.AssetType.kMesh).name='other/place/tri'",
        "Lib:RenameDir('shapes','models/all')",
        "Lib:RemoveAsset('shapes/tri',Asset.AssetType.kMesh)",
    };
    for (const char *deed : deeds) {
        auto begin = [&] {
            LibClose();
            for (const fs::directory_entry &entry : fs::directory_iterator(".")) fs::remove_all(entry);
            for (const auto &[file, text] : before) write(file, text);
            reopen();
        };
        begin();
        works_in_child([&] { return run(deed) != ""; });
        const Files after = files();
        EXPECT_NE(after, before);
        int old = 0, kills = 0;
        for (begin(); is_killed_before(kills, [&] { run(deed); }); begin()) {
            reopen();
            Files now = files();
            EXPECT_TRUE(now == before || now == after) << deed << " killed at " << kills;
            EXPECT_FALSE(fs::exists(".~saving"));
            old += now == before;
            ++kills;
        }
        EXPECT_GT(old, 3) << deed;
        EXPECT_GT(kills, old + 5) << deed;
    }
}

// A small disk in the place of a folder, until the process ends. Where nothing may be mounted, files can't
// grow beyond a limit instead.
struct SmallDisk {
    explicit SmallDisk(const fs::path &place)
        : filler(place / "filler"),
          is_mounted(unshare(CLONE_NEWNS) == 0 &&
                     mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                     mount("small", place.c_str(), "tmpfs", 0, "size=1m") == 0) {}
    ~SmallDisk() {
        if (is_mounted) umount2(filler.parent_path().c_str(), MNT_DETACH);
    }

    void leave(uint64_t bytes) const {
        if (!is_mounted) {
            signal(SIGXFSZ, SIG_IGN);
            rlimit limit = {bytes, bytes};
            setrlimit(RLIMIT_FSIZE, &limit);
            return;
        }
        uint64_t available = fs::space(filler.parent_path()).available;
        std::string content(std::min<uint64_t>(available, 1 << 20) - std::min(bytes, available), 'x');
        std::ofstream(filler) << content;
    }
    void free() const { fs::remove(filler); }

    fs::path filler;
    bool is_mounted;
};

// The vertices lie in a side file, which is written before the text that says how many there are.
TEST_F(FileChangeTest, AMeshThatOutgrowsTheDiskStaysWhole) {
    fs::path root = fs::current_path();
    for (std::string place : {"all", "part/shapes"}) { // the disk holds all of the project, or a folder of it
        LibClose();
        fs::create_directories(root / place);
        SmallDisk disk(root / place);
        fs::current_path(root / place.substr(0, place.find('/')));
        open_project();
        run("build('shapes/grown@7', {0,0,0, 2,0,0, 0,2,0}, {0,1,2}) Lib:Save()");
        uint32_t count = 3;
        int failures = 0;
        for (uint64_t room = 0; count == 3; room += 16384) {
            bool saved = works_in_child([&] {
                disk.leave(room);
                return run("local places={} for i=1,9000 do places[i]=i end "
                           "build('shapes/grown@7', places, {0,1,2999}) result=Lib:Save()") == "true";
            });
            disk.free();
            reopen();
            Geometry *geometry = &mesh("7")->geometry;
            EXPECT_TRUE(SideDataNeed(&geometry->packed, geometry->asset, "vertex") &&
                        SideDataNeed(&geometry->lods[0].elements, geometry->asset, "element"))
                << log();
            count = GeometryGetVertexCount(*geometry);
            EXPECT_EQ(count, saved ? 3000u : 3u) << place << " with " << room;
            failures += !saved;
            ASSERT_LT(failures, 64);
        }
        EXPECT_GT(failures, 3) << place;
    }
}

TEST_F(FileChangeTest, AListThatIsntWholeOrLeadsOutsideIsDropped) {
    using namespace std::string_literals;
    write("game/.conf", "x=1");
    write("game/a@1.tex", "x=1");
    write("treasure", "not in the project");
    fs::current_path("game");
    const Files before = files();
    for (const std::string &list :
         {"1\0../treasure\0stolen\0.~saving/2\0"s, "1\0a@1.tex\0../lost\0.~saving/2\0"s,
          "2\0a@1.tex\0b@1.tex\0.~saving/2\0"s, "1\0a@1.tex\0b@1.tex\0.~sav"s, ""s}) {
        write(".~saving/list", list);
        reopen();
        EXPECT_EQ(files(), before) << list;
    }
    write(".~saving/list", "1\0a@1.tex\0b@1.tex\0.~saving/2\0"s);
    reopen();
    EXPECT_EQ(read("b@1.tex"), "x=1");
    EXPECT_TRUE(UtilsIsFile("../treasure"));
}

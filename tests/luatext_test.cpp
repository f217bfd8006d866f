#include "objs/base/tuvo_luatext.h"
#include "tests/folder.h"

#include <clocale>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>
#include <limits>
#include <lua.hpp>

// Runs what was written in a real Lua state, where Stream.SetData keeps its text as `content`.
struct LuaTextTest : testing::Test {
    LuaTextTest() {
        luaL_openlibs(lua);
        luaL_dostring(lua, "Stream={SetData=function(s,text,count)"
                           " content=count==0 and text:match('^%Z*') or text:sub(1,count) end}");
    }
    ~LuaTextTest() override {
        lua_close(lua);
        StreamFree(&out);
    }
    std::string written() const { return std::string(StreamView(out)); }
    std::string run(const char *global) {
        if (luaL_loadbuffer(lua, out.data, out.size, "=text") || lua_pcall(lua, 0, 0, 0)) {
            return std::string("error: ") + lua_tostring(lua, -1);
        }
        lua_getglobal(lua, global);
        size_t size = 0;
        const char *value = lua_tolstring(lua, -1, &size);
        return value ? std::string(value, size) : "nil";
    }
    lua_State *lua = luaL_newstate();
    Stream out;
    LuaText text = {&out, {}};
};

struct Thread {
    uint32_t uid;
    char name[32];
};

TEST_F(LuaTextTest, WritesWhatTheFormatSays) {
    Thread thread = {4000000000, "Main@2 \"1\""};
    enum Side : uint8_t { kLeft, kRight } side = kRight;
    LuaTextLocal(&text, "thr", "%s:AddThread(%q,%d)", "hdl", &thread, side);
    LuaTextLocal(&text, "thr", "Vec2:Set(%f,%.2f,%.0f)", 0.1f, 2.0 / 3, 1e15);
    LuaTextPrint(&text, "thr.enabled=%b,%b,%d,%u,%u\n", true, bool(thread.uid & 1), -1, -1, uint64_t(-1));
    EXPECT_EQ(written(), "local thr=hdl:AddThread(\"Main_2 \\\"1\\\"@4000000000\",1)\n"
                         "thr=Vec2:Set(0.100000,0.67,1000000000000000)\n"
                         "thr.enabled=true,false,-1,-1,18446744073709551615\n");
}

TEST_F(LuaTextTest, WritesMembersAsTheirTypesSay) {
    LuaTextMembers(&text, "a.b",
                   {{"on", true}, {"n", uint8_t(7)}, {"range", vec2{1, -2}}, {"spin", quat{}}, {"c", "\""}});
    EXPECT_EQ(written(), "a.b.on=true\na.b.n=7\na.b.range=Vec2:Set(1.000000,-2.000000)\n"
                         "a.b.spin=Quat:Set(0.000000,0.000000,0.000000,1.000000)\na.b.c=\"\\\"\"\n");
}

TEST_F(LuaTextTest, AnyTextInQuotesComesBack) {
    std::string every;
    for (int c = 0; c < 256; ++c) every += {char(c), '1'};
    const char *none = nullptr;
    LuaTextPrint(&text, "content=%q..%q", every, none);
    EXPECT_EQ(run("content"), every);
}

TEST_F(LuaTextTest, AnyNumberLoadsAgain) {
    float infinity = std::numeric_limits<float>::infinity();
    LuaTextPrint(&text, "x=%f y=%f z=%f w=%f", infinity, -infinity, std::nanf(""),
                 -std::numeric_limits<double>::max());
    LuaTextPrint(&text, " content=tostring(x==1/0 and y==-1/0 and z~=z and w<-1e308)");
    EXPECT_EQ(run("content"), "true");
    EXPECT_TRUE(written().starts_with("x=(1/0) y=(-1/0) z=(0/0) w=-1797"));
}

TEST_F(LuaTextTest, NumbersIgnoreTheLocale) {
    TestFolder folder;
    bool made = system("localedef -i de_DE -f UTF-8 ./de_DE.UTF-8 2>/dev/null") == 0;
    setenv("LOCPATH", folder.folder.c_str(), 1);
    bool set = made && setlocale(LC_ALL, "de_DE.UTF-8");
    if (set) {
        char comma[8];
        snprintf(comma, sizeof comma, "%.1f", 0.5);
        StreamPrintf(&out, "%.1f", 0.5);
        LuaTextPrint(&text, " %.1f", 0.5);
        EXPECT_STREQ(comma, "0,5");
        EXPECT_EQ(written(), "0.5 0.5");
    }
    setlocale(LC_ALL, "C");
    unsetenv("LOCPATH");
    if (!set) GTEST_SKIP() << "needs the package locales, to make one that writes a comma";
}

TEST_F(LuaTextTest, StreamsComeBack) {
    std::string texts[] = {"x=1",        "",          "\n\nfirst lines", "a]=]b]==]c",
                           "ends in ]=", "ends in ]", "a\r\nb\rc",       "[=[ \\n ]]"};
    for (const std::string &content : texts) {
        Stream source;
        StreamSetData(&source, content);
        StreamClear(&out);
        StreamWriteLuaText(source, "s", &out);
        EXPECT_EQ(run("content"), content);
        StreamClear(&out);
        StreamWriteLuaData(source, "s", &out);
        EXPECT_EQ(run("content"), content);
        StreamFree(&source);
    }
}

TEST_F(LuaTextTest, StreamsAreWrittenInTheirForms) {
    Stream source;
    StreamWriteLuaText(source, "s", &out);
    StreamWriteLuaData(source, "s", &out);
    EXPECT_EQ(written(), "");
    StreamSetData(&source, std::string_view("\0A\xFF", 3));
    StreamWriteLuaData(source, "s", &out);
    StreamSetData(&source, std::string_view("x=1\0y", 5));
    StreamWriteLuaText(source, "s", &out);
    EXPECT_EQ(written(), "Stream.SetData(s,\"\\000\\065\\255\",3)\nStream.SetData(s,[=[x=1]=],0)\n");
    StreamFree(&source);
}

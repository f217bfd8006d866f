/*
 * Drives a texture's pixel map from two sides: Lua snippets that share one script state, and C++
 * calls on a Texmap that is set up directly. The snippets work on a global t, which the Lua
 * function map fills with eight known bytes, and their results are compared as text. The direct
 * tests compare packed 16 bit texels and try sizes whose byte counts outgrow 32 bits.
 */
#include "objs/texture/tuvo_texmap.h"
#include "tests/script.h"

#include <gtest/gtest.h>

// Each case begins with a map of 2 x 1 texels of four channels: 255 128 64 255, 1 2 3 4.
TEST(TexmapScript, ChangesAndRefuses) {
    ScriptState script;
    // The doubled backslashes leave the escapes to Lua, which makes one byte of each. SetData has
    // to come last: a change of size sets bit 31 of options, which a script reads as -2147483648,
    // and SetData takes it off again.
    script.run("function map(options,byte,pixels) t=Texture.New(nil,1).texmap t.width=2 t.height=1 "
               "t.byte=byte or 4 t.options=options or 0 pixels=pixels or '\\255\\128\\64\\255\\1\\2\\3\\4' "
               "Texmap.SetData(t,pixels,#pixels) return t end return");
    // Numbers are joined without gaps: "1048" is depth 1, options 0, 4 bytes a texel and 8 bytes
    // in all. GetByte counts from 0 but byte_array from 1. Writing 300 into a byte leaves 300 -
    // 256 = 44, and shrinking to one texel gives (255 + 1) / 2 = 128 and (255 + 4) / 2, rounded up
    // to 130.
    const std::pair<const char *, const char *> cases[] = {
        // Layout
        {"t.depth..t.options..t:GetByteSize()..t:GetMemUsage()", "1048"},
        {"t.width=65537.9 return t.width", "1"},
        {"t.width=3 return t.options", "-2147483648"},
        {"t.options=8 t.options=1 t.options=-8 Texmap.SetData(t,'',0) return t.options", "1"},
        {"t.options=8 t.options=0 return t.options", "-2147483648"},
        {"t:GetByte(-1)", "[string \"test\"]:1: number must not be negative"},
        {"t.byte=5 t.options=10 return t:GetByteSize()", "4"},
        {"t.byte=5 t.options=2 return t:GetByteSize()", "2"},
        {"t.byte=7 return t:GetMemUsage()", "0"}, // shorter than a header
        // Pixels
        {"t.byte_array[2]..' '..#t.byte_array..' '..t:GetByte(7)..' '..t:GetByte(8)", "128 8 4 0"},
        {"t:SetByte(7,300) and t:GetByte(7)", "44"},
        {"t:SetByte(8,1)", "false"},
        {"t.height=9 return t:SetByte(8,1)", "false"}, // no such pixels
        {"t.height=9 return t.byte_array", "[string \"test\"]:1: Invalid source array."},
        {"t.float_array", "[string \"test\"]:1: Invalid source array."},
        {"t.options=8 return t:GetByte(0)..t:GetFloat(2)", "00"},
        {"t.options=8 t:Generate(true) t:SetFloat(7,.5) return t:GetFloat(7)..t.float_array[8]..#t.float_array",
         "0.50.58"},
        {"t.width=0 t:Generate(true) return t.options..' '..t:GetByte(0)", "-2147483648 0"},
        {"t.height=2 t:Generate(false) return t.options..t:GetByte(7)..t:GetByte(15)", "040"},
        {"t.width=65535 t.height=65535 t.depth=65535 t:Generate(true) return t.options", "-2147483648"},
        {"t:Clear() return t:SetByte(0,1)", "false"},
        {"t.options=16 t:Clear() return t:GetByte(0)", "255"},
        {"Texmap.SetData(t,'ab',1000) return t:GetByte(1)..t:GetByte(2)", "980"},
        {"Texmap.SetData(t,nil,5) return t:GetByte(0)", "0"},
        // Sizes
        {"tostring(t:Resize(2,1,0))..tostring(t:Resize(0,1,0))", "falsefalse"},
        {"tostring(t:Resize(4,2,200))..t.width..t.height..#t.byte_array", "true4232"},
        {"t:Resize(1,1,1) return t:GetByte(0)..' '..t:GetByte(3)", "128 130"},
        {"t.height=500 return t:Resize(1,1,0)", "false"},
        {"t.options=64 return t:Resize(1,1,0)", "false"},
        {"t.depth=2 return t:Resize(1,1,0)", "false"},
        // 16 bits
        {"t:To16Bits()", "false"},
        {"t.options=2 return tostring(t:To16Bits())..tostring(t:To16Bits())", "truefalse"},
        {"t.options=10 return tostring(t:To16Bits())..t.options+2^31", "false10"},
        {"t.options=2 t.byte=2 return tostring(t:To16Bits())..t.options+2^31", "false0"},
    };
    for (auto [code, result] : cases) {
        // A new t for every case keeps the changes of one from reaching the next.
        script.run("map() return");
        // An error raised in Lua comes back from run as text, so refusals of that kind fit the
        // same comparison.
        EXPECT_EQ(script.run(code), result) << code;
    }
}

TEST(Texmap, PacksTexels) {
    // Channels are rounded, not cut off. As 4444, 128 * 15 / 255 = 7.5 becomes 8 and 64 gives 4,
    // hence F84F; as 5551 they become 16 and 8, and as 565 they become 32 and 8.
    const struct {
        uint8_t byte;
        int32_t options;
        uint16_t texel;
    } cases[] = {{4, f16bits, 0xF84F}, {4, f16bits | fUse5551, 0xFC11}, {3, f16bits, 0xFC08}};
    for (auto [byte, options, texel] : cases) {
        Texmap texmap = {.width = 2, .height = 1, .byte = byte, .options = options};
        const uint8_t texels[] = {255, 128, 64, 255, 128, 64, 255, 255};
        // With three channels only the first six bytes are used; the first texel starts with 255
        // 128 64 either way.
        TexmapSetData(&texmap, {reinterpret_cast<const char *>(texels), size_t(2) * byte});
        EXPECT_TRUE(TexmapTo16Bits(&texmap));
        EXPECT_EQ(*reinterpret_cast<uint16_t *>(texmap.pixels.data), texel);
        EXPECT_EQ(texmap.pixels.size, 4u);
    }
}

// The resizing library counts some of these in fewer bits than they take.
TEST(Texmap, RefusesSizesThatOverflow) {
    Texmap texmap = {.width = 1, .height = 65535, .byte = 4};
    TexmapGenerate(&texmap, true);
    // The target needs just 65535 * 4 = 262140 bytes, as does the source, but target width times
    // source height times 4 is 17179344900, too much for 32 bits.
    EXPECT_FALSE(TexmapResize(&texmap, 65535, 1, 0));
    EXPECT_FALSE(TexmapResize(&texmap, 65535, 65535, 0));
    EXPECT_TRUE(TexmapResize(&texmap, 1, 1, 0));
}

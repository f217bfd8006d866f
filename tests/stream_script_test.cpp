#include "objs/base/tuvo_stream.h"
#include "tests/script.h"

#include <gtest/gtest.h>

TEST(StreamScript, FillsSearchesAndRefuses) {
    ScriptState script;
    script.run("s = Stream.Init() return");
    script.expect({
        {"s.size .. s.name", "0"},
        {"s.data", "[string \"test\"]:1: Invalid source array."},
        {"s:SetData('abcabc', 0) return s.size .. ' ' .. #s.data .. ' ' .. s.data[2]", "6 6 98"},
        {"s:Find(2, 'bc', false) .. s:Find(5, 'bc', false) .. s:Find(0, 'BC', true)", "4-11"},
        {"s:Replace(0, 'b', 'xx', true, false) .. s.size .. s.cursor", "288"},
        {"s:SetData('abc', 1000) return s.size", "3"},
        {"s:Insert('xy', 0, 1)", "true"},
        {"s:Append('q', 0) return s.size", "6"},
        {"select('#', s:Alloc(2.9)) .. s.size", "02"},
        {"s:Alloc(3) return s.data[1] .. s.data[3]", "00"},
        {"s:Alloc(-1) return", "[string \"test\"]:1: number must not be negative"},
        {"s.size = 3 return", "1: This variable is immutable"},
        {"Stream.SetData(nil, 'x', 0)", "nil"},
        {"Stream.SetData('x', 'x', 0)",
         "1: Error in StreamSetData (arg 1), expected 'Stream *' got 'string'"},
        {"s:Store(nil)", "false"},
        {"s:Load(nil)", "false"},
        {"s:Clean(0) return s.size", "0"},
    });
}

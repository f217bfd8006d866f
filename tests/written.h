// The text that a record's writer gives: WrittenText(SceneWriteLua, scene).
#pragma once

#include "objs/base/tuvo_luatext.h"
#include "objs/lib/tuvo_assetfile.h"

#include <string>

template <class Write, class... Record> std::string WrittenText(Write write, const Record &...record) {
    ScratchStream stream;
    stream.growth = kStreamLargeSteps;
    LuaText text = {&stream, {}};
    write(record..., &text);
    return std::string(StreamView(stream));
}

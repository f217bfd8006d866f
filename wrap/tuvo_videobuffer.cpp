#include "objs/texture/tuvo_videobuffer.h"
#include "wrap/tuvo_filled.h"

static const ScriptMember kVideoBufferInfo[] = {
    number("width", &VideoBufferInfo::width, kReadOnly),
    number("height", &VideoBufferInfo::height, kReadOnly),
    number("fps", &VideoBufferInfo::fps, kReadOnly),
    number("total_time", &VideoBufferInfo::total_time, kReadOnly),
    number("total_frames", &VideoBufferInfo::total_frames, kReadOnly),
};

static const ScriptMember kVideoBuffer[] = {
    reference("asset", &VideoBuffer::asset),
    view("info", &VideoBuffer::info, kReadOnly),
    view("stream", &VideoBuffer::stream, kReadOnly),
    method("BuildInfo", VideoBufferBuildInfo),
    method("BuildKeyframeList", VideoBufferBuildKeyframeList),
};

static const ScriptClass kClasses[] = {
    script_class<VideoBuffer>("VideoBuffer", kVideoBuffer),
    script_class<VideoBufferInfo>("VideoBufferInfo", kVideoBufferInfo),
};

static constexpr char kPrototypes[] = "    StreamSetData(Stream *,char const *,unsigned int)\n"
                                      "    VideoBufferSetData(VideoBuffer *,char const *,unsigned int)\n";
static const ScriptMember kFunctions[] = {
    method("New", VideoBufferNew),
    overloaded_set_data<VideoBufferSetData, kPrototypes>(),
};

extern const ScriptModule kVideoBufferModule = {
    .name = "VideoBuffer", .classes = kClasses, .functions = kFunctions};

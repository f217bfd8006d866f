#include "objs/bind/tuvo_bind.h"
#include "objs/debug/tuvo_dbgdraw.h"

// Scripts may draw at any time; without a state nothing comes of it.
template <auto Draw> struct IfDrawing;
template <class Result, class... Arguments, Result (*Draw)(Arguments...)> struct IfDrawing<Draw> {
    static Result call(Arguments... arguments) { return dbg_state ? Draw(arguments...) : Result(); }
};

static int32_t get_server_echo(DbgState *) { return dbg_state ? dbg_state->server_echo : -1; }
static void set_server_echo(DbgState *, int32_t echo) {
    if (dbg_state) dbg_state->server_echo = echo;
}

static const ScriptMember kDbg[] = {
    method("DrawBegin", IfDrawing<DbgDrawBegin>::call),
    method("DrawText", IfDrawing<DbgDrawText>::call),
    method("DrawLine", IfDrawing<DbgDrawLine>::call),
    method("DrawShadedLine", IfDrawing<DbgDrawShadedLine>::call),
    method("DashedLine", IfDrawing<DbgDrawDashedLine>::call),
    method("DrawLineStrip", IfDrawing<DbgDrawLineStrip>::call),
    method("DrawParabolicCurve", IfDrawing<DbgDrawParabolicCurve>::call),
    method("DrawPoint", IfDrawing<DbgDrawPoint>::call),
    method("DrawTriangle", IfDrawing<DbgDrawTriangle>::call),
    method("DrawArc", IfDrawing<DbgDrawArc>::call),
    method("DrawDashedArc", IfDrawing<DbgDrawDashedArc>::call),
    method("DrawBBox", IfDrawing<DbgDrawBBox>::call),
    method("DrawAABB", IfDrawing<DbgDrawAABB>::call),
    method("DrawDiamond", IfDrawing<DbgDrawDiamond>::call),
    method("DrawWirePyramid", IfDrawing<DbgDrawWirePyramid>::call),
    method("DrawSolidPyramid", IfDrawing<DbgDrawSolidPyramid>::call),
    method("DrawSolidCone", IfDrawing<DbgDrawSolidCone>::call),
    method("DrawSolidBox", IfDrawing<DbgDrawSolidBox>::call),
    method("DrawWireBox", IfDrawing<DbgDrawWireBox>::call),
    method("DrawSolidCylinder", IfDrawing<DbgDrawSolidCylinder>::call),
    method("DrawWireCylinder", IfDrawing<DbgDrawWireCylinder>::call),
    method("DrawWireCone", IfDrawing<DbgDrawWireCone>::call),
    method("DrawSolidPlane", IfDrawing<DbgDrawSolidPlane>::call),
    method("DrawWirePlane", IfDrawing<DbgDrawWirePlane>::call),
    method("DrawWireBall", IfDrawing<DbgDrawWireBall>::call),
    method("DrawWireSphere", IfDrawing<DbgDrawWireSphere>::call),
    method("DrawSolidSphere", IfDrawing<DbgDrawSolidSphere>::call),
    method("DrawEnd", IfDrawing<DbgDrawEnd>::call),
    property("server_echo", nullptr, get_server_echo, set_server_echo),
};

static const ScriptClass kClasses[] = {script_class<DbgState>("_Dbg", kDbg, kSingleton)};
static const ScriptVariable kVariables[] = {companion<DbgState>("Dbg")};

extern const ScriptModule kDbgModule = {.name = "TUVO", .classes = kClasses, .variables = kVariables};

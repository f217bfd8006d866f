// What it costs to ask for what GL holds already, beside the call that this saves.
#include "bench/turns.h"
#include "objs/gfx/tuvo_gfx.h"
#include "tests/gfx.h"

// Times setters of Gfx that ask for a state already held, against direct calls of GL. Each row of
// kCases pairs the two, and the benchmark's argument picks the row. Skipped calls both once, then
// hands them to Turns, wrapped by many() into loops of 1000 calls. Window, Gfx and programs are
// made by the first run and serve all later ones, so GL's state carries over from case to case.
static constexpr int kCalls = 1000;

template <class Call> static auto many(Call call) {
    // Captures by copy, because the returned function outlives the parameter. It passes the index
    // on, so that a call can alternate by it.
    return [call] {
        for (int i = 0; i < kCalls; ++i) call(i);
    };
}

// Plain function pointers, so the lambdas in the table can't capture anything, and both sides pay
// for the same indirect call.
struct Case {
    const char *name;
    void (*ours)(int);
    void (*saved)(int);
};

// Zero until the first run of Skipped fills them. The lambdas read them when called, so the table
// may be set up before there is a GL context.
static uint32_t programs[2];

static const Case kCases[] = {
    // The program bind is measured against real changes, all others against a repeated call.
    {"UseProgram", [](int) { GfxUseProgram(programs[0]); }, [](int i) { glUseProgram(programs[i & 1]); }},
    {"Enable", [](int) { GfxEnable("kBlend"); }, [](int) { glEnable(GL_BLEND); }},
    {"Disable", [](int) { GfxDisable("kCullFace"); }, [](int) { glDisable(GL_CULL_FACE); }},
    {"DepthMask", [](int) { GfxEnable("kDepthMask"); }, [](int) { glDepthMask(true); }},
    {"BindFramebuffer", [](int) { GfxBindFramebuffer(GL_FRAMEBUFFER, 0); },
     [](int) { glBindFramebuffer(GL_FRAMEBUFFER, 0); }},
    {"BindVertexArray", [](int) { GfxBindVertexArray(0); },
     [](int) { glBindVertexArray(gfx->default_vertex_array); }},
    {"BindBuffer", [](int) { GfxBindBuffer(GL_ARRAY_BUFFER, 0); },
     [](int) { glBindBuffer(GL_ARRAY_BUFFER, 0); }},
    {"BindElements", [](int) { GfxBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0); },
     [](int) { glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0); }},
    {"ActiveTexture", [](int) { GfxActiveTexture(0); }, [](int) { glActiveTexture(GL_TEXTURE0); }},
    {"BindTexture", [](int) { GfxBindTexture(0, GL_TEXTURE_2D, 0); },
     [](int) { glActiveTexture(GL_TEXTURE0), glBindTexture(GL_TEXTURE_2D, 0); }},
    {"ClearColor", [](int) { GfxClearColor({}); }, [](int) { glClearColor(0, 0, 0, 0); }},
    {"ColorMask", [](int) { GfxColorMask(true, true, true, true); }, [](int) { glColorMask(1, 1, 1, 1); }},
    {"Viewport", [](int) { GfxViewport(0, 0, 64, 64); }, [](int) { glViewport(0, 0, 64, 64); }},
    {"Scissor", [](int) { GfxScissor(0, 0, 64, 64); }, [](int) { glScissor(0, 0, 64, 64); }},
    {"DepthFunc", [](int) { GfxDepthFunc("kLess"); }, [](int) { glDepthFunc(GL_LESS); }},
    {"DepthRange", [](int) { GfxDepthRange(0, 1); }, [](int) { glDepthRange(0, 1); }},
    {"BlendEquation", [](int) { GfxBlendEquation("kAdd"); }, [](int) { glBlendEquation(GL_FUNC_ADD); }},
    {"BlendFunc", [](int) { GfxBlendFunc("kBlendOne", "kBlendZero"); },
     [](int) { glBlendFunc(GL_ONE, GL_ZERO); }},
    {"StencilFunc", [](int) { GfxStencilFunc("kAlways", 0, ~0u); },
     [](int) { glStencilFunc(GL_ALWAYS, 0, ~0u); }},
    {"StencilMask", [](int) { GfxStencilMask(~0u); }, [](int) { glStencilMask(~0u); }},
    {"StencilOp", [](int) { GfxStencilOp("kKeep", "kKeep", "kKeep"); },
     [](int) { glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP); }},
    {"StencilOpSeparate", [](int) { GfxStencilOpSeparate("kBack", "kZero", "kKeep", "kKeep"); },
     [](int) { glStencilOpSeparate(GL_BACK, GL_ZERO, GL_KEEP, GL_KEEP); }},
    {"PolygonOffset", [](int) { GfxPolygonOffset(0, 0); }, [](int) { glPolygonOffset(0, 0); }},
    {"CullFace", [](int) { GfxCullFace("kBack"); }, [](int) { glCullFace(GL_BACK); }},
    {"FrontFace", [](int) { GfxFrontFace("kCounterClockwise"); }, [](int) { glFrontFace(GL_CCW); }},
};

static void Skipped(benchmark::State &state) {
    // gfx tells whether an earlier case has done the setup.
    if (!gfx) {
        OpenWindow();
        GfxInit();
        for (uint32_t &program : programs) program = MakeProgram();
    }
    const Case &setter = kCases[state.range(0)];
    // The case before may have left another state, so the first call can be a real change. After
    // it, the measured calls of ours ask for what is held already.
    setter.ours(0);
    setter.saved(0);
    Turns(state, many(setter.ours), many(setter.saved));
    // The argument is a mere row number, so the label tells which setter was measured.
    state.SetLabel(setter.name);
}
// DenseRange includes its upper end, hence the - 1. New rows of the table are picked up by
// themselves.
BENCHMARK(Skipped)->DenseRange(0, std::size(kCases) - 1)->UseManualTime();

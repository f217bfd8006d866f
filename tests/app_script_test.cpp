#include "objs/base/tuvo_profiler.h"
#include "tests/app_fixture.h"
#include "tests/diagnostics.h"

struct AppScriptTest : AppTest {};

TEST_F(AppScriptTest, TheSoundSettings) {
    ExpectScripts({
        {"App.listener.gain=0.5 return App.listener.gain", "0.5"},
        {"local v=App.listener.velocity v.y=3 return App.listener.velocity.y", "3"},
        {"App.listener.velocity=Vec3:Set(1,2,3) return Vec3:Length(App.listener.velocity)>3", "true"},
        {"App.listener.auto_velocity=true return App.listener.velocity.x", "0"},
        {"App.listener.object", "nil"},
        {"App.listener=nil return", "1: This variable is immutable"},
        {"App:UpdateSoundConfig()", "false"},
        {"settings=Sfx.soundsettings settings.distance_model=9 return Sfx.soundsettings.distance_model", "9"},
        {"App.soundconfig.frequency=48000 return App:UpdateSoundConfig()", "true"},
        {"userdata_type(settings)", "nil"},
        {"Sfx.soundconfig.frequency", "48000"},
        {"Sfx.soundsettings.distance_model==Sound.DistanceModel.kInverseDistanceClamped", "true"},
        {"Sfx.effectslot_mask=-Sound.EffectSlot.fEffectSlot1 return Sfx.effectslot_mask", "13"},
        {"tostring(Sfx:SetAudioEffectGain(1,0.5))..Sfx:GetEffectSlotGain(1)", "false1"},
        {"tostring(Sfx:SetAudioEffectGain(256,0.5))..Sfx:GetEffectSlotGain(0)", "true0.5"},
        {"Sfx:GetEffectSlotGain(4)", "-1"},
        {"Sfx:SetAudioEffect(4,nil)", "false"},
        {"Sfx:GetAudioEffect(0)", "nil"},
    });
}

TEST_F(AppScriptTest, AnEffectSitsInOneSlotAndStaysLoaded) {
    Asset asset;
    AudioEffect effect = {&asset};
    EXPECT_TRUE(SfxSetAudioEffect(2, &effect));
    EXPECT_FALSE(SfxSetAudioEffect(2, &effect));
    EXPECT_FALSE(SfxSetAudioEffect(3, &effect));
    EXPECT_EQ(asset.links, 1u);
    SfxClearAudioEffects();
    EXPECT_EQ(asset.links, 0u);
    EXPECT_TRUE(SfxSetAudioEffect(3, &effect));
    SfxInit();
    EXPECT_EQ(asset.links, 0u);
}

TEST_F(AppScriptTest, TheUtilities) {
    ExpectScripts({
        {"Utils:IsPowerOf2(65536)", "true"},
        {"Utils:GetNextPowerOf2(100)+Utils:GetNearestPowerOf2(70)", "192"},
        {"Utils:GetNextPowerOf2(0)==Gfx.config.max_texture_size", "true"},
        {"Utils:GetNextPowerOf2(-1)", "[string \"test\"]:1: number must not be negative"},
        {"Utils:GetMipmapCount(1024,1,0)", "10"},
        {"Utils:GetMipmapMemUsage(nil)", "0"},
        {"texture=Texture.New('crate',1) local map=texture.texmap map.width,map.height,map.byte=4,2,3 "
         "return Utils:GetMipmapMemUsage(texture)",
         "33"},
        {"Utils:Hash(nil)+Utils:Hash('')+Utils:Crc32(nil)", "0"},
        {"Utils:Crc32('123456789')", "3421780262"},
        {"Utils:GetUID()~=Utils:GetUID()", "true"},
        {"Utils:IsDir('/tmp/') and Utils:IsDir('/tmp') and not Utils:IsDir(nil)", "true"},
        {"tostring(Utils:IsFile(nil))..tostring(Utils:MakeDir(nil,true))..Utils:BinaryToHeader(nil)",
         "falsefalse-1"},
        {"Utils:FileCopy(nil,nil)", "false"},
        {"userdata_type(Utils:GetMicroTime())", "unsigned long *"},
        {"Utils:GetMilliTime()>=0 and Utils:GetCurrentMemory()>0", "true"},
        {"Utils:GetExtern()", "extern/"},
        {"1+Utils:Hash()", "[string \"test\"]:1: 1: Error in _Utils::Hash expected 2..2 args, got 1"},
        {"1+Pro:Start('zones')", "1: Error in _Pro::Start (arg 2), expected 'ProfilerMode' got 'string'"},
    });
    run("Pro:Start(2)");
    EXPECT_TRUE(pro);
    run("Pro:Stop()");
    EXPECT_FALSE(pro);
}

TEST_F(AppScriptTest, TheContextHoldsWhatThereIs) {
    ExpectScripts({
        {"context=Ctx:Get() return userdata_equals(context.App,App) and userdata_equals(context.Lib,Lib)",
         "true"},
        {"userdata_equals(context.Gfx,Gfx) and userdata_equals(context.Sfx,Sfx)", "true"},
        {"context.Dbg", "nil"},
        {"context.App=nil return", "1: This variable is immutable"},
    });
    dbg_state = &diagnostics;
    run("context=Ctx:Get() return");
    dbg_state = nullptr;
    EXPECT_EQ(run("context.Dbg"), "nil");
}

TEST_F(AppScriptTest, Sockets) {
    ExpectScripts({
        {"Socket.SocketOption.kReuseAddress", "4"},
        {"Socket:Create()",
         "[string \"test\"]:1: Write Socket:Create(true) for TCP or Socket:Create(false) for UDP."},
        {"server=Socket:Create(false) return tostring(server.protocol)..server.sck_id", "false-1"},
        {"client=server:Create(false) return client:GenId()>=0 and server:GenId()>=0", "true"},
        {"server:Send(nil)", "0"},
        {"server:GetRecvBuffer()", "nil"},
        {"server:Bind(0)", "0"},
        {"client:Connect('nowhere.invalid',1)", "-1"},
        {"client:Bind(-1)", "[string \"test\"]:1: number must not be negative"},
        {"server:SetOption(Socket.SocketOption.kNonBlock,1)", "0"},
        {"server:Recv()", "-1"},
        {"server.recv_buffer_size>0", "true"},
        {"1+client:Connect(1)", "[string \"test\"]:1: 1: Error in Socket::Connect expected 3..3 args, got 2"},
        {"tostring(client:Close())..tostring(client:Close())..client.sck_id", "truefalse-1"},
        {"do local same=Socket:Create(false) same.sck_id=server.sck_id end collectgarbage() "
         "return server:SetOption(Socket.SocketOption.kNonBlock,0)",
         "0"}, // still open
        {"server:Destroy() return server.sck_id", "-1"},
    });
}

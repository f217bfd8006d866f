// The modifiers that change one array of data. They work on blocks of slots, in three steps: choose the
// slots, fetch the operands, apply the operation to all their numbers. Blocks go from the last slot to the
// first, and so do the random numbers that are drawn for them.
#include "objs/base/tuvo_profiler.h"
#include "objs/particle/tuvo_modifiers.h"

#include <bit>
#include <cstring>
#include <utility>

static constexpr uint32_t kBlock = 256; // slots

// Neighbours, or any slots in ascending order.
struct SlotBlock {
    uint32_t count;
    uint32_t first;
    const uint32_t *slots; // null for neighbours

    uint32_t operator[](uint32_t i) const { return slots ? slots[i] : first + i; }
};

template <class Accepts, class Visit>
static void each_block(const SlotList &list, bool accepts_all, Accepts accepts, Visit visit) {
    static constexpr uint32_t kFewest = 16; // neighbours that are worth a block of their own
    uint32_t chosen[kBlock], count = 0;
    auto flush = [&] {
        if (uint32_t size = std::exchange(count, 0)) visit({size, 0, chosen + kBlock - size});
    };
    for (SlotRange range : list.ranges) {
        if (accepts_all && range.end - range.first >= kFewest) {
            flush();
            for (uint32_t end = range.end; end > range.first;) {
                uint32_t size = std::min(kBlock, end - range.first);
                end -= size;
                visit({size, end, nullptr});
            }
            continue;
        }
        for (uint32_t slot = range.end; slot-- > range.first;) {
            if (!accepts(slot)) continue;
            chosen[kBlock - ++count] = slot;
            if (count == kBlock) flush();
        }
    }
    flush();
}

enum DataOperation : int32_t {
    kSet,
    kAdd,
    kSubtract,
    kMultiply,
    kDivide,
    kPow = 11,
    kCross = 18,
    kNormalize,
};

// The left number is the old one, or the source's where the distribution is the right one.
template <class Function>
static void apply(float *out, const float *left, const float *right, uint32_t count, Function function) {
    for (uint32_t i = 0; i < count; ++i) out[i] = function(left[i], right[i]);
}

static void apply(int32_t operation, float *out, const float *left, const float *right, uint32_t count) {
    auto by = [&](auto function) { apply(out, left, right, count, function); };
    switch (operation) {
    case kSet:
        return by([](float, float b) { return b; });
    case kAdd:
        return by([](float a, float b) { return a + b; });
    case kSubtract:
        return by([](float a, float b) { return a - b; });
    case kMultiply:
        return by([](float a, float b) { return a * b; });
    case kDivide:
        return by([](float a, float b) { return b == 0 ? 0 : a / b; });
    case 5:
        return by([](float, float b) { return std::sin(b); });
    case 6:
        return by([](float, float b) { return std::cos(b); });
    case 7:
        return by([](float, float b) { return std::tan(b); });
    case 8:
        return by([](float, float b) { return std::asin(b); });
    case 9:
        return by([](float, float b) { return std::acos(b); });
    case 10:
        return by([](float, float b) { return std::atan(b); });
    case kPow:
        return by([](float a, float b) { return std::pow(a, b); });
    case 12:
        return by([](float, float b) { return std::log(b); });
    case 13:
        return by([](float, float b) { return std::round(b); });
    case 14:
        return by([](float, float b) { return std::fabs(b); });
    case 15:
        return by(MathMin);
    case 16:
        return by(MathMax);
    case 17:
        return by([](float, float b) { return -b; });
    }
}

// What only whole vectors have.
template <class Value>
static void apply_vectors(int32_t operation, Value *out, const Value *right, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
        if (operation == kNormalize) {
            out[i] = VecNormalizeFast(right[i]);
        } else if constexpr (std::is_same_v<Value, vec3>) {
            out[i] = Vec3Cross(out[i], right[i]);
        } else {
            out[i] = Vec2Cross(out[i], right[i]);
        }
    }
}

// An application under way.
template <int Axes> struct DataChange {
    using Value = DistributionValue<Axes>;

    const ParticlePass &pass;
    const DataModifier &settings;
    const Distribution<Axes> &distribution =
        static_cast<const DataModifierOf<Axes, false, false> &>(settings).value;
    const Particles &owner =
        pass.modifier->kind->needs_source ? *pass.source : *pass.particles; // of the source array
    ParticleFloats source = ParticlesGetFloats(owner, settings.source);
    std::span<const ParticleBirth> births = ParticlesGet<kBirthData>(*pass.particles);
    bool follows_source = source.data && pass.modifier->kind->needs_source;
    bool is_whole = settings.operation >= kCross;
    // The distribution is the right operand although there is a source, which then is the left one.
    bool uses_both = source.data && (settings.operation == kPow
                                         ? !(Axes == 3 && follows_source && pass.phase == kStepPhase)
                                         : pass.phase == kInitialPhase && settings.operation >= kAdd &&
                                               settings.operation <= kDivide);
    // Without random numbers or ages all particles get the same.
    bool is_constant = distribution.type == DistributionType::kImmutable ||
                       (!settings.relative && distribution.type != DistributionType::kRandom &&
                        distribution.type != DistributionType::kUniform);
    uint32_t width = source.data ? std::min<uint32_t>(source.width, Axes) : Axes; // numbers that change
    Value drawn[kBlock], fetched[kBlock], changed[kBlock];

    bool accepts(uint32_t slot) const { return !follows_source || births[slot].source_slot < owner.count; }

    void draw(const SlotBlock &block) {
        if (is_constant) return; // they are there
        std::span<const float> duration = ParticlesGet<kDurationData>(*pass.particles);
        std::span<const float> lifetime = ParticlesGet<kLifetimeData>(*pass.particles);
        for (uint32_t i = block.count; i-- > 0;) {
            uint32_t slot = block[i];
            drawn[i] = DistributionEvaluate(distribution,
                                            settings.relative ? duration[slot] / lifetime[slot] : pass.time);
        }
    }

    void fetch(const SlotBlock &block) {
        for (uint32_t i = 0; i < block.count; ++i) {
            uint32_t slot = follows_source ? births[block[i]].source_slot : block[i];
            fetched[i] = {};
            memcpy(static_cast<void *>(&fetched[i]), source.data + size_t(slot) * source.width,
                   width * sizeof(float));
        }
    }

    void change(const SlotBlock &block, Value *data) {
        if (!source.data || uses_both) draw(block);
        if (source.data) fetch(block);
        bool is_in_place = !block.slots && (width == Axes || is_whole);
        Value *out = is_in_place ? data + block.first : changed;
        for (uint32_t i = 0; !is_in_place && i < block.count; ++i) out[i] = data[block[i]];

        const Value *right = source.data && !uses_both ? fetched : drawn, *left = uses_both ? fetched : out;
        if constexpr (Axes > 1) {
            if (is_whole) apply_vectors(settings.operation, out, right, block.count);
        }
        if (!is_whole) {
            apply(settings.operation, reinterpret_cast<float *>(out), reinterpret_cast<const float *>(left),
                  reinterpret_cast<const float *>(right), block.count * Axes);
        }

        size_t size = (is_whole ? Axes : width) * sizeof(float);
        for (uint32_t i = 0; !is_in_place && i < block.count; ++i)
            memcpy(static_cast<void *>(&data[block[i]]), &out[i], size);
    }

    void run(Value *data) {
        if (is_constant) std::fill_n(drawn, kBlock, DistributionEvaluate(distribution, pass.time));
        each_block(
            pass.slots(), !follows_source, [&](uint32_t slot) { return accepts(slot); },
            [&](const SlotBlock &block) { change(block, data); });
    }
};

// As the profiler shows them: initial ones and those of every step, by whose data they take.
static constexpr ProfilerZoneName kZones[2][2][3] = {
    {
        {"ParticleModifierInitialData1fModifier", "ParticleModifierInitialData2fModifier",
         "ParticleModifierInitialData3fModifier"},
        {"ParticleModifierInitialSourceData1fModifier", "ParticleModifierInitialSourceData2fModifier",
         "ParticleModifierInitialSourceData3fModifier"},
    },
    {
        {"ParticleModifierData1fModifier", "ParticleModifierData2fModifier",
         "ParticleModifierData3fModifier"},
        {"ParticleModifierSourceData1fModifier", "ParticleModifierSourceData2fModifier",
         "ParticleModifierSourceData3fModifier"},
    },
};

template <int Axes> void ParticleModifierChangeData(ParticlePass *pass, const DataModifier *settings) {
    ProfilerZone zone(kZones[pass->phase == kStepPhase][pass->modifier->kind->needs_source][Axes - 1]);
    int target = std::countr_zero(ParticleModifierGetArrays(*pass->modifier));
    auto *data = reinterpret_cast<DistributionValue<Axes> *>(pass->particles->arrays[target]);
    if (!data || settings->operation < kSet || settings->operation > (Axes == 1 ? 17 : kNormalize)) return;
    DataChange<Axes> change = {*pass, *settings};
    if (change.source.width > 3 || (change.is_whole && change.width == 1)) return;
    change.run(data);
}

template void ParticleModifierChangeData<1>(ParticlePass *, const DataModifier *);
template void ParticleModifierChangeData<2>(ParticlePass *, const DataModifier *);
template void ParticleModifierChangeData<3>(ParticlePass *, const DataModifier *);

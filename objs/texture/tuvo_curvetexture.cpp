#include "objs/texture/tuvo_curvetexture.h"

#include "objs/math/tuvo_number.h"
#include "objs/math/tuvo_scalar.h"
#include "objs/texture/tuvo_texture.h"

#include <algorithm>

static constexpr uint16_t kSamples = 32;

static bool is_row(const Texmap &texmap) {
    return texmap.width >= kFewestSamples && texmap.height == 1 && texmap.depth == 1 && texmap.byte == 1;
}

bool CurveSetTexture(Curve *curve, Texture *texture) {
    if (texture) {
        bool is_taken = texture->type == TextureType::kFont || texture->type == TextureType::kVideo;
        if (is_taken && texture->sampler.target == GL_TEXTURE_2D) return false;
        Texmap &texmap = texture->texmap;
        if (!is_row(texmap)) { // saved text sets the texture again: what was baked stays as wide as it is
            texmap.width = kSamples;
            texmap.options |= kTexmapLayoutChanged;
        }
    }
    curve->texture = texture;
    ++curve->revision;
    return true;
}

template <class Channel, class Convert>
static bool fill_row(Texmap *texmap, const std::vector<float> &samples, Convert convert) {
    TexmapGenerate(texmap, false);
    std::span<Channel> texels = TexmapGetLayer<Channel>(*texmap);
    if (texels.size() != samples.size()) return false; // there was no memory
    std::ranges::transform(samples, texels.begin(), convert);
    return true;
}

// Samples for all channels of a texel, then the next texel's.
static bool bake(Texture *texture, const std::vector<float> &samples, uint8_t channels, bool as_bytes) {
    Texmap &texmap = texture->texmap;
    texmap.height = texmap.depth = 1;
    texmap.byte = channels;
    texmap.options = fNoClear;
    bool needs_floats = !as_bytes && std::ranges::max(samples) > 1;
    if (needs_floats && gfx && (gfx->half_float_textures || gfx->float_textures)) {
        texmap.options |= gfx->half_float_textures ? fFloat | f16bits : fFloat;
        if (!fill_row<float>(&texmap, samples, [](float value) { return value; })) return false;
    } else {
        auto to_byte = [](float value) { return NumberTo<uint8_t>(MathClamp(value * 255, 0.0f, 255.0f)); };
        if (!fill_row<uint8_t>(&texmap, samples, to_byte)) return false;
    }
    TextureUpdate(texture, true);
    return true;
}

bool CurveToTexture(Curve *curve, bool normalize) {
    Texture *texture = curve->texture;
    if (!texture || texture->texmap.width < kFewestSamples) return false;
    std::vector<float> samples(texture->texmap.width);
    float start = CurveGetStartTime(curve), step = CurveGetDuration(curve) / float(samples.size());
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = CurveEvaluate(curve, start + step * float(i), CycleMode::kHold, normalize);
    curve->flags = normalize ? curve->flags | kCurveNormalize : curve->flags & ~kCurveNormalize;
    return bake(texture, samples, 1, normalize);
}

bool TextureBakeColors(Texture *texture, const Curve *const (&channels)[4]) {
    uint16_t width = texture->texmap.width;
    if (width < kFewestSamples) return false;
    std::vector<float> samples;
    samples.reserve(size_t(width) * 4);
    float step = 1 / float(width);
    for (int i = 0; i < width; ++i) {
        for (const Curve *channel : channels)
            samples.push_back(CurveEvaluate(channel, step * float(i), CycleMode::kHold, false));
    }
    return bake(texture, samples, 4, false);
}

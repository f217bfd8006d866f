// In which of OpenGL's formats the texels of an image are stored, and how those with less than three channels
// are shown.
#pragma once

#include "objs/texture/tuvo_texture.h"

// The texture is bound to the target. A stored file has brought its format along.
void sampler_select_format(Sampler *sampler, const Texmap &texmap, GLenum target);
// Storage that never changes needs a format that states its size.
GLenum sampler_sized_format(GLenum internal_format);

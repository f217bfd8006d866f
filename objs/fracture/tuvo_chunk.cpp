#include "objs/fracture/tuvo_chunk.h"

ChunkUse FractureChunkNew() {
    FractureChunk *chunk = new FractureChunk;
    chunk->mesh = MeshNew(nullptr);
    return {chunk, [](FractureChunk *unused) {
                MeshFree(unused->mesh);
                RefFree(unused);
            }};
}

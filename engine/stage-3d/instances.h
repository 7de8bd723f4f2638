// What the renderer draws, in pixels of the screen: the visible records of a cloud as its camera sees them.
#pragma once

#include <span>

#include "stage-3d/projection.h"
#include "stage-3d/raw_vector.h"
#include "stage-3d/renderer.h"

namespace stage {

constexpr const char* no_piece_picture = "입자 조각을 읽을 텍스처가 없다";

// A record of the cloud shader. Positions and radii are in sixteenths of a pixel, colours (linear,
// premultiplied) and directions in 65536ths.
struct Instance {
    int32_t a[2];    // centre, or start of a line
    int32_t b[2];    // end of a line; corner of a sprite's piece in the atlas
    int32_t dir[2];  // from a to b; of a sprite the cosine and sine of its turn
    int32_t radius;  // at a; half the larger side of a sprite
    uint32_t kind;
    uint32_t color[4];
};
static_assert(sizeof(Instance) == 48);

// Kinds from 3 on are lines whose radius at b is the kind less 2. With the bit of a sprite, the low halves of
// the kind are the width and height of its piece.
enum InstanceKind : uint32_t { LineKind = 0, SoftPointKind = 1, GlowPointKind = 2, SpriteBit = 0x80000000 };

struct CloudDrawList {
    RawVector<Instance> instances;
    RawVector<double> depths;  // one an instance, where near ones cover far ones; else none
};

// What the device allows.
struct CloudLimits {
    uint32_t side = 8192;         // of a picture
    uint64_t buffer = 128 << 20;  // bytes
    uint64_t records() const { return buffer / sizeof(Instance); }
};

Result<CloudDrawList, ThreeDError> list_cloud_instances(const CloudScene& scene, const CloudLimits& limits);

// `source`: the size of the picture that pieces are cut from, or nothing.
Result<CloudDrawList, ThreeDError> list_particle_instances(uint32_t width, uint32_t height,
                                                           const CloudSettings& settings,
                                                           std::span<const CloudParticle> particles,
                                                           std::optional<FrameSize> source,
                                                           const CloudLimits& limits);

// Shortens a line to the screen and a margin around it. False when nothing of it is left.
Result<bool, ThreeDError> clip_segment_to_screen(Point& start, Point& end, uint32_t width, uint32_t height,
                                                 double margin);

struct LinearColor {
    double r = 1, g = 1, b = 1, a = 1;
};
// Premultiplied, from sRGB with straight alpha.
Result<LinearColor, ThreeDError> srgb_to_linear_premul(Rgba color);

}  // namespace stage

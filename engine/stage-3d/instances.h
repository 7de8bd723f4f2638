// The visible records of a cloud as its camera sees them, in pixels of the screen. This is what the renderer
// draws.
#pragma once

#include <span>

#include "stage-3d/projection.h"
#include "stage-3d/raw_vector.h"
#include "stage-3d/renderer.h"
#include "stage-core/limits.h"

namespace stage {

constexpr const char* no_piece_picture = "입자 조각을 읽을 텍스처가 없다";

// A record for the cloud shader. Positions and radii are in sixteenths of a pixel. Directions and colours,
// which are linear and premultiplied, are in 65536ths.
struct Instance {
    int32_t a[2];    // the centre, or the start of a line
    int32_t b[2];    // the end of a line, or the corner of a sprite's piece in the atlas
    int32_t dir[2];  // from a to b; for a sprite, the cosine and sine of its rotation
    int32_t radius;  // at a; for a sprite, half of its larger side
    uint32_t kind;
    uint32_t color[4];
};
static_assert(sizeof(Instance) == 48);

// Kinds from 3 on are lines, whose radius at b is the kind minus 2. If the sprite bit is set, the lower half
// of the kind contains the width and height of its piece.
enum InstanceKind : uint32_t { LineKind = 0, SoftPointKind = 1, GlowPointKind = 2, SpriteBit = 0x80000000 };

struct CloudDrawList {
    RawVector<Instance> instances;
    RawVector<double> depths;  // one for each instance if near ones cover far ones; otherwise empty
};

// The limits of the device.
struct CloudLimits {
    uint32_t side = max_texture_side;  // of a picture
    uint64_t buffer = 128 << 20;       // bytes
    uint64_t records() const { return buffer / sizeof(Instance); }
};

Result<CloudDrawList, ThreeDError> list_cloud_instances(const CloudScene& scene, const CloudLimits& limits);

// `source` is the size of the picture that pieces are cut from, if there is one.
Result<CloudDrawList, ThreeDError> list_particle_instances(uint32_t width, uint32_t height,
                                                           const CloudSettings& settings,
                                                           std::span<const CloudParticle> particles,
                                                           std::optional<FrameSize> source,
                                                           const CloudLimits& limits);

// Shortens a line to the screen and a margin around it. Returns false if nothing is left.
Result<bool, ThreeDError> clip_segment_to_screen(Point& start, Point& end, uint32_t width, uint32_t height,
                                                 double margin);

struct LinearColor {
    double r = 1, g = 1, b = 1, a = 1;
};
// Converts straight sRGB to premultiplied linear light.
Result<LinearColor, ThreeDError> srgb_to_linear_premul(Rgba color);

}  // namespace stage

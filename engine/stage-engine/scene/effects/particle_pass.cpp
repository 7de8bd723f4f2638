/*
 * Draws one frame of a particle simulation as a picture. run_particle_pass sends the frame to one
 * of three ways of drawing: liquid metal, streaks, or discs and pieces of a texture. Streaks and
 * particles go through the cloud renderer with the same settings, while metal is computed into
 * pixel memory directly. In a gamma workspace the result is then composited onto a transparent
 * canvas of the same size.
 */
#include "stage-engine/scene/effects/particle_pass.h"

#include <numbers>

#include "base/parallel.h"
#include "stage-gpu/canvas/canvas.h"

namespace stage {

namespace {

using Look = ParticleLook::Kind;

// Shared by streaks and particles, so both have the same camera and blending. Only dots glow; all
// other looks have soft edges.
CloudSettings cloud_settings(const ParticleFrame& frame) {
    return {.camera = frame.view,
            .transform = {},
            .blend = frame.additive ? CloudBlend::Add : CloudBlend::Normal,
            .edge = frame.look.kind == Look::Dot ? PointEdge::Glow : PointEdge::Soft,
            .width_mode = LineWidthMode::Perspective};
}

// ---- Streaks: each particle with the way it has come

Result<Picture, EngineError> draw_streaks(CloudRenderer& renderer, const ParticlePass& pass) {
    const double trail = pass.frame->look.trail;
    // Negated so that NaN fails as well; infinity needs the second test.
    if (!(trail >= 0 && std::isfinite(trail))) return fail(SimError(SimError::Message{"줄무늬 길이 오류"}));
    CloudScene scene = {.width = pass.width,
                        .height = pass.height,
                        .settings = cloud_settings(*pass.frame),
                        .points = {},
                        .segments = {}};
    scene.segments.reserve(pass.frame->samples.size());
    for (const ParticleSample& sample : pass.frame->samples) {
        // The angle turns the direction of the streak in the picture plane only; its depth is left
        // alone.
        const Point across = Affine::rotate(sample.angle * std::numbers::pi / 180) *
                             Point{sample.velocity.x, sample.velocity.y};
        // A particle at x = 50 with velocity 100, angle 0 and trail 0.1 gets a streak from 40 to
        // 50. A trail of 0 gives a streak without length.
        const Vec3 way = Vec3{across.x, across.y, sample.velocity.z} * trail;
        scene.segments.push_back({sample.color, sample.position - way, sample.position, sample.size});
    }
    return TRY(render_cloud(renderer, scene));
}

// ---- Discs, and pieces of a picture

// The cells of a grid over the picture are assigned to particles in turn.
CloudParticle::Piece piece_of(const ParticleLook& look, const Picture& texture, uint64_t particle) {
    // A whole layer is treated as a grid of one cell.
    const bool whole = look.kind == Look::Layer;
    const uint64_t columns = whole ? 1 : look.columns, rows = whole ? 1 : look.rows;
    // Cells are numbered row by row. With 3 columns and 2 rows, particle 7 gets cell 1, in column
    // 1 of row 0. The choice depends only on the id, so a particle keeps its piece from frame to
    // frame.
    const uint64_t cell = particle % (columns * rows), column = cell % columns, row = cell / columns;
    // Neighbouring cells share the same rounded edge, so they leave no gaps. A width of 10 in 3
    // columns has edges at 0, 3, 6 and 10, which gives widths of 3, 3 and 4.
    const auto edge = [](uint64_t side, uint64_t index, uint64_t count) {
        return uint32_t(side * index / count);
    };
    const uint32_t x = edge(texture.width(), column, columns), y = edge(texture.height(), row, rows);
    return {x, y, edge(texture.width(), column + 1, columns) - x, edge(texture.height(), row + 1, rows) - y};
}

Result<Picture, EngineError> draw_particles(CloudRenderer& renderer, const ParticlePass& pass,
                                            const Picture& texture) {
    const ParticleLook& look = pass.frame->look;
    const bool textured = is_textured(look);
    // More cells than pixels would make some pieces zero wide, and the width is a divisor below.
    const bool too_fine = look.kind == Look::Fragment && texture &&
                          (look.columns > texture.width() || look.rows > texture.height());
    if (too_fine) return fail(SimError(SimError::Message{"조각 격자 오류"}));
    std::vector<CloudParticle> particles;
    // If the layer doesn't show at this time, neither do the particles; if no layer was named, it is an
    // error.
    if (!textured || texture || pass.inputs.empty()) {
        particles.reserve(pass.frame->samples.size());
        for (const ParticleSample& sample : pass.frame->samples) {
            CloudParticle particle = {
                .position = sample.position, .size = sample.size, .color = sample.color, .piece = {}};
            if (textured) {
                // Without a picture, a piece of 1 by 1 keeps the division below valid.
                const auto piece =
                    texture ? piece_of(look, texture, sample.id) : CloudParticle::Piece{0, 0, 1, 1};
                particle.piece = piece;
                particle.angle = sample.angle;
                // Enlarges upright pieces by their proportions: for a piece 20 wide and 40 high,
                // size 10 becomes 20. Pieces at least as wide as high keep their size.
                particle.size *= double(std::max(piece.width, piece.height)) / piece.width;
            }
            particles.push_back(particle);
        }
    }
    return TRY(render_particles(renderer, pass.width, pass.height, cloud_settings(*pass.frame), particles,
                                textured ? texture : Picture()));
}

// ---- Liquid metal

Result<Picture, EngineError> draw_metal(StageGpu& gpu, const ParticlePass& pass) {
    const LinearPicture drawn = TRY(draw_mercury(*pass.mercury, *pass.frame, pass.width, pass.height));
    // Eight bytes for each pixel: four channels of two-byte floats.
    std::shared_ptr<uint8_t> halves = create_pixel_memory(gpu, drawn.pixels.size() * 8);
    // Each range writes only its own pixels, so the threads need no lock.
    parallel_ranges(drawn.pixels.size(), 65536, [&](size_t begin, size_t end) {
        auto* out = reinterpret_cast<_Float16*>(halves.get()) + begin * 4;
        for (size_t i = begin; i < end; ++i, out += 4) {
            const Rgba& c = drawn.pixels[i];
            const _Float16 alpha = _Float16(c.a);
            out[0] = out[1] = out[2] = 0, out[3] = alpha;
            // The test uses the alpha after rounding. A tiny alpha such as 1e-9 becomes 0 as a
            // half float, and the colour is then left at 0 too, so no transparent pixel carries
            // colour.
            if (alpha != 0) out[0] = _Float16(c.r), out[1] = _Float16(c.g), out[2] = _Float16(c.b);
        }
    });
    return Picture(std::move(halves), pass.width, pass.height, PixelRepresentation::LinearPremul16F);
}

Result<Picture, EngineError> draw(CloudRenderer& renderer, StageGpu& gpu, const ParticlePass& pass,
                                  const Picture& texture) {
    // Metal is checked first, so it takes precedence over whatever look the frame has.
    if (pass.mercury) return draw_metal(gpu, pass);
    if (pass.frame->look.kind == Look::Streak) return draw_streaks(renderer, pass);
    return draw_particles(renderer, pass, texture);
}

}  // namespace

Result<Picture, EngineError> run_particle_pass(CloudRenderer& renderer, const Compositor& compositor,
                                               const ParticlePass& pass, const Picture& texture) {
    // Metal is exempt because it doesn't use the texture, whatever its look says.
    if (compositor.gamma && !pass.mercury && is_textured(pass.frame->look))
        return invalid("아직 지원하지 않음. 감마 작업 공간의 텍스처 입자");
    Picture drawn = TRY(draw(renderer, *compositor.gpu, pass, texture));
    if (!compositor.gamma) return drawn;
    const CanvasLayer layer = {.width = pass.width, .height = pass.height, .picture = std::move(drawn)};
    const CanvasSettings canvas = {.width = pass.width, .height = pass.height, .background = {0, 0, 0, 0}};
    // The canvas has the size of the pass and a clear background, so the particles keep their
    // place and transparency.
    return TRY(composite_layer_onto_canvas(compositor, canvas, std::span(&layer, 1)));
}

}  // namespace stage

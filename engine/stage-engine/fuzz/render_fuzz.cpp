// Renders random documents: each must either be drawn or refused with a message.
//
// STAGE_FUZZ_SAVE=FILE saves the document for stage-driver. STAGE_FUZZ_TALK=1 prints what happened to each
// one.
#include <cstdio>
#include <cstdlib>

#include "stage-doc/file/file.h"
#include "stage-engine/fuzz/documents.h"
#include "stage-engine/prepared.h"
#include "stage-engine/render/renderer.h"
#include "stage-gpu/device.h"
#include "stage-kinds/registry.h"

namespace {

using namespace stage;

// The same folder is used for loading, mending and checking, so that the paths of fonts and media
// mean the same in all three.
const std::filesystem::path folder = STAGE_SOURCE_DIR "/examples/film";

// The only object is static, so the totals are printed when the process exits normally.
struct Outcome {
    size_t drawn = 0, refused = 0;
    ~Outcome() { std::fprintf(stderr, "drawn: %zu, refused: %zu\n", drawn, refused); }
};

Result<void, EngineError> draw(FrameRenderer& renderer, const Project& project, int64_t frame) {
    // Fresh caches keep one input from affecting the next, although the renderer is shared. They
    // are declared before the document so that they are destroyed after it.
    EngineCaches caches;
    PreparedDocument document =
        TRY(prepare_engine_document(TRY(check_engine_document(project, folder)), caches));
    // The second frame uses what the first one left behind.
    TRY(render_frame_pixels(renderer, document, frame, true));
    TRY(render_frame_pixels(renderer, document, frame + 1, true));
    return {};
}

void save(const Project& project, const char* file) {
    if (!save_document(file, project, **part_kind_registry()))
        std::fputs("the document can't be saved\n", stderr);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // These are made by the first input and kept, since loading and GPU setup would be too slow to
    // repeat for each one. If either fails, value() throws and the run ends.
    static const Project files = load_document(folder / "project.json", **part_kind_registry()).value();
    static const SharedGpu gpu = create_stage_gpu().value();
    static const std::shared_ptr<FrameRenderer> renderer = create_frame_renderer(gpu);
    static Outcome outcome;
    static const char* const talks = std::getenv("STAGE_FUZZ_TALK");

    Choices choices(data, size);
    const int64_t frame = int64_t(choices.below(100));
    // About one document in eight stays as it was made, so that refusals are tested too.
    const bool mends = choices.below(8) != 7;
    Project project = any_document(choices, files);
    if (mends) mend_document(project, folder);
    // Saving comes before drawing, so that the document is still there if drawing crashes.
    if (const char* file = std::getenv("STAGE_FUZZ_SAVE")) save(project, file);
    const auto drawn = draw(*renderer, project, frame);
    const std::string refusal = drawn ? "" : fmt_engine_error(drawn.error());
    if (talks) std::fprintf(stderr, "frame %d: %s\n", int(frame), drawn ? "drawn" : refusal.c_str());
    // An error must come with a text, so an empty refusal counts as a failure, just like a lost
    // GPU. Aborting is how the fuzzer learns of it.
    if (gpu_loss(*gpu) || drawn.has_value() != refusal.empty()) std::abort();
    ++(drawn ? outcome.drawn : outcome.refused);
    return 0;
}

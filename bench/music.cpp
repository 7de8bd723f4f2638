// link: editor_synth
// A minute of background music must be made in at most 1 % of its playing time.
#include "editor_synth/music.h"
#include "best_time.h"

int main() {
    bool fits = true;
    for (size_t i = 0; i < app::moods.size(); ++i) {
        double time = 1e9;
        for (int run = 0; run < 4; ++run) keep_best(time, [&] { app::render_music(app::Mood(i), 60); });
        std::printf("%s: %.0f ms, %.2f %% of its time (at most 1)\n", app::moods[i].id.data(), time,
                    time / 600);
        fits = fits && time <= 600;
    }
    return !fits;
}

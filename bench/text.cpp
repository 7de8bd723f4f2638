// link: stage-text
// Measures how long it takes to lay out text: a long one, one that only its animator changes, and a page on
// all cores.
#include <cstdio>
#include <ctime>

#include "base/files.h"
#include "base/parallel.h"
#include "best_time.h"
#include "stage-text/fonts/fonts.h"
#include "stage-text/layout/shape.h"

namespace {

using namespace stage;

constexpr const char* font_file = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";

// Reads the whole font into memory and hands it to the registry through a shared pointer. Without
// the font there is nothing to measure, so a failure ends the program.
FontRegistry open_fonts() {
    FontRegistry fonts;
    const auto file = read_file(font_file);
    if (!file ||
        !register_font_data(fonts, std::make_shared<const std::vector<uint8_t>>(file->begin(), file->end())))
        std::abort();
    return fonts;
}

// Returns Korean text with some Latin letters in the given length. Every text is different, so that nothing
// is cached.
std::string words(size_t characters) {
    // Grows with every call and opens the text as a number, so even texts of equal length differ
    // from their first characters on.
    static size_t seed = 0;
    const std::string_view all[] = {"글자를 ", "곱게 ",    "놓는 ",       "일은 ",
                                    "늘 ",     "어렵다. ", "Typography ", "office "};
    std::string text = std::to_string(++seed);
    // The text is only digits at this point, so its bytes are its characters. Later counts need
    // the clusters, since a Korean syllable takes three bytes.
    for (size_t i = seed, count = text.size(); count < characters; ++i) {
        text += all[(i * i + seed) % std::size(all)];
        count = split_text_clusters(text).size();
        // Doubles long texts, as counting the clusters again after every word would take very
        // long. Doubling stops at half the length: for 10,000 characters, 4,999 become 9,998 and
        // single words fill up the rest.
        if (characters > 1000 && count * 2 < characters) text += text, count *= 2;
    }
    return text;
}

TextSource source_of(std::string text, bool figma) {
    TextSource source;
    source.box = TextBox::AutoHeight;
    source.width = 1600;
    source.figma_rules = figma;
    source.spans.resize(1);
    source.spans[0].text = std::move(text);
    source.spans[0].families = {"Noto Sans CJK KR"};
    source.spans[0].size = 24;
    return source;
}

// Returns the processor time of this thread in milliseconds. Unlike real time, it isn't affected by a busy
// machine and also shows how much work other threads have taken over.
double thread_time() {
    // Seconds and nanoseconds both become milliseconds: 2 s and 500,000 ns are 2000.5.
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

}  // namespace

int main() {
    const FontRegistry fonts = open_fonts();
    bool good = true;
    const auto report = [&](const char* name, double time, double most) {
        std::printf("%s: %.2f ms (at most %.0f)\n", name, time, most);
        // One measurement above its limit is enough to make the program return 1, whatever
        // follows.
        good &= time <= most;
    };
    // Returns true when the layout fails, as the body given to best_time below also does.
    const auto compose = [&](const TextSource& source) { return !compose_text(fonts, source); };

    for (bool figma : {false, true}) {
        TextSource fresh = source_of({}, figma);
        double best = 1e9;
        for (int i = 0; i < 15; ++i) {
            // The new text is made before the clock starts, so only its layout is timed.
            fresh.spans[0].text = words(10000);
            const auto start = std::chrono::steady_clock::now();
            if (compose(fresh)) std::abort();
            const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
            best = std::min(best, time.count());
        }
        report(figma ? "10,000 characters, figma rules" : "10,000 characters", best, 15);

        TextAnimator animator;
        animator.position = TextVector{0, 10, {}};
        animator.selectors = {RangeSelector{}};
        // Adds the animator to the text that was laid out last. The layout after it isn't timed
        // and comes before the count is read, so that the count only shows what the moving frames
        // shape.
        fresh.animators = {animator};
        if (compose(fresh)) std::abort();
        const size_t shaped = shaped_text_count();
        report("a frame that only moves them", best_time([&] {
                   // Moves the selector a little in every run, so that no frame equals the one
                   // before.
                   std::get<RangeSelector>(fresh.animators[0].selectors[0]).offset += 0.01;
                   return compose(fresh);
               }),
               15);
        std::printf("shaped again: %zu texts\n", shaped_text_count() - shaped);
        // An animator that only moves letters must not cause shaping, so a single text shaped
        // again fails the benchmark.
        good &= shaped_text_count() == shaped;
    }

    const auto page = [&](size_t threads) {
        set_parallel_threads(threads);
        TextSource source = source_of({}, false);
        double best = 1e9;
        for (int i = 0; i < 15; ++i) {
            source.spans[0].text.clear();
            // Each paragraph comes from its own call and so has its own text. None can reuse the
            // layout of another.
            for (int p = 0; p < 100; ++p) source.spans[0].text += words(300) + "\n";
            // Counts only the calling thread, so paragraphs that other threads lay out lower the
            // result.
            const double start = thread_time();
            if (compose(source)) std::abort();
            best = std::min(best, thread_time() - start);
        }
        return best;
    };
    const double alone = page(1), together = page(0);
    std::printf("100 paragraphs take %.1f ms of one thread, %.1f ms when %zu share them\n", alone, together,
                parallel_threads());
    // With four threads or more, the calling thread may do at most half of the work: 5 ms if it
    // needs 10 ms alone. With fewer threads nothing is demanded.
    good &= parallel_threads() < 4 || together * 2 <= alone;
    return good ? 0 : 1;
}

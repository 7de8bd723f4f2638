/*
 * Mixes the buses frame by frame, ducking the tonal bus and the reverb's input after each kick,
 * while the drums skip ducking and the tone filter. The chain carries filters, reverb and ducking
 * across calls, so consecutive blocks need the same chain, in order.
 */
#include "editor_synth/master.h"

namespace app {

void process_master_block(MasterChain& chain, const Buses& buses, std::vector<uint64_t> kicks, float cutoff,
                          float duck_depth, Frames& out) {
    std::ranges::sort(kicks);
    auto kick = kicks.begin();
    for (size_t i = 0; i < buses.tonal.size(); ++i) {
        if (i % 32 == 0) {
            // Moves by a ratio, so the change is even in pitch: from 1200 towards 2400, the first
            // step multiplies by about 1.0008.
            chain.cutoff *= std::pow(cutoff / chain.cutoff, 0.0012f);
            chain.tone.tune(chain.cutoff);
        }
        if (kick != kicks.end() && *kick <= i) {
            chain.duck = 1;
            ++kick;
        }
        chain.duck *= 0.999810636f;                                              // fades within 0.11 s
        chain.smooth_duck += (chain.duck - chain.smooth_duck) * 0.00519478321f;  // prevents clicks
        const float rest = 1 - duck_depth * chain.smooth_duck;

        const Pair room = reverb_process(chain.reverb, buses.send[i] * rest);
        Pair sound = chain.tone.low(rest * buses.tonal[i] + room) + buses.drums[i];
        sound -= 0.5f * chain.bell.band(sound);  // 6 dB less in the range that many instruments share
        sound = chain.rumble.high(sound);

        const float middle = (sound[0] + sound[1]) * 0.5f;
        // Filtering only the difference between the sides leaves low tones in the middle.
        const float side = chain.side[1].high(chain.side[0].high((sound[0] - sound[1]) * 0.5f));
        out.push_back({middle + side, middle - side});
    }
}

}  // namespace app

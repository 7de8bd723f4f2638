// Drums, and the noises between sections of a piece.
#include "editor_synth/voices/voices.h"

namespace app {

// A sine slides down while a very short burst of low-passed noise marks the strike. With fall at 1
// the hard kick swings at 53 * 4.2 = 223 Hz, and as fall nears 0 it settles at 53.
Samples play_kick(Note note) {
    const bool is_soft = note.instrument == Instrument::KickSoft;
    const float sweep = is_soft ? 1.8f : 3.2f, click = is_soft ? 0.1f : 0.35f;
    Filter<> filter(is_soft ? 900 : 1900, 0.7f);
    Swing swing;
    Decay fall(0.022), body(is_soft ? 0.13 : 0.15), click_decay(0.004);
    Samples samples(33600);
    // Filters, swings and decays move on with each call, so the loop must call them once per
    // sample.
    for (size_t n = 0; n < samples.size(); ++n) {
        const float sine = std::sin(swing.next(53 * (1 + sweep * fall.next())));
        const float noise = filter.low(note.noise.value()) * click_decay.next();
        samples[n] =
            0.85f * (std::tanh(1.4f * sine * body.next()) + click * noise) * linear_rise(time_of(n), 1500);
    }
    return samples;
}

Samples play_snare(Note note) {
    const bool is_soft = note.instrument == Instrument::SnareSoft;
    const float tone = is_soft ? 0.35f : 0.5f;
    Filter<> body(is_soft ? 900 : 1300, 0.7f), snap(is_soft ? 4800 : 5800, 0.6f);
    Swing swing;
    Decay fall(0.012), tone_decay(0.055), body_decay(0.05), snap_decay(is_soft ? 0.055 : 0.075);
    Samples samples(24000);
    for (size_t n = 0; n < samples.size(); ++n) {
        // One draw feeds both filters, so the body and the snap are two bands of the same noise.
        const float noise = note.noise.value();
        const float sine = std::sin(swing.next(188 * (1 + 0.5f * fall.next())));
        samples[n] = (tone * sine * tone_decay.next() + body.band(noise) * body_decay.next() * 1.5f +
                      snap.high(noise) * snap_decay.next() * 0.8f) *
                     linear_rise(time_of(n), 2000);
    }
    return samples;
}

// Three short claps, and a fourth that rings on.
Samples play_clap(Note note) {
    // Silent before since, then jumps to 1 and falls to 0.37 after decay seconds. Without the test
    // the exponent would be positive and the clap huge before it starts.
    const auto hand = [](float t, float since, float decay) {
        return t < since ? 0 : std::exp(-(t - since) / decay);
    };
    Filter<> palm(1250, 0.9f), air(6000, 0.6f);
    Samples samples(24000);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), noise = note.noise.value();
        // The short claps start at 0, 11 and 21 ms and are nearly gone when the next one comes:
        // after 11 ms the first is at exp(-2.2) = 0.11. The last starts at 30 ms and fades 15
        // times slower.
        const float envelope =
            0.7f * (hand(t, 0, 0.005f) + hand(t, 0.011f, 0.005f) + hand(t, 0.021f, 0.005f)) +
            0.8f * hand(t, 0.03f, 0.075f);
        samples[n] = envelope * (3 * palm.band(noise) + 1.1f * air.high(noise)) * linear_rise(t, 2000);
    }
    return samples;
}

namespace {

// High-pass noise, twice as steep as a single filter allows.
struct Hiss {
    Filter<> first, second;
    Hiss(float frequency, float q) : first(frequency, q), second(frequency, q) {}
    float next(NoiseGenerator& noise) { return second.high(first.high(noise.value())); }
};

}  // namespace

// The pitch selects one of several hats that differ slightly, like hits by hand.
Samples play_hat(Note note) {
    const float variant = float(note.pitch % 4);
    // Pitch 42 gives variant 2, so a closed hat decays in 0.02 + 2 * 0.004 = 0.028 s behind a
    // filter at 8200. Open hats share one decay and differ only in the filter.
    const float decay = note.instrument == Instrument::HatOpen ? 0.11f : std::fma(0.004f, variant, 0.02f);
    Hiss hiss(7600 + 300 * variant, 0.9f);
    Decay fall(decay);
    // After seven decay times an exponential is down to 0.0009, so the cut at the end is hardly
    // heard.
    Samples samples = make_samples(7 * decay);
    for (size_t n = 0; n < samples.size(); ++n) {
        samples[n] = 1.9f * linear_rise(time_of(n), 3000) * hiss.next(note.noise) * fall.next();
    }
    return samples;
}

Samples play_shaker(Note note) {
    Hiss hiss(6200, 0.8f);
    Decay decay(0.03);
    Samples samples(9600);
    for (size_t n = 0; n < samples.size(); ++n) {
        samples[n] = hiss.next(note.noise) * rise(time_of(n), 0.022f) * decay.next() * 4;
    }
    return samples;
}

// A tone that drops to the pitch of the note, with low noise.
Samples play_low_drum(Note note) {
    struct Drum {
        float seconds, bend, attack;
        double fall, tone, noise;
        float noise_cutoff, q;
    };
    // Whatever isn't a Tom takes the second set, which is longer and lower. A Tom at 100 Hz starts
    // near 170 and settles at 100.
    const Drum drum = note.instrument == Instrument::Tom ? Drum{1.3f, 0.7f, 900, 0.035, 0.24, 0.03, 650, 0.7f}
                                                         : Drum{2.6f, 1.2f, 400, 0.09, 0.5, 0.3, 220, 0.6f};
    Filter<> low(drum.noise_cutoff, drum.q);
    Swing swing;
    Decay fall(drum.fall), tone(drum.tone), noise(drum.noise);
    Samples samples = make_samples(drum.seconds);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float sine = std::sin(swing.next(note.frequency * (1 + drum.bend * fall.next())));
        samples[n] = (sine * tone.next() + 0.8f * low.low(note.noise.value()) * noise.next()) *
                     linear_rise(time_of(n), drum.attack);
    }
    return samples;
}

// Ignores the note, so the click is the same at any pitch or length.
Samples play_rim_click(Note) {
    Sine low(1650), high(5300);
    Decay decay(0.006);
    Samples samples(3840);
    for (size_t n = 0; n < samples.size(); ++n) {
        samples[n] =
            (0.7f * low.next() + 0.4f * high.next()) * decay.next() * linear_rise(time_of(n), 2500) * 2.5f;
    }
    return samples;
}

Samples play_crash(Note note) {
    Hiss hiss(5200, 0.7f);
    Decay decay(0.5);
    Samples samples(115200);
    for (size_t n = 0; n < samples.size(); ++n) {
        samples[n] = hiss.next(note.noise) * decay.next() * linear_rise(time_of(n), 300);
    }
    return samples;
}

// Gets louder until the note ends.
Samples play_noise_riser(Note note) {
    const float length = note.seconds + 0.03f;
    Filter<> filter(400, 1.2f);
    Samples samples = make_samples(length);
    for (size_t n = 0; n < samples.size(); ++n) {
        // A note without length would divide by zero; it counts as complete, and only the 0.03 s
        // tail sounds.
        const float t = time_of(n), part = note.seconds > 0 ? std::min(t / note.seconds, 1.f) : 1;
        // Climbs by equal ratios from 400 to 400 * 18.75 = 7500, passing 1732 halfway. Tuning on
        // every 32nd sample saves a pow on the others.
        if (n % 32 == 0) filter.tune(400 * std::pow(18.75f, part));
        samples[n] = filter.band(note.noise.value()) * part * part * rise(length - t, 0.03f);
    }
    return samples;
}

// An old record: hiss, and about six crackles per second.
Samples play_vinyl_crackle(Note note) {
    Filter<> hiss(5000, 0.5f), crackle(1500, 0.8f);
    Samples samples = make_samples(note.seconds);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), noise = note.noise.value();
        // A second draw decides whether a crackle happens, so its strength, taken from the first,
        // varies. Testing the first draw itself would make the crackles almost equally loud.
        const float impulse = note.noise.value() > 0.99975f ? 14 * noise : 0;
        samples[n] = (0.1f * hiss(noise).band + 1.25f * crackle(impulse).band) * rise(t, 0.01f) *
                     rise(note.seconds - t, 0.01f);
    }
    return samples;
}

}  // namespace app

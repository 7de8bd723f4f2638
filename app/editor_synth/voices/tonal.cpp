// Pads, keys, strings and basses.
#include "editor_synth/voices/voices.h"

namespace app {

namespace {

// Three saw waves slightly out of tune, which make a single note sound like several players.
struct SawChorus {
    float steps[3];
    Saw saws[3];

    SawChorus(Note& note, float low, float middle, float high)
        : steps{note.frequency * low / rate, note.frequency * middle / rate, note.frequency * high / rate} {
        // Random starts keep the three saws from jumping at the same moment.
        for (Saw& saw : saws) saw.phase = note.noise.uniform() * 0.99f;
    }
    float next() { return saws[0].next(steps[0]) + saws[1].next(steps[1]) + saws[2].next(steps[2]); }
};

// There are 1200 cents in an octave, so 6 cents give 1.0035 and -9 give 0.9948.
float detune(float cents) {
    return std::exp2(cents / 1200);
}

}  // namespace

Samples play_pad(Note note) {
    const bool is_a = note.instrument == Instrument::PadA;
    SawChorus saws = is_a ? SawChorus(note, detune(-9), detune(-1), detune(6))
                          : SawChorus(note, detune(-6), detune(2), detune(9));
    // The extra 0.8 s is the release, so the fade begins only where the note ends. The attack
    // takes 0.3 s of a 1 s note but never more than 0.5.
    const float length = note.seconds + 0.8f, attack = std::min(0.3f * note.seconds, 0.5f);
    const float cutoff = std::clamp(5 * note.frequency, 900.f, 2400.f);
    Filter<> filter(cutoff, 0.7f);
    Samples samples = make_samples(length);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        // Opens from 0.65 of the cutoff to all of it at the middle, then closes again. At 440 Hz
        // that is 1430, 2200 and 1430.
        if (n % 64 == 0) filter.tune(cutoff * (0.65f + 0.35f * std::sin(pi * t / length)));
        samples[n] = filter.low(saws.next()) * rise(t, attack) * rise(length - t, 0.8f) * 0.48f;
    }
    return samples;
}

Samples play_saw_lead(Note note) {
    SawChorus saws(note, 0.9953897f, 1, 1.0040516f);
    const float length = note.seconds + 0.22f;
    Filter<> filter(std::clamp(6 * note.frequency, 900.f, 2800.f), 0.7f);
    Decay accent(0.12);
    Samples samples = make_samples(length);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        samples[n] = filter.low(saws.next()) * rise(t, 0.03f) * rise(length - t, 0.22f) *
                     (0.45f + 0.55f * accent.next()) * 0.6f;
    }
    return samples;
}

Samples play_pluck(Note note) {
    struct Pluck {
        float decay, cutoff, sweep, sweep_time, q;
    };
    const Pluck pluck = note.instrument == Instrument::ArpPluck    ? Pluck{0.17f, 480, 3200, 0.075f, 1.4f}
                        : note.instrument == Instrument::PluckBass ? Pluck{0.12f, 170, 1100, 0.06f, 1.7f}
                                                                   : Pluck{0.26f, 450, 2400, 0.12f, 0.9f};
    SawChorus saws(note, 0.99654025f, 1, 1.0028923f);
    Saw sub{0.3f};
    // Depends on the decay alone, so a longer note doesn't ring longer.
    const float length = 6 * pluck.decay;
    Filter<> filter(pluck.cutoff, pluck.q);
    Decay decay(pluck.decay);
    Samples samples = make_samples(length);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        // For ArpPluck the cutoff falls from 3680 towards 480 and is at 1657 after 0.075 s, which
        // makes the start bright.
        if (n % 16 == 0) filter.tune(pluck.cutoff + pluck.sweep * std::exp(-t / pluck.sweep_time));
        const float sound = filter.low(0.4f * saws.next() + 0.35f * sub.next(note.frequency / 2 / rate));
        samples[n] = sound * linear_rise(t, 500) * decay.next() * rise(length - t, pluck.decay);
    }
    return samples;
}

// Simulates a string: noise circulates and gets softer each time.
Samples play_string(Note note) {
    // One round through the string must last rate / frequency samples. The smoothing below delays
    // low frequencies by one sample, so that is taken off. At 440 Hz and 48000 samples per second,
    // 109.09 becomes 108.09: a string of 110 places, read 108 and 109 samples back.
    const float length = std::max(rate / note.frequency - 1, 0.f), between = length - std::trunc(length);
    Samples string(size_t(length) + 2);
    Filter<> soft(3000, 0.7f);
    float mean = 0;
    for (float& sample : string) mean += sample = soft.low(note.noise.value());
    mean /= float(string.size());
    // A constant offset would pass the smoothing unchanged and circulate with the sound, so the
    // string starts with a mean of zero.
    for (float& sample : string) sample -= mean;

    // The sound goes round 0.9 * frequency times in 0.9 s, and that many factors multiply to
    // 0.001. At 440 Hz one factor is 0.983.
    const float loop = std::pow(10.f, -3 / (0.9f * note.frequency));  // fades by 60 dB in 0.9 s
    float smoothed = 0;
    Samples samples(28800);
    const auto after = [&](size_t at) { return at + 1 == string.size() ? 0 : at + 1; };
    for (size_t n = 0, at = 0; n < samples.size(); ++n, at = after(at)) {
        const size_t next = after(at);
        const float sound = (1 - between) * string[after(next)] + between * string[next];
        // Takes more from high frequencies on each round, so the tone gets duller as it fades.
        smoothed += 0.5f * (sound - smoothed);
        // This place was last read one step ago, as next, so it is free for the new sample.
        string[at] = loop * smoothed;
        const float t = time_of(n);
        samples[n] = 4 * sound * linear_rise(t, 1500) * smooth_step((0.6f - t) / 0.2f);
    }
    return samples;
}

Samples play_fm_keys(Note note) {
    const float length = note.seconds + 0.35f;
    Swing swing;
    Sine vibrato(0.7);
    Decay brightness(0.3), strike(0.04), decay(1.1);
    Samples samples = make_samples(length);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), angle = swing.next(note.frequency * (1 + 0.0011f * vibrato.next()));
        const float depth = 1.1f * brightness.next() + 0.25f;
        // The tone bends its own angle, so its overtones stay whole multiples of the pitch. The
        // depth sinks from 1.35 towards 0.25, which makes it mellow with time.
        samples[n] =
            (std::sin(angle + depth * std::sin(angle)) + 0.09f * std::sin(7 * angle) * strike.next()) *
            decay.next() * rise(t, 0.004f) * rise(length - t, 0.35f);
    }
    return samples;
}

Samples play_fm_bell(Note note) {
    Samples samples(105600);
    Sine modulator(3.0 * note.frequency);
    Decay brightness(0.2), decay(0.5);
    double turns = 0;  // there are thousands, so single precision wouldn't be exact enough
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), angle = 2 * pi * float(turns);
        turns += double(note.frequency) / rate;
        turns -= std::trunc(turns);
        samples[n] = std::sin(angle + 1.2f * brightness.next() * modulator.next()) * decay.next() *
                     linear_rise(t, 400) * smooth_step((2.2f - t) / 0.6f);
    }
    return samples;
}

Samples play_mallet(Note note) {
    Samples samples(43200);
    // Wood and click aren't whole multiples of the pitch, and they fade much faster than the body,
    // so only the start sounds struck.
    Sine body(note.frequency), wood(3.93 * note.frequency), click(9.2 * note.frequency);
    Decay body_decay(0.17), wood_decay(0.035), click_decay(0.012);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        const float sound = body.next() * body_decay.next() + 0.3f * wood.next() * wood_decay.next() +
                            0.08f * click.next() * click_decay.next();
        // Reaches 0 at 0.9 s, the end of 43200 samples at 48000 per second; change both together.
        samples[n] = sound * linear_rise(t, 700) * smooth_step((0.9f - t) / 0.3f);
    }
    return samples;
}

Samples play_piano(Note note) {
    const float length = note.seconds + 0.4f;
    Samples samples = make_samples(length);
    Filter<> hammer(900, 0.7f);
    Decay knock(0.012);
    for (float& sample : samples) sample = 0.25f * hammer.low(note.noise.value()) * knock.next();

    // Gives 1.3 s at 220 Hz and 0.75 s at 880, before the division below shortens it for higher
    // overtones.
    const float low_notes_longer = 1.3f * std::pow(220 / note.frequency, 0.4f);
    for (float i = 1; i <= 7; ++i) {
        // The overtones of stiff strings are slightly too high.
        const float frequency = note.frequency * i * std::sqrt(1 + 0.0004f * i * i);
        // At 880 Hz the fourth partial, near 3531, still sounds and the fifth is left out.
        if (frequency >= 4000) continue;
        const float amplitude = 0.62f * std::pow(i, -1.45f), time = low_notes_longer / (1 + 0.4f * i);
        Sine sine(frequency);
        Decay slow(time), fast(0.25 * time);
        for (float& sample : samples) {
            sample += amplitude * sine.next() * (0.65f * slow.next() + 0.35f * fast.next());
        }
    }
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        // Comes after the partials, so that the fades cover them and the knock together.
        samples[n] *= rise(t, 0.003f) * rise(length - t, 0.4f);
    }
    return samples;
}

Samples play_saw_bass(Note note) {
    const float length = note.seconds + 0.06f;
    Samples samples = make_samples(length);
    Saw saw{0.5f};
    Swing swing;
    Filter<> filter(860, 0.9f);
    Decay accent(0.2);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n);
        // The cutoff falls from 860 towards 240, so the edge of the saw is heard mostly at the
        // start.
        if (n % 32 == 0) filter.tune(240 + 620 * std::exp(-t / 0.09f));
        const float edge = filter.low(saw.next(note.frequency / rate));
        // Sine and saw go through one tanh, so they distort each other and their sum stays within
        // 1.
        samples[n] = std::tanh(0.95f * std::sin(swing.next(note.frequency)) + 0.5f * edge) * rise(t, 0.006f) *
                     rise(length - t, 0.06f) * (0.55f + 0.3f * accent.next());
    }
    return samples;
}

Samples play_sine_bass(Note note) {
    const float length = note.seconds + 0.1f;
    Samples samples = make_samples(length);
    Swing swing;
    Decay blip(0.022), decay(0.8);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), sine = std::sin(swing.next(note.frequency * (1 + 1.6f * blip.next())));
        // The tanh flattens the sine and so adds odd overtones. The fades come after it, so the
        // tone keeps its colour while it gets softer.
        samples[n] = std::tanh(1.9f * sine) * rise(t, 0.003f) * rise(length - t, 0.1f) * decay.next() * 0.8f;
    }
    return samples;
}

Samples play_pick_bass(Note note) {
    const float length = note.seconds + 0.12f;
    Samples samples = make_samples(length);
    Swing swing;
    Filter<> soft(700, 0.7f);
    Decay blip(0.02), second(0.25), third(0.1), pick(0.008), decay(0.55);
    for (size_t n = 0; n < samples.size(); ++n) {
        const float t = time_of(n), angle = swing.next(note.frequency * (1 + 0.02f * blip.next()));
        // The overtones are multiples of one angle, so they follow the blip and stay in step. They
        // fade sooner than the main tone, which leaves a plain sine.
        const float sound = std::sin(angle) + 0.35f * std::sin(2 * angle) * second.next() +
                            0.15f * std::sin(3 * angle) * third.next() +
                            soft.low(note.noise.value()) * pick.next();
        samples[n] = sound * decay.next() * rise(t, 0.004f) * rise(length - t, 0.12f) * 0.8f;
    }
    return samples;
}

}  // namespace app

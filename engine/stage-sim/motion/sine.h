// The sine of four numbers at once. Turbulence takes three for each particle and step, which would be most of
// a simulation's time. It also comes out the same on every processor, unlike the library's.
#pragma once

namespace stage {

typedef double Lanes __attribute__((vector_size(32)));

// Each number counts turns of the circle. Exact to some 1e-15.
inline void sin_of_turns(Lanes& turns) {
    constexpr double round_off = 0x1.8p52;  // adding it leaves no room for a fraction
    Lanes part = turns - 0.25;
    part -= (part + round_off) - round_off;
    Lanes from_crest = part < 0 ? -part : part;
    Lanes w = 0.25 - from_crest, z = w * w;  // within a quarter turn of 0

    // sin(2πw) / w over the powers of w², fitted where w² is at most 1/16.
    constexpr double fit[] = {-0.6925067010720717, 3.817365633469135, -15.09450614073429,  42.05868995395094,
                              -76.70585968962867,  81.60524927557977, -41.341702240398284, 6.283185307179585};
    Lanes sum = z * fit[0] + fit[1];
#pragma GCC unroll 8  // a loop would keep the sum in memory
    for (int i = 2; i < 8; ++i) sum = sum * z + fit[i];
    turns = sum * w;
}

}  // namespace stage

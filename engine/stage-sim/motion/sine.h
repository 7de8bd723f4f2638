// Computes the sine of four numbers at once. Turbulence needs three for each particle and step, which would
// take up most of a simulation's time. Unlike the library's sine, this one also gives the same result on
// every processor.
#pragma once

namespace stage {

typedef double Lanes __attribute__((vector_size(32)));

// Numbers are in turns of the circle. Accurate to about 1e-15.
inline void sin_of_turns(Lanes& turns) {
    constexpr double round_off = 0x1.8p52;  // adding this leaves no room for a fraction
    Lanes part = turns - 0.25;
    part -= (part + round_off) - round_off;
    Lanes from_crest = part < 0 ? -part : part;
    Lanes w = 0.25 - from_crest, z = w * w;  // within a quarter turn of 0

    // A polynomial in w² for sin(2πw) / w, fitted to the range where w² is at most 1/16.
    constexpr double fit[] = {-0.6925067010720717, 3.817365633469135, -15.09450614073429,  42.05868995395094,
                              -76.70585968962867,  81.60524927557977, -41.341702240398284, 6.283185307179585};
    Lanes sum = z * fit[0] + fit[1];
#pragma GCC unroll 8  // with a real loop, the sum would be kept in memory
    for (int i = 2; i < 8; ++i) sum = sum * z + fit[i];
    turns = sum * w;
}

}  // namespace stage

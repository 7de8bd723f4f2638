// A 32-bit hash. Its results look random, but are the same on every device.
fn pcg(v: u32) -> u32 {
    let state = v * 747796405u + 2891336453u;
    let word = ((state >> ((state >> 28u) + 4u)) ^ state) * 277803737u;
    return (word >> 22u) ^ word;
}

// Rounds to the nearest half float, which is what a texture in the working format holds, however the device
// itself rounds. NaN becomes 0, and infinity the largest value. Works on the bits, since compilers remove `x
// != x`.
fn work(c: vec4f) -> vec4f {
    let bits = bitcast<vec4u>(c);
    let given = bits & vec4u(0x7fffffffu);
    let size = min(select(given, vec4u(0u), given > vec4u(0x7f800000u)), vec4u(0x477fe000u));
    let normal = (size + 4095u + ((size >> vec4u(13u)) & vec4u(1u))) & vec4u(0xffffe000u);
    // Below the smallest normal half float, values are multiples of 2^-24.
    let steps = bitcast<vec4f>(size) * 16777216.0;
    let low = floor(steps);
    let rest = steps - low;
    let odd = low - 2.0 * floor(low * 0.5) == vec4f(1.0);
    let up = (rest > vec4f(0.5)) | ((rest == vec4f(0.5)) & odd);
    let small = bitcast<vec4u>((low + select(vec4f(0.0), vec4f(1.0), up)) / 16777216.0);
    return bitcast<vec4f>(select(normal, small, size < vec4u(0x38800000u)) | (bits & vec4u(0x80000000u)));
}

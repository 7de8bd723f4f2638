// Grows or shrinks silhouettes.

struct Params {
    gain: f32,
    shrink: u32,
    taps: i32,  // the position and bias of each is in W, nearest first
}

// Neighbours with less coverage are ignored.
const LEAST = 1.0 / 512.0;
// How many texels each side of a block has that shares one bound. No tap is farther away than this.
const BLOCK = 8;

// The coverage that grows: either the shape or everything around it.
fn coverage(i: vec2i) -> f32 {
    let a = fx_sat(fx_load0(i, EDGE_TRANSPARENT).a * P.gain);
    return select(a, 1.0 - a, P.shrink == 1u);
}

// The highest coverage in each block.
@fragment fn block_bounds(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let first = fx_pixel(pos) * BLOCK;
    var most = 0.0;
    for (var y = 0; y < BLOCK; y++) {
        for (var x = 0; x < BLOCK; x++) { most = max(most, coverage(first + vec2i(x, y))); }
    }
    return work(vec4f(most));
}

// The highest coverage in a block and the eight around it.
@fragment fn wide_bounds(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    var most = 0.0;
    for (var y = -1; y <= 1; y++) {
        for (var x = -1; x <= 1; x++) { most = max(most, fx_load0(i + vec2i(x, y), EDGE_TRANSPARENT).a); }
    }
    return work(vec4f(most));
}

// Each neighbour adds a bias, which decreases with its distance, to its own coverage. t1 has the results of
// wide_bounds.
@fragment fn morph(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    var best = 0.0;
    if P.taps == 1 || fx_load1(vec2i(floor(vec2f(i) / f32(BLOCK))), EDGE_TRANSPARENT).a >= LEAST {
        for (var k = 0; k < 3 * P.taps; k += 3) {
            let bias = W[k + 2];
            if best >= min(bias + 1.0, 1.0) { break; }
            let a = coverage(i + vec2i(vec2f(W[k], W[k + 1])));
            if a >= LEAST { best = max(best, fx_sat(bias + a)); }
        }
    }
    return work(vec4f(select(best, 1.0 - best, P.shrink == 1u)));
}

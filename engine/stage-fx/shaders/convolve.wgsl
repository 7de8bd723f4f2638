// One axis of a symmetric kernel: W[k] is the weight at distance k. Each invocation computes eight texels in
// a row and reads every input texel only once for all of them, since reading is the main cost of a
// convolution.

struct Params {
    edge: u32,
    axis: u32,  // 0: along x, 1: along y
    radius: i32,
}

@group(0) @binding(7) var out: texture_storage_2d<rgba16float, write>;

// Returns the point at these positions along and across the axis.
fn place(along: i32, across: i32) -> vec2i {
    return select(vec2i(along, across), vec2i(across, along), P.axis != 0u);
}

// Uses indexes into the input itself. `across` is -1 outside a transparent edge.
fn texel_at(along: i32, across: i32, length: i32) -> vec4f {
    let i = fx_wrap(along, length, P.edge);
    let c = textureLoad(t0, place(max(i, 0), max(across, 0)), 0);
    return select(vec4f(0.0), c, i >= 0 && across >= 0);
}

@compute @workgroup_size(64) fn convolve(@builtin(global_invocation_id) id: vec3u) {
    let line = i32(id.x);
    let first = i32(id.y) * 8;
    let out_size = place(H.out_size.x, H.out_size.y);
    let size = place(H.src[0].z, H.src[0].w);
    if line >= out_size.y { return; }
    // Converts indexes of the output to those of the input.
    let shift = place(H.out_origin.x - H.src[0].x, H.out_origin.y - H.src[0].y);
    let across = fx_wrap(line + shift.y, size.y, P.edge);
    let begin = first + shift.x - P.radius;

    var s0 = vec4f(0.0); var s1 = s0; var s2 = s0; var s3 = s0;
    var s4 = s0; var s5 = s0; var s6 = s0; var s7 = s0;
    // The texels that the eight sums need next. With each weight, the window moves by one.
    var c0 = texel_at(begin, across, size.x);
    var c1 = texel_at(begin + 1, across, size.x);
    var c2 = texel_at(begin + 2, across, size.x);
    var c3 = texel_at(begin + 3, across, size.x);
    var c4 = texel_at(begin + 4, across, size.x);
    var c5 = texel_at(begin + 5, across, size.x);
    var c6 = texel_at(begin + 6, across, size.x);
    for (var k = 0; k <= 2 * P.radius; k++) {
        let weight = W[abs(k - P.radius)];
        let c7 = texel_at(begin + k + 7, across, size.x);
        s0 += c0 * weight; s1 += c1 * weight; s2 += c2 * weight; s3 += c3 * weight;
        s4 += c4 * weight; s5 += c5 * weight; s6 += c6 * weight; s7 += c7 * weight;
        c0 = c1; c1 = c2; c2 = c3; c3 = c4; c4 = c5; c5 = c6; c6 = c7;
    }
    textureStore(out, place(first, line), work(s0));
    textureStore(out, place(first + 1, line), work(s1));
    textureStore(out, place(first + 2, line), work(s2));
    textureStore(out, place(first + 3, line), work(s3));
    textureStore(out, place(first + 4, line), work(s4));
    textureStore(out, place(first + 5, line), work(s5));
    textureStore(out, place(first + 6, line), work(s6));
    textureStore(out, place(first + 7, line), work(s7));
}

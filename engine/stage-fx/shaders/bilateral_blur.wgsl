struct Params {
    taps: i32,  // on each side
    stride: f32,
    most_unlike: f32,
}

// W has the weights of the taps, followed by 257 weights for how different two colours are.
fn likeness(first: i32, unlike: f32) -> f32 {
    let s = clamp(unlike / P.most_unlike, 0.0, 1.0) * 256.0;
    let k = min(i32(floor(s)), 255);
    return mix(W[first + k], W[first + k + 1], s - f32(k));
}

// Taps that are one texel apart lie exactly on texels.
fn tap(i: vec2i, way: vec2i, on_texels: bool) -> vec4f {
    if on_texels { return textureLoad(t0, clamp(i + way - H.src[0].xy, vec2i(0), H.src[0].zw - 1), 0); }
    return fx_at0(vec2f(i) + 0.5 + vec2f(way) * P.stride, EDGE_CLAMP);
}

fn blur(i: vec2i, on_texels: bool) -> vec4f {
    let c = fx_load0(i, EDGE_CLAMP);
    let side = 2 * P.taps + 1;
    var total = vec4f(0.0);
    var weight = 0.0;
    for (var y = 0; y < side; y++) {
        for (var x = 0; x < side; x++) {
            let near = W[y * side + x];
            if near == 0.0 { continue; }
            let q = tap(i, vec2i(x, y) - P.taps, on_texels);
            let d = q - c;
            let w = near * likeness(side * side, dot(d, d));
            total += q * w;
            weight += w;
        }
    }
    return work(select(c, total / weight, weight > 0.0));
}

@fragment fn bilateral(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    return blur(fx_pixel(pos), false);
}
@fragment fn bilateral_on_texels(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    return blur(fx_pixel(pos), true);
}

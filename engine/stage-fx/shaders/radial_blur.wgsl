struct Params {
    center: vec2f,
    taps: u32,
}

// Each tap is a 2 by 2 matrix about the centre, and a weight.
@fragment fn affine(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let d = fx_center(pos) - P.center;
    var total = vec4f(0.0);
    for (var i = 0u; i < P.taps * 5u; i += 5u) {
        let moved = vec2f(W[i] * d.x + W[i + 1u] * d.y, W[i + 2u] * d.x + W[i + 3u] * d.y);
        total += fx_at0(P.center + moved, EDGE_TRANSPARENT) * W[i + 4u];
    }
    return work(total);
}

struct Params {
    step: vec2f,
    taps: u32,
}

// Averages texels on a line, with as many before the texel as after it.
@fragment fn line(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_center(pos);
    let middle = f32(P.taps - 1u) * 0.5;
    var total = vec4f(0.0);
    for (var i = 0u; i < P.taps; i++) {
        total += fx_at0(p + P.step * (f32(i) - middle), EDGE_TRANSPARENT);
    }
    return work(total / f32(P.taps));
}

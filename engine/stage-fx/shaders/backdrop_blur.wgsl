struct Params {
    tint: f32,
    under: u32,
    gain: f32,
}

// t1 is the blurred picture behind the layer.
@fragment fn backdrop_blur(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    let b = fx_load1(i, EDGE_TRANSPARENT);
    if P.under == 1u { return work(c + b * (fx_sat(c.a * P.gain) * (1.0 - c.a))); }
    return work(b * (c.a * (1.0 - P.tint)) + c * P.tint);
}

struct Params {
    color_a: vec4f,
    color_b: vec4f,
    threshold: f32,
    intensity: f32,
    by_alpha: u32,
    two_colors: u32,
    composite: u32,  // 0: layer behind the light, 1: on top of it, 2: no layer
    screen: u32,
}

// Keeps whatever is bright or opaque enough to glow.
@fragment fn glow_source(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let v = select(fx_luma(c.rgb / c.a), c.a, P.by_alpha == 1u);
    let f = fx_sat((v - P.threshold) / max(1.0 - P.threshold, 1.0 / 4096.0));
    if P.two_colors == 1u { return work(fx_premul(mix(P.color_b.rgb, P.color_a.rgb, f), f * c.a)); }
    return work(c * f);
}

// t1 is the blurred light.
@fragment fn glow_mix(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    let light = fx_load1(i, EDGE_TRANSPARENT) * P.intensity;
    let g = vec4f(light.rgb, min(light.a, 1.0));
    if P.composite == 2u { return work(max(g, vec4f(0.0))); }
    if P.composite == 1u { return work(c + g * (1.0 - c.a)); }
    let s = min(g.rgb, vec3f(1.0));
    let rgb = select(c.rgb + g.rgb, c.rgb + s - c.rgb * s, P.screen == 1u);
    return work(vec4f(rgb, c.a + g.a - c.a * g.a));
}

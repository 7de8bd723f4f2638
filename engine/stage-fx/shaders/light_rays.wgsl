struct Params {
    center: vec2f,
    step: f32,  // between the taps of this pass
    taps: u32,
    color: vec4f,
    threshold: f32,
    intensity: f32,
    from_source: u32,
    mode: u32,  // add, screen, or only the rays
}

// Keeps whatever is bright enough to shine.
@fragment fn rays_source(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let l = c.rgb / c.a;
    let luma = fx_luma(l);
    let a = c.a * clamp((luma - P.threshold) / max(1.0 - P.threshold, 1.0 / 4096.0), 0.0, 1.0);
    let color = select(P.color.rgb * luma, l * P.color.rgb, P.from_source == 1u);
    return work(vec4f(color * a, a * P.color.a));
}

// Averages along the line to the centre with the weights in W, which smears the picture outwards.
@fragment fn rays_outward(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_center(pos);
    let d = p - P.center;
    let r = length(d);
    let u = select(vec2f(0.0), d / r, r > 0.0);
    var total = vec4f(0.0);
    for (var i = 0u; i < P.taps; i++) {
        total += fx_at0(p - u * min(f32(i) * P.step, r), EDGE_TRANSPARENT) * W[i];
    }
    return work(total);
}

@fragment fn rays_mix(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    let g = fx_load1(i, EDGE_TRANSPARENT) * P.intensity;
    let ga = min(g.a, 1.0);
    if P.mode == 2u { return work(vec4f(max(g.rgb, vec3f(0.0)), ga)); }
    let a = c.a + ga - c.a * ga;
    let s = min(g.rgb, vec3f(1.0));
    return work(vec4f(select(c.rgb + g.rgb, c.rgb + s - c.rgb * s, P.mode == 1u), a));
}

struct Params {
    center: vec2f,
    normal: vec2f,  // across the band
    color: vec4f,
    half: f32,  // half the width of the band
    sweep: f32,
    edge: f32,
    thickness: f32,  // how far the rim extends
    shape: u32,      // linear, smooth, sharp
    reception: u32,  // add, composite
}

fn band(d: f32) -> f32 {
    let t = clamp(1.0 - d, 0.0, 1.0);
    if P.shape == 1u { return t * t * (3.0 - 2.0 * t); }
    if P.shape == 2u { return select(0.0, 1.0, d < 1.0); }
    return t;
}

fn alpha_at(p: vec2f) -> f32 {
    return fx_at0(p, EDGE_TRANSPARENT).a;
}

@fragment fn light_sweep(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_center(pos);
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    if c.a <= 0.0 { return vec4f(0.0); }
    let b = band(abs(dot(p - P.center, P.normal)) / max(P.half, 1.0 / 1024.0));

    // The rim is where the silhouette's alpha changes. Written as a loop that runs once, since software
    // drivers only skip loops.
    var rim = 0.0;
    for (var lit = P.edge > 0.0 && b > 0.0; lit; lit = false) {
        let x = vec2f(P.thickness, 0.0);
        let slope = vec2f(alpha_at(p + x) - alpha_at(p - x), alpha_at(p + x.yx) - alpha_at(p - x.yx));
        rim = clamp(length(slope), 0.0, 1.0);
    }

    let k = b * (P.sweep + rim * P.edge) * P.color.a;
    let l = c.rgb / c.a;
    let rgb = select(l + P.color.rgb * k, mix(l, P.color.rgb, clamp(k, 0.0, 1.0)), P.reception == 1u);
    return work(vec4f(max(rgb, vec3f(0.0)) * c.a, c.a));
}

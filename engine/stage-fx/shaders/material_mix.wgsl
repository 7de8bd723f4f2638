// Ways to combine the layer with a second picture. Operations are numbered from 0: mix, over, multiply,
// screen, add, subtract, difference, mask, luma, displace, light, normal_map, refract, metal.

fn lumi(p: vec2f) -> f32 {
    return fx_luma(backdrop(p).rgb);
}

fn arithmetic(mode: i32, a: vec4f, b: vec4f) -> vec4f {
    let ca = a.rgb / max(a.a, 0.000001);
    let cb = b.rgb / max(b.a, 0.000001);
    var m = ca * cb;
    switch mode {
        case 3: { m = ca + cb - ca * cb; }
        case 4: { m = ca + cb; }
        case 5: { m = max(vec3f(0.0), ca - cb); }
        case 6: { m = abs(ca - cb); }
        default: {}
    }
    return vec4f(a.rgb * (1.0 - b.a) + b.rgb * (1.0 - a.a) + m * a.a * b.a, a.a + b.a * (1.0 - a.a));
}

// Uses the brightness of the second picture as the height of a surface.
fn relief(mode: i32, p: vec2f, a: vec4f) -> vec4f {
    let x = vec2f(1.0, 0.0);
    let slope = vec2f(lumi(p - x) - lumi(p + x), lumi(p - x.yx) - lumi(p + x.yx)) * P.distance_px;
    let n = normalize(vec3f(slope, 1.0));
    let angle = P.light_angle * FX_PI / 180.0;
    let facing = max(0.0, dot(n, normalize(vec3f(fx_cos(angle), fx_sin(angle), 0.6))));
    let shine = P.shine_color.rgb * (pow(facing, 8.0) * P.specular);
    switch mode {
        case 10: { return vec4f(a.rgb * (0.45 + 0.55 * facing) + shine * a.a, a.a); }
        case 11: { return vec4f((n * 0.5 + 0.5) * a.a, a.a); }
        case 12: { return src_clamp(p + n.xy * P.distance_px); }
        default: {
            let ray = reflect(vec3f(0.0, 0.0, -1.0), n);
            let env = src_clamp(ctx_origin() + (ray.xy * 0.5 + 0.5) * ctx_size());
            return vec4f((env.rgb + shine) * a.a, a.a);
        }
    }
}

fn effect(p: vec2f) -> vec4f {
    let a = src(p);
    let b = backdrop(p);
    let mode = i32(P.operation);
    var out = b;
    if mode == 1 { out = b + a * (1.0 - b.a); }
    if mode >= 2 && mode <= 6 { out = arithmetic(mode, a, b); }
    if mode == 7 { out = a * b.a; }
    if mode == 8 { out = a * fx_sat(lumi(p)); }
    if mode == 9 { out = src_clamp(p + (b.rg - 0.5 * b.a) * P.distance_px); }
    if mode >= 10 { out = relief(mode, p, a); }
    return mix(a, out, P.factor);
}

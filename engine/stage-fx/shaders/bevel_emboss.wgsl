struct Params {
    light: vec4f,  // direction towards it: right, down, towards the viewer
    highlight: vec4f,
    shadow: vec4f,
    slope: f32,
    style: u32,
}

const INNER_BEVEL = 0u;
const OUTER_BEVEL = 1u;
const PILLOW_EMBOSS = 3u;

// Treats the soft silhouette in t0 as a landscape.
fn height(i: vec2i) -> f32 {
    let g = fx_load0(i, EDGE_TRANSPARENT).a;
    switch P.style {
        case INNER_BEVEL: { return fx_sat(2.0 * g - 1.0); }
        case OUTER_BEVEL: { return fx_sat(2.0 * g); }
        case PILLOW_EMBOSS: { return abs(2.0 * g - 1.0); }
        default: { return g; }
    }
}

// How much brighter or darker than flat ground.
@fragment fn bevel_shade(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let x = vec2i(1, 0);
    let rise = vec2f(height(i + x) - height(i - x), height(i + x.yx) - height(i - x.yx)) * 0.5;
    let lit = dot(normalize(vec3f(-rise * P.slope, 1.0)), P.light.xyz);
    let flat_lit = P.light.z;
    return work(vec4f(fx_sat((lit - flat_lit) / max(1.0 - flat_lit, 1.0 / 4096.0)),
                      fx_sat((flat_lit - lit) / max(flat_lit, 1.0 / 4096.0)), 0.0, 1.0));
}

// t1 has the results of bevel_shade.
@fragment fn bevel_apply(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let i = fx_pixel(pos);
    let c = fx_load0(i, EDGE_TRANSPARENT);
    let shades = fx_load1(i, EDGE_CLAMP);
    let bright = fx_sat(shades.r) * P.highlight.a;
    let dark = fx_sat(shades.g) * P.shadow.a;
    var inside = c;
    if P.style != OUTER_BEVEL && c.a > 0.0 {
        let l = c.rgb / c.a;
        let lit = mix(l, l + P.highlight.rgb - l * P.highlight.rgb, bright);
        inside = fx_premul(max(mix(lit, lit * P.shadow.rgb, dark), vec3f(0.0)), c.a);
    }
    if P.style == INNER_BEVEL { return work(inside); }
    let around = fx_premul(P.highlight.rgb, bright) + fx_premul(P.shadow.rgb, dark) * (1.0 - bright);
    return work(inside + around * (1.0 - c.a));
}

struct Params {
    center: vec2f,
    amplitude: f32,
    frequency: f32,
    phase: f32,
    dispersion: f32,
    radius: f32,
    roughness: f32,
    repeat_edge: u32,
    aspect: f32,
    falloff: f32,
    radial_mode: u32,
    highlight: vec4f,
    intensity: f32,
}

// Where a texel comes from, and how the wave is lit there.
struct Refraction {
    uv: vec2f,
    light: vec3f,
}

// Rings around the centre that fade with distance.
fn ripple(p: vec2f, d: vec2f) -> Refraction {
    let q = vec2f(d.x, d.y / P.aspect);
    let away = length(q);
    let normal = vec2f(q.x, q.y / P.aspect);
    let k = away / P.falloff;
    let envelope = 1.0 / (1.0 + k * k);
    let phase = away * P.frequency - P.phase;
    let crest = max(0.0, fx_cos(phase));
    return Refraction(p + normal / max(1.0, length(normal)) * (P.amplitude * envelope * fx_sin(phase)),
                      P.highlight.rgb * (P.highlight.a * P.intensity * envelope * crest * crest));
}

// Two crossing series of waves, one slow and one rough.
fn cross_waves(p: vec2f, d: vec2f) -> Refraction {
    let q = d * P.frequency;
    let a = P.phase;
    let swell = vec2f(fx_cos(q.y + 0.48 * q.x - a), fx_sin(q.x + 0.28 * q.y + a));
    let rough = vec2f(fx_sin(1.72 * q.y - 1.21 * q.x + 1.3 * a), fx_cos(1.93 * q.x - 0.77 * q.y - 1.1 * a));
    return Refraction(p + vec2f(0.78, 1.0) * mix(swell, rough, P.roughness) * P.amplitude, vec3f(0.0));
}

@fragment fn wave_refraction(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_center(pos);
    let d = p - P.center;
    let edge = select(EDGE_TRANSPARENT, EDGE_CLAMP, P.repeat_edge != 0u);
    var wave: Refraction;
    if P.radial_mode != 0u { wave = ripple(p, d); } else { wave = cross_waves(p, d); }
    var c = fx_at0(wave.uv, edge);
    // Red and blue are shifted away from green. The result covers everything that any of them covers, so that
    // the fringes keep their premultiplied colours. Written as a loop that runs once, since software drivers
    // only skip loops.
    for (var split = P.dispersion != 0.0; split; split = false) {
        let radial = d / max(P.radius, length(d));
        let delta = P.dispersion * radial * dot(radial, radial);
        let red = fx_at0(wave.uv - delta, edge);
        let blue = fx_at0(wave.uv + delta, edge);
        c = vec4f(red.r, c.g, blue.b, max(max(red.a, blue.a), c.a));
    }
    return work(vec4f(c.rgb + wave.light * c.a, c.a));
}

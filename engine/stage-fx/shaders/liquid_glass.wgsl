// A pane or drop of glass over the picture behind the layer. Sizes are relative to a frame in which the
// layer's shorter side is 400 units. Surfaces are numbered from 0: alpha, sphere, panel.

fn bell(x: f32) -> f32 {
    return exp(-x * x);
}

// How far a point is outside the surface, in halves of the shorter side.
fn surface_distance(p: vec2f, box: vec2f) -> f32 {
    if P.surface == 1.0 { return length(p / box) - 1.0; }
    let radius = max(0.001, P.curvature);
    let w = abs(p) - box + radius;
    let a = max(w, vec2f(0.0));
    return pow(a.x * a.x * a.x + a.y * a.y * a.y, 1.0 / 3.0) + min(max(w.x, w.y), 0.0) - radius;
}

// The direction out of the surface, and how deep the point is in it, as a negative number.
fn shape_at(p: vec2f, q: vec2f, box: vec2f, scale: f32) -> vec3f {
    if P.surface == 0.0 {
        var v = vec2f(0.0);
        let step = max(1.0, scale * P.thickness * 4.0);
        for (var i = 1; i <= 6; i++) {
            let x = vec2f(f32(i) * step, 0.0);
            v += vec2f(src(p - x).a - src(p + x).a, src(p - x.yx).a - src(p + x.yx).a);
        }
        return vec3f(v, -max(0.0, 6.0 - length(v)) * 4.0);
    }
    let at = q / 200.0;
    let x = vec2f(0.0025, 0.0);
    return vec3f(surface_distance(at + x, box) - surface_distance(at - x, box),
                 surface_distance(at + x.yx, box) - surface_distance(at - x.yx, box),
                 200.0 * surface_distance(at, box));
}

fn effect(p: vec2f) -> vec4f {
    let base = src(p);
    if base.a <= 0.0 || P.glass_mix == 0.0 { return base; }
    let middle = ctx_size() / 2.0;
    let short = min(middle.x, middle.y);
    let scale = short / 200.0;
    let q = (p - ctx_origin() - middle) / scale;
    let shape = shape_at(p, q, middle / short, scale);
    let n = shape.xy / max(0.00001, length(shape.xy));
    let d = shape.z;

    // Where the light comes from: how it is bent, and how far red and blue are from green.
    let r = fx_sat(1.0 + d / 200.0);
    let rim = r * r * r * r;
    var offset = q * (0.046 - 0.115 * rim - 0.65 * rim * rim * r * r) - vec2f(0.0, 0.5);
    var split = n * (0.95 + 12.0 * rim);
    if P.surface != 1.0 {
        let lens = exp(min(0.0, d) / 31.0);
        offset = -n * 44.0 * lens;
        split = n * (1.0 + 21.0 * lens);
    }
    if P.surface == 2.0 {
        offset += vec2f(19.0 + 6.0 * fx_sin((q.y + 916.0) * 0.018) + 10.0 * bell((q.y + 28.0) / 80.0), -9.0);
        split += vec2f(7.0, -4.0) * exp(min(0.0, d) / 96.0);
    }
    let uv = p + scale * P.refraction * P.thickness * offset;
    split *= scale * P.dispersion * P.thickness;
    let red = backdrop(uv - split);
    let green = backdrop(uv);
    let blue = backdrop(uv + split);

    let angle = P.light_angle * FX_PI / 180.0;
    let fresnel = pow(fx_sat(abs(dot(n, vec2f(fx_sin(angle), fx_cos(angle))))), 4.5);
    var rgb = vec3f(red.r, green.g, blue.b) * vec3f(0.973, 0.989, 1.0) +
        vec3f(0.0002, 0.0005, 0.003) * (1.0 - 0.7 * fresnel);
    if P.surface == 1.0 {
        let scatter = bell((length(q) - 181.0) / 19.0) * bell((n.x + 0.68) / 0.57) * max(0.0, -n.y);
        rgb += (vec3f(0.031, 0.18, 0.125) * scatter + vec3f(0.015, 0.031, 0.043) * max(n.y, 0.0)) * P.specular;
    }

    // The rim: a dark line, and a bright one on the side that faces the light.
    let edge = d / P.rim_width;
    let profile = bell((edge + 1.55) / 1.75);
    let glint = vec3f(bell((edge + 1.55 + 1.1 * n.x) / 1.49), bell((edge + 1.55) / 1.53),
                      bell((edge + 1.55 - 1.1 * n.x) / 1.54));
    let highlight = glint * (vec3f(0.8, 1.83, 2.2) + vec3f(0.0, 0.6, 0.45) * max(0.0, -n.y) +
        vec3f(0.6, 0.0, 0.0) * max(0.0, n.y)) * fresnel;
    rgb = mix(rgb, vec3f(0.001, 0.011, 0.035), profile * (1.0 - fresnel) * 0.96);
    rgb += P.specular * (highlight + vec3f(0.055, 0.086, 0.18) * bell(edge / 6.5) * fresnel);
    rgb = mix(rgb, P.glass_color.rgb, P.tint);

    let covered = max(max(red.a, max(green.a, blue.a)), fx_sat(length(highlight) * P.specular + P.tint));
    let mask = select(1.0 - smoothstep(-0.6, 0.6, d * scale), 1.0, P.surface == 0.0);
    return mix(base, vec4f(rgb, covered) * (base.a * P.transmission * mask), P.glass_mix);
}

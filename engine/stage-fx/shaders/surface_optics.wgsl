// Surface filters: inversion, and glass that refracts what is behind it.

struct Params {
    optical: vec4f,
    light: vec4f,
}

@fragment fn invert_color(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let c = fx_load0(fx_pixel(pos), EDGE_TRANSPARENT);
    return work(vec4f(mix(c.rgb, c.a - c.rgb, P.optical.x), c.a));
}

// For every texel inside the shape, finds the direction to the nearest texel outside. At first, only the
// border of the picture is known, which counts as outside.
@fragment fn seed(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    if fx_load0(fx_pixel(pos), EDGE_TRANSPARENT).a * P.optical.y < 0.5 { return vec4f(0.0); }
    let p = vec2f(floor(pos.xy));
    let near = -p - 1.0;
    let far = vec2f(H.out_size) - p;
    let v = select(near, far, far < -near);
    return work(vec4f(select(vec2f(0.0, v.y), vec2f(v.x, 0.0), abs(v.x) < abs(v.y)), 0.0, 0.0));
}

// Then each texel asks neighbours at ever shorter distances.
@fragment fn propagate(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = vec2i(pos.xy);
    let step = i32(P.optical.x);
    var best = textureLoad(t0, p, 0).xy;
    if all(best == vec2f(0.0)) { return vec4f(0.0); }
    for (var j = -1; j <= 1; j++) {
        for (var i = -1; i <= 1; i++) {
            let way = vec2i(i, j) * step;
            let q = p + way;
            if any(q < vec2i(0)) || any(q >= H.out_size) { continue; }
            let candidate = textureLoad(t0, q, 0).xy + vec2f(way);
            if dot(candidate, candidate) < dot(best, best) { best = candidate; }
        }
    }
    return work(vec4f(best, 0.0, 0.0));
}

fn depth_at(i: vec2i) -> f32 {
    return length(fx_load2(i, EDGE_TRANSPARENT).xy);
}

// t1 is the picture behind the layer, and t2 has the directions out of the shape.
//   optical: depth, refraction, dispersion, gain; light: direction, intensity, splay.
@fragment fn glass(@builtin(position) pos: vec4f) -> @location(0) vec4f {
    let p = fx_pixel(pos);
    let c = fx_load0(p, EDGE_TRANSPARENT);
    let m = fx_sat(c.a * P.optical.w);
    if m <= 0.0 { return vec4f(0.0); }
    let depth = P.optical.x;
    let d = depth_at(p);
    let x = vec2i(1, 0);
    let slope = vec2f(depth_at(p - x) - depth_at(p + x), depth_at(p - x.yx) - depth_at(p + x.yx));
    let n = slope / max(1e-6, length(slope));

    let t = fx_sat(1.0 - d / depth);
    let shift = n * (P.optical.y * t * t * depth);
    let split = 0.5 * P.optical.z;
    let at = fx_center(pos);
    let red = fx_at1(at + shift * (1.0 - split), EDGE_CLAMP).r;
    let green = fx_at1(at + shift, EDGE_CLAMP);
    let blue = fx_at1(at + shift * (1.0 + split), EDGE_CLAMP).b;

    let band = fx_sat(1.0 - d / (depth * (0.25 + 0.75 * P.light.w)));
    let light = P.light.z * max(0.0, dot(n, P.light.xy)) * band * band;
    let behind = vec4f(mix(vec3f(red, green.g, blue), vec3f(1.0), light), fx_sat(green.a + light));
    return work(c + behind * (m * (1.0 - c.a)));
}

// Gradients, and a painted sea. Patterns are numbered from 0: tide, mesh, radial, linear, silk, noise, conic.

fn corner(k: f32) -> f32 {
    return fract(fx_sin(k) * 43758.5453);
}
// Smooth random values, one per unit.
fn field(p: vec2f) -> f32 {
    let i = floor(p);
    let f = p - i;
    let u = f * f * (3.0 - 2.0 * f);
    let k = i.x + 57.0 * i.y;
    return mix(mix(corner(k), corner(k + 1.0), u.x), mix(corner(k + 57.0), corner(k + 58.0), u.x), u.y);
}

// Converts an sRGB colour to the picture's own space.
fn held(c: vec3f) -> vec3f {
    let linear = select(pow((c + 0.055) / 1.055, vec3f(2.4)), c / 12.92, c <= vec3f(0.04045));
    return select(linear, c, P.gamma_space > 0.0);
}

// Doesn't use `pow`, which fails for negative numbers.
fn bell(x: f32) -> f32 {
    return exp(-x * x);
}

// A curve between two heights with given slopes at both ends.
fn hermite(t: f32, from_y: f32, from_slope: f32, to_y: f32, to_slope: f32) -> f32 {
    let s = t * t;
    let c = s * t;
    return (2.0 * c - 3.0 * s + 1.0) * from_y + (c - 2.0 * s + t) * from_slope + (3.0 * s - 2.0 * c) * to_y +
        (c - s) * to_slope;
}
fn crest_height(x: f32) -> f32 {
    let wave = select(hermite((x - 400.0) / 378.0, 436.0, 40.0, 588.0, 210.0),
                      hermite(x / 400.0, 610.0, -60.0, 436.0, -40.0), x < 400.0);
    return mix(500.0, wave, P.bend);
}

// The sea, on a sheet of 778 by 1114, in colours from 0 to 255.
fn paint_tide(at: vec2f) -> vec3f {
    let y = at.y;
    var sky = mix(vec3f(47.0, 113.0, 185.0), vec3f(128.0, 172.0, 205.0), smoothstep(60.0, 260.0, y));
    sky = mix(sky, vec3f(222.0, 215.0, 181.0), smoothstep(230.0, 470.0, y));

    let eddy = 9.0 * fx_sin(at.x * 0.011 + y * 0.006) + 5.0 * fx_sin(at.x * 0.027 - y * 0.013);
    let depth = y - crest_height(at.x) + eddy * smoothstep(20.0, 160.0, y - crest_height(at.x));
    var sea = mix(vec3f(120.0, 190.0, 226.0), vec3f(26.0, 78.0, 202.0), smoothstep(0.0, 130.0, depth));
    sea = mix(sea, vec3f(9.0, 30.0, 118.0), smoothstep(120.0, 330.0, depth));
    sea = mix(sea, vec3f(0.0, 0.0, 31.0), smoothstep(300.0, 560.0, depth));

    // A fold in the foreground, lit from the right.
    let fold = 830.0 + 70.0 * fx_sin(at.x * 0.006 + 0.8) - 0.12 * at.x;
    let lit = bell((y - fold) / 34.0) * smoothstep(120.0, 700.0, at.x);
    sea += vec3f(34.0, 92.0, 150.0) * lit;
    sea += vec3f(20.0, 60.0, 70.0) * (smoothstep(480.0, 778.0, at.x) * bell((depth - 90.0) / 70.0));

    // Thin lines follow the crest, with a bright one on top of it.
    let lines = bell((depth - 22.0) / 5.0) + 0.6 * bell((depth - 47.0) / 7.0);
    sea += vec3f(60.0, 66.0, 54.0) * lines;
    let shine = vec3f(250.0, 246.0, 226.0) * (0.55 * P.sheen * bell((depth - 3.0) / 6.0));
    return mix(sky, sea, smoothstep(-3.0, 3.0, depth)) + shine;
}

// How much a colour differs from the default.
fn tint(c: vec4f, r: f32, g: f32, b: f32) -> vec4f {
    return c - vec4f(held(vec3f(r, g, b) / 255.0), 1.0);
}

// The picture has its own palette, which is tinted if the colours differ from the defaults.
fn tide(at: vec2f, pixel: vec2f) -> vec4f {
    let dither = (fract(52.982 * fract(dot(floor(pixel), vec2f(0.06711056, 0.00583715)))) - 0.5) * 2.2;
    let painted = held(clamp((paint_tide(at) + dither) / 255.0, vec3f(0.0), vec3f(1.0)));
    let sky = mix(tint(P.color_a, 47.0, 113.0, 185.0), tint(P.color_b, 222.0, 215.0, 181.0),
                  smoothstep(190.0, 470.0, at.y));
    let sea = mix(tint(P.color_c, 26.0, 78.0, 202.0), tint(P.color_d, 0.0, 0.0, 31.0),
                  smoothstep(570.0, 1040.0, at.y));
    let c = vec4f(painted, 1.0) + mix(sky, sea, smoothstep(-15.0, 28.0, at.y - crest_height(at.x)));
    return vec4f(clamp(c.rgb, vec3f(0.0), vec3f(max(c.a, 0.0))), c.a);
}

fn four_colors(t: f32) -> vec4f {
    let ab = mix(P.color_a, P.color_b, smoothstep(0.0, 0.333, t));
    let abc = mix(ab, P.color_c, smoothstep(0.333, 0.667, t));
    return mix(abc, P.color_d, smoothstep(0.667, 1.0, t));
}

fn pattern_at(uv: vec2f, phase: f32, pixel: vec2f) -> vec4f {
    switch i32(P.pattern) {
        case 0: { return tide(uv * vec2f(778.0, 1114.0), pixel); }
        case 1: {
            let f = smoothstep(vec2f(0.0), vec2f(1.0), uv);
            return mix(mix(P.color_a, P.color_b, f.x), mix(P.color_c, P.color_d, f.x), f.y);
        }
        case 2: { return four_colors(1.6 * length(uv - 0.5)); }
        case 3: { return four_colors(uv.y); }
        case 4: {
            let bend = 3.0 * P.bend * fx_cos(4.0 * uv.x + phase);
            return four_colors(0.5 + 0.5 * fx_sin(5.0 * P.frequency * uv.y + bend + phase));
        }
        case 5: {
            let p = uv * P.frequency;
            return four_colors(0.7 * field(p + phase) + 0.3 * field(3.0 * p - phase));
        }
        default: {
            let r = uv - 0.5;
            return four_colors(fract(fx_atan2(r.y, r.x) / 6.283185 + 0.5 + phase / 6.283185));
        }
    }
}

fn effect(p: vec2f) -> vec4f {
    let input = src(p);
    if input.a <= 0.0 { return vec4f(0.0); }
    let q = ((p - ctx_origin()) / ctx_size() - vec2f(P.gradient_x, P.gradient_y)) / P.gradient_zoom;
    let angle = P.gradient_angle * FX_PI / 180.0;
    let axis = vec2f(fx_cos(angle), fx_sin(angle));
    let phase = P.phase * FX_PI / 180.0;
    var uv = vec2f(dot(q, axis), dot(q, vec2f(-axis.y, axis.x))) + 0.5;
    uv.y += P.ripple * 0.15 * fx_sin(uv.x * P.frequency * 6.283185 + phase);
    uv.x += P.ripple * 0.12 * fx_cos(uv.y * P.frequency * 3.4 + phase);
    let away = (uv - vec2f(P.point_x, P.point_y)) / P.falloff;
    let c = mix(pattern_at(uv, phase, p), P.point_color, exp(-dot(away, away)) * P.influence);
    return c * input.a;
}

struct Params {
    rows: array<vec4f, 3>,  // from canvas pixels to homogeneous layer pixels
    edges: array<vec4f, 6>,  // a x + b y + c >= 0 inside
    count: u32,
    encoding: u32,
    taps: u32,
    pad: u32,
}
@group(0) @binding(0) var<uniform> p: Params;
@group(0) @binding(1) var src: texture_2d<f32>;

struct Footprint {
    point: vec2f,
    coverage: f32,
}

// The area and centre of the part of a pixel that is inside the polygon.
fn footprint(at: vec2f) -> Footprint {
    if p.count == 0u { return Footprint(at, 0.0); }
    var whole = true;
    for (var k = 0u; k < p.count; k++) {
        let e = p.edges[k];
        let extent = 0.5 * (abs(e.x) + abs(e.y));
        let d = e.x * at.x + e.y * at.y + e.z;
        if d <= -extent { return Footprint(at, 0.0); }
        if d < extent { whole = false; }
    }
    if whole { return Footprint(at, 1.0); }

    // A square cut by six lines has at most ten corners. Offsets are relative to its centre, which keeps them
    // precise.
    var corners: array<vec2f, 10>;
    corners[0] = vec2f(-0.5, -0.5);
    corners[1] = vec2f(0.5, -0.5);
    corners[2] = vec2f(0.5, 0.5);
    corners[3] = vec2f(-0.5, 0.5);
    var n = 4u;
    for (var k = 0u; k < p.count; k++) {
        let e = p.edges[k];
        let c = e.x * at.x + e.y * at.y + e.z;
        var cut: array<vec2f, 10>;
        var m = 0u;
        for (var i = 0u; i < n; i++) {
            let a = corners[i];
            let b = corners[(i + 1u) % n];
            let da = e.x * a.x + e.y * a.y + c;
            let db = e.x * b.x + e.y * b.y + c;
            if da >= 0.0 && m < 10u {
                cut[m] = a;
                m++;
            }
            if (da >= 0.0) != (db >= 0.0) && m < 10u {
                cut[m] = a + (b - a) * (da / (da - db));
                m++;
            }
        }
        if m < 3u { return Footprint(at, 0.0); }
        corners = cut;
        n = m;
    }
    var area = 0.0;
    var sum = vec2f(0.0);
    for (var i = 0u; i < n; i++) {
        let a = corners[i];
        let b = corners[(i + 1u) % n];
        area += a.x * b.y - a.y * b.x;
        sum += a;
    }
    return Footprint(at + sum / f32(n), saturate(abs(area) * 0.5));
}

fn inside(at: vec2f) -> bool {
    for (var k = 0u; k < p.count; k++) {
        if p.edges[k].x * at.x + p.edges[k].y * at.y + p.edges[k].z < 0.0 { return false; }
    }
    return true;
}

fn homogeneous(at: vec2f) -> vec3f {
    let q = vec3f(at, 1.0);
    return vec3f(dot(p.rows[0].xyz, q), dot(p.rows[1].xyz, q), dot(p.rows[2].xyz, q));
}

fn samples(span: f32) -> u32 {
    if span <= 1.25 { return 1u; }
    return u32(min(ceil(span), f32(p.taps)));
}

fn projected(at: vec2f) -> vec4f {
    let foot = footprint(at);
    if foot.coverage == 0.0 { return vec4f(0.0); }
    let h = homogeneous(foot.point);
    if h.z <= 0.0 { return vec4f(0.0); }
    let uv = h.xy / h.z;
    let dx = (vec2f(p.rows[0].x, p.rows[1].x) - uv * p.rows[2].x) / h.z;
    let dy = (vec2f(p.rows[0].y, p.rows[1].y) - uv * p.rows[2].y) / h.z;
    let span = vec2f(length(dx), length(dy));
    let nx = samples(span.x);
    let ny = samples(span.y);
    if nx == 1u && ny == 1u { return bilinear(uv - 0.5) * foot.coverage; }

    var sum = vec4f(0.0);
    var hits = 0.0;
    for (var y = 0u; y < ny; y++) {
        for (var x = 0u; x < nx; x++) {
            // If there are fewer samples than texels, each takes a different place within its cell; otherwise
            // they would miss details that lie in rows.
            var offset = vec2f(0.5);
            if span.x > f32(p.taps) { offset.x = (f32((13u * x + 7u * y) % p.taps) + 0.5) / f32(p.taps); }
            if span.y > f32(p.taps) { offset.y = (f32((3u * x + 11u * y) % p.taps) + 0.5) / f32(p.taps); }
            let sample = at + (vec2f(f32(x), f32(y)) + offset) / vec2f(f32(nx), f32(ny)) - 0.5;
            if foot.coverage < 1.0 && !inside(sample) { continue; }
            let q = homogeneous(sample);
            if q.z > 0.0 {
                sum += bilinear(q.xy / q.z - 0.5);
                hits += 1.0;
            }
        }
    }
    if hits == 0.0 { return bilinear(uv - 0.5) * foot.coverage; }
    return sum * foot.coverage / hits;
}

@fragment fn project(@builtin(position) at: vec4f) -> @location(0) vec4f {
    return work(projected(at.xy));
}

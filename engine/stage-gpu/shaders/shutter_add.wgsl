// Adds a picture to the sum. The first one overwrites the sum of an earlier frame.
@group(0) @binding(0) var<uniform> count: u32;
@group(0) @binding(1) var src: texture_2d<f32>;
@group(0) @binding(2) var<storage, read_write> sum: array<vec4f>;

@compute @workgroup_size(8, 8) fn add_sample(@builtin(global_invocation_id) at: vec3u) {
    let size = textureDimensions(src);
    if any(at.xy >= size) { return; }
    let i = at.y * size.x + at.x;
    let c = textureLoad(src, at.xy, 0);
    if count == 0u { sum[i] = c; } else { sum[i] += c; }
}

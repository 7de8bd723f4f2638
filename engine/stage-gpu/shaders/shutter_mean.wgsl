@group(0) @binding(0) var<uniform> p: vec4f;  // width, count
@group(0) @binding(1) var<storage, read> sum: array<vec4f>;

@fragment fn mean(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2u(at.xy);
    return work(sum[i.y * u32(p.x) + i.x] / p.y);
}

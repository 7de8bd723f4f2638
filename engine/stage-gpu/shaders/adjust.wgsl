@group(0) @binding(0) var<uniform> amount: vec4f;
@group(0) @binding(1) var original: texture_2d<f32>;
@group(0) @binding(2) var processed: texture_2d<f32>;
@group(0) @binding(3) var layer: texture_2d<f32>;

@fragment fn adjust(@builtin(position) at: vec4f) -> @location(0) vec4f {
    let i = vec2u(at.xy);
    let k = saturate(textureLoad(layer, i, 0).a) * amount.x;
    return work(mix(textureLoad(original, i, 0), textureLoad(processed, i, 0), k));
}

/** The picture of the layer that an effect names in its `layerInput`; transparent where there is none. */
export const LAYER_INPUT_WGSL = /* wgsl */ `
@group(0) @binding(5) var layerTexture: texture_2d<f32>;

fn layerAt(uv: vec2f) -> vec4f {
  return textureSampleLevel(layerTexture, inputSampler, uv, 0.0);
}
`

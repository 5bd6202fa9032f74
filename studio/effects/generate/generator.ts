/*
 * Holds the WGSL helpers and parameter specs that the generators share. The shader text is put in
 * front of a generator's own code, so its function names must not be declared there again. An
 * effect ends either in fillWith, which keeps the layer's alpha, or in overlayWith, which can also
 * show the element alone.
 */
import { booleanParam, numberParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/** For effects that draw something new: they never cover more than the layer does. */
export const GENERATE_WGSL = /* wgsl */ `${EFFECT_INPUT_WGSL}
fn original(input: VertexOutput) -> vec4f {
  return inputAt(input.uv);
}

fn fillWith(layer: vec4f, color: vec3f, blend: f32) -> vec4f {
  return vec4f(mix(color, layer.rgb, blend), layer.a);
}

/** Lays an element over the layer, or shows it alone. */
fn overlayWith(layer: vec4f, element: vec4f, onOriginal: f32) -> vec4f {
  if (onOriginal > 0.5) { return vec4f(mix(layer.rgb, element.rgb, element.a), layer.a); }
  return vec4f(element.rgb, layer.a * element.a);
}

/** How much of a pixel lies this far inside an edge. */
fn edgeCover(distance: f32, feather: f32) -> f32 {
  return clamp(distance / max(feather, 1.0) + 0.5, 0.0, 1.0);
}

fn segmentDistance(position: vec2f, start: vec2f, end: vec2f) -> f32 {
  let path = end - start;
  let along = clamp(dot(position - start, path) / max(dot(path, path), 1e-12), 0.0, 1.0);
  return distance(position, start + path * along);
}
`

/**
 * At 0 only the generated colour shows, at 100 only the layer's.
 */
export const blendParam = numberParam('Blend With Original', 0, 0, 100)
/**
 * When off, the element's cover cuts down the layer's alpha.
 */
export const onOriginalParam = booleanParam('Composite On Original', true)
export const opacityParam = numberParam('Opacity', 100, 0, 100)

/** A place in fractions of the frame, which may lie outside it. */
export const positionParam = (label: string, defaultValue: number, step = 0.01) =>
  numberParam(label, defaultValue, -1, 2, step)

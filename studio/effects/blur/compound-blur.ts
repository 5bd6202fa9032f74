/*
 * Wraps blurEffect with a gather whose radius differs from pixel to pixel, steered by a second
 * layer. The maximum decides for the whole frame whether one identity pass or two passes run. The
 * shader then scales it by the map's brightness times its alpha, so a transparent map pixel counts
 * as dark. With a maximum of 20, a brightness of 0.25 gives a radius of 5, or 15 when inverted.
 */
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { LAYER_INPUT_WGSL } from '../layer-input'
import { lengthParam } from '../packing'
import { booleanParam, layerParam, pixelParam } from '../param-specs'
import { discTapCount } from './bilateral-blur'
import { blurEffect, blurModeFor, blurPassCount } from './blur-effect'

/** Blurs each pixel as much as another layer is bright there. */
export const compoundBlur: GpuEffectDefinition = {
  ...blurEffect({
    id: 'gpu-compound-blur',
    name: 'Compound Blur',
    entryPoint: 'compoundBlurFragment',
    params: {
      blurLayer: layerParam('Blur Layer'),
      maximumBlur: pixelParam('Maximum Blur', 20, 0, 100, 0.5),
      invert: booleanParam('Invert Blur', false),
    },
    uniforms: ['mode', 'maximumBlur', 'taps', 'invert', 'pixelWidth', 'pixelHeight'],
    uniformSize: 32,
    passes: (values) => blurPassCount(maximumBlurOf(values) >= 0.5),
    pack(values, width, height, pass) {
      // The tap count follows this maximum and not the radius at a pixel: 5 gives 79 taps, and 20
      // reaches the cap of 256.
      const maximumBlur = maximumBlurOf(values)
      return [
        blurModeFor(maximumBlur >= 0.5, pass),
        maximumBlur,
        discTapCount(maximumBlur),
        values.invert === true ? 1 : 0,
        1 / width,
        1 / height,
      ]
    },
    gather: /* wgsl */ `${LAYER_INPUT_WGSL}
const GOLDEN_ANGLE = 2.39996322972865332;

fn gather(uv: vec2f) -> vec4f {
  let map = layerAt(uv);
  let brightness = luminance(map.rgb) * map.a;
  let radius = blur.maximumBlur * select(brightness, 1.0 - brightness, blur.invert > 0.5);
  var sum = inputAt(uv);
  if (radius < 0.5) { return sum; }
  var weights = 1.0;
  for (var tap = 0.0; tap < blur.taps; tap += 1.0) {
    let distance = sqrt((tap + 0.5) / blur.taps) * radius;
    let angle = tap * GOLDEN_ANGLE;
    let place = vec2f(cos(angle), sin(angle)) * distance * vec2f(blur.pixelWidth, blur.pixelHeight);
    let weight = gaussian(distance, radius / 2.0);
    sum += weight * inputAt(uv + place);
    weights += weight;
  }
  return sum / weights;
}
`,
  }),
  layerInput: 'blurLayer',
}

function maximumBlurOf(values: EffectValues): number {
  return lengthParam(values, 'maximumBlur', 20, 0, 100)
}

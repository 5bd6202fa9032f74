import { clamp } from '@/base/clamp'
import type { EffectValues } from '@/document/records'
import { finiteOr, lengthParam } from '../packing'
import { numberParam, pixelParam } from '../param-specs'
import { blurEffect, blurModeFor, blurPassCount } from './blur-effect'

/** Averages the premultiplied input over a disc, the less the further a colour is from that of the middle. */
export const BILATERAL_WGSL = /* wgsl */ `
const GOLDEN_ANGLE = 2.39996322972865332;

fn bilateralAverage(uv: vec2f, radius: f32, threshold: f32, taps: f32, pixel: vec2f) -> vec4f {
  let center = inputAt(uv);
  var sum = center;
  var weights = 1.0;
  for (var tap = 0.0; tap < taps; tap += 1.0) {
    let distance = sqrt((tap + 0.5) / taps) * radius;
    let angle = tap * GOLDEN_ANGLE;
    let color = inputAt(uv + vec2f(cos(angle), sin(angle)) * distance * pixel);
    let weight = gaussian(distance, radius / 2.0) * gaussian(length(color - center), threshold);
    sum += weight * color;
    weights += weight;
  }
  return sum / weights;
}
`

/** Softens areas of like colour and leaves the edges between them. */
export const bilateralBlur = blurEffect({
  id: 'gpu-bilateral-blur',
  name: 'Bilateral Blur',
  keepsCover: true,
  entryPoint: 'bilateralBlurFragment',
  params: {
    radius: pixelParam('Radius', 5, 0, 50, 0.5),
    threshold: numberParam('Threshold', 0.15, 0.01, 1, 0.01),
  },
  averagesLight: undefined,
  uniforms: ['mode', 'radius', 'threshold', 'taps', 'pixelWidth', 'pixelHeight'],
  uniformSize: 32,
  passes: (values) => blurPassCount(radiusOf(values) >= 0.5),
  pack(values, width, height, pass) {
    const radius = radiusOf(values)
    return [
      blurModeFor(radius >= 0.5, pass),
      radius,
      clamp(finiteOr(values.threshold, 0.15), 0.01, 1),
      discTapCount(radius),
      1 / width,
      1 / height,
    ]
  },
  gather: /* wgsl */ `${BILATERAL_WGSL}
fn gather(uv: vec2f) -> vec4f {
  let pixel = vec2f(blur.pixelWidth, blur.pixelHeight);
  return bilateralAverage(uv, blur.radius, blur.threshold, blur.taps, pixel);
}
`,
})

/** As many as the disc has pixels, within what a frame can afford. */
export function discTapCount(radius: number): number {
  return clamp(Math.round(Math.PI * radius * radius), 8, 256)
}

function radiusOf(values: EffectValues): number {
  return lengthParam(values, 'radius', 5, 0, 50)
}

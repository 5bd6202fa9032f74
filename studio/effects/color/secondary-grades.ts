/*
 * Defines two effects that correct colour only inside a mask: one selects by hue, saturation and
 * luma, the other by a shape on the frame. Each shader computes how far a pixel is selected and
 * hands that to the same WGSL functions, which invert, weaken, show or apply the mask. The
 * parameter objects also set the memory layout: uniformFields declares the struct and packInOrder
 * writes the numbers, both in key order. Adding or moving a parameter therefore changes both sides
 * at once, but uniformSize has to be kept in step by hand.
 */
import type { EffectParamSpec, EffectValues, GpuEffectDefinition } from '@/document/records'
import { finiteOr, optionIndex } from '../packing'
import { angleParam, booleanParam, numberParam, selectParam } from '../param-specs'
import { EFFECT_INPUT_WGSL } from '../prelude'

/**
 * The shared WGSL reads these two fields and those of correctionParams by name, so both effects
 * must spread them in.
 */
const maskParams = {
  invertMask: booleanParam('Invert Mask', false),
  showMask: booleanParam('Show Mask', false),
}

/**
 * The exposure counts in stops, as the shader applies exp2: 1 doubles the light and -1 halves it.
 * Only its default differs between the two effects.
 */
function correctionParams(exposure: number) {
  return {
    exposure: numberParam('Exposure', exposure, -3, 3, 0.05),
    saturation: numberParam('Saturation', 0, -100, 100),
    temperature: numberParam('Temperature', 0, -100, 100),
    tint: numberParam('Tint', 0, -100, 100),
    strength: numberParam('Strength', 1, 0, 1, 0.01),
  }
}

/**
 * Nine range fields, two mask switches and five corrections make 16 floats, the 64 bytes of the
 * uniform block. The hue width reaches to each side of the centre: with the defaults, a hue of 350
 * degrees is 10 away around the circle and fully selected, while 45 degrees lies halfway through
 * the softness and counts half. Low and high may be given in either order, since the shader sorts
 * them.
 */
const qualifierParams = {
  hueCenter: angleParam('Hue Center', 0, 0, 360),
  hueWidth: numberParam('Hue Width', 35, 0, 180),
  hueSoftness: numberParam('Hue Softness', 20, 0, 120),
  satLow: numberParam('Sat Low', 0, 0, 1, 0.01),
  satHigh: numberParam('Sat High', 1, 0, 1, 0.01),
  satSoftness: numberParam('Sat Softness', 0.1, 0, 1, 0.01),
  lumaLow: numberParam('Luma Low', 0, 0, 1, 0.01),
  lumaHigh: numberParam('Luma High', 1, 0, 1, 0.01),
  lumaSoftness: numberParam('Luma Softness', 0.1, 0, 1, 0.01),
  ...maskParams,
  ...correctionParams(0),
}

/**
 * These 14 fields leave room for the frame width and height in 64 bytes. The sizes are fractions
 * of the frame, and the mask fades inward from the edge: at width 0.5 and feather 0.3, a point 0.2
 * right of the centre has a reach of 0.8 and a mask of about 0.74.
 */
const windowParams = {
  shape: selectParam('Shape', [
    ['ellipse', 'Ellipse'],
    ['rectangle', 'Rectangle'],
  ]),
  centerX: numberParam('Center X', 0.5, 0, 1, 0.01),
  centerY: numberParam('Center Y', 0.5, 0, 1, 0.01),
  sizeX: numberParam('Width', 0.5, 0.02, 1.5, 0.01),
  sizeY: numberParam('Height', 0.5, 0.02, 1.5, 0.01),
  rotation: angleParam('Rotation', 0, -180, 180),
  feather: numberParam('Feather', 0.3, 0, 1, 0.01),
  ...maskParams,
  ...correctionParams(0.3),
}

/** The correction inside a mask, which is 1 where a pixel is selected; the uniforms are declared as `grade`. */
const MASKED_GRADE_WGSL = /* wgsl */ `
fn corrected(color: vec3f) -> vec3f {
  var graded = color * exp2(grade.exposure);
  graded += grade.temperature / 100.0 * vec3f(0.1, 0, -0.1);
  graded += grade.tint / 100.0 * vec3f(0.05, -0.1, 0.05);
  return mix(vec3f(luminance601(graded)), graded, 1.0 + grade.saturation / 100.0);
}

fn gradeWithin(color: vec4f, selected: f32) -> vec4f {
  let mask = clamp(select(selected, 1.0 - selected, grade.invertMask > 0.5) * grade.strength, 0.0, 1.0);
  if (grade.showMask > 0.5) { return vec4f(vec3f(mask), color.a); }
  return vec4f(clamp(mix(color.rgb, corrected(color.rgb), mask), vec3f(0), vec3f(1)), color.a);
}
`

/** Grades what lies in a range of hue, saturation and luma. */
export const secondaryQualifier: GpuEffectDefinition = {
  id: 'gpu-secondary-qualifier',
  name: 'Secondary Qualifier',
  category: 'color',
  keepsCover: true,
  staysInside: true,
  pointwise: true,
  params: qualifierParams,
  entryPoint: 'secondaryQualifierFragment',
  uniformSize: 64,
  packUniforms: (values) => new Float32Array(packInOrder(qualifierParams, values)),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Grade { ${uniformFields(qualifierParams)} }
@group(0) @binding(2) var<uniform> grade: Grade;
${MASKED_GRADE_WGSL}
fn withinRange(value: f32, first: f32, second: f32, softness: f32) -> f32 {
  let low = min(first, second);
  let high = max(first, second);
  let soft = max(softness, 0.0001);
  return smoothstep(low - soft, low, value) * (1.0 - smoothstep(high, high + soft, value));
}

@fragment fn secondaryQualifierFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = inputAt(input.uv);
  let hsv = rgb2hsv(color.rgb);
  let apart = abs(hsv.x - fract(grade.hueCenter / 360.0));
  let width = clamp(grade.hueWidth / 360.0, 0.0, 0.5);
  let soft = max(grade.hueSoftness / 360.0, 0.0001);
  let inHue = 1.0 - smoothstep(width, width + soft, min(apart, 1.0 - apart));
  let inSaturation = withinRange(hsv.y, grade.satLow, grade.satHigh, grade.satSoftness);
  let inLuma = withinRange(luminance601(color.rgb), grade.lumaLow, grade.lumaHigh, grade.lumaSoftness);
  return gradeWithin(color, inHue * inSaturation * inLuma);
}
`,
}

/** Grades what lies inside a soft ellipse or rectangle on the frame. */
export const powerWindow: GpuEffectDefinition = {
  id: 'gpu-power-window',
  name: 'Power Window',
  category: 'color',
  keepsCover: true,
  staysInside: true,
  params: windowParams,
  entryPoint: 'powerWindowFragment',
  uniformSize: 64,
  // Width and height come last, as in the struct. The shader needs them to measure in equal units
  // on both axes; otherwise a rotated window would be skewed.
  packUniforms: (values, width, height) =>
    new Float32Array([...packInOrder(windowParams, values), width, height]),
  shader: /* wgsl */ `${EFFECT_INPUT_WGSL}
struct Grade { ${uniformFields(windowParams)}, frameWidth: f32, frameHeight: f32 }
@group(0) @binding(2) var<uniform> grade: Grade;
${MASKED_GRADE_WGSL}
@fragment fn powerWindowFragment(input: VertexOutput) -> @location(0) vec4f {
  let aspect = max(grade.frameWidth / max(grade.frameHeight, 1.0), 0.0001);
  let away = (input.uv - vec2f(grade.centerX, grade.centerY)) * vec2f(aspect, 1);
  let angle = -grade.rotation * PI / 180.0;
  let turned = vec2f(
    away.x * cos(angle) - away.y * sin(angle),
    away.x * sin(angle) + away.y * cos(angle),
  );
  let place = abs(turned) / max(vec2f(grade.sizeX * aspect, grade.sizeY) / 2.0, vec2f(0.0001));
  let reach = select(length(place), max(place.x, place.y), grade.shape > 0.5);
  let feather = clamp(grade.feather, 0.001, 1.0);
  return gradeWithin(inputAt(input.uv), 1.0 - smoothstep(1.0 - feather, 1.0, reach));
}
`,
}

/**
 * Every field is an f32, so the fields lie four bytes apart without padding and match the packed
 * array one to one.
 */
function uniformFields(params: Record<string, EffectParamSpec>): string {
  return Object.keys(params)
    .map((key) => `${key}: f32`)
    .join(', ')
}

/** The uniform blocks hold the parameters in their order: numbers as they stand, choices and switches as 0 and up. */
function packInOrder(params: Record<string, EffectParamSpec>, values: EffectValues): number[] {
  return Object.entries(params).map(([key, { type, default: fallback, options }]) => {
    const value = values[key] ?? fallback
    // Only a real true switches on.
    if (type === 'boolean') return value === true ? 1 : 0
    if (options)
      return optionIndex(
        values,
        key,
        options.map((option) => option.value),
      )
    // A number that is not finite falls back to the default; ranges are not enforced here.
    return finiteOr(value, Number(fallback))
  })
}

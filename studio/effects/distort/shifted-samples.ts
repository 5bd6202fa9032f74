/*
 * Fills each output pixel by reading the picture at some other place, so moving content right
 * means reading from further left. Four effects do this in uv space, where 1 is the full width or
 * height. The keys in `uniforms` are packed in their listed order into `params`, which the WGSL
 * reads by the same names. Nothing is kept between pixels or frames.
 */
import { fragmentEffect } from '../fragment-effect'
import { angleParam, CENTER_PARAMS, numberParam, pixelParam } from '../param-specs'

/**
 * Two pi cut to five decimals, which keeps the slider just short of a whole turn in radians.
 */
const FULL_TURN = 6.28318

/**
 * Every pixel of a cell reads the cell's centre. With size 8 in a frame 64 wide a cell is 0.125,
 * so uv 0.2 falls in cell 1 and reads 0.1875. The floor of one pixel keeps the division by `cell`
 * from meeting zero.
 */
export const pixelate = fragmentEffect({
  id: 'gpu-pixelate',
  name: 'Pixelate',
  category: 'distort',
  keepsCover: true,
  params: { size: pixelParam('Pixel Size', 8, 1, 64) },
  entryPoint: 'pixelateFragment',
  uniforms: ['size', 'width', 'height'],
  shader: /* wgsl */ `
@fragment fn pixelateFragment(input: VertexOutput) -> @location(0) vec4f {
  let cell = max(params.size, 1.0) / vec2f(params.width, params.height);
  return inputAt((floor(input.uv / cell) + 0.5) * cell);
}
`,
})

/**
 * Red is read ahead along the angle and blue the same distance behind, while green and alpha stay
 * in place, so the outline of the layer doesn't move.
 */
export const rgbSplit = fragmentEffect({
  id: 'gpu-rgb-split',
  name: 'RGB Split',
  category: 'distort',
  keepsCover: true,
  staysInside: true,
  params: {
    amount: numberParam('Amount', 0.01, 0, 0.1, 0.001),
    angle: angleParam('Angle', 0, 0, FULL_TURN, 0.01),
  },
  entryPoint: 'rgbSplitFragment',
  uniforms: ['amount', 'angle'],
  shader: /* wgsl */ `
@fragment fn rgbSplitFragment(input: VertexOutput) -> @location(0) vec4f {
  let shift = vec2f(cos(params.angle), sin(params.angle)) * params.amount;
  let color = inputAt(input.uv);
  return vec4f(inputAt(input.uv + shift).r, color.g, inputAt(input.uv - shift).b, color.a);
}
`,
})

/**
 * The turn is strongest at the centre and falls with the square of the distance: amount 1 gives
 * 0.25 radians halfway out and none from the radius on, so the rim joins the untouched picture.
 */
export const twirl = fragmentEffect({
  id: 'gpu-twirl',
  name: 'Twirl',
  category: 'distort',
  keepsCover: true,
  params: {
    amount: numberParam('Amount', 1, -10, 10, 0.1),
    radius: numberParam('Radius', 0.5, 0.1, 1, 0.01),
    ...CENTER_PARAMS,
  },
  entryPoint: 'twirlFragment',
  uniforms: ['amount', 'radius', 'centerX', 'centerY'],
  shader: /* wgsl */ `
@fragment fn twirlFragment(input: VertexOutput) -> @location(0) vec4f {
  let center = vec2f(params.centerX, params.centerY);
  let place = input.uv - center;
  let inside = 1.0 - min(length(place) / max(params.radius, 0.0001), 1.0);
  let angle = params.amount * inside * inside;
  let turned = vec2f(
    place.x * cos(angle) - place.y * sin(angle),
    place.x * sin(angle) + place.y * cos(angle),
  );
  return inputAt(center + turned);
}
`,
})

/**
 * The order of the two pushes matters: x is moved by a wave over the y that has just been moved. A
 * frequency of 5 makes five periods across the frame.
 */
export const wave = fragmentEffect({
  id: 'gpu-wave',
  name: 'Wave',
  category: 'distort',
  keepsCover: true,
  params: {
    amplitudeX: numberParam('Horizontal Amp', 0.02, 0, 0.1, 0.001),
    amplitudeY: numberParam('Vertical Amp', 0.02, 0, 0.1, 0.001),
    frequencyX: numberParam('Horizontal Freq', 5, 1, 20, 0.5),
    frequencyY: numberParam('Vertical Freq', 5, 1, 20, 0.5),
  },
  entryPoint: 'waveFragment',
  uniforms: ['amplitudeX', 'amplitudeY', 'frequencyX', 'frequencyY'],
  shader: /* wgsl */ `
@fragment fn waveFragment(input: VertexOutput) -> @location(0) vec4f {
  var place = input.uv;
  place.y += sin(place.x * params.frequencyX * TAU) * params.amplitudeX;
  place.x += sin(place.y * params.frequencyY * TAU) * params.amplitudeY;
  return inputAt(place);
}
`,
})

import { clamp } from '@/base/clamp'
import { boundsOfPoints, distanceToSegment, type Point } from '@/base/geometry'
import { thinPath } from '@/base/thinned-path'
import type { DataTextureImage, EffectValues } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { finiteOr } from '../packing'
import { colorParam, numberParam, pixelParam, selectParam } from '../param-specs'
import { GENERATE_WGSL, positionParam } from './generator'

/** How many lines of the way share a box; what lies away from it need not look at them. */
const STRETCH = 32

/** A stroke along the way that an animated brush has come; the renderer passes that way on as `trail`. */
export const writeOn = packedEffect({
  id: 'gpu-write-on',
  name: 'Write-on',
  category: 'generate',
  params: {
    brushX: positionParam('Brush Position X', 0.5, 0.001),
    brushY: positionParam('Brush Position Y', 0.5, 0.001),
    color: colorParam('Color', '#ffffff'),
    brushSize: pixelParam('Brush Size', 20, 0, 400, 0.5),
    hardness: numberParam('Brush Hardness', 75, 0, 100),
    opacity: numberParam('Brush Opacity', 100, 0, 100),
    strokeLength: { ...numberParam('Stroke Length (frames)', 0, 0, 3600), animatable: false },
    paintStyle: {
      ...selectParam('Paint Style', [
        ['onOriginal', 'On Original Image'],
        ['onTransparent', 'On Transparent'],
        ['revealOriginal', 'Reveal Original Image'],
      ]),
      animatable: false,
    },
  },
  trail: { x: 'brushX', y: 'brushY', length: 'strokeLength' },
  dataTexture: { dimension: '2d', key: trailText, build: buildTrailTexture },
  entryPoint: 'writeOnFragment',
  pack: ({ number, share, index, rgb }, width, height) => [
    ...[...rgb('color'), share('opacity')],
    ...[Math.max(number('brushSize'), 0) / 2, share('hardness'), index('paintStyle'), 0],
    ...[width, height],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Brush { color: vec3f, opacity: f32, radius: f32, hardness: f32, style: f32, frame: vec2f }
@group(0) @binding(2) var<uniform> brush: Brush;
@group(0) @binding(3) var trail: texture_2d<f32>;

const ON_TRANSPARENT = 1.0;
const REVEALS = 2.0;

fn trailPoint(index: i32, row: i32) -> vec2f {
  let bytes = round(textureLoad(trail, vec2i(index, row), 0) * 255.0);
  return ((bytes.xz * 256.0 + bytes.yw) / 65535.0 * 3.0 - 1.0) * brush.frame;
}

@fragment fn writeOnFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let last = i32(textureDimensions(trail).x) - 1;
  var nearest = distance(position, trailPoint(0, 0));
  for (var start = 0; start < last; start += ${STRETCH}) {
    let box = start / ${STRETCH} * 2;
    let away = max(trailPoint(box, 1) - position, position - trailPoint(box + 1, 1));
    if (max(away.x, away.y) > brush.radius + 1.0) { continue; }
    var before = trailPoint(start, 0);
    for (var index = start + 1; index <= min(start + ${STRETCH}, last); index++) {
      let point = trailPoint(index, 0);
      nearest = min(nearest, segmentDistance(position, before, point));
      before = point;
    }
  }
  let edge = softStep(brush.radius * brush.hardness - 0.5, brush.radius + 0.5, nearest);
  let cover = (1.0 - edge) * brush.opacity;
  let layer = original(input);
  if (brush.style == REVEALS) { return vec4f(layer.rgb, layer.a * cover); }
  return overlayWith(layer, vec4f(brush.color, cover), select(1.0, 0.0, brush.style == ON_TRANSPARENT));
}
`,
})

/** Points as "x,y;x,y" in fractions of the frame, in the order painted; without a trail the brush alone. */
function trailText({ trail, brushX, brushY }: EffectValues): string {
  if (typeof trail === 'string' && trail !== '') return trail
  return `${finiteOr(brushX, 0.5)},${finiteOr(brushY, 0.5)}`
}

/** Half a pixel of a frame in HD, as a fraction of it. */
const TRAIL_TOLERANCE = 0.5 / 1080
const MOST_TRAIL_POINTS = 2048

/**
 * One texel a point: x in red and green, y in blue and alpha, 16 bits each for −1 to 2. Each pixel looks at those of the
 * stretches that pass near it, so points on the line between their neighbours are left out. The second row holds the low
 * and the high corner of each stretch.
 */
function buildTrailTexture(values: EffectValues): DataTextureImage {
  const trail = trailText(values)
    .split(';')
    .filter((point, index, all) => point !== all[index - 1])
    .map((point) => {
      const [x = '', y = ''] = point.split(',')
      return { x: coordinateOf(x), y: coordinateOf(y) }
    })
  const bends = thinPath([0, trail.length - 1], TRAIL_TOLERANCE, (index, from, to) =>
    distanceToSegment(trail[index]!, trail[from]!, trail[to]!),
  )
  const stride = Math.ceil(bends.length / (MOST_TRAIL_POINTS - 1))
  const points = bends
    .filter((_, at) => at % stride === 0 || at === bends.length - 1)
    .map((index) => trail[index]!)
  const corners: Point[] = []
  for (let start = 0; start < points.length - 1; start += STRETCH) {
    const { x, y, width, height } = boundsOfPoints(points.slice(start, start + STRETCH + 1))
    corners.push({ x, y }, { x: x + width, y: y + height })
  }
  const data = new Uint8Array(points.length * 8)
  for (const [row, places] of [points, corners].entries()) {
    places.forEach(({ x, y }, index) => {
      data.set([...coordinateBytes(x), ...coordinateBytes(y)], (row * points.length + index) * 4)
    })
  }
  return { width: points.length, height: 2, depth: 1, data }
}

function coordinateOf(text: string): number {
  return text.trim() === '' ? 0.5 : finiteOr(Number(text), 0.5)
}

function coordinateBytes(place: number): [high: number, low: number] {
  const stored = Math.round(clamp((place + 1) / 3, 0, 1) * 65_535)
  return [stored >> 8, stored & 255]
}

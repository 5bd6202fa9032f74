/*
 * Builds a jagged bolt with branches on the CPU and lights each pixel by its distance to the
 * resulting line segments. On every pack, boltSegments makes the main path by halving, hangs
 * branches on its points and returns one flat list, which is padded to the fixed size of the
 * shader's array. The order in that list carries meaning: the shader tells the bolt from its
 * branches, and how far along a segment lies, by the index alone. One seeded generator feeds all
 * paths, so the order of its draws decides the shape.
 */
import { edgesOf } from '@/base/geometry'
import { seededRandom } from '@/base/seeded-random'
import { packedEffect } from '../packed-effect'
import { angleParam, colorParam, numberParam, pixelParam, qualityParam, seedParam } from '../param-specs'
import { GENERATE_WGSL, onOriginalParam, positionParam } from './generator'

/**
 * Also the upper limit of the branches parameter; more would overrun the shader's array.
 */
const MOST_BRANCHES = 12
/**
 * Must be a power of two, as must BRANCH_STEPS: jaggedPath halves the span down to 1, and an odd
 * span on the way would give broken indices.
 */
const BOLT_STEPS = 64
const BRANCH_STEPS = 16
/**
 * 64 + 12 · 16 = 256 segments of four floats each.
 */
const MOST_SEGMENTS = BOLT_STEPS + MOST_BRANCHES * BRANCH_STEPS

/** A bolt from one point to another with branches; it changes its shape with the evolution, once in 360 degrees. */
export const lightning = packedEffect({
  id: 'gpu-lightning',
  name: 'Lightning',
  category: 'generate',
  params: {
    startX: positionParam('Start X', 0.4),
    startY: positionParam('Start Y', 0),
    endX: positionParam('End X', 0.6),
    endY: positionParam('End Y', 0.95),
    turbulence: numberParam('Turbulence', 50, 0, 100),
    branches: qualityParam('Branches', 6, 0, MOST_BRANCHES),
    coreWidth: pixelParam('Core Width', 5, 0.5, 100, 0.5),
    coreColor: colorParam('Core Color', '#ffffff'),
    glowRadius: pixelParam('Glow Radius', 70, 0, 1000),
    glowOpacity: numberParam('Glow Opacity', 60, 0, 100),
    glowColor: colorParam('Glow Color', '#5a7dff'),
    evolution: angleParam('Evolution', 0, -36_000, 36_000),
    seed: seedParam,
    compositeOnOriginal: onOriginalParam,
  },
  entryPoint: 'lightningFragment',
  // The zero after the flag fills the third row, since the shader's array of vec4f has to start at
  // a multiple of 16 bytes.
  pack({ limited, share, radians, point, flag, rgb }) {
    const start: Point = point('startX', 'startY')
    const end: Point = point('endX', 'endY')
    const shape = { turbulence: share('turbulence') / 2, evolution: radians('evolution') }
    // The count must be whole: 2.5 would run the loop three times and let the last place go beyond
    // 1.
    const segments = boltSegments(start, end, Math.round(limited('branches')), shape, limited('seed'))
    const floats = segments.flat()
    return [
      ...[...rgb('coreColor'), limited('coreWidth')],
      ...[...rgb('glowColor'), share('glowOpacity')],
      ...[limited('glowRadius'), segments.length, flag('compositeOnOriginal'), 0],
      ...[...floats, ...new Array<number>(MOST_SEGMENTS * 4 - floats.length).fill(0)],
    ]
  },
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Bolt {
  coreColor: vec3f, coreWidth: f32,
  glowColor: vec3f, glowOpacity: f32,
  glowRadius: f32, segmentCount: f32, onOriginal: f32,
  segments: array<vec4f, ${MOST_SEGMENTS}>,
}
@group(0) @binding(2) var<uniform> bolt: Bolt;

/** The bolt thins out towards its end; branches begin at half its width. */
fn thicknessAt(index: i32, along: f32) -> f32 {
  if (index < ${BOLT_STEPS}) { return 1.0 - 0.6 * (f32(index) + along) / ${BOLT_STEPS}.0; }
  return 0.5 * (1.0 - (f32((index - ${BOLT_STEPS}) % ${BRANCH_STEPS}) + along) / ${BRANCH_STEPS}.0);
}

@fragment fn lightningFragment(input: VertexOutput) -> @location(0) vec4f {
  var core = 0.0;
  var glow = 0.0;
  for (var index = 0; index < i32(bolt.segmentCount); index++) {
    let segment = bolt.segments[index];
    let path = segment.zw - segment.xy;
    let offset = input.position.xy - segment.xy;
    let along = clamp(dot(offset, path) / max(dot(path, path), 1e-12), 0.0, 1.0);
    let away = distance(offset, path * along);
    let thickness = thicknessAt(index, along);
    core = max(core, edgeCover(bolt.coreWidth * thickness / 2.0 - away, 1.0) * min(thickness * 4.0, 1.0));
    glow = max(glow, thickness * exp(-3.0 * away / max(bolt.glowRadius, 0.0001)));
  }
  glow *= bolt.glowOpacity;
  let layer = original(input);
  let light = 1.0 - (1.0 - bolt.coreColor * core) * (1.0 - bolt.glowColor * glow);
  if (bolt.onOriginal > 0.5) { return vec4f(1.0 - (1.0 - layer.rgb) * (1.0 - light), layer.a); }
  let cover = max(core, glow);
  return overlayWith(layer, vec4f(mix(bolt.glowColor, bolt.coreColor, core), cover), 0.0);
}
`,
})

type Point = readonly [x: number, y: number]
/**
 * The shader reads the first two as segment.xy and the last two as segment.zw.
 */
type Segment = [startX: number, startY: number, endX: number, endY: number]

interface Shape {
  /** How far the middle strays, as a share of the length. */
  turbulence: number
  /**
   * In radians, added to the phase of each point's swing.
   */
  evolution: number
}

/**
 * The bolt must be drawn and listed first, as branches start from its points and thicknessAt takes
 * the first 64 segments for it. The number of draws doesn't depend on turbulence or evolution, so
 * changing these bends the same bolt instead of making a new one.
 */
function boltSegments(start: Point, end: Point, branches: number, shape: Shape, seed: number): Segment[] {
  const random = seededRandom(Math.round(seed))
  const bolt = jaggedPath(start, end, BOLT_STEPS, shape, random)
  const segments = segmentsOf(bolt)
  for (let branch = 0; branch < branches; branch++) {
    // Gives each branch its own stretch of the bolt, so they don't bunch up: of 6 branches, the
    // third falls between 0.33 and 0.5.
    const place = (branch + random()) / branches
    // Keeps roots to points 6 to 54 of 0 to 64, away from both ends.
    const root = bolt[Math.floor((0.1 + 0.75 * place) * BOLT_STEPS)]!
    // Sides alternate, with 0.3 to 0.8 radians, about 17 to 46 degrees, between a branch and the
    // straight way from start to end.
    const angle = (branch % 2 === 0 ? 1 : -1) * (0.3 + 0.5 * random())
    // Branches get shorter towards the end: with a draw of 0.4, one at place 0.5 reaches 0.7 · 0.3
    // = 0.21 of the bolt's length.
    const reach = (1 - place * 0.6) * (0.2 + 0.25 * random())
    const [x, y] = [(end[0] - start[0]) * reach, (end[1] - start[1]) * reach]
    const tip: Point = [
      root[0] + x * Math.cos(angle) - y * Math.sin(angle),
      root[1] + x * Math.sin(angle) + y * Math.cos(angle),
    ]
    // Each branch adds exactly 16 segments, which the shader's remainder by BRANCH_STEPS relies
    // on.
    segments.push(...segmentsOf(jaggedPath(root, tip, BRANCH_STEPS, shape, random)))
  }
  return segments
}

/** Halves the way again and again, each time moving the middle aside by half as much. */
function jaggedPath(
  start: Point,
  end: Point,
  steps: number,
  { turbulence, evolution }: Shape,
  random: () => number,
): Point[] {
  const path: Point[] = []
  path[0] = start
  path[steps] = end
  // Each pass fills the middles between points that earlier passes have set; for 64 steps that
  // makes 1 + 2 + … + 32 = 63 points.
  for (let span = steps; span > 1; span /= 2) {
    for (let index = 0; index < steps; index += span) {
      const [fromX, fromY] = path[index]!
      const [toX, toY] = path[index + span]!
      const swing = 1 + Math.floor(random() * 3)
      // The swing is a whole number from 1 to 3, so a full turn of the evolution brings each point
      // back to where it was.
      const aside = turbulence * Math.cos(random() * 2 * Math.PI + evolution * swing)
      // Moves the middle at right angles to the span: from (0, 0) to (0, 100), an aside of 0.1
      // gives (−10, 50).
      path[index + span / 2] = [
        (fromX + toX) / 2 - (toY - fromY) * aside,
        (fromY + toY) / 2 + (toX - fromX) * aside,
      ]
    }
  }
  return path
}

/**
 * The bolt's 65 points must give 64 segments; an extra closing edge would shift the index of every
 * branch.
 */
function segmentsOf(path: readonly Point[]): Segment[] {
  return edgesOf(path, false).map(([from, to]) => [...from, ...to])
}

import { clamp } from '@/base/clamp'
import { distanceToSegment, type Point, type Size } from '@/base/geometry'
import { thinPath } from '@/base/thinned-path'
import type { DataTextureImage, EffectValues } from '@/document/records'
import { packedEffect } from '../packed-effect'
import { finiteOr } from '../packing'
import { colorParam, numberParam, pixelParam, selectParam } from '../param-specs'
import { GENERATE_WGSL, positionParam } from './generator'

/** Texels in a row of the texture that holds the way. */
const ROW = 1024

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
  dataTexture: {
    dimension: '2d',
    key: (values, _, { width, height }) => `${width} ${height} ${brushSizeOf(values)} ${trailText(values)}`,
    build: buildTrailTexture,
  },
  entryPoint: 'writeOnFragment',
  pack: ({ number, share, index, rgb }, width, height) => [
    ...[...rgb('color'), share('opacity')],
    ...[Math.max(number('brushSize'), 0) / 2, share('hardness'), index('paintStyle')],
    gridSide(number('brushSize')),
    ...[width, height],
  ],
  shader: /* wgsl */ `${GENERATE_WGSL}
struct Brush { color: vec3f, opacity: f32, radius: f32, hardness: f32, style: f32, side: f32, frame: vec2f }
@group(0) @binding(2) var<uniform> brush: Brush;
@group(0) @binding(3) var trail: texture_2d<f32>;

const ON_TRANSPARENT = 1.0;
const REVEALS = 2.0;
/** More than the rounding of its points moves a line. */
const ROUNDING_PX = 0.5;

fn trailTexel(index: u32) -> vec4u {
  return vec4u(round(textureLoad(trail, vec2u(index % ${ROW}, index / ${ROW}), 0) * 255.0));
}

fn trailNumber(index: u32) -> u32 {
  let bytes = trailTexel(index);
  return (bytes.x << 24) | (bytes.y << 16) | (bytes.z << 8) | bytes.w;
}

fn trailPoint(index: u32) -> vec2f {
  let bytes = vec4f(trailTexel(index));
  return ((bytes.xz * 256.0 + bytes.yw) / 65535.0 * 3.0 - 1.0) * brush.frame;
}

@fragment fn writeOnFragment(input: VertexOutput) -> @location(0) vec4f {
  let position = input.position.xy;
  let solid = brush.radius * brush.hardness - 0.5;
  let place = vec2u(position / brush.frame * brush.side);
  let cell = place.y * u32(brush.side) + place.x;
  let end = trailNumber(cell + 1);
  let middle = (vec2f(place) + 0.5) / brush.side * brush.frame;
  let fromMiddle = distance(position, middle) + ROUNDING_PX;
  var nearest = brush.radius + 1.0;
  for (var line = trailNumber(cell); line < end && nearest > solid; line += 2) {
    let start = trailPoint(line);
    let stop = trailPoint(line + 1);
    // The lines come by their distance from the middle: all others lie further away, too.
    if (segmentDistance(middle, start, stop) > nearest + fromMiddle) { break; }
    nearest = min(nearest, segmentDistance(position, start, stop));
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
/** For soft edges, and what the rounding of points moves. */
const REACH_MARGIN_PX = 2

/** Cells across the frame; a wide brush reaches many. */
function gridSide(brushSize: number): number {
  return 2 ** clamp(Math.round(Math.log2(2048 / Math.max(1, brushSize))), 5, 6)
}

function brushSizeOf({ brushSize }: EffectValues): number {
  return finiteOr(brushSize, 20)
}

/**
 * The lines of the way by the cells of a grid, so that a pixel only looks at those that may be the nearest to it.
 * The first texels hold where the lines of each cell begin, and where the last ones end. A line has a texel for each end:
 * x in red and green, y in blue and alpha, 16 bits each for −1 to 2. Points on the line between their neighbours are left
 * out.
 */
function buildTrailTexture(values: EffectValues, _: unknown, { width, height }: Size): DataTextureImage {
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
  const brushSize = brushSizeOf(values)
  const side = gridSide(brushSize)
  const reachPx = brushSize / 2 + REACH_MARGIN_PX
  const reach = { x: reachPx / width, y: reachPx / height }
  const onFrame = ({ x, y }: Point): Point => ({ x: x * width, y: y * height })
  const cells = Array.from({ length: side ** 2 }, (_, cell) => {
    const middle = onFrame({ x: ((cell % side) + 0.5) / side, y: (Math.floor(cell / side) + 0.5) / side })
    return new NearestLines(middle, Math.hypot(width, height) / side)
  })
  for (const [index, start] of points.entries()) {
    if (index > 0 && index === points.length - 1) break
    const end = points[index + 1] ?? start
    const [from, to] = [onFrame(start), onFrame(end)]
    for (const cell of cellsOf(start, end, side, reach)) cells[cell]!.add(index, from, to)
  }
  const linesOfCells = cells.map((cell) => cell.list())

  const first = cells.length + 1
  const texels = first + 2 * linesOfCells.reduce((sum, { length }) => sum + length, 0)
  const rows = Math.ceil(texels / ROW)
  const data = new Uint8Array(ROW * rows * 4)
  const view = new DataView(data.buffer)
  const writePoint = (texel: number, { x, y }: Point) => {
    view.setUint16(texel * 4, storedCoordinate(x))
    view.setUint16(texel * 4 + 2, storedCoordinate(y))
  }
  let next = first
  for (const [cell, lines] of linesOfCells.entries()) {
    view.setUint32(cell * 4, next)
    for (const line of lines) {
      writePoint(next++, points[line]!)
      writePoint(next++, points[line + 1] ?? points[line]!)
    }
  }
  view.setUint32(cells.length * 4, next)
  return { width: ROW, height: rows, depth: 1, data }
}

/** The lines that may be the nearest one to a point of a cell. Where a stroke is solid, the first of them is enough. */
class NearestLines {
  private readonly lines: { index: number; px: number }[] = []
  private least = Number.POSITIVE_INFINITY

  constructor(
    private readonly middle: Point,
    /** Px from corner to corner. */
    private readonly diagonal: number,
  ) {}

  add(index: number, from: Point, to: Point): void {
    const px = distanceToSegment(this.middle, from, to)
    if (px > this.least + this.diagonal) return
    this.least = Math.min(this.least, px)
    this.lines.push({ index, px })
  }

  list(): number[] {
    const most = this.least + this.diagonal
    const near = this.lines.filter(({ px }) => px <= most)
    return near.sort((one, other) => one.px - other.px).map(({ index }) => index)
  }
}

function cellsOf(start: Point, end: Point, side: number, reach: Point): number[] {
  const cellOf = (place: number) => clamp(Math.floor(place * side), 0, side - 1)
  const [upper, lower] = start.y < end.y ? [start, end] : [end, start]
  const slope = (lower.x - upper.x) / (lower.y - upper.y || 1)
  const placeAt = (y: number) => upper.x + slope * (clamp(y, upper.y, lower.y) - upper.y)
  const cells: number[] = []
  for (let row = cellOf(upper.y - reach.y); row <= cellOf(lower.y + reach.y); row++) {
    const isLevel = lower.y === upper.y
    const ends = isLevel
      ? [upper.x, lower.x]
      : [placeAt(row / side - reach.y), placeAt((row + 1) / side + reach.y)]
    const last = cellOf(Math.max(...ends) + reach.x)
    for (let column = cellOf(Math.min(...ends) - reach.x); column <= last; column++) {
      cells.push(row * side + column)
    }
  }
  return cells
}

function coordinateOf(text: string): number {
  return text.trim() === '' ? 0.5 : finiteOr(Number(text), 0.5)
}

function storedCoordinate(place: number): number {
  return Math.round(clamp((place + 1) / 3, 0, 1) * 65_535)
}

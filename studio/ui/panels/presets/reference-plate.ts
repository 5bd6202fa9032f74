/*
 * Paints one picture with plain canvas calls and keeps it for later callers. referencePlate asks
 * drawPlate for it at first need, and that works from back to front: the room, then swatches and
 * fine patterns, then the two solids. The drawing functions share one context, and each sets the
 * colours it paints with, so none relies on a colour left by the one before.
 */
import { context2D, IN_MEMORY } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'

/**
 * The drawing functions have their coordinates written out for this size, so a change here alone
 * would crop the picture or leave part of it empty.
 */
export const REFERENCE_PLATE: Size = { width: 320, height: 180 }

const GREYS = ['#111317', '#383b3f', '#666a6e', '#969a9d', '#c5c8ca', '#f4f4f1']
const COLORS = ['#e5433f', '#f1c644', '#00e05a', '#21c7c9', '#3479e8', '#d94ec8']
const NEAR_BLACK = 'rgb(16 18 22 / 28%)'
const SWATCH_OUTLINE = 'rgb(16 18 22 / 50%)'
const GRID = 'rgb(40 44 48 / 28%)'

const log = createLogger('EffectPreview')
/**
 * Undefined before the first call and null after a failed one. The ??= below treats both alike, so
 * a failure is tried again at the next call.
 */
let plate: OffscreenCanvas | null | undefined

/** The one example picture: grey and colour swatches, fine detail and two solids. Drawn once a page. */
export function referencePlate(): OffscreenCanvas | null {
  plate ??= drawPlate()
  // Callers share this one canvas, so whoever draws on it changes the picture for the others.
  return plate
}

function drawPlate(): OffscreenCanvas | null {
  // Asked before the constructor is used, so that a platform without the class gives null quietly
  // instead of a logged error.
  if (typeof OffscreenCanvas === 'undefined') return null
  try {
    const canvas = new OffscreenCanvas(REFERENCE_PLATE.width, REFERENCE_PLATE.height)
    const context = context2D(canvas, IN_MEMORY)
    // Fills the whole plate, so it has to come first or it would cover the rest.
    drawRoom(context)
    drawSwatches(context, GREYS, 12)
    drawSwatches(context, COLORS, 218)
    drawDetail(context)
    drawCube(context)
    drawCylinder(context)
    return canvas
  } catch (error) {
    log.warn('Failed to draw effect preview reference plate', (error as Error).message)
    return null
  }
}

type Context = OffscreenCanvasRenderingContext2D
/**
 * Offsets have to lie between 0 and 1, or addColorStop throws.
 */
type Stops = readonly (readonly [offset: number, color: string])[]

function drawRoom(context: Context): void {
  context.fillStyle = gradient(
    context,
    [0, 0, 320, 180],
    [
      [0, '#d9dcdd'],
      [0.55, '#b9bec1'],
      [1, '#92989d'],
    ],
  )
  context.fillRect(0, 0, 320, 180)
  context.fillStyle = gradient(
    context,
    [0, 108, 0, 180],
    [
      [0, '#7b8185'],
      [1, '#40464b'],
    ],
  )
  // The floor takes the rows from 108 to 180, and the light line at 107 lies just above its edge.
  context.fillRect(0, 108, 320, 72)
  context.fillStyle = 'rgb(255 255 255 / 45%)'
  context.fillRect(0, 107, 320, 1)
  // Dark patches on the floor, under the places where the cube, the grid and the cylinder are
  // drawn later.
  for (const [x, y, radiusX, radiusY] of [
    [64, 141, 49, 9],
    [157, 143, 47, 10],
    [239, 143, 39, 8],
  ] as const) {
    fillEllipse(context, NEAR_BLACK, x, y, radiusX, radiusY)
  }
}

function drawSwatches(context: Context, colors: readonly string[], left: number): void {
  for (const [at, color] of colors.entries()) {
    context.fillStyle = color
    context.fillRect(left + 15 * at, 12, 15, 16)
  }
  context.strokeStyle = SWATCH_OUTLINE
  context.lineWidth = 1
  // Six swatches of 15 make 90, and the outline lies half a pixel outside on either side, hence
  // 91. The half pixels put a line of width 1 onto whole pixels. The width is fixed, so a list of
  // another length would not fit its frame.
  context.strokeRect(left - 0.5, 11.5, 91, 17)
}

function drawDetail(context: Context): void {
  context.save()
  context.beginPath()
  context.rect(116, 11, 78, 25)
  // Holds the stripes and the diagonal inside the box. Without the restore below, everything drawn
  // later would be cut to it as well.
  context.clip()
  for (let x = 116; x < 194; x += 4) {
    // Stripes start every 4 pixels and are 2 wide. The distance from 116 runs 0, 4, 8 and so on,
    // so its remainder by 8 alternates dark and light, with the room showing between them.
    context.fillStyle = (x - 116) % 8 === 0 ? '#121518' : '#f2f2ed'
    context.fillRect(x, 11, 2, 25)
  }
  drawLine(context, '#d5d7d5', 1, [116, 35], [194, 11])
  context.restore()

  context.fillStyle = '#00e05a'
  context.fillRect(278, 42, 29, 62)
  context.strokeStyle = '#252a2d'
  context.lineWidth = 2
  context.strokeRect(278, 42, 29, 62)

  context.fillStyle = GRID
  // Filled rectangles instead of strokes, because a stroke of width 1 at whole coordinates would
  // spread over two pixels.
  for (let x = 110; x <= 210; x += 10) context.fillRect(x, 43, 1, 63)
  for (let y = 46; y <= 106; y += 10) context.fillRect(108, y, 106, 1)

  for (let cell = 0; cell < 12; cell++) {
    context.fillStyle = cell % 2 === 0 ? '#15191c' : '#f4f4ef'
    context.fillRect(12 + 7.6 * cell, 143, 7.6, 10)
  }
  context.fillStyle = '#15191c'
  context.fillRect(12, 153, 91, 9)
  context.fillStyle = '#f4f4ef'
  context.fillRect(12, 162, 91, 8)
}

function drawCube(context: Context): void {
  // The point where the three visible faces meet; sharing it keeps them joined.
  const corner = [78, 87] as const
  fillShape(context, '#ecebe6', [27, 87], corner, [78, 135], [27, 135])
  fillShape(context, '#faf9f4', [27, 87], [45, 70], [95, 70], corner)
  fillShape(context, '#9da3a7', corner, [95, 70], [95, 118], [78, 135])
  const edge = '#34393d'
  drawLine(
    context,
    edge,
    1.5,
    [27, 87],
    [45, 70],
    [95, 70],
    [95, 118],
    [78, 135],
    [27, 135],
    [27, 87],
    corner,
  )
  // The line before goes round the outline and ends with the edge to the inner corner. This one
  // adds the two edges that are left.
  drawLine(context, edge, 1.5, [95, 70], corner, [78, 135])
}

function drawCylinder(context: Context): void {
  // The bottom goes first: the body then covers its upper half, and only the lower curve stays
  // visible.
  fillEllipse(context, '#153b45', 243.5, 134, 25.5, 7)
  context.fillStyle = gradient(
    context,
    [216, 0, 269, 0],
    [
      [0, '#17434f'],
      [0.22, '#3b91a0'],
      [0.52, '#77d8d5'],
      [0.78, '#2e7889'],
      [1, '#123743'],
    ],
  )
  context.fillRect(218, 74, 51, 60)
  fillEllipse(context, '#80dfda', 243.5, 74, 25.5, 8)
  context.strokeStyle = '#153b45'
  context.lineWidth = 1.5
  // Outlines the ellipse that fillEllipse has just traced, which is still the current path. A path
  // begun in between would be stroked instead.
  context.stroke()
  drawLine(context, 'rgb(255 255 255 / 45%)', 1, [231, 78], [231, 128])
}

function gradient(
  context: Context,
  [x0, y0, x1, y1]: readonly [number, number, number, number],
  stops: Stops,
): CanvasGradient {
  const fill = context.createLinearGradient(x0, y0, x1, y1)
  for (const [offset, color] of stops) fill.addColorStop(offset, color)
  return fill
}

function fillEllipse(
  context: Context,
  color: string,
  ...[x, y, radiusX, radiusY]: [number, number, number, number]
): void {
  context.fillStyle = color
  context.beginPath()
  context.ellipse(x, y, radiusX, radiusY, 0, 0, 2 * Math.PI)
  context.fill()
}

type Corner = readonly [x: number, y: number]

function fillShape(context: Context, color: string, ...corners: readonly Corner[]): void {
  context.fillStyle = color
  trace(context, corners)
  context.fill()
}

function drawLine(context: Context, color: string, width: number, ...corners: readonly Corner[]): void {
  context.strokeStyle = color
  context.lineWidth = width
  trace(context, corners)
  context.stroke()
}

/**
 * The first lineTo on an empty path only sets the starting point, so no moveTo is needed. The path
 * stays open: fill closes it by itself, but a line has to repeat its first corner to come full
 * circle.
 */
function trace(context: Context, corners: readonly Corner[]): void {
  context.beginPath()
  for (const [x, y] of corners) context.lineTo(x, y)
}

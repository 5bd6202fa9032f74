import { invert, linearPart, pivotOf, placePoint } from '@/animation/values/box-matrix'
import type { Point, Size } from '@/base/geometry'
import type { ItemTransform } from '@/document/records'
import { type CompassSide, pivotOnCanvas } from './overlay-mapping'

/** px. A box never gets smaller, nor turns inside out. */
export const SMALLEST_BOX = 4
const TURN_STEP_DEGREES = 15

/** Along the longer way only, when it is to stay straight. */
export function moveBox<Box extends ItemTransform>(start: Box, way: Point, isStraight: boolean): Box {
  const isAcross = Math.abs(way.x) >= Math.abs(way.y)
  const x = isStraight && !isAcross ? 0 : way.x
  const y = isStraight && isAcross ? 0 : way.y
  return { ...start, x: start.x + x, y: start.y + y }
}

/** The dragged side follows the pointer, however the box is turned; the side across from it stays. */
export function resizeBox<Box extends ItemTransform>(
  start: Box,
  side: CompassSide,
  way: Point,
  { keepsShape, fromCentre }: { keepsShape: boolean; fromCentre: boolean },
): Box {
  const towards = directionOf(side)
  const share = fromCentre ? 2 : 1
  const ownWay = placePoint(invert({ ...linearPart(start), e: 0, f: 0 }) ?? IDENTITY, way)
  let width = start.width + towards.x * ownWay.x * share
  let height = start.height + towards.y * ownWay.y * share
  if (keepsShape && towards.x !== 0 && towards.y !== 0) {
    // The corner runs along the diagonal.
    const along = towards.x * ownWay.x * start.width + towards.y * ownWay.y * start.height
    const diagonal = start.width ** 2 + start.height ** 2
    const smallest = SMALLEST_BOX / Math.min(start.width, start.height)
    const factor = Math.max(smallest, 1 + (share * along) / diagonal)
    width = start.width * factor
    height = start.height * factor
  }
  const size = { width: Math.max(SMALLEST_BOX, width), height: Math.max(SMALLEST_BOX, height) }
  const held = fromCentre ? { x: 0, y: 0 } : { x: -towards.x, y: -towards.y }
  return withSizeAbout(start, size, held)
}

/** About the box's own pivot. Points are px of the canvas. */
export function turnBox<Box extends ItemTransform>(
  start: Box,
  from: Point,
  to: Point,
  canvas: Size,
  isStepped: boolean,
): Box {
  const pivot = pivotOnCanvas(start, canvas)
  const angleOf = (point: Point) => (Math.atan2(point.y - pivot.y, point.x - pivot.x) * 180) / Math.PI
  const turn = ((angleOf(to) - angleOf(from) + 540) % 360) - 180
  const rotation = start.rotation + turn
  return {
    ...start,
    rotation: isStepped ? Math.round(rotation / TURN_STEP_DEGREES) * TURN_STEP_DEGREES : rotation,
  }
}

const IDENTITY = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }

/** −1 is left or up, 1 right or down. */
function directionOf(side: CompassSide): Point {
  return {
    x: side.includes('e') ? 1 : side.includes('w') ? -1 : 0,
    y: side.includes('s') ? 1 : side.includes('n') ? -1 : 0,
  }
}

/** Another size, while one place of the box stays where it is; −1 is its left or top, 0 its middle. */
function withSizeAbout<Box extends ItemTransform>(start: Box, { width, height }: Size, held: Point): Box {
  const anchorX = ((start.anchorX ?? start.width / 2) * width) / start.width
  const anchorY = ((start.anchorY ?? start.height / 2) * height) / start.height
  const offsetIn = (box: Size, anchor: Point): Point => ({
    x: ((held.x + 1) / 2) * box.width - anchor.x,
    y: ((held.y + 1) / 2) * box.height - anchor.y,
  })
  const turn = { ...linearPart(start), e: 0, f: 0 }
  const startAnchor = { x: start.anchorX ?? start.width / 2, y: start.anchorY ?? start.height / 2 }
  const before = placePoint(turn, offsetIn(start, startAnchor))
  const after = placePoint(turn, offsetIn({ width, height }, { x: anchorX, y: anchorY }))
  const pivot = pivotOf(start)
  return {
    ...start,
    width,
    height,
    anchorX,
    anchorY,
    x: pivot.x + before.x - after.x - anchorX + width / 2,
    y: pivot.y + before.y - after.y - anchorY + height / 2,
  }
}

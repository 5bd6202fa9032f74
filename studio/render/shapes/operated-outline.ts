/*
 * Works out the contours a shape is painted along, after its Boolean parts, its morph and its
 * operators have been applied in that order. Parts and morph targets go through the same steps as
 * the shape itself, one level deeper, and are then placed in their parent's box. One budget is
 * shared by the whole recursion; once it is spent, work is left out and the outline is marked as
 * too detailed. The last result is stored per shape record, so a record must be replaced and not
 * changed in place.
 */
import { radians } from '@/animation/values/box-matrix'
import { movePath } from '@/animation/values/shape-paths'
import type { Matrix2D, Size } from '@/base/geometry'
import type {
  PathVertex,
  ShapeGeometry,
  ShapeItem,
  ShapeOperator,
  ShapePart,
  ShapePath,
} from '@/document/records'
import type { SolidPolygon } from '@/scene3d/extrusion/polygons'
import { newOutlineBudget, type OutlineBudget, spend } from './outline-budget'
import { applyShapeOperators, countPoints } from './path-operators'
import { shapeCopies } from './repeater'
import { areaOfPaths, combineAreas, pathsOfArea } from './shape-areas'
import { shapePaths } from './shape-geometry'
import { morphContours } from './shape-morph'

/**
 * The morph and the fill rule are optional, so that the shape itself and its nested parts can both
 * take this route.
 */
type OutlinedShape = ShapeGeometry & Partial<Pick<ShapeItem, 'shapeMorph' | 'morphProgress' | 'fillRule'>>

const MAX_BOOLEANS = 12
const DEEPEST_PART = 3
/** Copies that overlap cross each other's edges. */
const COPY_COST = 10

interface DrawnOutline {
  box: Size
  seconds: number
  paths: ShapePath[]
  isTooDetailed: boolean
}

/** The last outline of a shape whose operators took work; records are replaced when they change. */
const outlines = new WeakMap<ShapeItem, DrawnOutline>()

/** What the shape is painted along, px of its box. */
export function shapeOutlinePaths(shape: ShapeItem, box: Size, seconds: number): ShapePath[] {
  return drawnOutline(shape, box, seconds).paths
}

/** A part of the outline is left out, as it would take too long to draw. */
export function isOutlineTooDetailed(shape: ShapeItem, box: Size): boolean {
  return drawnOutline(shape, box, 0).isTooDetailed
}

function drawnOutline(shape: ShapeItem, box: Size, seconds: number): DrawnOutline {
  const keepsProportions = shape.transform?.aspectRatioLocked !== false
  const { shapeOperators = [] } = shape
  // The length is checked as well because rounded corners have a strength of 0 and so don't count
  // as an operated outline, yet still have to be applied.
  if (shapeOperators.length === 0 && !hasOperatedOutline(shape))
    return { box, seconds, paths: shapePaths(shape, box, keepsProportions), isTooDetailed: false }
  // Without a wiggle among the shape's own operators the time is held at 0, so a stored outline is
  // found again at any moment.
  const time = shapeOperators.some(({ type }) => type === 'wiggle') ? seconds : 0
  const known = outlines.get(shape)
  // Boxes are compared by their sides, as a caller may pass a new object each time.
  const isSame = known?.seconds === time && known.box.width === box.width && known.box.height === box.height
  if (isSame) return known
  const budget = newOutlineBudget()
  const paths = operatedPaths(shape, box, keepsProportions, time, budget)
  const { width, height } = box
  // The sides are copied, so a later change to the caller's box can't alter what is stored. The
  // budget is read only now, after the paths have drawn on it.
  const drawn = { box: { width, height }, seconds: time, paths, isTooDetailed: budget.isSpent }
  outlines.set(shape, drawn)
  return drawn
}

/** The outline as it is painted: its Boolean shapes cut it, it morphs, and its operators reshape the result. */
function operatedPaths(
  shape: OutlinedShape,
  box: Size,
  keepsProportions: boolean,
  seconds: number,
  budget: OutlineBudget,
  depth = 0,
): ShapePath[] {
  const {
    shapeOperators = [],
    shapeBooleans = [],
    shapeMorph,
    morphProgress = 0,
    fillRule = 'nonzero',
  } = shape
  const plain = shapePaths(shape, box, keepsProportions)
  // Cut before filtering, so parts that are switched off use up places among the 12 too.
  const parts = shapeBooleans.slice(0, MAX_BOOLEANS).filter(({ enabled }) => enabled !== false)
  // The shape itself is at depth 0 and its parts at 1. A part at depth 3 is still drawn, but its
  // own Boolean parts are ignored, which ends the recursion.
  const combined =
    depth < DEEPEST_PART ? withBooleans(plain, parts, fillRule, box, seconds, budget, depth) : plain
  // At a progress of 0 the target isn't even built, which saves its share of the budget.
  const morphed =
    shapeMorph && morphProgress !== 0
      ? morphContours(
          combined,
          shapePartContours(shapeMorph, box, seconds, budget, depth + 1),
          morphProgress / 100,
        )
      : combined
  return shapeOperators.length > 0
    ? applyShapeOperators(morphed, shapeOperators, box, seconds, budget)
    : morphed
}

/** An operator or a part makes the outline another than that of the plain shape. */
export function hasOperatedOutline({
  shapeOperators,
  shapeBooleans,
  shapeMorph,
  morphProgress,
}: OutlinedShape): boolean {
  return (
    changesOutline(shapeOperators) ||
    (shapeBooleans ?? []).some(({ enabled }) => enabled !== false) ||
    (shapeMorph !== undefined && (morphProgress ?? 0) !== 0)
  )
}

/** Rounded corners never reach past the outline. */
function changesOutline(operators: ShapeGeometry['shapeOperators'] = []): boolean {
  return operators.some((operator) => operator.enabled !== false && strengthOf(operator) !== 0)
}

/**
 * Compared with 0 by its caller, so a negative amount counts as well. With no default case, strict
 * type checks point here when a new operator type is added.
 */
function strengthOf(operator: ShapeOperator): number {
  switch (operator.type) {
    case 'offset':
    case 'puckerBloat':
      return operator.amount
    case 'zigZag':
    case 'wiggle':
      return operator.size
    case 'twist':
      return operator.angle
    case 'roundCorners':
      return 0
  }
}

function withBooleans(
  paths: ShapePath[],
  parts: NonNullable<ShapeGeometry['shapeBooleans']>,
  fillRule: 'nonzero' | 'evenodd',
  box: Size,
  seconds: number,
  budget: OutlineBudget,
  depth: number,
): ShapePath[] {
  if (parts.length === 0) return paths
  const whole = areaOfPaths(paths, fillRule, budget)
  // Without an area there is nothing to combine, so the outline stays as it was.
  if (!whole) return paths
  let area = whole
  for (const part of parts) {
    const contours = shapePartContours(part, box, seconds, budget, depth + 1)
    // A part that came out empty because the budget ran out is skipped; intersecting with it would
    // wipe out the whole shape.
    if (contours.length === 0 && budget.isSpent) continue
    const other = areaOfPaths(contours, 'nonzero', budget)
    const combined: SolidPolygon[] | null = other && combineAreas(area, other, part.operation, budget)
    // When a step yields null, the area reached so far is kept.
    if (combined) area = combined
  }
  // Open paths enclose nothing to combine, so they are added back unchanged.
  return [...pathsOfArea(area), ...paths.filter(({ closed }) => !closed)]
}

/** Another shape in its place within the box of its parent. */
function shapePartContours(
  part: ShapePart,
  parent: Size,
  seconds: number,
  budget: OutlineBudget,
  depth: number,
): ShapePath[] {
  const { x = 0, y = 0, width = 100, height = 100, rotation = 0, vertices, shapeRepeater } = part
  // Sizes and offsets are percentages of the parent, and the offset is measured from its centre.
  // In a parent of 100, a width of 50 and an x of 50 give a box of 50 centred at 100, so it spans
  // 75 to 125.
  const box = { width: parent.width * (width / 100), height: parent.height * (height / 100) }
  const center = { x: parent.width * (0.5 + x / 100), y: parent.height * (0.5 + y / 100) }
  // Plain corner points become vertices with zero handles, which makes the edges between them
  // straight.
  const pathVertices =
    part.pathVertices ??
    vertices?.map((position): PathVertex => ({ position, inHandle: [0, 0], outHandle: [0, 0] }))
  // Closed in any case, since only closed contours have an area to combine.
  const paths = operatedPaths({ ...part, pathVertices, pathClosed: true }, box, true, seconds, budget, depth)
  const turn = radians(rotation)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  // Turns the part about its own centre: e and f are chosen so that the middle of its box lands on
  // `center`. Unturned, the example above gives e = 100 - 50 / 2 = 75.
  const placement: Matrix2D = {
    a: cos,
    b: sin,
    c: -sin,
    d: cos,
    e: center.x - (cos * box.width - sin * box.height) / 2,
    f: center.y - (sin * box.width + cos * box.height) / 2,
  }
  const points = countPoints(paths)
  // The first copy costs its points and each later one ten times as many: three copies of 200
  // points come to 200 + 2000 + 2000 = 4200. Copies for which spend says no are dropped.
  const copies = shapeCopies(shapeRepeater, box).filter((_, at) =>
    spend(budget, 'points', at === 0 ? points : points * COPY_COST),
  )
  // The copy's matrix works within the part's box and has to come first; the placement then moves
  // and turns the copies together.
  return copies.flatMap(({ matrix }) => paths.map((path) => movePath(movePath(path, matrix), placement)))
}

/*
 * Fits a move to pairs of points, where the point at an index of one list went to the point at the
 * same index of the other. Two models share one robust search: a similarity for turning, scaling
 * and moving, and a homography for a flat surface seen in perspective. The search fits small
 * random draws, counts the pairs that agree, and fits once more to the largest agreeing group. Too
 * few or degenerate pairs give null, so callers must check before they use a model.
 */
import { middleOf, type Point } from '@/base/geometry'
import { seededRandom } from '@/base/seeded-random'
import { multiply3 } from './solve/eigen'

/** Turns, scales and moves: (x, y) goes to (a·x − b·y + tx, b·x + a·y + ty). */
export interface Similarity {
  a: number
  b: number
  tx: number
  ty: number
}

/** Nine numbers row by row, of which the last is 1. */
export type Homography = readonly number[]

export interface RobustFit<Model> {
  model: Model
  /** Indices of the pairs that move as the model says. */
  inliers: number[]
}

interface Ransac<Model> {
  /** Pairs of a draw. */
  drawn: number
  /** Pairs below which nothing is fitted. */
  needed: number
  /**
   * The furthest that a moved point may end from its partner and still count, in the unit of the
   * points; exactly this far still counts.
   */
  threshold: number
  rounds: number
  /**
   * Null for a draw that settles no model, such as points that coincide; the search then goes on
   * to its next round.
   */
  solve(from: readonly Point[], to: readonly Point[]): Model | null
  map(model: Model, point: Point): Point
}

const SEED = 1
const TINY = 1e-12

export const NO_MOTION: Similarity = { a: 1, b: 0, tx: 0, ty: 0 }
export const SAME_PLANE: Homography = [1, 0, 0, 0, 1, 0, 0, 0, 1]

export function moveBySimilarity({ a, b, tx, ty }: Similarity, { x, y }: Point): Point {
  return { x: a * x - b * y + tx, y: b * x + a * y + ty }
}

export function moveByHomography(h: Homography, { x, y }: Point): Point {
  const depth = h[6]! * x + h[7]! * y + h[8]!
  return { x: (h[0]! * x + h[1]! * y + h[2]!) / depth, y: (h[3]! * x + h[4]! * y + h[5]!) / depth }
}

/**
 * Least squares in closed form: around the two middles the move drops out, and turn and scale
 * follow from sums. For (0, 0), (2, 0) going to (1, 1), (1, 5), along is 0, across 4 and spread 2,
 * so a = 0 and b = 2, with tx = 1 and ty = 1.
 */
function fitSimilarity(from: readonly Point[], to: readonly Point[]): Similarity | null {
  if (from.length < 2 || from.length !== to.length) return null
  const before = middleOf(from)
  const after = middleOf(to)
  let [along, across, spread] = [0, 0, 0]
  from.forEach((point, index) => {
    const [x, y] = [point.x - before.x, point.y - before.y]
    const [movedX, movedY] = [to[index]!.x - after.x, to[index]!.y - after.y]
    along += x * movedX + y * movedY
    across += x * movedY - y * movedX
    spread += x * x + y * y
  })
  // Points that all coincide show neither a turn nor a scale, and would divide by zero below.
  if (spread < TINY) return null
  const [a, b] = [along / spread, across / spread]
  return {
    a,
    b,
    tx: after.x - (a * before.x - b * before.y),
    ty: after.y - (b * before.x + a * before.y),
  }
}

/**
 * With the ninth number held at 1, eight unknowns remain. Each pair gives two equations, so four
 * pairs are the least; more are balanced by least squares. The fit runs on normalised points and
 * is carried back to the given ones at the end.
 */
export function fitHomography(from: readonly Point[], to: readonly Point[]): Homography | null {
  if (from.length < 4 || from.length !== to.length) return null
  const [source, target] = [normalisationOf(from), normalisationOf(to)]
  const normal = Array.from({ length: 8 }, () => new Float64Array(9))
  from.forEach((point, index) => {
    const { x, y } = moveBySimilarity(source, point)
    const moved = moveBySimilarity(target, to[index]!)
    // From moved.x = (h0·x + h1·y + h2) / (h6·x + h7·y + 1), multiplied out so that the unknowns
    // stand in a plain sum. The next line does the same for y.
    addEquation(normal, [x, y, 1, 0, 0, 0, -x * moved.x, -y * moved.x], moved.x)
    addEquation(normal, [0, 0, 0, x, y, 1, -x * moved.y, -y * moved.y], moved.y)
  })
  const solved = solveEquations(normal)
  if (!solved || Math.abs(target.a) < TINY) return null
  // The inverse of the target's normalisation, written out: it undoes the move and the scale, and
  // there is no turn to undo.
  const back = [1 / target.a, 0, -target.tx / target.a, 0, 1 / target.a, -target.ty / target.a, 0, 0, 1]
  const forth = [source.a, 0, source.tx, 0, source.a, source.ty, 0, 0, 1]
  // Read from right to left: normalise the source point, apply the fitted move, then return to the
  // target's coordinates. Swapping the factors would give another move.
  const homography = multiply3(multiply3(back, [...solved, 1]), forth)
  const last = homography[8]!
  return Math.abs(last) < TINY ? null : homography.map((value) => value / last)
}

export function invertHomography(h: Homography): Homography | null {
  const [a, b, c, d, e, f, g, i, j] = h as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  // The adjugate is the inverse times the determinant. A common factor cancels in the division by
  // depth, so the determinant is never needed; dividing by the last number restores the form that
  // ends in 1.
  const adjugate = [
    ...[e * j - f * i, c * i - b * j, b * f - c * e],
    ...[f * g - d * j, a * j - c * g, c * d - a * f],
    ...[d * i - e * g, b * g - a * i, a * e - b * d],
  ]
  const last = adjugate[8]!
  return Math.abs(last) < TINY ? null : adjugate.map((value) => value / last)
}

/** The move that most pairs agree on. */
export function ransacSimilarity(
  from: readonly Point[],
  to: readonly Point[],
  threshold: number,
): RobustFit<Similarity> | null {
  // Two pairs fit a similarity exactly whatever they are, so a third has to agree before the
  // result counts.
  return ransac(from, to, {
    drawn: 2,
    needed: 3,
    threshold,
    rounds: 120,
    solve: fitSimilarity,
    map: moveBySimilarity,
  })
}

export function ransacHomography(
  from: readonly Point[],
  to: readonly Point[],
  threshold: number,
): RobustFit<Homography> | null {
  return ransac(from, to, {
    drawn: 4,
    needed: 4,
    threshold,
    rounds: 300,
    solve: fitHomography,
    map: moveByHomography,
  })
}

function ransac<Model>(
  from: readonly Point[],
  to: readonly Point[],
  { drawn, needed, threshold, rounds, solve, map }: Ransac<Model>,
): RobustFit<Model> | null {
  if (from.length < needed || from.length !== to.length) return null
  // A fixed seed makes the same pairs give the same answer on each run.
  const random = seededRandom(SEED)
  const pick = (indices: readonly number[], points: readonly Point[]) =>
    indices.map((index) => points[index]!)
  const inliersOf = (model: Model) =>
    from.flatMap((point, index) => {
      const moved = map(model, point)
      const distance = (moved.x - to[index]!.x) ** 2 + (moved.y - to[index]!.y) ** 2
      return distance <= threshold ** 2 ? [index] : []
    })
  let best: number[] = []
  // Ends early once a model explains all pairs, since no later draw could beat it.
  for (let round = 0; round < rounds && best.length < from.length; round++) {
    const chosen = new Set<number>()
    // The set keeps the drawn pairs distinct. This loop ends only if there are at least as many
    // pairs as are drawn, which holds because `needed` is never below `drawn`.
    while (chosen.size < drawn) chosen.add(Math.floor(random() * from.length))
    const model = solve(pick([...chosen], from), pick([...chosen], to))
    const inliers = model ? inliersOf(model) : []
    if (inliers.length > best.length) best = inliers
  }
  if (best.length < needed) return null
  const model = solve(pick(best, from), pick(best, to))
  // The final fit uses the whole group, not just one draw, which evens out small errors. Its
  // inliers are counted anew and may be fewer than `needed`, so a caller with a minimum must check
  // it.
  return model && { model, inliers: inliersOf(model) }
}

/** Brings the points around 0, at a mean distance of √2: large numbers would drown the small ones. */
function normalisationOf(points: readonly Point[]): Similarity {
  const { x, y } = middleOf(points)
  const distance = points.reduce((sum, point) => sum + Math.hypot(point.x - x, point.y - y), 0)
  // For (0, 0) and (2, 0) the distances sum to 2, so a = √2 · 2 / 2 = √2, and both points land √2
  // from 0. Coinciding points keep their scale.
  const a = distance < TINY ? 1 : (Math.SQRT2 * points.length) / distance
  return { a, b: 0, tx: -a * x, ty: -a * y }
}

/**
 * Adds one equation to the normal equations: products of its factors to the square part, products
 * with its value to the last column. The table stays at eight rows however many pairs come in.
 */
function addEquation(normal: Float64Array[], row: readonly number[], value: number): void {
  row.forEach((factor, index) => {
    const sums = normal[index]!
    row.forEach((other, column) => {
      sums[column]! += factor * other
    })
    sums[row.length]! += factor * value
  })
}

/** Rows of factors with their result behind them; null when they don't settle every unknown. */
function solveEquations(rows: Float64Array[]): number[] | null {
  // Gauss-Jordan elimination, done in place, so the caller's rows are used up. The largest entry
  // left in a column becomes its pivot, which keeps rounding errors small.
  const count = rows.length
  for (let column = 0; column < count; column++) {
    let pivot = column
    for (let row = column + 1; row < count; row++) {
      if (Math.abs(rows[row]![column]!) > Math.abs(rows[pivot]![column]!)) pivot = row
    }
    const [first, other] = [rows[pivot]!, rows[column]!]
    if (Math.abs(first[column]!) < TINY) return null
    rows[column] = first
    rows[pivot] = other
    for (let row = 0; row < count; row++) {
      if (row === column) continue
      const share = rows[row]![column]! / first[column]!
      for (let at = column; at <= count; at++) rows[row]![at]! -= share * first[at]!
    }
  }
  // By now each row holds just its own unknown, so one division gives the result.
  return rows.map((row, index) => row[count]! / row[index]!)
}

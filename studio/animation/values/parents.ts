import type { Matrix2D, Point } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import type { Vector3 } from '@/base/matrix4'
import { isPieceOf } from '@/document/core/clip-pieces'
import { hasLetters } from '@/document/core/item-rules'
import type { ItemTransform, RigIk, TimelineItem, TransformParent } from '@/document/records'
import type {
  GetItem,
  GetKeyframes,
  ResolvedTransform,
  TransformResolver,
  TransformSession,
} from '../records'
import {
  boxMatrixOf,
  degrees,
  IDENTITY,
  invert,
  multiply,
  normalizedAnchor,
  pivotOf,
  placePoint,
  radians,
  SMALLEST_SIZE,
} from './box-matrix'
import { solveChainPositions } from './chain-solver'
import { evaluateLane, propertyKeysOf } from './interpolation'
import { withAnchor } from './layer-transform'
import { basisKeepingBlend, blendBases, normalizeWeights, type WeightedBasis } from './rig-blend'

export { solveChainPositions }

interface Pose {
  local: ResolvedTransform
  world: ResolvedTransform
}

/** Bones from the root down to the tip's parent. */
interface IkChain {
  root: TimelineItem
  bones: readonly TimelineItem[]
  tip: TimelineItem
  ik: RigIk
}

export const IK_WEIGHT_LANE = 'rigIk:weight'

/** Of the camera's distance: nearer layers are not drawn. */
const NEAREST_DEPTH = 0.001

export function createTransformSession(): TransformSession {
  return { cache: new Map(), active: new Set(), looped: new Set(), ik: new Map(), locals: new Map() }
}

/** Through parents, rig and inverse kinematics; share one session among all layers of a frame. */
export function worldTransformOf(
  item: TimelineItem,
  resolver: TransformResolver,
  session: TransformSession = createTransformSession(),
): ResolvedTransform {
  const known = session.cache.get(item.id)
  if (known) return known
  const own = localTransformOf(item, resolver, session)
  if (session.active.has(item.id)) {
    markLoop(item.id, session)
    return own
  }
  let world = own
  if (item.transformParent || item.rig) {
    session.active.add(item.id)
    const local = turned(own, boneRotation(item, resolver, session))
    const bases = parentBases(item, resolver, session)
    session.active.delete(item.id)
    const basis = blendBases(bases, pivotOf(local))
    world = session.looped.has(item.id) ? own : carried(item, local, basis, resolver)
  }
  session.cache.set(item.id, world)
  return world
}

/** The transform that puts the layer there, under its parents, its rig and its chain. */
export function worldToLocalTransform(
  item: TimelineItem,
  world: ItemTransform,
  resolver: TransformResolver,
): ResolvedTransform {
  const wanted = withAnchor(world)
  const session = createTransformSession()
  const bases = parentBases(item, resolver, session)
  const pivot = pivotOf(wanted)
  const intoLocal = invert(sumOfBases(bases))
  const basis = blendBases(bases, intoLocal ? placePoint(intoLocal, pivot) : pivot)
  const inverse = invert(basis)
  const local = inverse ? carried(item, wanted, inverse, resolver) : wanted
  return turned(local, -boneRotation(item, resolver, session))
}

/** The poses to bind from: with parent and chain, without rig parents. `moving` changes parents as well. */
export function localAndWorldTransform(
  item: TimelineItem,
  resolver: TransformResolver,
  moving: ReadonlySet<string> = new Set(),
  session: TransformSession = createTransformSession(),
): Pose {
  const local = localTransformOf(item, resolver, session)
  const chain = ikChainOf(item, resolver.getItem)
  const keepsTurn =
    chain &&
    (!isSameBone(chain.root, item) || [...chain.bones.slice(1), chain.tip].some(({ id }) => moving.has(id)))
  const placed = keepsTurn ? turned(local, boneRotation(item, resolver, session)) : local
  return { local, world: carried(item, placed, ownParentBasis(item, resolver, session), resolver) }
}

/** The poses for one more rig parent of that weight, under which the layer stays where it is. */
export function weightedParentTransform(
  item: TimelineItem,
  weight: number,
  resolver: TransformResolver,
): Pose {
  const session = createTransformSession()
  const { local } = localAndWorldTransform(item, resolver)
  const pivot = pivotOf(local)
  const current = blendBases(parentBases(item, resolver, session), pivot)
  const rig = rigBases(item, resolver, session)
  const shares = normalizeWeights([...rig.map((entry) => entry.weight), weight])
  const others = [
    { basis: ownParentBasis(item, resolver, session), weight: shares.own },
    ...rig.map(({ basis }, at) => ({ basis, weight: shares.rig[at]! })),
  ]
  const share = lastOf(shares.rig)
  const basis = share > 1e-9 ? basisKeepingBlend(current, others, share, pivot) : current
  return { local, world: carried(item, local, basis, resolver) }
}

/** Without a parent the layer stays where it is by itself. For a child of a 3D layer pass its 3D reference. */
export function bindTransformParent({
  childLocal,
  childWorld,
  parentItemId = '',
  parentWorld = childWorld,
  parentReference3D,
}: {
  childLocal: ItemTransform
  childWorld: ItemTransform
  parentItemId?: string
  parentWorld?: ItemTransform
  parentReference3D?: readonly number[]
}): TransformParent {
  return {
    parentItemId,
    childLocalReference: boxOf(childLocal),
    childWorldReference: boxOf(childWorld),
    parentReference: boxOf(parentWorld),
    ...(parentReference3D && { parentReference3D: [...parentReference3D] }),
  }
}

/** The weights of rig lanes at a frame of the timeline, the stored ones where nothing is keyed. */
export function rigWeightAt(timelineFrame: number, getKeyframes: GetKeyframes, fps: number) {
  return (item: TimelineItem, lane: string): number => {
    const stored =
      lane === IK_WEIGHT_LANE
        ? item.rig?.ik?.weight
        : item.rig?.parents?.find(({ id }) => rigParentLane(id) === lane)?.weight
    const keys = propertyKeysOf(getKeyframes(item.id), lane)
    return evaluateLane(keys, timelineFrame - item.from, stored ?? 0, fps)
  }
}

export function rigParentLane(rigParentId: string): string {
  return `rigParent:${rigParentId}:weight`
}

/** Degrees that each bone turns by; empty when nothing turns. */
function solveRigIk(
  { root, bones, tip, ik }: IkChain,
  resolver: TransformResolver,
  session: TransformSession,
): readonly number[] {
  const known = session.ik.get(root.id)
  if (known !== undefined) return known ?? []
  session.ik.set(root.id, null)
  const target = resolver.getItem(ik.targetItemId)
  const weight = Math.min(1, resolver.rigWeight(root, IK_WEIGHT_LANE))
  let turns: number[] = []
  if (target && weight > 0) {
    // Where the chain stands without its own turns.
    const atRest = { ...createTransformSession(), ik: new Map(session.ik), locals: session.locals }
    const place = (item: TimelineItem) => pivotOf(worldTransformOf(item, resolver, atRest))
    const joints = [...bones, tip].map(place)
    const solved = solveChainPositions(joints, place(target), ik.bend)
    let carriedTurn = 0
    turns = bones.map((_, at) => {
      const change = directionOf(solved, at) - directionOf(joints, at)
      const own = change - carriedTurn
      carriedTurn = change
      return degrees(own - 2 * Math.PI * Math.round(own / (2 * Math.PI))) * weight
    })
  }
  session.ik.set(root.id, turns)
  return turns
}

/** The transform whose box the matrix makes of the unit box; a mirroring one comes back unmirrored. */
export function decomposeMatrixToTransform<Transform extends ItemTransform>(
  transform: Transform,
  { a, b, c, d, e, f }: Matrix2D,
): Transform & { anchorX: number; anchorY: number } {
  const anchor = normalizedAnchor(transform)
  const width = Math.max(SMALLEST_SIZE, Math.hypot(a, b))
  const height = Math.max(SMALLEST_SIZE, Math.abs(a * d - b * c) / width)
  const ratioX = width / Math.max(SMALLEST_SIZE, transform.width)
  const ratioY = height / Math.max(SMALLEST_SIZE, transform.height)
  const isFlat = width <= SMALLEST_SIZE || height <= SMALLEST_SIZE
  const shear = isFlat ? 0 : (a * c + b * d) / (width * height)
  return {
    ...transform,
    x: a * anchor.x + c * anchor.y + e - width * anchor.x,
    y: b * anchor.x + d * anchor.y + f - height * anchor.y,
    width,
    height,
    anchorX: (transform.anchorX ?? transform.width / 2) * ratioX,
    anchorY: (transform.anchorY ?? transform.height / 2) * ratioY,
    rotation: degrees(Math.atan2(b, a)),
    skew: -degrees(Math.atan(shear)) || 0,
    skewAxis: 0,
    ...(transform.cornerRadius !== undefined && {
      cornerRadius: transform.cornerRadius * Math.sqrt(ratioX * ratioY),
    }),
  }
}

/** How a layer is turned and moved as it is drawn; `m` maps its plane, row by row. */
export interface LayerGeometry {
  m11: number
  m12: number
  m21: number
  m22: number
  anchorX?: number
  anchorY?: number
  dx?: number
  dy?: number
  dz?: number
  anchorZ?: number
  /** Degrees. */
  rotationX?: number
  rotationY?: number
}

/** What draws a layer whose box has its corner at `left`, `top`; null at or behind the camera. */
export function layerMatrix(
  geometry: LayerGeometry,
  left: number,
  top: number,
  camera?: { x: number; y: number; distance: number },
): Matrix2D | null {
  const { m11, m12, m21, m22, anchorX = 0, anchorY = 0, dx = 0, dy = 0, dz = 0, anchorZ = 0 } = geometry
  const pivot = { x: left + anchorX, y: top + anchorY }
  const about = (a: number, b: number, c: number, d: number, x: number, y: number) => ({
    a,
    b,
    c,
    d,
    e: x - (a * pivot.x + c * pivot.y),
    f: y - (b * pivot.x + d * pivot.y),
  })
  if (!camera || !(geometry.rotationX || geometry.rotationY)) {
    return about(m11, m21, m12, m22, pivot.x + dx, pivot.y + dy)
  }
  const tilt = (vector: Vector3) => tilted(vector, geometry)
  const [towardsX, towardsY, towardsZ] = tilt([0, 0, -anchorZ])
  const place = { x: pivot.x + dx + towardsX, y: pivot.y + dy + towardsY }
  const depth = camera.distance + anchorZ + dz + towardsZ
  if (depth <= camera.distance * NEAREST_DEPTH) return null
  const scale = camera.distance / depth
  const x = camera.x + (place.x - camera.x) * scale
  const y = camera.y + (place.y - camera.y) * scale
  const project = ([u, v, w]: Vector3) => ({
    x: scale * u - ((x - camera.x) * w) / depth,
    y: scale * v - ((y - camera.y) * w) / depth,
  })
  const across = project(tilt([m11, m21, 0]))
  const down = project(tilt([m12, m22, 0]))
  return about(across.x, across.y, down.x, down.y, x, y)
}

/** About y, then about x: positive angles take the right edge and the top away from the viewer. */
function tilted([x, y, z]: Vector3, { rotationX = 0, rotationY = 0 }: LayerGeometry): Vector3 {
  const aboutX = radians(rotationX)
  const aboutY = radians(rotationY)
  const turnedX = x * Math.cos(aboutY) - z * Math.sin(aboutY)
  const turnedZ = x * Math.sin(aboutY) + z * Math.cos(aboutY)
  return [
    turnedX,
    y * Math.cos(aboutX) + turnedZ * Math.sin(aboutX),
    turnedZ * Math.cos(aboutX) - y * Math.sin(aboutX),
  ]
}

function localTransformOf(
  item: TimelineItem,
  resolver: TransformResolver,
  session: TransformSession,
): ResolvedTransform {
  const known = session.locals.get(item.id)
  if (known) return known
  const local = resolver.resolveLocal(item)
  session.locals.set(item.id, local)
  return local
}

/** Everything visited since the layer's first visit hangs on itself. */
function markLoop(itemId: string, session: TransformSession): void {
  const path = [...session.active]
  for (const id of path.slice(path.indexOf(itemId))) session.looped.add(id)
}

/** All that carries the layer, weights adding up to 1. */
function parentBases(
  item: TimelineItem,
  resolver: TransformResolver,
  session: TransformSession,
): WeightedBasis[] {
  const rig = rigBases(item, resolver, session)
  const shares = normalizeWeights(rig.map(({ weight }) => weight))
  const own = { basis: ownParentBasis(item, resolver, session), weight: shares.own }
  return [own, ...rig.map(({ basis }, at) => ({ basis, weight: shares.rig[at]! }))]
}

function rigBases(
  item: TimelineItem,
  resolver: TransformResolver,
  session: TransformSession,
): WeightedBasis[] {
  return (item.rig?.parents ?? []).map(({ id, binding }) => ({
    basis: basisUnder(binding, resolver, session),
    weight: resolver.rigWeight(item, rigParentLane(id)),
  }))
}

function ownParentBasis(
  item: TimelineItem,
  resolver: TransformResolver,
  session: TransformSession,
): Matrix2D {
  return item.transformParent ? basisUnder(item.transformParent, resolver, session) : IDENTITY
}

/** Carries the child from its own space to the world, with what the parent moved since they were bound. */
function basisUnder(
  binding: TransformParent,
  resolver: TransformResolver,
  session: TransformSession,
): Matrix2D {
  const parent = resolver.getItem(binding.parentItemId)
  const { atBinding, sinceParent } = bindingMatrices(binding)
  if (!parent || !sinceParent) return atBinding
  return multiply(boxMatrixOf(worldTransformOf(parent, resolver, session)), sinceParent)
}

interface BindingMatrices {
  /** The child's space in the world while the parent stands where it did. */
  atBinding: Matrix2D
  /** The same from the parent's unit box. */
  sinceParent: Matrix2D | null
}

const bindings = new WeakMap<TransformParent, BindingMatrices>()

function bindingMatrices(binding: TransformParent): BindingMatrices {
  const known = bindings.get(binding)
  if (known) return known
  const { childLocalReference, childWorldReference, parentReference } = binding
  const fromLocal = invert(boxMatrixOf(childLocalReference)) ?? IDENTITY
  const atBinding = multiply(boxMatrixOf(childWorldReference), fromLocal)
  const fromParent = parentReference && invert(boxMatrixOf(parentReference))
  const matrices = { atBinding, sinceParent: fromParent ? multiply(fromParent, atBinding) : null }
  bindings.set(binding, matrices)
  return matrices
}

/** A text keeps its letters at their size when the project says so: its box then takes the scale alone. */
function carried(
  item: TimelineItem,
  transform: ResolvedTransform,
  basis: Matrix2D,
  resolver: TransformResolver,
): ResolvedTransform {
  if (basis === IDENTITY) return transform
  const next = decomposeMatrixToTransform(transform, multiply(basis, boxMatrixOf(transform)))
  if (!hasLetters(item) || resolver.textParentScale === 'reflow') return next
  next.contentScaleX =
    ((transform.contentScaleX ?? 1) * next.width) / Math.max(SMALLEST_SIZE, transform.width)
  next.contentScaleY =
    ((transform.contentScaleY ?? 1) * next.height) / Math.max(SMALLEST_SIZE, transform.height)
  return next
}

function boneRotation(item: TimelineItem, resolver: TransformResolver, session: TransformSession): number {
  const chain = ikChainOf(item, resolver.getItem)
  if (!chain) return 0
  const at = chain.bones.findIndex((bone) => isSameBone(bone, item))
  return solveRigIk(chain, resolver, session)[at] ?? 0
}

/** The chain in which the layer is a bone. */
function ikChainOf(item: TimelineItem, getItem: GetItem): IkChain | null {
  const met = new Set<string>()
  let root: TimelineItem | undefined = item
  while (root && !met.has(root.id)) {
    met.add(root.id)
    const chain = root.rig?.ik && chainFrom(root, root.rig.ik, getItem)
    if (chain?.bones.some((bone) => isSameBone(bone, item))) {
      return { ...chain, bones: chain.bones.map((bone) => (bone.id === item.id ? item : bone)) }
    }
    root = getItem(root.transformParent?.parentItemId ?? '')
  }
  return null
}

/** Of a bone that was cut by itself, the chain names one piece, and the others stand as that does. */
function isSameBone(bone: TimelineItem, item: TimelineItem): boolean {
  return bone.id === item.id || isPieceOf(item, bone)
}

function chainFrom(root: TimelineItem, ik: RigIk, getItem: GetItem): IkChain | null {
  const tip = getItem(ik.tipItemId)
  const bones: TimelineItem[] = []
  let bone = getItem(tip?.transformParent?.parentItemId ?? '')
  while (tip && bone && !bones.includes(bone)) {
    bones.unshift(bone)
    if (isSameBone(bone, root)) return { root: bone, bones, tip, ik }
    bone = getItem(bone.transformParent?.parentItemId ?? '')
  }
  return null
}

function turned(transform: ResolvedTransform, rotation: number): ResolvedTransform {
  return rotation === 0 ? transform : { ...transform, rotation: transform.rotation + rotation }
}

function directionOf(points: readonly Point[], at: number): number {
  const from = points[at]!
  const to = points[at + 1]!
  return Math.atan2(to.y - from.y, to.x - from.x)
}

function sumOfBases(bases: readonly WeightedBasis[]): Matrix2D {
  const sum = { a: 0, b: 0, c: 0, d: 0, e: 0, f: 0 }
  for (const { basis, weight } of bases) {
    for (const field of ['a', 'b', 'c', 'd', 'e', 'f'] as const) sum[field] += basis[field] * weight
  }
  return sum
}

/** What places the box, without what hangs on the moment of drawing. */
function boxOf(transform: ItemTransform): ItemTransform {
  const { x, y, width, height, rotation, opacity, skew, skewAxis } = transform
  const { anchorX = width / 2, anchorY = height / 2 } = transform
  return { x, y, width, height, anchorX, anchorY, rotation, opacity, ...(skew && { skew, skewAxis }) }
}

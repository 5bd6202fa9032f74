/*
 * Writes place and turn of 3D layers, as plain values or as keys, and keeps layers where they
 * stand when their parent changes. A rebase has two halves: placements are measured before the
 * change, and afterwards the difference to the new placements becomes a motion that is applied to
 * the own values and to the keys. Both halves read the shared stores at the moment they run, so
 * the order of calls decides the result. The end of a drag opens its own undo step, while the
 * other writers of values count on a command that the caller has opened.
 */
import { evaluateLane, interpolateLane, propertyKeysOf } from '@/animation/values/interpolation'
import { lookUp } from '@/base/known-entries'
import { entryWhere } from '@/base/list-entries'
import { mapTuple } from '@/base/map-tuple'
import { IDENTITY4, invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { Canvas, ItemTransform, Keyframe, VectorKeyframe } from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { writeLaneKeyframe, writeOwnValue, writePropertyAtFrame } from '@/editing/keys/property-writer'
import { anglesOf } from '../math/angles'
import { rotationMatrix } from '../math/layer-model'
import { normalize3 } from '../math/vectors'
import { cameraKindOf, is3DByType, lightAimOf } from '../placement/layer-lookups'
import type { Scene3DResolver } from '../placement/scene-resolver'
import { sceneNow } from './scene-now'

/** Below this nothing has moved. */
const SAME = 1e-4

/** Ends a drag: `keyed` values become keys at the frame, the others plain values. */
export function setLayers3DTransform(
  changes: readonly { itemId: string; values: Partial<ItemTransform>; keyed: readonly string[] }[],
  frame: number,
): void {
  const { itemById } = ItemsStore.getState()
  // Changes without values or for a layer that is gone drop out here, so that a drag with no
  // effect leaves no undo step.
  const real = changes.filter(({ itemId, values }) => itemById.has(itemId) && Object.keys(values).length > 0)
  if (real.length === 0) return
  runHistoryCommand(
    'SET_LAYERS_3D_TRANSFORM',
    () => {
      for (const { itemId, values, keyed } of real) {
        const parts = Object.entries(values)
        const own = parts.filter(([property]) => !keyed.includes(property))
        const keys = parts.filter(([property]) => keyed.includes(property))
        writeLayerTransformValues(itemId, Object.fromEntries(own))
        const { from } = lookUp(itemById, itemId)
        // The drag counts in frames of the timeline, the writer in frames of the clip: with a clip
        // from 30, a drag at frame 100 gives a key at 70.
        writeLayerTransformValues(itemId, Object.fromEntries(keys), frame - from)
      }
    },
    { itemIds: real.map(({ itemId }) => itemId) },
  )
}

/** Inside a command; with a frame of the clip every value becomes a key there. */
export function writeLayerTransformValues(
  itemId: string,
  values: Partial<ItemTransform>,
  keyFrame?: number,
): void {
  for (const [property, value] of Object.entries(values)) {
    // Fetched anew for each property, since the write before may have put another object into the
    // store.
    const item = ItemsStore.getState().itemById.get(itemId)
    if (!item || typeof value !== 'number') continue
    if (keyFrame === undefined) {
      writeOwnValue(itemId, property, value)
      continue
    }
    // Back to a frame of the timeline, which is what both key writers below are handed.
    const frame = item.from + keyFrame
    const isKeyed = findKeyframeLane(KeyframesStore.getState().getKeyframesForItem(itemId), property)
    if (isKeyed) writePropertyAtFrame(item, property, value, frame)
    else writeLaneKeyframe(item, property, value, frame)
  }
}

/** Call it before the parent changes and the answer after it, in the same command; flat layers stay as they are. */
export function rebaseLayerKeys(childIds: readonly string[], frame: number, canvas: Canvas): () => void {
  const { itemById } = ItemsStore.getState()
  const children = childIds.flatMap((id) => itemById.get(id) ?? [])
  const layers = children.filter((child) => child.threeD || is3DByType(child))
  // The caller can run the answer without asking whether there was anything to do.
  if (layers.length === 0) return () => {}
  const before = sceneNow(frame, canvas)
  // These must be finished matrices: after the change of parent the stores no longer tell where
  // the layers stood.
  const placements = layers.map((layer) => before.placementOf(before.item(layer.id) ?? layer))
  return () => {
    let scene = sceneNow(frame, canvas)
    for (const [at, { id }] of layers.entries()) {
      // A later layer may hang on one that was just rewritten, so the scene is evaluated again
      // after each real change. A layer that already stood right costs no evaluation.
      if (rebaseLayerKeysToParent(id, placements[at]!, scene, canvas)) scene = sceneNow(frame, canvas)
    }
  }
}

/** Rewrites place and turn so that the layer stands in the scene where it stood. False when it does already. */
function rebaseLayerKeysToParent(
  childId: string,
  placement: Matrix4,
  scene: Scene3DResolver,
  canvas: Canvas,
): boolean {
  const child = scene.item(childId)
  if (!child) return false
  const { parent, anchor, values } = scene.positionInParent(childId)
  const back = invert4(scene.placementOf(child))
  // The motion that leads from where the layer stands now to where it stood: from x = 150 back to
  // x = 100 it is a shift by -50. Without an inverse of the present placement there is no such
  // motion, and the layer keeps its values.
  const moved = back && multiply4(placement, back)
  if (!moved || moved.every((value, at) => Math.abs(value - IDENTITY4[at]!) < SAME)) return false
  const change = seenFrom(scene.valueSpace(childId), moved)
  // The stored x and y differ from the point in the value space by a fixed amount. A pure shift
  // would not notice, but a turn or a scale needs the real point.
  const offset: Vector3 = [anchor[0] - values[0], anchor[1] - values[1], 0]
  movePlaces(childId, ['x', 'y', 'z'], change, offset)
  const aim =
    child.type === 'camera' ? cameraKindOf(child) : child.type === 'light' ? lightAimOf(child) : 'off'
  // With a point of interest the target has to move along with the place. The other layers get
  // their orientation turned instead, seen from the parent and not from the value space.
  if (aim === 'point-of-interest') {
    const centre: Vector3 = [canvas.width / 2, canvas.height / 2, 0]
    movePlaces(childId, ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ'], change, centre)
  } else {
    turnOrientations(childId, seenFrom(parent, moved))
  }
  return true
}

/** A motion of the scene in the values of that space. */
function seenFrom(space: Matrix4, motion: Matrix4): Matrix4 {
  // Read from the right: out of the space into the scene, moved there, and back. In a space scaled
  // by 2, a scene shift of 50 becomes 25 in the values.
  const into = invert4(space)
  return into ? multiply4(into, multiply4(motion, space)) : motion
}

/** What a child that is bound to this layer keeps of it; nothing for a flat one. */
export function parentReference3DAt(parentId: string, frame: number, canvas: Canvas): Matrix4 | undefined {
  const scene = sceneNow(frame, canvas)
  const parent = scene.item(parentId)
  return parent && (parent.threeD || is3DByType(parent)) ? scene.referenceFor(parentId) : undefined
}

/** Draws the preview again after a batch of 3D edits. */
export function refreshScene3D(): void {
  const { items, setItems } = ItemsStore.getState()
  // The items stay the same, but the new array differs by reference from the one held before.
  setItems([...items])
}

type Place = 'x' | 'y' | 'z' | `pointOfInterest${'X' | 'Y' | 'Z'}` | `orientation${'X' | 'Y' | 'Z'}`
type Triple = readonly [Place, Place, Place]

/** A place in three numbers, each with or without keys; x and y may share a lane. */
function movePlaces(itemId: string, properties: Triple, change: Matrix4, offset: Vector3): void {
  const move = (place: Vector3): Vector3 => {
    // With an offset of 960 and a shift by -50, an x of 10 goes to 970, then 920, and is stored as
    // -40.
    const moved = placePoint4(change, [place[0] + offset[0], place[1] + offset[1], place[2] + offset[2]])
    return [moved[0] - offset[0], moved[1] - offset[1], moved[2] - offset[2]]
  }
  rewriteTriple(itemId, properties, move)
}

function turnOrientations(itemId: string, change: Matrix4): void {
  // Keeps the turn of the motion alone: each axis is brought to length 1, so a scaled column [2,
  // 0, 0] counts as [1, 0, 0], and the shift in the last column is replaced by zeros.
  const turn = [0, 4, 8].flatMap((column) => {
    const axis: Vector3 = [change[column]!, change[column + 1]!, change[column + 2]!]
    return [...(normalize3(axis) ?? axis), 0]
  })
  rewriteTriple(itemId, ['orientationX', 'orientationY', 'orientationZ'], (angles) =>
    anglesOf(multiply4([...turn.slice(0, 12), 0, 0, 0, 1], rotationMatrix(...angles))),
  )
}

/**
 * Changes three values that belong together, plain and keyed. They are handled as one because a
 * turn mixes the axes: the new x depends on the old y and z at the same frame. Lanes and own
 * values are read before the first write, and the later steps work from these old ones.
 */
function rewriteTriple(itemId: string, properties: Triple, change: (values: Vector3) => Vector3): void {
  const { getKeyframesForItem, _replaceLaneKeyframes } = KeyframesStore.getState()
  const container = getKeyframesForItem(itemId)
  const { fps } = useTimelineStore.getState()
  const { transform } = lookUp(ItemsStore.getState().itemById, itemId)
  const own = mapTuple(properties, (property) => transform?.[property] ?? 0)
  const lanes = mapTuple(properties, (property) => propertyKeysOf(container, property))
  const vector =
    properties[0] === 'x'
      ? (container?.vectorProperties?.find(({ property }) => property === 'position')?.keyframes ?? [])
      : []
  const valuesAt = (frame: number): Vector3 => {
    const [x, y, z] = mapTuple(lanes, (keys, at) => evaluateLane(keys, frame, own[at]!, fps))
    if (vector.length === 0) return [x, y, z]
    const place = interpolateLane('position', vector, frame, { x, y }, fps)
    // Keys of a z lane win over the z of the position keys, which in turn wins over the plain
    // value.
    return [place.x, place.y, lanes[2].length > 0 ? z : (place.z ?? z)]
  }
  const changed = change(own)
  writeLayerTransformValues(
    itemId,
    Object.fromEntries(properties.map((property, at) => [property, changed[at]!])),
  )

  // With keys of x at 0 and 30 and one of y at 10, the frames are 0, 10 and 30, as each of them
  // can change all three values.
  const frames = [...new Set([...vector, ...lanes.flat()].map(({ frame }) => frame))].sort((a, b) => a - b)
  if (frames.length === 0) return
  const moved = new Map(frames.map((frame) => [frame, change(valuesAt(frame))]))
  if (vector.length > 0) {
    const keyframes = vector.map((key): VectorKeyframe => {
      const [x, y, z] = lookUp(moved, key.frame)
      // A key of two numbers stays one; its z goes to the scalar lane or the plain value below.
      return { ...key, value: key.value.z === undefined ? { x, y } : { x, y, z } }
    })
    _replaceLaneKeyframes(itemId, { kind: 'vector', property: 'position', keyframes })
  }
  for (const [at, property] of properties.entries()) {
    // x and y are already in the position keys.
    if (vector.length > 0 && at < 2) continue
    const values = frames.map((frame) => lookUp(moved, frame)[at]!)
    const isStill = values.every((value) => Math.abs(value - values[0]!) < SAME)
    // An axis without keys that comes out the same at all frames stays a plain value, so a mere
    // shift adds no lanes.
    if (isStill && lanes[at]!.length === 0) {
      writeLayerTransformValues(itemId, { [property]: values[0]! })
      continue
    }
    const keyframes = frames.map((frame, index): Keyframe => {
      const held = lanes[at]!.find((key) => key.frame === frame)
      // A key that has to be added takes its easing from the first key found at that frame, the
      // position keys before x, y and z. Its id ends with the index of the axis, as in "k1-2" for
      // z, and the cut to 40 characters keeps that end.
      const model = held ?? entryWhere([...vector, ...lanes.flat()], (key) => key.frame === frame)
      const { easing, easingConfig } = model
      return held
        ? { ...held, value: values[index]! }
        : { id: `${model.id}-${at}`.slice(-40), frame, value: values[index]!, easing, easingConfig }
    })
    _replaceLaneKeyframes(itemId, { kind: 'scalar', property, keyframes })
  }
}

/*
 * Edits keyframe containers without changing them in place: each function returns new lanes or
 * hands back the ones it was given. A trim sends scalar and vector lanes through separate cutters,
 * which share the rule for what a boundary key inherits, and adds up what they report. A merge
 * samples two scalar lanes at the union of their frames. The remapping then matches old keys to
 * the merged ones by frame, so it needs the scalar keys as they were before the merge.
 */
import { idSeries, newId } from '@/base/ids'
import type { KeyframeRef } from '@/document/core/keyframes-store'
import type {
  ItemKeyframes,
  ItemTransform,
  Keyframe,
  KeyframeLane,
  KeySource,
  VectorKeyframe,
  VectorLane,
  VectorProperty,
} from '@/document/records'
import { VECTOR_COMPONENTS } from '../properties/vector-components'
import {
  areColorKeys,
  evaluateLane,
  interpolateColorKeyframes,
  interpolateLane,
  retimeRovingKeys,
} from './interpolation'

/** Drops the keys behind a clip's new end and keeps the value of its last frame. */
export function cutKeyframesAtTrim(
  keyframes: ItemKeyframes,
  durationInFrames: number,
  fps: number,
): { itemKeyframes: ItemKeyframes; removedCount: number; insertedBoundaryCount: number } {
  // The last frame of a clip is its length minus one; lengths 0 and 1 both cut at frame 0.
  const boundary = Math.max(0, durationInFrames - 1)
  let removedCount = 0
  let insertedBoundaryCount = 0
  // Unwraps a cut and adds it to the totals, so both maps below have to run before the totals are
  // read.
  const counted = <Lane>({ lane, removed, inserted }: Cut<Lane>): Lane => {
    removedCount += removed
    if (inserted) insertedBoundaryCount++
    return lane
  }
  const properties = keyframes.properties.map((lane) => counted(cutScalarLane(lane, boundary, fps)))
  const vectorProperties = keyframes.vectorProperties?.map((lane) =>
    counted(cutVectorLane(lane, boundary, fps)),
  )
  // With no key removed the container itself is returned, so comparisons by identity see no
  // change.
  if (removedCount === 0) return { itemKeyframes: keyframes, removedCount, insertedBoundaryCount }
  const itemKeyframes = { ...keyframes, properties, ...(vectorProperties && { vectorProperties }) }
  return { itemKeyframes, removedCount, insertedBoundaryCount }
}

/** The two lanes of x and y as one vector lane, with a key wherever either has one. */
export function mergeSeparatedDimensions({
  property,
  itemKeyframes,
  baseTransform,
  includeFrame,
  fps,
}: {
  property: VectorProperty
  itemKeyframes: ItemKeyframes
  baseTransform: ItemTransform
  includeFrame?: number
  fps: number
}): { vectorProperty: VectorLane; removeScalarProperties: [string, string] } {
  const components = VECTOR_COMPONENTS[property]
  const axes = components.map((component) => {
    const lane = itemKeyframes.properties.find((entry) => entry.property === component)
    // An anchor without a value lies in the centre: a width of 200 gives an `anchorX` of 100.
    const base = baseTransform[component] ?? baseTransform[component === 'anchorX' ? 'width' : 'height'] / 2
    // Sizes are keyed in px, the scale in percent of them.
    const unit = property === 'scale' ? 100 / Math.max(1e-6, base) : 1
    return { keys: lane?.keyframes ?? [], base, unit }
  })
  const [x, y] = axes as [(typeof axes)[0], (typeof axes)[0]]
  // Where both axes have a key at a frame, the one of x is set last and wins, so its easing and
  // source go to the merged key.
  const leads = new Map([...y.keys, ...x.keys].map((key) => [key.frame, key]))
  const frames = new Set(leads.keys())
  // The extra frame is rounded to a whole one and kept at or above 0; in the set it merges with a
  // key that is already there.
  if (includeFrame !== undefined) frames.add(Math.max(0, Math.round(includeFrame)))
  // An axis without keys yields its base at every frame. For a scale that comes out as 100 percent
  // when the base is at least 1e-6.
  const valueAt = ({ keys, base, unit }: typeof x, frame: number) =>
    evaluateLane(keys, frame, base, fps) * unit
  const nextId = idSeries()
  const keyframes = [...frames]
    .sort((a, b) => a - b)
    .map((frame): VectorKeyframe => {
      // Missing for the extra frame when neither axis has a key there; that key then gets linear
      // easing and no source.
      const lead = leads.get(frame)
      // A speed along one axis says nothing of the way in the plane.
      const keepsSpeed = property !== 'scale' && (x.keys.length === 0 || y.keys.length === 0)
      return {
        id: nextId(),
        frame,
        value: { x: valueAt(x, frame), y: valueAt(y, frame) },
        easing: lead?.easing ?? 'linear',
        ...(lead?.easingConfig && { easingConfig: lead.easingConfig }),
        ...(keepsSpeed && lead?.temporalEase && { temporalEase: lead.temporalEase }),
        ...(lead?.source && { source: lead.source }),
      }
    })
  return { vectorProperty: { property, keyframes }, removeScalarProperties: [...components] }
}

/** Carries a selection from the two lanes over to the keys of the vector lane that took their place. */
export function remapLegacyVectorKeyframeIds({
  itemId,
  property,
  vectorKeyframes,
  keyframesByProperty,
  selectedKeyframes,
}: {
  itemId: string
  property: VectorProperty
  vectorKeyframes: readonly VectorKeyframe[]
  keyframesByProperty: Readonly<Record<string, readonly Keyframe[] | undefined>>
  selectedKeyframes: readonly KeyframeRef[]
}): { storedIdByLegacyEditorId: Map<string, string>; selectedKeyframes: KeyframeRef[] } {
  // Frames are the link between old and new keys, since the merge gives every key a new id.
  const idAtFrame = new Map(vectorKeyframes.map((key) => [key.frame, key.id]))
  const storedIdByLegacyEditorId = new Map<string, string>()
  const editorIds = new Map<string, string>()
  for (const [axis, component] of VECTOR_COMPONENTS[property].entries()) {
    for (const key of keyframesByProperty[component] ?? []) {
      const storedId = idAtFrame.get(key.frame)
      if (storedId === undefined) continue
      storedIdByLegacyEditorId.set(key.id, storedId)
      // The component is part of the lookup key because ids may repeat across the two lanes. The
      // second axis gets the suffix `:y`, so two selected keys at one frame remain two distinct
      // refs.
      editorIds.set(`${component}/${key.id}`, axis === 0 ? storedId : `${storedId}:y`)
    }
  }
  return {
    storedIdByLegacyEditorId,
    selectedKeyframes: selectedKeyframes.map((ref) => {
      // Refs of other layers, of other properties or without a counterpart pass through as the
      // same objects.
      const keyframeId = ref.itemId === itemId && editorIds.get(`${ref.property}/${ref.keyframeId}`)
      return keyframeId ? { ...ref, keyframeId } : ref
    }),
  }
}

interface Cut<Lane> {
  lane: Lane
  removed: number
  inserted: boolean
}

function cutScalarLane(lane: KeyframeLane, boundary: number, fps: number): Cut<KeyframeLane> {
  // Sorting a copy makes the kept keys a leading run, so `keys[kept.length]` is the first one
  // removed.
  const keys = lane.keyframes.toSorted((a, b) => a.frame - b.frame)
  const kept = keys.filter((key) => key.frame <= boundary)
  const removed = keys.length - kept.length
  if (removed === 0) return { lane, removed, inserted: false }
  const last = kept.at(-1)
  if (last?.frame === boundary) return { lane: { ...lane, keyframes: kept }, removed, inserted: false }
  // The value is read from all the keys, since the segment that crosses the boundary needs its far
  // end. Keys 0 at frame 0 and 1 at frame 20, linear, give 0.45 at frame 9.
  const value = areColorKeys(keys)
    ? interpolateColorKeyframes(keys, boundary, '', lane.colorInterpolation)
    : evaluateLane(keys, boundary, 0, fps)
  const boundaryKey: Keyframe = { ...boundaryFields(last, keys[kept.length]!), frame: boundary, value }
  return { lane: { ...lane, keyframes: [...kept, boundaryKey] }, removed, inserted: true }
}

/** Roving keys count at the frames that their path gives them. */
function cutVectorLane(lane: VectorLane, boundary: number, fps: number): Cut<VectorLane> {
  const keys = lane.keyframes.toSorted((a, b) => a.frame - b.frame)
  const placed = retimeRovingKeys(lane.property, keys, fps)
  // Filtered by the retimed frame at the same place in the list, while the keys that are kept
  // retain their stored frames.
  const kept = keys.filter((_, at) => placed[at]!.frame <= boundary)
  const removed = keys.length - kept.length
  if (removed === 0) return { lane, removed, inserted: false }
  const last = kept.at(-1)
  // A roving key takes its frame from the path, so it can't hold the clip's end; a boundary key
  // without `roving` is added after it even when the frames agree.
  if (last && !last.roving && last.frame === boundary) {
    return { lane: { ...lane, keyframes: kept }, removed, inserted: false }
  }
  const value = interpolateLane(lane.property, keys, boundary, { x: 0, y: 0 }, fps)
  const boundaryKey: VectorKeyframe = { ...boundaryFields(last, keys[kept.length]!), frame: boundary, value }
  return { lane: { ...lane, keyframes: [...kept, boundaryKey] }, removed, inserted: true }
}

/** The easing of the segment that is cut, and its source where both ends share one. */
function boundaryFields(
  last: Pick<Keyframe, 'easing' | 'easingConfig' | 'source'> | undefined,
  next: Pick<Keyframe, 'easing' | 'easingConfig' | 'source'>,
) {
  // With no key before the boundary the first removed key supplies the fields, and its source then
  // counts as shared.
  const { easing, easingConfig, source } = last ?? next
  const isShared = source && applicationOf(source) === applicationOf(next.source)
  return { id: newId(), easing, ...(easingConfig && { easingConfig }), ...(isShared && { source }) }
}

/**
 * Sources with an `applicationId` match by that id, the others by their kind.
 */
function applicationOf(source: KeySource | undefined): string | undefined {
  return source && ('applicationId' in source ? source.applicationId : source.kind)
}

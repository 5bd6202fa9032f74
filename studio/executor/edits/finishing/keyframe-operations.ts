/*
 * Carries out the setting and removal of keyframes. Both operations resolve their lane again in
 * check and in apply, so apply works on the document as it then stands. Setting writes the keys
 * one by one, each read back and compared, then bends the motion path, and last sets the colour
 * interpolation. The path has to wait because its handles need the neighbouring keys. Nothing is
 * taken on trust from the editing commands: a missing or differing result ends in a refusal.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { isSameData } from '@quobrix/agent-core/plain-data'
import { counted } from '@quobrix/agent-core/wording/counted'
import { spatialTangentsFor } from '@/animation/drivers/spatial-tangents'
import { normalizeColor } from '@/animation/values/color-mix'
import { pointOf } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { SpatialTangents, VectorProperty } from '@/document/records'
import {
  addKeyframes,
  addVectorKeyframe,
  removeDiscreteKeyframes,
  removeKeyframes,
  updateKeyframe,
  updateVectorKeyframe,
} from '@/editing/keys/keyframe-commands'
import { refuseInvalid } from '../../core/errors'
import { clipName } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import {
  checkPathHandles,
  checkRequestedKey,
  namedKeyId,
  type RequestedKey,
  refuseOccupied,
  type SetKeyframes,
  tangentRequest,
} from './keyframe-checks'
import { storedEasing } from './keyframe-easing'
import { type LaneValues, laneKeys, laneToEdit } from './keyframe-lanes'

const MISSING = 'The native keyframe was not created.'
const DIFFERENT = 'The native keyframe result did not match. The batch was rolled back.'
const VECTOR_MISSING = 'The native vector keyframe was not created.'
const VECTOR_DIFFERENT = 'The native vector keyframe result did not match. The batch was rolled back.'

export const KEYFRAME_OPERATIONS: FamiliesOf<FinishingOperation> = {
  set_keyframes: {
    check(operation) {
      const { item, values } = laneToEdit(operation)
      // Read once for the whole loop, as the check writes nothing; keys within the request are
      // compared with one another separately.
      const keys = laneKeys(item.id, operation.property)
      for (const [index, request] of operation.keyframes.entries()) {
        checkRequestedKey(item, values, keys, request)
        // Refuses two requests for one frame: for frames 10, 20, 10 the third finds index 0, which
        // is below its own 2. The stored keys cannot show this clash, since neither request is
        // written yet.
        if (operation.keyframes.findIndex(({ frame }) => frame === request.frame) < index) refuseOccupied()
        checkPathHandles(operation, request.spatial, index)
      }
    },
    describe: ({ itemId, property, keyframes }) =>
      `Set ${countKeys(keyframes)} of ${property} on ${clipName(itemId)}`,
    apply(operation, _canvas, { notes }) {
      const { item, values } = laneToEdit(operation)
      // The IDs stand in the order of the request, and bendPath relies on this to match each one
      // with its handles.
      const ids = operation.keyframes.map((request) => writeKey(item.id, operation.property, values, request))
      if (values.kind === 'vector') bendPath(item.id, values.property, operation, ids)
      setColorInterpolation(item.id, operation)
      // Just a note and no refusal, since an expression may build on the keyed value.
      if (hasExpression(item.id, operation.property)) {
        notes.push(`An expression drives ${operation.property}: the keys show only where it uses \`value\``)
      }
    },
  },
  remove_keyframes: {
    check(operation) {
      const { item } = laneToEdit(operation)
      const keys = laneKeys(item.id, operation.property)
      // One unknown ID refuses the whole request, so no part of it is removed.
      if (operation.keyframeIds.every((id) => keys.some((key) => key.id === id))) return
      refuseInvalid('This keyframe no longer exists.')
    },
    describe: ({ itemId, property, keyframeIds }) =>
      `Remove ${countKeys(keyframeIds)} of ${property} from ${clipName(itemId)}`,
    apply(operation) {
      const { property, keyframeIds } = operation
      const { item, values } = laneToEdit(operation)
      const refs = keyframeIds.map((keyframeId) => ({ itemId: item.id, property, keyframeId }))
      // Discrete lanes have a removal command of their own; scalar and vector keys share the
      // other.
      if (values.kind === 'discrete') removeDiscreteKeyframes(refs)
      else removeKeyframes(refs)
      // Reads the lane again and refuses if a requested key is still there.
      if (laneKeys(item.id, property).some(({ id }) => keyframeIds.includes(id))) {
        refuseInvalid('Native keyframe removal failed.')
      }
    },
  },
}

function hasExpression(itemId: string, property: string): boolean {
  const { expressions = [] } = KeyframesStore.getState().getKeyframesForItem(itemId) ?? {}
  return expressions.some(({ targetProperty, enabled }) => enabled && targetProperty === property)
}

/** Answers the id of the key that now holds the request. */
function writeKey(itemId: string, property: string, values: LaneValues, request: RequestedKey): string {
  // The lane is read for each request, so keys written earlier in the same operation are taken
  // into account.
  const keyframeId = namedKeyId(laneKeys(itemId, property), request)
  const { frame, value, color, vectorValue, velocity, roving } = request
  // Discrete keys leave before the timing is built, so easing and velocity of the request are not
  // used for them. An undefined ID goes along for a frame that has no key yet.
  if (values.kind === 'discrete') {
    const key = { frame, value: value! }
    const [id] = KeyframesStore.getState()._setDiscreteKeyframes(itemId, property, [{ ...key, keyframeId }])
    return confirmKey(itemId, property, id, key, [MISSING, DIFFERENT])
  }
  // The easing configuration is passed even when undefined, so a tuned curve gives way to a plain
  // one. Without a velocity in the request the field stays out of the update.
  const timing = { ...storedEasing(request.easing), ...(velocity && { temporalEase: velocity }) }
  if (values.kind === 'vector') {
    const key = { frame, value: pointOf(vectorValue!), ...timing, ...(roving !== undefined && { roving }) }
    // An existing key is updated under its ID; otherwise the add command supplies the new one.
    // Both ways end in the same confirmation.
    if (keyframeId) updateVectorKeyframe(itemId, values.property, keyframeId, key)
    const id = keyframeId ?? addVectorKeyframe(itemId, values.property, key)
    return confirmKey(itemId, property, id, key, [VECTOR_MISSING, VECTOR_DIFFERENT])
  }
  // The colour is normalised before it is written, so the comparison in confirmKey uses the same
  // spelling. Without a colour the value is taken as a number.
  const key = { frame, value: color === undefined ? Number(value) : normalizeColor(color), ...timing }
  if (keyframeId) updateKeyframe(itemId, property, keyframeId, key)
  const id = keyframeId ?? addKeyframes([{ itemId, property, ...key }])[0]
  return confirmKey(itemId, property, id, key, [MISSING, DIFFERENT])
}

function confirmKey(
  itemId: string,
  property: string,
  id: string | undefined,
  wanted: object,
  [missing, different]: readonly [string, string],
): string {
  // An undefined ID, as from an add that created nothing, matches no key and is reported as
  // missing.
  const stored = laneKeys(itemId, property).find((key) => key.id === id)
  if (!stored) refuseInvalid(missing)
  // Laying the wanted fields over the stored key must change nothing. Extra stored fields do not
  // matter, but a key wanted on frame 12 and stored on 11 is refused.
  if (!isSameData({ ...stored, ...wanted }, stored)) refuseInvalid(different)
  return stored.id
}

/** Once all keys stand, as smooth handles depend on the neighbours. */
function bendPath(
  itemId: string,
  property: VectorProperty,
  { keyframes }: SetKeyframes,
  ids: readonly string[],
): void {
  for (const [index, { spatial }] of keyframes.entries()) {
    // Undefined leaves the handles as they are, while null is passed on as a request without
    // handles.
    if (spatial === undefined) continue
    const id = ids[index]!
    // Read anew on each pass, since the pass before may have changed this lane.
    const lanes = KeyframesStore.getState().getKeyframesForItem(itemId)?.vectorProperties ?? []
    const keys = lanes.find((lane) => lane.property === property)?.keyframes ?? []
    const at = keys.findIndex((key) => key.id === id)
    // The neighbours are those beside the key in the lane, whether or not the request named them,
    // so the lane must be in frame order. The first and last keys lack one. The cast relies on
    // checkPathHandles having turned away malformed requests.
    const handles = spatialTangentsFor(tangentRequest(spatial), {
      previous: keys[at - 1]?.value,
      current: keys[at]!.value,
      next: keys[at + 1]?.value,
    }) as SpatialTangents
    updateVectorKeyframe(itemId, property, id, { spatial: handles })
    confirmKey(itemId, property, id, { spatial: handles }, [VECTOR_MISSING, VECTOR_DIFFERENT])
  }
}

/** Perceptual is the default, which no lane names. */
function setColorInterpolation(itemId: string, { property, colorInterpolation }: SetKeyframes): void {
  // Leaving the setting out keeps what the lane has; asking for anything but srgb clears the
  // stored name.
  if (!colorInterpolation) return
  const stored = colorInterpolation === 'srgb' ? colorInterpolation : undefined
  // The history entry keeps the interpolation as requested, even where undefined is stored.
  runHistoryCommand(
    'UPDATE_KEYFRAMES',
    () => KeyframesStore.getState()._setColorInterpolation(itemId, property, stored),
    { itemId, property, colorInterpolation },
  )
}

function countKeys({ length }: readonly unknown[]): string {
  return counted(length, 'keyframe')
}

/*
 * Tests requested keyframes before anything is written. checkRequestedKey takes one request
 * through frame span, value, identity and occupancy, with the kind of lane deciding which value
 * test applies. Path handles have a check of their own, as they belong to Position alone. The
 * functions change nothing and return quietly on success, so the caller must run them ahead of the
 * writes; namedKeyId and tangentRequest also serve the writing side, which keeps both readings of
 * a request alike.
 */
import { isDiscreteValue } from '@quobrix/agent-core/catalogue/discrete-properties'
import { numericProperty } from '@quobrix/agent-core/catalogue/properties'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { KeyframeSpatial } from '@quobrix/agent-core/operations/keyframes'
import { spatialTangentsFor, type TangentRequest } from '@/animation/drivers/spatial-tangents'
import { VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { pointOf } from '@/base/geometry'
import { transitionBlockedRange } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem, VectorProperty } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import { refuseInvalid } from '../../core/errors'
import { refuseField } from '../refusals'
import { isFontAvailable } from './font-options'
import type { LaneValues } from './keyframe-lanes'

export type SetKeyframes = Extract<FinishingOperation, { type: 'set_keyframes' }>
export type RequestedKey = SetKeyframes['keyframes'][number]

/** Library kinds by the property whose values are assets of that kind. */
const ASSET_KINDS = new Map([
  ['imageAssetId', 'image'],
  ['videoAssetId', 'video'],
])

/** Without an id a request means the key on its frame, if there is one. */
export function namedKeyId(
  keys: readonly { id: string; frame: number }[],
  { keyframeId, frame }: RequestedKey,
): string | undefined {
  // A given ID wins over the frame, and this is how a key is moved: ID a with frame 20 means key
  // a, even if another key stands on 20.
  return keyframeId ?? keys.find((key) => key.frame === frame)?.id
}

export function checkRequestedKey(
  item: TimelineItem,
  values: LaneValues,
  keys: readonly { id: string; frame: number }[],
  request: RequestedKey,
): void {
  const { frame } = request
  const { start, end } = frameSpanForKeys(item)
  // The end is exclusive, hence the message names end - 1 as the last frame.
  if (frame < start || frame >= end) {
    refuseInvalid(
      `Keyframes must stay inside the clip and outside transition regions. Here they take frames ${start} to ${end - 1}.`,
    )
  }
  checkValue(values, request)
  const id = namedKeyId(keys, request)
  // Only an ID given in the request can fail here, since one found by frame comes from these same
  // keys.
  if (id !== undefined && !keys.some((key) => key.id === id)) {
    refuseInvalid('This keyframe no longer exists.')
  }
  // With a on 10 and b on 20, moving a to 20 is refused. A request for 20 without an ID means b
  // itself and passes.
  if (keys.some((key) => key.frame === frame && key.id !== id)) refuseOccupied()
}

/** Between the transitions at the clip's edges. */
function frameSpanForKeys(item: TimelineItem): { start: number; end: number } {
  // Asks which transition range covers the first and the last frame, both counted from the clip's
  // start. In a clip of 90 frames, ranges of 0 to 10 and 80 to 90 leave start 10 and end 80, so
  // keys may take 10 to 79. An uncovered edge falls back to the clip's own.
  const { transitions } = TransitionsStore.getState()
  const coveredAt = (frame: number) => transitionBlockedRange(frame, item.id, item, transitions)
  return {
    start: coveredAt(0)?.end ?? 0,
    end: coveredAt(item.durationInFrames - 1)?.start ?? item.durationInFrames,
  }
}

export function refuseOccupied(): never {
  return refuseInvalid('A keyframe already occupies that frame. Name its exact ID to change it.')
}

export function checkPathHandles(
  { property }: SetKeyframes,
  spatial: RequestedKey['spatial'],
  index: number,
) {
  // Undefined says nothing about the handles. Null goes on, so it too is refused for a property
  // other than Position.
  if (spatial === undefined) return
  const pointer = `/keyframes/${index}/spatial`
  if (property !== 'position') {
    refuseField({
      code: 'not_allowed',
      pointer,
      message: 'Path handles shape the path a layer travels; only Position keys take them.',
      suggestion: 'Use property "position", or omit spatial.',
    })
  }
  // The neighbours and the real position are not settled yet, so a zero point stands in and only
  // the form of the request is judged. The handles that get stored are worked out in bendPath
  // after the keys are written.
  const handles = spatialTangentsFor(tangentRequest(spatial), { current: { x: 0, y: 0 } })
  if (!('field' in handles)) return
  refuseField({ code: 'invalid', pointer: `${pointer}/${handles.field}`, message: handles.message })
}

/**
 * Null stays null, and a mode or handle that is missing stays out of the result instead of turning
 * into an undefined field.
 */
export function tangentRequest(spatial: KeyframeSpatial | null): TangentRequest | null {
  if (!spatial) return null
  const { in: arriving, out: leaving, mode } = spatial
  return {
    ...(mode && { mode }),
    ...(arriving && { in: pointOf(arriving) }),
    ...(leaving && { out: pointOf(leaving) }),
  }
}

function checkValue(lane: LaneValues, request: RequestedKey): void {
  switch (lane.kind) {
    case 'discrete':
      checkDiscreteValue(lane, request)
      return
    case 'vector':
      checkVectorValue(lane.property, request)
      return
    case 'color':
      checkColorValue(request)
      return
    case 'number':
      checkNumber(lane.limits, request)
  }
}

function checkDiscreteValue(
  { definition }: Extract<LaneValues, { kind: 'discrete' }>,
  { color, value }: RequestedKey,
): void {
  if (color !== undefined) refuseInvalid('This property keys discrete values: give each keyframe a value.')
  if (!isDiscreteValue(definition, value)) {
    // A definition without a list of values is described as a true or false switch.
    const allowed = definition.values?.join(', ') ?? 'true or false'
    refuseInvalid(`Give a value with the type and allowed values from describe_properties: ${allowed}.`)
  }
  // Comes after the type test, so the value is known to fit the definition before it is looked up
  // as a font.
  if (definition.key === 'fontFamily' && !isFontAvailable(String(value))) {
    refuseInvalid('Use an available font family from the font picker or import it first.')
  }
  const kind = ASSET_KINDS.get(definition.key)
  if (!kind) return
  const media = getMediaMetadataById(String(value))
  // An unknown ID and an asset of the wrong kind get the same refusal, as neither can be shown by
  // this property.
  if (!media || kindOfMimeType(media.mimeType) !== kind) {
    refuseInvalid(`Give the ID of a library asset of kind ${kind}: list_assets has them.`)
  }
}

function checkVectorValue(property: VectorProperty, { color, value, vectorValue }: RequestedKey): void {
  // A value of 0 is caught too, since the test is against undefined.
  if (color !== undefined || value !== undefined || !vectorValue) {
    refuseInvalid('Vector keyframes need a vectorValue: [x, y].')
  }
  // A scale counts in percent of the size, which has no limits of its own.
  if (property === 'scale') return
  // The limits of the first component hold for both parts, and the bounds themselves are allowed.
  const [low, high] = numericProperty(VECTOR_COMPONENTS[property][0]).limits
  if (vectorValue.every((part) => part >= low && part <= high)) return
  refuseInvalid(`Keyframe value must be between ${low} and ${high}.`)
}

/**
 * Wrong fields are named before a missing colour, so a request with a number learns that the
 * property keys colours.
 */
function checkColorValue({ vectorValue, velocity, value, color }: RequestedKey): void {
  if (vectorValue) refuseInvalid('Colour properties cannot take vectorValue.')
  if (velocity) refuseInvalid('Colour properties cannot take temporal velocity.')
  if (value !== undefined) refuseInvalid('This property keys colours: give each keyframe a color.')
  if (color === undefined) refuseInvalid('Give each keyframe a color, #rrggbb or #rrggbbaa.')
}

function checkNumber(
  [low, high]: readonly [number, number],
  { color, vectorValue, value }: RequestedKey,
): void {
  if (color !== undefined) refuseInvalid('This property keys numbers: give each keyframe a value.')
  if (vectorValue) refuseInvalid('Scalar properties need a single numeric value.')
  // The type test also catches a missing value, and leaves a plain number for the comparison
  // below.
  if (typeof value !== 'number') refuseInvalid('Give each keyframe a value.')
  // Both bounds are allowed. Lanes without limits pass infinities, which turn no finite number
  // away.
  if (value < low || value > high) refuseInvalid(`Keyframe value must be between ${low} and ${high}.`)
}

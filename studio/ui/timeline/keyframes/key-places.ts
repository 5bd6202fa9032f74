/*
 * Looks up what stands at one timeline frame for every pairing of clips and properties, sums that
 * up as the state of a diamond, and adds or removes keys there. `keyPlacesAt` reads the stores
 * once and yields plain places; `keyStateOf`, `addKeysAt` and `removeKeysAt` work on those, so
 * places must be looked up again after an edit. Both edits go through `editPlaces`, which keeps
 * them one history step however many places there are.
 */
import type { Lane } from '@/animation/records'
import { retimeRovingKeys } from '@/animation/values/interpolation'
import { lastKeyAt } from '@/animation/values/key-search'
import { builtForEach } from '@/base/built-from'
import { runHistoryCommand, runInTurn } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { transitionBlockedRange } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import {
  addKeyframes,
  removeDiscreteKeyframes,
  removeKeyframes,
  setDiscreteKeyframes,
} from '@/editing/keys/keyframe-commands'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { writePropertyAtFrame } from '@/editing/keys/property-writer'
import type { FrameRange, KeyframeRef, PropertyValue } from '@/editing/records'
import { restingFrame } from './resting-playhead'

/** A property of a clip at one moment of the timeline. */
export interface KeyPlace {
  itemId: string
  property: string
  /** Counts from the clip's start. */
  frame: number
  /**
   * Also true when the clip no longer exists; `frame` is 0 then and says nothing.
   */
  isOutside: boolean
  /**
   * Looked up just for frames inside the clip, so a place is not outside and blocked at once.
   */
  blockedRange?: FrameRange
  /**
   * Its `property` can differ from the one asked for: an axis such as `x` may be stored in the
   * lane of its whole vector.
   */
  lane: Lane | null
  /** The key on that frame. */
  keyframeId?: string
}

/** What a diamond says of all its places: no key may go there, all have one, or some have keys elsewhere. */
export type KeyState = 'in-transition' | 'outside' | 'keyed' | 'animated' | 'plain'

export function keyPlacesAt(
  itemIds: readonly string[],
  properties: readonly string[],
  timelineFrame: number,
): KeyPlace[] {
  return properties.flatMap((property) =>
    itemIds.map((itemId): KeyPlace => {
      const item = ItemsStore.getState().itemById.get(itemId)
      const frame = item ? timelineFrame - item.from : 0
      // The end is exclusive: a clip from 100 with 50 frames covers 100 to 149, and at 150 `frame`
      // is 50 and outside.
      const isOutside = !item || frame < 0 || frame >= item.durationInFrames
      const lane = findKeyframeLane(KeyframesStore.getState().getKeyframesForItem(itemId), property)
      const { transitions } = TransitionsStore.getState()
      return {
        itemId,
        property,
        frame,
        isOutside,
        blockedRange: isOutside ? undefined : transitionBlockedRange(frame, itemId, item, transitions),
        lane,
        keyframeId: lane ? keyframeIdAt(lane, frame) : undefined,
      }
    }),
  )
}

/** Those under the playhead, found once for all diamonds. */
const reachedOf = builtForEach(
  () => [ItemsStore.getState().itemById, restingFrame()],
  (itemIds: readonly string[]) => {
    const { itemById } = ItemsStore.getState()
    const frame = restingFrame()
    return itemIds.filter((id) => {
      const item = itemById.get(id)
      return item && coversFrame(item, frame)
    })
  },
)

/** The state of the properties where the playhead rests. Of thousands of clips only the few there are looked at. */
export function keyStateAtRest(itemIds: readonly string[], properties: readonly string[]): KeyState {
  const timelineFrame = restingFrame()
  const reached = reachedOf(itemIds)
  const state = keyStateOf(keyPlacesAt(reached, properties, timelineFrame))
  // Clips that the playhead misses were left out above and have to count here. If 3 of 5 clips are
  // reached and all 3 are keyed, the answer is still 'outside'; a transition on one of them
  // outranks that, as it does in `keyStateOf`.
  return reached.length < itemIds.length && state !== 'in-transition' ? 'outside' : state
}

export function keyStateOf(places: readonly KeyPlace[]): KeyState {
  if (places.some((place) => place.blockedRange)) return 'in-transition'
  // The order of these checks decides. An empty list has to leave here, because `every` is true of
  // no places and would answer 'keyed'.
  if (places.length === 0 || places.some((place) => place.isOutside)) return 'outside'
  if (places.every((place) => place.keyframeId !== undefined)) return 'keyed'
  return places.some((place) => place.lane) ? 'animated' : 'plain'
}

/** One step. */
export function removeKeysAt(places: readonly KeyPlace[]): void {
  // Stepped keys have a command of their own, so each part is split by the kind of its lane.
  // Places without a key drop out, and the ref names the property of the lane, under which the key
  // is stored.
  const refsOf = (part: readonly KeyPlace[], isStepped: boolean) =>
    part.flatMap(({ itemId, lane, keyframeId }): KeyframeRef[] =>
      lane && keyframeId !== undefined && (lane.kind === 'discrete') === isStepped
        ? [{ itemId, property: lane.property, keyframeId }]
        : [],
    )
  editPlaces('REMOVE_KEYFRAMES', places, (part) => {
    removeKeyframes(refsOf(part, false))
    removeDiscreteKeyframes(refsOf(part, true))
  })
}

const PLACES_AT_ONCE = 250

/** As one step. Of thousands of clips while the page stays free. */
function editPlaces(
  type: StepName,
  places: readonly KeyPlace[],
  edit: (part: readonly KeyPlace[]) => void,
): void {
  if (places.length <= PLACES_AT_ONCE) {
    runHistoryCommand(type, () => edit(places))
    return
  }
  runInTurn(type, function* () {
    // 600 places make parts of 250, 250 and 100, with a pause after each.
    for (let at = 0; at < places.length; at += PLACES_AT_ONCE) {
      edit(places.slice(at, at + PLACES_AT_ONCE))
      yield
    }
  })
}

/** One step; places that have a key keep it. */
export function addKeysAt(
  places: readonly KeyPlace[],
  readValue: (place: KeyPlace) => PropertyValue,
  isStepped: boolean,
): void {
  const free = places.filter((place) => place.keyframeId === undefined)
  editPlaces('ADD_KEYFRAMES', free, (part) => {
    // A key in a vector lane holds both axes, while a place brings the value of the property asked
    // for. Such places are held back from the plain commands and written one by one below.
    const inOwnLane = part.filter(({ lane }) => lane?.kind !== 'vector')
    if (isStepped) {
      setDiscreteKeyframes(
        inOwnLane.map((place) => ({
          itemId: place.itemId,
          property: place.property,
          frame: place.frame,
          value: readValue(place),
        })),
      )
    } else {
      addKeyframes(
        inOwnLane.map((place) => ({
          itemId: place.itemId,
          property: place.property,
          frame: place.frame,
          value: readValue(place) as number | string,
        })),
      )
    }
    for (const place of part) {
      // The clip is read at the time of writing, and one that is gone is skipped. The writer is
      // handed a timeline frame, so the clip's start is added back: frame 20 of a clip from 100
      // becomes 120.
      const item = ItemsStore.getState().itemById.get(place.itemId)
      if (!item || place.lane?.kind !== 'vector') continue
      writePropertyAtFrame(item, place.property, readValue(place), item.from + place.frame)
    }
  })
}

/**
 * Gives the stored id, without the `:y` that rows put behind the keys of a second axis.
 */
function keyframeIdAt(lane: Lane, frame: number): string | undefined {
  const keys: readonly { id: string; frame: number }[] =
    lane.kind === 'vector'
      ? retimeRovingKeys(lane.property, lane.keyframes, useTimelineStore.getState().fps)
      : lane.keyframes
  const key = keys[lastKeyAt(keys, frame)]
  // The key found counts only if it stands exactly on the frame: with keys on 10 and 20, frame 15
  // has none. A roving key that falls between two whole frames is therefore not matched by either.
  return key?.frame === frame ? key.id : undefined
}

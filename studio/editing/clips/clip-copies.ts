/*
 * Copies clips together with the transitions, keyframes and markers that belong to them. takeClips
 * gathers the records from the stores, clipsAtFrameRate converts them if the target timeline runs
 * at another rate, and addCopies writes them back under new ids. A map from each original's id to
 * its copy ties the steps together: transitions, markers, expressions and group states are pointed
 * at the copies through it. The clips are added first, then their keyframes, and the rest last.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { scanExpressionDependencies } from '@/animation/drivers/expressions'
import { groupBy } from '@/base/group-by'
import { idRenewal, newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import {
  itemAtFrameRate,
  keyframesAtFrameRate,
  markerAtFrameRate,
  transitionAtFrameRate,
} from '@/document/core/frame-rates'
import { copyGroupStateLayers } from '@/document/core/group-states'
import { type CopyPlace, copyItems } from '@/document/core/item-copies'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { silencedWithoutSound } from '@/document/core/linked-clips'
import { MarkersStore } from '@/document/core/markers-store'
import { uniqueLayerLabel } from '@/document/core/open-timeline'
import { patchRecord } from '@/document/core/patch-record'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, Marker, TimelineItem, Track, Transition } from '@/document/records'
import { copyAnimation } from './keyframe-copies'

/** Clips with what a timeline holds of them beside the clips themselves. */
export interface TakenClips {
  /**
   * The rate in which the frames of all these records count; it must change together with them, as
   * clipsAtFrameRate does.
   */
  fps: number
  /**
   * The order matters: placements are matched to these by position.
   */
  items: TimelineItem[]
  /** Those that the clips lie on. */
  tracks: Track[]
  /** Between two of the clips. */
  transitions: Transition[]
  /**
   * Not parallel to the items, since a clip without keyframes has no entry; match them by itemId.
   */
  keyframes: ItemKeyframes[]
  /** Attached to one of the clips, or setting something off on it. */
  markers: Marker[]
}

/** The clips as they are now, in the order of the ids. */
export function takeClips(itemIds: readonly string[]): TakenClips {
  const { items: all, itemById, tracks } = ItemsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  // A set keeps the first place of an id given twice, so no clip is taken twice.
  const ids = new Set(itemIds)
  // Ids without a clip drop out: ['a', 'a', 'gone', 'b'] gives a and b. Placements must therefore
  // be counted by these items and not by the ids passed in.
  const items = [...ids].flatMap((id) => itemById.get(id) ?? [])
  const trackIds = new Set(items.map((item) => item.trackId))
  // Muting needs all clips of the timeline beside the taken ones, to see whether a linked sound
  // was left behind. A transition needs both of its clips among the ids, a marker just one.
  return {
    fps: useTimelineStore.getState().fps,
    items: silencedWithoutSound(items, all),
    tracks: tracks.filter((track) => trackIds.has(track.id)),
    transitions: TransitionsStore.getState().transitions.filter(
      ({ leftClipId, rightClipId }) => ids.has(leftClipId) && ids.has(rightClipId),
    ),
    keyframes: items.flatMap((item) => keyframesByItemId.get(item.id) ?? []),
    markers: MarkersStore.getState().markers.filter((marker) =>
      clipsOfMarker(marker).some((id) => ids.has(id)),
    ),
  }
}

/** The clips as long and as fast as they were, in a timeline of this frame rate. */
export function clipsAtFrameRate<Clips extends TakenClips>(clips: Clips, fps: number): Clips {
  // At an equal rate the same object comes back, not a copy.
  if (clips.fps === fps) return clips
  // From 30 to 24 the ratio is 0.8, so 60 frames become 48.
  const ratio = fps / clips.fps
  // Spreading first keeps the tracks and any further fields of a wider type. The items also get
  // the old rate, because their source ranges go on counting in source frames.
  return {
    ...clips,
    fps,
    items: clips.items.map((item) => itemAtFrameRate(item, ratio, clips.fps)),
    transitions: clips.transitions.map((transition) => transitionAtFrameRate(transition, ratio)),
    keyframes: clips.keyframes.map((container) => keyframesAtFrameRate(container, ratio)),
    markers: clips.markers.map((marker) => markerAtFrameRate(marker, ratio)),
  }
}

/** Copies of the clips at their places on the open timeline, with all that was taken. Call it inside a command. */
export function addCopies(clips: TakenClips, placements: readonly CopyPlace[]): TimelineItem[] {
  return runAtOnce(addCopiesInSteps(clips, placements))
}

/**
 * Does the work of addCopies with pauses in between. It has to be run to its end: at the later
 * pauses the stores already hold the new clips, but not yet their keyframes, transitions or
 * markers.
 */
export function* addCopiesInSteps(
  clips: TakenClips,
  placements: readonly CopyPlace[],
): Generator<void, TimelineItem[]> {
  const copies = copyItems(clips.items, placements)
  yield
  // Relies on one copy for each clip, in the same order.
  const copyOf = new Map(clips.items.map((item, at) => [item.id, copies[at]!]))
  const layers = {
    idOfCopy: new Map(Array.from(copyOf, ([id, copy]) => [id, copy.id])),
    labelOfCopy: freeLabels(clips),
  }
  const keyframesOf = new Map(clips.keyframes.map((container) => [container.itemId, container]))
  // One renewal is shared by the whole run, so an id that occurs in a lane and again in the
  // ownership gets the same new id in both.
  const renewKey = idRenewal()
  const animations: ReturnType<typeof copyAnimation>[] = []
  // Each clip adds one entry, even without keyframes, so that the animations can be read by the
  // position of the copy below.
  for (const item of clips.items) {
    const animated = { keyframes: keyframesOf.get(item.id), ownership: item.ownership }
    animations.push(copyAnimation(animated, lookUp(copyOf, item.id).id, layers, renewKey))
    yield
  }
  // A label changes just where a taken expression names it. The ownership comes from the copied
  // animation, as it must name the new keys.
  ItemsStore.getState()._addItems(
    copies.map((copy, at) =>
      patchItem(copy, {
        label: layers.labelOfCopy.get(copy.label) ?? copy.label,
        ownership: animations[at]!.ownership,
      }),
    ),
  )
  yield
  // Read after the pauses and not before them: setKeyframes gets the whole list, so an older one
  // would undo what changed meanwhile.
  const { keyframes, setKeyframes } = KeyframesStore.getState()
  const copiedKeyframes = animations.flatMap((animation) => animation.keyframes ?? [])
  if (copiedKeyframes.length > 0) setKeyframes([...keyframes, ...copiedKeyframes])
  yield
  addTransitions(clips.transitions, copyOf)
  addMarkers(clips, copyOf)
  joinGroupStates(copyOf)
  // The list of copies still has the old labels and ownership; the store has the patched clips, so
  // those are returned.
  const { itemById } = ItemsStore.getState()
  return copies.map((copy) => itemById.get(copy.id) ?? copy)
}

/**
 * From the id of an original to its copy.
 */
type Copies = ReadonlyMap<string, TimelineItem>

/** Labels by which copied expressions find copied layers: two layers of one label would leave them with the first. */
function freeLabels({ items, keyframes }: TakenClips): ReadonlyMap<string, string> {
  const labels = new Set(items.map((item) => item.label))
  // Reads that name another composition are passed over, and so are labels of layers that were not
  // taken: those expressions go on reading the original layer.
  const named = keyframes
    .flatMap(({ expressions = [] }) => expressions)
    .flatMap(({ source }) => scanExpressionDependencies(source))
    .flatMap((read) => (read.kind === 'layer' && read.comp === undefined ? String(read.layer) : []))
    .filter((label) => labels.has(label))
  return new Map([...new Set(named)].map((label) => [label, uniqueLayerLabel(label)]))
}

function addTransitions(taken: readonly Transition[], copyOf: Copies): void {
  const { transitions, setTransitions } = TransitionsStore.getState()
  // Copies placed on different tracks lose their transition, as its clips must share one. The
  // track is that of the copies, which may differ from the original's.
  const copies = taken.flatMap((transition) => {
    const left = copyOf.get(transition.leftClipId)
    const right = copyOf.get(transition.rightClipId)
    if (!left || !right || left.trackId !== right.trackId) return []
    return [{ ...transition, id: newId(), leftClipId: left.id, rightClipId: right.id, trackId: left.trackId }]
  })
  if (copies.length > 0) setTransitions([...transitions, ...copies])
}

function addMarkers({ markers: taken, items }: TakenClips, copyOf: Copies): void {
  // The starts come from the taken clips and not from the store, since after a change of frame
  // rate they count at the same rate as the taken markers.
  const fromOf = new Map(items.map((item) => [item.id, item.from]))
  const copies = taken.flatMap((marker): Marker[] => {
    // The marker shifts as far as this clip did. If the clip it is attached to was not copied, the
    // first copied clip among its triggers leads.
    const leader = clipsOfMarker(marker).find((id) => copyOf.has(id))
    if (leader === undefined) return []
    const triggers = marker.triggers?.flatMap((trigger) => {
      const copy = copyOf.get(trigger.itemId)
      // A trigger that had no originId gets none; otherwise it takes that of the copied clip.
      const originId = trigger.originId && copy?.originId
      return copy ? [patchRecord(trigger, { id: newId(), itemId: copy.id, originId })] : []
    })
    // Undefined when the marker came along just for a trigger; its copy is then attached to no
    // clip and drops its clipOffset too.
    const clipId = copyOf.get(marker.clipId ?? '')?.id
    // A marker at 20 on a clip that went from 0 to 100 lands on 120. One that lay ahead of its
    // clip can fall below 0 when the copy is placed early, and is held at 0 below.
    const frame = marker.frame + lookUp(copyOf, leader).from - lookUp(fromOf, leader)
    return [
      patchRecord<Marker>(marker, {
        id: newId(),
        frame: Math.max(0, frame),
        clipId,
        clipOffset: clipId === undefined ? undefined : marker.clipOffset,
        triggers: triggers?.length ? triggers : undefined,
      }),
    ]
  })
  const { markers, setMarkers } = MarkersStore.getState()
  if (copies.length > 0) setMarkers([...markers, ...copies])
}

/** The one that it moves with comes first. */
function clipsOfMarker({ clipId, triggers = [] }: Marker): string[] {
  // A clip may be listed twice, once for the attachment and once for a trigger; the callers just
  // search the list, so that does no harm.
  return [...(clipId ? [clipId] : []), ...triggers.map((trigger) => trigger.itemId)]
}

/** The states of a group that was not copied itself hold the copies of its layers too. */
function joinGroupStates(copyOf: Copies): void {
  const { itemById, _updateItems } = ItemsStore.getState()
  // The parent is read from the copy, not from the original.
  const byGroup = groupBy(copyOf, ([, copy]) => copy.transformParent?.parentItemId ?? '')
  _updateItems(
    [...byGroup].flatMap(([groupId, copied]) => {
      const states = itemById.get(groupId)?.groupStates
      // Each original layer maps to a list, here of one copy, which takes over what the states
      // hold for that layer. Copies whose parent has no states lead to no update.
      const layers = new Map(copied.map(([id, copy]) => [id, [copy.id]]))
      return states ? [[groupId, { groupStates: copyGroupStateLayers(states, layers) }] as const] : []
    }),
  )
}

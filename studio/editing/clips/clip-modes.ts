/*
 * Changes how clips play in time: stretches them to another length and speed, hands their timing
 * to time remap keys, and turns them round. A stretch is planned before it is written:
 * `prepareStretch` gathers linked clips and followers, `planAt` works out the spans, and
 * `rateStretchItem` carries the plan out as one history command. Reversing starts in
 * `requestReverseItems`, which either calls `reverseItems` at once or leaves a request in
 * `ReverseRequestStore` while the videos still need copies. The rest empties the timeline and
 * lists cuts and music beats from the same shared stores.
 */
import { localFrameToSourceTime, sourceTimeRequest } from '@/animation/values/source-time'
import { groupBy } from '@/base/group-by'
import { firstOf } from '@/base/known-entries'
import { createStore } from '@/base/store'
import type { Span } from '@/document/compositions/compound-tracks'
import { changeEveryTimeline } from '@/document/compositions/every-timeline'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { areContiguousPieces } from '@/document/core/clip-pieces'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { itemEnd, itemTimingPatch } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { scaleItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups, sourceOrigin } from '@/document/core/linked-clips'
import { MarkersStore } from '@/document/core/markers-store'
import { refusesEdit } from '@/document/core/open-timeline'
import { PlanStore } from '@/document/core/plan-store'
import {
  clipSourceTiming,
  sourceFramesToTimelineFrames,
  sourceWindowPatch,
  timelineFramesToSourceFrames,
  turnedWindowPatch,
} from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { clipsMeetAtCut, isTransitionCapable } from '@/document/core/transition-rules'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { Extrapolation, ItemType, TimelineItem } from '@/document/records'
import type { Outcome, ReverseConformResult } from '../records'
import { lockRefusal, tellRefusal } from '../refusals'
import { collectLinkedTargets, largestPassing } from './edit-limits'
import { type Followers, followersOf, type Gain, moveFollowers, stretchOf } from './in-step'
import { idsOf } from './item-ids'
import { dropOutdatedReverseCopy, NO_REVERSE_COPY } from './reverse-copies'
import { hasTimeRemapKeys, moveAgentAnimation, scaleSpeedKeys, speedTravelOf, trimEdge } from './time-lanes'

/**
 * Both limits hold for the speed itself, not for the change of speed. `planStretch` applies them
 * to the clip that was asked for; its companions follow by the same factor.
 */
const SLOWEST_STRETCH = 0.1
const FASTEST_STRETCH = 16
/**
 * Ends the search in `fitRateStretch` even if the rounded length and the clamped speed should keep
 * changing each other.
 */
const MOST_FIT_PASSES = 5
/** Absorbs what a division leaves of a whole number. */
const ROUNDING_SLACK = 1e-6

/**
 * Linked clips of other types, such as subtitles, are dropped from the targets by `prepareStretch`
 * and get no new speed.
 */
const STRETCHABLE: ReadonlySet<ItemType> = new Set([
  'video',
  'audio',
  'image',
  'lottie',
  'graphic',
  'composition',
  'model',
])

export function canRateStretch({ type }: Pick<TimelineItem, 'type'>): boolean {
  return STRETCHABLE.has(type)
}

/**
 * Gives a clip and its linked companions another length and speed; keys spread along, and the film stays in step. The
 * clips before it, or linked ones elsewhere, may be in the way.
 */
export function rateStretchItem(
  itemId: string,
  from: number,
  durationInFrames: number,
  speed: number,
): Outcome {
  const stretch = prepareStretch(itemId)
  if (!stretch.ok) return stretch
  // Planned outside the command, so that a stretch without room returns before anything is
  // written.
  const plan = stretch.planAt(from, durationInFrames, speed)
  if (!plan) return { ok: false, reason: 'no-room' }
  const { pace, stretched, move } = plan
  runHistoryCommand(
    'RATE_STRETCH_ITEM',
    () => {
      // Held from before the update: `move` at the end needs the clips as they lay before the
      // stretch.
      const { items, _updateItems } = ItemsStore.getState()
      // Writes the full timing first, even where a clip has less room. Keys are then spread over
      // that full length, and only afterwards are the edges trimmed to the span; trimming first
      // would scale the keys to the wrong length.
      _updateItems(
        stretched.map(({ target, timing }) => [target.id, { ...timing, ...dropOutdatedReverseCopy(target) }]),
      )
      const { _scaleKeyframesForItem } = KeyframesStore.getState()
      for (const { target, timing, span } of stretched) {
        if (timing.durationInFrames !== target.durationInFrames) {
          _scaleKeyframesForItem(target.id, target.durationInFrames, timing.durationInFrames)
          // The agent's animation lies apart from the keyframes store, so it needs the same
          // scaling by the same two lengths.
          moveAgentAnimation(target.id, (animation) =>
            scaleItemKeyframes(animation, target.durationInFrames, timing.durationInFrames),
          )
        }
        // Stands outside the length check, because the speed can change while the length stays.
        scaleSpeedKeys(target.id, pace)
        // Both edges count to the right as positive. With a timing of 100 to 160 and a span of 100
        // to 150, the start moves by 0 and the end by -10.
        trimEdge(target.id, 'start', span.from - timing.from)
        trimEdge(target.id, 'end', span.end - itemEnd(timing))
      }
      move(items)
    },
    { id: itemId, from, durationInFrames, speed },
  )
  return { ok: true }
}

/** The length and speed at which the source fills the wanted length. */
export function fitRateStretch(
  sourceFrames: number,
  targetFrames: number,
  sourceFps: number,
  fps: number,
): { duration: number; speed: number } {
  // Clamped, so at the limits the speed no longer fits the length exactly; the loop below then
  // corrects the length instead.
  const speedOf = (frames: number) => clampStretch((sourceFrames * fps) / (frames * sourceFps))
  let duration = Math.max(1, Math.round(targetFrames))
  for (let pass = 0; pass < MOST_FIT_PASSES; pass++) {
    const speed = speedOf(duration)
    const covered = timelineFramesToSourceFrames(duration, speed, sourceFps, fps)
    const needed = sourceFramesToTimelineFrames(sourceFrames, speed, sourceFps, fps)
    let next = duration
    // The slowest speed is still too fast for the wanted length. With equal frame rates, 10 source
    // frames over 200 ask for 0.05 and get 0.1, which would use up 20; the length drops to 100.
    // Rounding down keeps the clip from reading beyond its source.
    if (covered > sourceFrames + ROUNDING_SLACK) next = Math.max(1, Math.floor(needed + ROUNDING_SLACK))
    else if (covered < sourceFrames - ROUNDING_SLACK && speed >= FASTEST_STRETCH) {
      // The other limit: 1000 source frames in 10 ask for 100 and get 16, which needs 62.5 frames.
      // Rounding up to 63 brings the speed to about 15.87; 62 would need more than 16 and leave
      // some source unplayed.
      next = Math.max(1, Math.ceil(needed - ROUNDING_SLACK))
    }
    if (next === duration) break
    duration = next
  }
  // Worked out once more, since the last pass may have changed the length after its speed was
  // taken.
  return { duration, speed: speedOf(duration) }
}

/** The lengths that a stretch can give. */
export function rateStretchDurationRange(
  sourceFrames: number,
  isReversed: boolean,
  sourceFps: number,
  fps: number,
): { min: number; max: number } {
  // The slack keeps a quotient just below a whole number from losing a frame when it is rounded
  // down.
  const lengthAt = (frames: number, speed: number) =>
    sourceFramesToTimelineFrames(frames, speed, sourceFps, fps) + ROUNDING_SLACK
  // A reversed clip begins on the last frame itself, not on its start: the slow end is a frame short.
  const slowest = isReversed
    ? Math.floor(lengthAt(sourceFrames - 1, SLOWEST_STRETCH)) + 1
    : Math.floor(lengthAt(sourceFrames, SLOWEST_STRETCH))
  // The slack is taken off twice, once for what `lengthAt` added and once so that rounding up does
  // not gain a frame. At equal frame rates 100 source frames give 7 to 1000, or 7 to 991 when
  // reversed.
  return {
    min: Math.max(1, Math.ceil(lengthAt(sourceFrames, FASTEST_STRETCH) - 2 * ROUNDING_SLACK)),
    max: Math.max(1, slowest),
  }
}

/** Video, compound clips and animated models take one. Turning it on keeps what shows at both ends. */
export function setTimeRemapEnabled({
  itemIds,
  enabled,
  fps,
  extrapolation,
}: {
  itemIds: readonly string[]
  enabled: boolean
  fps: number
  extrapolation?: Extrapolation
}): boolean {
  const { itemById } = ItemsStore.getState()
  // Repeated ids count once; unknown ones and clips that cannot be remapped drop out without
  // stopping the others.
  const clips = [...new Set(itemIds)].flatMap((id) => itemById.get(id) ?? []).filter(canRemapTime)
  const ids = idsOf(clips)
  if (clips.length === 0 || refusesEdit(ids)) return false
  runHistoryCommand(
    enabled ? 'ENABLE_TIME_REMAP' : 'DISABLE_TIME_REMAP',
    () => {
      const { _removeKeyframesForProperty, _addKeyframes } = KeyframesStore.getState()
      // Done in both directions: turning it on again replaces the old keys with two fresh ones
      // instead of adding to them.
      for (const id of ids) _removeKeyframesForProperty(id, 'timeRemap')
      if (enabled) {
        // One key on the first and one on the last frame, so 0 and 89 for 90 frames. The values
        // come from the clips as they were before the command, direction included: a reversed clip
        // gets its later source time first.
        _addKeyframes(
          clips.flatMap((clip) =>
            [0, clip.durationInFrames - 1].map((frame) => ({
              itemId: clip.id,
              property: 'timeRemap',
              frame,
              value: sourceTimeForTimeRemap(clip, frame, fps),
            })),
          ),
        )
      }
      // The direction now lives in the keys, so the flag and the reverse copies go; keeping the
      // flag would state the direction twice. Turning remapping off clears only the extrapolation
      // and does not bring an earlier direction back.
      ItemsStore.getState()._updateItems(
        clips.map((clip) => [
          clip.id,
          enabled
            ? {
                timeRemapExtrapolation: extrapolation ?? clip.timeRemapExtrapolation ?? 'hold',
                isReversed: undefined,
                ...NO_REVERSE_COPY,
              }
            : { timeRemapExtrapolation: undefined },
        ]),
      )
    },
    { ids, enabled },
  )
  return true
}

/**
 * Holds the clips as they were when the question was asked. `items` has the whole linked
 * selection, sound included, and `videoItems` just those for which copies can be made.
 */
interface ReverseRequest {
  items: TimelineItem[]
  videoItems: TimelineItem[]
  timelineFps: number
}

/** While it holds a request, the person is asked how to prepare the videos; `reverseItems` ends it. */
export const ReverseRequestStore = createStore<{ request: ReverseRequest | null; close(): void }>((set) => ({
  request: null,
  close: () => set({ request: null }),
}))

/** Turns clips with their groups round: backwards, unless all of them play backwards already. */
export function requestReverseItems(itemIds: readonly string[]): void {
  const { items, itemById } = ItemsStore.getState()
  const clips = expandToLinkGroups(items, itemIds)
    .flatMap((id) => itemById.get(id) ?? [])
    .filter((item) => item.type === 'video' || item.type === 'audio' || item.type === 'model')
  // A single clip with time remap keys stops the whole request, whereas `reverseItems` passes over
  // such clips and turns the rest.
  if (clips.length === 0 || clips.some((clip) => hasTimeRemapKeys(clip.id))) return
  const locked = lockRefusal(idsOf(clips))
  if (locked) {
    tellRefusal(locked)
    return
  }
  // A mixed selection is evened out first: with two of three clips reversed, all end up backwards,
  // and the next request turns all of them forwards.
  const reversed = clips.some((clip) => !clip.isReversed)
  const videoItems = clips.filter((clip) => clip.type === 'video')
  // Copies serve only videos that play backwards, so in other cases there is nothing to ask.
  if (!reversed || videoItems.length === 0) {
    reverseItems(clips, [], reversed)
    return
  }
  const { fps } = useTimelineStore.getState()
  ReverseRequestStore.setState({ request: { items: clips, videoItems, timelineFps: fps } })
}

/** Writes the direction, and for reversed videos the copies made for them. Clips with time remap keys stay. */
export function reverseItems(
  items: readonly TimelineItem[],
  conforms: readonly ReverseConformResult[],
  reversed = true,
): void {
  // Checked again here, because keys may have been added while the request was waiting.
  const turned = items.filter((item) => !hasTimeRemapKeys(item.id))
  const ids = idsOf(turned)
  if (turned.length === 0 || refusesEdit(ids)) return
  const conformOf = new Map(conforms.map((conform) => [conform.itemId, conform]))
  runHistoryCommand(
    'REVERSE_ITEMS',
    () => {
      // Videos without a group gather under `undefined`. They never match a sound, as
      // `windowInStep` turns away sounds without a group.
      const pictures = groupBy(
        turned.filter(({ type }) => type === 'video'),
        ({ linkedGroupId }) => linkedGroupId,
      )
      // All windows are worked out before the first write, from clips and pictures that still have
      // their old direction.
      const windows = new Map(
        turned.flatMap((item) => {
          const window = windowInStep(item, pictures.get(item.linkedGroupId) ?? [], reversed)
          return window ? [[item.id, window] as const] : []
        }),
      )
      // Edges without source are cut off before the new source is written. In the other order, the
      // trim would act on a window that already leaves them out.
      for (const [id, { missing }] of windows) {
        trimEdge(id, 'start', missing.start)
        trimEdge(id, 'end', -missing.end)
      }
      ItemsStore.getState()._updateItems(
        turned.map((item) => {
          // Copies count only for videos that are to play backwards; a result for another clip is
          // ignored.
          const conform = reversed && item.type === 'video' ? conformOf.get(item.id) : undefined
          // The order of the spreads matters. The source is mirrored only if the direction really
          // changes, since a second mirroring would undo the first; a window kept in step replaces
          // that mirrored source; and old copies are cleared before new ones are filled in.
          return [
            item.id,
            {
              isReversed: reversed || undefined,
              ...(!item.isReversed === reversed && turnedSource(item)),
              ...NO_REVERSE_COPY,
              ...windows.get(item.id)?.source,
              ...(conform && reverseCopyFields(conform)),
            },
          ]
        }),
      )
    },
    { ids, reversed, conformed: conforms.length },
  )
}

function turnedSource(clip: TimelineItem): ItemPatch {
  const { fps } = useTimelineStore.getState()
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(clip)
  // Without a known end, or where `speedTravelOf` reports a changing speed, there is no plain
  // window to mirror, so only the remainder is reset.
  if (sourceEnd === undefined || speedTravelOf(clip)) return { sourceRemainder: undefined }
  // The source that the clip's length really uses at its speed, which may differ from the distance
  // between its two source bounds.
  const length = timelineFramesToSourceFrames(clip.durationInFrames, speed, sourceFps, fps)
  return turnedWindowPatch(clip, sourceStart, sourceEnd, length)
}

/** Gives clips the copies of an earlier session; those that were edited since they were looked at go without. */
export function attachReverseCopies(
  copiesOf: ReadonlyMap<TimelineItem, readonly ReverseConformResult[]>,
): void {
  changeEveryTimeline((timeline) => {
    // The map is keyed by the clip objects themselves, not by id: an edited clip is a new object
    // and is no longer found. A timeline without a match is handed back as it is.
    if (!timeline.items.some((item) => copiesOf.has(item))) return timeline
    // A clip may get a full copy and a preview, which fill different fields; of two with the same
    // quality, the later one wins.
    const items = timeline.items.map((item) =>
      (copiesOf.get(item) ?? []).reduce((clip, copy) => patchItem(clip, reverseCopyFields(copy)), item),
    )
    return { ...timeline, items }
  })
}

/**
 * The source of a sound that begins or ends elsewhere than its picture, so that both still meet once they are turned
 * round; and the frames at its edges for which there is none. Nothing for other clips.
 */
function windowInStep(
  sound: TimelineItem,
  linkedPictures: readonly TimelineItem[],
  reversed: boolean,
): { source: ItemPatch; missing: { start: number; end: number } } | undefined {
  const { linkedGroupId, from, durationInFrames } = sound
  // Only a linked sound whose direction is about to change needs this.
  if (sound.type !== 'audio' || !linkedGroupId || !sound.isReversed !== reversed) return undefined
  // How far both edges lie apart: a sound at 90 to 200 is 10 from a picture at 100 to 200.
  const distance = (item: TimelineItem) =>
    Math.abs(item.from - from) + Math.abs(itemEnd(item) - itemEnd(sound))
  // Several takes may be linked with each other.
  const [picture] = linkedPictures.toSorted((a, b) => distance(a) - distance(b))
  // The picture must turn along, and both need one steady speed; otherwise a single shift cannot
  // keep them together.
  if (!picture || !picture.isReversed !== reversed || speedTravelOf(picture) || speedTravelOf(sound)) {
    return undefined
  }
  const { fps } = useTimelineStore.getState()
  // An unknown source length counts as endless, so nothing is found missing at that end.
  const { sourceFps = fps, sourceDuration = Number.POSITIVE_INFINITY, speed } = clipSourceTiming(sound)
  // Each clip turns about its own middle, so clips with one middle stay together by themselves.
  // Sums are compared to avoid halves: 100 to 200 and 90 to 210 both give 300.
  const isSameMiddle = picture.from + itemEnd(picture) === from + itemEnd(sound)
  if (isSameMiddle || clipSourceTiming(picture).speed !== speed) return undefined

  // Source frames for each timeline frame; the steps below multiply by it to reach source frames
  // and divide by it to come back.
  const pace = timelineFramesToSourceFrames(1, speed, sourceFps, fps)
  const turnedPicture = patchItem(picture, { isReversed: reversed, ...turnedSource(picture) })
  // The frame at which the sound's source would begin once turned. The distance between picture
  // and sound is carried over from before the turn, so a sound that was deliberately shifted stays
  // shifted by as much.
  const origin = sourceOrigin(turnedPicture, fps) + sourceOrigin(picture, fps) - sourceOrigin(sound, fps)
  // Backwards, the source runs from the clip's end towards its start, so its lowest frame is
  // measured from the end. With an origin of 200, a pace of 1 and a sound at 100 to 220, the start
  // is -20 and the end 100: 20 frames have no source.
  const start = (reversed ? origin - itemEnd(sound) : from - origin) * pace
  const end = start + durationInFrames * pace
  // Rounded up, because a frame that is covered only in part cannot be filled.
  const framesFor = (source: number) => Math.max(0, Math.ceil(source / pace - ROUNDING_SLACK))
  const [before, after] = [framesFor(-start), framesFor(end - sourceDuration)]
  // Nothing would be left to hear, so the sound is turned by itself instead.
  if (before + after >= durationInFrames) return undefined
  // Source missing before its beginning is missing at the end of a reversed clip, hence the
  // exchanged sides. In the example above, the sound loses its last 20 frames and keeps source 0
  // to 100.
  return {
    source: sourceWindowPatch(
      { type: 'audio', isReversed: reversed },
      start + before * pace,
      end - after * pace,
    ),
    missing: reversed ? { start: after, end: before } : { start: before, end: after },
  }
}

/** Empties the open timeline and the undo history. It cannot be undone. */
export function clearTimeline(): void {
  runHistoryCommand('CLEAR_TIMELINE', () => {
    ItemsStore.getState().setItems([])
    ItemsStore.getState().setTracks([])
    TransitionsStore.getState().setTransitions([])
    KeyframesStore.getState().setKeyframes([])
    MarkersStore.getState().setMarkers([])
    MarkersStore.getState().setInOutPoints(null, null)
    AssetOrganizationStore.getState().hydrate(null)
    PlanStore.getState().hydrate(null)
  })
  // After the command, so that the entry for the clearing goes too.
  HistoryStore.getState().clearHistory()
  useTimelineStore.getState().markClean()
}

/** Where one shot gives way to another on its track; pieces that run on are one shot. */
export function timelineCutFrames(): number[] {
  const { itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // Each track is looked at by itself. Items that cannot take a transition are left out before the
  // pairing, and a gap that they leave fails the test for meeting.
  const frames = [...itemsByTrackId.values()].flatMap((items) => {
    const shots = items.filter(isTransitionCapable)
    return shots.slice(1).flatMap((shot, at) => {
      // `at` counts from the second shot, so in the full list it points to the one before.
      const before = shots[at]!
      const isCut = clipsMeetAtCut(itemEnd(before), shot.from) && !areContiguousPieces(before, shot, fps)
      return isCut ? [shot.from] : []
    })
  })
  // A cut that runs through several tracks counts once. The comparison is needed because a plain
  // sort goes by text and would put 100 before 20.
  return [...new Set(frames)].sort((a, b) => a - b)
}

/** The beats marked on music clips before a frame. */
export function musicMarkerFrames(before: number): number[] {
  const { itemById } = ItemsStore.getState()
  const isOnMusic = (clipId: string | undefined) => {
    const role = itemById.get(clipId ?? '')?.soundRole
    return role === 'music' || role === 'bed'
  }
  // The frame itself is excluded. Beats on the same frame are all kept, and the sort works on a
  // fresh list, not on the store's.
  return MarkersStore.getState()
    .markers.filter((marker) => marker.frame < before && isOnMusic(marker.clipId))
    .map((marker) => marker.frame)
    .sort((a, b) => a - b)
}

interface StretchPlan {
  /**
   * The factor on the present speed, not the speed itself: going from 1.5 to 3 gives 2, and
   * lengths are divided by it.
   */
  pace: number
  /** What linked sound gains beyond the room that it had is cut away again: its span is then shorter than its timing. */
  stretched: { target: TimelineItem; timing: ReturnType<typeof itemTimingPatch>; span: Span }[]
  gain: Gain
  others: ReadonlyMap<string, Span>
  /** Inside the command, given the clips as they lay before it. */
  move(before: readonly TimelineItem[]): void
}

interface PreparedStretch {
  targets: TimelineItem[]
  /** What moves with the end of the clip. */
  later: readonly TimelineItem[]
  /** Null where there is no room. */
  planAt(from: number, durationInFrames: number, speed: number): StretchPlan | null
}

/** A drag shows with it what the command will do on release. */
export function prepareStretch(itemId: string): Outcome<PreparedStretch> {
  const { items, itemById } = ItemsStore.getState()
  const item = itemById.get(itemId)
  const locked = lockRefusal([itemId])
  // An unknown clip or one that cannot be stretched gives `no-room`, unless a lock explains the
  // refusal better.
  if (!item || !canRateStretch(item) || locked) return locked ?? { ok: false, reason: 'no-room' }
  const targets = collectLinkedTargets(items, itemId).filter(canRateStretch)
  const followers = followersOf(stretchOf(targets))
  if (!followers.ok) return followers
  // Writes nothing, so a drag can call it at every move. Targets and followers stay those found at
  // the start of the drag.
  const planAt: PreparedStretch['planAt'] = (from, durationInFrames, speed) =>
    planStretch(targets, followers, { from, durationInFrames, speed })
  return { ok: true, targets, later: followers.later, planAt }
}

/** The first of the linked clips has the given timing. */
function planStretch(
  targets: readonly TimelineItem[],
  followers: Followers,
  { from, durationInFrames, speed }: { from: number; durationInFrames: number; speed: number },
): StretchPlan | null {
  const { itemsByTrackId } = ItemsStore.getState()
  const { fps } = useTimelineStore.getState()
  // The targets must begin with the clip that was asked for, since the timing applies to this one
  // and the others are placed relative to it.
  const item = firstOf(targets)
  const pace = clampStretch(speed) / (item.speed ?? 1)
  // Distances from the clip at the new pace. A companion that begins 30 frames earlier lies 60
  // ahead at pace 0.5, so the clip cannot start before frame 60.
  const leads = targets.map((target) => {
    // In step but for a part of a frame, which a slower speed would make longer.
    const drift = sourceOrigin(target, fps) - sourceOrigin(item, fps)
    return (target.from - item.from - (Math.abs(drift) < 1 ? drift : 0)) / pace
  })
  // A companion that begins before the clip needs room in front of it.
  const start = Math.max(0, Math.round(from), ...leads.map((lead) => Math.ceil(-lead)))
  // The length is measured from the rounded start to the exact end, so that rounding does not add
  // up. From 0 at pace 2, a companion 33 frames later and 45 long begins at 17 and ends at 39,
  // thus 22 long; rounding 22.5 by itself would end it at 40.
  const spans = targets.map((target, at) => {
    const begin = start + Math.round(leads[at]!)
    const isAsLong = target.from === item.from && target.durationInFrames === item.durationInFrames
    const length = isAsLong ? durationInFrames : start + leads[at]! + target.durationInFrames / pace - begin
    return { target, begin, length: Math.max(1, Math.round(length)) }
  })
  // Linked clips on one track may come to overlap through rounding, so each ends at the latest
  // where the next begins. Without a next one the minimum is infinite and the length stands.
  const timed = spans.map(({ target, begin, length }) => {
    const next = Math.min(
      ...spans.flatMap((other) =>
        other.target.trackId === target.trackId && other.begin > begin ? [other.begin] : [],
      ),
    )
    // Each clip's own speed is multiplied, so different speeds keep their ratio: 1 and 2 become
    // 1.5 and 3 at pace 1.5.
    const timing = itemTimingPatch(
      target,
      begin,
      Math.min(length, next - begin),
      (target.speed ?? 1) * pace,
      fps,
    )
    return { target, timing }
  })

  const stretch = stretchOf(targets)
  // Relies on one target filling the whole stretch from start to end; its new end decides how much
  // the film gains.
  const shown = timed.find(({ target }) => target.from === stretch.start && itemEnd(target) === stretch.end)!
  // Negative when the clip gets shorter.
  const growth = itemEnd(shown.timing) - stretch.end
  const laterIds = new Set(idsOf(followers.later))
  const ownIds = new Set(idsOf(targets))
  // The spans depend on how far the later clips move, so they are worked out anew for each amount
  // that is tried.
  const stretchedAt = (frames: number) =>
    timed.map(({ target, timing }) => {
      const span = { from: timing.from, end: itemEnd(timing) }
      // These two are never cut back: one has the length that was asked for, the other sets the
      // gain.
      if (target === item || target === shown.target) return { target, timing, span }
      const beside = (itemsByTrackId.get(target.trackId) ?? []).filter(({ id }) => !ownIds.has(id))
      const before = beside.findLast((other) => itemEnd(other) <= target.from)
      const behind = beside.find((other) => other.from >= itemEnd(target))
      // A neighbour that moves along gives way by the same amount. If it begins at 140 and moves
      // by 10, a sound timed to 160 is held to 150.
      const room = behind ? behind.from + (laterIds.has(behind.id) ? frames : 0) : span.end
      const held = { from: Math.max(span.from, before ? itemEnd(before) : 0), end: Math.min(span.end, room) }
      // If the neighbours leave nothing at all, the full span stays, as a span must not be empty
      // or run backwards.
      return { target, timing, span: held.from < held.end ? held : span }
    })
  // `momentAt` tells where a moment inside the stretch ends up: with a start at 100 that stays and
  // pace 0.5, frame 130 moves to 160.
  const gainAt = (frames: number): Gain => ({
    frames,
    own: new Map(stretchedAt(frames).map(({ target, span }) => [target.id, span])),
    momentAt: (frame) => shown.timing.from + (frame - stretch.start) / pace,
  })
  // Where not all of the time can go, some of it stays as a gap.
  const frames = largestPassing(growth, (part) => followers.othersAt(gainAt(part)) !== null)
  const gain = gainAt(frames)
  const others = followers.othersAt(gain)
  // Even the amount that was found may not pass, so the answer is checked before it is used.
  if (!others) return null
  return {
    pace,
    stretched: stretchedAt(frames),
    gain,
    others,
    // Bound to the gain and places worked out here, so that the command moves the followers just
    // as the plan shows.
    move: (before) => moveFollowers(followers, others, gain, before),
  }
}

function clampStretch(speed: number): number {
  return Math.min(FASTEST_STRETCH, Math.max(SLOWEST_STRETCH, speed))
}

function canRemapTime(item: TimelineItem): boolean {
  // A model counts as animated only if it has an end to its source.
  if (item.type === 'model') return item.sourceEnd !== undefined
  return item.type === 'video' || item.type === 'composition'
}

/** Seconds. */
function sourceTimeForTimeRemap(clip: TimelineItem, localFrame: number, fps: number): number {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(clip.id)
  // The remap keys are left out so that the value tells what the clip shows by its ordinary
  // timing, and the upper limit is lifted so that it does not bend the value.
  return localFrameToSourceTime({
    ...sourceTimeRequest(clip, keyframes, localFrame, fps),
    timeRemapKeyframes: undefined,
    maxSourceTimeSeconds: undefined,
  })
}

function reverseCopyFields(conform: ReverseConformResult): Partial<TimelineItem> {
  const { src, path, key, usesProxy, isSourceLevel, sourceDuration, conformFps } = conform
  // Full and preview copies have separate fields, so one does not overwrite the other; they share
  // only the status.
  if (conform.quality === 'full') {
    return {
      reverseConformSrc: src,
      reverseConformPath: path,
      reverseConformKey: key,
      reverseConformStatus: 'ready',
    }
  }
  return {
    reverseConformPreviewSrc: src,
    reverseConformPreviewPath: path,
    reverseConformPreviewKey: key,
    reverseConformPreviewUsesProxy: usesProxy,
    reverseConformPreviewIsSourceLevel: isSourceLevel,
    reverseConformPreviewSourceDuration: sourceDuration,
    reverseConformPreviewFps: conformFps,
    reverseConformStatus: 'ready',
  }
}

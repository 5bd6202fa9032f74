/*
 * Compares the film before and after one random edit and returns what went wrong as lines of text;
 * an empty list means no fault was found. A moment holds the document snapshot and what shows at a
 * fixed set of sample frames. Some checks also read the open document (locked tracks,
 * compositions, the linked selection setting), so they have to run while the edited state is still
 * open. The set of lags grows after an edit has been checked, and later checks of the same film
 * read it.
 */
import type { TransformResolver } from '@/animation/records'
import { worldTransformOf } from '@/animation/values/parents'
import { localFrameToSourceTime, sourceTimeRequest } from '@/animation/values/source-time'
import { allCompositions } from '@/document/compositions/compositions'
import { coversFrame, itemEnd, referencedItemIds } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import {
  expandToLinkGroups,
  linkedAudioItemOf,
  linkedCompanionOffset,
  linkedGroupMembers,
} from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { captureEditorSnapshot } from '@/document/core/snapshots'
import { useTimelineStore } from '@/document/core/timeline-store'
import { clipsMeetAtCut } from '@/document/core/transition-rules'
import type { EditorSnapshot, ItemKeyframes, Marker, TimelineItem, Transition } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { openTransformResolver } from '@/editing/structure/parents'
import { fadeFactor } from '@/render/layers/layer-values'
import { shownSpan } from '@/render/layers/shown-span'
import type { Edit } from './edits'
import { CANVAS, LENGTH, SCENES, store } from './film'

interface Look {
  key: string
  /** The frame of the source, then the place on the canvas. */
  values: number[]
}

/** Each layer that shows or sounds at a frame: what of its source, and where. */
function filmAt(frame: number): Look[] {
  const resolver = openTransformResolver(frame, CANVAS)
  const shown = store().items.filter(
    (item) => coversFrame(item, frame) && item.type !== 'controller' && !followsItsClip(item),
  )
  // The key uses the origin where there is one, so a piece with a new id still matches the clip it
  // came from. The type keeps picture and sound of one origin apart. Sound has the source frame as
  // its one value.
  return shown.map((item) => ({
    key: `${item.type} ${item.originId ?? item.id}`,
    values: [sourceAt(item, frame), ...(item.type === 'audio' ? [] : placeAt(item, frame, resolver))].map(
      (number) => Math.round(number * 10) / 10,
    ),
  }))
}

/** The frame of its source, or the time of a line. */
function sourceAt(item: TimelineItem, frame: number): number {
  if (item.type === 'subtitle') {
    // The hundredth of a frame puts a frame on a cue boundary inside the later cue, whatever
    // floating-point division does. With a clip from 345 at 30 fps, frame 375 gives 30.01 / 30,
    // just over 1, so the cue that starts at 1 is found.
    const seconds = (frame - item.from + 0.01) / CANVAS.fps
    const cue = item.cues.find(
      ({ startSeconds, endSeconds }) => startSeconds <= seconds && seconds < endSeconds,
    )
    // The cues of the films have digits as text. Times ten, neighbouring lines lie further apart
    // than the tolerance of `isSameLook`; a time without a cue gives -10.
    return Number(cue?.text ?? -1) * 10
  }
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const request = sourceTimeRequest(item, keyframes, frame - item.from, CANVAS.fps)
  return item.mediaId ? localFrameToSourceTime(request) * CANVAS.fps : 0
}

/** Where it stands, how far it has faded, and how much of it has passed; in pixels and percent. */
function placeAt(item: TimelineItem, frame: number, resolver: TransformResolver): number[] {
  const { x, y, width, height, rotation, opacity } = worldTransformOf(item, resolver)
  const span = shownSpan(item, { ...CANVAS, getExpressionItems: () => store().items } as never)
  const passed = (frame - span.from) / span.durationInFrames
  const turn = (rotation * Math.PI) / 180
  // Sine and cosine stand for the angle, so 0 and 360 degrees compare as equal. Times 100, these
  // shares can be judged by the same tolerance as pixels: about one percent.
  const shares = [Math.cos(turn), Math.sin(turn), opacity, fadeFactor(span, frame, CANVAS.fps), passed]
  return [x, y, width, height, ...shares.map((share) => share * 100)]
}

export interface Moment {
  snapshot: EditorSnapshot
  film: Map<number, Look[]>
}

/**
 * Ten frames from each scene, moved on by the scene length: frame 5 of the first scene is 605 in
 * the second. Both moments use this list, so a sampled frame has an entry in both maps, which
 * `changedFilm` relies on.
 */
const SAMPLES = Array.from({ length: SCENES }, (_, scene) =>
  [5, 55, 95, 130, 170, 215, 260, 350, 385, 450].map((frame) => frame + scene * LENGTH),
).flat()

export const takeMoment = (): Moment => ({
  snapshot: captureEditorSnapshot(),
  film: new Map(SAMPLES.map((frame) => [frame, filmAt(frame)])),
})

export function findFaults(edit: Edit, before: Moment, after: Moment): string[] {
  return [
    ...overlaps(after.snapshot),
    ...looseEnds(edit, before.snapshot, after.snapshot),
    ...outOfStep(edit, before.snapshot, after.snapshot),
    ...touchedOthers(edit, before.snapshot, after.snapshot),
    ...(edit.scope === 'same-film' ? changedFilm(before, after) : []),
  ]
}

function overlaps({ items }: Pick<EditorSnapshot, 'items'>): string[] {
  // Sorted by track and then by start, so it is enough to compare a clip with the next one. Clips
  // at 0–100 and 90–150 on one track are reported, as 90 is less than 100; a start at exactly 100
  // is not. `toSorted` leaves the snapshot's own order alone.
  const inOrder = items.toSorted((a, b) =>
    a.trackId < b.trackId ? -1 : a.trackId > b.trackId ? 1 : a.from - b.from,
  )
  return inOrder.flatMap((item, at) => {
    const next = inOrder[at + 1]
    return next?.trackId === item.trackId && next.from < itemEnd(item)
      ? [`${item.id} overlaps ${next.id}`]
      : []
  })
}

/**
 * Lists ids that a timeline names but doesn't hold. `looseEnds` splits these lines at ` names `
 * and looks for the comma after the id, so a change of wording here has to be made there too.
 */
function references({
  items,
  transitions,
  keyframes,
  markers,
  tracks,
}: {
  items: TimelineItem[]
  tracks: { id: string }[]
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  markers?: Marker[]
}): string[] {
  const ids = new Set(items.map((item) => item.id))
  const trackIds = new Set(tracks.map((track) => track.id))
  const compositions = new Set(allCompositions().map(({ id }) => id))
  const named: [string, string | undefined][] = [
    ...items.flatMap((item) =>
      [...referencedItemIds(item), item.transformParent?.parentItemId].map(
        (id): [string, string | undefined] => [`item ${item.id}`, id],
      ),
    ),
    ...(keyframes ?? []).map((entry): [string, string] => ['keys', entry.itemId]),
    ...(transitions ?? []).flatMap((entry): [string, string][] => [
      ['transition', entry.leftClipId],
      ['transition', entry.rightClipId],
    ]),
    ...(markers ?? []).flatMap((marker): [string, string | undefined][] => [
      ['marker', marker.clipId],
      ...(marker.triggers ?? []).map((trigger): [string, string] => ['trigger', trigger.itemId]),
    ]),
  ]
  return [
    ...named.flatMap(([holder, id]) => (id && !ids.has(id) ? [`${holder} names ${id}, which is gone`] : [])),
    ...items.flatMap((item) => (trackIds.has(item.trackId) ? [] : [`${item.id} lies on no track`])),
    ...items.flatMap((item) =>
      item.compositionId && !compositions.has(item.compositionId) ? [`${item.id} plays nothing`] : [],
    ),
  ]
}

function looseEnds({ name, scope }: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  const known = new Set([
    ...references(before),
    ...[...before.compositions, ...before.heldTimelines].flatMap(references),
  ])
  const originOf = ({ type, originId, id }: TimelineItem) => `${type} ${originId ?? id}`
  const origins = new Set(after.items.map(originOf))
  // What named a layer that was removed whole shows that it is missing.
  const removed = [...before.items, ...before.compositions.flatMap(({ items }) => items)].filter(
    (item) => followsItsClip(item) || (scope !== 'same-film' && !origins.has(originOf(item))),
  )
  // Keeps the part after ` names `, such as `one, which is gone`. An id that was missing before
  // the edit is thereby excused under a new holder too, for instance a copy of the old one.
  const missed = new Set([...known].map((fault) => fault.split(' names ')[1]))
  // An item or trigger may name something absent after a paste, or when the named layer was
  // removed. The comma in the pattern ends the id, so ` names one,` doesn't match `one-sound`.
  // Keys, transitions and markers get neither of these two excuses.
  const isTold = (fault: string) =>
    missed.has(fault.split(' names ')[1]) ||
    (name.includes('paste') && /^(item|trigger)/.test(fault)) ||
    (/^(item|trigger)/.test(fault) && removed.some(({ id }) => fault.includes(` names ${id},`)))
  return [
    ...references(after).filter((fault) => !known.has(fault) && !isTold(fault)),
    ...after.transitions.flatMap(({ leftClipId, rightClipId, trackId }) => {
      const left = after.items.find(({ id }) => id === leftClipId)
      const right = after.items.find(({ id }) => id === rightClipId)
      if (!left || !right) return []
      const isWhole =
        left.trackId === trackId && right.trackId === trackId && clipsMeetAtCut(itemEnd(left), right.from)
      return isWhole ? [] : [`the transition between ${leftClipId} and ${rightClipId} is broken`]
    }),
    ...[...allCompositions(), ...after.heldTimelines].flatMap((composition) => {
      const faults = references(composition)
      // The layers of a dissolved compound clip keep their ids, and those of its composition get new ones.
      const earlier = 'id' in composition && before.compositions.find(({ id }) => id === composition.id)
      // With no more faults than before, they are taken for the old ones under new ids and
      // dropped. Two before and two now pass; with three now, those neither known nor told are
      // reported.
      const isRenamed = earlier && references(earlier).length >= faults.length
      return [
        ...faults.filter((fault) => !isRenamed && !known.has(fault) && !isTold(fault)),
        ...overlaps(composition),
      ].map((fault) => `in ${'name' in composition ? composition.name : 'a held timeline'}: ${fault}`)
    }),
  ]
}

/** The clips that an edit takes along: those of one link group, unless the person edits them singly. */
function takenAlong({ name, named }: Edit, items: readonly TimelineItem[]): Set<string> {
  const isLinked = useTimelineStore.getState().linkedSelectionEnabled || name.startsWith('agent')
  return new Set(isLinked ? expandToLinkGroups(items, named) : named)
}

function outOfStep(edit: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  if (edit.scope === 'ripple-alone') return []
  const isSingle = !useTimelineStore.getState().linkedSelectionEnabled
  if (isSingle && edit.scope === 'ripple') return []
  const movedAlone = new Set(isSingle ? expandToLinkGroups(before.items, edit.named) : [])
  const ids = new Map(before.items.map((item) => [item.id, item]))
  return after.items.flatMap((item) => {
    if (item.type !== 'video' || movedAlone.has(item.id)) return []
    const sound = linkedAudioItemOf(after.items, item)
    const isRamped = after.keyframes.some(
      (entry) =>
        entry.itemId === item.id && entry.properties.some(({ property }) => property === 'speedRamp'),
    )
    // Under a speed ramp or at unequal speeds, the distance between picture and sound changes
    // along the clip, so one offset can't describe it.
    if (!sound || isRamped || (sound.speed ?? 1) !== (item.speed ?? 1)) return []
    const former = ids.get(item.id)
    if (former && linkedAudioItemOf(before.items, former)?.id !== sound.id) return []
    // Measured with the two clips alone, so another member of the group can't be taken for the
    // companion.
    const offsetIn = (items: readonly TimelineItem[]) =>
      linkedCompanionOffset(
        items.filter(({ id }) => id === item.id || id === sound.id),
        item.id,
        CANVAS.fps,
      )
    if (former && offsetIn(before.items)) return []
    // Takes that were linked with each other by hand lie apart, and each is turned round in its place.
    const takes = after.items.filter(
      ({ type, linkedGroupId }) => type === 'video' && linkedGroupId === item.linkedGroupId,
    )
    if (takes.length > 1 && (!former || /slide|reverse|trim/.test(edit.name))) return []
    if (!former && isSingle) return []
    const offset = former ? offsetIn(after.items) : linkedCompanionOffset(after.items, item.id, CANVAS.fps)
    const lag = lagInSource(after.items, item)
    // A new piece may carry a lag seen earlier in this film, give or take one timeline frame. At
    // speed 2, an offset of 10 is a lag of 20, and a known lag of 18 still matches.
    const isKnown = !former && [...lags].some((known) => Math.abs(known - lag) <= (item.speed ?? 1))
    return offset && Math.abs(offset) > 1 && !isKnown ? [`${item.id} went out of step by ${offset}`] : []
  })
}

/**
 * Source frames by which pairs of this film lie apart: after a freeze frame, pieces and copies of them do too, but for
 * a frame of the timeline.
 */
export const lags = new Set<number>()

function lagInSource(items: readonly TimelineItem[], item: TimelineItem): number {
  const offset = linkedCompanionOffset(items, item.id, CANVAS.fps) ?? 0
  return Math.abs(Math.round(offset * (item.speed ?? 1)))
}

/**
 * Call it after the edit has been checked. If it ran before, the lag of a new piece would already
 * be in the set and excuse itself.
 */
export function rememberLags({ items }: Pick<EditorSnapshot, 'items'>): void {
  for (const item of items) {
    if (item.type !== 'video') continue
    // A copy of one clip of a group may come without its own sound, beside that of another.
    const sounds = linkedGroupMembers(items, item.id).filter(({ type }) => type === 'audio')
    for (const sound of sounds) lags.add(lagInSource([item, sound], item))
  }
}

function touchedOthers(edit: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  const { scope } = edit
  const isRippled = scope === 'ripple' || scope === 'ripple-alone' || scope === 'time'
  // Clips held by a cut or accent trigger, together with pieces of the same origin, may change
  // along with the edit. Triggers of other kinds, such as zoom, free nothing.
  const held = before.markers.flatMap(({ triggers = [] }) =>
    triggers.flatMap(({ kind, itemId, originId }) =>
      kind === 'cut' || kind === 'accent'
        ? before.items
            .filter((item) => item.id === itemId || (originId && item.originId === originId))
            .map(({ id }) => id)
        : [],
    ),
  )
  const cut = before.items.filter(({ id }) => held.includes(id))
  // Neighbours that share an edge with a held clip: beside one at 100–220, those that end at 100
  // or start at 220. Moving that edge changes them too.
  const besideCut = before.items.filter(({ trackId, from, durationInFrames }) =>
    cut.some(
      (item) => item.trackId === trackId && (item.from === from + durationInFrames || itemEnd(item) === from),
    ),
  )
  const rolled = [...held, ...besideCut.map(({ id }) => id)]
  const touched = new Set([...takenAlong(edit, before.items), ...expandToLinkGroups(before.items, rolled)])
  const afterById = new Map(after.items.map((item) => [item.id, item]))
  return before.items.flatMap((item) => {
    const now = afterById.get(item.id)
    // Compared by identity and ahead of the exemptions below: on a locked track even a fresh
    // object with equal fields counts as a change, and so does a missing item.
    if (isTrackLocked(item.trackId) && now !== item) return [`${item.id} changed on its locked track`]
    if (touched.has(item.id) || scope === 'same-film' || followsItsClip(item)) return []
    if (!now) return isRippled ? [] : [`${item.id} is gone`]
    const fields = [
      'trackId',
      'durationInFrames',
      'sourceStart',
      'sourceEnd',
      'speed',
      'type',
      'linkedGroupId',
    ] as const
    const checked = isRippled
      ? fields.filter((field) => field === 'speed' || field === 'type')
      : (['from', ...fields] as const)
    return checked.flatMap((field) =>
      now[field] === item[field] ? [] : [`${field} of ${item.id} went from ${item[field]} to ${now[field]}`],
    )
  })
}

function changedFilm(before: Moment, after: Moment): string[] {
  return SAMPLES.flatMap((frame) => {
    // A copy, since matches are struck out of it and the moment has to stay whole. A look is
    // matched only once, so two equal layers need two partners; what is left over is new.
    const now = [...after.film.get(frame)!]
    const lost = before.film.get(frame)!.filter((layer) => {
      const at = now.findIndex((other) => isSameLook(layer, other))
      if (at >= 0) now.splice(at, 1)
      return at < 0
    })
    const told = (layers: Look[]) =>
      layers.map(({ key, values }) => `${key} at ${values}`).join(', ') || 'nothing'
    return lost.length + now.length > 0 ? [`frame ${frame} showed ${told(lost)}; now ${told(now)}`] : []
  })
}

/** Source frames and pixels may be rounded. */
function isSameLook(a: Look, b: Look): boolean {
  // Values come in tenths, and the extra hundredth lets a difference of exactly one pass in spite
  // of floating-point error. Equal keys mean equal type, hence lists of equal length.
  return a.key === b.key && a.values.every((value, at) => Math.abs(value - b.values[at]!) <= 1.01)
}

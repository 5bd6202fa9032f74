/*
 * Fills the open editor with a film for random edits to work on, and supplies the seeded draws
 * that film and edits are made from. The draws share one generator, so adding, dropping or
 * reordering one changes what a seed gives from there on. `setSeed` has to come before the film is
 * made for it to be repeatable. Clips are laid first, then tied together by keys, parents,
 * behaviours and markers that name them by id, and the history is emptied last.
 */
import { applyPresets } from '@/animation/presets/apply-presets'
import { listPresets } from '@/animation/presets/catalogue'
import { seededRandom } from '@/base/seeded-random'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { addMarker, attachMarkerTrigger } from '@/document/core/marker-commands'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { duplicateItems } from '@/editing/clips/move'
import { addTransition } from '@/editing/clips/transition-commands'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { openEditor } from '@/executor/core/editor-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

/** How often the film stands behind itself. */
export const SCENES = Number(process.env.EDIT_SCENES ?? 1)
/**
 * The last layers of the scene end at 500, so copies set 600 frames on don't run into them.
 */
export const LENGTH = 600
export const CANVAS = { width: 1920, height: 1080, fps: 30 }

let random = Math.random

/** The same film and edits for the same seed. */
export function setSeed(seed: number): void {
  random = seededRandom(seed)
}

export const below = (count: number) => Math.floor(random() * count)
/**
 * An empty list gives undefined in spite of the type, so callers have to check the length first.
 */
export const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
/**
 * Gives between one and `most` different entries: three draws of a, b and a give two.
 */
export const some = <T>(list: readonly T[], most: number): T[] => [
  ...new Set(Array.from({ length: 1 + below(most) }, () => pick(list))),
]

export const store = () => ItemsStore.getState()

export function makeFilm(): void {
  openEditor()
  const media = { id: 'media', fileName: 'film.mp4', mimeType: 'video/mp4', audioCodec: 'aac' } as never
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: { media } })
  CompositionsStore.getState().setCompositions([])
  const sourceFps = pick([25, CANVAS.fps])
  // Turns a length on the timeline into source frames: 100 frames at 30 fps are 83 of a source at
  // 25 fps.
  const inSource = (frames: number) => Math.round((frames * sourceFps) / CANVAS.fps)
  const source = { sourceStart: 300, sourceDuration: 3000, sourceFps }
  // Picture and sound may start and end apart, yet stay in step, because the source range of the
  // sound is shifted by the same distance. For `two` at 30 fps, the picture starts at 100 with
  // source frame 300, and the sound at 110 with 310; it ends at 205 with 405.
  const shot = (id: string, from: number, end: number, sound: [number, number]) => [
    makeClip(id, 'V1', from, end, {
      ...source,
      sourceEnd: 300 + inSource(end - from),
      linkedGroupId: `${id}+`,
      originId: id,
    }),
    makeClip(`${id}-sound`, 'A1', sound[0], sound[1], {
      ...source,
      sourceStart: 300 + inSource(sound[0] - from),
      sourceEnd: 300 + inSource(sound[1] - from),
      linkedGroupId: `${id}+`,
      originId: id,
    }),
  ]
  // Two numbers are drawn for the place even where `fields` replaces the transform, so such layers
  // also use up draws. `fields` is spread last, and an explicit undefined there takes the default
  // transform away.
  const layer = (id: string, trackId: string, from: number, end: number, fields: object = {}) =>
    ({
      id,
      trackId,
      from,
      durationInFrames: end - from,
      label: id,
      type: 'shape',
      shapeType: 'rectangle',
      transform: { x: below(400), y: below(300), width: 200, height: 100, rotation: 0, opacity: 1 },
      ...fields,
    }) as TimelineItem
  const samples = [300, 360, 420].map((at) => ({ frame: at, x: at / 600, y: 0.5, width: 0.1, height: 0.1 }))
  const motionTracks = [{ id: 'face', label: 'Face', kind: 'face', samples, mediaId: 'media' }]
  fillTimeline({
    items: [
      ...shot('one', 0, 100, [0, 110]),
      ...shot('two', 100, 220, [110, 205]).map((clip) =>
        clip.type === 'video' ? ({ ...clip, motionTracks } as TimelineItem) : clip,
      ),
      ...shot('three', 220, 300, [205, 300]),
      ...shot('fast', 340, 400, [340, 400]),
      makeClip('late', 'V2', 420, 500, { ...source, fadeIn: 1, fadeOut: 1.5 }),
      layer('card', 'V3', 20, 180),
      layer('matte', 'V4', 20, 180),
      layer('child', 'V5', 40, 300, { trackMatte: { itemId: 'matte', mode: 'alpha' } }),
      layer('title', 'V6', 60, 160, { type: 'text', text: 'Title' }),
      layer('logo', 'V7', 0, 500),
      layer('hat', 'V9', 110, 210, {
        trackFollow: { clipId: 'two', trackId: 'face', channels: ['position'], offset: { x: 0, y: 0 } },
      }),
      layer('words', 'V10', 220, 300, {
        type: 'subtitle',
        mediaId: 'media',
        cues: [],
        transform: undefined,
        source: { type: 'transcript', mediaId: 'media', clipId: 'three' },
        transcript: { updatedAt: 1, cues: [{ id: 'cue', startSeconds: 10, endSeconds: 12, text: 'Hello' }] },
      }),
      layer('lines', 'V11', 345, 400, {
        ...{ type: 'subtitle', mediaId: 'media', transform: undefined, linkedGroupId: 'fast+' },
        source: { type: 'subtitle-import', mediaId: 'media' },
        cues: [0, 1].map((at) => ({ id: `${at}`, text: `${at}`, startSeconds: at, endSeconds: at + 0.9 })),
      }),
      layer('swing', 'V12', 30, 480, { fadeIn: 3, effects: [] }),
      layer('heading', 'V13', 30, 200, { type: 'text', text: 'One two three', fadeOut: 2 }),
      layer('badge', 'V13', 230, 400),
      layer('inner', 'V14', 50, 150),
      layer('inner-later', 'V14', 150, 260),
      makeClip('music', 'A2', 0, 480, { mediaId: 'song', ...source, sourceEnd: 780 }),
    ],
    tracks: { V7: { locked: true }, V8: {}, A3: {} },
  })
  // The clips have to be on the timeline by now. The keys lie within the length of their clips:
  // 110 of 120 frames for `two`, 150 of 160 for `card`, 50 of 60 for `fast`.
  addKeyframes([
    { itemId: 'two', property: 'opacity', frame: 0, value: 0 },
    { itemId: 'two', property: 'opacity', frame: 110, value: 1 },
    { itemId: 'card', property: 'x', frame: 0, value: 0 },
    { itemId: 'card', property: 'x', frame: 150, value: 300 },
    { itemId: 'fast', property: 'speedRamp', frame: 0, value: 1 },
    { itemId: 'fast', property: 'speedRamp', frame: 50, value: 2 },
  ])
  addTransition({ leftClipId: 'one', rightClipId: 'two', durationInFrames: 12 })
  setTransformParentForItems({ childItemIds: ['child'], parentItemId: 'card', frame: 60, canvas: CANVAS })
  animate('swing', {
    behaviours: [
      behaviour('oscillate', 'x', { amplitude: 90, frequency: 0.7, phase: 0, wave: 'sine', decay: 0.1 }),
      behaviour('oscillate', 'y', {
        amplitude: 90,
        frequency: 1,
        phase: 9,
        wave: 'sine',
        decay: 0,
        start: 60,
        end: 300,
      }),
      behaviour('wiggle', 'opacity', {
        amplitude: 0.2,
        frequency: 1,
        octaves: 1,
        octaveMultiplier: 0.5,
        seed: 3,
      }),
    ],
    expressions: [
      { type: 'expression', targetProperty: 'rotation', source: '(time - startTime) * 20', enabled: true },
    ],
  })
  // The followed `card` stays outside when this layer goes into the compound clip below, so the
  // tie then runs from a composition to a layer of the outer timeline.
  animate('inner-later', {
    behaviours: [
      behaviour('spring-follow', 'x', { sourceItemId: 'card', stiffness: 40, damping: 4, mass: 1 }),
    ],
  })
  for (const [itemId, library] of [
    ['heading', 'text'],
    ['badge', 'motion'],
  ] as const) {
    applyPresets([{ itemId, presetId: pick(listPresets({ library })).id }])
  }
  createCompoundClip('Inner scene', ['inner', 'inner-later'])
  const marker = addMarker(50, undefined, 'Beat', { clipId: 'one' })
  attachMarkerTrigger(marker, { kind: 'zoom', itemId: 'two', scale: 1.2, durationInFrames: 20 })
  // Copies leave out locked tracks and layers that follow their clip. The list is taken once,
  // before the loop, so the copies aren't copied in turn: with three scenes, a clip at 20 gets
  // copies at 620 and 1220.
  const scene = store().items.filter((item) => !isTrackLocked(item.trackId) && !followsItsClip(item))
  for (let at = 1; at < SCENES; at++) {
    duplicateItems(
      scene.map(({ id }) => id),
      scene.map(({ from, trackId }) => ({ from: from + at * LENGTH, trackId })),
    )
  }
  // Without this, undo could step back into the making of the film.
  HistoryStore.getState().clearHistory()
}

export function behaviour(type: string, targetProperty: string, fields: object): LayerBehaviour {
  // The id comes from type and property, so two behaviours that share both need an `id` of their
  // own in `fields`, which is spread last and wins.
  return { id: `${type}-${targetProperty}`, type, targetProperty, enabled: true, ...fields } as LayerBehaviour
}

/**
 * Merges at the top level only: keys and other entries of the item stay, but a given list, such as
 * `behaviours`, replaces the former one whole.
 */
export function animate(itemId: string, fields: Partial<ItemKeyframes>): void {
  const { getKeyframesForItem, setItemKeyframes } = KeyframesStore.getState()
  setItemKeyframes({ properties: [], ...getKeyframesForItem(itemId), itemId, ...fields })
}

/** Into a composition, or back out of it. */
export function openAnotherTimeline(): void {
  // Where the open timeline holds compositions, half of the draws enter one. Otherwise an inner
  // timeline is left for the outermost, and at the outermost nothing happens. Without compositions
  // no number is drawn.
  const { activeCompositionId, enterComposition, leaveTo } = CompositionNavigationStore.getState()
  const inner = store().items.flatMap(({ compositionId }) => compositionId ?? [])
  if (inner.length > 0 && below(2) === 0) enterComposition(pick(inner))
  else if (activeCompositionId) leaveTo(0)
}

/**
 * Layers on locked tracks stay behind in the outer timeline. History is emptied after entering, so
 * undo can't take the film out of its composition again.
 */
export function moveFilmIntoComposition(): void {
  const ids = store().items.flatMap(({ id, trackId }) => (isTrackLocked(trackId) ? [] : [id]))
  CompositionNavigationStore.getState().enterComposition(createCompoundClip('Scene', ids) as string)
  HistoryStore.getState().clearHistory()
}

/*
 * Builds a second, longer film in the open editor, drawn from the generator in `./film`, so the
 * seed has to be set first. One walk over the shots lays picture, sound and titles from left to
 * right, carrying the ends of the last picture and sound along. Layers that span the film follow,
 * once its full length is known. Only then are the tracks filled, and keys, behaviours, transition
 * and markers tied to the clips.
 */
import { applyPresets } from '@/animation/presets/apply-presets'
import { listPresets } from '@/animation/presets/catalogue'
import { CompositionsStore } from '@/document/core/compositions-store'
import { HistoryStore } from '@/document/core/history'
import { itemEnd } from '@/document/core/item-rules'
import { addMarker, attachMarkerTrigger } from '@/document/core/marker-commands'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { addTransition } from '@/editing/clips/transition-commands'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { openEditor } from '@/executor/core/editor-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { animate, behaviour, below, pick } from './film'

/**
 * Shots 1, 2 and 5 are picked out by index further down, so there have to be at least six.
 */
const SHOTS = 8
/** Frames by which sound comes before its picture, or goes on after it. */
const LONGEST_OVERLAP = 15

/** A film as people cut one: interviews, shots without sound and a photo, with all that lies over and under them. */
export function makeInterviews(): void {
  openEditor()
  const media = ['media', 'song', 'street'].map((id) => [id, { id, fileName: id, mimeType: 'video/mp4' }])
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaById: Object.fromEntries(media) as never,
  })
  CompositionsStore.getState().setCompositions([])
  const items: TimelineItem[] = []
  const layer = (id: string, trackId: string, from: number, end: number, fields: object = {}) =>
    items.push({
      ...{ id, trackId, from, durationInFrames: end - from, label: id, type: 'text', text: id },
      transform: { x: 0, y: 0, width: 200, height: 100, rotation: 0, opacity: 1 },
      ...fields,
    } as TimelineItem)
  const footage = (id: string, trackId: string, from: number, end: number, fields: object = {}) =>
    items.push(
      makeClip(id, trackId, from, end, {
        ...{ originId: id, sourceStart: 300, sourceEnd: 300 + end - from, sourceDuration: 3000 },
        ...fields,
      }),
    )

  // `cut` is where the next picture starts, and `soundCut` where the last interview's sound ended.
  // `wasInterview` tells whether the next sound has to join on there.
  let cut = 0
  let soundCut = 0
  let wasInterview = false
  // Drawn ahead of the walk, because a shot has to know whether an interview comes next.
  const kinds = Array.from({ length: SHOTS }, () => pick(['interview', 'interview', 'silent', 'photo']))
  kinds.forEach((kind, at) => {
    const end = cut + 80 + below(80)
    const id = `${kind}-${at}`
    if (kind === 'photo')
      layer(id, 'V1', cut, end, {
        ...{ type: 'image', mediaId: 'street', originId: id, sourceStart: 0 },
      })
    else
      footage(id, 'V1', cut, end, kind === 'interview' ? { linkedGroupId: `${id}+` } : { mediaId: 'street' })
    if (kind === 'interview') {
      const isNext = kinds[at + 1] === 'interview'
      // Between two interviews the sound ends 15 frames before to 14 after the picture. With a
      // picture end of 200 and a draw of 25, it ends at 210, and the next sound starts there. At
      // the end of a run, sound and picture end together.
      const soundEnd = end + (isNext ? below(2 * LONGEST_OVERLAP) - LONGEST_OVERLAP : 0)
      const from = wasInterview ? soundCut : cut
      // Only the last shot may put its sound elsewhere: on the locked A4 or on A5, which has its
      // sync lock off.
      const trackId = at === SHOTS - 1 ? pick(['A1', 'A1', 'A4', 'A5']) : 'A1'
      const source = { sourceStart: 300 + from - cut, sourceEnd: 300 + soundEnd - cut }
      footage(`${id}-sound`, trackId, from, soundEnd, { ...source, linkedGroupId: `${id}+` })
      soundCut = soundEnd
      layer(`name-${at}`, 'V3', cut + 5 + below(20), cut + 40 + below(35))
      layer(`words-${at}`, 'V7', cut, end, {
        type: 'subtitle',
        mediaId: 'media',
        cues: [],
        transform: undefined,
        source: { type: 'transcript', mediaId: 'media', clipId: id },
        transcript: {
          updatedAt: 1,
          cues: [{ id: 'cue', startSeconds: 10.5, endSeconds: 12, text: 'Hello' }],
        },
      })
    } else if (below(2) === 0) footage(`steps-${at}`, 'A6', cut + 10, cut + 40, { mediaId: 'street' })
    wasInterview = kind === 'interview'
    cut = end + (at === 4 ? pick([0, 20]) : 0)
    // After a gap, the next sound starts with its own picture. The one before runs over by 14
    // frames at most, less than the gap of 20, so the two don't overlap.
    if (cut > end) wasInterview = false
  })
  // Lies between 200 and 399. Eight shots of at least 80 frames make 640, so both ambiences and
  // the insert fit within the film.
  const scene = 200 + below(200)
  footage('first-ambience', 'A2', 0, scene, { mediaId: 'street' })
  footage('second-ambience', 'A2', scene, cut, { mediaId: 'street' })
  footage('music', 'A3', 10, cut, { mediaId: 'song' })
  footage('insert', 'V2', scene + 20, scene + 50, { mediaId: 'street' })
  layer('grade', 'V4', 0, cut, { type: 'adjustment', transform: undefined })
  layer('logo', 'V5', 0, cut, { type: 'shape', shapeType: 'rectangle' })
  layer('sign', 'V6', 30, 90)
  const shots = items.filter(({ trackId }) => trackId === 'V1')
  const textChanges = shots.map(({ from }, at) => ({ id: `${at}`, frame: from + 25, text: `part ${at}` }))
  layer('chapter', 'V8', 0, cut, { textChanges })
  const filmed = shots.find(({ type }) => type === 'video')
  if (filmed) {
    // A silent shot gets a link group here, so the lines can be linked to it; an interview keeps
    // the one it shares with its sound. This changes the item in `items`, so it has to come before
    // `fillTimeline`.
    filmed.linkedGroupId ??= `${filmed.id}+`
    layer('lines', 'V9', filmed.from, itemEnd(filmed), {
      ...{ type: 'subtitle', mediaId: 'media', transform: undefined, linkedGroupId: filmed.linkedGroupId },
      source: { type: 'subtitle-import', mediaId: 'media' },
      cues: [0, 1, 2].map((at) => ({ id: `${at}`, text: `${at}`, startSeconds: at, endSeconds: at + 1 })),
    })
  }
  const order = ['V9', 'V8', 'V7', 'V6', 'V5', 'V4', 'V3', 'V2', 'V1', 'A1', 'A2', 'A3', 'A4', 'A5', 'A6']
  fillTimeline({
    items,
    tracks: Object.fromEntries(
      order.map((id, at) => [id, { order: at, locked: id === 'V6' || id === 'A4', syncLock: id !== 'A5' }]),
    ),
  })
  addKeyframes([
    { itemId: 'music', property: 'volume', frame: 0, value: -20 },
    { itemId: 'music', property: 'volume', frame: 200, value: 0 },
    ...shots.map(({ from }, at) => ({ itemId: 'logo', property: 'rotation', frame: from + 30, value: at })),
  ])
  // The swings need ids of their own, as `behaviour` would name them all `oscillate-x`. Each runs
  // from 15 to 45 frames after a cut, around the rotation key at 30.
  animate('logo', {
    behaviours: shots.map(({ from }, at) =>
      behaviour('oscillate', 'x', {
        ...{ id: `swing ${at}`, amplitude: 9, frequency: 1, phase: 0, wave: 'sine', decay: 0 },
        ...{ start: from + 15, end: from + 45 },
      }),
    ),
  })
  const names = items.filter(({ trackId }) => trackId === 'V3')
  applyPresets(names.map(({ id }) => ({ itemId: id, presetId: pick(listPresets({ library: 'text' })).id })))
  // These two always touch, since a gap can come only after shot 4.
  const [left, right] = [shots[1]!, shots[2]!]
  addTransition({ leftClipId: left.id, rightClipId: right.id, durationInFrames: 10 })
  for (const shot of shots) addMarker(shot.from + 20, undefined, `over ${shot.id}`)
  const held = shots[5]!
  attachMarkerTrigger(addMarker(itemEnd(held), undefined, 'cut'), { kind: 'cut', itemId: held.id })
  HistoryStore.getState().clearHistory()
}

/*
 * Measures keyboard commands on a timeline of 5,000 clips whose pictures are joined by fades.
 * makeFades builds it from the media of makeDocumentary: five video and five audio tracks, with
 * 500 clips end to end on each. The steps share one page and count on their order, as each undo
 * follows the step that it is to take back.
 */
import { setTimeout as delay } from 'node:timers/promises'
import type { TimelineItem } from '@/document/records'
import { FILM, FILM_SOURCES, FPS, makeDocumentary, makeTrack } from './documentary'
import { type StoredProject, startStoredProject } from './stored-project'

/**
 * These have to stand above the await: makeFades is hoisted, but it is called while the module
 * still waits there, and needs them set.
 */
const LANES = 5
const CUTS = 500
const CLIP_FRAMES = 2 * FPS

/** 5,000 clips that fade into each other, with a marker on every beat. Aim: that of `documentary.bench.ts`. */
const { page, measure, openProject } = await startStoredProject({
  name: 'Transitions',
  film: FILM_SOURCES,
  project: makeFades,
})

const press = (name: string, key: string) => measure(name, () => page.keyboard.press(key))

measure('open', async () => {
  await openProject()
  await delay(10_000)
})
// The same keys at two zooms. Of the repeated rows only the one for zooming out names the round,
// so the others are told apart by their order.
for (const zoom of ['near', 'fitted']) {
  if (zoom === 'fitted') press('fit the timeline', 'Shift+Z')
  press(`${zoom}: zoom out`, '-')
  press('zoom in', '=')
  press('go to the end', 'End')
  press('and back', 'Home')
  press('select all', 'Control+a')
  press('duplicate all', 'Control+d')
  press('undo', 'Control+z')
  press('delete all', 'Delete')
  press('undo', 'Control+z')
}

function makeFades(fileSize: number): StoredProject {
  const { media } = makeDocumentary(fileSize)
  const places = Array.from({ length: LANES * CUTS }, (_, at) => ({
    lane: at % LANES,
    cut: Math.floor(at / LANES),
  }))
  const items = places.flatMap(({ lane, cut }, at): TimelineItem[] => {
    const { id: mediaId, fileName: label } = media[at % media.length]!
    // Place 7 is lane 2, cut 1. The source starts one clip length, 2 s, into the film, so there is
    // film before the clip that a fade can draw on.
    const clip = {
      mediaId,
      label,
      linkedGroupId: `pair-${lane}-${cut}`,
      from: cut * CLIP_FRAMES,
      durationInFrames: CLIP_FRAMES,
      sourceStart: CLIP_FRAMES,
      sourceEnd: 2 * CLIP_FRAMES,
      sourceDuration: FILM.seconds * FPS,
      sourceFps: FPS,
    }
    return [
      { ...clip, id: `picture-${lane}-${cut}`, type: 'video', trackId: `V${lane}` } as TimelineItem,
      { ...clip, id: `sound-${lane}-${cut}`, type: 'audio', trackId: `A${lane}` } as TimelineItem,
    ]
  })
  // Cut 0 has no clip to its left, so each lane gets 499 fades: fade-2-1 joins picture-2-0 and
  // picture-2-1.
  const transitions = places
    .filter(({ cut }) => cut > 0)
    .map(({ lane, cut }) => ({
      id: `fade-${lane}-${cut}`,
      type: 'crossfade' as const,
      presentation: 'fade',
      timing: 'linear' as const,
      leftClipId: `picture-${lane}-${cut - 1}`,
      rightClipId: `picture-${lane}-${cut}`,
      trackId: `V${lane}`,
      durationInFrames: 12,
      alignment: 0.5,
    }))
  const markers = Array.from({ length: 2000 }, (_, at) => ({
    id: `beat-${at}`,
    frame: at * 15,
    color: '#ff5500',
  }))
  // Lane 3 gives V3 the number 3 and A3 the number 8, so no two tracks get the same one.
  const tracks = Array.from({ length: LANES }, (_, lane) => [
    makeTrack(`V${lane}`, 'video', lane),
    makeTrack(`A${lane}`, 'audio', lane + LANES),
  ]).flat()
  return { project: { timeline: { tracks, items, transitions, markers } }, media }
}

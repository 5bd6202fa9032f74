/*
 * Measures loading a large project from its stored text, once through loadProjectDocument alone
 * and once into the stores. The text is made a single time, and each round parses it anew, so no
 * round sees objects that an earlier one has handled. The parsing is therefore part of both times.
 */
import { bench, describe } from 'vitest'
import { loadProjectIntoStores } from '@/document/load/load-project'
import { loadProjectDocument } from '@/document/load/read-project'
import type { Project } from '@/document/records'

const ITEMS = 5000
const KEYS_PER_ITEM = 4
const TRACKS = 40

/** Every hundredth clip overlaps the one before it, so that the repairs have work. */
function storedProject(): string {
  const tracks = Array.from({ length: TRACKS }, (_, order) => ({
    id: `track-${order}`,
    name: `V${TRACKS - order}`,
    kind: 'video',
    order,
  }))
  const items = Array.from({ length: ITEMS }, (_, at) => ({
    id: `item-${at}`,
    type: at % 5 === 0 ? 'text' : 'video',
    trackId: `track-${at % TRACKS}`,
    from: Math.floor(at / TRACKS) * 50 - (at % 100 === 99 ? 5 : 0),
    durationInFrames: 50,
    label: `Clip ${at}`,
    ...(at % 5 === 0
      ? { text: 'A line of words', fontSize: 60, color: '#ffffff' }
      : { mediaId: `media-${at % 200}`, sourceStart: 0, sourceEnd: 50, sourceDuration: 900, sourceFps: 30 }),
    transform: { x: 0, y: 0, width: 1920, height: 1080, rotation: 0, opacity: 1 },
    effects: [
      { id: `fx-${at}`, effect: { type: 'gpu-effect', gpuEffectType: 'gpu-blur', params: { radius: 4 } } },
    ],
  }))
  // Two properties with two keys each, at frames 0 and 20, give the four keys per item of the
  // title.
  const keyframes = items.map(({ id: itemId }) => ({
    itemId,
    animationVersion: 2,
    properties: ['opacity', 'rotation'].map((property) => ({
      property,
      keyframes: Array.from({ length: KEYS_PER_ITEM / 2 }, (_, at) => ({
        id: `${itemId}-${property}-${at}`,
        frame: at * 20,
        value: at,
        easing: 'ease-in-out',
      })),
    })),
  }))
  const metadata = { width: 1920, height: 1080, fps: 30 }
  return JSON.stringify({ id: 'bench', name: 'Bench', metadata, timeline: { tracks, items, keyframes } })
}

const text = storedProject()

/** The repairs are told at every load. */
console.warn = () => {}

describe(`a project of ${ITEMS} items with ${ITEMS * KEYS_PER_ITEM} keys: under 200 ms`, () => {
  bench('migrated, normalised and repaired', () => {
    loadProjectDocument(JSON.parse(text))
  })

  bench('opened in the stores', async () => {
    await loadProjectIntoStores(JSON.parse(text) as Project)
  })
})

/*
 * Tests how the open timeline is captured for visual reads, and which captures may then be drawn.
 * Each test fills the shared project, timeline and composition stores, takes a snapshot from them
 * and checks either its contents or the refusal. Media files are replaced by short blobs, so
 * nothing is decoded or rendered here.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import type { MediaMetadata } from '@/storage/records'
import { makeComposition, makeLayer } from '../review-fixture'
import { checkRenderable, renderedSourceIds, tooLargeToDraw, visualReadSnapshot } from './visual-snapshot'

/**
 * Opening bytes by media id. `VP8X` is WebP's extended header, and its flags byte follows the four
 * size bytes; 0x02 in it marks an animation.
 */
const HEADS: Record<string, string> = { still: 'RIFF....WEBPVP8 ', moving: 'RIFF....WEBPVP8X....\x02' }

// Keeps the module's other exports and swaps the file lookup alone.
vi.mock('@/storage/library/media-lookup', async (original) => ({
  ...(await original<object>()),
  getMediaFileById: async (id: string) => new Blob([HEADS[id]!]),
}))

const SCOPE = { width: 320, height: 180, fps: 30, colorBlending: 'srgb', textParentScale: 'scale' }

beforeEach(() => {
  CurrentProjectStore.setState({ currentProject: { id: 'film', name: 'Film', metadata: SCOPE } as Project })
  CompositionsStore.getState().setCompositions([])
})

it('refuses the end frame, which shows nothing', () => {
  // A single one-frame layer ends the timeline at 1, so frame 0 is valid and frame 1 is already
  // past it.
  fillTimeline({ items: [makeLayer('title', 'text', { durationInFrames: 1 })] })
  expect(visualReadSnapshot([0])).toMatchObject({ width: 320, fps: 30, durationFrames: 1 })
  expect(() => visualReadSnapshot([1])).toThrow('The end is exclusive.')
})

it('reads timelines of any size, and draws up to 2000 layers of 40 files', () => {
  // One layer over the limit: `slice(1)` leaves exactly 2000, which still passes.
  const items = Array.from({ length: 2001 }, (_, index) => makeLayer(`layer-${index}`, 'shape'))
  fillTimeline({ items: items.slice(1) })
  expect(tooLargeToDraw(visualReadSnapshot([0]))).toBeUndefined()
  fillTimeline({ items })
  expect(tooLargeToDraw(visualReadSnapshot([0]))).toContain('too large for one visual inspection')
  // Every layer names a different file, because the limit counts distinct media ids.
  const photos = Array.from({ length: 41 }, (_, at) => makeLayer(`p${at}`, 'image', { mediaId: `f${at}` }))
  fillTimeline({ items: photos })
  expect(tooLargeToDraw(visualReadSnapshot([0]))).toContain('too many source assets')
})

it('holds what compound clips play, each once, and refuses those that play themselves', () => {
  const clip = (id: string, compositionId: string) => makeLayer(id, 'composition', { compositionId })
  const photo = makeLayer('photo', 'image', { mediaId: 'photo-file' })
  const compositions = [makeComposition('a', [clip('ab', 'b')]), makeComposition('b', [photo])]
  CompositionsStore.getState().setCompositions(compositions)
  // `b` is reached twice, inside `a` and directly, yet is listed once, after `a`.
  fillTimeline({ items: [clip('first', 'a'), clip('second', 'b')] })
  const snapshot = visualReadSnapshot([0])
  expect(snapshot.nested).toEqual(compositions)
  expect(renderedSourceIds(snapshot)).toEqual(['photo-file'])

  // The timeline still holds `first` and `second`; walking a → b → a meets `a` while it is open.
  CompositionsStore.getState().setCompositions([
    makeComposition('a', [clip('ab', 'b')]),
    makeComposition('b', [clip('ba', 'a')]),
  ])
  expect(() => visualReadSnapshot([0])).toThrow('A compound clip refers back to itself')
})

it('draws a WebP that stands still, and refuses one that moves', async () => {
  fillTimeline({ items: [makeLayer('title', 'text')] })
  const check = (id: string) =>
    checkRenderable(visualReadSnapshot([0]), [{ id, mimeType: 'image/webp' } as MediaMetadata])
  await check('still')
  await expect(check('moving')).rejects.toThrow('Animated GIF/WebP evidence')
})

/*
 * Checks where place_audio lays sounds: on which track, how long, and when it refuses. The sound
 * is two seconds long, 60 frames on the timeline, and is silent for its first half second. Each
 * test starts with a picture over frames 0–300, a track A1, and an empty track that is already
 * called SFX 2.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { SourceStretch } from '@/audio/analysis/sound-hits'
import { hitOf } from '@/audio/signals-fixture'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { openEditor, startRun } from '../../core/editor-fixture'

/** A tone that begins after half a second. */
const samples = Float32Array.from({ length: 16_000 }, (_, i) => (i < 4000 ? 0 : 0.3 * Math.sin(i / 3)))

// This call is hoisted above the imports, so samples and hitOf are used only inside the function,
// which runs after both exist. The measurement thus comes from the generated tone and not from a
// media file.
vi.mock('@/audio/analysis/heard-sound', () => ({
  measureMediaHit: async (_: string, stretch: SourceStretch) => hitOf(samples, stretch, 8000),
}))

beforeEach(() => {
  openEditor()
  const hit = { id: 'hit', fileName: 'hit.wav', mimeType: 'audio/wav', duration: 2, fps: 0 }
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: { hit } as never })
  setServedMediaUrl('hit', 'http://127.0.0.1/hit')
  fillTimeline({ items: [makeClip('a', 'V1', 0, 300)], tracks: { A1: {}, 'A-empty': { name: 'SFX 2' } } })
})

/**
 * Each clip gets the asset hit unless it names another, and the sounds go to a new track unless a
 * target is given.
 */
const place = (clips: object[], target: object = { type: 'new', name: 'SFX' }) =>
  startRun().call('place_audio', { target, clips: clips.map((clip) => ({ assetId: 'hit', ...clip })) })

/** Track name, start and length of the sounds. */
function placed(): unknown[] {
  const { items, tracks } = ItemsStore.getState()
  const nameOf = new Map(tracks.map(({ id, name }) => [id, name]))
  return items
    .filter(({ mediaId }) => mediaId === 'hit')
    .map(({ trackId, from, durationInFrames }) => [nameOf.get(trackId), from, durationInFrames])
}

it('lays overlapping sounds on further tracks and comes back to the first', async () => {
  const receipt = await place([
    { atFrame: 0 },
    { atFrame: 20 },
    { atFrame: 60, volumeDb: -6 },
    { atFrame: 40 },
  ])
  expect(receipt).toMatchObject({ status: 'success' })
  // The sounds are laid in order of time, not of the call. Those at 20 and 40 overlap what came
  // before and need further tracks; the one at 60 fits on the first track again, since the sound
  // there ends exactly at 60.
  expect(placed()).toEqual([
    ['SFX', 0, 60],
    ['SFX 2', 20, 60],
    ['SFX 3', 40, 60],
    ['SFX', 60, 60],
  ])
  // Two tracks could bear the name SFX 2, so the id shows that the existing empty one was used.
  expect(ItemsStore.getState().items.some(({ trackId }) => trackId === 'A-empty')).toBe(true)
})

it('ends a sound with the picture, and refuses one behind it', async () => {
  const receipt = await place([{ atFrame: 299 }], { type: 'existing', trackId: 'A1' })
  // From 299 the sound would run to 359; it is cut to the single frame that is left before the
  // picture ends.
  expect(receipt.data).toMatchObject({
    notes: ['Clip 1 (hit.wav) is trimmed so it ends with the picture at frame 300.'],
  })
  expect(placed()).toEqual([['A1', 299, 1]])
  // The end is exclusive: 299 is the last frame at which a sound may begin.
  expect((await place([{ atFrame: 300 }])).summary).toContain('after the picture ends at frame 300')
})

it('refuses what cannot be heard or landed on', async () => {
  // The range stops at 0.4 s, before the tone begins, so nothing of it would be heard.
  expect(await place([{ atFrame: 5, sourceRange: { startSeconds: 0, endSeconds: 0.4 } }])).toMatchObject({
    status: 'invalid',
    summary: expect.stringContaining('its sound starts at 0.49 s of the file'),
  })
  expect((await place([{ alignTo: { itemId: 'a' } }])).summary).toContain('has no entrance to land on')
  // Neither refused call may leave a clip behind.
  expect(placed()).toEqual([])
})

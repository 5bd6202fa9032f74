/*
 * Checks where, how loud and how long a sound is placed, using one synthetic tone on a timeline of
 * 10 frames a second. The measuring callback reads that tone directly, so the expected frames and
 * gains follow from its levels and times.
 */
import { beforeEach, expect, it } from 'vitest'
import { hitOf, sine, TEST_RATE } from '@/audio/signals-fixture'
import type { MediaMetadata } from '@/storage/records'
import { openEditor } from '../core/editor-fixture'
import { resolveSoundPlacements } from './sound-placement'

beforeEach(() => openEditor())

/** A tone that begins at 0.3 s and is loudest from 0.9 s on: its one channel plays on both sides, at -11 LUFS. */
const tone = new Float32Array(2 * TEST_RATE)
tone.set(sine(1000, -13, 0.6), 0.3 * TEST_RATE)
tone.set(sine(1000, -11, 0.6), 0.9 * TEST_RATE)

async function place(clip: object, attribution: MediaMetadata['attribution'] = {}) {
  const media = { id: 'a', fileName: 'a.wav', duration: 2, attribution } as MediaMetadata
  const whole = { startSeconds: 0, endSeconds: 2 }
  const args = { expectedRevision: 0, target: { type: 'new' as const } }
  const { resolved } = await resolveSoundPlacements(
    { ...args, clips: [{ assetId: 'a', sourceRange: whole, ...clip }] },
    [media],
    10,
    async (_, range) => hitOf(tone, range),
  )
  return resolved[0]!
}

it('starts a sound early for its hit to fall on the frame, and cuts it where the timeline begins', async () => {
  // An onset near 0.3 s is 3 frames at 10 fps, so the clip starts on 27 for the hit to fall on 30.
  expect(await place({ atFrame: 30, hit: 'onset' })).toMatchObject({
    atFrame: 27,
    hitFrame: 30,
    align: 'onset',
    sourceRange: { startSeconds: 0 },
    note: expect.stringMatching(/^its onset is 29\d ms in, so it starts 3 frames early$/),
  })
  // The clip would have to start on frame -1; it starts on 0 instead and loses one frame, 0.1 s,
  // of its beginning.
  const cut = await place({ atFrame: 2, hit: 'onset' })
  expect(cut).toMatchObject({ atFrame: 0, note: expect.stringContaining('2 frames early') })
  expect(cut.sourceRange.startSeconds).toBeCloseTo(0.1, 9)
})

// The third source id names a property that every plain object inherits, which must not pass for a
// kind of effect.
it.each([
  ['Quobrix sound library', 'hit-deep', { role: 'impact', align: 'onset' }],
  ['Quobrix sound maker', 'quobrix-sfx:riser:1', { role: 'whoosh', align: 'peak' }],
  ['Quobrix sound maker', 'quobrix-sfx:constructor:1', { role: 'sfx' }],
  ['Quobrix music generator', 'any', { role: 'music', align: 'start', atFrame: 30, fadeOut: 0.3 }],
  ['Somebody', 'hit-deep', { align: 'start', atFrame: 30 }],
])('places a sound of %s as what it is: %s', async (provider, sourceId, wanted) => {
  expect(await place({ atFrame: 30 }, { provider, sourceId })).toMatchObject(wanted)
})

it('brings a sound to the level of its role, and flags one that is far over it', async () => {
  const quiet = await place({ atFrame: 30, role: 'ui' })
  expect(quiet).toMatchObject({ volumeDb: -10, note: expect.stringContaining('interface sound level') })
  expect(await place({ atFrame: 30, role: 'impact' })).not.toHaveProperty('volumeDb')
  expect(await place({ atFrame: 30, role: 'ui', volumeDb: 0 })).toMatchObject({
    volumeDb: 0,
    note: expect.stringContaining('warning: at 0 dB it plays at -11 LUFS, 7 dB over'),
  })
  // About 5 dB over the range, within the 6 dB that are let through without a warning.
  expect((await place({ atFrame: 30, role: 'ui', volumeDb: -2 })).note).not.toContain('warning')
})

it('cuts an effect that comes as a whole file to its sound', async () => {
  // The undefined range overrides the whole one that the helper fills in, which is what lets the
  // clip be cut to what is heard.
  const { sourceRange, fadeOut } = await place({ atFrame: 30, role: 'impact', sourceRange: undefined })
  expect(sourceRange.startSeconds).toBeCloseTo(0.3, 1)
  expect(sourceRange.endSeconds).toBeCloseTo(1.55, 1)
  expect(fadeOut).toBe(0.1)
})

import { expect, it } from 'vitest'
import type { ItemPatch } from '@/document/core/item-patch'
import type { ShotRecord } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { type ReviewSource, reviewEdits } from './edit-review'

const WORDS = [
  { text: ' hello', start: 0.9, end: 1.3 },
  { text: 'world', start: 2.1, end: 2.6 },
]

/** Frames of the source at 30 fps. */
function clip(from: number, sourceStart: number, frames: number, fields: ItemPatch = {}) {
  return makeLayer(`clip-${from}`, 'audio', {
    ...{ trackId: 'A1', mediaId: 'talk', from, durationInFrames: frames, sourceFps: 30 },
    ...{ sourceStart, sourceEnd: sourceStart + frames, ...fields },
  })
}

function codesOf(items: ReturnType<typeof clip>[], source: Partial<ReviewSource>): string[] {
  const found = reviewEdits({ view: makeView(items), sourceOf: () => ({ words: [], ...source }) })
  return found.map(({ code, frame }) => `${code} ${frame}`)
}

const loud = { hopSeconds: 0.01, db: new Float32Array(600).fill(-12) }

it('finds cuts inside words, which are no clicks besides', () => {
  const view = makeView([clip(0, 33, 45)])
  const findings = reviewEdits({ view, sourceOf: () => ({ words: WORDS, level: loud }) })
  expect(findings).toEqual([
    expect.objectContaining({
      ...{ code: 'cut_mid_word', frame: 0, itemId: 'clip-0' },
      message:
        'the clip starts inside “hello” (source 0.90 s–1.30 s): the word is clipped. Move the in point to source 0.90 s to keep the word or 1.30 s to drop it, or cut in the pause next to it',
    }),
  ])
})

it('hears cuts that click, but none at the ends of the video, under a fade or where the source runs on', () => {
  const first = clip(0, 0, 30, { originId: 'talk' })
  expect(codesOf([first, clip(30, 90, 30)], { level: loud })).toEqual(['audio_pop 30', 'audio_pop 30'])
  expect(codesOf([first, clip(30, 30, 30, { originId: 'talk' })], { level: loud })).toEqual([])
  const faded = [clip(0, 0, 30, { audioFadeOut: 0.02 }), clip(30, 90, 30, { audioFadeIn: 0.02 })]
  expect(codesOf(faded, { level: loud })).toEqual([])
})

it('finds frames of another shot, blown-out picture and soft shots', () => {
  const shot = (n: number, start: number, end: number, fields: Partial<ShotRecord> = {}) =>
    ({
      n,
      start,
      end,
      soft: false,
      clipped: { highlights: 0, shadows: 0, audio: null },
      ...fields,
    }) as ShotRecord
  const shots = [
    shot(1, 0, 1, { soft: true }),
    shot(2, 1, 4, { soft: true, clipped: { highlights: 0.2, shadows: 0, audio: null } }),
  ]
  const film = clip(10, 29, 60, { type: 'video', trackId: 'V1', embeddedAudioMuted: true })
  expect(codesOf([film], { shots })).toEqual(['flash_frame 10', 'clipped_picture 11', 'soft_shot 10'])
  const reversed = { ...film, isReversed: true } as typeof film
  expect(codesOf([reversed], { shots })).toEqual(['flash_frame 69', 'clipped_picture 10', 'soft_shot 10'])
})

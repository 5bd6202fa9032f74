/*
 * Checks where voice clips are cut: after sentences when a transcript has words, in quiet
 * stretches otherwise, and not inside a transition. One medium gets a made-up transcript and
 * another gets generated sound with a known quiet second, so the expected frames can be worked out
 * by hand at 30 frames per second.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { speechPorts } from '@/text/speech/ports'
import { buildLevelEnvelope } from '@/text/speech/quiet-pauses'
import { createTranscript } from '@/text/speech/transcripts'
import { openEditor, startRun } from '../../core/editor-fixture'

const RATE = 1000
/**
 * Two sentences end before another word: “here.” leaves a pause from 1 to 1.6 s, and “buy!”” one
 * from 2.6 to 2.8 s. The closing quote checks that a mark inside quotes still counts.
 */
const WORDS = [
  { text: 'Look', start: 0, end: 0.4 },
  { text: 'here.', start: 0.5, end: 1 },
  { text: 'Then', start: 1.6, end: 2 },
  { text: 'buy!”', start: 2.1, end: 2.6 },
  { text: 'Now', start: 2.8, end: 4 },
]

vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: async (mediaId: string) =>
    mediaId === 'talk'
      ? createTranscript({ mediaId, model: 'whisper-small', quantization: 'hybrid' }, [
          { text: 'Look here. Then buy!” Now', start: 0, end: 4, words: WORDS },
        ])
      : null,
}))

// The linked pair starts at frame 30 but at source 0, so a mix-up of source and timeline positions
// would shift the cuts by 30 frames.
beforeEach(() => {
  openEditor()
  const linked = { mediaId: 'talk', linkedGroupId: 'pair' }
  fillTimeline({
    items: [
      makeClip('voice', 'V1', 30, 150, { ...linked, sourceStart: 0, sourceEnd: 120 }),
      makeClip('sound', 'A1', 30, 150, { ...linked, sourceStart: 0, sourceEnd: 120 }),
      makeClip('memo', 'A2', 0, 120, { mediaId: 'memo' }),
    ],
  })
  setServedMediaUrl('memo', 'memo.mp4')
  const read = async (start: number, duration: number) => ({
    rate: RATE,
    samples: Float32Array.from({ length: duration * RATE }, (_value, at) => {
      // Time is counted from the start of the source, so the quiet second from 1 to 2 s stays put
      // whichever span is read.
      const second = start + at / RATE
      return (second < 1 || second >= 2 ? 0.3 : 0.0001) * Math.sin(at)
    }),
  })
  speechPorts.soundLevels = async (_, spans) => buildLevelEnvelope(spans, read)
})

it('cuts a voice and its linked sound in the pause after each sentence', async () => {
  const { summary, data } = await startRun().call('split_voiceover', { itemIds: ['voice', 'sound'] })
  expect(summary).toBe('Split 1 voice clip into 3 pieces.')
  // The pause middles are 1.3 s and 2.7 s, which are source frames 39 and 81; adding the clip's
  // start of 30 gives 69 and 111.
  const pieces = [
    [30, 69],
    [69, 111],
    [111, 150],
  ]
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([pieces, pieces])
  expect(data).toMatchObject({
    split: [{ pieces: pieces.map(([fromFrame, toFrame]) => ({ fromFrame, toFrame })) }],
  })
})

it('cuts at pauses where no words are known, and says so', async () => {
  const { summary } = await startRun().call('split_voiceover', { itemIds: ['memo'] })
  expect(summary).toContain('“memo” has no transcript, so it is cut at its pauses.')
  const [[, cut]] = spansOnTrack('A2') as [[number, number]]
  // The quiet second has its middle at 1.5 s, frame 45. One frame of tolerance allows for the
  // envelope's resolution.
  expect(Math.abs(cut - 45)).toBeLessThanOrEqual(1)
  const { status } = await startRun().call('split_voiceover', {
    itemIds: ['memo'],
    at: 'pauses',
    minPauseMs: 3000,
  })
  expect(status).toBe('no-op')
})

// The first pause falls at frame 39, and the second at 81 lies past the clip's end. The sound has
// no transition of its own, so that case shows that its linked picture blocks the cut.
it.each(['voice', 'sound'])('leaves pauses of %s alone that a transition covers', async (itemId) => {
  const linked = { mediaId: 'talk', linkedGroupId: 'pair' }
  fillTimeline({
    items: [
      makeClip('voice', 'V1', 0, 60, linked),
      makeClip('sound', 'A1', 0, 60, linked),
      makeClip('next', 'V1', 60, 90, { mediaId: 'other' }),
    ],
    transitions: [makeCrossfade('voice', 'next', 50)],
  })
  const { status } = await startRun().call('split_voiceover', { itemIds: [itemId] })
  expect(status).toBe('no-op')
})

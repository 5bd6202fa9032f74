/*
 * Tests speech cleaning and captions on a synthetic recording. One word list drives both the
 * transcript and the sound, so the two agree on where speech lies. Each test builds a fresh
 * request from them: a project with one audio clip and a medium that carries the transcript. Calls
 * go through the wrapped methods, where a refusal comes back as an answer that can be compared.
 */
import { expect, test } from 'vitest'
import { encodeWav } from '@/base/wav'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { MediaMetadata } from '@/storage/records'
import type { MediaEntry } from '../records'
import { withRefusals } from './install'
import { harnessMethods } from './methods'

const quobrix = withRefusals(harnessMethods)
const RATE = 16_000
/**
 * The list holds one word with spaces around it, one filler and one entry without text. The empty
 * entry isn't counted, hence 4 words, and gets no sound, so the pause runs unbroken from 2 to 5
 * seconds.
 */
const WORDS = [
  { text: ' Hello ', start: 0, end: 0.9 },
  { text: 'um', start: 1, end: 1.4 },
  { text: 'there', start: 1.5, end: 2 },
  { text: '', start: 3, end: 4 },
  { text: 'again', start: 5, end: 6 },
]

/** Someone speaks where the words are. */
function makeSpeech(): Blob {
  const samples = Float32Array.from({ length: 6 * RATE }, (_, at) => {
    const isSpoken = WORDS.some(({ text, start, end }) => text && at >= start * RATE && at < end * RATE)
    // A tone of 220 cycles a second, loud within words and almost silent elsewhere, so pauses have
    // to be found by level, not by exact zeros.
    return (isSpoken ? 0.4 : 0.0005) * Math.sin((at * 2 * Math.PI * 220) / RATE)
  })
  const sound = { sampleRate: RATE, numberOfChannels: 1, length: samples.length, duration: 6 }
  return encodeWav({ ...sound, getChannelData: () => samples })
}

async function makeRequest(): Promise<{ project: Project; media: MediaEntry[] }> {
  const heard = await quobrix.composeTranscript({
    mediaId: 'voice',
    words: WORDS,
    engine: 'whisper-cpp',
    language: 'en',
  })
  if (!('transcript' in heard)) throw new Error(heard.message)
  expect(heard).toMatchObject({ wordCount: 4, transcript: { model: 'whisper-base' } })
  const sound = makeSpeech()
  const url = URL.createObjectURL(sound)
  ObjectUrlRegistry.register(url, sound)
  const metadata = { id: 'voice', fileName: 'voice.wav', mimeType: 'audio/wav', duration: 6 } as MediaMetadata
  // At 30 frames a second, 180 frames are the full 6 seconds of the recording.
  const items = [makeClip('clip', 'A1', 0, 180, { mediaId: 'voice', sourceDuration: 180 })]
  const project = harnessMethods.createProject({ name: 'Speech', width: 320, height: 180, fps: 30 })
  const tracks = [{ id: 'A1', name: 'A1', kind: 'audio', order: 0 }]
  return {
    project: { ...project, timeline: { tracks, items } as Project['timeline'] },
    media: [{ mediaId: 'voice', url, metadata, transcript: heard.transcript }],
  }
}

test('pauses and filler words leave the project, measured from its sound', async () => {
  const request = await makeRequest()
  const cleaned = await quobrix.cleanSpeech({
    ...request,
    itemIds: ['clip'],
    pauses: { minSilenceMs: 500, paddingMs: 100 },
    fillers: 'conservative',
  })
  expect(cleaned).toMatchObject({ ok: true, removed: { fillers: 1, pauses: 1 }, seconds: { before: 6 } })
  // Narrows the type for the lines below; a refusal has already failed the expectation above.
  if (!('seconds' in cleaned)) return
  // The pause lasts 3 seconds and keeps 0.1 at each end, so 2.8 go. The filler lasts 0.4, and
  // about 0.5 is allowed for its cut. That leaves 2.7, and a precision of 0 digits accepts
  // anything less than half a second away.
  expect(cleaned.seconds.after).toBeCloseTo(6 - 0.5 - 2.8, 0)
  // Two cuts inside one clip leave three pieces.
  expect(cleaned.project.timeline!.items).toHaveLength(3)

  // Cloned deeply, because the language is changed next and the original request is used again
  // further down.
  const german = { ...request.media[0]!, transcript: structuredClone(request.media[0]!.transcript!) }
  german.transcript.data.language = 'de'
  expect(
    await quobrix.cleanSpeech({ ...request, media: [german], itemIds: ['clip'], fillers: 'balanced' }),
  ).toMatchObject({ ok: false, message: expect.stringContaining('English-only') })
  expect(await quobrix.cleanSpeech({ ...request, itemIds: ['gone'], fillers: 'balanced' })).toMatchObject({
    message: 'Name audio or video clips: gone is not one.',
  })
})

test('clips get captions from the transcript of their medium', async () => {
  const request = await makeRequest()
  const itemIds = ['clip']
  const captioned = await quobrix.addCaptions({ ...request, itemIds, recipeId: 'clean-highlight' })
  if (!('project' in captioned)) throw new Error(captioned.message)
  expect(captioned.updatedClipCount).toBe(1)
  const caption = captioned.project.timeline!.items.find(({ type }) => type === 'subtitle')
  expect(caption).toMatchObject({ captionPresentation: { recipeId: 'clean-highlight' } })

  // The same media with the transcript taken out, as if nobody had transcribed them.
  const unheard = request.media.map(({ transcript: _, ...medium }) => medium)
  for (const [input, message] of [
    [{ itemIds, recipeId: 'gone' }, 'No caption style is called “gone”'],
    [{ itemIds, media: unheard }, 'voice.wav has no transcript yet.'],
  ] as const) {
    // Each case overrides just what it names: the first keeps the good media and the second keeps
    // its style unset.
    const refused = await quobrix.addCaptions({ ...request, ...input, itemIds: [...input.itemIds] })
    expect(refused).toMatchObject({ ok: false, message: expect.stringContaining(message) })
  }
})

/*
 * Checks how filler words are found and scored, how corrections made in captions reach filler
 * detection and search, and how a transcript is searched. `spoken` and `transcript` build words at
 * regular times, so expected seconds and frames can be worked out by hand. Reading a transcript is
 * mocked, and the tests set its answer before they ask for clips. `fillTimeline` supplies the
 * clips whose source ranges decide which words count.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import type { Transcript, TranscriptWord } from '@/storage/records'
import { getTranscript } from '@/storage/workspace/transcripts'
import { captionItemOf } from '../captions/caption-items'
import { attachTranscriptCaptions, editCaptionCue, updateCaptionCueText } from '../captions/commands'
import {
  detectFillersInClips,
  FILLER_REMOVAL_PRESETS,
  findFillerWordMatches,
  NotSpokenEnglishError,
  scoreFillers,
} from './fillers'
import { speechPorts } from './ports'
import { searchTimelineTranscripts, searchTranscript } from './search'
import { transcriptToSourceCues } from './transcript-captions'

// The other exports stay real; just the reading of a stored transcript is replaced.
vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: vi.fn(),
}))

/** Each word lasts 0.3 s, with 0.1 s behind it. */
const spoken = (text: string, from = 0): TranscriptWord[] =>
  text.split(' ').map((word, at) => ({ text: word, start: from + at * 0.4, end: from + at * 0.4 + 0.3 }))
/**
 * Every text becomes a segment, 4 s after the one before. Up to ten words fit into one: the tenth
 * runs from 3.6 s to 3.9 s, where the segment ends.
 */
const transcript = (...texts: string[]): Transcript => ({
  id: 'media',
  mediaId: 'media',
  model: 'whisper-base',
  quantization: 'hybrid',
  text: texts.join(' '),
  createdAt: 1,
  updatedAt: 1,
  segments: texts.map((text, at) => ({
    text,
    start: at * 4,
    end: at * 4 + 3.9,
    words: spoken(text, at * 4),
  })),
})
const settingsOf = (id: string) => FILLER_REMOVAL_PRESETS.find((preset) => preset.id === id)!.settings

describe('filler words', () => {
  // The same sentence goes through all three presets, so the difference lies in the settings
  // alone. "So" is not taken by any of them.
  it.each([
    ['conservative', 'Um, so you know this is, uh, like good', ['Um,', 'uh,']],
    ['balanced', 'Um, so you know this is, uh, like good', ['Um,', 'you know', 'uh,']],
    ['aggressive', 'Um, so you know this is, uh, like good', ['Um,', 'you know', 'uh,', 'like']],
  ])('are found as far as the preset %s reaches', (id, text, found) => {
    const words = spoken(text)
    const matches = findFillerWordMatches(words, settingsOf(id))
    // Both indices belong to the match, which lets "you know" come back as one filler of two
    // words.
    expect(
      matches.map(({ firstIndex, lastIndex }) =>
        words
          .slice(firstIndex, lastIndex + 1)
          .map((word) => word.text)
          .join(' '),
      ),
    ).toEqual(found)
  })

  it('are left when they last too long to be one', () => {
    const words = spoken('um yes')
    // The word lasts 300 ms: a limit of 200 leaves it out, and a limit of exactly 300 still takes
    // it.
    const settings = { ...settingsOf('conservative'), maxSimpleFillerMs: 200 }
    expect(findFillerWordMatches(words, settings)).toEqual([])
    expect(findFillerWordMatches(words, { ...settings, maxSimpleFillerMs: 300 })).toHaveLength(1)
  })

  it('are found in clips with their padding, and scored by their sound', async () => {
    // The second clip plays media that has no transcript. Beside a clip that has one it is passed
    // over; asked for alone it is an error.
    fillTimeline({
      items: [makeClip('clip', 'V1', 0, 90), makeClip('other', 'V1', 90, 180, { mediaId: 'unheard' })],
    })
    vi.mocked(getTranscript).mockImplementation(async (id) =>
      // The last one is said after the clip has ended.
      id === 'media' ? transcript('well um yes then we cut it here uh') : null,
    )
    const found = await detectFillersInClips(['clip', 'other'])
    // "Um" is the second word, from 0.4 s to 0.7 s, and gets 0.04 s of padding on both sides. "Uh"
    // starts at 3.2 s, which the clip no longer plays.
    expect(found).toEqual({ media: [{ start: expect.closeTo(0.36), end: expect.closeTo(0.74), text: 'um' }] })
    await expect(detectFillersInClips(['other'])).rejects.toThrow(
      'Could not generate word-timestamp transcript',
    )

    // "Er" and "um" are words of German.
    for (const fields of [{ language: 'de' }, { language: 'en', outputMode: 'english' as const }]) {
      // The second case shows that `language: 'en'` is not enough: a transcript with the output
      // mode `english` is refused as well.
      vi.mocked(getTranscript).mockResolvedValue({ ...transcript('er geht um die Ecke'), ...fields })
      await expect(detectFillersInClips(['clip'])).rejects.toBeInstanceOf(NotSpokenEnglishError)
    }

    // Scoring needs the media's URL, its decoded sound and a classifier. The last two are ports,
    // replaced here so that no model runs.
    setServedMediaUrl('media', 'https://media.test/media')
    speechPorts.decodeMono = async () => ({ samples: new Float32Array(10), rate: 16_000 })
    // The first label gets 0.5 and the others 0.1, which is enough for `high`.
    speechPorts.classifyAudio = async (_samples, _rate, labels) =>
      labels.map((label, at) => ({ label, score: at === 0 ? 0.5 : 0.1 }))
    const scored = await scoreFillers(found)
    expect(scored.media![0]!.audioConfidence).toMatchObject({ level: 'high', score: 0.5 })
    // A classifier without an answer gives the level `unknown` instead of an error.
    speechPorts.classifyAudio = async () => []
    expect((await scoreFillers(found)).media![0]!.audioConfidence.level).toBe('unknown')
  })
})

describe('words that were corrected in the captions', () => {
  // "Even" was heard as "eh ven", so its first half looks like a filler until the caption is
  // corrected.
  const heard = transcript('now eh ven this uh works', 'and um that')
  const cues = transcriptToSourceCues('media', heard.segments, true)
  // Looks in the cues as they were heard, so an id can still be found by its old text after an
  // edit.
  const wordId = (text: string) =>
    cues.flatMap(({ words = [] }) => words).find((word) => word.text === text)!.id

  beforeEach(() => {
    // Captions hang on `clip` alone, while the test below asks about `sound`. A correction thus
    // has to reach other clips of the same media.
    fillTimeline({ items: [makeClip('clip', 'V1', 0, 240), makeClip('sound', 'A1', 0, 240)] })
    attachTranscriptCaptions([{ clipId: 'clip', transcript: { cues, updatedAt: 1 } }])
    vi.mocked(getTranscript).mockResolvedValue(heard)
  })

  // Three ways to the same line: typing it anew, joining the two halves and renaming the result,
  // or removing one half and renaming the other.
  it.each<[string, (captionId: string, cueId: string) => void]>([
    ['in their line', (...line) => updateCaptionCueText(...line, 'now even this uh works')],
    [
      'joined',
      (...line) => {
        editCaptionCue(...line, { type: 'merge-word', wordId: wordId('eh'), direction: 'next' })
        editCaptionCue(...line, { type: 'word-text', wordId: wordId('eh'), text: 'even' })
      },
    ],
    [
      'one by one',
      (...line) => {
        editCaptionCue(...line, { type: 'remove-word', wordId: wordId('eh') })
        editCaptionCue(...line, { type: 'word-text', wordId: wordId('ven'), text: 'even' })
      },
    ],
  ])('%s are found as they read now, and are no fillers', async (_, correct) => {
    const fillers = async () => (await detectFillersInClips(['sound'])).media?.map(({ text }) => text)
    // Before the correction "eh" counts as a filler. "Um" comes from the second segment, which no
    // edit touches.
    expect(await fillers()).toEqual(['eh', 'uh', 'um'])
    correct(captionItemOf(ItemsStore.getState().items, 'clip')!.id, cues[0]!.id)
    expect(await fillers()).toEqual(['uh', 'um'])
    // The transcript itself has no "even"; both the hit and its text come from the corrected
    // caption.
    expect((await searchTimelineTranscripts('even')).map(({ text }) => text)).toEqual([
      'now even this uh works',
    ])
  })

  it('are none where the captions are translated', async () => {
    const captionId = captionItemOf(ItemsStore.getState().items, 'clip')!.id
    updateCaptionCueText(captionId, cues[0]!.id, 'incluso esto funciona ahora')
    // A translated line is not taken for a correction: all three fillers are still found as heard,
    // and the words of the translation can't be searched for.
    expect((await detectFillersInClips(['clip'])).media).toHaveLength(3)
    expect(await searchTimelineTranscripts('funciona')).toEqual([])
  })
})

describe('a search', () => {
  // Places count from 0: "harbour" is 2, "harbourside," is 5 and "sitting" is 6.
  const words = 'The quick harbour at the harbourside, sitting quickly'.split(' ')

  // The start of a word is enough, so "harbour" also finds "harbourside,". Other spellings are
  // found too, but marked as approximate. Letters picked from within a word, as in "hse", and a
  // blank query find nothing.
  it.each([
    [
      'harbour',
      [
        [2, 2],
        [5, 5],
      ],
      false,
    ],
    ['the harbour', [[4, 5]], false],
    ['harbor', [[2, 2]], true],
    ['siting', [[6, 6]], true],
    ['hse', [], false],
    ['  ', [], false],
  ])('for "%s" names the places among the words', (query, places, approximate) => {
    const { spans, ...rest } = searchTranscript(words, query)
    expect(spans.map(({ start, end }) => [start, end])).toEqual(places)
    expect(rest.approximate).toBe(approximate)
  })

  beforeEach(() => {
    // `shot` and `sound` play the same stretch of the first segment, and `again` plays part of the
    // second. The third segment is played by no clip.
    fillTimeline({
      items: [
        makeClip('shot', 'V1', 300, 390, { sourceStart: 0, sourceEnd: 90 }),
        makeClip('sound', 'A1', 300, 390, { sourceStart: 0, sourceEnd: 90 }),
        makeClip('again', 'V1', 0, 60, { sourceStart: 135, sourceEnd: 195 }),
      ],
    })
  })

  it('of the timeline finds what its clips play, the whole phrase first', async () => {
    vi.mocked(getTranscript).mockResolvedValue(
      transcript('the old harbour', 'a boat in the harbour', 'harbour'),
    )
    const hits = await searchTimelineTranscripts('Old harbour')
    // The whole phrase comes first, although `again` stands earlier on the timeline. `sound` gives
    // no second hit for what `shot` already shows, and both hits are cut to the frames of their
    // clip.
    expect(hits.map((hit) => [hit.itemId, hit.text, hit.startFrame, hit.endFrame])).toEqual([
      ['shot', 'the old harbour', 300, 390],
      ['again', 'a boat in the harbour', 0, 60],
    ])
    expect(await searchTimelineTranscripts('plane')).toEqual([])
  })
})

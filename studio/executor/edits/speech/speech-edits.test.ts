/*
 * Runs the speech tools through the editor fixture and checks their receipts, what the person is
 * shown and the timeline that results. Transcripts come from a map that say fills, sound levels
 * from a synthetic signal and scene storage from a stub, while the edits act on the editor's own
 * stores. Each test begins with the same linked pair of video and sound, followed by one more
 * clip. At 30 fps a spoken word starts every 15 frames and lasts 12, and the expected frames
 * follow from that.
 */
import type { TranscriptRead } from '@quobrix/agent-core/operations/transcripts'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { registerEditFollowUp } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline, makeClip, makeCrossfade, spansOnTrack } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import type { MediaMetadata, Transcript } from '@/storage/records'
import { attachTranscriptCaptions, updateCaptionCueText } from '@/text/captions/commands'
import { syncCaptionsWithClips } from '@/text/captions/follow-clips'
import { speechPorts } from '@/text/speech/ports'
import { buildLevelEnvelope } from '@/text/speech/quiet-pauses'
import { sourceCuesOf } from '@/text/speech/transcript-captions'
import { createTranscript } from '@/text/speech/transcripts'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * Keyed by media ID. The mock reads it only when called, so it exists by then although vi.mock is
 * hoisted above it.
 */
const stored = new Map<string, Transcript>()

// The rest of the module stays real, since the silence tool takes computeClipSourceRanges from it.
vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: async (id: string) => stored.get(id) ?? null,
}))
vi.mock('@/storage/workspace/scene-revisions', async (original) => ({
  ...(await original<object>()),
  storeGraphicSceneRevision: async (projectId: string, source: object) => ({ ...source, projectId }),
}))
vi.mock('@/text/fonts/scene-fonts', () => ({ readSceneFonts: async () => [] }))

const RATE = 1000

/** One word each half second, which it fills for 0.4 s. */
function say(text: string, fields: Partial<Transcript> = {}): void {
  // Counted from zero, word 2 spans 1.0–1.4 s, which is frames 30–42 in a clip that plays from
  // source zero.
  const words = text.split(' ').map((word, at) => ({ text: word, start: at / 2, end: at / 2 + 0.4 }))
  const head = { mediaId: 'talk', model: 'whisper-small', quantization: 'hybrid' } as const
  const transcript = createTranscript(head, [{ text, start: 0, end: words.length / 2, words }])
  // The fields go last so that a test can replace any default, even the language with undefined.
  stored.set('talk', { ...transcript, language: 'en', ...fields })
}

// Registered once for all tests. It lets captions follow their clips through an edit, which the
// first cut test relies on.
beforeAll(() => registerEditFollowUp('caption-clips', syncCaptionsWithClips))
beforeEach(() => {
  openEditor()
  stored.clear()
  const media = {
    id: 'talk',
    fileName: 'talk.mp4',
    mimeType: 'video/mp4',
    duration: 60,
    fps: 30,
    tags: [],
  } as unknown as MediaMetadata
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaItems: [media],
    transcriptStatus: {},
    mediaById: { talk: media },
  })
  const linked = { mediaId: 'talk', linkedGroupId: 'pair' }
  // The two numbers are first and end frame: voice and sound play 4 s, and next starts where voice
  // ends, so an edit that closes gaps has to move it.
  fillTimeline({
    items: [
      makeClip('voice', 'V1', 0, 120, linked),
      makeClip('sound', 'A1', 0, 120, linked),
      makeClip('next', 'V1', 120, 150, { mediaId: 'talk' }),
    ],
  })
})

async function readWords(): Promise<TranscriptRead> {
  const target = { type: 'clip', itemId: 'voice' }
  return (await startRun().call('read_transcript', { target })).data as TranscriptRead
}

describe('cut_transcript', () => {
  const cut = async (mode: string, first: number, last: number, fields: object = {}) => {
    const { version, entries } = await readWords()
    const spans = [{ firstEntryId: entries[first]!.id, lastEntryId: entries[last]!.id }]
    const targets = [{ itemId: 'voice', transcriptVersion: version, spans, ...fields }]
    const run = startRun()
    return { receipt: await run.call('cut_transcript', { mode, targets }), asked: run.asked }
  }

  it('takes the words out of the clip and its linked sound, and moves the rest', async () => {
    say('one two three four five six seven eight')
    const cues = stored
      .get('talk')!
      .segments.map(({ text, start, end }) => ({ id: text, text, startSeconds: start, endSeconds: end }))
    attachTranscriptCaptions([{ clipId: 'voice', transcript: { cues, updatedAt: 0 } }])
    const { receipt, asked } = await cut('delete', 2, 3)
    // Words 2 and 3 span 1.0–1.9 s, frames 30–57, so 27 frames go. The remaining 63 frames of the
    // clip close up to 30–93, and next moves from 120–150 to 93–123.
    expect(receipt).toMatchObject({ status: 'success', data: { matched: 1, removedTimelineFrames: 27 } })
    expect(asked[0]!.details[0]).toBe('Delete “three four” · frames 30–57')
    expect(spansOnTrack('V1')).toEqual([
      [0, 30],
      [30, 93],
      [93, 123],
    ])
    expect(spansOnTrack('A1')).toEqual([
      [0, 30],
      [30, 93],
    ])
    const captions = ItemsStore.getState().items.filter(({ type }) => type === 'subtitle')
    expect(captions.map(({ from }) => from).sort()).toEqual([0, 30])
  })

  it('finds the words where speed keys play them', async () => {
    say('one two three four five six seven eight nine ten')
    const { version } = await readWords()
    const keyframes = [{ id: 'fast', frame: 0, value: 2, easing: 'linear' }]
    KeyframesStore.getState().setKeyframes([
      { itemId: 'voice', properties: [{ property: 'speedRamp', keyframes }] },
    ] as unknown as ItemKeyframes[])
    const fast = await readWords()
    // Word ten is spoken at 4.5–4.9 s. At double speed 15 frames pass per source second, so 67.5
    // and 73.5 round to 68 and 74.
    expect(fast.entries.at(-1)!.timelineRange).toEqual({ fromFrame: 68, toFrame: 74 })
    // The words are the same but lie elsewhere, so a version read before the speed keys must not
    // pass as current.
    expect(fast.version).not.toBe(version)
  })

  it('keeps only what is named', async () => {
    say('one two three four five six seven eight')
    expect((await cut('keep', 2, 3)).receipt.status).toBe('success')
    // The kept 27 frames move to the start, and next, 30 frames long, follows at 27.
    expect(spansOnTrack('V1')).toEqual([
      [0, 27],
      [27, 57],
    ])
  })

  // In the last row the named words, at 0.5–1.4 s, lie within the 2 s that were heard, yet the
  // call is refused, because the clip plays 4 s.
  it.each<[string, Partial<Transcript>, [number, number], string]>([
    ['words out of order', {}, [3, 2], 'in source order'],
    ['a translation', { outputMode: 'english' }, [1, 2], 'native spoken words'],
    ['what nobody has heard', { sourceRanges: [{ start: 0, end: 2 }] }, [1, 2], 'not fully transcribed'],
  ])('refuses %s', async (_, fields, [first, last], reason) => {
    say('one two three four five six seven eight', fields)
    const { receipt, asked } = await cut('delete', first, last)
    // The empty list shows that the refusal comes before the person is asked anything.
    expect([receipt.status, asked]).toEqual(['invalid', []])
    expect(receipt.summary).toContain(reason)
  })

  it('refuses words that are spoken over others, and a read that is out of date', async () => {
    say('one two three four')
    // Word two now ends at 1.1 s, past the start of word three at 1.0 s, so cutting it would take
    // part of a word that was not named.
    stored.get('talk')!.segments[0]!.words![1]!.end = 1.1
    expect((await cut('delete', 1, 1)).receipt.summary).toContain('overlap unselected speech')
    // No read has given this version, so entries chosen by it might not be the current ones; the
    // answer is stale, not invalid.
    const old = { transcriptVersion: 'a'.repeat(64) }
    expect((await cut('delete', 0, 0, old)).receipt.status).toBe('stale')
  })
})

it('finds the takes of a phrase as selections with whole words', async () => {
  say('we go now yes we go home')
  const targets = [{ itemId: 'voice' }]
  const receipt = await startRun().call('find_retakes', { query: 'We go', targets })
  const { version, entries, sourceRange } = await readWords()
  // Counted from zero, the second take runs from word 4 at 2.0 s, frame 60, to the end of word 5
  // at 2.9 s, frame 87, which gives the 27 frames.
  const take = (first: number, fromFrame: number) => ({
    selection: {
      type: 'speech',
      itemId: 'voice',
      transcriptVersion: version,
      sourceRange,
      firstEntryId: entries[first]!.id,
      lastEntryId: entries[first + 1]!.id,
    },
    assetId: 'talk',
    text: 'we go',
    timelineRange: { fromFrame, toFrame: fromFrame + 27 },
  })
  expect(receipt).toMatchObject({
    status: 'success',
    data: { matches: [take(0, 0), take(4, 60)], unusable: 0 },
  })
})

describe('remove_fillers', () => {
  const remove = async (preset: string) => {
    const { version } = await readWords()
    const run = startRun()
    const targets = [{ itemId: 'voice', transcriptVersion: version }]
    return { receipt: await run.call('remove_fillers', { preset, targets }), asked: run.asked }
  }

  // “um” is spoken at 0.5–0.9 s, frames 15–27, and is shown as 14–28, so a candidate reaches one
  // frame beyond its words on both sides. “you know” likewise grows from 45–72 to 44–73.
  it.each([
    ['conservative', ['Candidate “um” · frames 14–28']],
    ['balanced', ['Candidate “um” · frames 14–28', 'Candidate “you know” · frames 44–73']],
  ])('shows each candidate of the %s preset first', async (preset, candidates) => {
    say('So um well you know yes', { language: 'en-GB' })
    const { receipt, asked } = await remove(preset)
    expect(receipt).toMatchObject({ status: 'success', data: { matched: candidates.length, skipped: 0 } })
    expect(asked[0]!.details.slice(0, candidates.length)).toEqual(candidates)
  })

  it('takes words as they are corrected in the captions, and wants them read again then', async () => {
    say('So um yes uh fine')
    const cues = [...sourceCuesOf(stored.get('talk')!)]
    const [captionId] = attachTranscriptCaptions([{ clipId: 'voice', transcript: { cues, updatedAt: 0 } }])
    const before = await readWords()
    // “um” turns into “some” only in the caption while the stored transcript keeps it, so “uh” as
    // the first candidate proves that the correction is read.
    updateCaptionCueText(captionId!, cues[0]!.id, 'So some yes uh fine')
    expect((await remove('conservative')).asked[0]!.details[0]).toContain('“uh”')
    const targets = [{ itemId: 'voice', transcriptVersion: before.version }]
    expect(await startRun().call('remove_fillers', { targets })).toMatchObject({ status: 'stale' })
  })

  it('leaves clean speech and other languages alone', async () => {
    say('So well yes')
    expect((await remove('balanced')).receipt.status).toBe('no-op')
    // The explicit undefined replaces the English default of say; without a known language the
    // tool refuses instead of searching.
    say('So um yes', { language: undefined })
    expect((await remove('balanced')).receipt).toMatchObject({ status: 'invalid' })
  })
})

describe('remove_silence', () => {
  const hear = (voice: [number, number][]) => {
    setServedMediaUrl('talk', 'talk.mp4')
    const read = async (start: number, duration: number) => ({
      rate: RATE,
      samples: Float32Array.from({ length: duration * RATE }, (_, at) => {
        // The time includes the start of the read, so the signal does not depend on how the source
        // is split into reads.
        const second = start + at / RATE
        return (voice.some(([from, to]) => second >= from && second < to) ? 0.3 : 0.0001) * Math.sin(at)
      }),
    })
    speechPorts.soundLevels = async (_, spans) => buildLevelEnvelope(spans, read)
  }
  const itemIds = ['voice', 'sound']

  it('counts the pause of linked clips once and cuts it', async () => {
    hear([
      [0, 1],
      [3, 4],
    ])
    const { call, asked } = startRun()
    const receipt = await call('remove_silence', { itemIds })
    expect(receipt).toMatchObject({
      status: 'success',
      summary: expect.stringMatching(/^Removed 1 of 1 detected silent ranges; 2 clip segments removed\.$/),
      data: { analyzedRangeCount: 1, localAnalysis: true },
    })
    // The pause lasts from 1 to 3 s, and the padding kept at both ends leaves about 1.7 of these 2
    // s. Both clips contain it, but it is counted once.
    expect(asked[0]!.summary).toBe('Remove 1 silent ranges (about 1.7 s)')
    expect(spansOnTrack('V1').at(-1)![1]).toBeLessThan(100)
  })

  it('changes nothing without a pause, nor around a transition', async () => {
    hear([[0, 5]])
    expect(await startRun().call('remove_silence', { itemIds })).toMatchObject({ status: 'no-op' })
    // The crossfade joins voice to next, right where the pause at 3–4 s would be cut.
    TransitionsStore.getState().setTransitions([makeCrossfade('voice', 'next', 30)])
    hear([[0, 3]])
    const before = ItemsStore.getState().items
    const receipt = await startRun().call('remove_silence', { itemIds: ['voice'] })
    expect(receipt).toMatchObject({ status: 'invalid', summary: expect.stringContaining('transitions') })
    // This refusal comes from inside the edit, so the comparison shows that nothing of it stays
    // behind.
    expect(ItemsStore.getState().items).toEqual(before)
  })
})

describe('set_caption_look', () => {
  const cue = (id: string, startSeconds: number) => ({
    id,
    text: id,
    startSeconds,
    endSeconds: startSeconds + 1,
  })
  const looks = () =>
    ItemsStore.getState().items.flatMap((item) => (item.type === 'graphic' ? item.captionLook : []))

  beforeEach(() => {
    const transcript = { cues: [cue('first', 0), cue('second', 2)], updatedAt: 0 }
    attachTranscriptCaptions([{ clipId: 'voice', transcript }])
  })

  it('draws some lines by a code layer, and gives them back', async () => {
    const { call } = startRun()
    const drawn = await call('set_caption_look', { itemIds: ['voice'], look: 'html-pop', cueIds: ['second'] })
    expect(drawn).toMatchObject({ status: 'success', data: { lineCount: 1, lookIds: [expect.any(String)] } })
    expect(looks()).toMatchObject([{ look: 'html-pop', cueIds: ['second'] }])
    // Without cueIds every line of the caption is released, so no look remains.
    expect(await call('set_caption_look', { itemIds: ['voice'], look: 'native' })).toMatchObject({
      status: 'success',
    })
    expect(looks()).toEqual([])
  })

  it.each([
    [{ look: 'html-none' }, 'htmlLooks'],
    [{ look: 'native', cueIds: ['gone'] }, 'list_captions'],
    [{ look: 'graphic' }, 'graphicId'],
    [{ look: 'graphic', graphicId: 'next' }, 'HTML code layer'],
    [{ look: 'native', itemIds: ['next'] }, 'add_captions'],
  ])('refuses %j', async (args, reason) => {
    // The row's own arguments come last, so the final row replaces voice with next, a clip without
    // captions.
    const { status, summary } = await startRun().call('set_caption_look', { itemIds: ['voice'], ...args })
    expect([status, summary]).toEqual(['invalid', expect.stringContaining(reason)])
  })
})

import type { TranscriptRead } from '@quobrix/agent-core/operations/transcripts'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata, SourceRange, Transcript } from '@/storage/records'
import { openAccount, openWorkspace } from '@/storage/session'
import { speechPorts } from '@/text/speech/ports'
import { createTranscript } from '@/text/speech/transcripts'
import { openEditor, startRun } from '../../core/editor-fixture'
import { buildTranscriptLines } from './transcript-lines'

/**
 * The mocked storage functions read this map only when they are called, so it can be an ordinary
 * constant even though the mock factories are lifted above it.
 */
const stored = new Map<string, Transcript>()
/**
 * The hosted-api factory reads this value while the imports are being resolved, so it has to be
 * hoisted along with `vi.mock`; an ordinary constant would not be initialised yet.
 */
const requestCaptionGeneration = vi.hoisted(() => vi.fn())

vi.mock('@/base/hosted-api', async (original) => ({
  ...(await original<object>()),
  requestCaptionGeneration,
}))
vi.mock('@/text/speech/speech-audio', () => ({
  // Reports the length of the asked range, or of the whole medium when there is none. A range of
  // 40 to 60 therefore gives 20 seconds starting at 40, which lets word times be placed back into
  // the source.
  extractTranscriptionAudio: async (_: Blob, seconds: number, range?: SourceRange) => ({
    blob: new Blob(),
    truncated: false,
    dispose: async () => {},
    durationSeconds: range ? range.end - range.start : seconds,
    sourceStartSeconds: range?.start,
  }),
}))
vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: async (id: string) => stored.get(id) ?? null,
  saveTranscript: async (transcript: Transcript) => {
    // Keyed by medium and replacing the former entry, so one medium has one transcript, as the
    // seeding by medium id in the tests expects.
    stored.set(transcript.mediaId, transcript)
    return transcript
  },
}))
vi.mock('@/storage/workspace/media-records', async (original) => ({
  ...(await original<object>()),
  // Reads the same store that `beforeEach` fills, so the record lookup and the library cannot
  // disagree about a medium.
  getMedia: async (id: string) => MediaLibraryStore.getState().mediaById[id] ?? null,
}))
vi.mock('@/storage/library/media-lookup', async (original) => ({
  ...(await original<object>()),
  getMediaFileById: async () => new Blob(['film']),
}))

/**
 * Holds just the fields these tests depend on, hence the cast through `unknown`. The duration of
 * 60 seconds is what the missing ranges below are measured against.
 */
const talk = (id: string, duration = 60) =>
  ({
    id,
    fileName: `${id}.mp4`,
    mimeType: 'video/mp4',
    duration,
    fps: 30,
    tags: [],
  }) as unknown as MediaMetadata

/** A word in each second. */
const say = (from: number, to: number) => {
  // Word `w3` runs from 3 to 3.5 seconds, so the number in a text is its start second and every
  // word is followed by half a second of silence.
  const words = Array.from({ length: to - from }, (_, at) => ({
    text: `w${from + at}`,
    start: from + at,
    end: from + at + 0.5,
  }))
  return { text: words.map(({ text }) => text).join(' '), start: from, end: to, words }
}
/**
 * Without `sourceRanges` the transcript counts as covering the whole source; with them, only those
 * ranges count as heard.
 */
const transcriptOf = (mediaId: string, from: number, to: number, sourceRanges?: SourceRange[]): Transcript =>
  createTranscript({ mediaId, model: 'whisper-small', quantization: 'hybrid', sourceRanges }, [say(from, to)])

/**
 * Account and workspace are both opened, in this order, to reach the hosted path.
 */
function signIn(): void {
  openAccount({ userId: 'me', realm: 'hosted', key: 'b'.repeat(64) })
  openWorkspace({ root: {} as FileSystemDirectoryHandle, workspaceId: 'workspace', name: 'Videos' })
}

beforeEach(() => {
  openEditor()
  stored.clear()
  // The reset drops the recorded calls and also the prepared answer, so the answer has to be set
  // again on the next line.
  requestCaptionGeneration.mockReset()
  requestCaptionGeneration.mockResolvedValue({ words: [{ text: 'Hello', start: 0, stop: 900 }] })
  const media = [talk('one'), talk('two'), talk('long', 4000)]
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaItems: media,
    transcriptStatus: {},
    mediaById: Object.fromEntries(media.map((entry) => [entry.id, entry])),
  })
  // At 30 frames per second, clips `a` and `b` show seconds 0 to 3 and 3 to 6 of medium `one`.
  // `back` is there for the reversed case, and `lecture` lasts 31 minutes to exceed the limit of
  // 30.
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 90, { mediaId: 'one' }),
      makeClip('b', 'V1', 90, 180, { mediaId: 'one' }),
      makeClip('c', 'V1', 180, 270, { mediaId: 'two' }),
      makeClip('back', 'V1', 300, 390, { mediaId: 'one', isReversed: true }),
      makeClip('lecture', 'V1', 400, 400 + 31 * 60 * 30, { mediaId: 'long' }),
    ],
  })
  // Port state outlives a test, so the default recognizer is put back here before each one; some
  // tests replace it with their own.
  speechPorts.speechRecognizer = { transcribe: () => ({ collect: async () => [say(0, 9)] }) }
})

describe('add_captions', () => {
  const captions = () => ItemsStore.getState().items.filter(({ type }) => type === 'subtitle')

  it('asks for credits only for the medium that nobody has heard', async () => {
    signIn()
    // Medium `one` is already heard, so only clip `c`, 90 frames or 3 seconds of medium `two`, has
    // to be paid for.
    stored.set('one', transcriptOf('one', 0, 9))
    const { call, asked } = startRun()
    const itemIds = ['a', 'b', 'c']
    const receipt = await call('add_captions', { itemIds, recipeId: 'clean-highlight' })
    expect(receipt).toMatchObject({
      status: 'success',
      summary: 'Added captions to 3 clips using generated and cached source-timed transcripts.',
      data: { updatedClipCount: 3, generatedMediaCount: 1, reusedMediaCount: 1 },
    })
    // The order matters: the paid service is asked for first, then the edit, which carries no
    // credits.
    expect(asked.map(({ kind, credits }) => [kind, credits])).toEqual([
      ['service', 1],
      ['edit', undefined],
    ])
    expect(asked[0]!.details[0]).toContain('about 3 s')
    expect(requestCaptionGeneration).toHaveBeenCalledOnce()
    expect(captions().map((item) => item.captionPresentation)).toEqual(
      itemIds.map(() => ({ recipeId: 'clean-highlight', recipeVersion: 1 })),
    )

    // The first call stored what it heard for `two`, so a fresh run finds both media in the cache
    // and asks for the edit alone.
    const again = startRun()
    await again.call('add_captions', { itemIds })
    expect(again.asked.map(({ kind }) => kind)).toEqual(['edit'])
    expect(again.asked[0]!.details[0]).toMatch(/^Reusing cached source-timed/)
  })

  it('hears on the device without an account, and sends nothing', async () => {
    const { call, asked } = startRun()
    expect(await call('add_captions', { itemIds: ['c'] })).toMatchObject({ status: 'success' })
    expect(asked.map(({ kind }) => kind)).toEqual(['edit'])
    expect(requestCaptionGeneration).not.toHaveBeenCalled()
  })

  it.each([
    [{ itemIds: ['back'] }, 'before reversing'],
    [{ itemIds: ['a'], recipeId: 'gone' }, 'list_caption_styles'],
    [{ itemIds: ['a'], trackId: 'gone' }, 'No track gone'],
    [{ itemIds: ['lecture'] }, 'less than 30 minutes'],
  ])('refuses %j before anything is asked', async (args, reason) => {
    signIn()
    const { call, asked } = startRun()
    const receipt = await call('add_captions', args)
    // An empty `asked` proves that the refusal came first: nobody approves credits for a call that
    // cannot succeed.
    expect([receipt.status, asked]).toEqual(['invalid', []])
    expect(receipt.summary).toContain(reason)
  })

  it('adds nothing where nobody speaks', async () => {
    // No segments at all is a valid result of listening, not a failure, and must leave the
    // timeline without subtitle items.
    speechPorts.speechRecognizer = { transcribe: () => ({ collect: async () => [] }) }
    const receipt = await startRun().call('add_captions', { itemIds: ['a'] })
    expect(receipt.summary).toContain('No speech was detected')
    expect(captions()).toEqual([])
  })
})

describe('transcribe_media', () => {
  const target = { type: 'asset', assetId: 'one' }

  it('hears what the cache lacks, and reuses the rest', async () => {
    // The cache covers 0 to 40 of 60 seconds, so just 40 to 60 is left to hear.
    stored.set('one', transcriptOf('one', 0, 3, [{ start: 0, end: 40 }]))
    speechPorts.speechRecognizer = { transcribe: () => ({ collect: async () => [say(40, 45)] }) }
    const { call } = startRun()
    const heard = await call('transcribe_media', { target })
    expect(heard).toMatchObject({
      status: 'success',
      data: { transcribed: [{ startSeconds: 40, endSeconds: 60 }] },
    })
    // The new words are joined to the old ones instead of replacing them.
    expect(stored.get('one')!.text).toBe('w0 w1 w2 w40 w41 w42 w43 w44')
    // The last word ends at 44.5, yet nothing is heard again: the range up to 60 counts as covered
    // because it was listened to, not because it has words.
    expect(await call('transcribe_media', { target })).toMatchObject({
      status: 'no-op',
      data: { reused: true },
    })
  })

  it('tells of a failure with one full stop', async () => {
    speechPorts.speechRecognizer = {
      // The message ends in two full stops to show that they are trimmed before the next sentence
      // is appended.
      transcribe: () => ({ collect: () => Promise.reject(new Error('No model..')) }),
    }
    const { status, summary } = await startRun().call('transcribe_media', { target })
    expect([status, summary]).toEqual([
      'error',
      'Transcription failed: No model. Completed ranges stay cached, so a retry sends only the rest; no timeline edit was made.',
    ])
  })
})

describe('read_transcript', () => {
  const clip = { type: 'clip', itemId: 'b' }
  const read = async (args: object) => {
    // Every read is a run of its own, so the version is the one thing that ties a later page to an
    // earlier one.
    const receipt = await startRun().call('read_transcript', args)
    return { ...receipt, data: receipt.data as TranscriptRead }
  }

  it('maps the words of a clip to the timeline, page by page', async () => {
    stored.set('one', transcriptOf('one', 0, 9))
    const first = await read({ target: clip, limit: 2 })
    expect(first.summary).toBe('Read 2 of 3 source transcript entries.')
    expect(first.data).toMatchObject({ timing: 'word', nextOffset: 2, playbackDirection: 'forward' })
    // Clip `b` starts at frame 90 with source second 3. Word `w4`, from 4 to 4.5 seconds, is thus
    // one second in and lands on frames 120 to 135.
    expect(first.data.entries.map(({ text, timelineRange }) => [text, timelineRange])).toEqual([
      ['w3', { fromFrame: 90, toFrame: 105 }],
      ['w4', { fromFrame: 120, toFrame: 135 }],
    ])
    const rest = { target: clip, offset: 2, expectedVersion: first.data.version }
    expect((await read(rest)).data.entries).toHaveLength(1)
    // A later page without the version of the first is refused, since nothing would show that both
    // belong to the same state.
    expect(await read({ target: clip, offset: 2 })).toMatchObject({ status: 'invalid' })
    // Moving the clip by five frames changes every timeline range, so the old version no longer
    // holds, though the words are the same.
    ItemsStore.getState()._updateItems([['b', { from: 95 }]])
    expect(await read(rest)).toMatchObject({ status: 'stale' })
  })

  it('tells what was not heard, and cuts words at its edge', async () => {
    // Hearing just 3 to 4.25 of 60 seconds leaves two gaps, 0 to 3 and 4.25 to 60. Word `w4` ends
    // at 4.5, past the edge, and is therefore partial.
    stored.set('one', transcriptOf('one', 0, 9, [{ start: 3, end: 4.25 }]))
    const { data } = await read({ target: { type: 'asset', assetId: 'one' } })
    expect(data.coverage).toMatchObject({ basis: 'explicit-ranges', complete: false, missingCount: 2 })
    expect(
      data.entries.map(({ text, partial, visibleSourceRange }) => [text, partial, visibleSourceRange]),
    ).toEqual([
      ['w3', false, { startSeconds: 3, endSeconds: 3.5 }],
      ['w4', true, { startSeconds: 4, endSeconds: 4.25 }],
    ])
    stored.clear()
    // A missing transcript is an answer and not an error; it has a version too, and the whole
    // window is its one gap.
    const missing = await read({ target: clip })
    expect(missing).toMatchObject({
      status: 'success',
      data: { availability: 'missing', version: expect.any(String) },
    })
    expect(missing.data.coverage).toMatchObject({ basis: 'none', missingCount: 1 })
  })

  it('gives sentences as lines', () => {
    const said = (text: string, start: number, end: number) => ({ text, visible: { start, end } })
    // "Yes." ends a sentence but is too short to close a line, so it runs on until the fourth
    // word. "later" follows a pause of 1.5 seconds and starts a line of its own.
    const lines = buildTranscriptLines([
      ...[said('Yes.', 0, 0.5), said('We', 0.6, 0.8), said('go', 0.8, 1), said('now.”', 1, 1.234)],
      ...[said('And', 1.3, 1.5), said('later', 3, 3.5)],
    ])
    expect(lines).toEqual([
      [0, 1.23, 'Yes. We go now.”'],
      [1.3, 1.5, 'And'],
      [3, 3.5, 'later'],
    ])
  })
})

it('inspects assets with their places', async () => {
  const { data, summary } = await startRun().call('inspect_assets', { assetIds: ['two'] })
  expect(summary).toBe('Inspected 1 source assets from this project.')
  expect(data).toMatchObject({ assets: [{ assetId: 'two', placements: [{ itemId: 'c', fromFrame: 180 }] }] })
})

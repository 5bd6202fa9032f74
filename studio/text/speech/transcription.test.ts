/*
 * Runs the transcription service and caption attachment against a map in place of stored
 * transcripts and a recognizer that invents one word per second. A request goes through the real
 * queue and merge code, and the tests then read three traces: the requests the recognizer
 * received, the map, and the media library's status. The beforeEach block resets the map, the
 * request list, the timeline and the recognizer, so the tests do not depend on each other's order.
 * A small table at the end checks which output mode a language leads to.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata, SourceRange, Transcript } from '@/storage/records'
import { openAccount } from '@/storage/session'
import { ModelUnavailableError, type SpeechRecognizer, speechPorts } from './ports'
import { mediaTranscriptionService, runMediaTranscriptionJob } from './transcription'
import { resolveCaptionOutputMode } from './transcription-models'
import { createTranscript } from './transcripts'

/**
 * Vitest lifts the vi.mock calls above this line. That works because the factories touch the map
 * only when a mocked function is called, after it exists.
 */
const stored = new Map<string, Transcript>()

vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: vi.fn(async (id: string) => stored.get(id) ?? null),
  saveTranscript: vi.fn(async (transcript: Transcript) => {
    // The same object is kept and handed back, which lets a later test use toBe to show that a
    // transcript was reused and not rebuilt.
    stored.set(transcript.mediaId, transcript)
    return transcript
  }),
}))
vi.mock('@/storage/workspace/media-records', async (original) => ({
  ...(await original<object>()),
  // Each id but "gone" is a medium of 8 seconds, and that length is what cuts the clip "late"
  // short.
  getMedia: async (id: string) =>
    id === 'gone'
      ? null
      : ({ id, fileName: 'talk.mp4', mimeType: 'video/mp4', duration: 8 } as MediaMetadata),
}))
vi.mock('@/storage/library/media-lookup', async (original) => ({
  ...(await original<object>()),
  getMediaFileById: async () => new Blob(['film']),
}))

type Request = Parameters<SpeechRecognizer['transcribe']>[1]

/**
 * Filled in collect, so a request that was queued but never started leaves no entry.
 */
const heard: Request[] = []
const { transcribeMedia, enablePreparedTranscriptCaptions } = mediaTranscriptionService
/**
 * A request for the whole source has no range and shows up here as undefined.
 */
const rangesHeard = () => heard.map(({ sourceRange }) => sourceRange && [sourceRange.start, sourceRange.end])

/** Says a word in every second that it hears. */
function hearWords({ sourceRange = { start: 0, end: 8 } }: { sourceRange?: SourceRange }) {
  // A range of 3 to 5 gives word3 at 3 to 3.5 and word4 at 4 to 4.5, so the text alone tells which
  // seconds were heard.
  const words = Array.from({ length: Math.ceil(sourceRange.end - sourceRange.start) }, (_, at) => ({
    text: `word${sourceRange.start + at}`,
    start: sourceRange.start + at,
    end: sourceRange.start + at + 0.5,
  }))
  return [{ text: '', start: sourceRange.start, end: sourceRange.end, words }]
}

beforeEach(() => {
  stored.clear()
  heard.length = 0
  MediaLibraryStore.setState({ transcriptStatus: {}, transcriptProgress: {} })
  // At 30 frames a second these clips play the source at 0 to 2, 3 to 5 and 7 to 10 seconds.
  fillTimeline({
    items: [
      makeClip('start', 'V1', 0, 60),
      makeClip('middle', 'V1', 90, 150),
      makeClip('late', 'V1', 210, 300),
    ],
  })
  // Set anew for each test, since some tests put their own transcribe function on the recognizer.
  speechPorts.speechRecognizer = {
    transcribe: (_file, request) => ({
      async collect() {
        heard.push(request)
        await Promise.resolve()
        return hearWords(request)
      },
    }),
  }
})

describe('a transcription', () => {
  it('is shared by equal requests and waits for the one before it', async () => {
    const order: string[] = []
    const listen = (name: string) => ({
      onQueueStatusChange: (status: string) => void order.push(`${name} ${status}`),
    })
    const both = [transcribeMedia('talk', listen('a')), transcribeMedia('talk', listen('b'))]
    // The other language makes a different key, so this request cannot share the run of the first
    // two and has to queue.
    const other = transcribeMedia('talk', { ...listen('c'), language: 'de' })
    const [one, two] = await Promise.all(both)
    expect(one).toBe(two)
    expect((await other).language).toBe('de')
    expect(heard).toHaveLength(2)
    expect(order).toEqual(['a running', 'b running', 'c queued', 'c running'])
  })

  it('stays on the device and remembers the language that was found', async () => {
    openAccount({ userId: 'me', realm: 'hosted', key: 'b'.repeat(64) })
    const hear = speechPorts.speechRecognizer.transcribe
    speechPorts.speechRecognizer.transcribe = (file, request) => {
      // A range that starts at 0 is reported as English and a later one as German. The joined
      // transcript must still say "en", because a continued transcript keeps its first language.
      request.onLanguage?.(request.sourceRange?.start ? 'de' : 'en')
      return hear(file, request)
    }
    await transcribeMedia('media', { clipIds: ['start'] })
    const joined = await transcribeMedia('media', { clipIds: ['start', 'middle'] })
    expect(joined).toMatchObject({ model: 'whisper-small', language: 'en' })
    expect(joined.sourceRanges).toHaveLength(2)

    // Pretends that another model made the transcript. With joinsTranscript the new range is heard
    // by the default model on the device, yet the result keeps the stored model name and the
    // earlier words.
    stored.set('media', { ...joined, model: 'quobrix-cloud-v1' })
    const paid = await transcribeMedia('media', { clipIds: ['late'], joinsTranscript: true })
    expect(paid).toMatchObject({ model: 'quobrix-cloud-v1', text: expect.stringContaining('word0') })
    expect(heard.at(-1)?.model).toBe('whisper-small')
  })

  it('that is stopped while it waits leaves the running one alone', async () => {
    const stop = new AbortController()
    const first = runMediaTranscriptionJob('talk')
    const second = runMediaTranscriptionJob('talk', { signal: stop.signal })
    // Both jobs write to the one status of "talk". The first starts at once, so "queued" can only
    // come from the second, and the abort is sure to hit a waiting job.
    await vi.waitFor(() => expect(MediaLibraryStore.getState().transcriptStatus.talk).toBe('queued'))
    stop.abort()
    expect(await second).toEqual({ status: 'cancelled' })
    expect(await first).toMatchObject({ status: 'completed' })
    expect(heard).toHaveLength(1)
    // The cancelled job puts back the status it found, and the first one then ends on "ready".
    // Both clear the progress entry.
    expect(MediaLibraryStore.getState()).toMatchObject({
      transcriptStatus: { talk: 'ready' },
      transcriptProgress: {},
    })
  })

  it('hears of the clips only what was not heard before', async () => {
    await transcribeMedia('media', { clipIds: ['start'] })
    const joined = await transcribeMedia('media', { clipIds: ['start', 'middle'] })
    // The second request covers 0 to 2 and 3 to 5, but 0 to 2 is already stored, so only the rest
    // reaches the recognizer.
    expect(rangesHeard()).toEqual([
      [0, 2],
      [3, 5],
    ])
    expect(joined.sourceRanges).toEqual([
      { start: 0, end: 2 },
      { start: 3, end: 5 },
    ])
    expect(joined.text).toContain('word1 word3')
    expect(await transcribeMedia('media', { clipIds: ['middle'] })).toBe(joined)
    // Force skips the stored transcript when the missing ranges are worked out, so 3 to 5 is heard
    // a second time.
    await transcribeMedia('media', { clipIds: ['middle'], forceTranscription: true })
    expect(rangesHeard().at(-1)).toEqual([3, 5])

    // Past its end there is nothing to hear, and that is no reason to listen again.
    await transcribeMedia('media', { clipIds: ['late'] })
    // The clip asks for 7 to 10 and is cut to 7 to 8. The repeat is cut in the same way before it
    // is compared with what is stored, so nothing is missing and the count stays.
    const { length } = heard
    await transcribeMedia('media', { clipIds: ['late'] })
    expect([rangesHeard().at(-1), heard.length]).toEqual([[7, 8], length])
    // A range that starts at the medium's end has no sound left, and is refused instead of being
    // answered from the store.
    await expect(transcribeMedia('media', { sourceRanges: [{ start: 8, end: 8.5 }] })).rejects.toThrow(
      'outside the recorded source duration',
    )
  })

  it.each([
    ['gone', {}, 'Media not found: gone'],
    ['media', { clipIds: ['nobody'] }, 'no longer available'],
    ['media', { outputMode: 'romanized' as const }, 'Sign in'],
  ])('of %s with %j says why it cannot be made', async (mediaId, options, message) => {
    // The missing medium is noticed inside the queued run, the other two before anything is
    // queued. All three must arrive as a rejection and leave the same status.
    await expect(runMediaTranscriptionJob(mediaId, options)).rejects.toThrow(message)
    expect(MediaLibraryStore.getState().transcriptStatus[mediaId]).toBe('error')
  })

  it('falls back once from a model that is too large', async () => {
    const { transcribe } = speechPorts.speechRecognizer
    // Only the large model fails, and it fails in collect, where the run waits for its segments.
    // The retry reaches the ordinary fake.
    speechPorts.speechRecognizer.transcribe = (file, request) =>
      request.model === 'whisper-large'
        ? { collect: () => Promise.reject(new ModelUnavailableError({ message: 'Too large.' })) }
        : transcribe(file, request)
    const onModelFallback = vi.fn()
    const job = await runMediaTranscriptionJob('talk', { model: 'whisper-large', onModelFallback })
    expect(job).toMatchObject({ status: 'completed', transcript: { model: 'whisper-small' } })
    expect(onModelFallback).toHaveBeenCalledExactlyOnceWith('whisper-large', 'whisper-small')
  })
})

describe('captions from a transcript', () => {
  const transcript = (fields: Partial<Transcript> = {}): Transcript => ({
    ...createTranscript({ mediaId: 'media', model: 'm', quantization: 'q' }, hearWords({})),
    ...fields,
  })
  // Gives one clip id per caption item, so a clip captioned twice would appear twice.
  const captionedClips = () =>
    ItemsStore.getState().items.flatMap((item) => (item.type === 'subtitle' ? item.source.clipId : []))

  it.each([
    [100, ['middle']],
    [80, []],
  ])('go to the clip under the playhead at %i when nothing is chosen', (frame, clips) => {
    // Frame 100 lies in "middle", which spans 90 to 150. Frame 80 falls in the gap after "start"
    // ends at 60, so no clip is chosen.
    PlaybackStore.setState({ currentFrame: frame })
    enablePreparedTranscriptCaptions('media', transcript())
    expect(captionedClips()).toEqual(clips)
  })

  it('come by themselves only where they are wanted, and can be made anew', () => {
    const clipIds = ['start', 'middle']
    const manual = transcript({ captionSyncPolicy: 'manual' })
    expect(
      enablePreparedTranscriptCaptions('media', manual, { clipIds, automatic: true }).captionIds,
    ).toEqual([])
    // Two things hold back automatic captions: the transcript's manual policy and the clip's own
    // setting. The last call is not automatic and therefore passes both, replacing the one caption
    // item that "middle" had.
    ItemsStore.getState()._updateItems([['start', { captionAutoAttach: false }]])
    enablePreparedTranscriptCaptions('media', transcript(), { clipIds, automatic: true })
    expect(captionedClips()).toEqual(['middle'])
    const made = enablePreparedTranscriptCaptions('media', manual, { clipIds, replaceExisting: true })
    expect(made).toMatchObject({ updatedClipCount: 2, removedItemCount: 1 })
    expect(captionedClips()).toHaveLength(2)
  })

  it('stay single, whichever of two linked clips they are asked for', () => {
    const middle = { ...ItemsStore.getState().itemById.get('middle')!, linkedGroupId: 'pair' }
    const sound = { ...middle, id: 'sound', type: 'audio', trackId: 'A1' } as TimelineItem
    ItemsStore.getState()._updateItems([['middle', { linkedGroupId: 'pair' }]])
    ItemsStore.getState()._addItems([sound])
    // The order matters: "sound" gets the captions first, and the request for its linked partner
    // must then add no second set.
    for (const id of ['sound', 'middle']) {
      enablePreparedTranscriptCaptions('media', transcript(), { clipIds: [id] })
    }
    expect(captionedClips()).toEqual(['sound'])
  })
})

it.each([
  ['english', 'en-GB', 'native'],
  ['english', 'de', 'english'],
  ['romanized', 'de', 'native'],
  ['romanized', 'hi', 'romanized'],
  ['romanized', undefined, 'romanized'],
] as const)('%s of speech in %s becomes %s', (mode, language, produced) => {
  // English speech, whatever its region, needs no translation, and German no romanizing, so both
  // become native. An unknown language keeps the mode that was asked for.
  expect(resolveCaptionOutputMode(mode, language)).toBe(produced)
})

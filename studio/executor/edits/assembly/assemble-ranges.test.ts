/*
 * Runs assemble_ranges on a small timeline and checks both its receipts and the clips it leaves in
 * the stores. The fixture has a linked picture and sound of speech up to frame 120 and an image up
 * to frame 200, so appended clips begin at 200 and can be told from the old ones by their start.
 * The helpers build segments, and those for speech first read the transcript through its own tool,
 * which supplies the version and entry ids that the request must carry. Undo serves both as a
 * check and to reset the timeline between two calls in one test.
 */
import type { TranscriptRead } from '@quobrix/agent-core/operations/transcripts'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { addMarker } from '@/document/core/marker-commands'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import type { Transcript } from '@/storage/records'
import { createTranscript } from '@/text/speech/transcripts'
import { openEditor, startRun } from '../../core/editor-fixture'
// Loaded here, as the first test would run out of time on a busy machine.
import './assemble-ranges'

let transcript: Transcript

vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  // Reads the variable when called rather than when the mock is set up, so it returns the
  // transcript that beforeEach made last.
  getTranscript: async (id: string) => (id === 'talk' ? transcript : null),
}))

const film = { mimeType: 'video/mp4', duration: 60, fps: 30, audioCodec: 'aac' }
/**
 * The screen recording has no audio codec, which is how the assembly tells that a video is silent.
 * The shots last 10 s, short enough for a cut to run out of source.
 */
const MEDIA = {
  screen: { ...film, id: 'screen', fileName: 'screen.mp4', duration: 10, audioCodec: undefined },
  talk: { ...film, id: 'talk', fileName: 'talk.mp4' },
  shots: { ...film, id: 'shots', fileName: 'shots.mp4', duration: 10 },
  photo: { id: 'photo', fileName: 'photo.jpg', mimeType: 'image/jpeg', duration: 0, fps: 0 },
}
const linked = { mediaId: 'talk', linkedGroupId: 'pair' }

beforeEach(() => {
  openEditor()
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaItems: Object.values(MEDIA) as never,
    mediaById: MEDIA as never,
    transcriptStatus: {},
  })
  for (const id of Object.keys(MEDIA)) setServedMediaUrl(id, `http://127.0.0.1/${id}`)
  // One word each half second, which it fills for 0.4 s.
  const words = ['one', 'two', 'three', 'four'].map((text, at) => ({
    text,
    start: at / 2,
    end: at / 2 + 0.4,
  }))
  const head = { mediaId: 'talk', model: 'whisper-small', quantization: 'hybrid' } as const
  transcript = createTranscript(head, [{ text: 'one two three four', start: 0, end: 2, words }])
  // The logo ends last, at frame 200, which is where append begins. V3 and A2 start empty.
  fillTimeline({
    items: [
      makeClip('voice', 'V1', 0, 120, { ...linked, transform: { scale: 2 } as never }),
      makeClip('sound', 'A1', 0, 120, { ...linked, volume: -6 }),
      makeClip('logo', 'V2', 100, 200, { type: 'image' }),
    ],
    tracks: { V3: {}, A2: {} },
  })
})

const onto = (trackId: string) => ({ type: 'existing', trackId })
const shot = (startSeconds: number, endSeconds: number) => ({
  type: 'media',
  assetId: 'shots',
  sourceRange: { startSeconds, endSeconds },
})
/**
 * The assembly takes just the length of a photo's range, so it can start at zero.
 */
const photo = (seconds: number) => ({ ...shot(0, seconds), assetId: 'photo' })
const assemble = (args: object) => startRun().call('assemble_ranges', args)
const clipsOn = (trackId: string): readonly TimelineItem[] =>
  ItemsStore.getState().itemsByTrackId.get(trackId) ?? []

/**
 * Entries count from zero: spoken(2, 3) stands for “three four”, from 1.0 s to 1.9 s. With one
 * argument it takes a single word.
 */
async function spoken(first: number, last = first, itemId = 'voice') {
  const target = { type: 'clip', itemId }
  const { version, entries } = (await startRun().call('read_transcript', { target })).data as TranscriptRead
  return {
    type: 'speech',
    itemId,
    transcriptVersion: version,
    firstEntryId: entries[first]!.id,
    lastEntryId: entries[last]!.id,
  }
}

describe('assemble_ranges', () => {
  it('lays words and shots in order on new tracks, with the settings of the speech clips', async () => {
    const segments = [await spoken(2, 3), shot(1, 2), await spoken(0)]
    // Kept in a variable because the approval it asked for is read below.
    const run = startRun()
    const receipt = await run.call('assemble_ranges', {
      mode: 'append',
      segments,
      target: { type: 'new', name: 'Cut' },
      audio: { mode: 'linked', target: { type: 'new', name: 'Voice' } },
    })
    // 27 frames for 0.9 s of speech, 30 for the shot and 12 for 0.4 s of speech make 69.
    expect(receipt).toMatchObject({ status: 'success', data: { atFrame: 200, durationFrames: 69 } })
    expect(run.asked[0]!.details.slice(0, 2)).toEqual([
      '“three four” from talk.mp4, 1.00–1.90 s',
      'shots.mp4, 1.00–2.00 s',
    ])
    const [video, audio] = ['video', 'audio'].map((type) =>
      ItemsStore.getState().items.filter((item) => item.type === type && item.from >= 200),
    )
    const placed = (items: readonly TimelineItem[]) =>
      items.map(({ from, durationInFrames, sourceStart }) => [from, durationInFrames, sourceStart])
    // Each start is the previous start plus its length: 200 + 27 = 227, and 227 + 30 = 257. The
    // source starts are frames too, so “three” at 1.0 s gives 30.
    expect(placed(video!)).toEqual([
      [200, 27, 30],
      [227, 30, 30],
      [257, 12, 0],
    ])
    expect(placed(audio!)).toEqual(placed(video!))
    // The scale of 2 and the volume of -6 come from the voice and sound clips; the shot between
    // them takes on neither.
    expect(video!.map(({ transform }) => transform)).toMatchObject([{ scale: 2 }, {}, { scale: 2 }])
    expect(audio!.map(({ volume }) => volume)).toEqual([-6, undefined, -6])
    const groups = video!.map(({ linkedGroupId }) => linkedGroupId)
    expect(audio!.map(({ linkedGroupId }) => linkedGroupId)).toEqual(groups)
    // Three new groups and the old one make four: each new pair is linked within itself, and none
    // joins the clips the speech came from.
    expect(new Set([...groups, 'pair']).size).toBe(4)
    // One step takes back all six clips together with their tracks.
    stepEditorHistory('undo')
    expect(ItemsStore.getState().items).toHaveLength(3)
  })

  it('takes words by their sound, with the picture that is linked to it', async () => {
    const receipt = await assemble({
      mode: 'append',
      segments: [await spoken(1, 1, 'sound')],
      target: { type: 'new', name: 'Cut' },
      audio: { mode: 'linked', target: { type: 'new', name: 'Voice' } },
    })
    expect(receipt.status).toBe('success')
    const added = ItemsStore.getState().items.filter(({ from }) => from >= 200)
    // The segment names the sound clip, yet the picture comes along with the scale of the voice
    // clip it is linked to.
    expect(added).toMatchObject([
      { type: 'video', transform: { scale: 2 } },
      { type: 'audio', volume: -6 },
    ])
  })

  it('shows a photo among the shots for as long as its range', async () => {
    const receipt = await assemble({
      mode: 'append',
      segments: [shot(1, 2), photo(1.5), shot(3, 4)],
      target: { type: 'new', name: 'Cut' },
      audio: { mode: 'linked', target: { type: 'new', name: 'Sound' } },
    })
    expect(receipt.status).toBe('success')
    const added = ItemsStore.getState().items.filter(({ from, type }) => from >= 200 && type !== 'audio')
    // 1.5 s at 30 frames a second are 45 frames, so the photo fills 230 to 275 and the next shot
    // follows at once.
    expect(added).toMatchObject([
      { type: 'video', from: 200 },
      { type: 'image', from: 230, durationInFrames: 45 },
      { type: 'video', from: 275 },
    ])
  })

  it('links the sound of the videos that have one', async () => {
    // Coming first, the silent video leaves the new sound track to be made by the second segment;
    // coming third, it must not make the fourth lose that track.
    const silent = { ...shot(0, 1), assetId: 'screen' }
    const receipt = await assemble({
      mode: 'append',
      segments: [silent, shot(1, 2), silent, shot(3, 4)],
      target: { type: 'new', name: 'Cut' },
      audio: { mode: 'linked', target: { type: 'new', name: 'Sound' } },
    })
    expect(receipt.status).toBe('success')
    const added = ItemsStore.getState().items.filter(({ from }) => from >= 200)
    expect(added.filter(({ type }) => type === 'video').map(({ from }) => from)).toEqual([200, 230, 260, 290])
    const sounds = added.filter(({ type }) => type === 'audio')
    // The sounds keep to their own pictures at 230 and 290, with a gap on their track where the
    // silent video at 260 plays.
    expect(sounds.map(({ from }) => from)).toEqual([230, 290])
    expect(new Set(sounds.map(({ trackId }) => trackId)).size).toBe(1)
  })

  it('cuts into what lies there, and tells of the pieces', async () => {
    const segments = [shot(0, 1), shot(5, 6)]
    const args = { segments, audio: { mode: 'none' }, target: onto('V2'), atFrame: 120 }
    const { data } = await assemble({ mode: 'overwrite', ...args })
    // Two shots of 30 frames cover 120 to 180, which leaves the logo its first 20 and its last 20
    // frames.
    expect(spansOnTrack('V2')).toEqual([
      [100, 120],
      [120, 150],
      [150, 180],
      [180, 200],
    ])
    // Both remaining pieces name the clip they were cut from.
    expect(data).toMatchObject({ segments: [{ originalItemId: 'logo' }, { originalItemId: 'logo' }] })
    stepEditorHistory('undo')
    expect((await assemble({ mode: 'insert', ...args, atFrame: 100 })).status).toBe('success')
    // Inserted at its start, the same 60 frames push the whole logo from 100 to 160 instead of
    // cutting it.
    expect(spansOnTrack('V2').at(-1)).toEqual([160, 260])
  })

  it('ends shots on the beats of the fitted music', async () => {
    const cut = (cutOn: string) =>
      assemble({
        mode: 'overwrite',
        atFrame: 0,
        segments: [shot(0, 1), shot(2, 3), shot(9, 9.5)],
        cutOn,
        target: onto('V3'),
        audio: { mode: 'none' },
      })
    // No music is on the timeline yet, so there is no frame to cut on.
    expect((await cut('beats')).summary).toContain('No beats of the music are marked')
    ItemsStore.getState()._addItems([makeClip('music', 'A2', 0, 300)])
    // Beats fall on 0, 14, 28 and so on up to 266, and every fourth one opens a bar: 0, 56, 112,
    // 168, 224.
    for (let beat = 0; beat < 20; beat++) {
      addMarker(beat * 14, undefined, beat % 4 === 0 ? `Bar ${beat / 4 + 1}` : undefined, { clipId: 'music' })
    }
    expect((await cut('beats')).status).toBe('success')
    // The planned ends 30, 58 and 71 each move to the nearest beat: 28, 56 and 70. Each shot
    // starts from the moved end of the one before.
    expect(spansOnTrack('V3')).toEqual([
      [0, 28],
      [28, 56],
      [56, 70],
    ])
    expect(clipsOn('V3')[0]).toMatchObject({ sourceStart: 0, sourceEnd: 28 })
    stepEditorHistory('undo')
    // The first two shots stretch to the bars at 56 and 112. The third has 30 frames of source
    // left from 9 s on, too few to reach the bar at 168.
    expect((await cut('bars')).summary).toContain('The segment at frame 112 reaches no marked frame')
    // Past the last beat at 266 the one cut left is the end of the music at 300, so 27 frames grow
    // to 30, for a video and for a photo alike.
    const last = { atFrame: 270, target: onto('V3'), audio: { mode: 'none' } }
    for (const segment of [shot(0, 0.9), photo(0.9)]) {
      await assemble({ mode: 'overwrite', ...last, segments: [segment], cutOn: 'beats' })
      expect(spansOnTrack('V3').at(-1)).toEqual([270, 300])
    }
  })

  it.each<[string, object, string]>([
    ['a moving picture', { voice: { motionLayers: [{ id: 'drift' }] } }, '“voice” is animated'],
    ['sound out of step', { sound: { sourceStart: 9 } }, 'out of step'],
    ['other sound on the picture', { voice: { audioSrc: 'blob:dub' } }, 'replacement audio'],
  ])('refuses speech with %s', async (_, patches, reason) => {
    const segments = [await spoken(0)]
    for (const [id, patch] of Object.entries(patches)) ItemsStore.getState()._updateItem(id, patch)
    // Read again after the patch. These values win in the spread below, so the request carries the
    // version and entries of the clip as it now stands.
    const fresh = await spoken(0)
    const receipt = await assemble({
      mode: 'append',
      target: onto('V3'),
      audio: { mode: 'none' },
      segments: [{ ...segments[0], ...fresh }],
    })
    expect(receipt.summary).toContain(reason)
  })

  it('refuses a second version of the same words as stale', async () => {
    // Both words come from the same clip, but the second claims another version, and the answer is
    // a stale status rather than a guess at which one holds.
    const [first, second] = [await spoken(0), { ...(await spoken(1)), transcriptVersion: 'a'.repeat(64) }]
    const args = { mode: 'append', target: onto('V3'), audio: { mode: 'none' } }
    const { status, summary } = await assemble({ ...args, segments: [first, second] })
    expect([status, summary]).toEqual([
      'stale',
      'Speech segments from the same window must use the same transcript version.',
    ])
  })
})

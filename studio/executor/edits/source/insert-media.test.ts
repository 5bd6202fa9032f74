/*
 * Drives insert_media through a test run and checks the resulting spans, the linked sound, undo
 * and the refusals. Each test starts from the same timeline: a linked pair on V1 and A1 over
 * frames 0–100, a clip on V1 over 100–200, and a locked track V2. The expected numbers all follow
 * from these spans.
 */
import { beforeEach, expect, it } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * The film's 24 frames a second differ from the timeline's 30, so a mix-up of source and timeline
 * frames shows in the numbers. The picture has neither length nor rate.
 */
const MEDIA = {
  film: { id: 'film', fileName: 'film.mp4', mimeType: 'video/mp4', duration: 10, fps: 24, audioCodec: 'aac' },
  picture: { id: 'picture', fileName: 'picture.png', mimeType: 'image/png', duration: 0, fps: 0 },
}

beforeEach(() => {
  openEditor()
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false, mediaById: MEDIA as never })
  for (const id of Object.keys(MEDIA)) setServedMediaUrl(id, `http://127.0.0.1/${id}`)
  fillTimeline({
    items: [
      makeClip('a', 'V1', 0, 100, { linkedGroupId: 'pair' }),
      makeClip('sound', 'A1', 0, 100, { linkedGroupId: 'pair' }),
      makeClip('b', 'V1', 100, 200),
    ],
    tracks: { V2: { locked: true } },
  })
})

const V1 = { type: 'existing', trackId: 'V1' }
const A1 = { type: 'existing', trackId: 'A1' }
const seconds = (startSeconds: number, endSeconds: number) => ({ sourceRange: { startSeconds, endSeconds } })
/**
 * The fields are spread last, so a test can replace the default target V1.
 */
const insert = (assetId: string, fields: object) =>
  startRun().call('insert_media', { assetId, target: V1, ...fields })

it('inserts a video with its sound into a linked pair, which both give way', async () => {
  const audio = { mode: 'linked', target: A1 }
  const receipt = await insert('film', { mode: 'insert', atFrame: 50, ...seconds(1, 2), audio })
  expect(receipt).toMatchObject({
    status: 'success',
    data: { splitIds: [{}, {}].map(() => expect.any(String)) },
  })
  // One second of film takes 30 timeline frames. The pair is split at 50, the film fills 50–80,
  // the right halves move to 80–130, and clip b moves from 100–200 to 130–230.
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([
    [
      [0, 50],
      [50, 80],
      [80, 130],
      [130, 230],
    ],
    [
      [0, 50],
      [50, 80],
      [80, 130],
    ],
  ])
  const added = ItemsStore.getState().items.filter(({ mediaId }) => mediaId === 'film')
  // Source bounds count in the film's own frames: seconds 1 to 2 at 24 frames a second are 24 to
  // 48.
  expect(added).toMatchObject([{ sourceStart: 24, sourceEnd: 48 }, { type: 'audio' }])
  // A single undo must take back the split, the shift and both new clips.
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toHaveLength(3)
})

it('tells which other tracks an insertion cut', async () => {
  const fields = { atFrame: 50, ...seconds(1, 2), audio: { mode: 'none' } }
  // The second call overwrites 50–80, the span that the first one filled. Its summary stays plain
  // because only the mode insert reports cuts on other tracks.
  expect((await insert('film', { mode: 'insert', ...fields })).summary).toContain('Also cut: “A1”.')
  expect((await insert('film', { mode: 'overwrite', ...fields })).summary).not.toContain('Also cut')
})

it('overwrites what lies in the span and appends behind the last clip', async () => {
  await insert('picture', { mode: 'overwrite', atFrame: 150, durationFrames: 100 })
  await insert('film', { mode: 'append', ...seconds(0, 1), audio: { mode: 'none' } })
  // Clip b is cut at 150, the picture takes 150–250, and the appended second of film follows at
  // 250–280. The untouched clip a is sliced off.
  expect(spansOnTrack('V1').slice(1)).toEqual([
    [100, 150],
    [150, 250],
    [250, 280],
  ])
  expect(ItemsStore.getState().items.at(-1)).toMatchObject({ embeddedAudioMuted: true })
})

it('appends a picture on a new track to the pictures, however long the music plays', async () => {
  ItemsStore.getState()._addItems([makeClip('music', 'A2', 0, 900)])
  const target = { type: 'new' }
  await insert('picture', { mode: 'append', durationFrames: 10, target })
  // The new track has no clips to follow, so the start is the end of the last picture, clip b at
  // 200, and not the music's end at 900.
  expect(ItemsStore.getState().items.at(-1)).toMatchObject({ from: 200 })
})

// Each row gives a name, an asset, the fields and a part of the expected message. In the first
// row, 0.01 s at 24 frames a second is 0.24 frames, so both bounds round to 0.
it.each<[string, string, object, string]>([
  [
    'less than a frame',
    'film',
    { ...seconds(0, 0.01), audio: { mode: 'none' } },
    'less than one native frame',
  ],
  ['sound that nobody decided on', 'film', seconds(0, 1), 'This video has audio.'],
  ['more than there is', 'film', { ...seconds(9, 11), audio: { mode: 'none' } }, 'within the recorded asset'],
  ['a picture without a length', 'picture', {}, 'Images require durationFrames'],
  [
    'a locked track',
    'picture',
    { durationFrames: 9, target: { type: 'existing', trackId: 'V2' } },
    'Choose an unlocked video track, or a new one.',
  ],
  [
    'half of a linked pair',
    'picture',
    { mode: 'overwrite', atFrame: 20, durationFrames: 9 },
    'linked with one on another track',
  ],
])('refuses %s', async (_, assetId, fields, message) => {
  // The fields come after the mode, so the row about the linked pair can overwrite at frame 20
  // instead of appending.
  const receipt = await insert(assetId, { mode: 'append', ...fields })
  expect(receipt).toMatchObject({ status: 'invalid', summary: expect.stringContaining(message) })
})

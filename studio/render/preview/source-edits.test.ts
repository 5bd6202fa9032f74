/*
 * Checks insert and overwrite edits by running them on the document stores and reading the stores
 * back. Every test starts from a picture clip on V1 and a sound clip on A1, both covering frames 0
 * to 100, with frames 30 to 50 of a film marked and the playhead at 40. Tests that need other
 * tracks or an unusable range change that state first. The tests also cover which tracks footage
 * lands on and where the playhead is left.
 */
import { beforeEach, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openTestProject } from './open-project-fixture'
import { insertEdit, overwriteEdit, sourceEditTargets } from './source-edits'
import { SourceMonitorStore } from './source-monitor-store'

const film = {
  id: 'film',
  fileName: 'film.mp4',
  mimeType: 'video/mp4',
  duration: 10,
  fps: 30,
  audioCodec: 'aac',
}

beforeEach(() => {
  openTestProject(
    { width: 640, height: 360 },
    { items: [makeClip('old', 'V1', 0, 100), makeClip('song', 'A1', 0, 100)] },
  )
  MediaLibraryStore.setState({ mediaById: { film: { ...film, width: 640, height: 360 } as MediaMetadata } })
  // The medium is set first, because switching to another one clears both points.
  const { setMediaId, setInPoint, setOutPoint } = SourceMonitorStore.getState()
  setMediaId('film')
  setInPoint(30)
  setOutPoint(50)
  PlaybackStore.getState().setCurrentFrame(40)
})

// The marked range is 20 frames long. Insert cuts the old clip at 40 and moves its remaining 60
// frames to 60–120; overwrite drops its frames 40–60, so the rest stays at 60–100.
it.each([
  [
    'insert',
    insertEdit,
    [
      [0, 40],
      [40, 60],
      [60, 120],
    ],
  ],
  [
    'overwrite',
    overwriteEdit,
    [
      [0, 40],
      [40, 60],
      [60, 100],
    ],
  ],
])('%s puts the marked range at the playhead, picture and sound, as one step', (_, edit, spans) => {
  edit()
  expect([spansOnTrack('V1'), spansOnTrack('A1')]).toEqual([spans, spans])
  const placed = ItemsStore.getState().items.filter(({ mediaId }) => mediaId === 'film')
  expect(placed.map(({ type, sourceStart, sourceEnd }) => [type, sourceStart, sourceEnd])).toEqual([
    ['video', 30, 50],
    ['audio', 30, 50],
  ])
  // Cutting, moving and placing on two tracks must be undone together.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it.each([
  ['the main track below a logo', { logo: 'V3', shot: 'V1' }, null, 'V1 + A1'],
  ['not the track of the logo that was clicked', { logo: 'V3', shot: 'V1' }, 'V3', 'V1 + A1'],
  ['an empty track that was chosen', { shot: 'V1' }, 'V2', 'V2 + A1'],
  ['the lowest of empty tracks', {}, null, 'V1 + A1'],
])('footage goes to %s', (_, layers, activeTrackId, target) => {
  const items = Object.entries(layers).map(([id, trackId]) =>
    makeClip(id, trackId, 0, 100, { type: id === 'logo' ? 'image' : 'video' }),
  )
  fillTimeline({ items, tracks: { V3: {}, V2: {}, V1: {}, A1: {} } })
  SelectionStore.getState().setActiveTrack(activeTrackId)
  expect(sourceEditTargets(MediaLibraryStore.getState().mediaById.film!)).toBe(target)
})

it('a second insert follows the first', () => {
  insertEdit()
  insertEdit()
  const placed = ItemsStore.getState().items.filter(({ mediaId }) => mediaId === 'film')
  // The first insert leaves the playhead at 40 + 20 = 60, where the second one starts. Each start
  // appears twice, for picture and sound.
  expect(placed.map(({ from }) => from)).toEqual([40, 40, 60, 60])
})

it('does nothing without a medium or with an empty range', () => {
  // The out point is exclusive, so 30 to 30 holds no frame.
  SourceMonitorStore.getState().setOutPoint(30)
  insertEdit()
  SourceMonitorStore.getState().setMediaId(null)
  overwriteEdit()
  expect(spansOnTrack('V1')).toEqual([[0, 100]])
})

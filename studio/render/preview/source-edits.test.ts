import { beforeEach, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openTestProject } from './open-project-fixture'
import { insertEdit, overwriteEdit } from './source-edits'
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
  const { setMediaId, setInPoint, setOutPoint } = SourceMonitorStore.getState()
  setMediaId('film')
  setInPoint(30)
  setOutPoint(50)
  PlaybackStore.getState().setCurrentFrame(40)
})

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
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
})

it('does nothing without a medium or with an empty range', () => {
  SourceMonitorStore.getState().setOutPoint(30)
  insertEdit()
  SourceMonitorStore.getState().setMediaId(null)
  overwriteEdit()
  expect(spansOnTrack('V1')).toEqual([[0, 100]])
})

/*
 * Runs the hotkey handlers directly, without key events, and reads the outcome from the stores.
 * The clips overlap from 50 to 100 on two tracks, which shows whether a command takes one clip or
 * both.
 */
import { beforeEach, expect, it } from 'vitest'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { inOutHotkeys, markerHotkeys, timelineToolHotkeys } from './timeline-keys'

beforeEach(() => {
  fillTimeline({ items: [makeClip('A', 'V1', 0, 100), makeClip('B', 'V2', 50, 150)] })
  SelectionStore.getState().setActiveTool('select')
  // Takes the pointer off the timeline; a frame left over from another test would decide where
  // cuts go.
  PlaybackStore.getState().setPreviewFrame(null)
})

it('toggles a tool back to the selection', () => {
  timelineToolHotkeys.RAZOR_TOOL?.run()
  expect(SelectionStore.getState().activeTool).toBe('razor')
  timelineToolHotkeys.RAZOR_TOOL?.run()
  expect(SelectionStore.getState().activeTool).toBe('select')
  expect(timelineToolHotkeys.SLIP_TOOL?.enabled).toBe(false)
})

it('cuts the clip under the pointer, not at its edge', () => {
  // Frame 50 is where B starts, so there is nothing to cut. As the pointer is on the timeline, the
  // playhead does not stand in either.
  PlaybackStore.getState().setPreviewFrame(50, 'B')
  timelineToolHotkeys.SPLIT_AT_CURSOR?.run()
  expect(spansOnTrack('V2')).toHaveLength(1)
  PlaybackStore.getState().setPreviewFrame(80, 'B')
  timelineToolHotkeys.SPLIT_AT_CURSOR?.run()
  expect(spansOnTrack('V2')).toEqual([
    [50, 80],
    [80, 150],
  ])
  // A also runs across frame 80 but is not under the pointer.
  expect(spansOnTrack('V1')).toHaveLength(1)
})

it('cuts at the playhead while the pointer is elsewhere, of selected clips those alone', () => {
  const pieces = () => ['V1', 'V2'].map((id) => spansOnTrack(id).length)
  PlaybackStore.getState().setCurrentFrame(70)
  timelineToolHotkeys.SPLIT_AT_CURSOR?.run()
  expect(pieces()).toEqual([2, 2])
  // At 60 both tracks have a piece to cut, A's and B's first ones. Only V2 gains a piece, so the
  // left part of B must have kept its id through the first cut.
  PlaybackStore.getState().setCurrentFrame(60)
  SelectionStore.getState().selectItems(['B'])
  timelineToolHotkeys.SPLIT_AT_CURSOR?.run()
  expect(pieces()).toEqual([2, 3])
})

it('adds markers at the playhead, on the front-most or the selected clip, and steps through them', () => {
  // Both clips lie under the playhead at 60: without a selection A on V1 is taken, with B selected
  // it is B.
  PlaybackStore.getState().setCurrentFrame(60)
  markerHotkeys.ADD_CLIP_MARKER?.run()
  SelectionStore.getState().selectItems(['B'])
  markerHotkeys.ADD_CLIP_MARKER?.run()
  PlaybackStore.getState().setCurrentFrame(20)
  markerHotkeys.ADD_MARKER?.run()
  expect(MarkersStore.getState().markers.map(({ frame, clipId }) => [frame, clipId])).toEqual([
    [60, 'A'],
    [60, 'B'],
    [20, undefined],
  ])
  // The markers are stored as they were added, with 20 last, so stepping from 20 to 60 and back
  // relies on goToMarker sorting them.
  markerHotkeys.NEXT_MARKER?.run()
  expect(PlaybackStore.getState().currentFrame).toBe(60)
  markerHotkeys.PREVIOUS_MARKER?.run()
  expect(PlaybackStore.getState().currentFrame).toBe(20)
  // Stepping also selects the marker it reaches, so this removes the one at 20.
  markerHotkeys.REMOVE_MARKER?.run()
  expect(MarkersStore.getState().markers).toHaveLength(2)
  expect(SelectionStore.getState().selectedMarkerId).toBeNull()
})

it('sets the points at the playhead or under the pointer', () => {
  PlaybackStore.getState().setCurrentFrame(10)
  inOutHotkeys.MARK_IN?.run()
  // The pointer is at 90 while the playhead stays at 10, so the two points show which of them each
  // command reads.
  PlaybackStore.getState().setPreviewFrame(90)
  inOutHotkeys.MARK_OUT_AT_POINTER?.run()
  expect(MarkersStore.getState()).toMatchObject({ inPoint: 10, outPoint: 90 })
})

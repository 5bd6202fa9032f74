/*
 * Binds hotkey commands to actions on the timeline: choosing tools, cutting, stepping through
 * markers and setting the in and out points. The tables are built once at load, but their handlers
 * read the stores only when they run, so they act on the present selection, playhead and pointer.
 * Commands at the pointer go through pointerFrame, the others use the playhead.
 */
import { type HotkeyCommand, KEYLESS_COMMANDS } from '@/base/hotkeys'
import { ItemsStore } from '@/document/core/items-store'
import {
  addMarker,
  clearInOutPoints,
  removeMarker,
  setInPoint,
  setOutPoint,
} from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore, type TimelineTool } from '@/document/core/selection-store'
import type { Marker } from '@/document/records'
import { runsAcross } from '../clips/cuts'
import { splitAtPlayhead, splitItemByHand } from '../clips/split'
import { clipsAtPlayhead } from './clip-at-playhead'

/**
 * Each table holds just some of the commands, so a lookup may give undefined.
 */
type HotkeyHandlers = Partial<Record<HotkeyCommand, { run(): void; enabled?: boolean }>>

/**
 * The enabled values of slip and slide are worked out once at load; a later change to
 * KEYLESS_COMMANDS would not reach them.
 */
export const timelineToolHotkeys: HotkeyHandlers = {
  SELECTION_TOOL: { run: () => SelectionStore.getState().setActiveTool('select') },
  TRIM_EDIT_TOOL: { run: () => toggleTool('trim-edit') },
  RAZOR_TOOL: { run: () => toggleTool('razor') },
  RATE_STRETCH_TOOL: { run: () => toggleTool('rate-stretch') },
  SLIP_TOOL: { run: () => toggleTool('slip'), enabled: !KEYLESS_COMMANDS.has('SLIP_TOOL') },
  SLIDE_TOOL: { run: () => toggleTool('slide'), enabled: !KEYLESS_COMMANDS.has('SLIDE_TOOL') },
  SPLIT_AT_CURSOR: { run: splitUnderPointer },
}

/**
 * With no clip at the playhead ADD_CLIP_MARKER passes undefined and so does the same as
 * ADD_MARKER.
 */
export const markerHotkeys: HotkeyHandlers = {
  ADD_MARKER: { run: () => addSelectedMarker() },
  ADD_CLIP_MARKER: { run: () => addSelectedMarker(clipsAtPlayhead()[0]?.id) },
  REMOVE_MARKER: { run: removeSelectedMarker },
  PREVIOUS_MARKER: {
    // Strictly before: a marker at the playhead is passed over, or a second press would stay on
    // it. This relies on the sorted list from goToMarker.
    run: () => goToMarker((markers, frame) => markers.findLast((marker) => marker.frame < frame)),
  },
  NEXT_MARKER: {
    run: () => goToMarker((markers, frame) => markers.find((marker) => marker.frame > frame)),
  },
}

export const inOutHotkeys: HotkeyHandlers = {
  MARK_IN: { run: () => setInPoint(PlaybackStore.getState().currentFrame) },
  MARK_OUT: { run: () => setOutPoint(PlaybackStore.getState().currentFrame) },
  MARK_IN_AT_POINTER: { run: () => setInPoint(pointerFrame()) },
  MARK_OUT_AT_POINTER: { run: () => setOutPoint(pointerFrame()) },
  CLEAR_IN_OUT: { run: clearInOutPoints },
}

function toggleTool(tool: TimelineTool): void {
  const { activeTool, setActiveTool } = SelectionStore.getState()
  // Choosing the active tool again returns to select.
  setActiveTool(activeTool === tool ? 'select' : tool)
}

/** With the pointer elsewhere the cut goes to the playhead. */
function splitUnderPointer(): void {
  const { previewItemId, previewFrame } = PlaybackStore.getState()
  const item = ItemsStore.getState().itemById.get(previewItemId ?? '')
  const frame = pointerFrame()
  // There are three outcomes: a clip that runs across the frame is cut alone; with no pointer
  // frame the cut goes to splitAtPlayhead; and with the pointer over an empty place or a clip's
  // edge nothing happens.
  if (item && runsAcross(item, frame)) splitItemByHand(item.id, frame)
  else if (previewFrame === null) splitAtPlayhead()
}

/** The playhead stands in while the pointer is elsewhere. */
function pointerFrame(): number {
  const { previewFrame, currentFrame } = PlaybackStore.getState()
  // Only null falls back to the playhead; a pointer at frame 0 counts.
  return previewFrame ?? currentFrame
}

function addSelectedMarker(clipId?: string): void {
  const id = addMarker(PlaybackStore.getState().currentFrame, undefined, undefined, { clipId })
  // The new marker becomes the selected one, so REMOVE_MARKER right after it takes it away again.
  SelectionStore.getState().selectMarker(id)
}

function removeSelectedMarker(): void {
  const { selectedMarkerId } = SelectionStore.getState()
  if (selectedMarkerId) removeMarker(selectedMarkerId)
}

function goToMarker(choose: (markers: readonly Marker[], frame: number) => Marker | undefined): void {
  const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
  // The store's list need not be in order of time, and both choosers rely on that order. toSorted
  // leaves the store's list as it is.
  const markers = MarkersStore.getState().markers.toSorted((a, b) => a.frame - b.frame)
  const marker = choose(markers, currentFrame)
  // Past the last or before the first marker the playhead and the selection stay as they are.
  if (!marker) return
  setCurrentFrame(marker.frame)
  SelectionStore.getState().selectMarker(marker.id)
}

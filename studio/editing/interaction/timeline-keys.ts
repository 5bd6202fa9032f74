import type { HotkeyCommand } from '@/base/hotkeys'
import { itemEnd } from '@/document/core/item-rules'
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
import { SelectionStore } from '@/document/core/selection-store'
import type { Marker, TimelineItem } from '@/document/records'
import { runsAcross } from '../clips/cuts'
import { splitItem } from '../clips/split'
import type { EditTool } from '../records'

type HotkeyHandlers = Partial<Record<HotkeyCommand, { run(): void; enabled?: boolean }>>

export const timelineToolHotkeys: HotkeyHandlers = {
  SELECTION_TOOL: { run: () => SelectionStore.getState().setActiveTool('select') },
  TRIM_EDIT_TOOL: { run: () => toggleTool('trim-edit') },
  RAZOR_TOOL: { run: () => toggleTool('razor') },
  RATE_STRETCH_TOOL: { run: () => toggleTool('rate-stretch') },
  SLIP_TOOL: { run: () => toggleTool('slip'), enabled: false },
  SLIDE_TOOL: { run: () => toggleTool('slide'), enabled: false },
  SPLIT_AT_CURSOR: { run: splitUnderPointer },
}

export const markerHotkeys: HotkeyHandlers = {
  ADD_MARKER: { run: () => addSelectedMarker() },
  ADD_CLIP_MARKER: { run: () => addSelectedMarker(clipAtPlayhead()?.id) },
  REMOVE_MARKER: { run: removeSelectedMarker },
  PREVIOUS_MARKER: {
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

function toggleTool(tool: EditTool): void {
  const { activeTool, setActiveTool } = SelectionStore.getState()
  setActiveTool(activeTool === tool ? 'select' : tool)
}

function splitUnderPointer(): void {
  const item = ItemsStore.getState().itemById.get(PlaybackStore.getState().previewItemId ?? '')
  const frame = pointerFrame()
  if (item && runsAcross(item, frame)) splitItem(item.id, frame)
}

/** The playhead stands in while the pointer is elsewhere. */
function pointerFrame(): number {
  const { previewFrame, currentFrame } = PlaybackStore.getState()
  return previewFrame ?? currentFrame
}

function addSelectedMarker(clipId?: string): void {
  const id = addMarker(PlaybackStore.getState().currentFrame, undefined, undefined, { clipId })
  SelectionStore.getState().selectMarker(id)
}

/** A selected clip before others, then the one that shows in front. */
function clipAtPlayhead(): TimelineItem | undefined {
  const { items, tracks } = ItemsStore.getState()
  const { selectedItemIdSet } = SelectionStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  const orderOf = new Map(tracks.map((track) => [track.id, track.order]))
  const rank = (item: TimelineItem) =>
    selectedItemIdSet.has(item.id) ? Number.NEGATIVE_INFINITY : (orderOf.get(item.trackId) ?? 0)
  return items
    .filter((item) => item.from <= currentFrame && currentFrame < itemEnd(item))
    .reduce<TimelineItem | undefined>(
      (front, item) => (front && rank(front) <= rank(item) ? front : item),
      undefined,
    )
}

function removeSelectedMarker(): void {
  const { selectedMarkerId, selectMarker } = SelectionStore.getState()
  if (!selectedMarkerId) return
  removeMarker(selectedMarkerId)
  selectMarker(null)
}

function goToMarker(choose: (markers: readonly Marker[], frame: number) => Marker | undefined): void {
  const { currentFrame, setCurrentFrame } = PlaybackStore.getState()
  const markers = MarkersStore.getState().markers.toSorted((a, b) => a.frame - b.frame)
  const marker = choose(markers, currentFrame)
  if (!marker) return
  setCurrentFrame(marker.frame)
  SelectionStore.getState().selectMarker(marker.id)
}

/*
 * Answers the tools that list what the open timeline holds: its tracks, markers, clips and spoken
 * words. The first three read the document stores, put the entries in order or filter them, take
 * one page and shape its rows for the reply. The transcript search has no pages and works with a
 * fixed limit instead. Every reply carries the revision from the handler's context, and nothing
 * here writes to a store.
 */
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { foldText } from '@/base/names'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import { resolveTracks, trackKindOf } from '@/document/core/tracks'
import type { Marker, MarkerTrigger, TimelineItem, Track } from '@/document/records'
import { searchTimelineTranscripts } from '@/text/speech/search'
import { summarizeClip } from '../core/edit-transaction'
import type { HandlerContext, ToolResult } from '../records'
import { pageOf } from './list-page'

const MAX_TRACK_NAME = 150
const MAX_LABEL = 300
const MAX_NOTE = 600
const MAX_SNIPPET = 1000
/**
 * Given to the search as its limit. The reply has no total or next offset, so a full list of 12
 * may not be all that there is.
 */
const MAX_SPOKEN_MATCHES = 12

const MARKERS_NOTE =
  'Markers sit at absolute timeline frames; a clip marker (clipId) rides on its clip. Triggers move with their marker. No seek, save or export.'

export async function listTracks(
  { args }: ToolCall<'list_tracks'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const { tracks, items } = ItemsStore.getState()
  // Looked up by id so that each row can show a track's own switches beside those that
  // resolveTracks gives it. A track without a resolved entry shows its own state twice.
  const effective = new Map(resolveTracks(tracks).map((track) => [track.id, track]))
  // `toSorted` makes a new array; sorting in place would reorder the store's own state.
  const inOrder = tracks.toSorted((a, b) => a.order - b.order)
  const { page, total, nextOffset } = pageOf(inOrder, args)
  // Absent settings become explicit values: `syncLock` is on unless it is false, and a missing
  // volume reads as 0 dB. A group has no kind of its own, so it gives null. `clipCount` counts
  // only items directly on the track, not those on a group's children.
  const rows = page.map((track) => ({
    id: track.id,
    name: cutText(track.name, MAX_TRACK_NAME),
    order: track.order,
    kind: track.isGroup ? null : trackKindOf(track, items),
    isGroup: track.isGroup === true,
    parentTrackId: track.parentTrackId ?? null,
    local: trackState(track),
    effective: trackState(effective.get(track.id) ?? track),
    syncLock: track.syncLock !== false,
    volumeDb: track.volume ?? 0,
    clipCount: items.filter(({ trackId }) => trackId === track.id).length,
  }))
  return {
    summary: `Read ${rows.length} of ${total} timeline tracks.`,
    data: { revision, tracks: rows, total, nextOffset },
  }
}

export async function listMarkers(
  { args }: ToolCall<'list_markers'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const { markers, inPoint, outPoint } = MarkersStore.getState()
  // Markers on the same frame are ordered by id, so their order doesn't shift between one page and
  // the next.
  const inOrder = markers.toSorted((a, b) => a.frame - b.frame || a.id.localeCompare(b.id))
  const { page, total, nextOffset } = pageOf(inOrder, args)
  return {
    summary: `Read ${page.length} of ${total} timeline markers.`,
    data: {
      revision,
      fps: useTimelineStore.getState().fps,
      markers: page.map(describeMarker),
      total,
      nextOffset,
      range: { inPoint, outPoint },
      maxFrame: activeTimelineEnd(),
      outPointExclusive: true,
      note: MARKERS_NOTE,
    },
  }
}

export async function listClips(
  { args: { query, assetId, ...request } }: ToolCall<'list_clips'>,
  { revision }: HandlerContext,
): Promise<ToolResult> {
  const wanted = foldText(query ?? '')
  // The type stands in only when there is no label: an unlabelled shape is found by "shape", one
  // labelled "Intro" isn't. Text items are also found by their words.
  const namesOf = (item: TimelineItem) => [item.label || item.type, item.type === 'text' ? item.text : '']
  // Both conditions must hold. Names and query go through the same folding, so they are compared
  // in the same form, and a part of a name is enough.
  const found = ItemsStore.getState().items.filter(
    (item) =>
      (assetId === undefined || item.mediaId === assetId) &&
      namesOf(item).some((name) => foldText(name).includes(wanted)),
  )
  // The total counts all matches, not just those on the page, and clips keep the order of the
  // store.
  const { page, total, nextOffset } = pageOf(found, request)
  return {
    summary: `Found ${total} matching clips.`,
    data: {
      revision,
      fps: useTimelineStore.getState().fps,
      total,
      clips: page.map(summarizeClip),
      nextOffset,
    },
  }
}

/** Only in the transcripts that there are. */
export async function searchTranscript(
  { args: { query } }: ToolCall<'search_transcript'>,
  { revision, signal }: HandlerContext,
): Promise<ToolResult> {
  const hits = await searchTimelineTranscripts(query, MAX_SPOKEN_MATCHES, signal)
  const matches = hits.map(({ itemId, startFrame, text }) => ({
    itemId,
    frame: startFrame,
    snippet: cutText(text, MAX_SNIPPET),
  }))
  // The wording stays careful because a clip without a transcript can't give a match, so an empty
  // list doesn't prove that the words aren't spoken.
  return {
    summary:
      matches.length > 0 ? `Found ${matches.length} spoken matches.` : 'No match in available transcripts.',
    data: { revision, matches },
  }
}

function trackState({ locked, muted, visible, solo }: Track) {
  return { locked, muted, visible, solo }
}

function describeMarker({ id, frame, color, label, durationInFrames, note, clipId, triggers }: Marker) {
  // `label` is always present, if need be as an empty text. The other optional fields are left out
  // when empty, and so is a duration of 0.
  return {
    id,
    frame,
    color,
    label: cutText(label ?? '', MAX_LABEL),
    ...(durationInFrames && { durationFrames: durationInFrames }),
    ...(note && { note: cutText(note, MAX_NOTE) }),
    ...(clipId && { clipId }),
    ...(triggers?.length && { triggers: triggers.map(describeTrigger) }),
  }
}

function describeTrigger({ durationInFrames, ...trigger }: MarkerTrigger) {
  // Renames the duration as describeMarker does and passes the trigger's other fields on
  // unchanged.
  return { ...trigger, ...(durationInFrames && { durationFrames: durationInFrames }) }
}

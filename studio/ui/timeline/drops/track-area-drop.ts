/*
 * Turns drags over the tracks and the ruler into ghost boxes and, at the drop, into clips. While
 * dragging, each accepted event queues a preview, which snaps the frame, plans the drop and draws
 * one layer of boxes for each lane or zone. At the drop the payload is tried as a composition,
 * then as a template, then as media of the page, and last as files from outside. A class on the
 * body marks a drag as accepted; a drop without it is ignored. Since media may take long to
 * arrive, the open timeline is compared again after waiting.
 */
import { dataOf } from '@/base/known-elements'
import { createMoveQueue } from '@/base/pointer-drag'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { isTemplateItem } from '@/document/core/new-items'
import { isTrackLocked, openTimelineKey } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TrackKind } from '@/document/records'
import { type DroppedMedia, parseMediaItemsPayload, plannedDropGeometry } from '@/editing/clips/drop-planning'
import { type DropTarget, planDrop, toDropEntry } from '@/editing/clips/media-placement'
import { currentLibraryDrag } from '@/editing/interaction/library-drag'
import {
  currentMediaDragPayload,
  droppedMediaOf,
  type MediaDragPayload,
  setMediaDragPayload,
  UNKNOWN_LENGTH_SECONDS,
} from '@/editing/interaction/media-drag'
import { useTimelineSnapping as timelineSnapping } from '@/editing/interaction/snapping'
import { buildTrackSections } from '@/editing/interaction/timeline-indexes'
import { TRACK_CONTENT_LAYER, TRACK_ROW, TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import type { DropEntry } from '@/editing/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { frameToPixels, pixelsToFrame } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import { clipTakingDrop } from './clip-drop'
import { draggedComposition, planCompositionDrop } from './composition-drop'
import { reactToDrops } from './drop-area'
import { createDropGhostLayer, type DropGhost, type DropGhostLayer } from './drop-ghosts'
import { importDrop } from './file-drop'
import { dropMedia, placeDrop } from './media-drop'
import { planTemplateDrop, templateDropEntry, templateTarget } from './template-drop'

const DROPPED_ITEMS = 'timeline.drop.items'
/**
 * More than styling: the drop handler reads it to learn whether the last dragover was accepted.
 */
const BODY_CLASS = 'timeline-external-media-drag'
const NARROW_PX = 4

interface PendingDragOver {
  dropFrame: number
  target: DropTarget
  entries: readonly DropEntry[]
  hasExternalFiles: boolean
}

/** Takes media, compositions, new layers and files that are dragged over tracks and ruler. The answer ends it. */
export function attachTrackAreaDrop(area: HTMLElement): () => void {
  // One layer of boxes for each lane or zone that the current drag has touched.
  const layers = new Map<Element, DropGhostLayer>()
  const clearGhosts = () => {
    for (const layer of layers.values()) layer.clear()
    layers.clear()
  }
  // Snapping is asked for a length of 0, so only the start of what is dragged snaps, not its end.
  const { calculateSnap } = timelineSnapping({ start: 0, end: 0 }, [])
  const previews = createMoveQueue((pending: PendingDragOver) => {
    const { snappedFrame, snapTarget = null } = calculateSnap(pending.dropFrame, 0)
    SelectionStore.setState({ activeSnapTarget: snapTarget })
    showGhosts({ ...pending, dropFrame: snappedFrame }, layers)
  })
  // Ends the preview but leaves the boxes, because a drop still needs them. Only reset removes
  // both.
  const endDrag = () => {
    previews.cancel()
    SelectionStore.setState({ activeSnapTarget: null })
    document.body.classList.remove(BODY_CLASS)
  }
  const reset = () => {
    endDrag()
    clearGhosts()
  }

  const handleTimelineDragOver = (event: DragEvent) => {
    const { dataTransfer } = event
    if (!dataTransfer) return
    const payload = currentMediaDragPayload()
    // A payload of the page goes first, so a drag from within is not taken for an outside one even
    // when its data list files.
    const hasExternalFiles = !payload && dataTransfer.types.includes('Files')
    // During a dragover the browser reveals only the types of the data, not their content. What to
    // draw must therefore come from the page's own drag state.
    const isOfPage = payload || dataTransfer.types.includes('application/json')
    // When a clip takes the drop itself, the reset also removes the body class, so the drop is not
    // handled here a second time.
    if ((!isOfPage && !hasExternalFiles) || clipTakingDrop(event)) return reset()
    const target = dropTargetAt(event)
    // A new layer is let through over a locked lane, because templateTarget can lead it to a lane
    // above.
    const isRefused = 'trackId' in target && !currentLibraryDrag()?.template && isTrackLocked(target.trackId)
    if (openTimelineKey() === null || isRefused) {
      dataTransfer.dropEffect = 'none'
      event.preventDefault()
      return reset()
    }
    event.preventDefault()
    dataTransfer.dropEffect = 'copy'
    document.body.classList.add(BODY_CLASS)
    previews.queue({
      dropFrame: dropFrameAt(event),
      target,
      entries: hasExternalFiles ? fileEntries(dataTransfer) : ownEntries(payload),
      hasExternalFiles,
    })
  }
  const drop = async (event: DragEvent) => {
    const { dataTransfer } = event
    // Read before endDrag, which removes the class.
    const isOurs = document.body.classList.contains(BODY_CLASS)
    // Runs the preview that may still be queued, so the boxes held below stand where the drop
    // happened. After endDrag has cancelled the queue it would be lost.
    previews.flush()
    endDrag()
    if (!dataTransfer || !isOurs) return
    event.preventDefault()
    // From here on the keys mean the timeline, not the card that was dragged.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const { snappedFrame } = calculateSnap(dropFrameAt(event), 0)
    // Until the media are there, the boxes hold their place, whatever is dragged next.
    const boxes = [...layers.values()]
    // Only the map is emptied; the boxes stay on the page. The next drag then makes its own layers
    // and its reset cannot reach these, which go when the drop has finished or failed.
    layers.clear()
    try {
      await dropOnTimeline(dataTransfer, snappedFrame, dropTargetAt(event))
    } finally {
      for (const layer of boxes) layer.clear()
    }
  }

  return reactToDrops(area, { over: handleTimelineDragOver, drop, reset })
}

async function dropOnTimeline(data: DataTransfer, dropFrame: number, target: DropTarget): Promise<void> {
  const timeline = openTimelineKey()
  if (timeline === null) return
  // Must be read before the first wait, since drag data can no longer be read once the drop event
  // is over.
  const payload = readPayload(data)
  const composition = draggedComposition(payload)
  if (composition) {
    placeDrop(planCompositionDrop(composition, dropFrame, target), 1, DROPPED_ITEMS)
    return
  }
  if (isTemplateItem(payload)) {
    placeDrop(planTemplateDrop(payload, dropFrame, target), 1, DROPPED_ITEMS)
    return
  }
  const dragged = currentMediaDragPayload()
  // Taken out before waiting. Clearing it afterwards could wipe the payload of a drag that began
  // in the meantime.
  setMediaDragPayload(null)
  // Only a payload of the page is waited for. Without one the code runs on to importDrop in the
  // same turn, while the files of the event can still be collected.
  const media = dragged
    ? await droppedMediaOf(dragged)
    : parseMediaItemsPayload(payload, MediaLibraryStore.getState().mediaItems)
  const dropped: readonly DroppedMedia[] | null =
    media.length === 0 && data.types.includes('Files') ? await importDrop(data) : media
  // Ends here when nothing is left to place or when another timeline was opened during the wait.
  if (!dropped?.length || openTimelineKey() !== timeline) return
  await dropMedia(dropped, dropFrame, () => target, DROPPED_ITEMS)
}

function readPayload(data: DataTransfer): unknown {
  try {
    // With no JSON in the data getData gives an empty string, which JSON.parse would reject;
    // 'null' is parsed instead. Malformed JSON ends as null too.
    return JSON.parse(data.getData('application/json') || 'null')
  } catch {
    return null
  }
}

function dropFrameAt({ clientX }: DragEvent): number {
  // With 30 frames and 100 pixels a second, 200 pixels into the content is frame 60. Left of the
  // beginning it is 0.
  return Math.max(0, Math.round(pixelsToFrame(contentX(clientX))))
}

/** Beside the lanes new tracks are made: over the ruler for pictures, below the last lane for sound. */
function dropTargetAt({ target }: DragEvent): DropTarget {
  const over = target instanceof Element ? target : null
  const lane = over?.closest<HTMLElement>(TRACK_ROW)
  if (lane) return { trackId: dataOf(lane, 'trackId') }
  // Groups are left out, so the anchor for a new track is a real lane: the first for pictures, the
  // last for sound. Without any lane it is an empty id.
  const rows = buildTrackSections(ItemsStore.getState().tracks).filter((track) => !track.isGroup)
  const zone = over?.closest('[data-timeline-ruler]') ? 'video' : 'audio'
  return { zone, anchorTrackId: (zone === 'video' ? rows[0] : rows.at(-1))?.id ?? '' }
}

/** What the page itself has on the way. */
function ownEntries(payload: MediaDragPayload | null): DropEntry[] {
  const template = currentLibraryDrag()?.template
  return template ? [templateDropEntry(template)] : (payload?.items.map(toDropEntry) ?? [])
}

/** Before the drop the page sees of a file only its type. */
function fileEntries({ items }: DataTransfer): DropEntry[] {
  // The length cannot be known yet, so each file gets the same assumed one.
  const durationInFrames = UNKNOWN_LENGTH_SECONDS * useTimelineStore.getState().fps
  return Array.from(items)
    .filter((item) => item.kind === 'file')
    .map(({ type }) => ({
      payload: null,
      label: translate('timeline.drop.file'),
      mediaType: type.startsWith('audio/') ? 'audio' : 'video',
      durationInFrames,
      hasLinkedAudio: false,
    }))
}

/** Each box lies where its clip would: in a lane, or beside the lanes for a new track. */
function showGhosts(
  { dropFrame, target, entries, hasExternalFiles }: PendingDragOver,
  layers: Map<Element, DropGhostLayer>,
): void {
  const isNewLayer = currentLibraryDrag()?.template !== undefined
  const place = isNewLayer ? templateTarget(dropFrame, target) : target
  // Entries beyond the view are cut off before planning, which keeps each preview small however
  // many are dragged.
  const { plannedItems } = planDrop(entriesInView(entries, dropFrame), dropFrame, place)
  const findHost = hostFinder()
  const ghostsByHost = new Map<Element, DropGhost[]>()
  for (const planned of plannedItems) {
    for (const { targetZone, ...ghost } of plannedDropGeometry({ plannedItems: [planned], frameToPixels })) {
      // A video with sound has two placements. The box for the sound zone takes the audio one and
      // the box for pictures takes the other, so each finds its own lane.
      const placement = planned.placements.find(
        ({ mediaType }) => (mediaType === 'audio') === (targetZone === 'audio'),
      )
      const host = findHost(placement?.trackId ?? '', targetZone)
      if (!host) continue
      const ghosts = ghostsByHost.get(host) ?? []
      ghostsByHost.set(host, ghosts)
      // Spreading makes a copy, which addGhost may widen later.
      addGhost(ghosts, { ...ghost, type: hasExternalFiles ? 'external-file' : ghost.type })
    }
  }
  // Hosts the drag has left are emptied but stay in the map, so coming back uses the same layer
  // again.
  for (const [host, layer] of layers) {
    if (!ghostsByHost.has(host)) layer.clear()
  }
  for (const [host, ghosts] of ghostsByHost) {
    const isZone = host.hasAttribute('data-new-track-zone')
    const layer = layers.get(host) ?? createDropGhostLayer(host as HTMLElement, isZone ? 'zone' : 'track')
    layers.set(host, layer)
    layer.sync(ghosts)
  }
}

/** Thousands may be dragged at once. None begins before those ahead of it have had their time. */
function entriesInView(entries: readonly DropEntry[], dropFrame: number): readonly DropEntry[] {
  const viewEnd = pixelsToFrame(contentX(window.innerWidth))
  let frame = dropFrame
  // With entries of 60 frames dropped at 30 and a view that ends at 200, the starts are 30, 90,
  // 150 and 210. The fourth is beyond, so three remain. The first is kept in any case.
  const beyond = entries.findIndex(({ durationInFrames }, at) => {
    const start = frame
    frame += durationInFrames
    return at > 0 && start > viewEnd
  })
  return beyond < 0 ? entries : entries.slice(0, beyond)
}

/** The lane of a track, or the place for new ones. */
function hostFinder(): (trackId: string, zone: TrackKind) => Element | null {
  const hosts = new Map<string, Element | null>()
  const find = (selector: string) => {
    // Asking with has also remembers a search that found nothing. The finder lives for one
    // preview, so lanes added later are found by the next.
    if (!hosts.has(selector)) hosts.set(selector, document.querySelector(selector))
    return hosts.get(selector) ?? null
  }
  // A track that is only planned has no lane on the page yet, so its box goes to the zone for new
  // tracks of that kind.
  return (trackId, zone) =>
    find(`${TRACK_SECTIONS} [data-track-id="${CSS.escape(trackId)}"] ${TRACK_CONTENT_LAYER}`) ??
    find(`[data-new-track-zone="${zone}"]`)
}

/** Neighbours too narrow to be told apart share a box. */
function addGhost(ghosts: DropGhost[], ghost: DropGhost): void {
  const last = ghosts.at(-1)
  const isJoined = last && ghost.width < NARROW_PX && ghost.left - last.left - last.width < 1
  // With boxes 2 pixels wide at 100 and 102 the gap is 0, so the first grows to 104 - 100 = 4.
  // Only the new box has to be narrow; the one it joins may have any width.
  if (isJoined) last.width = ghost.left + ghost.width - last.left
  else ghosts.push(ghost)
}

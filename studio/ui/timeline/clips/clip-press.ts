/*
 * Turns pointer events on a timeline clip into edits. While no button is held, moves over a clip
 * derive an intent from the pointer's place, the active tool and the clips around it, remember it
 * and set the cursor. A press derives the intent again in the same way, selects the clip where
 * needed and hands over to one of the drag starters. The click after it does what needs no drag: a
 * razor cut or a change of selection. The remembered intent is shared state that lets a press
 * agree with the cursor shown before it.
 */
import type { MouseEvent, PointerEvent } from 'react'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { splitItemByHand } from '@/editing/clips/split'
import {
  type BodyIntent,
  bodyIntent,
  type EdgeIntent,
  edgeIntent,
  razorPreviewFrame,
} from '@/editing/interaction/pointer-intents'
import { useTimelineSnapping as timelineSnapping } from '@/editing/interaction/snapping'
import type { Edge } from '@/editing/records'
import { editSelectedWords } from '@/ui/shell/editor/edit-words'
import { EditorLayoutMetrics } from '@/ui/shell/editor/layout-metrics'
import { frameToPixels, pixelsToFrame } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import { guardClick } from './click-guard'
import { clipCursor } from './clip-cursor'
import { clipNeighbours } from './clip-neighbours'
import { EditSessionStore } from './edit-session'
import { startMoveDrag } from './move-drag'
import { startSlideDrag, startSlipDrag } from './slide-slip-drag'
import { startStretchDrag } from './stretch-drag'
import { edgeFrame, startRippleDrag, startRollDrag, startTrimDrag } from './trim-drag'

/**
 * At most one of the two is set, since the body is asked about just where there is no edge. With
 * both null a press falls through to a plain move.
 */
interface ClipIntent {
  edge: EdgeIntent | null
  body: BodyIntent | null
}

/**
 * The zone at either end, capped by the share below: a clip 100 pixels wide gets 12, one 20 pixels
 * wide gets 5 and keeps 10 in the middle.
 */
const EDGE_ZONE_PX = 12
/** Of a narrow clip, so that it can be moved too. */
const WIDEST_EDGE_SHARE = 0.25

/** What the pointer holds now, so that the cursor does not flicker between two intents. */
let hovered: ClipIntent & { itemId: string } = { itemId: '', edge: null, body: null }

/** With each move of the pointer over a clip: the cursor tells what a press would do. */
export function hoverClip(event: PointerEvent<HTMLElement>, item: TimelineItem, trackLocked: boolean): void {
  // During a drag the remembered intent and the cursor class stay as the press found them.
  if (event.buttons !== 0) return
  const clip = event.currentTarget
  const { activeTool } = SelectionStore.getState()
  const { edge, body } =
    trackLocked || followsItsClip(item) ? { edge: null, body: null } : intentAt(event, item)
  hovered = { itemId: item.id, edge, body }
  const cursor = clipCursor({
    trackLocked,
    activeTool,
    smartTrimIntent: edge,
    smartBodyIntent: body,
    itemType: item.type,
    isBeingDragged: EditSessionStore.getState().lifted?.itemIds.has(item.id) ?? false,
  })
  // Written straight to the element, without a render. It lasts because the view passes React a
  // constant class name, which React does not write again.
  clip.className = `quobrix-clip ${cursor}`
  if (activeTool === 'razor') {
    // The line is placed relative to the clip: a cut at frame 130 in a clip that starts at 100
    // lies 30 frames' width from its left side.
    const cut = frameToPixels(razorFrameAt(event) - item.from)
    clip.style.setProperty('--razor-x', `${cut}px`)
  }
}

/** Starts the edit that the tool and the place in the clip ask for. A press that stays in place is a click. */
export function pressClip(press: PointerEvent<HTMLElement>, item: TimelineItem, trackLocked: boolean): void {
  if (press.button !== 0 || trackLocked) return
  const { activeTool, selectedItemIdSet, setActiveTrack } = SelectionStore.getState()
  guardClick(press.nativeEvent, press.currentTarget)
  setActiveTrack(item.trackId)
  // The razor cuts on the click, so its press must start no drag.
  if (activeTool === 'razor') return
  const growsSelection = press.shiftKey || press.ctrlKey || press.metaKey
  // A clip that is already selected keeps the others selected, so that they can be dragged
  // together; a plain click narrows that down later. With a modifier the choice is left to the
  // click, which would otherwise find the clip selected by its own press and take it out again.
  if (!selectedItemIdSet.has(item.id) && !growsSelection) selectClip(item)

  const { edge, body } = intentAt(press, item)
  // It can go to another track alone, and the drag tells why.
  if (followsItsClip(item)) startMoveDrag(press, item)
  else if (activeTool === 'rate-stretch') {
    // The stretch needs a side: a press in the middle of the clip starts nothing with this tool.
    const side = edge && edgeOf(edge)
    if (side) startStretchDrag(press, item, side)
  } else if (activeTool === 'slip') startSlipDrag(press, item)
  else if (activeTool === 'slide') startSlideDrag(press, item)
  else if (edge?.startsWith('roll')) startRollDrag(press, item, edgeOf(edge))
  else if (edge?.startsWith('ripple')) startRippleDrag(press, item, edgeOf(edge))
  else if (edge) startTrimDrag(press, item, edgeOf(edge), { itemIds: trimmedAlong(item, edgeOf(edge)) })
  else if (body === 'slide-body') startSlideDrag(press, item)
  else if (body === 'slip-body') startSlipDrag(press, item)
  else startMoveDrag(press, item)
}

/** Cuts with the razor; else selects the clip alone, or with Shift or Control more or less. */
export function clickClip(event: MouseEvent<HTMLElement>, item: TimelineItem, trackLocked: boolean): void {
  if (trackLocked) return
  const { activeTool, selectedItemIds, selectItems } = SelectionStore.getState()
  if (activeTool === 'razor') {
    splitItemByHand(item.id, razorFrameAt(event))
    return
  }
  if (!event.shiftKey && !event.ctrlKey && !event.metaKey) {
    selectClip(item)
    return
  }
  // Linked clips come and go as one, so a click with Shift on either of a pair takes both out.
  const group = clipGroup(item)
  const isSelected = selectedItemIds.includes(item.id)
  selectItems(
    isSelected ? selectedItemIds.filter((id) => !group.includes(id)) : [...selectedItemIds, ...group],
  )
}

/** Opens what the clip is made of: a compound clip's timeline, a title's words. */
export function openClip({ target }: MouseEvent<HTMLElement>, { compositionId }: TimelineItem): void {
  // Buttons inside the clip have their own use for two quick clicks.
  if (SelectionStore.getState().activeTool !== 'select' || (target as Element).closest('button')) return
  if (compositionId) CompositionNavigationStore.getState().enterComposition(compositionId)
  else editSelectedWords()
}

/** The clip with those that are selected along with it. */
export function clipGroup(item: TimelineItem): string[] {
  return withLinked([item.id])
}

/** With the clips linked to them, while linked ones are selected together. */
export function withLinked(ids: string[]): string[] {
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  return linkedSelectionEnabled ? expandToLinkGroups(ItemsStore.getState().items, ids) : ids
}

/** Selected layers that begin or end together keep doing so. */
function trimmedAlong(item: TimelineItem, edge: Edge): string[] {
  // Ids that no longer have an item are dropped here. The pressed clip is put first on its own
  // account, as a press with Shift may hold one that is not selected.
  const { itemById } = ItemsStore.getState()
  const selected = SelectionStore.getState().selectedItemIds.flatMap((id) => itemById.get(id) ?? [])
  const along = selected.filter((other) => edgeFrame(other, edge) === edgeFrame(item, edge))
  return withLinked([item, ...along].map(({ id }) => id))
}

function selectClip(item: TimelineItem): void {
  SelectionStore.getState().selectItems(clipGroup(item))
}

function intentAt(event: PointerEvent<HTMLElement>, item: TimelineItem): ClipIntent {
  const { activeTool } = SelectionStore.getState()
  const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
  const { leftNeighbor, rightNeighbor } = clipNeighbours(item)
  const { transitions } = TransitionsStore.getState()
  // An intent remembered from another clip says nothing about this one and must not sway the
  // answer.
  const current = hovered.itemId === item.id ? hovered : null
  const isTrimTool = activeTool === 'trim-edit'
  const edge = edgeIntent({
    x: event.clientX - left,
    width,
    hasLeftNeighbor: leftNeighbor !== null,
    hasRightNeighbor: rightNeighbor !== null,
    hasStartBridge: transitions.some(({ rightClipId }) => rightClipId === item.id),
    hasEndBridge: transitions.some(({ leftClipId }) => leftClipId === item.id),
    preferRippleOuterEdges: isTrimTool,
    currentIntent: current?.edge,
    edgeZonePx: Math.min(EDGE_ZONE_PX, width * WIDEST_EDGE_SHARE),
  })
  // Other tools get null here, which is why their press in the middle ends in a move unless the
  // tool itself says otherwise. An item without a source end, such as a title, is not treated as
  // media.
  const body =
    isTrimTool && !edge
      ? bodyIntent({
          y: event.clientY - top,
          height,
          labelRowHeight: EditorLayoutMetrics.timelineClipLabelRowHeight,
          isMediaItem: item.sourceEnd !== undefined,
          currentIntent: current?.body,
        })
      : null
  return { edge, body }
}

/**
 * Relies on the intent names: whatever does not end in "start" counts as the end.
 */
function edgeOf(intent: EdgeIntent): Edge {
  return intent.endsWith('start') ? 'start' : 'end'
}

/**
 * Hovering and clicking both ask here, so the razor line and the cut agree for the same pointer
 * place, Shift key and playback state. Snap targets are gathered just while Shift is held.
 */
function razorFrameAt({ clientX, shiftKey }: { clientX: number; shiftKey: boolean }): number {
  const { currentFrame, isPlaying } = PlaybackStore.getState()
  return razorPreviewFrame({
    cursorX: contentX(clientX),
    currentFrame,
    isPlaying,
    frameToPixels,
    pixelsToFrame,
    shiftHeld: shiftKey,
    snapTargets: shiftKey ? timelineSnapping({ start: 0, end: 0 }, []).getMagneticSnapTargets() : [],
  }).splitFrame
}

/*
 * Turns a drag on a caption's frame into a placement, kept either by the whole caption item or by
 * a single cue. Each pointer position is reckoned from the transform at the press and returned as
 * a patch to preview; the commit then stores the last placement. The target's scope picks the
 * receiver in the preview and in the commit alike, so the two must stay in step. Moves also snap,
 * with the lines found so far held in a closure for one drag.
 */
import type { Point } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { CuePresentation, ItemTransform } from '@/document/records'
import { platformSafeArea } from '@/document/values/caption-box'
import { layerCanvasBounds, type SnapLine, snapLayerTransform } from '@/editing/interaction/layer-snapping'
import { applyCaptionLookToMedia, editCaptionCue, updateCaptionPresentation } from '@/text/captions/commands'
import { moveBox, resizeBox, turnBox } from './box-drags'
import { type CaptionCanvasPlacement, type CaptionTarget, captionPlacementFromDrag } from './caption-targets'
import type { DragKeys } from './drag-sessions'
import type { GizmoStage } from './layer-drags'
import type { FrameHandle } from './layer-frame'
import { clientToCanvasPoint, overlayViewScale } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'

/** Moves, scales or turns captions: one line that has a place of its own, else all of them. */
export function beginCaptionDrag(
  press: PointerEvent,
  target: CaptionTarget,
  handle: FrameHandle | 'move',
  { view, showSnapLines }: Pick<GizmoStage, 'view' | 'showSnapLines'>,
): void {
  const { transform: start, item } = target
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  const move = captionMover(start, view, showSnapLines)
  // Starts as the placement already stored, so a commit without a move before it compares equal
  // and writes nothing.
  let placement = target.placement
  startPropertyDrag(press, view, item.id, {
    move(point, keys) {
      // Measured from the press and not from the last move, so small errors don't add up and
      // snapping can't shift the basis.
      const way = { x: point.x - from.x, y: point.y - from.y }
      const place =
        handle === 'move'
          ? move(way, keys)
          : handle === 'rotate'
            ? turnBox(start, from, point, view.projectSize, keys.shiftKey)
            : resizeBox(start, handle, way, { keepsShape: true, fromCentre: true })
      placement = captionPlacementFromDrag(target, place, view.projectSize)
      return placedCaptions(target, placement)
    },
    commit: () => storeCaptionPlacement(target, placement),
    // Takes away the lines that the last move has put on the canvas.
    leave: () => showSnapLines([]),
  })
}

export function storeCaptionPlacement(target: CaptionTarget, placement: CaptionCanvasPlacement): void {
  const { item, cueId, scope } = target
  // Compares the values as text, since each move builds a new object. A drag that ends where it
  // began runs no command.
  if (JSON.stringify(placement) === JSON.stringify(target.placement)) return
  if (scope === 'project') updateCaptionPresentation([item.id], placement)
  else editCaptionCue(item.id, cueId, { type: 'presentation', patch: ownPlacement(placement) })
}

/** All captions of the timeline go where this line stands. */
export function placeAllCaptions({ item, cueId, placement }: CaptionTarget): void {
  // One history command wraps both changes. The subtitle ids are read after the first has run, so
  // they come from the store as that change left it.
  runHistoryCommand('STYLE_CAPTIONS', () => {
    applyCaptionLookToMedia(item.id, cueId, placement)
    const { items } = ItemsStore.getState()
    updateCaptionPresentation(
      items.flatMap(({ type, id }) => (type === 'subtitle' ? [id] : [])),
      placement,
    )
  })
}

/** Holds to the canvas's middle and the safe area; control lets go. */
function captionMover(
  start: ItemTransform,
  { projectSize, ...view }: GizmoStage['view'],
  showSnapLines: GizmoStage['showSnapLines'],
): (way: Point, keys: DragKeys) => ItemTransform {
  // A transform counts from the canvas's middle to the box's middle, while the area is given by
  // its edges. In a canvas 1000 wide, an area with left 50 and width 800 has its middle at 450, so
  // x is 50 + (800 - 1000) / 2 = -50.
  const { left, top, width, height } = platformSafeArea(projectSize.width, projectSize.height)
  const safeArea = {
    ...{ x: left + (width - projectSize.width) / 2, y: top + (height - projectSize.height) / 2 },
    ...{ width, height, rotation: 0, opacity: 1 },
  }
  const bounds = [layerCanvasBounds(safeArea, projectSize)]
  const scale = overlayViewScale({ projectSize, ...view })
  // Handed back to the snapping on the next move, so it knows which lines hold at present. Control
  // empties them, and snapping then begins afresh.
  let lines: readonly SnapLine[] = []
  return (way, { shiftKey, ctrlKey }) => {
    const free = moveBox(start, way, shiftKey)
    if (ctrlKey) lines = []
    const snapped = ctrlKey
      ? free
      : (() => {
          const { transform, snapLines } = snapLayerTransform(free, projectSize, lines, 0, scale, bounds)
          lines = snapLines
          return transform
        })()
    showSnapLines(lines)
    // Snapping may pull at an axis that shift has held still. With start.x and free.x both 40 and
    // a snapped x of 37, x goes back to 40.
    return {
      ...snapped,
      ...(shiftKey && free.x === start.x && { x: start.x }),
      ...(shiftKey && free.y === start.y && { y: start.y }),
    }
  }
}

/**
 * Only preview data: the stored item isn't touched. Both branches merge, so settings other than
 * the placement survive, and the other cues are passed on as the same objects.
 */
function placedCaptions({ item, cueId, scope }: CaptionTarget, placement: CaptionCanvasPlacement): ItemPatch {
  if (scope === 'project') return { captionPresentation: { ...item.captionPresentation!, ...placement } }
  const presentation = ownPlacement(placement)
  return {
    cues: item.cues.map((cue) =>
      cue.id === cueId ? { ...cue, presentation: { ...cue.presentation, ...presentation } } : cue,
    ),
  }
}

/**
 * A cue keeps its place in two flat fields, where the item's own presentation takes the nested
 * position as it is.
 */
function ownPlacement({ position, canvasScale, canvasRotation }: CaptionCanvasPlacement): CuePresentation {
  return {
    positionXPercent: position.xPercent,
    positionYPercent: position.yPercent,
    canvasScale,
    canvasRotation,
  }
}

/*
 * Turns a press on a caption's box or handles into a new placement, and writes placements to the
 * document. During a drag each move gives a patch for the preview, and the last placement is
 * stored once at the end. The scope of the target decides whether the captions as a whole change
 * or a single cue. Arrow keys use the same storing function without a drag, and a separate command
 * spreads one placement over the timeline.
 */
import type { Point, Size } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import type { CuePresentation } from '@/document/records'
import { platformSafeArea } from '@/document/values/caption-box'
import { type LayerBounds, layerCanvasBounds } from '@/editing/interaction/layer-snapping'
import { applyCaptionLookToMedia, editCaptionCue, updateCaptionPresentation } from '@/text/captions/commands'
import { captionLookOf } from '@/text/captions/recipes'
import { moveBox, resizeBox, turnBox } from './box-drags'
import { type CaptionCanvasPlacement, type CaptionTarget, captionPlacementFromDrag } from './caption-targets'
import type { DragKeys } from './drag-sessions'
import type { GizmoStage } from './layer-drags'
import type { FrameHandle } from './layer-frame'
import { clientToCanvasPoint } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'
import { openSnappedMove } from './snapped-move'

/** Moves, scales or turns captions: one line that has a place of its own, else all of them. */
export function beginCaptionDrag(
  press: PointerEvent,
  target: CaptionTarget,
  handle: FrameHandle | 'move',
  { view, showSnapLines }: Pick<GizmoStage, 'view' | 'showSnapLines'>,
): void {
  const { transform: start, item } = target
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  // The safe area is the one neighbour given to the snapping; other layers do not hold a caption.
  const others = [safeAreaBounds(view.projectSize)]
  const wayTo = openSnappedMove({ start, view, others, showSnapLines })
  // Kept outside move for commit to read. If the pointer never moves it is still the target's own
  // placement, and storing that does nothing.
  let placement = target.placement
  const placeAt = (point: Point, way: Point, keys: DragKeys) => {
    if (handle === 'move') return moveBox(start, wayTo(way, keys), false)
    if (handle === 'rotate') return turnBox(start, from, point, view.projectSize, keys.shiftKey)
    // A placement has a single canvasScale and no width or height, so a resize has to keep the
    // shape.
    return resizeBox(start, handle, way, { keepsShape: true, fromCentre: true })
  }
  startPropertyDrag(press, view, item.id, {
    move(point, keys) {
      const way = { x: point.x - from.x, y: point.y - from.y }
      placement = captionPlacementFromDrag(target, placeAt(point, way, keys), view.projectSize)
      return applyCaptionPlacement(target, placement)
    },
    commit: () => storeCaptionPlacement(target, placement),
    leave: () => showSnapLines([]),
  })
}

export function storeCaptionPlacement(target: CaptionTarget, placement: CaptionCanvasPlacement): void {
  const { item, cueId, scope } = target
  // Compared by content, because a drag builds new objects even when it ends where it began. Equal
  // placements run no command.
  if (JSON.stringify(placement) === JSON.stringify(target.placement)) return
  if (scope === 'project') updateCaptionPresentation([item.id], placement)
  else editCaptionCue(item.id, cueId, { type: 'presentation', patch: ownPlacement(placement) })
}

/** All captions of the timeline go where this line stands, but for subtitles as a file has them. */
export function placeAllCaptions({ item, cueId, placement }: CaptionTarget): void {
  // One history command around both edits makes them a single undo step.
  runHistoryCommand('STYLE_CAPTIONS', () => {
    applyCaptionLookToMedia(item.id, cueId, placement)
    // Read after the first edit, so that the ids come from the items as it left them. Items
    // without a captionPresentation are skipped.
    const { items } = ItemsStore.getState()
    updateCaptionPresentation(
      items.flatMap(({ id, captionPresentation }) => (captionPresentation ? [id] : [])),
      placement,
    )
  })
}

/** The box that platform buttons leave free, whose edges hold the lines. */
function safeAreaBounds(canvas: Size): LayerBounds {
  const { left, top, width, height } = platformSafeArea(canvas.width, canvas.height)
  // From a corner to an offset between centres: on a canvas 1000 px wide, a box at left 100 with
  // width 700 has its centre at 450, so x is 100 + (700 - 1000) / 2 = -50.
  const [x, y] = [left + (width - canvas.width) / 2, top + (height - canvas.height) / 2]
  return layerCanvasBounds({ x, y, width, height, rotation: 0, opacity: 1 }, canvas)
}

function applyCaptionPlacement(
  { item, cueId, scope }: CaptionTarget,
  placement: CaptionCanvasPlacement,
): ItemPatch {
  // The spread starts from the present look, since the patch replaces captionPresentation as a
  // whole; the same holds for the cues below.
  if (scope === 'project') return { captionPresentation: { ...captionLookOf(item), ...placement } }
  const presentation = ownPlacement(placement)
  return {
    cues: item.cues.map((cue) =>
      cue.id === cueId ? { ...cue, presentation: { ...cue.presentation, ...presentation } } : cue,
    ),
  }
}

/**
 * A cue keeps its position as two flat fields, where the captions as a whole keep an object.
 */
function ownPlacement({ position, canvasScale, canvasRotation }: CaptionCanvasPlacement): CuePresentation {
  return {
    positionXPercent: position.xPercent,
    positionYPercent: position.yPercent,
    canvasScale,
    canvasRotation,
  }
}

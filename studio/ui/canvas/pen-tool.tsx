/*
 * Lets a path be drawn on the canvas overlay and turns it into a shape layer. Points that are set
 * live in CanvasEditingStore, while a drag in progress is held in local state and shown in their
 * place until it is committed or cancelled. A press either grabs what it hits or adds a vertex,
 * and both go through the same drag. Finishing reads the stored path, fits a box around it, then
 * adds and selects the item.
 */
import { type KeyboardEvent, useState } from 'react'
import type { Point, Size } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { addItemOnNewTrack } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { createShapeItem, defaultLayerDurationFrames } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { FractionPair, PathVertex } from '@/document/records'
import { findFreeTrack } from '@/editing/clips/placement'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { CanvasEditingStore } from './canvas-editing-store'
import { startFrameThrottledDrag } from './drag-sessions'
import { layerBoxMapping } from './layer-mapping'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { PathCanvas } from './path-canvas'
import { handleSideOf, type PathHit } from './path-drawing'
import { minus, normalizePathToBox, plus, withVertexHandle } from './path-vertices'

interface PenToolProps {
  view: OverlayView
  /** With where the picture lies now. */
  openView(): OverlayView
}

/** Draws a shape point by point: a click sets a corner, a drag a curve. The first point closes it, Enter leaves it open. */
export function PenTool({ view, openView }: PenToolProps) {
  const drawn = useStore(CanvasEditingStore, (state) => state.drawnPath)
  const [tried, setTried] = useState<readonly PathVertex[] | null>(null)
  const [dragged, setDragged] = useState<PathHit | null>(null)
  const vertices = tried ?? drawn
  const { drawPath, stopEditing } = CanvasEditingStore.getState()
  // The box covers the whole project canvas, so vertices are fractions of the canvas until the
  // path is finished.
  const mapping = layerBoxMapping(canvasBox(view.projectSize), view)
  // Brings the points of a drag into the overlay coordinates that presses and the mapping use.
  const scale = overlayViewScale(view)

  const follow = (
    press: PointerEvent,
    at: Point,
    hit: PathHit,
    start: readonly PathVertex[],
    isNew: boolean,
  ) => {
    const from = mapping.toLayer(at)
    let hasMoved = false
    let next = start
    const show = (path: readonly PathVertex[] | null, pulledHit: PathHit | null) => {
      setTried(path)
      setDragged(pulledHit)
    }
    // Shown before any movement, so that a new vertex appears as soon as it is pressed.
    show(start, hit)
    startFrameThrottledDrag(press, openView(), {
      move(point, { altKey }) {
        const place = { x: point.x * scale, y: point.y * scale }
        // Up to 3 a press counts as a click. Once passed, the drag goes on even if the pointer
        // comes back to its start.
        hasMoved ||= Math.hypot(place.x - at.x, place.y - at.y) > 3
        if (!hasMoved) return
        // Worked out from the start of the drag each time, because the way is counted from there;
        // building on the last result would add it up repeatedly.
        next = pulled(start, hit, minus(mapping.toLayer(place), from), isNew, altKey)
        setTried(next)
      },
      commit() {
        show(null, null)
        // Closing takes a plain click on the first vertex of at least three. Dragging that vertex
        // moves it instead, and a click on any other one stores nothing.
        const closes = hit.type === 'vertex' && hit.index === 0 && !isNew && start.length >= 3
        if (closes && !hasMoved) finish(true)
        else if (isNew || hasMoved) drawPath(next)
      },
      cancel: () => show(null, null),
    })
  }
  const finish = (closed: boolean) => {
    // Read before the editing stops, so the shape does not depend on what stopping does to the
    // stored path. A single point makes no shape.
    const { drawnPath } = CanvasEditingStore.getState()
    stopEditing()
    if (drawnPath.length > 1) addDrawnShape(drawnPath, closed, view.projectSize)
  }
  const press = (event: PointerEvent, at: Point, hit: PathHit | null) => {
    if (hit) {
      follow(event, at, hit, vertices, false)
      return
    }
    const added: PathVertex = {
      position: mapping.toLayer(at),
      inHandle: [0, 0],
      outHandle: [0, 0],
      tangentMode: 'corner',
    }
    // The index is the one the added vertex has in the longer array.
    follow(event, at, { type: 'vertex', index: vertices.length }, [...vertices, added], true)
  }
  const editByKey = (event: KeyboardEvent) => {
    const edits: Record<string, () => unknown> = {
      Enter: () => finish(false),
      Escape: stopEditing,
      // Takes back the last stored point; on an empty path the key is still used up here.
      Backspace: () => drawn.length > 0 && drawPath(drawn.slice(0, -1)),
    }
    const edit = edits[event.key]
    // Other keys pass on untouched; the ones handled here go no further.
    if (!edit) return
    event.preventDefault()
    event.stopPropagation()
    edit()
  }
  return (
    <>
      <PathCanvas
        path={{ vertices, closed: false, mapping, selected: new Set([vertices.length - 1]), dragged }}
        view={view}
        label={translate('preview.path.draw')}
        onPress={press}
        onDoubleClick={() => finish(false)}
        onKeyDown={editByKey}
      />
      {vertices.length === 0 && (
        <output className="quobrix-tool-hint">{translate('preview.path.drawHint')}</output>
      )}
    </>
  )
}

/** A new point pulls its curve out of itself; one that stands goes along. */
function pulled(
  start: readonly PathVertex[],
  hit: PathHit,
  way: FractionPair,
  isNew: boolean,
  isBroken: boolean,
): readonly PathVertex[] {
  const vertex = start[hit.index]!
  const side = handleSideOf(hit)
  if (isNew) {
    // A new vertex starts without handles, so the way itself is its out handle. Smooth mode
    // mirrors it: a pull of [0.1, 0] puts the in handle at [-0.1, 0]. With Alt the in handle stays
    // empty.
    return start.with(hit.index, withVertexHandle({ ...vertex, tangentMode: 'smooth' }, 'out', way, isBroken))
  }
  // Handles are offsets from the position, so they come along without a change.
  if (!side) return start.with(hit.index, { ...vertex, position: plus(vertex.position, way) })
  const handle = plus(side === 'in' ? vertex.inHandle : vertex.outHandle, way)
  return start.with(hit.index, withVertexHandle(vertex, side, handle, isBroken))
}

function canvasBox({ width, height }: Size) {
  return { x: 0, y: 0, width, height, rotation: 0, opacity: 1 }
}

/** At the playhead, above what lies there, and selected. */
function addDrawnShape(vertices: readonly PathVertex[], closed: boolean, canvas: Size): void {
  const { activeTrackId, selectItems } = SelectionStore.getState()
  const durationInFrames = defaultLayerDurationFrames(openTimelineCanvas().fps)
  const { trackId, tracks } = findFreeTrack(ItemsStore.getState().tracks, durationInFrames, activeTrackId)
  const shape = createShapeItem({
    trackId,
    from: PlaybackStore.getState().currentFrame,
    durationInFrames,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    shapeType: 'path',
  })
  // Fitting comes after the spread of the shape, so its transform replaces the one the shape was
  // created with. An open path gets no fill and hands that colour to its stroke, which would
  // otherwise leave nothing of it to see.
  const drawn = {
    ...shape,
    label: translate('editor.shapeOperators.path'),
    ...normalizePathToBox(vertices, canvasBox(canvas)),
    ...(!closed && {
      pathClosed: false,
      fillColor: 'transparent',
      strokeColor: shape.fillColor,
      strokeWidth: 4,
    }),
  }
  // Added first, so that the selection names an item that is already there.
  addItemOnNewTrack(drawn, tracks)
  selectItems([drawn.id])
}

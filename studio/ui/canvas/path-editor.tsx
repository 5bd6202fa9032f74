/*
 * Edits the points of one path, a layer's own or one of its masks. The vertices come from
 * editedPathOf; a gesture makes a changed copy, which is shown while the drag runs and is passed
 * to the path's store function at the end. The selection lives in the editing store as indices,
 * while the tried vertices, the held knob and the marquee are local state. Pointer places are
 * mapped into the layer's units before they touch a vertex, so the same code serves flat and 3D
 * layers.
 */
import { type KeyboardEvent, useEffect, useMemo, useState } from 'react'
import type { Point } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { FractionPair, PathVertex, TimelineItem } from '@/document/records'
import { CanvasEditingStore } from './canvas-editing-store'
import { startFrameThrottledDrag } from './drag-sessions'
import { type EditedPath, editedPathOf } from './edited-path'
import type { GizmoScene } from './gizmo-scene'
import { useGizmoWorldTransform } from './gizmo-transforms'
import { beginLayerMove, type GizmoStage } from './layer-drags'
import { type LayerMapping, layerBoxMapping } from './layer-mapping'
import { takeNudge } from './layer-press'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { HIT_RADIUS, PathCanvas } from './path-canvas'
import { handleSideOf, type PathHit } from './path-drawing'
import { isInsidePath, nearestSegment } from './path-segments'
import { insertVertexOnSegment, minus, plus, smoothVertex, withVertexHandle } from './path-vertices'
import { startPropertyDrag } from './property-drag'
import { sceneLayerMapping } from './scene-layer-mapping'

interface PathEditorProps {
  item: TimelineItem
  /** Of the layer's masks, in place of its own path. */
  maskId?: string
  /** Where a 3D layer stands. */
  gizmoScene: GizmoScene | null
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openStage(): GizmoStage
}

/** The points of one path: they are moved, bent, added and removed until Enter, Escape or a click beside them. */
export function PathEditor({ item, maskId, gizmoScene, frame, view, openStage }: PathEditorProps) {
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const chosen = useStore(CanvasEditingStore, (state) => state.selectedVertexIndices)
  const { transform } = useGizmoWorldTransform(item, frame)
  // The vertices of a running drag, shown in place of the stored ones; null at rest.
  const [tried, setTried] = useState<readonly PathVertex[] | null>(null)
  const [dragged, setDragged] = useState<PathHit | null>(null)
  const [marquee, setMarquee] = useState<{ from: Point; to: Point } | null>(null)
  const path = useMemo(() => editedPathOf(item, keyframes, frame, maskId), [item, keyframes, frame, maskId])
  // An undo may have taken some of them away.
  const selected = useMemo(
    () => new Set([...chosen].filter((index) => index < (path?.vertices.length ?? 0))),
    [chosen, path],
  )
  // Only a 3D layer is mapped through the scene; a flat one uses its box, even when a scene is at
  // hand.
  const scene = item.threeD ? gizmoScene : null
  const mapping = useMemo(
    () => (scene ? sceneLayerMapping(scene, item, view) : layerBoxMapping(transform, view)),
    [scene, item, transform, view],
  )
  const isGone = path === null
  // The path is null once its layer or mask is gone, for example after an undo. The store is
  // changed in an effect, as a render must not do it, and the early return has to stay below the
  // hooks.
  useEffect(() => {
    if (isGone) CanvasEditingStore.getState().stopEditing()
  }, [isGone])
  if (!path) return null

  const { selectVertices } = CanvasEditingStore.getState()
  const scale = overlayViewScale(view)
  // Drags report px of the canvas, but the mapping and the marquee count px of the overlay.
  const toOverlay = (point: Point): Point => ({ x: point.x * scale, y: point.y * scale })

  // Every move starts again from the vertices at the press and adds the whole way since then, so
  // rounding does not pile up. The returned patch goes to the property drag, while the tried
  // vertices feed this canvas. Leaving clears both local states.
  const dragPoints = (press: PointerEvent, at: Point, hit: PathHit, moved: ReadonlySet<number>) => {
    const from = mapping.toLayer(at)
    let next = [...path.vertices]
    setDragged(hit)
    startPropertyDrag(press, openStage().view, item.id, {
      move(point, { altKey }) {
        const way = minus(mapping.toLayer(toOverlay(point)), from)
        next = movePoints(path.vertices, hit, moved, way, altKey)
        setTried(next)
        return path.patchOf(next)
      },
      commit: () => path.store(next),
      leave() {
        setTried(null)
        setDragged(null)
      },
    })
  }

  const drawMarquee = (press: PointerEvent, from: Point) => {
    // Selection and shift key are read at the press; what happens to them later in the gesture
    // does not count.
    const kept = press.shiftKey ? selected : new Set<number>()
    const wasSelected = selected.size > 0
    let hasMoved = false
    startFrameThrottledDrag(press, openStage().view, {
      move(point) {
        const to = toOverlay(point)
        // Up to 3 px still count as a click. Once passed, the gesture remains a marquee even if
        // the pointer comes back.
        hasMoved ||= Math.hypot(to.x - from.x, to.y - from.y) > 3
        if (!hasMoved) return
        setMarquee({ from, to })
        selectVertices([...kept, ...verticesWithin(path.vertices, mapping, from, to)])
      },
      commit() {
        setMarquee(null)
        // A click beside the path first clears the selection, or keeps it with shift; if nothing
        // was selected, it ends the editing.
        if (hasMoved) return
        if (wasSelected) selectVertices(kept)
        else CanvasEditingStore.getState().stopEditing()
      },
      cancel: () => setMarquee(null),
    })
  }

  return (
    <PathCanvas
      path={{ vertices: tried ?? path.vertices, closed: path.closed, mapping, selected, dragged }}
      itemId={item.id}
      view={view}
      marquee={marquee}
      label={translate('preview.path.edit')}
      onPress={(press, at, hit) => {
        if (!hit) {
          const isOnShape =
            nearestSegment({ ...path, mapping }, at, HIT_RADIUS) || isInsidePath({ ...path, mapping }, at)
          // A mask moves inside its layer, so all its points are shifted. Vertex 0 only stands in
          // as the hit, to make the move one of points and not of a handle.
          if (isOnShape && maskId) {
            dragPoints(press, at, { type: 'vertex', index: 0 }, new Set(path.vertices.keys()))
          } else if (isOnShape && !scene) beginLayerMove(press, [item], openStage())
          else drawMarquee(press, at)
          return
        }
        // A handle belongs to one vertex, so the selection neither changes nor plays a part in the
        // move.
        if (hit.type !== 'vertex') {
          dragPoints(press, at, hit, selected)
          return
        }
        const moved = selectionAfterPress(selected, hit.index, press.shiftKey)
        selectVertices(moved)
        // A shift press that has just dropped the point must not drag the rest.
        if (moved.has(hit.index)) dragPoints(press, at, hit, moved)
      }}
      onDoubleClick={(at, hit) => {
        if (hit?.type === 'vertex') path.store(toggleSmooth(path, hit.index))
        // An edge is looked for only when no knob was hit, else a double click on a vertex would
        // also insert one beside it.
        const near = hit ? null : nearestSegment({ ...path, mapping }, at, HIT_RADIUS)
        if (near) path.store(insertVertexOnSegment(path.vertices, near.segment, near.parameter))
      }}
      onKeyDown={(event) => {
        const [place] = selected
        // Without a selection the arrow keys are not taken here at all.
        const way = place !== undefined && takeNudge(event)
        if (way) {
          const start = path.vertices[place]!.position
          // The nudge is measured on the screen at the first selected point and mapped back, so it
          // fits turned and 3D layers. At scale 0.5, one px of the canvas is 0.5 px of the
          // overlay, and in an unturned box 100 px wide that is 0.01. All selected points move by
          // this same way.
          const { x, y } = mapping.toScreen(start)
          const end = mapping.toLayer({ x: x + way.x * scale, y: y + way.y * scale })
          path.store(movePoints(path.vertices, { type: 'vertex', index: place }, selected, minus(end, start)))
        } else editByKey(event, path, selected)
      }}
    />
  )
}

function editByKey(event: KeyboardEvent, path: EditedPath, selected: ReadonlySet<number>): void {
  const { stopEditing, selectVertices } = CanvasEditingStore.getState()
  const edits: Record<string, () => void> = {
    Enter: stopEditing,
    // Goes back one stage at a time: first the selection, then the editing.
    Escape: () => (selected.size > 0 ? selectVertices([]) : stopEditing()),
    Delete() {
      const left = path.vertices.filter((_, at) => !selected.has(at))
      // fewestVertices is the least the path may keep; a removal that goes below it is dropped
      // whole, not in part.
      if (selected.size === 0 || left.length < path.fewestVertices) return
      path.store(left)
      // The old indices would now name other vertices.
      selectVertices([])
    },
  }
  const edit = edits[event.key === 'Backspace' ? 'Delete' : event.key]
  if (!edit) return
  // Known keys are used up even if the edit is refused, so that Delete does not go on to handlers
  // further up and reach the layer.
  event.preventDefault()
  event.stopPropagation()
  edit()
}

/** A press on a selected vertex takes the others along. */
function selectionAfterPress(
  selected: ReadonlySet<number>,
  index: number,
  isAdding: boolean,
): ReadonlySet<number> {
  // With 1 and 2 selected, a press on 2 keeps both and a press on 3 selects 3 alone. With shift, a
  // press on 2 leaves 1, and a press on 3 gives all three.
  if (!isAdding) return selected.has(index) ? selected : new Set([index])
  return new Set(selected.has(index) ? [...selected].filter((at) => at !== index) : [...selected, index])
}

/**
 * Returns new vertices and leaves the given ones as they are. If a handle was hit, only that one
 * is bent and the moved set is ignored; otherwise each vertex of the set shifts, its handles
 * following because they are offsets. isBroken is passed on for handles only.
 */
function movePoints(
  vertices: readonly PathVertex[],
  hit: PathHit,
  moved: ReadonlySet<number>,
  way: FractionPair,
  isBroken = false,
): PathVertex[] {
  const side = handleSideOf(hit)
  return vertices.map((vertex, at) => {
    if (side) {
      const handle = side === 'in' ? vertex.inHandle : vertex.outHandle
      return at === hit.index ? withVertexHandle(vertex, side, plus(handle, way), isBroken) : vertex
    }
    return moved.has(at) ? { ...vertex, position: plus(vertex.position, way) } : vertex
  })
}

/**
 * Both smooth modes go back to a corner, whose handles have no length and so are neither drawn nor
 * hit. A corner gets its handles from smoothVertex, which needs the whole path and whether it is
 * closed.
 */
function toggleSmooth({ vertices, closed }: EditedPath, index: number): PathVertex[] {
  const vertex = vertices[index]!
  const isSmooth = vertex.tangentMode === 'smooth' || vertex.tangentMode === 'continuous'
  if (!isSmooth) return smoothVertex(vertices, index, closed)
  return vertices.with(index, { ...vertex, inHandle: [0, 0], outHandle: [0, 0], tangentMode: 'corner' })
}

function verticesWithin(
  vertices: readonly PathVertex[],
  mapping: LayerMapping,
  from: Point,
  to: Point,
): number[] {
  // Takes the ends in either order, so a marquee may be drawn in any direction; its border counts
  // as inside.
  const isBetween = (value: number, a: number, b: number) =>
    value >= Math.min(a, b) && value <= Math.max(a, b)
  return vertices.flatMap(({ position }, at) => {
    // Compared on the screen, because the frame is upright there while the layer may be turned.
    const { x, y } = mapping.toScreen(position)
    return isBetween(x, from.x, to.x) && isBetween(y, from.y, to.y) ? [at] : []
  })
}

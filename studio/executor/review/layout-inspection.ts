/*
 * Answers where the layers of a frame lie, and on request which layout problems they have.
 * inspectLayout takes a snapshot of the timeline first and works from that alone: it checks the
 * ids, computes the bounds, and draws only if a report with contrast is asked for.
 * receiptLayoutNotes measures freshly made layers through the same kind of snapshot, but leaves
 * the choice of frames to measureNewLayers.
 */
import type { CapabilityCall, SafeArea } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import type { EditGuard } from '@/base/abort-guard'
import { boundsOfPoints, type Point, type Rect, type Size } from '@/base/geometry'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { layerQuad } from '@/render/frame/layer-bounds'
import { boxOnCanvas } from '@/render/layers/layer-placement'
import { refuseInvalid } from '../core/errors'
import { evaluateFrame } from '../perception/frame-evaluation'
import { snapshotPictures, viewOfSnapshot, withSnapshotMedia } from '../perception/snapshot-pictures'
import { tooLargeToDraw, visualReadSnapshot } from '../perception/visual-snapshot'
import type { ToolResult } from '../records'
import { inspectFrameLayers } from './frame-layers'
import { measureNewLayers } from './script-scenes'

interface LayerCanvasBounds {
  /** Before it is turned. */
  box: Rect
  /**
   * The turned corners; bounds is the upright rectangle around them, so it grows when a layer is
   * rotated.
   */
  corners: readonly Point[]
  bounds: Rect
  /**
   * True for a layer that crosses an edge as well as for one that lies wholly outside;
   * outsideCanvas tells the two apart.
   */
  extendsOutsideCanvas: boolean
  outsideCanvas: boolean
}

/**
 * These must be finite before any corner is computed, since a single NaN would spread through the
 * geometry. An absent field counts as 0 and passes.
 */
const PLACING_FIELDS = [
  ...(['x', 'y', 'width', 'height', 'anchorX', 'anchorY'] as const),
  ...(['rotation', 'opacity', 'cornerRadius'] as const),
]

/** Where a layer lies on the canvas. */
function estimateLayerBounds(item: TimelineItem, transform: ItemTransform, canvas: Size): LayerCanvasBounds {
  if (PLACING_FIELDS.some((field) => !Number.isFinite(transform[field] ?? 0))) {
    refuseInvalid('This layer has invalid resolved geometry. No estimated bounds were returned.')
  }
  const corners = layerQuad(item, transform, canvas)
  const bounds = boundsOfPoints(corners)
  // On a canvas 320 px wide, a layer from 300 to 340 extends outside. One that starts at 320 only
  // touches the edge and counts as outside altogether.
  const [right, bottom] = [bounds.x + bounds.width, bounds.y + bounds.height]
  return {
    box: boxOnCanvas(transform, canvas),
    corners,
    bounds,
    extendsOutsideCanvas: bounds.x < 0 || bounds.y < 0 || right > canvas.width || bottom > canvas.height,
    outsideCanvas: right <= 0 || bottom <= 0 || bounds.x >= canvas.width || bounds.y >= canvas.height,
  }
}

export async function inspectLayout(
  call: ToolCall<'inspect_layout'>,
  context: EditGuard,
): Promise<ToolResult> {
  const { frame, itemIds, report, safeArea, contrast } = call.args
  const snapshot = visualReadSnapshot([frame])
  const view = viewOfSnapshot(snapshot)
  const ids = new Set(view.items.map((item) => item.id))
  // One unknown id refuses the whole call, before any media is prepared.
  if (itemIds?.some((id) => !ids.has(id))) {
    refuseInvalid('Layout targets must be exact active-timeline clip IDs, not source or derived caption IDs.')
  }
  return withSnapshotMedia(call, snapshot, context, async (guard) => {
    const { transformOf, canvas } = evaluateFrame(view, frame)
    const layers = view.items
      .filter((item) => (itemIds ? itemIds.includes(item.id) : isVisibleAt(item, frame)))
      .map((item) => {
        const transform = transformOf(item)
        const { id, type, label } = item
        const { rotation, opacity } = transform
        return { id, type, name: label, rotation, opacity, ...estimateLayerBounds(item, transform, canvas) }
      })
    const summary = `Inspected ${counted(layers.length, 'layer')} at frame ${frame}.`
    const data = { frame, canvas, layers }
    // Contrast matters only within a report, so a plain inspection ends here without drawing.
    if (!report) return { summary, data }
    // Holds the reason why the snapshot can't be drawn. Contrast is then estimated, and the
    // summary says so.
    const undrawn = contrast ? tooLargeToDraw(snapshot) : undefined
    const renderFrame = contrast && !undrawn ? snapshotPictures(guard).frame : undefined
    const inspection = await inspectFrameLayers(
      { view, itemIds },
      { frame, safeArea, allItemIds: [...ids], contrast: renderFrame, probes: renderFrame },
    )
    // Drawing takes time, so the guard is asked again before the result goes out.
    guard.assertCurrent()
    const { text, issues } = inspection
    return {
      summary: undrawn ? `${summary} Contrast is estimated, as nothing was drawn: ${undrawn}` : summary,
      data: { ...data, report: text, issues },
    }
  })
}

/** The layout problems of layers that a script has just made, measured after the edit; it never undoes it. */
export async function receiptLayoutNotes(
  call: CapabilityCall,
  made: { itemIds: readonly string[]; safeArea?: SafeArea },
  context: EditGuard,
): Promise<string[]> {
  const snapshot = visualReadSnapshot([])
  return withSnapshotMedia(call, snapshot, context, (guard) =>
    measureNewLayers(
      made.itemIds,
      { view: viewOfSnapshot(snapshot), ...(made.safeArea && { safeArea: made.safeArea }) },
      snapshotPictures(guard).frame,
    ),
  )
}

function isVisibleAt({ type, hidden, from, durationInFrames }: TimelineItem, frame: number): boolean {
  // The end is exclusive: a clip from 30 with 60 frames shows at 30 to 89, so neighbouring clips
  // don't both count at the cut.
  return type !== 'audio' && !hidden && frame >= from && frame < from + durationInFrames
}

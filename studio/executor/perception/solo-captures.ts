/*
 * Renders chosen layers alone on a transparent ground and measures what they draw. The layers are
 * located on the open timeline, a snapshot is reduced to them, and captureSnapshot runs the
 * callback that draws the frame. The result is then cropped, scaled and encoded. Two pixel units
 * meet here: bounds are found in pixels of the rendered picture, while padding comes in, and all
 * edges are reported, in pixels of the canvas.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import type { EditGuard } from '@/base/abort-guard'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { refuseInvalid } from '../core/errors'
import type { LayerEdges, ToolResult } from '../records'
import { encodeEvidencePicture, scaleToLongEdge } from './evidence-picture'
import { openReviewTimeline } from './open-view'
import { drawnBounds, findSoloLayers, soloCopyAlongPath } from './solo-layers'
import { captureSnapshot, type TimelineCaptureContext } from './timeline-captures'
import { visualReadSnapshot } from './visual-snapshot'

type SoloRequest = Pick<ToolArgs<'read_layer_render'>, 'itemIds' | 'frame' | 'maxSize' | 'padding'>

/** px. Enough to see that there is nothing. */
const EMPTY_PICTURE_EDGE = 128

/** Layers alone on nothing, cut to what they draw. */
export function captureSoloLayers(
  call: CapabilityCall,
  request: SoloRequest,
  context: TimelineCaptureContext,
): Promise<ToolResult> {
  const { itemIds, frame } = request
  const scope = findSoloLayers(openReviewTimeline(), itemIds)
  // Layers that are missing or lie in different places end here, before any snapshot is made.
  if ('refused' in scope) return refuseInvalid(scope.refused)
  const { path, ids } = scope
  const solo = visualReadSnapshot([frame], (view) => soloCopyAlongPath(view, path, ids, frame))
  // Transparency is what makes the measuring work: on an opaque background every pixel would count
  // as drawn and the bounds would be the whole frame.
  const snapshot = { ...solo, backgroundColor: 'transparent' }
  const { fps, width, height } = snapshot
  const lines = [`${counted(ids.length, 'layer')} alone at timeline frame ${frame}`]
  return captureSnapshot(call, snapshot, { kind: 'solo layer', lines }, context, async (renderer, guard) => {
    const rendered = await renderer.frame(frame)
    const { warnings } = renderer
    return soloRenderResult(rendered, { ...request, ids, fps, canvas: { width, height }, warnings }, guard)
  })
}

async function soloRenderResult(
  rendered: OffscreenCanvas,
  solo: SoloRequest & { ids: string[]; fps: number; canvas: Size; warnings: string[] },
  { signal, assertCurrent }: EditGuard,
): Promise<ToolResult> {
  const { ids, frame, fps, canvas, maxSize, warnings } = solo
  const context = context2D(rendered)
  const drawn = drawnBounds(context.getImageData(0, 0, rendered.width, rendered.height))
  // Brings the padding to the scale of the rendered picture: 20 px on a canvas 1920 wide become 10
  // when the picture is 960 wide. Rounding keeps the crop on whole pixels.
  const padding = Math.round((solo.padding * rendered.width) / canvas.width)
  // With nothing drawn there are no bounds to cut to, so the whole empty picture is kept and shown
  // small.
  const crop = drawn ? growWithin(drawn, padding, rendered) : { left: 0, top: 0, ...sizeOf(rendered) }
  const picture = scaleToLongEdge(cutOut(rendered, crop), drawn ? maxSize : EMPTY_PICTURE_EDGE)
  const alt = `${counted(ids.length, 'layer')} alone at frame ${frame}`
  // PNG keeps the transparent ground around the layers, which JPEG can't hold.
  const image = await encodeEvidencePicture(picture, alt, signal, 'image/png')
  assertCurrent()

  // Leads back from rendered to canvas pixels, 2 in the example of 960 for 1920. The width alone
  // decides, so both sizes must have the same proportions.
  const scale = canvas.width / rendered.width
  // Taken from the tight bounds, without the padding; stays null when nothing is drawn, which also
  // chooses the summary.
  const measured = drawn && scaleEdges(drawn, scale)
  return {
    summary: measured
      ? `Rendered ${counted(ids.length, 'layer')} alone at frame ${frame}: ${measured.width}×${measured.height} px at ${measured.left},${measured.top}.`
      : `Nothing of these layers is drawn at frame ${frame}.`,
    images: [image],
    data: {
      kind: 'solo',
      frame,
      atSeconds: frame / fps,
      canvas,
      renderedItemIds: ids,
      measured: measured && { ...measured, ...centreOffset(measured, canvas) },
      crop: scaleEdges(crop, scale),
      imageId: image.id,
      imageSize: sizeOf(image),
      renderer: 'canonical-export',
      historicalEvidence: true,
      timelineChanged: false,
      warnings,
    },
  }
}

/** The edges with some room around them, as far as the picture goes. */
function growWithin({ left, top, width, height }: LayerEdges, padding: number, picture: Size): LayerEdges {
  // The left and top edges are clamped first and the size is counted from them. With left 5, width
  // 100 and padding 10, x is 0 and the width 115, not 120, since only 5 px were free on the left.
  const x = Math.max(0, left - padding)
  const y = Math.max(0, top - padding)
  return {
    left: x,
    top: y,
    width: Math.min(picture.width, left + width + padding) - x,
    height: Math.min(picture.height, top + height + padding) - y,
  }
}

function cutOut(canvas: OffscreenCanvas, { left, top, width, height }: LayerEdges): OffscreenCanvas {
  const cut = new OffscreenCanvas(width, height)
  // Drawn shifted by the corner of the crop, so that corner lands on 0,0 and the rest falls
  // outside the new canvas.
  cut.getContext('2d')?.drawImage(canvas, -left, -top)
  return cut
}

function scaleEdges({ left, top, width, height }: LayerEdges, scale: number): LayerEdges {
  return {
    left: Math.round(left * scale),
    top: Math.round(top * scale),
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  }
}

/** From the centre of the canvas, as transforms count. */
function centreOffset({ left, top, width, height }: LayerEdges, canvas: Size): { x: number; y: number } {
  // On a canvas of 1920×1080, edges at 100,50 with size 200×100 have their middle at 200,100,
  // which gives x -760 and y -440.
  return { x: left + width / 2 - canvas.width / 2, y: top + height / 2 - canvas.height / 2 }
}

function sizeOf({ width, height }: Size): Size {
  return { width, height }
}

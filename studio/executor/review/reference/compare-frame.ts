/*
 * Compares a rendered frame with a reference picture and returns both the measured comparison and
 * its text. The reference is a layer of the timeline, a library asset or a URL. It is drawn at the
 * pixel size of the render, so that the two pictures can be compared point by point. A reference
 * layer also sets the place where the picture goes; otherwise it is fitted to the whole canvas.
 */
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { resolveMediaUrl } from '@/storage/library/media-urls'
import { refuseInvalid } from '../../core/errors'
import type { Picture, RenderFrame } from '../../perception/backdrops'
import { canvasEdges } from '../../perception/layer-edges'
import { layerHandles } from '../../perception/layer-handles'
import { withoutLayers } from '../../perception/solo-layers'
import type { LayerEdges, ReviewTimeline } from '../../records'
import { comparedLayers, findReferenceLayer, referencePlacement } from './compared-layers'
import type { ReferenceComparison } from './records'
import { compareWithReference } from './reference-comparison'
import { referenceReportText } from './reference-report'

/**
 * Told apart by which key is present, so each form has to keep its own.
 */
export type ReferencePicture = { itemId: string } | { assetId: string } | { url: string }

/** px, of the longer side. */
const COMPARE_RENDER_SIZE = 960

/** Compares a frame with a picture that fills the canvas, or with an image layer where that one draws it. */
export async function compareFrame(
  view: ReviewTimeline,
  request: { frame: number; reference: ReferencePicture; itemIds?: readonly string[] },
  renderFrame: RenderFrame,
): Promise<{ comparison: ReferenceComparison; report: string }> {
  const { frame, reference, itemIds } = request
  const layer = 'itemId' in reference ? findReferenceLayer(view, reference.itemId) : undefined
  const placement = layer ? referencePlacement(layer, view, frame) : canvasEdges(view)
  const layers = comparedLayers(view, frame, { itemIds, referenceId: layer?.id })
  // The reference layer is taken out of the render; otherwise the picture would be compared with
  // itself.
  const rendered = layer ? withoutLayers(view, [layer.id]) : view
  const render = inSrgb(await renderFrame(frame, COMPARE_RENDER_SIZE, rendered))
  const mediaId = 'assetId' in reference ? reference.assetId : layer?.mediaId
  // A URL is used as it is; an asset or a layer is looked up by its media id. A layer without one
  // ends in the refusal below.
  const url = 'url' in reference ? reference.url : mediaId && (await resolveMediaUrl(mediaId))
  if (!url) return refuseInvalid('The file of the reference picture is missing. Relink it first.')
  // The last argument turns canvas pixels into render pixels: 960 / 1920 = 0.5.
  const picture = await drawReferencePicture(url, placement, render, render.width / view.width)
  const comparison = compareWithReference(view, render, picture, layers)
  const handles = layerHandles(view.items.map(({ id }) => id))
  return { comparison, report: referenceReportText(comparison, (id) => handles.get(id) ?? id) }
}

/** Fitted into its place on the canvas, at the size of the render. */
async function drawReferencePicture(
  url: string,
  box: LayerEdges,
  { width, height }: Size,
  scale: number,
): Promise<Picture> {
  const image = new Image()
  // Has to be set before `src`: a picture from another origin loaded without it taints the canvas,
  // and `getImageData` then throws.
  image.crossOrigin = 'anonymous'
  image.src = url
  try {
    await image.decode().catch(() => refuseInvalid('The reference is not a picture that can be read.'))
    const { naturalWidth, naturalHeight } = image
    // The smaller ratio keeps the whole picture inside the box. 400 × 200 in a box of 800 × 800 at
    // scale 0.5 gives min(2, 4) × 0.5 = 1, so it is drawn at 400 × 200, centred, with the rest of
    // the box left transparent.
    const fit = Math.min(box.width / naturalWidth, box.height / naturalHeight) * scale
    const drawn = { width: naturalWidth * fit, height: naturalHeight * fit }
    const context = context2D(new OffscreenCanvas(width, height))
    context.imageSmoothingQuality = 'high'
    context.drawImage(
      image,
      (box.left + box.width / 2) * scale - drawn.width / 2,
      (box.top + box.height / 2) * scale - drawn.height / 2,
      drawn.width,
      drawn.height,
    )
    return context.getImageData(0, 0, width, height)
  } finally {
    // Runs after a failure too, and lets go of the decoded picture.
    image.removeAttribute('src')
  }
}

/** Colours are told as layers store them, whatever the canvas holds. */
function inSrgb(picture: Picture): Picture {
  // Anything that is not `ImageData` goes back unchanged, as does a picture already in sRGB.
  if (!(picture instanceof ImageData) || picture.colorSpace === 'srgb') return picture
  const context = context2D(new OffscreenCanvas(picture.width, picture.height))
  context.putImageData(picture, 0, 0)
  return context.getImageData(0, 0, picture.width, picture.height)
}

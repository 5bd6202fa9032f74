/*
 * Turns a text or image layer into drafts of shape layers, as it looks at one frame.
 * `prepareShapeConversion` works out the box and picks one of three ways: text is evaluated and
 * outlined, an SVG file is parsed, and other pictures are traced by colour. Each way returns its
 * drafts placed in that box. Refusals are thrown as `TextError`, including the case where no draft
 * has a path.
 */
import { localAndWorldTransform } from '@/animation/values/parents'
import { movePath } from '@/animation/values/shape-paths'
import type { Size } from '@/base/geometry'
import { newReason, TextError } from '@/base/text-error'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Canvas, ImageItem, ShapeDraft, TextItem } from '@/document/records'
import { computeCroppedPlacement, normalizeCrop } from '@/document/values/crop'
import { openTransformResolver } from '@/editing/structure/parents'
import { parseSvgDocument } from '@/storage/intake/svg-document'
import { convertShapeToLayers } from '@/storage/intake/svg-layers'
import { getMediaFileById, getMediaMetadataById } from '@/storage/library/media-lookup'
import { convertTextToShapes } from '@/text/drawing/text-shapes'
import { evaluateTextStyleAtFrame } from '@/text/layout/item-text'
import { colorDraft, moveDraft } from './converted-layers'
import { isSvgPicture } from './convertible-layers'
import { outlineStroke } from './stroke-to-fill'
import { openWorkingPicture, runTrace, workingSide } from './trace/trace-client'

/** What a layer becomes, ready for `convertToShapes`. */
export interface PreparedConversion {
  source: 'text' | 'svg' | 'picture'
  /**
   * At least one has a path, though others may be without.
   */
  drafts: ShapeDraft[]
  /**
   * The size of the layer before its content scale.
   */
  box: Size
  /** In words. */
  skipped: string[]
}

/**
 * Used for traced pictures; text and SVG files pay no heed to it.
 */
export interface TraceSettings {
  colors: number
  /** 0 to 100. */
  detail: number
}

export const USUAL_TRACE: TraceSettings = { colors: 6, detail: 50 }

/** Takes the layer as it shows at a frame of the timeline; nothing changes. The sentence of a refusal is to be shown. */
export async function prepareShapeConversion(
  item: TextItem | ImageItem,
  frame: number,
  canvas: Canvas,
  trace: TraceSettings = USUAL_TRACE,
): Promise<PreparedConversion> {
  const { world } = localAndWorldTransform(item, openTransformResolver(frame, canvas))
  const { contentScaleX = 1, contentScaleY = 1 } = world
  // Takes the content scale out again: a width of 300 at a scale of 1.5 gives a box of 200.
  const box = { width: world.width / contentScaleX, height: world.height / contentScaleY }
  const conversion =
    item.type === 'text'
      ? await convertText(item, frame, canvas, box)
      : isSvgPicture(item.mediaId)
        ? await convertSvg(item, box)
        : await convertPicture(item, box, trace)
  // Checked here for all three ways, so a caller never gets a result with nothing to draw.
  if (conversion.drafts.some(({ paths }) => paths.length > 0)) return { ...conversion, box }
  throw new TextError(newReason('errors.nothingToShape'))
}

async function convertText(
  item: TextItem,
  frame: number,
  canvas: Canvas,
  box: Size,
): Promise<Omit<PreparedConversion, 'box'>> {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  // Keyframes count from the start of the item: frame 130 of an item that begins at 100 is its
  // frame 30.
  const shown = evaluateTextStyleAtFrame(item, keyframes, frame - item.from, { fps: canvas.fps, canvas })
  const { textCounter, textChanges } = item
  // The counter and the changes come from the item itself and win over what the evaluated style
  // may hold under these names.
  return { source: 'text', ...(await convertTextToShapes({ ...shown, textCounter, textChanges }, box)) }
}

async function convertSvg(item: ImageItem, box: Size): Promise<Omit<PreparedConversion, 'box'>> {
  // Softness is set aside because it is no edge, and alone it doesn't stop the conversion.
  const { softness: _, ...edges } = normalizeCrop(item.crop)
  // Refused before the file is opened, as the shapes below are placed without a crop.
  if (Object.values(edges).some((edge) => edge > 0)) {
    throw new TextError(newReason('errors.shapesCrop'))
  }
  const { mediaRect } = computeCroppedPlacement(...sourceSizeOf(item), box.width, box.height, undefined)
  const file = await openPicture(item)
  const { shapes, skipped } = parseSvgDocument(await file.text(), mediaRect)
  const drafts = shapes.flatMap((shape, index) => convertShapeToLayers(shape, index, outlineStroke))
  return { source: 'svg', drafts: drafts.map((draft) => moveDraft(draft, mediaRect)), skipped }
}

async function convertPicture(
  item: ImageItem,
  box: Size,
  { colors, detail }: TraceSettings,
): Promise<Omit<PreparedConversion, 'box'>> {
  const crop = normalizeCrop(item.crop)
  // The crop is applied on opening, so the traced pixels cover just the part that shows.
  const { pixels } = await openWorkingPicture(await openPicture(item), workingSide(detail), crop)
  const { width, height } = pixels
  const { shapes } = await runTrace({ pixels, detail, colors, as: 'shapes', lines: [] })
  const { cropViewportRect: shown } = computeCroppedPlacement(
    ...sourceSizeOf(item),
    box.width,
    box.height,
    crop,
  )
  // From traced pixels to the place of the cropped picture in the box. If 400 traced pixels show
  // 200 px wide from x = 30, then x = 100 lands at 100 * 0.5 + 30 = 80.
  const toBox = { a: shown.width / width, b: 0, c: 0, d: shown.height / height, e: shown.x, f: shown.y }
  const drafts = shapes.map(({ color, paths }, at) =>
    colorDraft(
      `Color ${at + 1}`,
      color,
      paths.map((path) => movePath(path, toBox)),
    ),
  )
  return { source: 'picture', drafts, skipped: [] }
}

/**
 * A layer without media, a failed lookup and a file that isn't there all end in the same refusal.
 */
async function openPicture({ mediaId }: ImageItem): Promise<Blob> {
  const file = mediaId === undefined ? null : await getMediaFileById(mediaId).catch(() => null)
  if (!file) throw new TextError(newReason('errors.pictureLost'))
  return file
}

function sourceSizeOf({
  mediaId,
  sourceWidth = 0,
  sourceHeight = 0,
}: ImageItem): [width: number, height: number] {
  const media = getMediaMetadataById(mediaId)
  // `||` rather than `??`, so that a stored size of 0 also falls back to that of the item. It
  // stays 0 if neither knows one.
  return [media?.width || sourceWidth, media?.height || sourceHeight]
}

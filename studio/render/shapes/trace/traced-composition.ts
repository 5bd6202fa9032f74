/*
 * Turns a planned trace into a composition of texts, coloured shapes and cut-out images, each on a
 * track of its own. Texts and paths come in px of the traced picture and are scaled up to the
 * composition, while pictures keep their given places. The three lists are then joined in stacking
 * order, and tracks are matched to layers by their index in that joined list.
 */
import { movePath } from '@/animation/values/shape-paths'
import type { Rect } from '@/base/geometry'
import { newId } from '@/base/ids'
import { createTrack } from '@/document/core/tracks'
import type { Composition, ImageItem, ShapeItem, TextItem, TimelineItem } from '@/document/records'
import { boundsOfPaths } from '@/document/values/shape-path'
import { transformOfBox } from '@/render/layers/layer-placement'
import { colorDraft, shapeFieldsOf } from '../converted-layers'
import type { TracedPicture, TracePreparation } from '../trace-picture'
import { LINE_HEIGHT, TRACED_FONT } from './text-fit'

const LONGEST_LABEL = 60

type Layer = Omit<TextItem, 'trackId'> | Omit<ShapeItem, 'trackId'> | Omit<ImageItem, 'trackId'>

/** The texts on top, then the colours from the rarest down, then cut-outs over the picture. */
export function buildTracedComposition(
  preparation: TracePreparation,
  pictures: readonly TracedPicture[],
  fps: number,
  durationInFrames: number,
): Composition {
  const { name, width, height, tracedWidth, plan } = preparation
  // From px of the traced picture to px of the composition: 1920 over 960 gives 2, so a font size
  // of 20.33 becomes 40.7 after rounding to tenths.
  const scale = width / tracedWidth
  const canvas = { width, height }
  // In another format the picture stays in one piece.
  const constraints = { horizontal: 'center', vertical: 'center' } as const
  // A function rather than a shared object, so that each layer gets an id of its own.
  const base = () => ({ id: newId(), from: 0, durationInFrames, constraints })

  const texts = plan.texts.map(
    ({ text, fontSize, fontWeight, color, layer }): Layer => ({
      ...base(),
      type: 'text',
      label: text.slice(0, LONGEST_LABEL),
      text,
      color,
      fontWeight,
      fontSize: Math.round(fontSize * scale * 10) / 10,
      fontFamily: TRACED_FONT,
      fontStyle: 'normal',
      textAlign: 'center',
      verticalAlign: 'middle',
      lineHeight: LINE_HEIGHT,
      letterSpacing: 0,
      textPadding: 0,
      transform: transformOfBox(scaled(layer, scale), canvas),
    }),
  )
  const grow = { a: scale, b: 0, c: 0, d: scale, e: 0, f: 0 }
  const shapes = plan.shapes.flatMap(({ color, paths }, at): Layer[] => {
    const draft = colorDraft(
      `Color ${at + 1}`,
      color,
      paths.map((path) => movePath(path, grow)),
    )
    const bounds = boundsOfPaths(draft.paths)
    // A colour without bounds gives no layer, but the others keep their numbers, so "Color 3" may
    // follow "Color 1".
    if (!bounds) return []
    const fields = shapeFieldsOf(draft, bounds, 1)
    return [
      { ...base(), type: 'shape', label: draft.label, ...fields, transform: transformOfBox(bounds, canvas) },
    ]
  })
  // Left and top go in unscaled, unlike texts and paths, so they must already be px of the
  // composition.
  const images = pictures.map(
    ({ name: label, left, top, mediaId, ...size }): Layer => ({
      ...base(),
      type: 'image',
      label,
      mediaId,
      src: '',
      sourceStart: 0,
      sourceWidth: size.width,
      sourceHeight: size.height,
      transform: transformOfBox({ x: left, y: top, ...size }, canvas),
    }),
  )

  // Reversed only after the labels are given, so "Color 1" is the lowest of the shapes.
  const layers = [...texts, ...shapes.reverse(), ...images.reverse()]
  // Must keep the order of `layers`, as the items below find their track by the same index.
  const tracks = layers.map(({ label }, order) =>
    createTrack({ tracks: [], kind: 'video', order, name: label }),
  )
  return {
    id: newId(),
    name,
    editorKind: 'composite-2d',
    items: layers.map((layer, at) => ({ ...layer, trackId: tracks[at]!.id }) as TimelineItem),
    tracks,
    transitions: [],
    keyframes: [],
    fps,
    width,
    height,
    durationInFrames,
    backgroundColor: 'transparent',
  }
}

function scaled({ x, y, width, height }: Rect, scale: number): Rect {
  return { x: x * scale, y: y * scale, width: width * scale, height: height * scale }
}

/*
 * Turns a text, as it shows at one frame, into drafts of vector shapes and a list of what got
 * lost. Glyph outlines and decoration bars are gathered by colour, and each colour becomes one
 * shape. The drafts are ordered from the bottom up: background, then a separate stroke shape if
 * one is needed, then the colours. Limits are checked once the paths are known and before the
 * letter shapes are drafted, so a text that is too long throws and yields no partial result.
 */
import { placePoint } from '@/animation/values/box-matrix'
import { formatHexColor, parseHexColor } from '@/base/color'
import type { Rect, Size } from '@/base/geometry'
import { parseSvgPathData, rectanglePathData } from '@/base/svg-path-data'
import { newReason, TextError } from '@/base/text-error'
import type {
  LayerStyles,
  ShapeDraft,
  ShapePath,
  ShapeStyle,
  TextItem,
  TextShadow,
  TextStroke,
} from '@/document/records'
import { MAX_SHAPE_VERTICES, shapePathOfCurves } from '@/document/values/shape-path'
import { missingFonts } from '../fonts/loading'
import type { GlyphOutline } from '../records'
import { glyphCurves } from './glyph-curves'
import { outlineTextGlyphs } from './outlines'

export interface TextOutlineResult {
  /** Bottom first. */
  drafts: ShapeDraft[]
  /** What the shapes do not carry, in words. */
  skipped: string[]
}

const MAX_PATHS = 4000

/** What moves or changes a text and has no meaning for a shape. */
const LOST_FIELDS: Partial<Record<keyof TextItem, string>> = {
  textMotion: 'text motion',
  textAnimators: 'text animators',
  textChanges: 'changes of the words',
  textCounter: 'the counter',
  textCaret: 'the typing caret',
}

/** Takes the text as it shows at one frame. Strokes and shadows stay settings of the shapes. */
export async function convertTextToShapes(item: TextItem, box: Size): Promise<TextOutlineResult> {
  // Asks for one glyph more than allowed, so that an excess shows up in the count below and is not
  // mistaken for a text of exactly the permitted length.
  const { glyphs, bars, layout, missing, unreadFamilies } = await outlineTextGlyphs(item, box, MAX_PATHS + 1)
  // Fails only when nothing at all could be outlined and fonts are to blame. If some glyphs came
  // through, the conversion goes on and the missing characters are reported in `skipped`.
  if (glyphs.length === 0 && unreadFamilies.length > 0) throw new TextError(missingFonts(unreadFamilies))
  const { label, backgroundColor, backgroundRadius } = item
  // A map keeps the order of insertion, so colours stack in the order they first appear, with
  // those of the letters before any that only bars use. Keys are compared as strings: the same
  // colour written in two ways gives two shapes.
  const pathsByColor = new Map<string, ShapePath[]>()
  const add = (color: string, paths: readonly ShapePath[]) => {
    const known = pathsByColor.get(color)
    if (known) known.push(...paths)
    else pathsByColor.set(color, [...paths])
  }
  for (const glyph of glyphs) add(glyph.color, letterPaths(glyph))
  for (const { path, color } of bars) add(color, pathsOfData(path))

  const drafts =
    backgroundColor && layout.background
      ? [backgroundDraft(label, layout.background, backgroundColor, backgroundRadius)]
      : []
  const colors = [...pathsByColor]
  // The background counts as a path of its own. Vertices are counted per colour, as each colour is
  // drafted as a separate shape.
  const isTooLong =
    glyphs.length + bars.length + drafts.length > MAX_PATHS ||
    colors.some(([, paths]) => countVertices(paths) > MAX_SHAPE_VERTICES)
  if (isTooLong) throw new TextError(newReason('errors.textTooLong'))

  const stroke = item.stroke && item.stroke.width > 0 ? item.stroke : undefined
  // With several colours, a stroke on each shape would let the outline of a later colour cover
  // letters of an earlier one. All outlines therefore go into one shape underneath, as `paintLine`
  // does on the canvas. A single colour can carry its own stroke.
  const strokesApart = stroke !== undefined && colors.length > 1
  if (strokesApart) {
    const all = colors.flatMap(([, paths]) => paths)
    drafts.push(glyphShapeDraft(item, `${label} stroke`, all, undefined, stroke))
  }
  // The separate stroke shape already casts the shadow; leaving it on the colours too would cast
  // it again, onto the outlines.
  const own = strokesApart ? { ...item, textShadow: undefined } : item
  for (const [color, paths] of colors) {
    drafts.push(glyphShapeDraft(own, label, paths, color, strokesApart ? undefined : stroke))
  }
  const letters = missing.join('')
  const lost = Object.entries(LOST_FIELDS).filter(([field]) => hasContent(item[field as keyof TextItem]))
  const hasLostLines = layout.lines.some((line) => line.onPath?.decorations.length)
  return {
    drafts,
    skipped: [
      ...(letters ? [`characters without outlines (${letters})`] : []),
      ...lost.map(([, words]) => words),
      ...(hasLostLines ? ['lines along the path'] : []),
    ],
  }
}

function glyphShapeDraft(
  item: Pick<TextItem, 'textShadow'>,
  label: string,
  paths: ShapePath[],
  fillColor: string | undefined,
  stroke: TextStroke | undefined,
): ShapeDraft {
  const layerStyles = item.textShadow && shadowStyles(item.textShadow)
  // Without a fill colour the shape is an outline only: the fill is switched off and the black
  // merely fills the field.
  const style: ShapeStyle = {
    fillColor: fillColor ?? '#000000',
    fillEnabled: fillColor !== undefined,
    fillRule: 'nonzero',
    ...strokeStyle(stroke, fillColor !== undefined),
    // The letters cast their shadow, not their edges alone.
    ...(stroke && !fillColor && layerStyles && { extraFills: [{ color: stroke.color }] }),
  }
  // Each call of `style` builds a new object, so changing a top-level field of one result leaves
  // the next untouched.
  return { label, paths, opacity: 1, style: () => ({ ...style, ...(layerStyles && { layerStyles }) }) }
}

/** Half of a text's stroke lies under its letters. */
function strokeStyle(stroke: TextStroke | undefined, isBehind: boolean): ShapeStyle {
  // A stroke is centred on the edge, so the width is doubled to keep the wanted part outside: 3
  // becomes 6, with 3 showing. If the shape also has a fill, the stroke goes behind it through
  // `extraStrokes` and the main stroke stays off.
  if (!stroke) return { strokeEnabled: false, strokeWidth: 0 }
  const { color, width } = stroke
  const joint = { strokeLineJoin: 'round' } as const
  if (!isBehind) return { strokeEnabled: true, strokeColor: color, strokeWidth: 2 * width, ...joint }
  const extraStrokes = [{ color, width: 2 * width, behindFill: true }]
  return { strokeEnabled: false, strokeWidth: 0, extraStrokes, ...joint }
}

/**
 * Turns offsets into distance and angle. A shadow 4 to the right and 4 down gives a distance of
 * about 5.66 and an angle of 135 degrees, with the light at the upper left. A colour that cannot
 * be parsed becomes opaque black.
 */
function shadowStyles({ offsetX, offsetY, blur, color }: TextShadow): LayerStyles {
  const [red, green, blue, opacity] = parseHexColor(color) ?? [0, 0, 0, 1]
  return {
    dropShadow: {
      color: formatHexColor([red, green, blue]),
      opacity,
      size: blur,
      spread: 0,
      distance: Math.hypot(offsetX, offsetY),
      // The light stands across from where the shadow falls.
      angle: (Math.atan2(offsetY, -offsetX) * 180) / Math.PI,
    },
  }
}

function backgroundDraft(label: string, rect: Rect, color: string, wantedRadius = 0): ShapeDraft {
  // The same clamp as in `fillTextBackground`, so the corners match the drawn text.
  const radius = Math.min(Math.max(0, wantedRadius), rect.width / 2, rect.height / 2)
  return {
    label: `${label} background`,
    paths: pathsOfData(rectanglePathData(rect, radius, radius)),
    opacity: 1,
    style: () => ({ fillColor: color, fillEnabled: true, strokeEnabled: false, strokeWidth: 0 }),
  }
}

function letterPaths({ glyph, matrix, scale }: GlyphOutline): ShapePath[] {
  // Glyph outlines count y upwards while the canvas counts it downwards, hence the minus. At scale
  // 0.02 the point (500, 700) becomes (10, -14) before the matrix places it.
  const place = (x: number, y: number) => placePoint(matrix, { x: x * scale, y: -y * scale })
  return glyphCurves(glyph.commands, place).map((curves) => shapePathOfCurves(curves, true))
}

function pathsOfData(data: string): ShapePath[] {
  // Unlike letter contours, which are always closed, parsed paths keep their own closed flag.
  return parseSvgPathData(data).map(({ curves, closed }) => shapePathOfCurves(curves, closed))
}

function countVertices(paths: readonly ShapePath[]): number {
  return paths.reduce((sum, { vertices }) => sum + vertices.length, 0)
}

/**
 * An empty object or list counts as nothing lost, and so does any value that is not an object.
 */
function hasContent(value: unknown): boolean {
  return typeof value === 'object' && value !== null && Object.keys(value).length > 0
}

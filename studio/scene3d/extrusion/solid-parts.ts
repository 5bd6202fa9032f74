/*
 * Turns a text or shape layer into extruded parts, each a mesh with its matrix, colours and alpha,
 * together with notices on what could not be kept. Both entry points first refuse what has no
 * solid form, then describe every glyph, bar, fill or stroke as an outline with a key. The shared
 * last step fetches the meshes for those outlines and pairs them up again by position. Because an
 * outline is a function beside its key, the key has to name everything that shapes the geometry.
 */
import type { Size } from '@/base/geometry'
import { IDENTITY4, type Matrix4, multiply4 } from '@/base/matrix4'
import { parseSvgPathData } from '@/base/svg-path-data'
import { isMaskActive } from '@/document/core/picture-traits'
import type { Extrusion, ShapeItem, ShapePath, TextItem, TimelineItem } from '@/document/records'
import { isCornerPinActive } from '@/document/values/corner-pin'
import { activeLayerStyles } from '@/document/values/layer-styles'
import type { OutlinedText, TextFrameInfo } from '@/text/records'
import { liftFlat } from '../math/layer-model'
import type { SolidPart } from '../pass/records'
import type { SolidNotice } from '../records'
import { extrudeOutlines, type KeyedOutline } from './extrusion-cache'
import { type LetterMotion, letterMotions } from './letter-motion'
import { flattenPath, ringsOfCurves, ringsOfGlyph, ringsOfShape } from './outline'
import { outlineStrokeForExtrusion } from './stroke-outline'

export type OutlineText = (item: TextItem, size: Size, letterLimit: number) => Promise<OutlinedText>

/**
 * A refused layer has no parts and one notice with `flat` set; a pending one has neither parts nor
 * notices, so `isPending` alone tells it from a layer with nothing to show.
 */
export interface SolidParts {
  parts: SolidPart[]
  notices: SolidNotice[]
  /** Its parts are still to come. */
  isPending?: true
}

/**
 * Matrix, colour and motion stay out of the key, as they place and paint a mesh without changing
 * it.
 */
interface PartOutline extends KeyedOutline {
  matrix: Matrix4
  color: string
  motion?: LetterMotion | null
}

/**
 * A text of exactly 2000 glyphs is still extruded; one more makes the whole layer flat.
 */
const MOST_LETTERS = 2000
export async function shapeSolidParts(
  shape: ShapeItem,
  paths: readonly ShapePath[],
  spec: Extrusion,
  patienceMs: number,
): Promise<SolidParts> {
  const { fillEnabled, fillColor, fillRule, strokeEnabled, strokeColor = '#000000', strokeWidth = 0 } = shape
  // A stroke counts as enabled unless it is switched off, but without a width it is 0 px wide and
  // so absent.
  const hasStroke = strokeEnabled !== false && strokeWidth > 0
  // One unsupported paint refuses the whole shape, fill included. Dashes, trims and tapers matter
  // only while there is a stroke to carry them.
  if (shape.extraFills?.length || shape.extraStrokes?.length || (hasStroke && isStrokeShaped(shape))) {
    return flat('paint_not_extruded')
  }
  const { strokeLineCap, strokeLineJoin, strokeMiterLimit } = shape
  const form = { strokeWidth, strokeLineCap, strokeLineJoin, strokeMiterLimit }
  const pathKey = JSON.stringify(paths)
  const strokeKey = hasStroke ? JSON.stringify(form) : ''
  // The same rings are cut out of the fill and extruded as the stroke, so the two solids meet at
  // one edge instead of overlapping. A 10 px stroke around a square from 0 to 100 leaves a fill
  // from 5 to 95 and itself spans -5 to 105.
  const strokeRings = () =>
    paths.flatMap((path) => outlineStrokeForExtrusion(flattenPath(path), path.closed, form))
  const outlines: PartOutline[] = []
  if (fillColor && fillEnabled !== false) {
    // The stroke's form belongs in the fill's key because the cut changes the fill's mesh; without
    // a stroke that part stays empty.
    outlines.push({
      key: `shape:${pathKey}:${fillRule ?? 'nonzero'}:${strokeKey}`,
      outline: () => ({
        rings: ringsOfShape(paths),
        rule: fillRule,
        ...(hasStroke && { cut: strokeRings() }),
      }),
      matrix: IDENTITY4,
      color: fillColor,
    })
  }
  if (hasStroke) {
    const key = `stroke:${pathKey}:${strokeKey}`
    outlines.push({ key, outline: () => ({ rings: strokeRings() }), matrix: IDENTITY4, color: strokeColor })
  }
  return extrude(shape, outlines, spec, patienceMs)
}

/** Dashed, trimmed or tapered. */
function isStrokeShaped(shape: ShapeItem): boolean {
  // The defaults describe a plain stroke, so a field that is not set never counts as shaping.
  const { strokeDash = 0, trimPathStart = 0, trimPathEnd = 100 } = shape
  const { taperStartLength = 0, taperEndLength = 0 } = shape
  return strokeDash > 0 || trimPathStart > 0 || trimPathEnd < 100 || taperStartLength + taperEndLength > 0
}

export async function textSolidParts(
  text: TextItem,
  size: Size,
  spec: Extrusion,
  outlineText: OutlineText,
  frame: TextFrameInfo,
  patienceMs: number,
): Promise<SolidParts> {
  // Asking for one letter beyond the limit lets the count below tell a text of 2000 glyphs from a
  // longer one, even if the outliner stops at the limit. A rejected promise ends in the same
  // notice as a font family that was not read.
  const outlined = await outlineText(text, size, MOST_LETTERS + 1).catch(() => null)
  if (!outlined || outlined.unreadFamilies.length > 0) return flat('not_outlined')
  const { glyphs, bars, layout, missing } = outlined
  if (glyphs.length > MOST_LETTERS) return flat('too_many_letters')
  if (missing.length > 0) return flat('missing_glyphs', missing.join(' '))
  const motionOf = letterMotions(text, size, layout, frame)
  // Equal letters of one face and scale share a key, so the second 'o' of a word differs from the
  // first only in matrix, colour and motion.
  const letters = glyphs.map(
    ({ glyph, faceKey, glyphId, scale, matrix, color, line, middle }): PartOutline => ({
      key: `glyph:${faceKey}:${glyphId}:${scale}`,
      outline: () => ({ rings: ringsOfGlyph(glyph.commands, scale) }),
      matrix: liftFlat(matrix, { x: 0, y: 0 }),
      color,
      motion: motionOf?.(line, middle),
    }),
  )
  // Bar paths are already in the layer's px, hence the identity matrix. They carry no motion and
  // stand still while letters move.
  const lines = bars.map(
    ({ path, color }): PartOutline => ({
      key: `bar:${path}`,
      outline: () => ({ rings: ringsOfCurves(parseSvgPathData(path)) }),
      matrix: IDENTITY4,
      color,
    }),
  )
  return extrude(text, [...letters, ...lines], spec, patienceMs)
}

function flat(code: SolidNotice['code'], characters?: string): SolidParts {
  return { parts: [], notices: [{ code, flat: true, ...(characters && { characters }) }] }
}

async function extrude(
  item: TimelineItem,
  outlines: readonly PartOutline[],
  spec: Extrusion,
  patienceMs: number,
): Promise<SolidParts> {
  const meshes = await extrudeOutlines(outlines, spec, patienceMs)
  if (meshes === 'pending') return { parts: [], notices: [], isPending: true }
  const parts: SolidPart[] = []
  let isBevelClamped = false
  // The meshes come in the order of the outlines, so the index is what ties a mesh to its matrix
  // and paint.
  for (const [at, { matrix, color, motion }] of outlines.entries()) {
    const { geometryKey, result } = meshes[at]!
    // A single failed outline drops the parts gathered so far. This comes before the alpha test,
    // so a letter that is still invisible can flatten the layer too.
    if (!result.ok) return flat(result.reason)
    isBevelClamped ||= result.isBevelClamped
    // The bevel follows the side and the back follows the front: white text with a red side gets a
    // red bevel and a white back.
    const side = spec.sideColor ?? color
    const colors = { front: color, side, bevel: spec.bevelColor ?? side, back: spec.backColor ?? color }
    const part = { geometryKey, mesh: result.mesh, matrix, colors, alpha: 1 }
    if (!motion) parts.push(part)
    else if (motion.alpha > 0) {
      const moved = multiply4(motion.matrix, matrix)
      parts.push({ ...part, matrix: moved, colors: motion.tint(colors), alpha: motion.alpha })
    }
  }
  const notices: SolidNotice[] = []
  if (isBevelClamped) notices.push({ code: 'bevel_clamped', flat: false })
  // While no letter is visible there is no solid that could lack these settings, so nothing is
  // reported.
  if (parts.length > 0 && hasPlaneSettings(item)) notices.push({ code: 'plane_settings', flat: false })
  return { parts, notices }
}

/** What is done to a layer's picture, which solids have none of. */
function hasPlaneSettings({ effects, layerStyles, masks, cornerPin }: TimelineItem): boolean {
  const hasEffects = effects?.some(({ enabled }) => enabled !== false)
  const isCut = masks?.some(isMaskActive)
  return Boolean(hasEffects || isCut || activeLayerStyles(layerStyles) || isCornerPinActive(cornerPin))
}

import type { Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { IDENTITY4, type Matrix4 } from '@/base/matrix4'
import type { Extrusion, ShapeItem, ShapePath, TextItem } from '@/document/records'
import { parseSvgPathData } from '@/text/layout/svg-path-data'
import type { GlyphOutline } from '@/text/records'
import { liftFlat } from '../math/layer-model'
import type { SolidPart } from '../pass/records'
import type { SolidNotice } from '../records'
import { buildExtrudedMesh, type ExtrudedMeshResult } from './extruded-mesh'
import { type Ring, ringsOfCurves, ringsOfGlyph, ringsOfShape } from './outline'
import type { FillRule } from './polygons'

/** The letters of a text as their fonts draw them; `missing` names those without an outline. */
export interface OutlinedText {
  glyphs: readonly GlyphOutline[]
  /** Underlines and the like, as path data. */
  bars: readonly { path: string; color: string }[]
  missing: readonly string[]
}

export type OutlineText = (item: TextItem, size: Size, letterLimit: number) => Promise<OutlinedText>

export interface SolidParts {
  parts: SolidPart[]
  notices: SolidNotice[]
}

interface PartOutline {
  /** Equal keys have equal outlines. */
  key: string
  rings(): Ring[]
  rule?: FillRule
  matrix: Matrix4
  color: string
}

export const MOST_LETTERS = 2000
const KEPT_MESHES = 1000

const meshes = new LruCache<string, ExtrudedMeshResult>({ maxEntries: KEPT_MESHES })

export function shapeSolidParts(shape: ShapeItem, paths: readonly ShapePath[], spec: Extrusion): SolidParts {
  const { fillColor, fillRule, strokeEnabled, strokeWidth = 0, extraFills, extraStrokes } = shape
  if ((strokeEnabled !== false && strokeWidth > 0) || extraFills?.length || extraStrokes?.length) {
    return flat('paint_not_extruded')
  }
  if (!fillColor) return { parts: [], notices: [] }
  const rings = () => ringsOfShape(paths)
  const key = `shape:${JSON.stringify(paths)}:${fillRule ?? 'nonzero'}`
  return extrude([{ key, rings, rule: fillRule, matrix: IDENTITY4, color: fillColor }], spec)
}

export async function textSolidParts(
  text: TextItem,
  size: Size,
  spec: Extrusion,
  outlineText: OutlineText,
): Promise<SolidParts> {
  const outlined = await outlineText(text, size, MOST_LETTERS + 1).catch(() => null)
  if (!outlined) return flat('not_outlined')
  const { glyphs, bars, missing } = outlined
  if (glyphs.length > MOST_LETTERS) return flat('too_many_letters')
  if (missing.length > 0) return flat('missing_glyphs', missing.join(' '))
  const letters = glyphs.map(
    ({ glyph, faceKey, glyphId, scale, matrix, color }): PartOutline => ({
      key: `glyph:${faceKey}:${glyphId}:${scale}`,
      rings: () => ringsOfGlyph(glyph.commands, scale),
      matrix: liftFlat(matrix, { x: 0, y: 0 }),
      color,
    }),
  )
  const lines = bars.map(
    ({ path, color }): PartOutline => ({
      key: `bar:${path}`,
      rings: () => ringsOfCurves(parseSvgPathData(path)),
      matrix: IDENTITY4,
      color,
    }),
  )
  return extrude([...letters, ...lines], spec)
}

function flat(code: string, characters?: string): SolidParts {
  return { parts: [], notices: [{ code, flat: true, ...(characters && { characters }) }] }
}

function extrude(outlines: readonly PartOutline[], spec: Extrusion): SolidParts {
  const { sideColor, bevelColor, backColor, ...form } = spec
  const formKey = JSON.stringify(form)
  const parts: SolidPart[] = []
  let isBevelClamped = false
  for (const { key, rings, rule, matrix, color } of outlines) {
    const geometryKey = `${key}:${formKey}`
    const result = meshes.get(geometryKey) ?? buildExtrudedMesh(rings(), spec, rule)
    meshes.set(geometryKey, result)
    if (!result.ok) return flat(result.reason)
    isBevelClamped ||= result.isBevelClamped
    const side = sideColor ?? color
    const colors = { front: color, side, bevel: bevelColor ?? side, back: backColor ?? color }
    parts.push({ geometryKey, mesh: result.mesh, matrix, colors, alpha: 1 })
  }
  return { parts, notices: isBevelClamped ? [{ code: 'bevel_clamped', flat: false }] : [] }
}

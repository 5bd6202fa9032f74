/*
 * Checks the solids built from shape and text layers: the place and size of their parts, their
 * colours, shared meshes, and the notices left behind. `build` makes the layer and its transform
 * and supplies fixed glyph outlines, so no font is read. The canvas has half its logical size,
 * which makes most expected numbers half of those in the fixtures.
 */
import { describe, expect, it } from 'vitest'
import { makeLayer } from '@/animation/values/layer-fixture'
import type { Size } from '@/base/geometry'
import { placePoint4 } from '@/base/matrix4'
import type { PathVertex, TimelineItem } from '@/document/records'
import type { GlyphOutline, TextLayoutResult } from '@/text/records'
import { solidNoticesOf } from '../extrusion/solid-notices'
import type { SceneDrawContext } from '../records'
import { buildSolidSceneMember } from './solid-member'

const corner = (x: number, y: number): PathVertex => ({
  position: [x, y],
  inHandle: [0, 0],
  outHandle: [0, 0],
})
/**
 * In logical pixels, so 100 here becomes the 50 render pixels that `build` gives the layer as its
 * side.
 */
const square = [corner(0, 0), corner(100, 0), corner(100, 100), corner(0, 100)]

/** Drawn at half size. */
const rctx = {
  canvasSettings: { width: 500, height: 500, logicalWidth: 1000, logicalHeight: 1000, fps: 30 },
  fps: 30,
  getCurrentKeyframes: () => undefined,
  layerDrawing: { shapePath: () => [{ vertices: square, closed: true }] },
} as unknown as SceneDrawContext

const letter = (glyphId: number, x: number) =>
  ({
    glyph: {
      commands: [
        { type: 'M', x: 0, y: 0 },
        { type: 'L', x: 500, y: 0 },
        { type: 'L', x: 0, y: 700 },
        { type: 'Z' },
      ],
    },
    faceKey: 'Inter',
    glyphId,
    scale: 0.1,
    color: '#ff0000',
    line: 0,
    middle: x,
    matrix: { a: 1, b: 0, c: 0, d: 1, e: x, f: 80 },
  }) satisfies GlyphOutline

/**
 * `fields` are spread last, so a case can replace the type or the whole extrusion.
 */
function build(fields: Record<string, unknown>, missing: string[] = [], contentScale = 1) {
  const item = makeLayer('solid', {}, { threeD: true, extrusion: { depth: 20 }, ...fields }) as TimelineItem
  // The transform grows with the content scale, as that of a scaled text does; the builder has to
  // divide it out again.
  const side = 50 * contentScale
  const scales = { contentScaleX: contentScale, contentScaleY: contentScale }
  const transform = { ...item.transform!, width: side, height: side, ...scales }
  // The second letter's place depends on the box it is given, which lets the tests see what size
  // the layout was asked for.
  const outlineText = async (_: unknown, size: Size) => ({
    glyphs: [letter(1, 0), letter(1, 0.4 * size.width)],
    bars: [],
    layout: {} as TextLayoutResult,
    missing,
    unreadFamilies: [],
  })
  return buildSolidSceneMember({ item, transform, frame: 0, rctx }, { outlineText })
}

describe('buildSolidSceneMember', () => {
  it('gives a shape its depth in render pixels', async () => {
    const solid = await build({ fillColor: '#00ff00', extrusion: { depth: 20, sideColor: '#0000ff' } })
    const [part] = solid!.parts
    expect(part!.colors).toEqual({ front: '#00ff00', side: '#0000ff', bevel: '#0000ff', back: '#00ff00' })
    // The box of 50 lies in the middle of a canvas of 500, so its far corner is at 250 + 25 = 275.
    // The depth of 20 is halved to 10.
    expect(placePoint4(solid!.placement, placePoint4(part!.matrix, part!.mesh.bounds.max))).toEqual([
      275, 275, 10,
    ])
  })

  it('builds equal letters once', async () => {
    const { parts } = (await build({ type: 'text', text: 'AA' }))!
    // `toBe` asks for the very same mesh, not for an equal one; only the matrices of the two
    // letters differ.
    expect(parts[0]!.mesh).toBe(parts[1]!.mesh)
    // The outline is 500 by 700 units at a scale of 0.1, thus 50 by 70. It rises from the
    // baseline, so its top has a negative y.
    expect(parts[0]!.mesh.bounds).toMatchObject({ min: [0, -70, 0], max: [50, 0, 20] })
    // The letter is at 0.4 * 100 = 40 and 80 in the layout; half of that is 20 and 40.
    expect(placePoint4(parts[1]!.matrix, [0, 0, 0])).toEqual([20, 40, 0])
  })

  it('draws scaled letters larger instead of giving them more room', async () => {
    const { parts } = (await build({ type: 'text', text: 'AA' }, [], 3))!
    // A side of 150 divided by 0.5 * 3 gives the same box of 100, so the letter stays at 40 and 80
    // in the layout and is then scaled by 1.5.
    expect(placePoint4(parts[1]!.matrix, [0, 0, 0])).toEqual([60, 120, 0])
  })

  it.each<[string, Record<string, unknown>, string[]?]>([
    ['paint_not_extruded', { fillColor: '#fff', strokeWidth: 4, strokeDash: 4 }],
    ['missing_glyphs', { type: 'text', text: 'A' }, ['漢']],
  ])('leaves a layer flat and tells why: %s', async (code, fields, missing) => {
    expect(await build(fields, missing)).toBeNull()
    expect(solidNoticesOf('solid')).toMatchObject([{ code, flat: true }])
  })

  it('tells that what is done to the picture of a layer does not show on its solid', async () => {
    await build({ fillColor: '#fff', layerStyles: { colorOverlay: { color: '#ff0000' } } })
    // `flat: false` marks a notice that comes with a solid instead of replacing it.
    expect(solidNoticesOf('solid')).toEqual([{ code: 'plane_settings', flat: false }])
  })
})

/*
 * Turns a layer's stroke, bevel and satin into coloured canvases of the layer's size. The stroke
 * is tried on the GPU first; what remains is worked out on the CPU from a single reading of the
 * layer's alpha, and both results are merged into one object. Every canvas made passes through the
 * caller's `keep` and is not released here, so the caller decides how long it lives.
 */
import { placePoint } from '@/animation/values/box-matrix'
import type { PooledCanvas } from '@/base/canvas-pool'
import type { LayerStrokeStyle, LayerStyles } from '@/document/records'
import { alphaPlaneCanvas, edgeDistances, fillWithin, readAlpha } from './alpha-field'
import { bevelMaps } from './bevel'
import type { StyleOptions } from './layer-styles'
import { satinMask } from './satin'
import { StrokePass } from './stroke-pass'

const DEFAULT_STROKE_PX = 4

export interface BevelCanvases {
  highlight: PooledCanvas
  shadow: PooledCanvas
}

/** The styles that follow the layer's outline: those around it and those within it. */
export interface StyleShapes {
  outerStroke?: PooledCanvas
  innerStroke?: PooledCanvas
  outerBevel?: BevelCanvases
  innerBevel?: BevelCanvases
  satin?: PooledCanvas
}

/** Strokes are made on the GPU; the others, and those without one, read the layer's pixels once. */
export async function styleShapeMasks(
  layer: OffscreenCanvas,
  styles: LayerStyles,
  options: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): Promise<StyleShapes> {
  const strokes = styles.stroke ? await strokeOnGpu(layer, styles.stroke, options, keep) : null
  // Without its stroke, a layer that has neither bevel nor satin skips the reading of pixels
  // altogether.
  const rest = strokes ? { ...styles, stroke: undefined } : styles
  return { ...strokes, ...shapesFromPixels(layer, rest, options, keep) }
}

async function strokeOnGpu(
  layer: OffscreenCanvas,
  { size = DEFAULT_STROKE_PX, position = 'outside', color }: LayerStrokeStyle,
  { pool, pixelScale, openDevice }: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): Promise<Pick<StyleShapes, 'outerStroke' | 'innerStroke'> | null> {
  const device = await openDevice()
  if (!device) return null
  // The pass is kept per device, so its pipelines and textures serve later layers too.
  const pass = strokePasses.get(device) ?? new StrokePass(device)
  strokePasses.set(device, pass)
  // A centred stroke puts half its size on each side: size 10 at a pixelScale of 2 is 10 px
  // outwards and 10 px inwards, against 20 px for the other positions.
  const width = size * pixelScale * (position === 'center' ? 0.5 : 1)
  const draw = (side: 'outside' | 'inside') => {
    const covered = pass.render(layer, width, side)
    if (!covered) return undefined
    // The pass draws each side on the same canvas, so the first has to be copied before the second
    // is rendered.
    const stroke = keep(pool.acquire({ width: layer.width, height: layer.height }))
    stroke.ctx.drawImage(covered, 0, 0)
    fillWithin(stroke, color)
    return stroke
  }
  return {
    ...(position !== 'inside' && { outerStroke: draw('outside') }),
    ...(position !== 'outside' && { innerStroke: draw('inside') }),
  }
}

/**
 * Held weakly, so that a device no longer used elsewhere can be collected together with its pass.
 */
const strokePasses = new WeakMap<GPUDevice, StrokePass>()

function shapesFromPixels(
  layer: OffscreenCanvas,
  { stroke, bevel, satin }: LayerStyles,
  { pool, pixelScale, region, lightMatrix }: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): StyleShapes {
  const { size: strokeSize = DEFAULT_STROKE_PX, position = 'outside' } = stroke ?? {}
  const { distance: satinDistance = 11, size: satinSize = 14, angle: satinAngle = 19 } = satin ?? {}
  if (!stroke && !bevel && !satin) return {}
  // One reading serves all three styles, so its margin is that of the furthest one, not their sum.
  // The satin defaults need 11 / 2 + 1.5 × 14 = 26.5 px of the layer, which is then scaled to the
  // canvas.
  const reach = Math.max(
    stroke ? strokeSize : 0,
    bevel ? bevel.size + 1.5 * bevel.soften : 0,
    satin ? satinDistance / 2 + 1.5 * satinSize : 0,
  )
  const alpha = readAlpha(layer, region, reach * pixelScale + 2)
  if (!alpha) return {}
  // Satin works from the alpha alone, so no distances are measured for it.
  const distances = stroke || bevel ? edgeDistances(alpha) : new Float32Array()
  const planeOf = (values: Float32Array, color: string) =>
    keep(alphaPlaneCanvas(pool, layer, { ...alpha, values }, color))
  /** A ray anticlockwise from the right, as it lies on the layer's canvas. */
  const rayOf = (degrees: number, length: number) => {
    // Canvas y runs downwards, hence the minus: 90° with a length of 10 is (0, −10) before the
    // matrix. Zeroing e and f keeps the matrix from shifting what is a direction and not a place.
    const turn = (degrees * Math.PI) / 180
    return placePoint(
      { ...lightMatrix, e: 0, f: 0 },
      { x: Math.cos(turn) * length, y: -Math.sin(turn) * length },
    )
  }

  const shapes: StyleShapes = {}
  if (stroke) {
    const width = strokeSize * pixelScale * (position === 'center' ? 0.5 : 1)
    // Distances are positive outside the layer and negative within. For a width of 10 the outer
    // stroke is 1 at a distance of 9.5, 0.5 at 10 and 0 at 10.5, which smooths its rim over one
    // pixel.
    const clamped = (distance: number) => Math.min(1, Math.max(0, distance + 0.5))
    const strongest = alpha.values.reduce((most, value) => Math.max(most, value), 0)
    if (position !== 'inside') {
      // With a strongest alpha of 0.8, a pixel of 0.4 gets (1 − 0.5) / (1 − 0.4) ≈ 0.83 at full
      // cover; once the layer's 0.4 is taken out, 0.5 remains. Fully opaque pixels get 0, which
      // also avoids dividing by 0.
      const around = distances.map((distance, at) => {
        const own = alpha.values[at]!
        // The layer's alpha is taken out of it later, which would leave it standing behind a faint layer.
        return own < 1 ? (clamped(width - distance) * (1 - own / strongest)) / (1 - own) : 0
      })
      shapes.outerStroke = planeOf(around, stroke.color)
    }
    if (position !== 'outside') {
      // Everything outside the layer comes out as 1 here, so this mask relies on being clipped to
      // the layer when it is drawn.
      shapes.innerStroke = planeOf(
        distances.map((distance) => clamped(width + distance)),
        stroke.color,
      )
    }
  }
  if (bevel) {
    const ray = rayOf(bevel.angle, 1)
    // The minus turns the ray back to y pointing up, so under a matrix that changes nothing an
    // angle of 30° stays 30°, in radians.
    const light = { azimuth: Math.atan2(-ray.y, ray.x), altitude: (bevel.altitude * Math.PI) / 180 }
    const size = { size: bevel.size * pixelScale, soften: bevel.soften * pixelScale }
    const { inner, outer } = bevelMaps(alpha, distances, bevel, light, size)
    const canvases =
      (inner ?? outer) &&
      ({
        highlight: planeOf((inner ?? outer)!.highlight.values, bevel.highlightColor),
        shadow: planeOf((inner ?? outer)!.shadow.values, bevel.shadowColor),
      } satisfies BevelCanvases)
    // When both sides exist they share the same two canvases, so drawing on one side's pair would
    // change the other's.
    if (canvases && inner) shapes.innerBevel = canvases
    if (canvases && outer) shapes.outerBevel = canvases
  }
  if (satin) {
    const sheen = satinMask(alpha, satin, {
      offset: rayOf(satinAngle, satinDistance),
      size: satinSize * pixelScale,
    })
    shapes.satin = planeOf(sheen.values, satin.color)
  }
  return shapes
}

import { placePoint } from '@/animation/values/box-matrix'
import type { PooledCanvas } from '@/base/canvas-pool'
import type { LayerStyles } from '@/document/records'
import { alphaPlaneCanvas, edgeDistances, readAlpha } from './alpha-field'
import { bevelMaps } from './bevel'
import type { StyleOptions } from './layer-styles'
import { satinMask } from './satin'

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

/** Reads the layer's pixels once, and only for the styles that need them. */
export function styleShapeMasks(
  layer: OffscreenCanvas,
  { stroke, bevel, satin }: LayerStyles,
  options: StyleOptions,
  keep: (canvas: PooledCanvas) => PooledCanvas,
): StyleShapes {
  const { pool, pixelScale, region, lightMatrix } = options
  const { size: strokeSize = 4, position = 'outside' } = stroke ?? {}
  const { distance: satinDistance = 11, size: satinSize = 14, angle: satinAngle = 19 } = satin ?? {}
  if (!stroke && !bevel && !satin) return {}
  const reach = Math.max(
    stroke ? strokeSize : 0,
    bevel ? bevel.size + 1.5 * bevel.soften : 0,
    satin ? satinDistance / 2 + 1.5 * satinSize : 0,
  )
  const alpha = readAlpha(layer, region, reach * pixelScale + 2)
  if (!alpha) return {}
  const distances = stroke || bevel ? edgeDistances(alpha) : new Float32Array()
  const planeOf = (values: Float32Array, color: string) =>
    keep(alphaPlaneCanvas(pool, layer, { ...alpha, values }, color))
  /** A ray anticlockwise from the right, as it lies on the layer's canvas. */
  const rayOf = (degrees: number, length: number) => {
    const turn = (degrees * Math.PI) / 180
    return placePoint(
      { ...lightMatrix, e: 0, f: 0 },
      { x: Math.cos(turn) * length, y: -Math.sin(turn) * length },
    )
  }

  const shapes: StyleShapes = {}
  if (stroke) {
    const width = strokeSize * pixelScale * (position === 'center' ? 0.5 : 1)
    const within = (reached: (distance: number) => number) =>
      planeOf(
        distances.map((distance) => Math.min(1, Math.max(0, reached(distance) + 0.5))),
        stroke.color,
      )
    if (position !== 'inside') shapes.outerStroke = within((distance) => width - distance)
    if (position !== 'outside') shapes.innerStroke = within((distance) => width + distance)
  }
  if (bevel) {
    const ray = rayOf(bevel.angle, 1)
    const light = { azimuth: Math.atan2(-ray.y, ray.x), altitude: (bevel.altitude * Math.PI) / 180 }
    const size = { size: bevel.size * pixelScale, soften: bevel.soften * pixelScale }
    const { inner, outer } = bevelMaps(alpha, distances, bevel, light, size)
    const canvases =
      (inner ?? outer) &&
      ({
        highlight: planeOf((inner ?? outer)!.highlight.values, bevel.highlightColor),
        shadow: planeOf((inner ?? outer)!.shadow.values, bevel.shadowColor),
      } satisfies BevelCanvases)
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

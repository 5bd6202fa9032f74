/*
 * Converts authored values into px of the drawn surface. Positions and boxes scale by axis, while
 * depths, light reaches and 3D motions take one uniform factor. Inputs are left untouched, and
 * fields that aren't lengths pass through.
 */
import type { CanvasSettings } from '@/animation/records'
import type { Size } from '@/base/geometry'
import { type Matrix4, multiply4, type Vector3 } from '@/base/matrix4'
import type { ItemTransform, LightOptions, TransformParent } from '@/document/records'
import type { outputScale } from '@/document/values/output-scale'
import { translation4 } from '../math/layer-model'

/** Drawn size over authored size. */
type Scale = ReturnType<typeof outputScale>

/** px, where a light says nothing. */
const DEFAULT_LIGHT_REACH = 500

export function scaleBox(transform: ItemTransform, { x, y }: Scale): ItemTransform {
  // A missing anchor becomes the box centre before scaling: width 200 at 0.5 gives anchorX 50.
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = transform
  return {
    ...transform,
    x: transform.x * x,
    y: transform.y * y,
    width: width * x,
    height: height * y,
    anchorX: anchorX * x,
    anchorY: anchorY * y,
  }
}

export function scalePoint([px, py, pz]: Vector3, { x, y, uniform }: Scale): Vector3 {
  return [px * x, py * y, pz * uniform]
}

export function scaleBinding(
  binding: TransformParent,
  canvas: CanvasSettings,
  scale: Scale,
): TransformParent {
  const { parentReference, parentReference3D } = binding
  return {
    ...binding,
    childLocalReference: scaleBox(binding.childLocalReference, scale),
    childWorldReference: scaleBox(binding.childWorldReference, scale),
    ...(parentReference && { parentReference: scaleBox(parentReference, scale) }),
    ...(parentReference3D && { parentReference3D: scaleMotion(parentReference3D, canvas, scale.uniform) }),
  }
}

/** The same motion of the scene, measured in px of the surface. */
function scaleMotion(motion: Matrix4, canvas: CanvasSettings, factor: number): number[] {
  const authored = { width: canvas.logicalWidth, height: canvas.logicalHeight }
  // Applied first: surface px go back to authored px, the motion acts there, and the result
  // returns. At factor 0.5, a move by 100 becomes 50.
  const intoAuthored = aboutCentres(canvas, authored, 1 / factor)
  return [...multiply4(aboutCentres(authored, canvas, factor), multiply4(motion, intoAuthored))]
}

function aboutCentres(from: Size, to: Size, factor: number): Matrix4 {
  const scaled: Matrix4 = [factor, 0, 0, 0, 0, factor, 0, 0, 0, 0, factor, 0, 0, 0, 0, 1]
  // The rightmost matrix acts first, so one centre lands exactly on the other.
  const fromCentre = translation4(-from.width / 2, -from.height / 2, 0)
  return multiply4(translation4(to.width / 2, to.height / 2, 0), multiply4(scaled, fromCentre))
}

export function scaleLight(light: LightOptions, factor: number): LightOptions {
  // Defaults are authored px too, so they must be filled in before scaling: 500 becomes 250 at
  // 0.5.
  const { radius = DEFAULT_LIGHT_REACH, falloffDistance = DEFAULT_LIGHT_REACH, shadowDiffusion = 0 } = light
  return {
    ...light,
    radius: radius * factor,
    falloffDistance: falloffDistance * factor,
    shadowDiffusion: shadowDiffusion * factor,
  }
}

/*
 * Works out on the CPU which colour a flat layer at z 0 has at the given pixels. The contributions
 * of the lights go with the material and the surface colour through `shadeSurface` in linear
 * light, and the result becomes sRGB bytes.
 */
import { hexColorIn, linearToSrgb, srgbToLinear } from '@/base/color'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import type { LightOptions, MaterialOptions } from '@/document/records'
import {
  casterShadow,
  directionTo,
  type LightContribution,
  lightAttenuation,
  type ShadowCaster,
  shadeSurface,
} from '@/scene3d/finishing/reference'
import { defaultZoom } from '@/scene3d/math/layer-model'
import { dot3, scale3 } from '@/scene3d/math/vectors'
import { materialDefaults } from '@/scene3d/run/materials'

type Caster = Omit<ShadowCaster, 'color'> & { color: string }

interface LightSettings extends LightOptions {
  position: Vector3
  pointOfInterest: Vector3
}

export interface LightingFixture {
  width: number
  height: number
  cases: {
    /** The colour of a layer that fills the canvas. */
    surface: string
    material?: Partial<MaterialOptions>
    caster?: Caster
    lights: LightSettings[]
    samples: [x: number, y: number][]
  }[]
}

const TOWARDS_VIEWER: Vector3 = [0, 0, -1]

/** The colours that lit layers must have at some pixels; null where the edge of a shadow or the caster lies. */
export function lightingReference({ width, height, cases }: LightingFixture): (number[] | null)[][] {
  // In front of the middle of the canvas; negative z lies on the viewer's side.
  const eye: Vector3 = [width / 2, height / 2, -defaultZoom(width)]
  return cases.map(({ surface, material, caster, lights, samples }) =>
    samples.map(([x, y]) => {
      // The middle of the pixel: sample 10, 20 is judged at 10.5, 20.5.
      const point: Vector3 = [x + 0.5, y + 0.5, 0]
      if (caster && coversPoint(caster, eye, point)) return null
      const contributions = lights.map((light) => lightContribution(light, caster, point))
      // One undecided shadow leaves the sum of the lights undecided, so the whole sample is given
      // up.
      if (contributions.includes(null)) return null
      const shaded = shadeSurface(
        materialDefaults(material),
        lightOf(surface),
        TOWARDS_VIEWER,
        directionTo(point, eye),
        contributions as LightContribution[],
      )
      return shaded.map((channel) => Math.round(linearToSrgb(Math.min(1, Math.max(0, channel))) * 255))
    }),
  )
}

function lightContribution(
  light: LightSettings,
  caster: Caster | undefined,
  point: Vector3,
): LightContribution | null {
  const { lightType, position, pointOfInterest, intensity = 100 } = light
  const head = { color: lightOf(light.color ?? '#ffffff'), intensity: intensity / 100 }
  if (lightType === 'ambient') {
    return { ...head, kind: 'ambient', toLight: TOWARDS_VIEWER, attenuation: 1, shadow: [1, 1, 1] }
  }
  const axis = directionTo(position, pointOfInterest)
  // A directional light comes from the same side at every point; for the others the direction
  // depends on the point.
  const toLight = lightType === 'directional' ? scale3(axis, -1) : directionTo(point, position)
  const distance = Math.hypot(...position.map((value, at) => value - point[at]!))
  // Measured at the light, between its axis and the ray to the point, so 0 on the axis. Without
  // the clamp a rounding error such as 1.0000001 would make `acos` return NaN.
  const angle = Math.acos(Math.min(1, Math.max(-1, -dot3(axis, toLight))))
  const shadow = caster
    ? casterShadow({ ...caster, color: lightOf(caster.color) }, light, point, toLight)
    : ([1, 1, 1] as const)
  // Full shadow is an array and passes; a null is handed on as it is.
  return (
    shadow && {
      ...head,
      kind: 'direct',
      toLight,
      attenuation: lightAttenuation(light, distance, angle),
      shadow,
    }
  )
}

/** As seen by the camera, with a px for its soft edge. */
function coversPoint({ left, top, right, bottom, z }: Caster, eye: Vector3, point: Vector3): boolean {
  // Where the line of sight meets the caster's plane: with the eye at z -1000, the caster at -250
  // and the point at 0 the share is 0.75, so from x 500 towards 900 it crosses at 800.
  const share = (z - eye[2]) / (point[2] - eye[2])
  const x = eye[0] + (point[0] - eye[0]) * share
  const y = eye[1] + (point[1] - eye[1]) * share
  return z < point[2] && x > left - 1 && x < right + 1 && y > top - 1 && y < bottom + 1
}

function lightOf(color: string): Vector3 {
  return mapTuple(hexColorIn(color, 'srgb', [1, 1, 1]), srgbToLinear)
}

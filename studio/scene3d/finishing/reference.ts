/*
 * Works out on the processor, in linear light, what lights, shadows, occlusion, motion, bloom,
 * lens blur and tone mapping make of a surface or picture. Pictures are flat float arrays that the
 * helpers at the end read pixel by pixel and build anew, so no input picture is changed. Filters
 * gather weighted pixels, and reads past an edge repeat the edge pixel. The halo from
 * bloomReference is meant for finishReference, which adds it before the tone curve and returns the
 * glow apart from the pixel's own colour.
 */
import { radians } from '@/animation/values/box-matrix'
import { linearToSrgb, srgbToLinear } from '@/base/color'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import type { Vector3 } from '@/base/matrix4'
import type { LightOptions } from '@/document/records'
import { add3, dot3, normalize3, scale3, subtract3 } from '../math/vectors'
import type { BloomSettings, FinishingSettings, SurfaceMaterial, ToneMapping } from '../pass/records'
import { shininessExponent } from '../pass/surface-material'
import { BLOOM_LEVELS, levelWeights, type OcclusionSettings, occlusionReach } from './finisher'

/** What one light does at a point, in linear light. */
export interface LightContribution {
  /**
   * Ambient light skips the normal and the highlight; direct light needs both.
   */
  kind: 'ambient' | 'direct'
  color: Vector3
  /** 1 is full light. */
  intensity: number
  /** Of length 1. */
  toLight: Vector3
  /**
   * Multiplies the intensity; 1 leaves it whole, as lightAttenuation gives it for lights without
   * distance or cone.
   */
  attenuation: number
  /** How much of each channel gets past what stands between. */
  shadow: Vector3
}

/** A rectangle that faces the viewer, in the way of the light. */
export interface ShadowCaster {
  /**
   * The edges share the coordinates of the lit point, since casterShadow measures from them where
   * the ray crosses.
   */
  left: number
  top: number
  right: number
  bottom: number
  /** Where it stands: less than 0 is nearer than the canvas. */
  z: number
  color: Vector3
  /** Percent. */
  lightTransmission: number
}

/** Premultiplied linear light, RGBA. */
export interface FloatImage extends Size {
  /**
   * Four floats a pixel, row after row, so pixel x, y starts at (y * width + x) * 4.
   */
  data: Float32Array
}

/** A flat layer that faces the camera. */
export interface DepthRectangle {
  /**
   * Left and top belong to the rectangle, right and bottom don't, so rectangles that touch never
   * share a pixel.
   */
  left: number
  top: number
  right: number
  bottom: number
  /** px from the camera. */
  depth: number
  /** Of the light behind it, how much it hides; 1 by default. */
  coverage?: number
  /** What an open shutter sees of a moving one: px a second to the right, at each of these seconds. */
  sweep?: { speed: number; times: readonly number[] }
}

/** px about the edge of a shadow in which its softness decides. */
const UNDECIDED = 3
/** Along each axis. */
const LENS_POINTS_PER_PX = 4
/** Of the pixel itself and of those beside it. */
const BLUR_WEIGHTS = [0.227027, 0.194595, 0.121622, 0.054054, 0.016216]

/** The light of a surface, worked out on the processor, for comparison with what the 3D pass draws. */
export function shadeSurface(
  material: SurfaceMaterial,
  color: Vector3,
  normal: Vector3,
  toEye: Vector3,
  lights: readonly LightContribution[],
): Vector3 {
  const { ambient, diffuse, specularIntensity, specularShininess, metal } = material
  // The highlight goes from white at metal 0 to the surface colour at 100: a channel of 0.2 at
  // metal 50 gives 1 - 0.8 * 0.5 = 0.6.
  const tint = mapTuple(color, (channel) => 1 + (channel - 1) * (metal / 100))
  let sum: Vector3 = [0, 0, 0]
  for (const { kind, color: light, intensity, toLight, attenuation, shadow } of lights) {
    const arriving = multiply3(scale3(light, intensity * attenuation), shadow)
    if (kind === 'ambient') {
      sum = add3(sum, scale3(multiply3(arriving, color), ambient / 100))
      continue
    }
    // A light behind the surface adds nothing, not even a highlight, which the mirrored ray alone
    // could still give.
    const facing = dot3(normal, toLight)
    if (facing <= 0) continue
    const mirrored = subtract3(scale3(normal, 2 * facing), toLight)
    // The floor of 0 matters before the power: a negative base with a fractional exponent would
    // give NaN.
    const shine = Math.max(0, dot3(mirrored, toEye)) ** shininessExponent(specularShininess)
    sum = add3(sum, scale3(multiply3(arriving, color), facing * (diffuse / 100)))
    sum = add3(sum, scale3(multiply3(arriving, tint), shine * (specularIntensity / 100)))
  }
  return sum
}

/** By the distance and, for a spot, by the angle from the middle of its cone, in radians. */
export function lightAttenuation(light: LightOptions, distance: number, angle: number): number {
  const { lightType, coneAngle = 90, coneFeather = 50 } = light
  if (lightType !== 'spot' && lightType !== 'point') return 1
  const faded = fadeOverDistance(light, distance)
  if (lightType === 'point') return faded
  // Cosines grow towards the middle of the cone, so `edge` is the smaller bound and `full` the
  // larger. With a cone of 90 and a feather of 50 they are cos 45° = 0.707 and cos 22.5° = 0.924.
  // The 1e-6 keeps them apart at a feather of 0, where the division would otherwise be by zero.
  const edge = Math.cos(radians(coneAngle) / 2)
  const full = Math.max(edge + 1e-6, Math.cos((radians(coneAngle) / 2) * (1 - coneFeather / 100)))
  const share = Math.min(1, Math.max(0, (Math.cos(angle) - edge) / (full - edge)))
  // A smooth step, level at both ends. At 30° off the middle of that cone the share is 0.733 and
  // the light 0.82 of what distance leaves.
  return faded * share * share * (3 - 2 * share)
}

/** Null near the edge of the shadow. */
export function casterShadow(
  { left, top, right, bottom, z, color, lightTransmission }: ShadowCaster,
  { shadowDarkness = 100 }: LightOptions,
  point: Vector3,
  toLight: Vector3,
): Vector3 | null {
  // How many lengths of `toLight` lie between the point and the caster's plane; the ray is
  // followed that far to find where it crosses. At 0 or less the caster isn't between point and
  // light.
  const share = (z - point[2]) / toLight[2]
  const [x, y] = add3(point, scale3(toLight, share))
  const inside = Math.min(x - left, right - x, y - top, bottom - y)
  // Has to come before the plain answers. With the caster on the light's side, 2 px inside or
  // outside gives null, 4 px outside gives full light and 4 px inside gives shadow.
  if (share > 0 && Math.abs(inside) < UNDECIDED) return null
  if (!(share > 0) || inside < 0) return [1, 1, 1]
  const passing = scale3(color, lightTransmission / 100)
  // Darkness moves the result from 1 towards what the caster lets through. A colour of 0.8 at 50
  // percent transmission passes 0.4, and a darkness of 50 raises that to 0.7.
  return mapTuple(passing, (channel) => 1 + (channel - 1) * (shadowDarkness / 100))
}

/** A picture whose surfaces shade each other; `aux` tells where they lie. */
export function occlusionReference(
  color: FloatImage,
  aux: FloatImage,
  settings: OcclusionSettings,
): FloatImage {
  // `aux` is read at the same x and y as the colour, so both need the same size. Intensity is an
  // exponent: 0 leaves the picture as it is, and alpha is never darkened.
  return mapPixels(color, ([red, green, blue, alpha], x, y) => {
    const openness = opennessAt(aux, x, y, settings) ** settings.intensity
    return [red * openness, green * openness, blue * openness, alpha]
  })
}

/** The picture of an open shutter from those of its moments. */
export function motionReference(samples: readonly FloatImage[]): FloatImage {
  // Needs at least one sample, and all of the same size, because the first one sets the size for
  // the mean.
  const { width, height } = samples[0]!
  const data = Float32Array.from(
    { length: width * height * 4 },
    (_, at) => samples.reduce((sum, sample) => sum + sample.data[at]!, 0) / samples.length,
  )
  return { width, height, data }
}

/** The halo about the bright spots of a picture, to be added before the tones are mapped. */
export function bloomReference(color: FloatImage, bloom: BloomSettings): FloatImage {
  // Scaling all channels by one share keeps the hue. With a threshold of 1 a brightness of 4 keeps
  // 3/4 of its light; the 1e-4 avoids 0 / 0 on black.
  let source = mapPixels(color, ([red, green, blue]) => {
    const brightness = Math.max(red, green, blue)
    const share = Math.max(0, brightness - bloom.threshold) / Math.max(brightness, 1e-4)
    return [red * share, green * share, blue * share, 0]
  })
  // Each level is made from the one before by halving and then blurring along x and y, so the
  // order counts and later levels spread wider. The first is already half the size of the picture.
  const levels = Array.from({ length: BLOOM_LEVELS }, () => {
    source = blurred(blurred(halved(source), 1, 0), 0, 1)
    return source
  })
  const weights = levelWeights(bloom)
  return mapPixels(color, (_, x, y) => {
    const sum = [0, 0, 0, 0]
    for (const [index, level] of levels.entries()) {
      // Positions go as shares of the picture, measured at pixel centres, so levels of any size
      // line up with it.
      const value = sampleBetween(level, (x + 0.5) / color.width, (y + 0.5) / color.height)
      for (let channel = 0; channel < 3; channel++) {
        sum[channel]! += value[channel]! * weights[index]! * bloom.intensity
      }
    }
    return sum as Pixel
  })
}

/** Where surfaces lie: red tells how large they look there, weighted with their coverage, which alpha tells. */
export function depthCoverageImage(
  rectangles: readonly DepthRectangle[],
  { width, height }: Size,
  zoom: number,
): FloatImage {
  // Nearer layers are laid over farther ones, so the order decides what shows. Sorting a copy
  // leaves the caller's list alone.
  const farthestFirst = rectangles.toSorted((a, b) => b.depth - a.depth)
  // One moment for each time of the longest sweep, and at least one when nothing moves. A sweep
  // with fewer times stands unmoved in the moments left over.
  const steps = Math.max(1, ...rectangles.map(({ sweep }) => sweep?.times.length ?? 0))
  const moments = Array.from({ length: steps }, (_, step) =>
    makeImage(width, height, (x, y) => {
      let [size, covered] = [0, 0]
      for (const { left, top, right, bottom, depth, coverage = 1, sweep } of farthestFirst) {
        // Moves the pixel back instead of the rectangle forward: at 100 px a second and 0.02
        // seconds, pixel 12 is tested as column 10.
        const column = x - (sweep ? sweep.speed * (sweep.times[step] ?? 0) : 0)
        if (column < left || column >= right || y < top || y >= bottom) continue
        // Size is blended like a premultiplied colour. With a zoom of 1000, a layer at depth 2000
        // with coverage 0.5 over a full one at 1000 gives 0.5 * 0.5 + 1 * 0.5 = 0.75, with
        // coverage 1.
        size = (zoom / depth) * coverage + size * (1 - coverage)
        covered = coverage + covered * (1 - coverage)
      }
      return [size, 0, 0, covered]
    }),
  )
  return motionReference(moments)
}

/** A flat picture out of focus: the light of each point spreads evenly over a disc of that radius. */
export function lensReference(color: FloatImage, radius: number): FloatImage {
  // Points a quarter px apart, kept where they fall within the disc: a radius of 1 keeps 49 of 81.
  // A radius of 0 leaves the middle point alone, so the picture stays sharp.
  const steps = Math.ceil(radius * LENS_POINTS_PER_PX)
  const offsets: [x: number, y: number][] = []
  for (let row = -steps; row <= steps; row++) {
    for (let column = -steps; column <= steps; column++) {
      const [x, y] = [column / LENS_POINTS_PER_PX, row / LENS_POINTS_PER_PX]
      if (Math.hypot(x, y) <= radius) offsets.push([x, y])
    }
  }
  return mapPixels(color, (_, x, y) =>
    weightedSum(
      offsets.map(([aside, down]) => [
        1 / offsets.length,
        sampleBetween(color, (x + 0.5 + aside) / color.width, (y + 0.5 + down) / color.height),
      ]),
    ),
  )
}

/** A pixel with its tones mapped, and the glow that its halo adds as the composition blends colours. */
export function finishReference(
  color: readonly number[],
  halo: readonly number[],
  {
    exposure,
    toneMapping,
    glowBlending,
  }: Pick<FinishingSettings, 'exposure' | 'toneMapping' | 'glowBlending'>,
): { color: Pixel; glow: Pixel } {
  const [red = 0, green = 0, blue = 0, alpha = 0] = color
  const gain = 2 ** exposure
  const toned = (light: Vector3) => TONE_CURVES[toneMapping](scale3(light, gain))
  // The curves aren't linear, so the colour is divided by its alpha before the curve and
  // multiplied again after it. The floor under alpha avoids a division by zero on empty pixels.
  const own = scale3(toned(scale3([red, green, blue], 1 / Math.max(alpha, 1e-5))), alpha)
  // The glow is the difference between the curve with and without the halo. Both use the
  // premultiplied colour, as it would look over black.
  const plain = toned([red, green, blue])
  const lit = toned([red + halo[0]!, green + halo[1]!, blue + halo[2]!])
  const encode = (light: number) =>
    glowBlending === 'srgb' ? linearToSrgb(Math.min(1, Math.max(0, light))) : light
  // Taken in the space in which the composition blends. A curve can lower a channel when others
  // rise, hence the floor of 0.
  const added = mapTuple(lit, (light, at) => Math.max(0, encode(light) - encode(plain[at]!)))
  const cover = Math.max(...added)
  // The difference is premultiplied in sRGB, so it is divided by its cover, decoded and multiplied
  // again. Added values of 0.5, 0.25 and 0 have a cover of 0.5 and become 0.5, 0.107 and 0.
  const glow =
    glowBlending === 'srgb'
      ? mapChannels(added, (channel) => srgbToLinear(channel / Math.max(cover, 1e-5)) * cover)
      : added
  return { color: [...own, alpha], glow: [...glow, cover] }
}

/**
 * Where both points coincide there is no direction, and the answer points at the viewer.
 */
export function directionTo(from: Vector3, to: Vector3): Vector3 {
  return normalize3(subtract3(to, from)) ?? [0, 0, -1]
}

/**
 * 12 directions of 4 steps make 48 looks for each pixel.
 */
const OCCLUSION_DIRECTIONS = 12
const OCCLUSION_STEPS = 4
/** Neighbours that rise less over a surface leave it as it is. */
const LEAST_RISE = 0.05

/**
 * From 0, fully hidden, to 1, fully open. Looks about the pixel within the reach and sums how far
 * neighbours rise above its surface.
 */
function opennessAt(aux: FloatImage, x: number, y: number, settings: OcclusionSettings): number {
  const reach = occlusionReach(settings)
  const own = surfaceAt(aux, x, y, settings)
  // The reach shrinks with magnification; below 1 px there are no neighbours worth looking at.
  if (!own || reach * own.magnification < 1) return 1
  const { point, normal, magnification } = own
  let hidden = 0
  for (let direction = 0; direction < OCCLUSION_DIRECTIONS; direction++) {
    const angle = (2 * Math.PI * (direction + 0.5)) / OCCLUSION_DIRECTIONS
    // Each direction starts at another fraction of a step, 0.618, then 0.236 and so on, so the
    // looks don't fall on common rings.
    const offset = (0.618034 * (direction + 1)) % 1
    for (let step = 0; step < OCCLUSION_STEPS; step++) {
      const distance = (reach * magnification * (step + offset)) / OCCLUSION_STEPS
      const column = Math.floor(x + 0.5 + Math.cos(angle) * distance)
      const row = Math.floor(y + 0.5 + Math.sin(angle) * distance)
      const other = surfaceAt(aux, column, row, settings)
      if (!other) continue
      const away = subtract3(other.point, point)
      const squared = dot3(away, away)
      // Near on the canvas may be far in depth: such a neighbour lies beyond the reach and hides
      // nothing. A distance of 0 would divide by zero below.
      if (squared <= 0 || squared > reach ** 2) continue
      // The sine of the angle at which the neighbour stands above the surface. `point[2]` is
      // negative, so the added term lowers the height by 1/1024 of the depth, which keeps rounding
      // on a flat surface from counting as a rise.
      const rise = (dot3(away, normal) + point[2] / 1024) / Math.sqrt(squared)
      hidden += Math.max(0, rise - LEAST_RISE) * (1 - squared / reach ** 2)
    }
  }
  // The factor 2 means that a sum of 24 over the 48 looks already hides the point fully.
  return Math.min(1, Math.max(0, 1 - (2 * hidden) / (OCCLUSION_DIRECTIONS * OCCLUSION_STEPS)))
}

/** Null beside the picture and where nothing was drawn. */
function surfaceAt(aux: FloatImage, x: number, y: number, { centre, zoom }: OcclusionSettings) {
  // Tested here because pixelOf would repeat the edge pixel instead of reporting nothing.
  if (x < 0 || y < 0 || x >= aux.width || y >= aux.height) return null
  // Alpha counts the other way here, 1 where nothing was drawn. The other channels are weighted
  // with coverage and have to be divided by it.
  const [weighted, normalX, normalY, emptiness] = pixelOf(aux, x, y)
  const covered = 1 - emptiness
  if (covered < 0.002) return null
  const magnification = weighted / covered
  const [right, up] = [normalX / covered, normalY / covered]
  // Only x and y are stored; z follows from the length of 1 and is taken as facing the viewer.
  const normal: Vector3 = [right, up, Math.sqrt(Math.max(0, 1 - right ** 2 - up ** 2))]
  // Undoes the projection, with y up and z negative away from the camera. At a zoom of 1000 and a
  // magnification of 0.5, a pixel 100 right of the centre lies at x 200, z -2000.
  const point = scale3([x + 0.5 - centre.x, centre.y - y - 0.5, -zoom], 1 / magnification)
  return { magnification, normal, point }
}

/**
 * Full light up to `radius`. For a radius of 100, a falloffDistance of 200 and a distance of 200,
 * 'smooth' falls in a straight line to 0.5, and the other falloff by the square to 0.25.
 */
function fadeOverDistance({ falloff = 'none', radius = 0, falloffDistance = 0 }: LightOptions, away: number) {
  if (falloff === 'none' || away <= radius) return 1
  return falloff === 'smooth'
    ? Math.max(0, 1 - (away - radius) / Math.max(falloffDistance, 1e-4))
    : (radius / away) ** 2
}

function multiply3([ax, ay, az]: Vector3, [bx, by, bz]: Vector3): Vector3 {
  return [ax * bx, ay * by, az * bz]
}

type Pixel = [red: number, green: number, blue: number, alpha: number]

/**
 * Each curve takes linear light after exposure and gives linear light back; encoding is left to
 * finishReference.
 */
const TONE_CURVES: Record<ToneMapping, (light: Vector3) => Vector3> = {
  none: (light) => light,
  aces(light) {
    // Each row sums to about 1, so greys stay grey through both mixes.
    const [into, out] = [
      [0.59719, 0.35458, 0.04823, 0.076, 0.90834, 0.01566, 0.0284, 0.13383, 0.83777],
      [1.60475, -0.53108, -0.07367, -0.10208, 1.10813, -0.00605, -0.00327, -0.07276, 1.07602],
    ] as const
    const curved = mapChannels(
      mixChannels(into, light),
      (value) =>
        (value * (value + 0.0245786) - 0.000090537) / (value * (0.983729 * value + 0.432951) + 0.238081),
    )
    // The curve gives slightly less than 0 for black and the second mix has negative weights, so
    // the result is limited.
    return mapChannels(mixChannels(out, curved), (value) => Math.min(1, Math.max(0, value)))
  },
  agx(light) {
    const into = [
      ...[0.842479062253094, 0.0784335999999992, 0.0792237451477643],
      ...[0.0423282422610123, 0.878468636469772, 0.0791661274605434],
      ...[0.0423756549057051, 0.0784336, 0.879142973793104],
    ]
    const out = [
      ...[1.19687900512017, -0.0980208811401368, -0.0990297440797205],
      ...[-0.0528968517574562, 1.15190312990417, -0.0989611768448433],
      ...[-0.0529716355144438, -0.0980434501171241, 1.15107367264116],
    ]
    // Works on stops, not on light: the range is limited and moved to 0 to 1, so 0.18 lands at
    // about 0.606. The floor of 1e-10 keeps the logarithm finite.
    const curved = mapChannels(mixChannels(into, light), (value) => {
      const stops = Math.min(4.026069, Math.max(-12.47393, Math.log2(Math.max(value, 1e-10))))
      const x = (stops + 12.47393) / 16.5
      // Lowest power first; reduceRight starts from the highest, so the order of this list
      // matters.
      const terms = [-0.00232, 0.1191, 0.4298, -6.868, 31.96, -40.14, 15.5]
      return terms.reduceRight((sum, term) => sum * x + term, 0)
    })
    // The power brings the result back to linear light; negative values would turn into NaN.
    return mapChannels(mixChannels(out, curved), (value) => Math.max(0, value) ** 2.2)
  },
  neutral(light) {
    const start = 0.76
    const lowest = Math.min(...light)
    // Leaves the lowest channel at 6.25 times its square, so 0.04 becomes 0.01. Both branches give
    // 0.04 at 0.08, so there is no jump.
    const offset = lowest < 0.08 ? lowest - 6.25 * lowest * lowest : 0.04
    const color = mapChannels(light, (value) => value - offset)
    const peak = Math.max(...color)
    if (peak < start) return color
    const room = 1 - start
    // Starts at `start` without a jump and nears 1 without reaching it: a peak of 1 becomes 1 -
    // 0.0576 / 0.48 = 0.88.
    const compressed = 1 - (room * room) / (peak + room - start)
    // The further the peak was pressed down, the more the colour is drawn towards a grey of the
    // same peak.
    const whitening = 1 - 1 / (0.15 * (peak - compressed) + 1)
    return mapChannels(
      color,
      (value) => ((value * compressed) / peak) * (1 - whitening) + compressed * whitening,
    )
  },
}

function mapChannels([red, green, blue]: Vector3, change: (value: number) => number): Vector3 {
  return [change(red), change(green), change(blue)]
}

/** Row after row. */
function mixChannels(rows: readonly number[], light: Vector3): Vector3 {
  const row = (at: number) => dot3([rows[at]!, rows[at + 1]!, rows[at + 2]!], light)
  return [row(0), row(3), row(6)]
}

/**
 * Takes whole numbers; those outside are moved to the nearest edge, which the filters rely on.
 */
function pixelOf({ width, height, data }: FloatImage, x: number, y: number): Pixel {
  const column = Math.min(width - 1, Math.max(0, x))
  const start = (Math.min(height - 1, Math.max(0, y)) * width + column) * 4
  return [data[start]!, data[start + 1]!, data[start + 2]!, data[start + 3]!]
}

function makeImage(width: number, height: number, draw: (x: number, y: number) => Pixel): FloatImage {
  const data = new Float32Array(width * height * 4)
  for (let at = 0; at < width * height; at++) data.set(draw(at % width, Math.floor(at / width)), at * 4)
  return { width, height, data }
}

function mapPixels(image: FloatImage, change: (pixel: Pixel, x: number, y: number) => Pixel): FloatImage {
  return makeImage(image.width, image.height, (x, y) => change(pixelOf(image, x, y), x, y))
}

/**
 * Each pixel is the mean of a block of 2 by 2. An odd last row or column is dropped, so 5 becomes
 * 2, and a side never falls below 1.
 */
function halved(image: FloatImage): FloatImage {
  const [width, height] = mapTuple([image.width, image.height], (side) => Math.max(1, Math.floor(side / 2)))
  return makeImage(width, height, (x, y) =>
    weightedSum([0, 1, 2, 3].map((at) => [0.25, pixelOf(image, 2 * x + (at & 1), 2 * y + (at >> 1))])),
  )
}

/**
 * Along one axis, by steps of 1 and 0; two passes make the full blur. The nine weights sum to
 * about 1, so brightness holds.
 */
function blurred(image: FloatImage, stepX: number, stepY: number): FloatImage {
  const offsets = [-4, -3, -2, -1, 0, 1, 2, 3, 4]
  return mapPixels(image, (_, x, y) =>
    weightedSum(
      offsets.map((offset) => [
        BLUR_WEIGHTS[Math.abs(offset)]!,
        pixelOf(image, x + offset * stepX, y + offset * stepY),
      ]),
    ),
  )
}

/**
 * Pixel centres lie at halves, hence the 0.5: in a width of 4, u = 0.5 gives 1.5, an even mix of
 * columns 1 and 2.
 */
function sampleBetween(image: FloatImage, u: number, v: number): Pixel {
  const [x, y] = [u * image.width - 0.5, v * image.height - 0.5]
  const [left, top] = [Math.floor(x), Math.floor(y)]
  const [right, bottom] = [x - left, y - top]
  return weightedSum([
    [(1 - right) * (1 - bottom), pixelOf(image, left, top)],
    [right * (1 - bottom), pixelOf(image, left + 1, top)],
    [(1 - right) * bottom, pixelOf(image, left, top + 1)],
    [right * bottom, pixelOf(image, left + 1, top + 1)],
  ])
}

/**
 * Doesn't divide by the weights, so callers pass ones that sum to 1 to keep the brightness.
 */
function weightedSum(parts: readonly (readonly [weight: number, pixel: Pixel])[]): Pixel {
  const sum: Pixel = [0, 0, 0, 0]
  for (const [weight, pixel] of parts) {
    for (let channel = 0; channel < 4; channel++) sum[channel]! += weight * pixel[channel]!
  }
  return sum
}

import { createLogger } from '@/base/logger'
import { shortTextHash } from '@/base/text-hash'
import type { FontRequest } from '../records'
import { fontOptionsOf } from './catalogue'
import { coversText, type FaceSource, faceDescriptors, fontSourcesFor } from './face-sources'
import { currentFontSet, notifyFontFamiliesLoaded } from './load-notices'

interface FaceVariant {
  faces: FontFace[]
  keys: Set<string>
  /** Letters whose faces were already asked for. */
  codePoints: Set<number>
  /** Grows with every use, whatever the variant. */
  used: number
  /** After a failure nobody asks again before this time. */
  retryAt: number
}

const AXIS_STEPS = 100
/** Room for a few animated axes at all their steps. */
const MAX_VARIANTS = 400

const RETRY_AFTER_MS = 10_000

const logger = createLogger('Fonts')
const variants = new Map<string, FaceVariant>()
const loading = new Set<Promise<void>>()
let useCount = 0

/**
 * A canvas takes no font features and no axes but the weight, so a family of its own carries them. Its faces
 * load in the background; until then the next family of the CSS list draws. Null where none is needed.
 */
export function canvasVariantFamily(request: FontRequest, text: string): string | null {
  const features = Object.entries(request.features ?? {}).sort()
  const axes = steppedAxes(request)
  if (features.length === 0 && axes.length === 0) return null
  const family = `${request.family} ${shortTextHash(JSON.stringify([features, axes]))}`
  const variant = touchVariant(family)
  const letters = new Set([...text].map((letter) => letter.codePointAt(0)!))
  const missing = new Set([...letters].filter((codePoint) => !variant.codePoints.has(codePoint)))
  if (missing.size > 0 && currentFontSet() && performance.now() >= variant.retryAt) {
    for (const codePoint of missing) variant.codePoints.add(codePoint)
    const load = loadVariant(family, request, missing, {
      featureSettings: settingsOf(features),
      variationSettings: settingsOf(axes),
    }).finally(() => loading.delete(load))
    loading.add(load)
  }
  return family
}

/** False from a failure on until its faces are here. */
export function canHaveVariant(family: string): boolean {
  const variant = variants.get(family)
  return !variant || variant.retryAt === 0 || variant.faces.length > 0
}

/** Resolves once all variants asked for so far are in or have failed. */
export async function faceVariantsLoaded(): Promise<void> {
  await Promise.all(loading)
}

/** Adds faces under a family name of their own; false where there is no font set. */
async function registerFaceVariant(
  family: string,
  faces: readonly FaceSource[],
  descriptors: FontFaceDescriptors,
): Promise<boolean> {
  const fontSet = currentFontSet()
  if (!fontSet) return false
  const variant = touchVariant(family)
  const missing = faces.filter(({ key }) => !variant.keys.has(key))
  await Promise.all(
    missing.map(async (source) => {
      variant.keys.add(source.key)
      const data = source.bytes ?? `url(${JSON.stringify(source.src)})`
      const face = new FontFace(family, data, { ...faceDescriptors(source), ...descriptors })
      try {
        fontSet.add(await face.load())
      } catch (error) {
        variant.keys.delete(source.key)
        throw error
      }
      variant.faces.push(face)
    }),
  )
  return true
}

async function loadVariant(
  family: string,
  request: FontRequest,
  codePoints: ReadonlySet<number>,
  descriptors: FontFaceDescriptors,
): Promise<void> {
  try {
    const sources = await fontSourcesFor(
      request.family,
      request.weight,
      request.style,
      Object.keys(request.axes ?? {}),
    )
    const covering = sources.filter((source) => coversText(source, codePoints))
    await registerFaceVariant(family, covering, descriptors)
    notifyFontFamiliesLoaded([request.family, family])
  } catch (error) {
    const variant = touchVariant(family)
    for (const codePoint of codePoints) variant.codePoints.delete(codePoint)
    variant.retryAt = performance.now() + RETRY_AFTER_MS
    // What is laid out for its forms does without them.
    notifyFontFamiliesLoaded([request.family])
    logger.warn(`Failed to load font features of "${request.family}":`, error)
  }
}

/** The weight goes with the CSS font. An animated axis moves in steps, so that its variants can be made ahead. */
function steppedAxes({ family, axes }: FontRequest): [tag: string, value: number][] {
  const offered = fontOptionsOf(family).axes
  return Object.entries(axes ?? {})
    .filter(([tag]) => tag !== 'wght')
    .map(([tag, value]): [string, number] => {
      const axis = offered.find((candidate) => candidate.tag === tag)
      const step = axis ? (axis.max - axis.min) / AXIS_STEPS : 0
      return [tag, step > 0 ? Number((Math.round(value / step) * step).toFixed(4)) : value]
    })
    .sort()
}

function touchVariant(family: string): FaceVariant {
  const variant = variants.get(family) ?? {
    faces: [],
    keys: new Set(),
    codePoints: new Set(),
    used: 0,
    retryAt: 0,
  }
  variant.used = ++useCount
  if (!variants.has(family)) {
    variants.set(family, variant)
    if (variants.size > MAX_VARIANTS) dropOldestVariant()
  }
  return variant
}

function dropOldestVariant(): void {
  const [family, variant] = [...variants].reduce((oldest, entry) =>
    entry[1].used < oldest[1].used ? entry : oldest,
  )
  for (const face of variant.faces) currentFontSet()?.delete(face)
  variants.delete(family)
}

function settingsOf(values: readonly (readonly [tag: string, value: number])[]): string {
  return values.map(([tag, value]) => `"${tag}" ${value}`).join(', ') || 'normal'
}

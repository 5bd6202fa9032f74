import { createLogger } from '@/base/logger'

type FamilyListener = { callback: (families?: Set<string>) => void; families?: ReadonlySet<string> }

const log = createLogger('Fonts')

const listeners = new Set<FamilyListener>()
const countByFamily = new Map<string, number>()
let totalCount = 0
let isAttached = false

/** The faces of this page or worker; undefined where there are none. */
export function currentFontSet(): FontFaceSet | undefined {
  return globalThis.document?.fonts ?? (globalThis as { fonts?: FontFaceSet }).fonts
}

/** Tells that faces came in, so that text drawn with a fallback is drawn again. */
export function notifyFontFamiliesLoaded(families?: readonly string[]): void {
  const names = families && normalizedNames(families)
  totalCount++
  for (const name of names ?? []) countByFamily.set(name, (countByFamily.get(name) ?? 0) + 1)
  for (const { callback, families: wanted } of listeners) {
    if (wanted && names && ![...names].some((name) => wanted.has(name))) continue
    try {
      callback(names)
    } catch (error) {
      // The others still draw their text again.
      log.error('A listener of loaded fonts failed', error)
    }
  }
}

/** Without families, every load is told; the answer ends it. */
export function subscribeFontFamiliesLoaded(
  callback: FamilyListener['callback'],
  families?: readonly string[],
): () => void {
  attachToFontSet()
  const listener: FamilyListener = { callback, ...(families && { families: normalizedNames(families) }) }
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** A number that grows with each load of one of the families, for cache keys. */
export function fontLoadGeneration(families?: readonly string[]): number {
  attachToFontSet()
  if (!families) return totalCount
  let sum = 0
  for (const name of normalizedNames(families)) sum += countByFamily.get(name) ?? 0
  return sum
}

function attachToFontSet(): void {
  if (isAttached) return
  const fonts = currentFontSet()
  if (!fonts) return
  isAttached = true
  fonts.addEventListener('loadingdone', (event) => {
    const { fontfaces } = event as FontFaceSetLoadEvent
    notifyFontFamiliesLoaded(fontfaces?.map((face) => face.family))
  })
}

function normalizedNames(families: readonly string[]): Set<string> {
  const names = families.map((family) =>
    family
      .replace(/^["']|["']$/g, '')
      .trim()
      .toLowerCase(),
  )
  return new Set(names.filter(Boolean))
}

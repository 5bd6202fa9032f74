import { createLogger } from '@/base/logger'
import type { FaceSource } from './face-sources'
import { switchableFeatures } from './feature-tables'
import { toSfntBytes } from './font-file'
import { FONT_FILE_FACTS } from './font-file-facts'
import { notifyFontFamiliesLoaded } from './load-notices'

const FILE_TIMEOUT_MS = 5000

const logger = createLogger('Fonts')
/** By family, sorted. */
const featuresInFiles = new Map<string, readonly string[]>()
const readings = new Map<string, Promise<void>>()

/** The features that a person may switch; null while no file of the family was read. */
export function knownFeaturesOf(family: string): readonly string[] | null {
  const listed = FONT_FILE_FACTS[family]?.features
  return listed?.split(' ').filter(Boolean) ?? featuresInFiles.get(family) ?? null
}

/** Whether nobody knew them until a text loaded the family. */
export function wereFeaturesReadLate(family: string): boolean {
  return featuresInFiles.has(family)
}

/** Reads these files of a family that the table lacks, each once; never rejects. */
export async function readFamilyFeatures(
  family: string,
  findFaces: () => Promise<readonly FaceSource[]>,
): Promise<void> {
  if (FONT_FILE_FACTS[family]?.features !== undefined) return
  const warn = (error: unknown) => logger.warn(`Failed to read the features of "${family}":`, error)
  const faces = await findFaces().catch(warn)
  await Promise.all(
    (faces ?? []).map(({ src }) => {
      const reading = readings.get(src) ?? readFile(family, src).catch(warn)
      readings.set(src, reading)
      return reading
    }),
  )
}

async function readFile(family: string, src: string): Promise<void> {
  const response = await fetch(src, { credentials: 'omit', signal: AbortSignal.timeout(FILE_TIMEOUT_MS) })
  if (!response.ok) throw new Error(`The font service answered ${response.status}.`)
  const features = switchableFeatures(await toSfntBytes(new Uint8Array(await response.arrayBuffer())))
  const known = featuresInFiles.get(family)
  featuresInFiles.set(family, [...new Set([...(known ?? []), ...features])].sort())
  if (!known || features.some((tag) => !known.includes(tag))) notifyFontFamiliesLoaded([family])
}

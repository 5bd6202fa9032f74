/*
 * Decides whether the entries of an opened bundle belong together before anything is restored from
 * them, and holds the manifest's shape as a schema from which the types are inferred. The manifest
 * is read as JSON, its checksum is compared, and only then is its shape parsed and each medium,
 * font and preset file looked up. Failures come back as reasons in the result. The JSON reader and
 * the font naming are shared with the code that packs and restores resources, so both sides agree
 * on limits and paths.
 */
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { z } from 'zod'
import { ReaderError } from '@/assets/records'
import { newReason, reasonOf } from '@/base/text-error'
import type { ImportedFontRecord } from '@/document/records'
import type { ArchiveEntry } from './project-bundle-archive'

export const MANIFEST_PATH = 'manifest.json'
export const PROJECT_PATH = 'project.json'
export const BUNDLED_PRESETS_PATH = 'animation-presets.json'
/** A bundle may lack it; the manifest does not name it. */
export const COVER_PATH = 'cover.jpg'

/** A text that is parsed whole. */
const MAX_JSON_BYTES = 256 * 1024 * 1024
const FONT_EXTENSIONS = { truetype: 'ttf', opentype: 'otf', woff: 'woff', woff2: 'woff2' } as const

/**
 * Lowercase hex only: the same digest in capitals is refused.
 */
const sha256 = z.string().regex(/^[0-9a-f]{64}$/)
const packedFile = z.looseObject({ relativePath: z.string(), sha256, size: z.number() })
const attribution = z.record(z.string(), z.string()).optional()

/**
 * Loose objects keep fields they do not know, and the two defaults let a manifest without fonts or
 * graphic scenes pass as one with empty lists.
 */
const manifestSchema = z.looseObject({
  checksum: sha256,
  media: z.array(
    z.looseObject({
      /** The medium's id where the bundle was made. */
      originalId: z.string(),
      fileName: z.string(),
      fileSize: z.number(),
      sha256,
      relativePath: z.string(),
      attribution,
      tags: z.array(z.string()).optional(),
      alphaInterpretation: z.enum(['straight', 'premultiplied', 'ignore']).optional(),
      alphaMatteColor: z.string().optional(),
    }),
  ),
  animationPresets: z.looseObject({ relativePath: z.string() }).optional(),
  fonts: z.array(packedFile.extend({ embedding: z.string().optional() })).default([]),
  graphicScenes: z
    .array(
      z.looseObject({
        reference: z.looseObject({ projectId: z.string(), revision: z.string() }),
        source: packedFile,
        assets: z.array(packedFile.extend({ name: z.string(), mimeType: z.string() })),
      }),
    )
    .default([]),
})

export type ProjectBundleManifest = z.infer<typeof manifestSchema>
export type PackedMedium = ProjectBundleManifest['media'][number]
export type PackedFont = ProjectBundleManifest['fonts'][number]
export type PackedScene = ProjectBundleManifest['graphicScenes'][number]
export type BundleEntries = ReadonlyMap<string, ArchiveEntry>

/**
 * A manifest can come with errors: its shape was right but files it names are absent. Without a
 * manifest there is at least one error.
 */
interface BundleValidation {
  valid: boolean
  manifest?: ProjectBundleManifest
  errors: Reason[]
}

/** Of the manifest as it is written, with this field empty. */
export async function manifestChecksum(manifest: object): Promise<string> {
  return graphicBytesFingerprint(new TextEncoder().encode(JSON.stringify({ ...manifest, checksum: '' })))
}

/** Whether all that the manifest names is there; never throws. */
export async function validateBundle(entries: BundleEntries): Promise<BundleValidation> {
  try {
    if (!entries.has(MANIFEST_PATH)) return invalid(newReason('errors.notABundle'))
    const stored = (await readBundleJson(entries, MANIFEST_PATH)) as { checksum?: unknown }
    if (!entries.has(PROJECT_PATH)) return invalid(newReason('errors.bundleWithoutProject'))
    // Compared on the raw value, before the schema fills in defaults: an added empty font list
    // would change the text and so the hash. A manifest that is null also ends here, as it has no
    // checksum.
    if (stored?.checksum !== (await manifestChecksum(stored))) {
      return invalid(newReason('errors.bundleChanged'))
    }
    const { data: manifest, error } = manifestSchema.safeParse(stored)
    // The first issue's path names the place, such as media.0.sha256.
    if (!manifest) return invalid(damaged(`The manifest is damaged at ${error.issues[0]?.path.join('.')}.`))
    const { media, animationPresets, fonts } = manifest
    // Absent files are gathered, so one run names them all.
    const errors = [
      ...media
        .filter(({ relativePath }) => !entries.has(relativePath))
        .map(({ fileName }) => damaged(`Missing media file: ${fileName}`)),
      ...(animationPresets && !entries.has(animationPresets.relativePath)
        ? [damaged('Missing animation presets file')]
        : []),
      ...fonts
        .filter(({ relativePath }) => !entries.has(relativePath))
        .map(({ relativePath }) => damaged(`Missing font file: ${relativePath}`)),
    ]
    return { valid: errors.length === 0, manifest, errors }
  } catch (error) {
    return invalid(reasonOf(error))
  }
}

export async function readBundleJson(entries: BundleEntries, path: string): Promise<unknown> {
  const entry = entries.get(path)
  if (!entry) return undefined
  // The size is tested before the read, so an oversized file is not loaded at all.
  if (entry.size > MAX_JSON_BYTES) throw new ReaderError('too_large', `The file ${path} is too large.`)
  // Outside the try, so that a failed read keeps its own error and is not reported as malformed
  // JSON.
  const data = await entry.read()
  try {
    return JSON.parse(await data.text())
  } catch {
    throw new ReaderError('malformed', newReason('errors.archiveDamaged'))
  }
}

/** The name of an embedded font's file, in a project's folder and in a bundle; nothing for an unknown kind. */
export function fontFileName({
  sha256: hash,
  format,
}: Pick<ImportedFontRecord, 'sha256' | 'format'>): string | undefined {
  // The hash becomes part of a path, so it must be 64 hex digits. Only own keys count as formats;
  // a word like toString, which objects inherit, gives no name.
  const isKnown = sha256.safeParse(hash).success && Object.hasOwn(FONT_EXTENSIONS, format)
  return isKnown ? `${hash}.${FONT_EXTENSIONS[format]}` : undefined
}

function invalid(error: Reason): BundleValidation {
  return { valid: false, errors: [error] }
}

function damaged(message: string): Reason {
  return reasonOf(message, 'errors.archiveDamaged')
}

/*
 * Finds stored analyses in the media cache of a workspace and turns them into what a call to the
 * page carries. Landmarks travel as parsed files, while a matte travels as its manifest with one
 * address per chunk. Those addresses hold an id that `matteFileId` builds and `resolveMatteFile`
 * later takes apart, so the id format and `MATTE_FILE` must change together.
 */
import { existsSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Project } from '@/document/records'
import { mediaPath, visionPath } from '@/storage/workspace/paths'
import type { VisionReading } from '@/storage/workspace/vision-format'
import {
  type MatteManifest,
  matteChunkCount,
  matteChunkName,
  type ResultPlace,
  storedResultId,
} from '@/storage/workspace/vision-format'
import type { LandmarkFile, Page, ProjectInput, ServedMatte } from '../records'
import { assertSinglePathComponent } from './http-security'
import { workspaceFile } from './lifecycle-store'
import { storedTimelines } from './project-media'
import { type MediaUrlOf, readJsonFile } from './workspace'

/**
 * The tilde separates the parts, so a media id or key that holds one doesn't match.
 */
const MATTE_FILE = /^matte~([^~]+)~([^~]+)~(chunk-\d{5}\.bin)$/

/** Their names have five digits. */
const MAX_CHUNKS = 100_000

/** The faces and hands that were read in these media. */
export function readVisionLandmarkFiles(workspace: string, mediaIds: readonly string[]): LandmarkFile[] {
  return mediaIds.flatMap((mediaId) => {
    const id = assertSinglePathComponent(mediaId, 'media id')
    const folder = workspaceFile(workspace, mediaPath(id, 'cache', 'vision'))
    // A medium without a vision folder gives no keys and so adds nothing.
    const keys = existsSync(folder) ? readdirSync(folder) : []
    return keys
      .filter((key) => /^(?:faces|hands)-/.test(key))
      .flatMap((key) => {
        // A key whose file is missing is skipped, but damaged JSON throws and ends the whole read.
        const file = readJsonFile(join(folder, key, 'landmarks.json'))
        return file === undefined ? [] : [{ mediaId, key, file: file as VisionReading }]
      })
  })
}

/** What pictures of a project take from stored analyses, to be served with a call. */
export async function projectMattes(
  page: Page,
  project: Project,
  workspace: string,
  urlOf: MediaUrlOf,
): Promise<Pick<ProjectInput, 'subjectMattes'>> {
  const items = storedTimelines(project).flatMap((timeline) => timeline.items)
  // Spares the round trip to the page when no item asks for a matte or depth.
  if (!items.some(({ subjectMatte, depth }) => subjectMatte || depth)) return {}
  const keys = await page.evaluate(
    (document) => window.quobrix.subjectMatteKeys(JSON.parse(document)),
    JSON.stringify(project),
  )
  // A document that can't be read is refused by the call itself.
  return Array.isArray(keys) ? { subjectMattes: readSubjectMattes(workspace, keys, urlOf) } : {}
}

/** Stored mattes, fills and depth maps by `storedResultId`; one that was never made is left out. */
export function readSubjectMattes(
  workspace: string,
  mattes: readonly ResultPlace[],
  urlOf: MediaUrlOf,
): Record<string, ServedMatte> {
  const served = mattes.flatMap(({ mediaId, key }) => {
    const manifest = readJsonFile(matteFile(workspace, mediaId, key, 'manifest.json')) as
      | MatteManifest
      | undefined
    if (!manifest) return []
    const count = matteChunkCount(manifest)
    // Written as a negation so that NaN is refused too: both comparisons are false for it. The
    // upper bound keeps the highest index at 99999, the last that fits five digits.
    if (!(count >= 0 && count <= MAX_CHUNKS)) throw new Error(`The stored matte ${key} is damaged.`)
    const chunks = Array.from({ length: count }, (_, index) => urlOf(matteFileId(mediaId, key, index))!)
    return [[storedResultId({ mediaId, key }), { manifest, chunks }] as const]
  })
  return Object.fromEntries(served)
}

/** The id under which a chunk is served among the media. */
function matteFileId(mediaId: string, key: string, index: number): string {
  return `matte~${mediaId}~${key}~${matteChunkName(index)}`
}

export function resolveMatteFile(workspace: string, id: string): string | undefined {
  // An id of another form gives no match, so all three parts are undefined and the answer is too.
  const [, mediaId, key, fileName] = MATTE_FILE.exec(id) ?? []
  if (!mediaId || !key || !fileName) return undefined
  const file = matteFile(workspace, mediaId, key, fileName)
  return existsSync(file) ? file : undefined
}

/**
 * Both ids are checked before they become part of a path, so a key like `../..` throws here for
 * reading and resolving alike.
 */
function matteFile(workspace: string, mediaId: string, key: string, fileName: string): string {
  assertSinglePathComponent(mediaId, 'media id')
  assertSinglePathComponent(key, 'matte key')
  return workspaceFile(workspace, visionPath(mediaId, key, fileName))
}

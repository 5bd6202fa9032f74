/*
 * Stores a scene in a project as a manifest plus content files, and reads it back with checks.
 * Texts and assets go to files named by the fingerprint of their bytes, and the manifest goes to a
 * file named by the revision computed from it, so a reader can compute each name again and notice
 * a change. The core functions work on any `ProjectFileAccess`; the page's wrappers supply one
 * over the open workspace with its guard. Adopting a foreign scene is a read from its own project
 * followed by a write into this one.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { runtimeHtmlGraphicSchema } from '@quobrix/agent-core/graphics/records'
import {
  type GraphicSceneReference,
  graphicBytesFingerprint,
  graphicSceneManifestSchema,
  graphicSceneReferenceSchema,
  graphicSceneRevision,
} from '@quobrix/agent-core/graphics/stored-scenes'
import type { EditGuard } from '@/base/abort-guard'
import { lookUp } from '@/base/known-entries'
import type { StoredTimeline, TimelineItem } from '@/document/records'
import { currentWorkspaceRoot, workspaceFileScope } from '../session'
import { projectPath } from './paths'
import { readWorkspaceFile, writeWorkspaceFile } from './workspace-files'

export interface SceneAsset {
  name: string
  mimeType: string
  bytes: Uint8Array
}

export interface SceneRevision {
  source: GraphicScene
  assets: SceneAsset[]
}

/** Where the files of a project lie: the workspace folder in the page, the disk in the engine. */
export interface ProjectFileAccess {
  /**
   * Null stands for a missing file: reading a revision turns it into an error, storing one takes
   * it as a reason to write.
   */
  read(path: readonly string[]): Promise<Uint8Array | null>
  write(path: readonly string[], bytes: Uint8Array): Promise<void>
}

/** Fails when a file is missing or changed. */
export async function readGraphicSceneRevision(
  projectId: string,
  scene: GraphicSceneReference,
  guard?: EditGuard,
): Promise<SceneRevision> {
  return readSceneRevision(workspaceAccess(guard), projectId, scene.revision)
}

/** Equal files are written once. */
export async function storeGraphicSceneRevision(
  projectId: string,
  source: GraphicScene,
  assets: readonly SceneAsset[],
  guard?: EditGuard,
): Promise<GraphicSceneReference> {
  return writeSceneRevision(workspaceAccess(guard), projectId, source, assets)
}

/** Copies the scenes that belong to other projects into this one, each revision once. */
export async function adoptForeignGraphicScenes(
  projectId: string,
  timeline: StoredTimeline,
  guard?: EditGuard,
): Promise<StoredTimeline> {
  // Keyed by project and revision, so ten clips that show the same foreign revision lead to one
  // copy.
  const foreign = new Map<string, GraphicSceneReference>()
  const allItems = [timeline.items, ...(timeline.compositions ?? []).map((composition) => composition.items)]
  for (const item of allItems.flat()) {
    if (isForeign(item, projectId)) foreign.set(revisionKey(item.scene), item.scene)
  }
  if (foreign.size === 0) return timeline

  const adopted = new Map<string, GraphicSceneReference>()
  for (const [key, stored] of foreign) {
    const scene = graphicSceneReferenceSchema.parse(stored)
    const { source, assets } = await readGraphicSceneRevision(scene.projectId, scene, guard)
    adopted.set(key, await storeGraphicSceneRevision(projectId, source, assets, guard))
  }
  // Copying takes time, so the guard is asked once more before a timeline with the new references
  // is handed out.
  guard?.assertCurrent()
  const adopt = (item: TimelineItem): TimelineItem =>
    isForeign(item, projectId) ? { ...item, scene: lookUp(adopted, revisionKey(item.scene)) } : item
  return {
    ...timeline,
    items: timeline.items.map(adopt),
    ...(timeline.compositions && {
      compositions: timeline.compositions.map((composition) => ({
        ...composition,
        items: composition.items.map(adopt),
      })),
    }),
  }
}

export async function readSceneRevision(
  files: ProjectFileAccess,
  projectId: string,
  revision: string,
): Promise<SceneRevision> {
  const stored = await files.read(revisionPath(projectId, revision))
  if (!stored) throw new Error('The stored scene is missing.')
  const manifest = graphicSceneManifestSchema.parse(JSON.parse(decodeText(stored)))
  // The revision is computed from the parsed manifest, not from the raw bytes, just as it was when
  // the scene was stored. Both sides have to compute it the same way, or stored scenes can no
  // longer be opened.
  if ((await graphicSceneRevision(manifest)) !== revision) throw new Error('The stored scene has changed.')

  const readContent = async (hash: string, extension: string) => {
    const bytes = await files.read(contentFilePath(projectId, hash, extension))
    if (!bytes) throw new Error('A file of the stored scene is missing.')
    if ((await graphicBytesFingerprint(bytes)) !== hash) {
      throw new Error('A file of the stored scene has changed.')
    }
    return bytes
  }
  const readText = async (hash: string, extension: string) => decodeText(await readContent(hash, extension))

  const { html, css, javascript, modules } = manifest.files
  // The manifest's source lacks the long texts; they are put back from their files here. `modules`
  // appears only when the manifest has it, so a scene without modules does not gain an empty
  // field.
  const source = {
    ...manifest.source,
    html: await readText(html, 'html'),
    css: await readText(css, 'css'),
    javascript: await readText(javascript, 'js'),
    ...(modules && { modules: await mapValues(modules, (hash) => readText(hash, 'js')) }),
  } as GraphicScene
  const assets: SceneAsset[] = []
  for (const { name, mimeType, hash } of manifest.assets) {
    assets.push({ name, mimeType, bytes: await readContent(hash, 'bin') })
  }
  return { source, assets }
}

export async function writeSceneRevision(
  files: ProjectFileAccess,
  projectId: string,
  scene: GraphicScene,
  assets: readonly SceneAsset[],
): Promise<GraphicSceneReference> {
  const { html, css, javascript, modules, ...source } = runtimeHtmlGraphicSchema.parse(scene)
  const storeContent = async (bytes: Uint8Array, extension: string) => {
    const hash = await graphicBytesFingerprint(bytes)
    const path = contentFilePath(projectId, hash, extension)
    const known = await files.read(path)
    // The name already holds the fingerprint, so a file of the same length counts as stored. One
    // that was cut short, say 3 bytes where 5 are due, is written again.
    if (known?.byteLength !== bytes.byteLength) await files.write(path, bytes)
    return hash
  }
  const storeText = (text: string, extension: string) =>
    storeContent(new TextEncoder().encode(text), extension)

  const storedAssets = []
  // Sorts a copy, because the caller's list is read-only. Assets given as b.png, a.png are stored,
  // and later read back, as a.png, b.png.
  for (const { name, mimeType, bytes } of [...assets].sort(byName)) {
    storedAssets.push({ name, mimeType, hash: await storeContent(bytes, 'bin'), size: bytes.byteLength })
  }
  const manifest = graphicSceneManifestSchema.parse({
    source,
    files: {
      html: await storeText(html, 'html'),
      css: await storeText(css, 'css'),
      javascript: await storeText(javascript, 'js'),
      ...(modules && { modules: await mapValues(modules, (text) => storeText(text, 'js')) }),
    },
    assets: storedAssets,
  })
  const revision = await graphicSceneRevision(manifest)
  const record = new TextEncoder().encode(JSON.stringify(manifest))
  // The manifest comes last: if a content write fails before it, no manifest names files that are
  // not there. What was written by then stays and is found by the next try.
  await files.write(revisionPath(projectId, revision), record)

  return graphicSceneReferenceSchema.parse(referenceTo(source, projectId, revision))
}

/** What a clip tells of its scene without opening it. */
export function referenceTo(
  scene: Omit<GraphicSceneReference, 'projectId' | 'revision' | 'assetIds'>,
  projectId: string,
  revision: string,
): GraphicSceneReference {
  // Picks the fields by name, so that others of a whole scene, such as its assets or background,
  // do not slip into the reference.
  const { version, kind, name, width, height, fps, durationFrames, controls, backgroundInput } = scene
  return {
    ...{ version, kind, name, width, height, fps, durationFrames, controls, projectId, revision },
    ...(backgroundInput && { backgroundInput }),
    assetIds: [],
  }
}

function workspaceAccess(guard?: EditGuard): ProjectFileAccess {
  // The root is taken once, so one read or store keeps to the same workspace folder from its first
  // file to its last.
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  return {
    async read(path) {
      scope.assertCurrent()
      const file = await readWorkspaceFile(root, path)
      const bytes = file && new Uint8Array(await file.arrayBuffer())
      // Asked again after the wait: bytes that arrive once the scope has closed are not given out.
      scope.assertCurrent()
      return bytes
    },
    async write(path, bytes) {
      await writeWorkspaceFile(root, path, new Blob([bytes as BlobPart]), scope)
    },
  }
}

function isForeign(
  item: TimelineItem,
  projectId: string,
): item is Extract<TimelineItem, { type: 'graphic' }> {
  return item.type === 'graphic' && item.scene !== undefined && item.scene.projectId !== projectId
}

function revisionKey(scene: GraphicSceneReference): string {
  return `${scene.projectId}:${scene.revision}`
}

function revisionPath(projectId: string, revision: string): string[] {
  return projectPath(projectId, 'graphics', 'revisions', `${revision}.json`)
}

function contentFilePath(projectId: string, hash: string, extension: string): string[] {
  // The extension is part of the name, so equal bytes stored as html and as css make two files.
  return projectPath(projectId, 'graphics', 'content', `${hash}.${extension}`)
}

/** By code units: the order is part of the revision and must not hang on the person's language. */
function byName(one: SceneAsset, other: SceneAsset): number {
  if (one.name === other.name) return 0
  // An upper-case B (66) comes before a lower-case a (97). Assets of the same name compare as 0
  // and keep the order in which they were given, which then counts for the revision.
  return one.name < other.name ? -1 : 1
}

async function mapValues(
  record: Record<string, string>,
  change: (value: string) => Promise<string>,
): Promise<Record<string, string>> {
  const entries: [string, string][] = []
  // One after another: when two modules hold the same text, the second finds the file of the first
  // and does not write it again.
  for (const [key, value] of Object.entries(record)) entries.push([key, await change(value)])
  return Object.fromEntries(entries)
}

function decodeText(bytes: Uint8Array): string {
  // `fatal` makes bytes that are not valid UTF-8 throw, where the default would quietly put
  // replacement characters into the text.
  return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
}

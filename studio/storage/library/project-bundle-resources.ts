/*
 * Carries a project's fonts, graphic scenes and animation presets into a bundle and back out.
 * Packing hands each file to a callback and returns the entries for the manifest; restoring looks
 * those entries up and compares size and hash before the bytes are used. Scenes take two steps on
 * the way in: they are read from the bundle first, then stored under the new project once the new
 * media ids are known, and the timeline is pointed at the new revisions. A key made of the old
 * project id and revision links the two steps.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import {
  type GraphicSceneReference,
  graphicBytesFingerprint,
  graphicSceneReferenceSchema,
} from '@quobrix/agent-core/graphics/stored-scenes'
import { normalizeSavedPresets } from '@/animation/presets/saved-presets'
import type { EditGuard } from '@/base/abort-guard'
import { newReason, TextError } from '@/base/text-error'
import type { ImportedFontRecord, Project, StoredTimeline, TimelineItem } from '@/document/records'
import { currentWorkspaceRoot } from '../session'
import { projectPath } from '../workspace/paths'
import {
  readGraphicSceneRevision,
  type SceneAsset,
  storeGraphicSceneRevision,
} from '../workspace/scene-revisions'
import { readWorkspaceFile } from '../workspace/workspace-files'
import { savedPresetFile } from '../workspace/workspace-lists'
import {
  type BundleEntries,
  fontFileName,
  type PackedFont,
  type PackedScene,
  readBundleJson,
} from './project-bundle-manifest'

export type AddEntry = (path: string, data: Blob) => Promise<void>
export type SavedPresets = ReturnType<typeof normalizeSavedPresets>

/** A scene of the bundle, ready to be stored. */
interface BundledScene {
  key: string
  source: GraphicScene
  assets: SceneAsset[]
}

/**
 * The scene limits hold for a whole bundle, both when packing and when reading; the font limit
 * holds for each font that is restored.
 */
const MIB = 1024 * 1024
const MAX_SCENES = 256
const MAX_SCENE_BYTES = 256 * MIB
const MAX_FONT_BYTES = 32 * MIB

/**
 * With a guard, the first font without a file ends the packing with an error. Without one, the
 * font is named in the missing list and left out of the returned records, so fonts and entries
 * stay in step.
 */
export async function packFonts(
  { id, fonts = [] }: Project,
  addEntry: AddEntry,
  guard?: EditGuard,
): Promise<{ fonts: ImportedFontRecord[]; entries: PackedFont[]; missing: string[] }> {
  const packed: ImportedFontRecord[] = []
  const entries: PackedFont[] = []
  const missing: string[] = []
  for (const font of fonts) {
    guard?.assertCurrent()
    const name = fontFileName(font)
    // A font whose hash or format gives no file name is treated like one whose file is gone.
    const file = name && (await readWorkspaceFile(currentWorkspaceRoot(), projectPath(id, 'fonts', name)))
    if (!file) {
      if (guard) throw missingSource(font.fileName)
      missing.push(font.fileName)
      continue
    }
    const relativePath = `fonts/${name}`
    await addEntry(relativePath, file)
    packed.push(font)
    const { sha256, license } = font
    entries.push({ relativePath, sha256, size: file.size, embedding: license.embedding })
  }
  return { fonts: packed, entries, missing }
}

/** The files of the project's fonts, each one what the manifest says. */
export async function restoreFonts(
  fonts: readonly ImportedFontRecord[],
  packed: readonly PackedFont[],
  entries: BundleEntries,
): Promise<{ font: ImportedFontRecord; bytes: Uint8Array<ArrayBuffer> }[]> {
  const restored = []
  for (const font of fonts) {
    const entry = packed.find(({ sha256 }) => sha256 === font.sha256)
    const name = fontFileName(font)
    // The path must be the one that packFonts would write for this record, so the manifest cannot
    // point a font at some other entry.
    if (!entry || !name || entry.relativePath !== `fonts/${name}`) {
      throw new Error('The bundle is missing an embedded font file.')
    }
    const file = entries.get(entry.relativePath)
    // An absent file has no size and fails the first comparison, so both cases end here before
    // anything is read.
    if (file?.size !== entry.size || file.size > MAX_FONT_BYTES) {
      throw new Error('A bundled font file is missing or exceeds its size budget.')
    }
    const bytes = await bytesOf(file.read())
    // The entry was found by the font's own hash, so this also ties the bytes to the project's
    // record.
    if ((await graphicBytesFingerprint(bytes)) !== entry.sha256) {
      throw new Error('A bundled font file checksum does not match.')
    }
    restored.push({ font, bytes })
  }
  return restored
}

/** Each revision once, and each of its files once. */
export async function packGraphicScenes(
  timeline: StoredTimeline | undefined,
  addEntry: AddEntry,
  guard?: EditGuard,
): Promise<PackedScene[]> {
  const written = new Set<string>()
  let total = 0
  // Files are named by their content. Two scenes with the same 3-byte logo share one entry, which
  // adds 3 to the total, yet each gets its own record with name and type.
  const add = async (bytes: Uint8Array, extension: string) => {
    const sha256 = await graphicBytesFingerprint(bytes)
    const relativePath = `graphics/${sha256}.${extension}`
    guard?.assertCurrent()
    if (!written.has(relativePath)) {
      total += bytes.length
      // Checked before the file is added, so the entry that would pass the limit is not written.
      if (total > MAX_SCENE_BYTES) throw new Error('Graphic bundle resources exceed 256 MiB.')
      await addEntry(relativePath, new Blob([bytes as BlobPart]))
      written.add(relativePath)
    }
    return { relativePath, sha256, size: bytes.length }
  }
  const scenes: PackedScene[] = []
  for (const reference of graphicSceneReferences(timeline)) {
    const { source, assets } = await readGraphicSceneRevision(reference.projectId, reference, guard)
    const packedAssets = []
    for (const { name, mimeType, bytes } of assets) {
      packedAssets.push({ ...(await add(bytes, 'bin')), name, mimeType })
    }
    // The scene itself is packed as JSON after its assets, and goes through the same naming and
    // the same total.
    const packedSource = await add(new TextEncoder().encode(JSON.stringify(source)), 'json')
    scenes.push({ reference, source: packedSource, assets: packedAssets })
  }
  return scenes
}

/** The scenes that the project's graphics show, each revision once. */
export function graphicSceneReferences(timeline: StoredTimeline | undefined): GraphicSceneReference[] {
  const references = new Map<string, GraphicSceneReference>()
  for (const item of graphicsOf(timeline)) {
    const reference = graphicSceneReferenceSchema.parse(item.scene)
    const known = references.get(sceneKey(reference))
    // One key must stand for one reference. Two items with equal project and revision but other
    // differing fields would otherwise be merged, the later one winning silently.
    if (known && JSON.stringify(known) !== JSON.stringify(reference)) {
      throw new Error('Graphic scene references disagree about the same revision.')
    }
    references.set(sceneKey(reference), reference)
  }
  // 256 different revisions pass, 257 do not; many items showing one revision count once.
  if (references.size > MAX_SCENES) throw new Error('A bundle supports at most 256 scene revisions.')
  return [...references.values()]
}

export async function readBundledScenes(
  packed: readonly PackedScene[],
  entries: BundleEntries,
): Promise<BundledScene[]> {
  if (packed.length > MAX_SCENES) throw new Error('A bundle supports at most 256 scene revisions.')
  const paths = packed.flatMap(({ source, assets }) => [source, ...assets].map((file) => file.relativePath))
  // Distinct paths are summed, as packing does, so a shared file counts once. An absent entry adds
  // 0 here and is refused later by readPacked.
  const total = [...new Set(paths)].reduce((sum, path) => sum + (entries.get(path)?.size ?? 0), 0)
  if (total > MAX_SCENE_BYTES) throw new Error('Graphic bundle resources exceed 256 MiB.')
  const scenes: BundledScene[] = []
  // Scenes are read one after another, while the assets within a scene are read together.
  for (const { reference, source, assets } of packed) {
    scenes.push({
      key: sceneKey(reference),
      source: JSON.parse(new TextDecoder().decode(await readPacked(source, entries))),
      assets: await Promise.all(
        assets.map(async (asset) => {
          const { name, mimeType } = asset
          return { name, mimeType, bytes: await readPacked(asset, entries) }
        }),
      ),
    })
  }
  return scenes
}

/** Stores the scenes with the new project, whose graphics then show them. */
export async function restoreGraphicScenes(
  projectId: string,
  timeline: StoredTimeline | undefined,
  scenes: readonly BundledScene[],
  newMediaIds: Readonly<Record<string, string>>,
  guard: EditGuard,
): Promise<StoredTimeline | undefined> {
  if (!timeline) return timeline
  const renamed = <Asset extends { assetId: string }>(asset: Asset): Asset => {
    // Only own keys of the map count, so an asset id that matches an inherited property finds
    // nothing. An unmapped id stops the restore, because the scene would point at a medium the new
    // project lacks.
    const assetId = Object.hasOwn(newMediaIds, asset.assetId) && newMediaIds[asset.assetId]
    if (!assetId) {
      throw new Error('A graphic source or reference asset is missing from the imported bundle.')
    }
    return { ...asset, assetId }
  }
  const restored = new Map<string, GraphicSceneReference>()
  for (const { key, source, assets } of scenes) {
    // Media ids occur in two places of a scene, its assets and the reference of a storyboard
    // state; both need the new id. States without a reference stay as they are.
    const { storyboard } = source
    const scene = {
      ...source,
      assets: source.assets.map(renamed),
      ...(storyboard && {
        storyboard: storyboard.map((state) =>
          state.reference ? { ...state, reference: renamed(state.reference) } : state,
        ),
      }),
    }
    // The map leads from the old key to the new reference, so every scene must be stored before
    // the timeline is rewritten below.
    restored.set(key, await storeGraphicSceneRevision(projectId, scene, assets, guard))
  }
  // Looks up by the item's old reference. Items that are no graphic, or show no scene, pass
  // through unchanged.
  const show = (item: TimelineItem): TimelineItem => {
    if (item.type !== 'graphic' || !item.scene) return item
    const scene = restored.get(sceneKey(item.scene))
    if (!scene) throw new Error('The imported graphic source was not restored.')
    return { ...item, scene }
  }
  // Items inside compositions show scenes too. A timeline without compositions does not gain the
  // field.
  return {
    ...timeline,
    items: timeline.items.map(show),
    ...(timeline.compositions && {
      compositions: timeline.compositions.map((composition) => ({
        ...composition,
        items: composition.items.map(show),
      })),
    }),
  }
}

/** The person's own presets that the project was animated with. */
export async function readUsedPresets({ timeline }: Project): Promise<SavedPresets> {
  const used = new Set<unknown>()
  // The replacer serves as a walk through the whole timeline, since it is called for each nested
  // field; the text it builds is dropped. A project without a timeline uses no presets.
  JSON.stringify(timeline, (field, value) => {
    if (field === 'presetId') used.add(value)
    return value
  })
  return normalizeSavedPresets(await savedPresetFile.load()).filter(({ id }) => used.has(id))
}

/** Adds those that the person does not have yet. */
export async function restorePresets(entries: BundleEntries, path: string): Promise<void> {
  const [stored, bundled] = [await savedPresetFile.load(), await readBundleJson(entries, path)]
  // Ids are compared after normalizing both lists. A preset whose id is already known keeps the
  // person's version.
  const known = new Set(normalizeSavedPresets(stored).map(({ id }) => id))
  const added = normalizeSavedPresets(bundled).filter(({ id }) => !known.has(id))
  if (added.length === 0) return
  // The stored list may be a bare array or an object with a presets field. Its entries are taken
  // as they were loaded, not in normalized form.
  const list = Array.isArray(stored) ? stored : ((stored as { presets?: unknown[] } | null)?.presets ?? [])
  const presets = [...list, ...added]
  // Written back in the form it was found in: an object keeps its other fields, and anything else
  // becomes a bare array. So [Kept] plus Mine is stored as [Kept, Mine].
  await savedPresetFile.write(stored && !Array.isArray(stored) ? { ...stored, presets } : presets)
}

export function missingSource(fileName: string): Error {
  return new TextError(newReason('errors.bundleSource', { name: fileName }))
}

/**
 * Size and hash are both tested here because validateBundle does not look up the files of graphic
 * scenes.
 */
async function readPacked(
  { relativePath, sha256, size }: PackedScene['source'],
  entries: BundleEntries,
): Promise<Uint8Array<ArrayBuffer>> {
  const file = entries.get(relativePath)
  // The size comes first and costs no read; a wrong or absent one gives null and the same error as
  // a wrong hash.
  const bytes = file?.size === size ? await bytesOf(file.read()) : null
  if (!bytes || (await graphicBytesFingerprint(bytes)) !== sha256) {
    throw new Error('A graphic of the bundle is missing or damaged.')
  }
  return bytes
}

async function bytesOf(data: Promise<Blob>): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await (await data).arrayBuffer())
}

function graphicsOf(timeline: StoredTimeline | undefined) {
  // The main timeline and its compositions are treated as one list of items; without a timeline
  // the list is empty.
  const items = [timeline, ...(timeline?.compositions ?? [])].flatMap((lists) => lists?.items ?? [])
  return items.flatMap((item) => (item.type === 'graphic' && item.scene ? [item] : []))
}

/**
 * Packing, reading and restoring must build the key alike, or restored scenes are not found again.
 */
function sceneKey({ projectId, revision }: { projectId: string; revision: string }): string {
  return `${projectId}:${revision}`
}

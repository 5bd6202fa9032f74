/*
 * Collects the bytes that a scene needs into one list: libraries, stored resources, project media
 * and fonts. Media is held in a read set while this goes on and let go at the end, also after a
 * failure. Resources and media are measured against what earlier files left of a shared byte
 * budget, so the order of loading matters. Once the list is complete each file is hashed, and the
 * hashes serve both the check against the scene and the comparison with its previous version.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'
import { refuseInvalid } from '@/executor/core/errors'
import { openAssetReadSet } from '@/executor/media/asset-read-set'
import type { PreparationContext } from '@/executor/records'
import { assetSourceBytes } from '@/storage/library/media-lookup'
import type { MediaMetadata } from '@/storage/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import type { SceneAsset, SceneRevision } from '@/storage/workspace/scene-revisions'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { readSceneFonts } from '@/text/fonts/scene-fonts'
import { assertSceneResources, getGraphicResource } from './graphic-resources'
import { sceneLibraryFiles } from './scene-content'

const MAX_SCENE_BYTES = 128 * 1024 * 1024
const MEDIA_TYPES: readonly string[] = [
  ...['image/png', 'image/jpeg', 'image/webp', 'image/svg+xml', 'video/mp4', 'video/webm'],
]

/** The files that go with a scene; what it shared with its previous version must still be the same. */
export async function loadSceneFiles(
  projectId: string,
  scene: GraphicScene,
  context: PreparationContext,
  previous?: SceneRevision,
): Promise<SceneAsset[]> {
  context.onProgress('Loading graphic assets and fonts')
  const { assets, fonts, resources = [] } = scene
  // Later steps find files by name, and of two files called `a.png` the map of hashes would keep
  // only the last.
  if (new Set(assets.map(({ name }) => name)).size < assets.length) {
    refuseInvalid('Graphic asset names must be unique.')
  }
  const assetIds = assets.map(({ assetId }) => assetId)
  // Null for a scene without media, hence the optional calls on it below.
  const held = assetIds.length > 0 ? openAssetReadSet({ projectId }, assetIds, context.signal) : null
  try {
    const files = await sceneLibraryFiles(scene, async (path) => {
      const file = await readWorkspaceFile(currentWorkspaceRoot(), projectPath(projectId, ...path.split('/')))
      context.assertCurrent()
      return file?.text()
    })
    // Summed anew at each call, since the list grows between calls: after 100 MiB of files, 28 MiB
    // are left.
    const remaining = () => MAX_SCENE_BYTES - files.reduce((sum, { bytes }) => sum + bytes.byteLength, 0)
    for (const resource of resources) {
      // The declared size is tested first, so a resource that is too big is never loaded.
      if (resource.size > remaining()) refuseInvalid('Graphic resources exceed the 128 MiB scene budget.')
      files.push(await getGraphicResource(projectId, resource, context))
    }
    for (const { name, assetId } of assets) {
      const media = held?.assets.find(({ id }) => id === assetId)
      if (media) files.push({ name, ...(await readGraphicAsset(media, remaining())) })
      // Loading takes time, in which the call may have been overtaken or the held media changed;
      // both are looked at after every file.
      context.assertCurrent()
      held?.assertCurrent()
    }
    files.push(...(await readSceneFonts(fonts)))
    context.assertCurrent()
    // Hashes are taken from the bytes in hand, not from what the records say about them.
    const entries = await Promise.all(
      files.map(async ({ name, mimeType, bytes }) => ({
        name,
        mimeType,
        size: bytes.byteLength,
        hash: await graphicBytesFingerprint(bytes),
      })),
    )
    assertSceneResources(scene, entries)
    if (previous)
      await checkUnchanged(previous, scene, new Map(entries.map(({ name, hash }) => [name, hash])))
    return files
  } finally {
    // Runs after a refusal or an abort as well, so the media doesn't stay held.
    held?.dispose()
  }
}

async function readGraphicAsset(
  { id, mimeType, fileSize, contentHash }: MediaMetadata,
  budget: number,
): Promise<Omit<SceneAsset, 'name'>> {
  // The recorded size spares reading a file that can't fit.
  if (!MEDIA_TYPES.includes(mimeType) || fileSize > budget) {
    refuseInvalid(
      'Graphic media must be project PNG/JPEG/WebP/SVG or MP4/WebM within the remaining 128 MiB scene budget.',
    )
  }
  const source = await assetSourceBytes(id)
  if (!source) {
    return refuseInvalid(
      'A referenced graphic media file is unavailable. Relink it before creating the scene.',
    )
  }
  const bytes = new Uint8Array(source)
  // The file itself may be larger than its record says, so the bytes read are measured again.
  if (bytes.byteLength > budget) refuseInvalid('Graphic media exceeds the remaining scene resource budget.')
  // Media without a recorded hash skips this comparison.
  if (contentHash && (await graphicBytesFingerprint(bytes)) !== contentHash) {
    refuseInvalid('Graphic source media changed on disk. Import it as a separate asset before using it.')
  }
  return { mimeType, bytes }
}

/** Otherwise a change of the words would change a picture without a word. */
async function checkUnchanged(
  { source, assets }: SceneRevision,
  scene: GraphicScene,
  hashes: ReadonlyMap<string, string>,
): Promise<void> {
  // A font counts as kept when the new scene still names it. An asset must have both its name and
  // its `assetId` from before: `logo.png` pointed at another asset is a chosen change and passes.
  // Libraries and resources aren't compared here.
  const isKept = (name: string) =>
    scene.fonts.some((font) => name === `${font}.woff2`) ||
    scene.assets.some(
      (asset) =>
        asset.name === name &&
        source.assets.some((before) => before.name === name && before.assetId === asset.assetId),
    )
  for (const { name, bytes } of assets.filter((file) => isKept(file.name))) {
    // A kept file that is missing from the new list has no hash there, so it is refused like a
    // changed one.
    if ((await graphicBytesFingerprint(bytes)) === hashes.get(name)) continue
    refuseInvalid(
      'A graphic image or font changed since the previous version. Use a new explicitly selected source before revising it.',
    )
  }
}

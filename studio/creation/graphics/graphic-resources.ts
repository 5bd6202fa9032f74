/*
 * Stores the files of scenes in the workspace under the fingerprint of their bytes, so equal
 * content of a project shares one path, whatever name it carries. Storing returns a reference with
 * name, type, fingerprint and size; reading takes that reference back and hands out bytes only if
 * they still match it. Both bind a file scope to the current workspace root before they first
 * wait, and assert it again after the waits. A separate check compares the files given for a scene
 * with what the scene declares, without touching the disk.
 */
import {
  type GraphicResourceReference,
  type GraphicScene,
  graphicResourceReferenceSchema,
  graphicResourceSchema,
} from '@quobrix/agent-core/graphics/records'
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'
import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot, workspaceFileScope } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { readWorkspaceFile, writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { parseSource } from './parse-source'

const MAX_RESOURCE_BYTES = 128 * 1024 * 1024
const PROJECT_ID = /^[a-zA-Z0-9_-]{1,160}$/

/** Keeps a file for scenes under the name of its content, which is never written again. */
export async function putGraphicResource(
  projectId: string,
  { name, mimeType, bytes }: SceneAsset,
  guard?: Partial<EditGuard>,
): Promise<GraphicResourceReference> {
  // Empty content is refused as well; exactly 128 MiB still passes.
  if (bytes.byteLength === 0 || bytes.byteLength > MAX_RESOURCE_BYTES) {
    throw new Error('A graphic resource must contain at most 128 MiB.')
  }
  const checked = parseSource(graphicResourceSchema, { name, mimeType })
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const sha256 = await graphicBytesFingerprint(bytes)
  const path = resourcePath(projectId, sha256)
  const known = await readWorkspaceFile(root, path)
  scope.assertCurrent()
  // A file already at this path is compared, not overwritten. The size goes first because it
  // spares reading and hashing a file that cannot match.
  if (!known) await writeWorkspaceFile(root, path, bytes as Uint8Array<ArrayBuffer>, scope)
  else if (known.size !== bytes.byteLength || (await fingerprintOf(known)) !== sha256) {
    throw new Error('An immutable graphic resource changed on disk.')
  }
  scope.assertCurrent()
  return { ...checked, sha256, size: bytes.byteLength }
}

export async function getGraphicResource(
  projectId: string,
  reference: GraphicResourceReference,
  guard?: Partial<EditGuard>,
): Promise<SceneAsset> {
  const { name, mimeType, sha256, size } = graphicResourceReferenceSchema.parse(reference)
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const file = await readWorkspaceFile(root, resourcePath(projectId, sha256))
  scope.assertCurrent()
  // A missing file has an undefined size, which differs from the number in the reference, so this
  // one comparison covers both cases.
  if (file?.size !== size) throw new Error('A graphic resource is missing or changed.')
  const bytes = new Uint8Array(await file.arrayBuffer())
  if ((await graphicBytesFingerprint(bytes)) !== sha256) {
    throw new Error('A graphic resource checksum does not match.')
  }
  scope.assertCurrent()
  return { name, mimeType, bytes }
}

/** Fails unless the files that go with a scene are those that it declares. */
export function assertSceneResources(
  { resources = [], assets, fonts }: Pick<GraphicScene, 'resources' | 'assets' | 'fonts'>,
  files: readonly { name: string; hash: string; size: number; mimeType: string }[],
): void {
  const byName = new Map(files.map((file) => [file.name, file]))
  // The map keeps one entry per name: two files called a.png leave one entry for two files, and
  // the check fails.
  if (byName.size < files.length) throw new Error('Scene resource names must be unique.')
  const isMet = ({ name, sha256, size, mimeType }: GraphicResourceReference) => {
    const file = byName.get(name)
    return file?.hash === sha256 && file.size === size && file.mimeType === mimeType
  }
  if (!resources.every(isMet)) {
    throw new Error('A declared scene resource is missing or does not match its source reference.')
  }
  // Assets and fonts are looked up by name alone, a font with its ending added: "Inter" needs a
  // file "Inter.woff2".
  const named = [...assets.map(({ name }) => name), ...fonts.map((font) => `${font}.woff2`)]
  if (!named.every((name) => byName.has(name))) {
    throw new Error('A declared scene asset or font is missing.')
  }
}

function resourcePath(projectId: string, sha256: string): string[] {
  // The pattern admits no dots or slashes, so an id stays a single folder name in the path.
  if (!PROJECT_ID.test(projectId)) throw new Error('Invalid scene project id.')
  return projectPath(projectId, 'graphics', 'content', `${sha256}.bin`)
}

async function fingerprintOf(file: Blob): Promise<string> {
  return graphicBytesFingerprint(new Uint8Array(await file.arrayBuffer()))
}

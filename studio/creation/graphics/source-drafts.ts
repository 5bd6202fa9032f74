/*
 * Gathers a large graphic source from chunks kept on disk, and hands it out once it is complete. A
 * manifest records the offset, sizes and hash of the chunks; their texts lie beside it in files
 * named by hash. Staging runs under a lock for the draft, and finishing reads everything back,
 * parses it and stores the hash of the whole. Taking the source requires that hash and repeats the
 * same checks, so changes on disk in between are noticed.
 */
import { type GraphicSource, graphicSourceFileSchema } from '@quobrix/agent-core/graphics/records'
import { graphicBytesFingerprint } from '@quobrix/agent-core/graphics/stored-scenes'
import { z } from 'zod'
import type { EditGuard } from '@/base/abort-guard'
import { currentWorkspaceRoot, workspaceFileScope } from '@/storage/session'
import { projectPath } from '@/storage/workspace/paths'
import {
  readJson,
  readWorkspaceFile,
  withWorkspaceLock,
  writeJsonAtomic,
  writeWorkspaceFile,
} from '@/storage/workspace/workspace-files'
import { parseSource } from './parse-source'

export interface StageRequest {
  draftId: string
  /** Characters that come before this chunk. */
  offset: number
  text: string
  finish?: boolean
}

export interface StagedSource {
  draftId: string
  /**
   * Counts UTF-16 units like `offset`, while `bytes` counts UTF-8: a draft of "é" has nextOffset 1
   * and bytes 2.
   */
  nextOffset: number
  bytes: number
  /** Once the draft is finished. */
  sourceHash?: string
}

const MAX_MANIFEST_BYTES = 128 * 1024
const MAX_SOURCE_CHARACTERS = 16 * 1024 * 1024
const MAX_CHUNK_CHARACTERS = 64_000

const hashSchema = z.string().regex(/^[0-9a-f]{64}$/)
const count = z.int().min(0)

/**
 * Strict, so a stored manifest with unknown fields is refused. `sourceHash` is present once the
 * draft is finished.
 */
const manifestSchema = z.strictObject({
  length: count.max(MAX_SOURCE_CHARACTERS),
  bytes: count,
  chunks: z.array(z.strictObject({ offset: count, length: count, bytes: count, hash: hashSchema })),
  sourceHash: hashSchema.optional(),
})

type Manifest = z.infer<typeof manifestSchema>

/**
 * An empty text is refused, so every new chunk moves the offset on and no two chunks share one.
 */
const requestSchema = z.strictObject({
  draftId: z.uuid(),
  offset: count.max(MAX_SOURCE_CHARACTERS),
  text: z.string().min(1).max(MAX_CHUNK_CHARACTERS),
  finish: z.boolean().default(false),
})

/** Adds a chunk to a source that is too large for one call; sending the same chunk again changes nothing. */
export async function stageGraphicSourceChunk(
  projectId: string,
  request: StageRequest,
  guard?: Partial<EditGuard>,
): Promise<StagedSource> {
  const { draftId, offset, text, finish } = requestSchema.parse(request)
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  const stage = async () => {
    const manifest = await readManifest(projectId, draftId, guard)
    const encoded = new TextEncoder().encode(text)
    // Half of a surrogate pair encodes as a replacement character and so doesn't survive the round
    // trip. `ignoreBOM` keeps a leading U+FEFF in the decoded text, which would otherwise differ
    // as well.
    if (new TextDecoder('utf-8', { ignoreBOM: true }).decode(encoded) !== text) {
      throw new Error('Do not split a Unicode character between chunks.')
    }
    const hash = await graphicBytesFingerprint(encoded)
    const chunk = { offset, length: text.length, bytes: encoded.byteLength, hash }
    const next = appendSourceDraftChunk(manifest, chunk, finish)
    // The same object means that the chunk was known, so its file isn't written again. A new file
    // is written before the manifest that names it, so a failure in between leaves the old
    // manifest in force.
    if (next !== manifest) {
      await writeWorkspaceFile(root, draftPath(projectId, draftId, `${hash}.txt`), encoded, scope)
    }
    // Finishing reads and parses the whole draft before the manifest is saved. If that fails, the
    // new chunk isn't recorded and can be sent again at the same offset.
    const { sourceHash } = finish ? await readStagedGraphicSource(projectId, draftId, next, guard) : next
    const staged = { ...next, ...(sourceHash && { sourceHash }) }
    await writeJsonAtomic(root, draftPath(projectId, draftId, 'manifest.json'), staged, guard)
    const { length: nextOffset, bytes } = staged
    return { draftId, nextOffset, bytes, ...(sourceHash && { sourceHash }) }
  }
  // Staging reads the manifest, extends it and writes it back; without the lock, two calls for one
  // draft could overwrite each other's chunk.
  return withWorkspaceLock(`graphic-source:${projectId}:${draftId}`, stage, scope)
}

/** The finished source, read and checked anew. */
export async function takeStagedGraphicSource(
  projectId: string,
  { draftId, sourceHash }: { draftId: string; sourceHash: string },
  guard?: Partial<EditGuard>,
): Promise<GraphicSource> {
  const manifest = await readManifest(projectId, draftId, guard)
  // An unfinished draft has no `sourceHash` and so can't match.
  if (!hashSchema.safeParse(sourceHash).success || manifest.sourceHash !== sourceHash) {
    throw new Error('The source draft is incomplete or has a different revision.')
  }
  const staged = await readStagedGraphicSource(projectId, draftId, manifest, guard)
  // The manifest's hash is just a record; this one has been computed from the chunk files as they
  // are now.
  if (staged.sourceHash !== sourceHash) throw new Error('The staged source revision changed.')
  return staged.source
}

/** The same manifest for a chunk that it has. */
function appendSourceDraftChunk(
  manifest: Manifest,
  chunk: Manifest['chunks'][number],
  finish: boolean,
): Manifest {
  const { chunks, length, bytes, sourceHash } = manifest
  // Offsets identify chunks. After chunks of 5 and 3 characters, offset 5 is a repeat and 8 is the
  // next new one.
  const known = chunks.find(({ offset }) => offset === chunk.offset)
  if (known) {
    if (known.hash !== chunk.hash || known.length !== chunk.length) {
      throw new Error('The source offset already contains different bytes.')
    }
    // Finishing at an earlier chunk would suggest that the source ends there although more has
    // been stored.
    if (finish && known !== chunks.at(-1)) throw new Error('Only the last source chunk can finish a draft.')
    return manifest
  }
  // A finished draft takes no new chunks, and an unfinished one grows only at its end, which rules
  // out gaps and overlaps.
  if (sourceHash || chunk.offset !== length) {
    throw new Error('The source draft is complete or its offset is stale.')
  }
  // Parsing enforces the limit on the total length, which the limit for one chunk doesn't cover.
  return manifestSchema.parse({
    length: length + chunk.length,
    bytes: bytes + chunk.bytes,
    chunks: [...chunks, chunk],
  })
}

async function readStagedGraphicSource(
  projectId: string,
  draftId: string,
  manifest: Manifest,
  guard?: Partial<EditGuard>,
): Promise<{ source: GraphicSource; sourceHash: string }> {
  const root = currentWorkspaceRoot()
  const scope = workspaceFileScope(root, guard)
  let text = ''
  let size = 0
  for (const { offset, length, bytes, hash } of manifest.chunks) {
    // Chunks are joined in the order of the manifest, so each must begin where the text so far
    // ends.
    if (offset !== text.length) throw new Error('The staged source has a gap or overlap.')
    const file = await readWorkspaceFile(root, draftPath(projectId, draftId, `${hash}.txt`))
    scope.assertCurrent()
    // Comparing sizes first catches a missing file, whose size is undefined, without reading or
    // hashing anything.
    if (file?.size !== bytes) throw new Error('A staged source chunk is missing or changed.')
    const content = new Uint8Array(await file.arrayBuffer())
    if ((await graphicBytesFingerprint(content)) !== hash) {
      throw new Error('A staged source chunk changed on disk.')
    }
    // `fatal` throws on invalid UTF-8 instead of replacing it, and `ignoreBOM` keeps the length
    // equal to what was staged.
    const part = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(content)
    if (part.length !== length) throw new Error('A staged source chunk length changed.')
    text += part
    size += bytes
  }
  if (text.length !== manifest.length || size !== manifest.bytes) {
    throw new Error('The staged source size changed.')
  }
  // Hashes the joined text, so the result doesn't depend on where the source was split.
  const sourceHash = await graphicBytesFingerprint(new TextEncoder().encode(text))
  scope.assertCurrent()
  return { source: parseSource(graphicSourceFileSchema, JSON.parse(text)), sourceHash }
}

async function readManifest(
  projectId: string,
  draftId: string,
  guard?: Partial<EditGuard>,
): Promise<Manifest> {
  const root = currentWorkspaceRoot()
  const options = { maxBytes: MAX_MANIFEST_BYTES, ...(guard?.signal && { signal: guard.signal }) }
  const stored = await readJson(root, draftPath(projectId, draftId, 'manifest.json'), options)
  workspaceFileScope(root, guard).assertCurrent()
  // A draft without a manifest starts empty, so the first chunk must have offset 0.
  return manifestSchema.parse(stored ?? { length: 0, bytes: 0, chunks: [] })
}

function draftPath(projectId: string, draftId: string, file: string): string[] {
  return projectPath(projectId, 'graphics', 'drafts', draftId, file)
}

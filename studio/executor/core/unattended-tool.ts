/*
 * Runs agent tools against the open editor with approvals that resolve at once. The arguments are
 * checked against the tool's schema and wrapped in a call, and the tool's handler gets that call
 * with a context whose checks do nothing. A handler answers with a finished result or with a plan,
 * which is then validated, committed and disposed of here. Sounds that a tool imports on the way
 * gather in one array, shared by the context and the returned result.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { loadTool } from '@quobrix/agent-core/tools/families'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { encodeBase64 } from '@/base/base64'
import { newId } from '@/base/ids'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { registerHarnessMedia } from '@/storage/library/harness-media'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import type { HandlerContext, ToolResult } from '../records'
import { editsFollowed } from './edit-followers'
import { refuseInvalid } from './errors'
import { englishLine } from './facts'
import { needsRevision } from './receipts'
import { toolHandler } from './tool-handlers'

/** A sound that a tool made, for whoever keeps the files. */
interface MadeSound {
  mediaId: string
  fileName: string
  base64: string
  metadata: MediaMetadata
}

/** The length is all that is read. */
const PROBE_RATE = 48_000

interface UnattendedResult extends ToolResult {
  /** What an edit did, a line for each step. */
  details: string[]
  files: MadeSound[]
}

/** Runs a tool on the open timeline where nobody is there to ask and nothing else edits the project. */
export async function runToolUnattended(
  tool: ToolName,
  given: object,
  projectId: string,
): Promise<UnattendedResult> {
  const call = await unattendedCall(tool, given, projectId)
  // The context pushes into this same array, so sounds imported as late as afterCommit still reach
  // the caller.
  const files: MadeSound[] = []
  const context = unattendedContext(files)
  const plan = await toolHandler(tool)(call, context)
  // Without a commit the handler has already finished, as with a tool that reads, and there is
  // nothing to dispose of.
  if (!('commit' in plan)) return { ...plan, details: [], files }
  const details = plan.details.map(englishLine)
  try {
    // A plan that changes nothing skips validate and commit, but still passes through the finally
    // block.
    if (plan.noOp) return { ...plan.noOp, changed: false, details, files }
    // A throw here keeps the commit from running.
    await plan.validate?.()
    const result = plan.commit()
    await editsFollowed()
    // What afterCommit returns replaces the result of the commit; if it gives nothing, the
    // commit's own result stands.
    return { ...((await plan.afterCommit?.(result, context)) ?? result), details, files }
  } finally {
    // Runs after afterCommit has settled, and also when validate, the commit or afterCommit
    // throws.
    await plan.dispose?.()
  }
}

/** Composes music where nobody is there to ask; it needs no project. */
export async function makeMusicUnattended(
  given: object,
): Promise<{ summary: string; files: MadeSound[]; data: { music: unknown } }> {
  const files: MadeSound[] = []
  const call = await unattendedCall('make_music', given, 'project')
  const made = (await toolHandler('make_music')(call, unattendedContext(files))) as ToolResult
  return { summary: made.summary, files, data: made.data as { music: unknown } }
}

async function unattendedCall(tool: ToolName, given: object, projectId: string): Promise<CapabilityCall> {
  const { schema } = await loadTool(tool)
  // The given arguments are spread last, so a revision from the caller wins over the 0, which
  // equals the context's revision.
  const input = needsRevision(schema) ? { expectedRevision: 0, ...given } : given
  const checked = schema.safeParse(input)
  if (!checked.success) {
    const told = tellSchemaIssues(checked.error.issues, { schema, input })
    // All problems go into a single refusal, one message to a line, before any handler runs.
    refuseInvalid(told.map(({ message }) => message).join('\n'))
  }
  // The composition is the one active at this moment, so what is open in the editor decides the
  // scope. The call id is new on each call, while the run id stays the same.
  return {
    version: 1,
    runId: 'quobrix',
    callId: `quobrix:${newId()}`,
    tool,
    scope: {
      accountKey: 'quobrix',
      workspaceId: 'quobrix',
      projectId,
      compositionId: CompositionNavigationStore.getState().activeCompositionId,
      epoch: 'quobrix',
    },
    args: checked.data as CapabilityCall['args'],
  }
}

function unattendedContext(files: MadeSound[]): HandlerContext {
  // Nobody keeps the controller, so this signal never aborts.
  return {
    signal: new AbortController().signal,
    revision: 0,
    assertCurrent() {},
    assertScope() {},
    onProgress() {},
    async approve() {},
    async approveService() {},
    importAsset: (file, attribution) => keepMadeSound(files, file, attribution),
  }
}

async function keepMadeSound(files: MadeSound[], file: File, attribution: Attribution): Promise<ToolResult> {
  const bytes = await file.arrayBuffer()
  // Must come before decoding: decodeAudioData detaches the buffer, and its bytes could not be
  // read afterwards.
  const base64 = encodeBase64(new Uint8Array(bytes))
  // Nothing is rendered, so one channel and one frame are enough. If decoding fails, the sound is
  // neither registered nor added to the files.
  const { duration } = await new OfflineAudioContext(1, 1, PROBE_RATE).decodeAudioData(bytes)
  const mediaId = newId()
  const now = Date.now()
  const metadata: MediaMetadata = {
    id: mediaId,
    storageType: 'workspace',
    fileName: file.name,
    fileSize: file.size,
    mimeType: file.type || 'audio/wav',
    duration,
    width: 0,
    height: 0,
    fps: 0,
    codec: 'pcm',
    bitrate: 0,
    tags: [],
    createdAt: now,
    updatedAt: now,
    attribution,
  }
  // One id ties together the library entry, the blob address, the kept file and the asset named in
  // the result.
  registerHarnessMedia([{ mediaId, url: mediaBlobUrls.acquire(mediaId, file), metadata }])
  files.push({ mediaId, fileName: file.name, base64, metadata })
  return {
    summary: `Made ${file.name}.`,
    data: { asset: { assetId: mediaId, fileName: file.name }, attribution },
  }
}

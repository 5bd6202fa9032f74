/*
 * Plans a media analysis whose work happens in validate, while commit only words the finished job.
 * The two share the job variable, so commit needs a validate that succeeded before it. Preparing
 * the plan checks the named assets but analyzes nothing.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { isAbortError } from '@/base/failures'
import { reasonOf } from '@/base/text-error'
import type { MediaAnalysisJob } from '@/storage/records'
import { ToolCallError } from '../core/errors'
import { fact } from '../core/facts'
import { executorPorts } from '../core/ports'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { openAssetReadSet } from './asset-read-set'

/**
 * Limits the listed failures, not their count: 35 failed files give 20 entries and a failedCount
 * of 35.
 */
const MOST_FAILURES = 20

/** Describes footage on this device, so that it can be searched; the timeline stays as it is. */
export async function analyzeMedia(
  { args: { assetIds }, scope }: ToolCall<'analyze_media'>,
  { signal, onProgress }: HandlerContext,
): Promise<ToolPlan> {
  // Opened only for its checks that the library is loaded and has these assets, and disposed at
  // once so that its subscription does not linger.
  if (assetIds) openAssetReadSet(scope, assetIds, signal).dispose()
  // A file named twice counts once: a, b, a makes 2.
  const count = assetIds && new Set(assetIds).size
  let job: MediaAnalysisJob | null = null
  return {
    summary: count
      ? `Analyze ${count} ${count === 1 ? 'file' : 'files'} on this device`
      : 'Continue the saved analysis on this device',
    details: [
      fact(
        'onDevice',
        'Sampled frames are described by a model on this device. Nothing is uploaded, and no credits are used.',
      ),
      'If the models are missing, you are asked before they are downloaded. The timeline is not changed.',
    ],
    approvalKind: 'edit',
    isLasting: true,
    async validate() {
      onProgress('Analyzing footage on this device')
      job = await runAnalysis(scope.projectId, assetIds, signal)
      // One file that did not fail is enough to go on. If all failed, the error takes its message
      // from the first entry.
      if (job.entries.every(({ status }) => status === 'failed')) {
        throw new ToolCallError('error', { message: '', ...job.entries[0] })
      }
    },
    commit: () => resultOf(job!),
  }
}

async function runAnalysis(
  projectId: string,
  assetIds: readonly string[] | undefined,
  signal: AbortSignal,
): Promise<MediaAnalysisJob> {
  const controller = new AbortController()
  const guard = { signal, assertCurrent: () => signal.throwIfAborted() }
  try {
    return await executorPorts.analyzeProjectMedia(projectId, controller, assetIds, guard, false)
  } catch (error) {
    // The order of these tests matters. When this call was stopped, its error goes on unchanged;
    // errors other than aborts are reported with their reason. What remains is an abort from
    // elsewhere, which counts as cancelled only if offering the models returns no message.
    if (signal.aborted) throw error
    if (!isAbortError(error)) throw new ToolCallError('error', reasonOf(error))
    const missing = await executorPorts.offerLocalModels()
    if (missing) throw new ToolCallError('error', missing)
    throw new ToolCallError(
      'cancelled',
      'The analysis was stopped. Finished files stay analyzed; analyze_media with resume goes on with the others.',
    )
  }
}

/**
 * An entry that is neither ready nor failed shows up only in the total: 6 ready and 1 failed among
 * 10 read as “Analyzed 6 of 10 files.”
 */
function resultOf({ entries }: MediaAnalysisJob): ToolResult {
  const ready = entries.filter(({ status }) => status === 'ready')
  const failed = entries.filter(({ status }) => status === 'failed')
  return {
    summary: [
      `Analyzed ${ready.length} of ${entries.length} files.`,
      ...(ready.length > 0 ? ['Find what they show with search_media_observations.'] : []),
      ...(failed.length > 0 ? [`${failed.length} failed: ${failed[0]!.message}`] : []),
    ].join(' '),
    data: {
      analyzedAssetIds: ready.map(({ assetId }) => assetId),
      failed: failed.slice(0, MOST_FAILURES).map(({ assetId, message }) => ({ assetId, message })),
      failedCount: failed.length,
    },
  }
}

/*
 * Stores one chunk of a graphic's source text in a project's draft and reports how far the draft
 * has come. Approval comes before the write, and the summary says the draft is ready once the
 * stored result carries a `sourceHash`.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { refusingMistakes } from './requested-source'
import { stageGraphicSourceChunk } from './source-drafts'

/** Keeps a piece of a source that is too large for one call. */
export async function stageGraphicSource(
  { args: { draftId, offset, text, finish }, scope }: ToolCall<'stage_graphic_source'>,
  context: HandlerContext,
): Promise<ToolResult> {
  await context.approve({
    summary: finish ? 'Finish the graphic source draft' : 'Stage graphic source',
    details: [
      `Store ${text.length} source characters at offset ${offset} in this project workspace.`,
      'No code execution, timeline change, media import, external path or upload. Preview and placement require their own review. Draft bytes remain after Stop.',
    ],
  })
  const guard = { signal: context.signal, assertCurrent: context.assertScope }
  // The wait for approval may outlast the scope, so it is asserted before the write, and again
  // afterwards so that no result is reported for a scope that has gone.
  guard.assertCurrent()
  const chunk = { draftId, offset, text, finish }
  const staged = await refusingMistakes(guard, stageGraphicSourceChunk(scope.projectId, chunk, guard))
  guard.assertCurrent()
  return {
    summary: staged.sourceHash
      ? 'The graphic source draft is ready for review.'
      : 'Stored the next graphic source chunk.',
    data: staged,
  }
}

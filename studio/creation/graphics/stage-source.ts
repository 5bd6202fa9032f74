import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { StageGraphicSourceArgs } from '@quobrix/agent-core/tools/graphics'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { refusingMistakes } from './requested-source'
import { stageGraphicSourceChunk } from './source-drafts'

/** Keeps a piece of a source that is too large for one call. */
export async function stageGraphicSource(
  { args, scope }: CapabilityCall,
  context: HandlerContext,
): Promise<ToolResult> {
  const { draftId, offset, text, finish } = args as StageGraphicSourceArgs
  await context.approve({
    summary: finish ? 'Finish the graphic source draft' : 'Stage graphic source',
    details: [
      `Store ${text.length} source characters at offset ${offset} in this project workspace.`,
      'No code execution, timeline change, media import, external path or upload. Preview and placement require their own review. Draft bytes remain after Stop.',
    ],
  })
  const guard = { signal: context.signal, assertCurrent: context.assertScope }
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

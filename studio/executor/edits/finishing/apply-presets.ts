/*
 * Plans a batch of presets and words its outcome from the presets tally that the batch gathers.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import type { HandlerContext, ToolPlan } from '../../records'
import { planOperationBatch } from '../operation-batch'
import { tellPresetOutcome } from './preset-operations'

export async function applyPresets(
  call: ToolCall<'apply_presets'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { summary, override, operations } = call.args
  return planOperationBatch(call, context, {
    summary,
    operations,
    override,
    closing: 'Changes text animation and transitions only, as one Undo step. No media, uploads or paid work.',
    tell: ({ presets }) => presets,
    // Drops a final full stop first, so "Presets." becomes "Presets: 1 applied" and so on.
    summarize: ({ presets }) => `${summary.replace(/\.$/, '')}: ${tellPresetOutcome(presets)}.`,
    finish(result, { presets: { skipped } }) {
      // A batch that changed something keeps its summary, even if some layers were skipped.
      if (result.changed || skipped.length === 0) return result
      // The set tells a reason once, however many layers share it.
      const reasons = new Set(skipped.map(({ reason }) => reason))
      return { ...result, summary: ['No layer took the preset.', ...reasons].join(' ') }
    },
  })
}

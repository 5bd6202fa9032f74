import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ApplyPresetsArgs } from '@quobrix/agent-core/tools/finishing'
import type { HandlerContext, ToolPlan } from '../../records'
import { planOperationBatch } from '../operation-batch'
import { type PresetOutcome, tellPresetOutcome } from './preset-operations'

export async function applyPresets(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, override, operations } = call.args as ApplyPresetsArgs
  return planOperationBatch(call, context, {
    summary,
    operations,
    override,
    closing: 'Changes text animation and transitions only, as one Undo step. No media, uploads or paid work.',
    data: () => ({ applied: [], skipped: [], removed: 0 }) satisfies PresetOutcome,
    summarize: (data) => `${summary}: ${tellPresetOutcome(data as unknown as PresetOutcome)}.`,
  })
}

import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ApplyPresetsArgs } from '@quobrix/agent-core/tools/finishing'
import type { HandlerContext, ToolPlan } from '../../records'
import { planOperationBatch } from '../operation-batch'
import { tellPresetOutcome } from './preset-operations'

export async function applyPresets(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, override, operations } = call.args as ApplyPresetsArgs
  return planOperationBatch(call, context, {
    summary,
    operations,
    override,
    closing: 'Changes text animation and transitions only, as one Undo step. No media, uploads or paid work.',
    tell: ({ presets }) => presets,
    summarize: ({ presets }) => `${summary}: ${tellPresetOutcome(presets)}.`,
  })
}

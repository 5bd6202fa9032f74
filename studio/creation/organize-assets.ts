import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { OrganizeAssetsArgs } from '@quobrix/agent-core/tools/project'
import { refuseInvalid } from '@/executor/core/errors'
import type { ToolHandler } from '@/executor/core/tool-handlers'
import type { HandlerContext, ToolPlan, ToolResult } from '@/executor/records'

/** The operations on the library and the plan. */
const [loadLibraryOperations] = Object.values(
  import.meta.glob<{ organizeAssets: ToolHandler }>('@/executor/edits/organize-assets.ts'),
)

/** Series are kept here; every other operation goes on to the executor. */
export async function organizeAssets(
  call: CapabilityCall,
  context: HandlerContext,
): Promise<ToolPlan | ToolResult> {
  const { operations } = call.args as OrganizeAssetsArgs
  const ofSeries = operations.find(({ type }) => type === 'save_series' || type === 'remember_series')
  if (!ofSeries) {
    if (!loadLibraryOperations) return refuseInvalid('This version of Quobrix Studio cannot do that yet.')
    return (await loadLibraryOperations()).organizeAssets(call, context)
  }
  if (operations.length > 1) {
    refuseInvalid(
      ofSeries.type === 'remember_series'
        ? 'Remember a rule in a call of its own.'
        : 'Save a series in a call of its own.',
    )
  }
  const { planSeriesOperation } = await import('./series/series-tools')
  type SeriesOperation = Parameters<typeof planSeriesOperation>[0]
  return planSeriesOperation(ofSeries as SeriesOperation, call.scope.projectId, context)
}

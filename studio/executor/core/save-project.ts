/*
 * Saves the project that the call's scope names, but only after approval: `approve` is awaited
 * first, so when it rejects, the error skips the write.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { saveTimeline } from '@/document/load/save-timeline'
import type { HandlerContext, ToolResult } from '../records'

export async function saveProject({ scope }: CapabilityCall, context: HandlerContext): Promise<ToolResult> {
  await context.approve({
    summary: 'Save the project',
    details: ['Writes the open project to its workspace folder. No edit, upload or credit charge.'],
  })
  await saveTimeline(scope.projectId)
  return { summary: 'Saved the project.' }
}

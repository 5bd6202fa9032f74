import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { ToolHandler } from '@/executor/core/tool-handlers'

/** What the tools of the executor take over from here. */
export const conversationToolHandlers: Partial<Record<ToolName, ToolHandler>> = {
  read_pointed_targets: async () => (await import('./targets/message-targets')).readPointedTargets(),
}

import type { ToolHandlers } from '@/executor/core/tool-handlers'

/** What the tools of the executor take over from here. */
export const conversationToolHandlers: ToolHandlers = {
  read_pointed_targets: async () => (await import('./targets/message-targets')).readPointedTargets(),
}

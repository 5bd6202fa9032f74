import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { ToolHandler } from '@/executor/core/tool-handlers'

/** What the tools of the executor take over from here. */
export const creationToolHandlers: Partial<Record<ToolName, ToolHandler>> = {
  organize_assets: async (...call) => (await import('./organize-assets')).organizeAssets(...call),
}

import { type ComponentType, lazy } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'

type AssistantModule = { AgentPanel: ComponentType<{ surface: 'editor' }> }

const [loadAssistant] = Object.values(import.meta.glob<AssistantModule>('@/ui/panels/agent/agent-panel.tsx'))

/** Null in a studio that was built without it. */
export const AgentPanel = loadAssistant
  ? lazy(async () => ({ default: (await loadAssistant()).AgentPanel }))
  : null

/** Not in a browser tab, nor in a studio that was built without it. */
export function hasAssistant(): boolean {
  return AgentPanel !== null && getDesktopBridge()?.agents !== undefined
}

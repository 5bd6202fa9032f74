import { join } from 'node:path'
import { ClaudeCodeProvider } from './claude/provider'
import { ClaudeSessionTable } from './claude/session-table'
import { CodexAppServerClient } from './codex/client'
import { codexThreads } from './codex/thread'
import type { CommandLineAttachment, ProviderRuntime, RunContext } from './contract'
import type { CopilotRuntimeChoice } from './copilot/library'
import { CopilotProvider } from './copilot/provider'

/** What the adapters need besides an installed agent. */
export interface ProviderPlaces {
  dataFolder: string
  /** Keeps Copilot apart from the person's own use of it. */
  copilotProfile: string
  copilotRuntime?: CopilotRuntimeChoice
  claudeLibrary?: string
}

export function createProviderRuntime(
  run: RunContext,
  places: ProviderPlaces,
  attachment?: CommandLineAttachment,
): ProviderRuntime {
  switch (run.request.providerId) {
    case 'copilot':
      return new CopilotProvider(run, places.copilotProfile, places.copilotRuntime, attachment)
    case 'codex':
      return new CodexAppServerClient(run, codexThreads(places), attachment)
    default:
      return new ClaudeCodeProvider(run, claudeSessions(places), places.claudeLibrary, attachment)
  }
}

export function claudeSessions({ dataFolder }: Pick<ProviderPlaces, 'dataFolder'>): ClaudeSessionTable {
  return new ClaudeSessionTable(join(dataFolder, 'claude-sessions.json'))
}

import { ClaudeCodeProvider } from './claude/provider'
import { claudeSessions } from './claude/sessions'
import { clientLibrary } from './client-libraries'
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
  /** Instead of the person's own Copilot and the library that is installed for it. */
  copilotRuntime?: CopilotRuntimeChoice
  /** Instead of the library that is installed for Claude Code. */
  claudeLibrary?: string
}

export function createProviderRuntime(
  run: RunContext,
  places: ProviderPlaces,
  attachment?: CommandLineAttachment,
): ProviderRuntime {
  switch (run.request.providerId) {
    case 'copilot':
      return new CopilotProvider(
        run,
        places.copilotProfile,
        () => clientLibrary('copilot', places),
        attachment,
      )
    case 'codex':
      return new CodexAppServerClient(run, codexThreads(places), attachment)
    default:
      return new ClaudeCodeProvider(
        run,
        claudeSessions(places),
        () => clientLibrary('claude-code', places),
        attachment,
      )
  }
}

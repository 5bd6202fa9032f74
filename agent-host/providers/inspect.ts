import { tmpdir } from 'node:os'
import {
  PROVIDER_LABELS,
  type ProviderId,
  type ProviderInfo,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { listClaudeModels, loadClaudeLibrary } from './claude/library'
import { discoverCodex } from './codex/discovery'
import { codexExecutable } from './codex/executable'
import { CodexPolicyError } from './codex/settings'
import type { Installation } from './contract'
import { discoverCopilot } from './copilot/discovery'
import type { ProviderPlaces } from './create-runtime'
import { providerEnvironment } from './environment'
import { findProgram } from './find-program'
import { needsSignIn } from './provider-errors'

/** Looks for one coding agent on this machine, and asks it for its models. */
export async function inspectProvider(
  id: ProviderId,
  places: ProviderPlaces,
  signal: AbortSignal,
): Promise<Installation> {
  const label = PROVIDER_LABELS[id]
  const describe = (state: Pick<ProviderInfo, 'status' | 'detail' | 'version'>) =>
    ({ id, label, location: 'local', ...state }) as const
  const executable = findExecutable(id, places)
  if (executable === undefined) {
    const detail = `${label} is not installed on this computer. Install it, then refresh.`
    return { provider: describe({ status: 'unavailable', detail }) }
  }
  if (id === 'copilot') {
    const { copilotProfile, copilotRuntime } = places
    const { models, ...state } = await discoverCopilot(executable, copilotProfile, signal, copilotRuntime)
    return { provider: describe(state), executable, models }
  }
  try {
    const models = id === 'codex' ? await discoverCodex(executable, tmpdir(), signal) : await claudeModels()
    const detail = `Connected to ${label} on this computer. Uses your provider account and quota.`
    return { provider: describe({ status: 'ready', detail }), executable, models }
  } catch (error) {
    signal.throwIfAborted()
    if (error instanceof CodexPolicyError) {
      return { provider: describe({ status: 'unavailable', detail: error.message }), executable }
    }
    if (!needsSignIn(error)) throw error
    return {
      provider: describe({ status: 'sign-in', detail: `Sign in to ${label} to use it here.` }),
      executable,
    }
  }

  async function claudeModels() {
    const place = { executable: executable!, cwd: tmpdir(), env: providerEnvironment(executable!) }
    return listClaudeModels(await loadClaudeLibrary(places.claudeLibrary), place, signal)
  }
}

function findExecutable(id: ProviderId, { copilotRuntime }: ProviderPlaces): string | undefined {
  if (id === 'copilot') return copilotRuntime?.executable ?? findProgram('copilot')
  const command = findProgram(id === 'codex' ? 'codex' : 'claude')
  return command && id === 'codex' ? codexExecutable(command) : command
}

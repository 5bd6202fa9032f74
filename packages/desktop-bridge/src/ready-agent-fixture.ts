import { PROVIDER_LABELS, type ProviderId, type ProviderInfo } from './agent-host-protocol'

/** For tests: a coding agent that is installed and signed in. */
export function readyAgent(id: ProviderId = 'codex'): ProviderInfo {
  return { id, label: PROVIDER_LABELS[id], location: 'local', status: 'ready', detail: { message: '' } }
}

/*
 * Finds out whether an installed Copilot can be used, and with which models, by starting it
 * briefly in a temporary folder. The probe asks for the version, then the sign-in, then the
 * models, and stops early when a later answer isn't needed. The client is stopped before the
 * folder is removed, whether the probe worked or not.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  type ModelInfo,
  PROVIDER_LABELS,
  type ProviderInfo,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason } from '@/base/text-error'
import { stopCopilotClient, withCopilotTimeout } from './calls'
import { type CopilotRuntimeChoice, createCopilotClient, readCopilotModels } from './library'
import { ownProvider } from './own-provider'
import { prepareCopilotProfile } from './profile'

const PROBE_MS = 15_000

interface Probe {
  ready: boolean
  version?: string
  models: ModelInfo[]
}

export async function discoverCopilot(
  runtime: CopilotRuntimeChoice,
  profile: string,
  signal: AbortSignal,
): Promise<Pick<ProviderInfo, 'status' | 'detail' | 'version'> & { models: ModelInfo[] }> {
  const cwd = await mkdtemp(join(tmpdir(), 'quobrix-copilot-discovery-'))
  try {
    // Two ways to stop, told apart in `catch`: an abort by the caller is thrown on, while running
    // out of the 15 seconds is reported as unavailable.
    const limit = AbortSignal.any([signal, AbortSignal.timeout(PROBE_MS)])
    const environment = prepareCopilotProfile(runtime.executable, cwd, profile)
    const { ready, version, models } = await probeCopilotRuntime({
      cwd,
      profile,
      runtime,
      environment,
      signal: limit,
    })
    return {
      status: ready ? 'ready' : 'sign-in',
      detail: ready
        ? newReason('errors.agentConnected', { agent: PROVIDER_LABELS.copilot })
        : newReason('errors.copilotSignIn'),
      ...(version !== undefined && { version }),
      models,
    }
  } catch {
    signal.throwIfAborted()
    return { status: 'unavailable', detail: newReason('errors.copilotUnconnected'), models: [] }
  } finally {
    await rm(cwd, { recursive: true, force: true, maxRetries: 2 })
  }
}

async function probeCopilotRuntime({
  cwd,
  profile,
  runtime,
  environment,
  signal,
}: {
  cwd: string
  profile: string
  runtime: CopilotRuntimeChoice
  environment: Record<string, string>
  signal: AbortSignal
}): Promise<Probe> {
  signal.throwIfAborted()
  // Outside the `try`, since there is no client to stop if this fails.
  const client = await createCopilotClient(runtime, cwd, profile, environment)
  // Read by the handler on `started`, which may run long after this function has returned.
  let isOver = false
  const started = client.start()
  // A client that comes up after the time-out would run on.
  started.then(
    () => (isOver ? client.forceStop() : undefined),
    () => {},
  )
  try {
    await withCopilotTimeout(started, signal)
    const { version } = await withCopilotTimeout(client.getStatus(), signal)
    // With a provider of its own, Copilot is ready without a sign-in, and the model list stays
    // empty.
    if (ownProvider()) return { ready: true, version, models: [] }
    const { isAuthenticated } = await withCopilotTimeout(client.getAuthStatus(), signal)
    if (!isAuthenticated) return { ready: false, version, models: [] }
    const models = readCopilotModels(await withCopilotTimeout(client.listModels(), signal))
    return { ready: true, version, models }
  } finally {
    isOver = true
    // Called without a session or profile, so it ends the client and deletes nothing in the
    // profile.
    await stopCopilotClient(client)
  }
}

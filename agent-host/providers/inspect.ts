/*
 * Finds out whether a coding agent can be used on this machine and which models it has. It looks
 * for the program first, then for the client library, and only with both does it ask the agent
 * itself. Copilot's discovery reports its own state, while for the other agents the state follows
 * from whether discovery succeeds or how it fails. Failures that are not understood are thrown to
 * the caller.
 */
import { accessSync, constants, statSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { delimiter, isAbsolute, join } from 'node:path'
import {
  PROVIDER_LABELS,
  type ProviderId,
  type ProviderInfo,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason, reasonOf } from '@/base/text-error'
import { discoverClaude } from './claude/discovery'
import { clientLibrary, prepareLibrary } from './client-libraries'
import { discoverCodex } from './codex/discovery'
import { codexExecutable } from './codex/executable'
import type { Installation } from './contract'
import { discoverCopilot } from './copilot/discovery'
import { copilotExecutable } from './copilot/executable'
import type { ProviderPlaces } from './create-runtime'
import { programFolders } from './environment'
import { needsSignIn, UnfitAgentError } from './provider-errors'
import { SANDBOX_PROGRAMS } from './sandbox'

/** Looks for one coding agent on this machine, and asks it for its models. */
export async function inspectProvider(
  id: ProviderId,
  places: ProviderPlaces,
  signal: AbortSignal,
): Promise<Installation> {
  const label = PROVIDER_LABELS[id]
  const describe = (state: Pick<ProviderInfo, 'status' | 'detail' | 'version' | 'installing'>) =>
    ({ id, label, location: 'local', ...state, ...(lacksSandbox(id) && { lacksSandbox: true }) }) as const
  const executable = findExecutable(id, places)
  if (executable === undefined) {
    const detail = newReason('errors.agentMissing', { agent: label })
    return { provider: describe({ status: 'unavailable', detail }) }
  }
  // Has to come before the calls of clientLibrary below: while the library is absent, the answer
  // is given at once and does not wait for the installation.
  const missing = missingLibrary(id, places)
  if (missing) return { provider: describe({ status: 'unavailable', ...missing }) }
  if (id === 'copilot') {
    const runtime = { executable, sdkPath: await clientLibrary(id, places) }
    const { models, ...state } = await discoverCopilot(runtime, places.copilotProfile, signal)
    return { provider: describe(state), executable, models }
  }
  try {
    const models =
      id === 'codex'
        ? await discoverCodex(executable, tmpdir(), signal)
        : await discoverClaude(executable, await clientLibrary(id, places), signal)
    const detail = newReason('errors.agentConnected', { agent: label })
    return { provider: describe({ status: 'ready', detail }), executable, models }
  } catch (error) {
    // Checked first, so that a cancelled search is not reported as a fault of the agent or a
    // missing sign-in.
    signal.throwIfAborted()
    if (error instanceof UnfitAgentError) {
      return { provider: describe({ status: 'unavailable', detail: reasonOf(error) }), executable }
    }
    if (!needsSignIn(error)) throw error
    const detail = newReason('errors.agentSignIn', { agent: label })
    return { provider: describe({ status: 'sign-in', detail }), executable }
  }
}

/** What the person is told while the agent's library is not there. Asking for it begins its installation. */
function missingLibrary(
  id: ProviderId,
  places: ProviderPlaces,
): Pick<ProviderInfo, 'detail' | 'installing'> | undefined {
  const label = PROVIDER_LABELS[id]
  try {
    // Codex is used without a client library. For the others a false result means that the
    // installation is under way, and an error that it failed, which is told with its reason and
    // without the installing mark.
    if (id === 'codex' || prepareLibrary(id, places)) return undefined
  } catch (error) {
    const { message: reason } = reasonOf(error)
    return { detail: newReason('errors.agentLibraryMissing', { agent: label, reason }) }
  }
  return { detail: newReason('errors.agentLibraryComing', { agent: label }), installing: true }
}

/** Codex brings these programs along. */
function lacksSandbox(id: ProviderId): boolean {
  return (
    id !== 'codex' && process.platform === 'linux' && !SANDBOX_PROGRAMS.every((name) => findProgram(name))
  )
}

function findExecutable(id: ProviderId, { copilotRuntime }: ProviderPlaces): string | undefined {
  // A configured runtime wins over the installed command and is returned without a search.
  if (id === 'copilot' && copilotRuntime) return copilotRuntime.executable
  const command = findProgram({ codex: 'codex', 'claude-code': 'claude', copilot: 'copilot' }[id])
  if (!command || id === 'claude-code') return command
  // For these two the command found is only a starting point, from which their own modules work
  // out the executable.
  return id === 'codex' ? codexExecutable(command) : copilotExecutable(command)
}

/** The installed command of that name. Started from the dock, an app has a shorter search path than a shell. */
function findProgram(name: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  // The search path goes first, so its programs win over those in the usual folders. An unset PATH
  // yields one empty entry, which the filter for absolute folders drops.
  const searched = [...(env.PATH ?? '').split(delimiter), ...programFolders(env.HOME || homedir())]
  const names = process.platform === 'win32' ? [`${name}.exe`, `${name}.cmd`] : [name]
  return searched
    .filter((folder) => isAbsolute(folder))
    .flatMap((folder) => names.map((file) => join(folder, file)))
    .find(isProgram)
}

/**
 * The check for a file is needed because a folder can pass the test for execution as well. A
 * missing path throws and so counts as no program, which lets the search go on.
 */
function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}

/*
 * Starts a provider's own command-line login as a child process and turns its exit into a promise.
 * The provider's id picks the arguments and environment, the desktop session's variables are laid
 * over that, and the process runs until it exits, the caller aborts or the time limit passes.
 */
import { spawn } from 'node:child_process'
import type { ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason, TextError } from '@/base/text-error'
import { claudeEnvironment } from './claude/settings'
import { prepareCopilotProfile } from './copilot/profile'
import type { ProviderPlaces } from './create-runtime'
import { desktopSession, providerEnvironment } from './environment'

/** Where people read how to install an agent. */
export const INSTALLATION_GUIDES: Readonly<Record<ProviderId, string>> = {
  codex: 'https://openai.com/codex',
  'claude-code': 'https://claude.com/claude-code',
  copilot: 'https://github.com/features/copilot',
}

const SIGN_IN_MS = 10 * 60 * 1000

/** The provider's own sign-in, which goes on in the browser; settles when it has ended. */
export function runSignIn(
  id: ProviderId,
  executable: string,
  { copilotProfile }: ProviderPlaces,
  signal: AbortSignal,
): Promise<void> {
  // Each entry is a function, so only the chosen provider's environment is prepared.
  const [args, own] = {
    codex: () => [['login'], providerEnvironment(executable)] as const,
    'claude-code': () => [['auth', 'login'], claudeEnvironment(executable)] as const,
    copilot: () => [['login'], prepareCopilotProfile(executable, copilotProfile, copilotProfile)] as const,
  }[id]()
  const env = { ...own, ...desktopSession() }
  const limit = AbortSignal.any([signal, AbortSignal.timeout(SIGN_IN_MS)])
  return new Promise((signedIn, failed) => {
    // An abort surfaces as `error`, and an `exit` may follow; the promise keeps whichever came
    // first.
    spawn(executable, args, { env, signal: limit, stdio: 'ignore' })
      .once('error', failed)
      .once('exit', (code) => {
        // A process killed by a signal exits with a null code and so counts as unfinished.
        if (code === 0) signedIn()
        else failed(new TextError(newReason('errors.signInUnfinished')))
      })
  })
}

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { installPackages, packagesFolder } from '@/headless/lib/outside-packages'
import list from './client-libraries/package.json'
import lock from './client-libraries/package-lock.json'
import type { ProviderPlaces } from './create-runtime'

/** The library that a person's own program is driven with, by its place among the packages. */
const LIBRARIES = {
  'claude-code': '@anthropic-ai/claude-agent-sdk/sdk.mjs',
  copilot: '@github/copilot-sdk/dist/index.js',
} as const satisfies Partial<Record<ProviderId, string>>

const PACKAGES = { name: 'agent-libraries', list, lock }

/** A failure is told to everybody who asks in this time; later the installation is tried again. */
const FAILURE_MS = 5000

type LibraryProvider = keyof typeof LIBRARIES
type LibraryPlaces = Pick<ProviderPlaces, 'claudeLibrary' | 'copilotRuntime'>

interface Installation {
  done: Promise<unknown>
  failure?: Error
}

let installation: Installation | undefined

/** Whether the agent's library is there; if not, its installation goes on, and the last failure is thrown. */
export function prepareLibrary(provider: LibraryProvider, places: LibraryPlaces): boolean {
  if (existsSync(libraryFile(provider, places))) return true
  const { failure } = install()
  if (failure) throw failure
  return false
}

/** The file of the agent's library, which is installed when it is first needed. */
export async function clientLibrary(provider: LibraryProvider, places: LibraryPlaces): Promise<string> {
  const file = libraryFile(provider, places)
  if (!existsSync(file)) await install().done
  return file
}

function install(): Installation {
  if (installation) return installation
  const started: Installation = { done: installPackages(PACKAGES) }
  installation = started
  const forget = () => {
    installation = undefined
  }
  started.done.then(forget, (error: Error) => {
    started.failure = error
    setTimeout(forget, FAILURE_MS).unref()
  })
  return started
}

function libraryFile(provider: LibraryProvider, { claudeLibrary, copilotRuntime }: LibraryPlaces): string {
  const given = provider === 'copilot' ? copilotRuntime?.sdkPath : claudeLibrary
  return given ?? join(packagesFolder(PACKAGES), LIBRARIES[provider])
}

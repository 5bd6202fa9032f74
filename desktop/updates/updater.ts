import { createHash, verify } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { UpdateCommand, UpdateState } from '@quobrix/desktop-bridge/updates'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import { classifyUpdateError, NEEDS_MOVE } from './update-errors'

const CHANNELS = ['stable', 'beta'] as const
type UpdateChannel = (typeof CHANNELS)[number]

export interface UpdatePreferences {
  channel: UpdateChannel
  /** Looks for releases by itself. */
  automatic: boolean
}

interface Release {
  version: string
  /** Base64 of the maker's Ed25519 signature over what `signedText` gives. */
  signature: string
}

/** Where a packaged app finds its releases, and how it takes one on. */
export interface UpdateService {
  /** The maker's key, as PEM. */
  publicKey: string
  /** Given where the app can't update itself: takes it to where it can. */
  move?(): Promise<unknown>
  /** Null when there is nothing newer than this build. */
  findRelease(channel: UpdateChannel): Promise<Release | null>
  /** Answers the file. */
  download(release: Release): Promise<string>
  /** Closes the window as the person would, so that the open work is saved, and starts the new version. */
  install(file: string): Promise<void>
}

export interface Updater {
  send(command: unknown): Promise<UpdateState>
  onState(listener: (state: UpdateState) => void): () => void
}

const CHECK_EVERY_MS = 6 * 60 * 60_000
const NO_SERVICE: UpdateState = {
  status: 'unavailable',
  ...newReason('errors.updatesMissing'),
}

const log = createLogger('Updates')

/** Follows the releases of the service; a build without one stays as it is. */
export function startUpdater(
  service: UpdateService | null,
  preferences: UpdatePreferences = { channel: 'stable', automatic: true },
  savePreferences: (preferences: UpdatePreferences) => void = () => {},
): Updater {
  const listeners = new Set<(state: UpdateState) => void>()
  let state = firstState()
  let ready: { file: string; release: Release } | undefined
  let checking: Promise<void> | undefined

  if (service && !service.move) {
    const checkByItself = () => void (preferences.automatic && check(service))
    checkByItself()
    setInterval(checkByItself, CHECK_EVERY_MS).unref()
  }

  return {
    async send(value) {
      const command = handleUpdateCommand(value)
      if (!service) return state
      if (service.move) {
        if (command.op === 'move') await service.move()
        return state
      }
      if (command.op === 'check') await check(service)
      if (command.op === 'install') await install(service)
      if (command.op === 'configure') configure(command)
      return state
    },
    onState(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }

  function firstState(): UpdateState {
    if (!service) return NO_SERVICE
    return service.move ? NEEDS_MOVE : { status: 'idle', automatic: preferences.automatic }
  }

  function show(next: UpdateState): void {
    state = next
    for (const listener of listeners) listener(state)
  }

  function check(from: UpdateService): Promise<void> {
    checking ??= lookForRelease(from)
      .catch(fail)
      .finally(() => {
        checking = undefined
      })
    return checking
  }

  async function lookForRelease(from: UpdateService): Promise<void> {
    if (ready) return
    show({ status: 'checking' })
    const release = await from.findRelease(preferences.channel)
    if (!release) {
      show({ status: 'idle', lastCheckedAt: Date.now(), automatic: preferences.automatic })
      return
    }
    show({ status: 'downloading', version: release.version })
    const file = await from.download(release)
    await verifyRelease(file, release, from.publicKey)
    ready = { file, release }
    show({ status: 'ready', version: release.version })
  }

  async function install(from: UpdateService): Promise<void> {
    if (!ready) return
    const { file, release } = ready
    try {
      // The file has lain on the disk since it was checked.
      await verifyRelease(file, release, from.publicKey)
      await from.install(file)
    } catch (error) {
      ready = undefined
      fail(error)
    }
  }

  function configure({ channel, automatic }: Extract<UpdateCommand, { op: 'configure' }>): void {
    preferences = {
      channel: CHANNELS.find((name) => name === channel) ?? preferences.channel,
      automatic: automatic ?? preferences.automatic,
    }
    savePreferences(preferences)
    if (state.status === 'idle') show({ ...state, automatic: preferences.automatic })
  }

  function fail(error: unknown): void {
    log.warn('desktop.update.failed', error)
    show(classifyUpdateError(error))
  }
}

/** Fails unless it is one of the commands. */
export function handleUpdateCommand(value: unknown): UpdateCommand {
  const { op, channel, automatic } = (value ?? {}) as Record<string, unknown>
  if (op === 'state' || op === 'check' || op === 'install' || op === 'move') return { op }
  if (op !== 'configure') throw new Error('Unknown update command')
  const known = CHANNELS.find((name) => name === channel)
  if (channel !== undefined && !known) throw new Error('Unknown update channel')
  if (automatic !== undefined && typeof automatic !== 'boolean') {
    throw new Error('Invalid automatic update setting')
  }
  return { op, ...(known && { channel: known }), ...(automatic !== undefined && { automatic }) }
}

/** The version belongs to it, so that nobody can hand out an old release as a new one. */
export function signedText(version: string, digest: string): Buffer {
  return Buffer.from(`quobrix-studio ${version} ${digest}`)
}

async function verifyRelease(file: string, { version, signature }: Release, publicKey: string) {
  const hash = createHash('sha512')
  await pipeline(createReadStream(file), hash)
  const text = signedText(version, hash.digest('hex'))
  const isGenuine = verify(null, text, publicKey, Buffer.from(signature, 'base64'))
  if (!isGenuine) throw new Error('The signature of the update is not valid.')
}

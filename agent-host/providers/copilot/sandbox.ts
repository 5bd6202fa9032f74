import { EventEmitter, once } from 'node:events'
import type { CommandFolders } from '../sandbox'
import type { CopilotSession } from './library'

/**
 * The sandbox of a session. Copilot can only switch it for all commands together, so one that the person lets out runs
 * alone.
 */
export class CopilotSandbox {
  /** Calls that may run now. */
  readonly #inside = new Set<string>()
  #outside: string | undefined
  readonly #changes = new EventEmitter().setMaxListeners(0)

  private constructor(
    private readonly session: CopilotSession,
    private readonly folders: CommandFolders,
  ) {}

  /** Nothing when this version of Copilot has none. */
  static async open(session: CopilotSession, folders: CommandFolders): Promise<CopilotSandbox | undefined> {
    const sandbox = new CopilotSandbox(session, folders)
    return sandbox.#switch(true).then(
      () => sandbox,
      () => undefined,
    )
  }

  /** Settles when the command may begin. */
  async begin(callId: string, isOutside: boolean): Promise<void> {
    while (this.#outside !== undefined) await once(this.#changes, 'change')
    if (!isOutside) {
      this.#inside.add(callId)
      return
    }
    this.#outside = callId
    while (this.#inside.size > 0) await once(this.#changes, 'change')
    // The turn may have ended meanwhile.
    if (this.#outside === callId) await this.#switch(false)
  }

  /** Ends one call; without its id, all of them. */
  async end(callId?: string): Promise<void> {
    if (callId === undefined) this.#inside.clear()
    else this.#inside.delete(callId)
    if (this.#outside !== undefined && (callId ?? this.#outside) === this.#outside) {
      await this.#switch(true)
      this.#outside = undefined
    }
    this.#changes.emit('change')
  }

  async #switch(enabled: boolean): Promise<void> {
    const { readable, writable } = this.folders
    await this.session.rpc.options.update({
      sandboxConfig: {
        enabled,
        addCurrentWorkingDirectory: false,
        allowDevToolAccess: false,
        allowBypass: true,
        sandboxMcpServers: false,
        userPolicy: {
          filesystem: { readonlyPaths: readable, readwritePaths: writable },
          network: { allowOutbound: false, allowLocalNetwork: false },
        },
      },
    })
  }
}

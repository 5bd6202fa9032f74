import { randomUUID } from 'node:crypto'
import type { CloseAnswer } from '@quobrix/desktop-bridge/bridge'
import { createLogger } from '@/base/logger'
import type { DesktopShell, StudioWindow } from '../shell/desktop-shell'

interface CloseGateCalls {
  /** Asks the page whether all is saved. */
  send(requestId: string): void
  finish(): void
  /** The page could not save. */
  failed(): void
  createId?(): string
}

/** Lets the window close once its page has saved, or the person gives up on that. */
export class CloseGate {
  readonly #calls: CloseGateCalls
  #pending: string | null = null
  #isAllowed = false
  /** The page has answered close requests at least once since the window opened. */
  #isAdmitted = false
  #isPageReady = false
  #isClosing = false
  #isSaving = false

  constructor(calls: CloseGateCalls) {
    this.#calls = calls
  }

  get canClose(): boolean {
    return this.#isAllowed
  }

  get isClosing(): boolean {
    return this.#isClosing && !this.#isAllowed
  }

  get isSaving(): boolean {
    return this.#isSaving
  }

  /** The request that the page has not answered for good. */
  get pending(): string | null {
    return this.#pending
  }

  /** The page's document answers close requests from now on. False while the window closes. */
  ready(): boolean {
    if (this.#isAllowed) return false
    this.#isAdmitted = true
    this.#isPageReady = true
    if (this.#isClosing) this.#sendPending()
    return !this.#isClosing
  }

  request(): void {
    if (this.#isAllowed || this.#isClosing) return
    this.#isClosing = true
    if (this.#isAdmitted) this.#sendPending()
    else this.#finishClose()
  }

  receive(answer: unknown): void {
    const { requestId, status } = (answer ?? {}) as Partial<CloseAnswer>
    if (this.#pending === null || requestId !== this.#pending) return
    if (status === 'saving') this.#isSaving = true
    else if (status === 'error') this.#calls.failed()
    else if (status === 'ready') this.#finishClose()
  }

  /** What the earlier document was asked, the new one doesn't know. */
  documentChanged(): void {
    this.#pending = null
    this.#isPageReady = false
    this.#isSaving = false
  }

  /** Closes without waiting for the page. */
  discard(): void {
    this.#finishClose()
  }

  #sendPending(): void {
    if (!this.#isPageReady || this.#pending !== null) return
    this.#pending = (this.#calls.createId ?? randomUUID)()
    this.#calls.send(this.#pending)
  }

  #finishClose(): void {
    if (this.#isAllowed) return
    this.#isAllowed = true
    this.#pending = null
    this.#calls.finish()
  }
}

export interface WindowClose {
  readonly canClose: boolean
  readonly isClosing: boolean
  /** The person wants to close the window. */
  request(): void
  /** The page answers close requests from now on; the answer goes back to it. */
  ready(): boolean
  receive(answer: unknown): void
  documentChanged(): void
  dispose(): void
}

const ASK_AFTER_MS = 30_000
const QUIT_WITHOUT_SAVING = 1

const log = createLogger('Desktop')

/** Holds the window open until its page has saved. A page that takes long leaves the choice to the person. */
export function requestWindowClose(
  getWindow: () => Pick<StudioWindow, 'show'> | null,
  complete: () => void,
  { shell, send }: { shell: Pick<DesktopShell, 'ask'>; send(requestId: string): void },
): WindowClose {
  let timer: NodeJS.Timeout | undefined
  let prompt: AbortController | undefined
  /** The page answered that the window has to stay. */
  let hasFailed = false

  const calls: CloseGateCalls = {
    send,
    finish() {
      clear()
      complete()
    },
    failed() {
      clear()
      hasFailed = true
      getWindow()?.show()
    },
  }
  let gate = new CloseGate(calls)

  function clear(): void {
    clearTimeout(timer)
    timer = undefined
    prompt?.abort()
    prompt = undefined
  }

  function arm(): void {
    if (!gate.isClosing || timer || prompt) return
    timer = setTimeout(() => {
      timer = undefined
      void ask()
    }, ASK_AFTER_MS)
  }

  async function ask(): Promise<void> {
    if (!getWindow() || !gate.isClosing || prompt) return
    const own = new AbortController()
    prompt = own
    try {
      const { button } = await shell.ask({
        type: 'warning',
        message: gate.isSaving
          ? 'Saving your changes is taking longer than expected.'
          : 'Studio is not responding to the close request.',
        detail: 'Keep waiting, or quit without saving the latest changes. Quitting may lose unsaved work.',
        buttons: ['Keep Waiting', 'Quit Without Saving'],
        defaultButton: 0,
        cancelButton: 0,
        signal: own.signal,
      })
      if (own.signal.aborted) return
      prompt = undefined
      if (button === QUIT_WITHOUT_SAVING) gate.discard()
      else arm()
    } catch (error) {
      if (own.signal.aborted) return
      prompt = undefined
      log.warn('desktop.close.prompt-failed', error)
    }
  }

  return {
    get canClose() {
      return gate.canClose
    },
    get isClosing() {
      return gate.isClosing
    },
    request() {
      // Closing again means trying again.
      if (hasFailed && gate.pending) send(gate.pending)
      hasFailed = false
      gate.request()
      arm()
    },
    ready: () => gate.ready(),
    receive: (answer) => gate.receive(answer),
    documentChanged() {
      clear()
      if (hasFailed) {
        // The person went on working: a page that is loaded again must not close by itself.
        hasFailed = false
        gate = new CloseGate(calls)
        return
      }
      gate.documentChanged()
      arm()
    },
    dispose: clear,
  }
}

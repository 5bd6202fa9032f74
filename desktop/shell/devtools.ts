/*
 * Speaks the DevTools protocol over two pipes that many sessions share. `send` numbers a command,
 * files its promise under that number and writes it; `receive` settles the promise when a message
 * with that id comes back. Messages without an id go as events to the session they name, where
 * `undefined` stands for the browser itself. When a session or the pipe ends, `forget` rejects the
 * commands still open.
 */
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { CDPSession } from 'playwright-core'

/** Commands and events of the browser itself, or of one page. */
export type DevToolsSession = Pick<CDPSession, 'send' | 'on' | 'off'>

export interface DevTools {
  browser: DevToolsSession
  /** Speaks with the page, worker or frame of that id. */
  attach(targetId: string): Promise<DevToolsSession>
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(error: Error): void
}

const BROWSER_GONE = 'The browser has closed.'
const PAGE_GONE = 'The page has closed.'

/** JSON messages that end with a zero byte each. */
export function speakDevTools(read: Readable, write: Writable): DevTools {
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string | undefined, EventEmitter>()
  let lastId = 0
  let unread: Buffer[] = []

  read.on('data', (data: Buffer) => {
    let start = 0
    // A chunk may hold several messages or a piece of one. Of `{"id":1}\0{"id"` the first message
    // is received at once, and `{"id"` stays in `unread` until its zero byte arrives.
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      // Bytes are joined before they are decoded, so a character split between two chunks stays
      // whole.
      const message = Buffer.concat([...unread, data.subarray(start, end)])
      unread = []
      start = end + 1
      receive(JSON.parse(message.toString()))
    }
    unread.push(data.subarray(start))
  })
  read.once('close', () => {
    for (const sessionId of [...listeners.keys()]) forget(sessionId, BROWSER_GONE)
  })
  for (const stream of [read, write]) stream.on('error', () => {}) // it closes then

  function receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      if (method) listeners.get(sessionId)?.emit(method, params)
      if (method === 'Target.detachedFromTarget') {
        // The session that ended is named in `params`; the message's own `sessionId` only says who
        // is told.
        forget((params as { sessionId: string }).sessionId, PAGE_GONE)
      }
      return
    }
    const asked = waiting.get(id)
    waiting.delete(id)
    if (error) asked?.reject(new Error(error.message))
    else asked?.resolve(result)
  }

  /** Whoever waits for an answer or an event of the session learns that it has ended. */
  function forget(sessionId: string | undefined, reason: string): void {
    const events = listeners.get(sessionId)
    listeners.delete(sessionId)
    for (const [id, asked] of waiting) {
      if (asked.sessionId !== sessionId) continue
      waiting.delete(id)
      asked.reject(new Error(reason))
    }
    // Comes last, when the session is already off the map: a listener that sends again is refused
    // at once.
    events?.emit('close')
  }

  function session(sessionId?: string): DevToolsSession {
    const events = new EventEmitter()
    events.setMaxListeners(0)
    listeners.set(sessionId, events)
    const send = (method: string, params: object = {}) =>
      new Promise<unknown>((resolve, reject) => {
        // No answer could come any more, so the command is refused before it is filed in
        // `waiting`.
        if (read.closed || read.destroyed) return reject(new Error(BROWSER_GONE))
        if (!listeners.has(sessionId)) return reject(new Error(PAGE_GONE))
        const id = ++lastId
        waiting.set(id, { sessionId, resolve, reject })
        write.write(`${JSON.stringify({ id, sessionId, method, params })}\0`)
      })
    return Object.assign(events, { send }) as unknown as DevToolsSession
  }

  const browser = session()
  return {
    browser,
    async attach(targetId) {
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      return session(sessionId)
    },
  }
}

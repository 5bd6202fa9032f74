/*
 * Links the studio's document with the host over one WebSocket: calls come in with an id and are
 * answered under it, and events go out unasked. `nextTicket` has to come first, as `connect`
 * upgrades only a request that bears the ticket issued last, and then spends it. From there a
 * message runs through `answer`, which looks its name up among the handlers given to the
 * constructor, while `tell` writes to whichever socket is current and drops the event if there is
 * none.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import {
  type BridgeCalls,
  type BridgeEvents,
  decodeMessage,
  encodeMessage,
} from '@quobrix/desktop-bridge/bridge-message'
import type { NativeStorageFailure } from '@quobrix/desktop-bridge/native-storage'
import { type RawData, type WebSocket, WebSocketServer } from 'ws'
import { createLogger } from '@/base/logger'
import { reasonOf } from '@/base/text-error'
import { sameToken } from '@/headless/lib/same-token'

/** The larger of a piece of a file and a document to draw, with room for what stands around it. */
const MAX_MESSAGE_BYTES = 129 * 1024 * 1024

const log = createLogger('Desktop')

/** The connection of the studio's document. Only the one that was loaded last has it, and opens it once. */
export class PageBridge {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })
  private ticket: string | undefined
  private page: WebSocket | undefined

  constructor(private readonly calls: Partial<BridgeCalls>) {}

  /** What the page's bridge is to offer. */
  get offered(): string[] {
    return Object.keys(this.calls)
  }

  /** For a document that is about to load. */
  nextTicket(): string {
    // A new ticket replaces an unused one, so a document served earlier can no longer connect with
    // its own.
    this.ticket = randomBytes(24).toString('base64url')
    return this.ticket
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer, ticket: string | null): void {
    if (this.ticket === undefined || !sameToken(ticket, this.ticket)) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      return
    }
    // Spent before the upgrade, so a second request with the same ticket finds `undefined` and
    // gets the 403.
    this.ticket = undefined
    this.server.handleUpgrade(request, socket, head, (page) => {
      this.page?.terminate()
      this.page = page
      page.binaryType = 'arraybuffer'
      page.on('message', (data, isBinary) => void this.answer(page, data, isBinary))
      page.on('error', (error) => log.warn('desktop.bridge.failed', error))
    })
  }

  tell<Name extends keyof BridgeEvents>(name: Name, content: BridgeEvents[Name]): void {
    this.page?.send(encodeMessage({ name, content }))
  }

  close(): void {
    this.page?.terminate()
    this.server.close()
  }

  private async answer(page: WebSocket, data: RawData, isBinary: boolean): Promise<void> {
    // Stays undefined when the message can't be decoded; the failure then goes out without an id.
    let id: number | undefined
    try {
      const message = decodeMessage(isBinary ? (data as ArrayBuffer) : String(data))
      id = message.id
      // Own names only: `toString` or `constructor` from the page must not reach what the object
      // inherits.
      const call = Object.hasOwn(this.calls, message.name) && this.calls[message.name as keyof BridgeCalls]
      if (!call) throw new DOMException('The desktop app does not offer this.', 'NotSupportedError')
      const content = await (call as (content: unknown) => unknown)(message.content)
      page.send(encodeMessage({ id, name: 'done', content }))
    } catch (error) {
      const { name = 'Error' } = error as Partial<Error>
      const content: NativeStorageFailure = { name, ...reasonOf(error) }
      page.send(encodeMessage({ id, name: 'failed', content }))
    }
  }
}

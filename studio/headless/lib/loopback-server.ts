import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import {
  assertOwnHost,
  decodeRequestPath,
  requireGetOrHead,
  sendHttpError,
  setHttpTimeouts,
} from './http-security'

/** The file behind an id, or nothing. */
export type FileResolver = (id: string) => string | undefined

export interface LoopbackServer {
  /** Without a slash at the end. */
  base: string
  close(): Promise<void>
}

type Answer = (path: string, request: IncomingMessage, response: ServerResponse) => Promise<void>

/** Reads only, for this machine only. The headers go out with every answer, refusals included. */
export async function startLoopbackServer(
  headers: Readonly<Record<string, string>>,
  answer: Answer,
  port = 0,
): Promise<LoopbackServer> {
  const server = createServer(async (request, response) => {
    try {
      // Set before the checks, so that a page can read a refusal too.
      for (const [name, value] of Object.entries(headers)) response.setHeader(name, value)
      assertOwnHost(request)
      if (requireGetOrHead(request, response)) await answer(decodeRequestPath(request), request, response)
    } catch (error) {
      sendHttpError(response, error)
    }
  })
  setHttpTimeouts(server)
  // A port already in use is reported as an event, not thrown by `listen`. Port 0 lets the system
  // choose, hence the address is read afterwards.
  await new Promise<void>((listening, failed) => {
    server.once('error', failed)
    server.listen(port, '127.0.0.1', listening)
  })
  return {
    base: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((closed) => {
        server.close(() => closed())
        // `close` alone waits for open connections, and a page may keep one for long.
        server.closeAllConnections()
      }),
  }
}

import { createServer, request as httpRequest, type IncomingMessage } from 'node:http'
import { type AddressInfo, connect, type Socket } from 'node:net'
import { FetchRefusal } from './errors'
import { type AddressRule, checkedConnection } from './public-addresses'

const WEB_PORTS: Readonly<Record<string, number>> = { 'http:': 80, 'https:': 443 }

/** The way to the web of programs that choose their addresses themselves: whatever they ask for is checked here. */
export interface GuardedProxy {
  url: string
  /** Something came through or was turned away. */
  readonly isUsed: boolean
  /** Why the host could not be reached, or else why another one was refused. */
  failureFor(host: string): Error | undefined
  close(): Promise<void>
}

export async function startGuardedProxy(isAllowed: AddressRule): Promise<GuardedProxy> {
  const failures = new Map<string, Error>()
  const sockets = new Set<Socket>()
  let isUsed = false

  const server = createServer((request, response) => {
    isUsed = true
    const url = URL.parse(request.url ?? '')
    if (url?.protocol !== 'http:') return void response.writeHead(400).end()
    // An answer of our own would pass for the site's.
    const fail = (error: Error) => {
      failures.set(url.hostname, error)
      response.destroy()
    }
    try {
      const { 'proxy-connection': _, 'proxy-authorization': __, ...headers } = request.headers
      const { host, lookup } = checkedConnection(url.hostname, isAllowed)
      const { method } = request
      const { port, pathname, search } = url
      const forwarded = httpRequest(
        {
          host,
          lookup,
          port: port || WEB_PORTS[url.protocol],
          path: `${pathname}${search}`,
          method,
          headers,
          agent: false,
        },
        (answer) => {
          response.writeHead(answer.statusCode!, answer.statusMessage, answer.rawHeaders)
          answer.on('error', () => response.destroy()).pipe(response)
        },
      )
      forwarded.on('error', fail)
      response.on('close', () => forwarded.destroy())
      request.pipe(forwarded)
    } catch (error) {
      fail(error as Error)
    }
  })

  server.on('connect', (request: IncomingMessage, client: Socket, head: Buffer) => {
    isUsed = true
    const url = URL.parse(`https://${request.url}`)
    if (!url) return void client.destroy()
    const fail = (error: Error) => {
      failures.set(url.hostname, error)
      client.destroy()
    }
    try {
      const target = connect({
        ...checkedConnection(url.hostname, isAllowed),
        port: Number(url.port || WEB_PORTS['https:']),
      })
      target.on('connect', () => {
        client.write('HTTP/1.1 200 Connection established\r\n\r\n')
        target.write(head)
        target.pipe(client).pipe(target)
      })
      target.on('error', fail).on('close', () => client.destroy())
      client.on('error', () => target.destroy()).on('close', () => target.destroy())
    } catch (error) {
      fail(error as Error)
    }
  })

  server.on('connection', (socket) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket))
  })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(0, '127.0.0.1', listening)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    get isUsed() {
      return isUsed
    },
    failureFor: (host) =>
      failures.get(host) ?? [...failures.values()].find((failure) => failure instanceof FetchRefusal),
    close: () =>
      new Promise((closed) => {
        server.close(() => closed())
        for (const socket of sockets) socket.destroy()
      }),
  }
}

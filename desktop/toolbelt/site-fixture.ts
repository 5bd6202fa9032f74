import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'

type Answer = string | ((request: IncomingMessage, response: ServerResponse) => void)

/** For tests: a site on this computer; a text is a page. */
export async function serveSite(answers: Readonly<Record<string, Answer>>): Promise<{
  url: string
  /** Method and path of each request. */
  asked: string[]
}> {
  const asked: string[] = []
  const server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`)
    const answer = answers[request.url ?? '']
    if (typeof answer === 'function') return answer(request, response)
    response.writeHead(answer === undefined ? 404 : 200, { 'Content-Type': 'text/html; charset=utf-8' })
    response.end(answer)
  })
  await new Promise<void>((listening) => {
    server.listen(0, '127.0.0.1', listening)
  })
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

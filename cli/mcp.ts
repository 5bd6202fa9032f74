/*
 * Serves the commands to an MCP client on standard input and output. With no project named and an
 * app to attach to, it passes the bytes on to that app; otherwise it answers through headlessHost
 * and keeps a browser warm between calls. The number of running calls and the idle timer decide
 * when that browser closes.
 */
import { createConnection } from 'node:net'
import { createCommandMcpServer, StdioServerTransport } from '@quobrix/agent-core/commands/mcp-server'
import type { AttachRecord } from '@quobrix/desktop-bridge/command-line'
import { closeBrowser } from '@/headless/lib/browser-close'
import { runForClient } from '@/headless/lib/progress'
import { END_SIGNALS } from '@/headless/lib/unfinished-files'
import type { Browser } from '@/headless/records'
import { openPagesAhead } from '@/headless/warm-page'
import { attachment, type EngineOptions } from './engine-options'
import { headlessHost } from './headless-host'
import { useWarmEngine } from './settings'
import { idleMs, warmChrome } from './warm-chrome'

const EXIT_UNATTACHED = 3

/** Offers the commands to an agent on standard input and output. */
export async function serveMcp(
  engine: EngineOptions,
  env: NodeJS.ProcessEnv,
  browser = warmChrome(),
): Promise<void> {
  // A project in the options wins over the variable, and an empty QUOBRIX_PROJECT counts as none.
  const project = engine.project ?? (env.QUOBRIX_PROJECT || undefined)
  const app = project === undefined ? attachment(env) : undefined
  if (app) return relayToApp(app)

  let calls = 0
  let used: Promise<Browser> | undefined
  let idleTimer: NodeJS.Timeout | undefined
  // Remembers the browser acquired last, so that the idle timer has one to close.
  useWarmEngine(() => {
    used = browser.acquire()
    return used
  })
  openPagesAhead()
  const server = createCommandMcpServer(headlessHost({ ...engine, project }), async (client, work) => {
    calls++
    // A call that arrives during the idle time keeps the browser open.
    clearTimeout(idleTimer)
    try {
      return await runForClient(client, work)
    } finally {
      // Clients keep their servers for days; the next call starts the browser again.
      if (--calls === 0) idleTimer = setTimeout(() => used?.then(closeBrowser, () => {}), idleMs(env))
    }
  })
  const end = async () => {
    // A failure here must not keep the browser from being closed.
    await server.close().catch(() => {})
    await browser.close()
    process.exit(0)
  }
  process.stdin.once('end', end)
  for (const signal of END_SIGNALS) process.once(signal, end)
  await server.connect(new StdioServerTransport())
}

function relayToApp({ socket, token }: AttachRecord): void {
  const connection = createConnection(socket)
    .on('connect', () => {
      // The handshake line has to go out before the client's own bytes are piped in.
      connection.write(`${JSON.stringify({ v: 1, token, mcp: true })}\n`)
      process.stdin.pipe(connection)
      connection.pipe(process.stdout)
    })
    .on('error', () => {
      process.stderr.write('quobrix: Quobrix closed the connection.\n')
      process.exit(EXIT_UNATTACHED)
    })
    .on('close', (hasFailed) => {
      // After an error the handler above sets the exit code.
      if (!hasFailed) process.exit(0)
    })
}

import { randomBytes } from 'node:crypto'
import { chmodSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { dirname, join } from 'node:path'
import { PassThrough } from 'node:stream'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { createCommandMcpServer, StdioServerTransport } from '@quobrix/agent-core/commands/mcp-server'
import { runCommandLine } from '@quobrix/agent-core/commands/run'
import { messageOf } from '@quobrix/agent-core/message-of'
import type { AttachRecord } from '@quobrix/desktop-bridge/command-line'
import { sameToken } from '@/headless/lib/same-token'
import { answerCommand, requestLine } from '../cli/socket'
import type { AgentHost } from './agent-host'
import type { CommandHosts } from './command-host'

const UNREADABLE = { exit: 2, text: 'The quobrix client sent a request this app does not read.' }
const UNRECOGNISED = { exit: 3, text: 'Quobrix did not recognise this command line. Run it again.' }

/** Serves the command line of this user, and the agents' own, while the app is open. */
export async function serveCommandSocket({
  socket,
  supportFolder,
  host,
  hosts,
}: {
  socket: string
  supportFolder: string
  host: Pick<AgentHost, 'runOf'>
  hosts: CommandHosts
}): Promise<{ close(): void }> {
  const token = randomBytes(24).toString('base64url')
  const server = createServer((connection) => void take(connection))
  rmSync(socket, { force: true })
  await new Promise<void>((listening, failed) => {
    server.once('error', failed).listen(socket, listening)
  })
  chmodSync(socket, 0o600)
  const attachFile = join(supportFolder, 'cli', 'attach.json')
  writeAttachRecord(attachFile, { socket, token })

  return {
    close() {
      server.close()
      for (const file of [attachFile, socket]) rmSync(file, { force: true })
    },
  }

  async function take(connection: Socket): Promise<void> {
    connection.on('error', () => {}) // the client has gone
    let request: { token?: unknown; cwd?: unknown; argv?: unknown; mcp?: unknown } | null
    try {
      const line = await requestLine(connection)
      if (line === undefined) return
      request = JSON.parse(line)
    } catch {
      return answerCommand(connection, UNREADABLE)
    }
    const shown = request?.token
    const isAgent = host.runOf(shown) !== undefined
    const isMcp = request?.mcp === true
    if (!request || !(isAgent || sameToken(shown, token)) || !(isMcp || Array.isArray(request.argv))) {
      return answerCommand(connection, UNRECOGNISED)
    }
    const agentRun = () => {
      const agent = host.runOf(shown)
      if (!agent) throw new Error('Agent run stopped.')
      return agent
    }
    const gone = new AbortController()
    const leave = () => gone.abort()
    connection.on('close', leave)
    const cwd = typeof request.cwd === 'string' ? request.cwd : supportFolder
    const commands = hosts.create({
      ...(isAgent && { agentRun }),
      cwd,
      isTerminal: !isMcp,
      signal: gone.signal,
    })
    if (isMcp) return serveMcp(connection, commands)
    connection.resume() // else nobody would learn that the client has gone
    const result = await run((request.argv as unknown[]).map(String), commands)
    connection.off('close', leave)
    answerCommand(connection, result)
  }
}

async function run(
  argv: string[],
  commands: Parameters<typeof runCommandLine>[1],
): Promise<CommandLineResult> {
  try {
    return await runCommandLine(argv, commands)
  } catch (error) {
    return { exit: 1, text: messageOf(error) }
  }
}

async function serveMcp(
  connection: Socket,
  commands: Parameters<typeof createCommandMcpServer>[0],
): Promise<void> {
  const server = createCommandMcpServer(commands)
  connection.on('close', () => void server.close().catch(() => {}))
  // The connection gives text by now, and the transport wants bytes.
  await server.connect(new StdioServerTransport(connection.pipe(new PassThrough()), connection))
}

function writeAttachRecord(file: string, record: AttachRecord): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  const temporary = `${file}.${process.pid}.tmp`
  writeFileSync(temporary, `${JSON.stringify(record)}\n`, { mode: 0o600 })
  renameSync(temporary, file)
}

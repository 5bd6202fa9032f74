import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { dirname } from 'node:path'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { withFileLock } from '@/headless/lib/file-lock'
import { privateDir, runtimeDir, socketPath } from '../cli/service-files'
import { answerCommand, requestLine, sendCommand } from '../cli/socket'

type LaterStart = (words: string[]) => Promise<CommandLineResult>

/**
 * One app works with a support folder at a time. A later start hands its words to the one that runs, gets the answer of
 * that one and is to end.
 */
export async function becomeOnlyInstance(
  supportFolder: string,
  words: readonly string[],
  onLaterStart: LaterStart,
): Promise<{ release(): void } | CommandLineResult> {
  const socket = socketOf(supportFolder)
  privateDir(dirname(socket))

  return withFileLock(socket, async () => {
    const answer = await callRunningApp(supportFolder, words)
    if (!answer.unreachable) return answer
    rmSync(socket, { force: true })
    const server = createServer((connection) => void take(connection, onLaterStart))
    await new Promise<void>((listening, failed) => {
      server.once('error', failed).listen(socket, listening)
    })
    return {
      release() {
        server.close()
        rmSync(socket, { force: true })
      },
    }
  })
}

/** What the app that works with the folder answers to the words; `unreachable` when none runs. */
export function callRunningApp(
  supportFolder: string,
  words: readonly string[],
): ReturnType<typeof sendCommand> {
  // The socket lies where only this user gets.
  return sendCommand(socketOf(supportFolder), { v: 1, token: '', cwd: process.cwd(), argv: [...words] })
}

function socketOf(supportFolder: string): string {
  const name = createHash('sha256').update(supportFolder).digest('hex').slice(0, 16)
  return socketPath(runtimeDir(), `studio-${name}.sock`)
}

async function take(connection: Socket, onLaterStart: LaterStart): Promise<void> {
  connection.on('error', () => {}) // the other start has gone
  try {
    const { argv } = JSON.parse((await requestLine(connection)) ?? '')
    connection.resume()
    answerCommand(connection, await onLaterStart(argv.map(String)))
  } catch {
    connection.destroy() // whatever that was, it is no start of the app
  }
}

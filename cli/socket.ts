import { createConnection, type Socket } from 'node:net'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import type { CommandRequestLine } from '@quobrix/desktop-bridge/command-line'

/** Characters. */
const MAX_REQUEST = 4_194_304

const EXIT_FAILED = 1
const EXIT_UNATTACHED = 3

/** A line that comes before the answer, to be shown at once. */
const TOLD = /^\{"tell":.*\n/

/**
 * What the other side tells meanwhile goes to the error stream. `unreachable` is set only when the request never left:
 * only then may it run elsewhere. `unanswered` is set when the other side ended without an answer, `busy` when it is to
 * run elsewhere because others take long.
 */
export async function sendCommand(
  socket: string,
  request: CommandRequestLine,
  unreachable = 'Nothing answered on the socket.',
): Promise<CommandLineResult & { unreachable?: true; unanswered?: true; busy?: true }> {
  return new Promise((answered) => {
    let answer = ''
    let isSent = false
    const connection = createConnection(socket)
      .setEncoding('utf8')
      .on('connect', () => {
        isSent = true
        connection.write(`${JSON.stringify(request)}\n`)
      })
      .on('data', (text) => {
        answer += text
        for (let told = TOLD.exec(answer); told; told = TOLD.exec(answer)) {
          answer = answer.slice(told[0].length)
          process.stderr.write(`  ${JSON.parse(told[0]).tell}\n`)
        }
      })
      .on('error', () => {}) // the connection closes then
      .on('close', () => {
        answered(
          isSent ? readAnswer(answer) : { exit: EXIT_UNATTACHED, text: unreachable, unreachable: true },
        )
      })
  })
}

function readAnswer(answer: string): CommandLineResult & { unanswered?: true; busy?: true } {
  const end = answer.indexOf('\n')
  try {
    const { exit, busy } = JSON.parse(answer.slice(0, Math.max(0, end))) as { exit?: unknown; busy?: unknown }
    if (busy === true) return { exit: EXIT_FAILED, text: '', busy }
    if (typeof exit === 'number') return { exit, text: answer.slice(end + 1).trimEnd() }
  } catch {
    // Told below.
  }
  return { exit: EXIT_FAILED, text: 'The connection closed without an answer.', unanswered: true }
}

export function tellClient(connection: Socket, line: string): void {
  if (connection.writable) connection.write(`${JSON.stringify({ tell: line })}\n`)
}

export function answerCommand(connection: Socket, { exit, text }: CommandLineResult): void {
  connection.end(`${JSON.stringify({ exit })}\n${text}\n`)
}

export function turnAway(connection: Socket): void {
  connection.end('{"busy":true}\n')
}

/** The first line; what follows it stays readable. Nothing when the other side goes without having sent one. */
export function requestLine(connection: Socket): Promise<string | undefined> {
  return new Promise((read, failed) => {
    let received = ''
    const settle = () => {
      connection.off('data', take).off('error', fail).off('close', leave).pause()
    }
    const take = (text: string) => {
      received += text
      const end = received.indexOf('\n')
      if (end < 0 && received.length <= MAX_REQUEST) return
      settle()
      if (end < 0) failed(new Error('The request is too long.'))
      else {
        if (end + 1 < received.length) connection.unshift(received.slice(end + 1))
        read(received.slice(0, end))
      }
    }
    const fail = (error: Error) => {
      settle()
      failed(error)
    }
    const leave = () => {
      settle()
      read(undefined)
    }
    connection.setEncoding('utf8').on('data', take).on('error', fail).on('close', leave)
  })
}

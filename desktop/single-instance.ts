import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { createConnection, createServer } from 'node:net'
import { dirname } from 'node:path'
import { text } from 'node:stream/consumers'
import { withFileLock } from '@/headless/lib/file-lock'
import { privateDir, runtimeDir, socketPath } from '../cli/service-files'

/**
 * One app works with a support folder at a time. A later start hands its words to the one that runs, gets nothing and
 * is to end.
 */
export async function becomeOnlyInstance(
  supportFolder: string,
  words: readonly string[],
  onLaterStart: (words: string[]) => void,
): Promise<{ release(): void } | undefined> {
  const name = createHash('sha256').update(supportFolder).digest('hex').slice(0, 16)
  const socket = socketPath(runtimeDir(), `studio-${name}.sock`)
  privateDir(dirname(socket))

  return withFileLock(socket, async () => {
    if (await handOver(socket, words)) return undefined
    rmSync(socket, { force: true })
    const server = createServer(async (connection) => {
      try {
        const given = JSON.parse(await text(connection))
        if (Array.isArray(given)) onLaterStart(given.map(String))
      } catch {
        // Whatever that was, it is no start of the app.
      }
    })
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

/** False when nobody listens there. */
function handOver(socket: string, words: readonly string[]): Promise<boolean> {
  return new Promise((answer) => {
    const connection = createConnection(socket)
      .on('connect', () => connection.end(JSON.stringify(words)))
      .on('error', () => answer(false))
      .on('close', () => answer(true))
  })
}

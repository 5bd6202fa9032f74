import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import type { BridgeCalls } from '@quobrix/desktop-bridge/bridge-message'
import { createLogger } from '@/base/logger'
import { BUILT_PAGES, QUOBRIX_PROGRAM } from '@/headless/paths'
import { supportFolder } from '../cli/engine-options'
import { openAppByLinks } from './link-handler'
import { openChromeShell } from './shell/chrome-shell'
import type { StudioWindow } from './shell/desktop-shell'
import { becomeOnlyInstance } from './single-instance'
import { requestWindowClose } from './window/close-gate'
import { askForMicrophone } from './window/microphone'
import { PageBridge } from './window/page-bridge'
import { FILES_ADDRESS, STUDIO_ADDRESS, serveStudio } from './window/studio-server'
import { WorkspaceBroker } from './workspace/workspace-broker'

/** The build writes it beside the programs. */
const BUILD_INFO = join(dirname(QUOBRIX_PROGRAM), 'build-info.json')

/** Who works in a studio that asks nobody to sign in. */
const LOCAL = 'local'

const FIRST_SIZE = { width: 1440, height: 900 }

const log = createLogger('Desktop')

/** Runs the studio in a window of its own, until that is closed. Tests open it where nobody sees it. */
export async function runStudio(words: readonly string[]): Promise<void> {
  const build: BuildInfo = JSON.parse(readFileSync(BUILD_INFO, 'utf8'))
  const folder = supportFolder(build.profileName)
  let window: StudioWindow | null = null
  const instance = await becomeOnlyInstance(folder, words, () => window?.show())
  if (!instance) return
  // The window holds work that is not saved yet: a fault of one piece must not close it.
  process.on('unhandledRejection', (error) => log.error('desktop.failed', error))
  process.stderr.on('error', () => {}) // the terminal may close first

  if (build.apiOrigin) openAppByLinks(build.authProtocol)

  const broker = new WorkspaceBroker({
    verifyUser: async () => LOCAL,
    realm: LOCAL,
    registryDirectory: join(folder, 'workspaces'),
    fileAddress: FILES_ADDRESS,
    pickPaths: (options) => shell.pickPaths(options),
    pageFiles: () => window?.files,
  })
  /** What the page may ask for. */
  const calls: Partial<BridgeCalls> = { storage: (request) => broker.handle(request) }
  const bridge = new PageBridge(calls)
  const server = await serveStudio({
    pages: BUILT_PAGES,
    developmentOrigin: build.rendererDevOrigin,
    bridge,
    readFile: (request) => broker.read(request),
  })
  const isHeadless = words.includes('--headless')
  const shell = openChromeShell({ folder: join(folder, 'window'), port: server.port, isHeadless })
  calls.allowMicrophone = async () => window !== null && askForMicrophone(shell, window)
  const close = requestWindowClose(
    () => window,
    () => void window?.close(),
    { shell, send: (requestId) => bridge.tell('beforeClose', requestId) },
  )
  calls.announceReady = () => void close.ready()
  calls.answerClose = close.receive

  try {
    const { cookies } = server
    const opened = await shell.openWindow({
      url: STUDIO_ADDRESS,
      title: build.profileName,
      ...FIRST_SIZE,
      cookies,
    })
    window = opened
    opened.onCloseRequest(close.request)
    opened.onDocument(close.documentChanged)
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, close.request)
    await new Promise<void>((closed) => opened.onClosed(closed))
  } finally {
    close.dispose()
    await Promise.all([shell.close(), server.close(), broker.reset()])
    instance.release()
  }
}

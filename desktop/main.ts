/*
 * Puts the desktop app together, runs it until its window closes and takes it apart again. Once it
 * is the only instance, it opens the sign-in, the broker, the page server and the shell, in that
 * order, and fills the calls object with what the page may ask for. News for the page goes the
 * other way, through bridge.tell. The window opens last, when the calls are set. Several callbacks
 * name things that are made further down, so they read them only when they run.
 */
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import type { BuildInfo } from '@quobrix/desktop-bridge/bridge'
import type { BridgeCalls } from '@quobrix/desktop-bridge/bridge-message'
import { createLogger } from '@/base/logger'
import { END_SIGNALS } from '@/headless/lib/unfinished-files'
import { AGENT_HOST_PROGRAM, BUILT_PAGES, QUOBRIX_PROGRAM, SKILL_PACK } from '@/headless/paths'
import { linkCommand } from '../cli/command-link'
import { supportFolder } from '../cli/engine-options'
import { handleAgentAttention } from './agents/agent-attention'
import { startAgentHost } from './agents/agent-bridge'
import { findAgentRunLog } from './diagnostics/agent-logs'
import { documentRaster } from './documents/document-raster'
import { openAppByLinks } from './link-handler'
import { aboutPanelOptions } from './menu/about-panel'
import { buildAppMenu } from './menu/app-menu'
import { openChromeShell } from './shell/chrome-shell'
import type { StudioWindow } from './shell/desktop-shell'
import { openInSystem } from './shell/open-outside'
import { type DesktopSignIn, openSignIn } from './sign-in/desktop-sign-in'
import { becomeOnlyInstance } from './single-instance'
import { openCaptureWindow } from './toolbelt/capture-window'
import { ToolbeltJobs } from './toolbelt/jobs'
import { Toolbelt, toolbeltFolder } from './toolbelt/toolbelt'
import { startSelfUpdate } from './updates/self-update'
import { requestWindowClose } from './window/close-gate'
import { callHostedService } from './window/hosted-service'
import { PageBridge } from './window/page-bridge'
import { installPermissionHandlers } from './window/permissions'
import { FILES_ADDRESS, STUDIO_ADDRESS, serveStudio } from './window/studio-server'
import { WorkspaceBroker } from './workspace/workspace-broker'

/** The build writes it beside the programs. */
const BUILD_INFO = join(dirname(QUOBRIX_PROGRAM), 'build-info.json')

const FIRST_SIZE = { width: 1440, height: 900 }

const log = createLogger('Desktop')

/** Runs the studio in a window of its own, until that is closed. Tests open it where nobody sees it. */
export async function runStudio(words: readonly string[]): Promise<CommandLineResult | undefined> {
  const build: BuildInfo = JSON.parse(readFileSync(BUILD_INFO, 'utf8'))
  const folder = supportFolder(build.profileName)
  const logFolder = join(folder, 'logs')
  let window: StudioWindow | null = null
  // A function and not the value, as most pieces are made while the window is still null.
  const getWindow = () => window
  // Refuses links until the sign-in is open and its own function takes this place. The callback
  // below reads the variable at each call, so it picks up the change.
  let acceptLink: DesktopSignIn['acceptLink'] = async () => false
  const instance = await becomeOnlyInstance(folder, words, async (given) => {
    window?.show()
    // The system starts the app again with each link to it.
    const taken = await Promise.all(
      given.filter((word) => URL.canParse(word)).map((link) => acceptLink(link)),
    )
    // Without a link among the words the list is empty and the answer is a success. One refused
    // link among several is enough for a failure.
    if (taken.includes(false)) return { exit: 1, text: 'Quobrix Studio did not accept the link.' }
    return { exit: 0, text: '' }
  })
  // Without a release there is nothing to run here, only a result to pass on. Exit 0 becomes
  // undefined, which is also what a finished run returns.
  if (!('release' in instance)) return instance.exit === 0 ? undefined : instance
  // The window holds work that is not saved yet: a fault of one piece must not close it.
  process.on('unhandledRejection', (error) => log.error('desktop.failed', error))
  process.stderr.on('error', () => {}) // the terminal may close first

  if (build.apiOrigin) openAppByLinks(build.authProtocol)
  const signIn = await openSignIn(build, {
    file: join(folder, 'sign-in.json'),
    shell: { openLink: openInSystem },
    getWindow,
    onSignedIn: () => {}, // the page looks for it once its window is in front
    // The arrow puts off reading broker, a const further down that throws when it is read before
    // its line has run. The same goes for shell in pickPaths.
    onSignedOut: () => broker.reset(),
  })
  acceptLink = signIn.acceptLink

  const broker = new WorkspaceBroker({
    verifyUser: signIn.verifyUser,
    realm: signIn.realm,
    registryDirectory: join(folder, 'workspaces'),
    fileAddress: FILES_ADDRESS,
    pickPaths: (options) => shell.pickPaths(options),
    pageFiles: () => window?.files,
  })
  /** What the page may ask for. */
  const calls: Partial<BridgeCalls> = { storage: (request) => broker.handle(request) }
  // Handed over with storage alone. The other calls are assigned below, and that has to be done
  // before the window opens and its page starts asking.
  const bridge = new PageBridge(calls)
  const { apiOrigin } = build
  const { authorization } = signIn
  const server = await serveStudio({
    pages: BUILT_PAGES,
    developmentOrigin: build.rendererDevOrigin,
    bridge,
    readFile: (request) => broker.read(request),
    ...(apiOrigin && {
      // The sign-in has the first say on each path. Only when it answers null or undefined does
      // the request go on to the hosted service. A build without apiOrigin has no callService at
      // all.
      callService: async (path: string, request: Request) =>
        (await signIn.answer(path, request)) ??
        callHostedService(path, request, { apiOrigin, authorization }),
    }),
  })
  const isHeadless = words.includes('--headless')
  // Comes after the server because it needs the port.
  const shell = openChromeShell({ folder: join(folder, 'window'), port: server.port, isHeadless })
  calls.allowMicrophone = installPermissionHandlers(shell, getWindow)
  // The window's close button, the end signals and the self-update all go through close.request.
  // The page is told with a request id, and its replies come in through announceReady and
  // answerClose.
  const close = requestWindowClose(getWindow, () => void window?.close(), {
    shell,
    send: (requestId) => bridge.tell('beforeClose', requestId),
  })
  calls.announceReady = () => void close.ready()
  calls.answerClose = close.receive

  const toolbelt = new Toolbelt({ root: toolbeltFolder() })
  // Not awaited, so the window doesn't wait for the tools. A failure is logged and the start goes
  // on.
  toolbelt.prepare().catch((error) => log.warn('desktop.toolbelt.failed', error))
  const jobs = new ToolbeltJobs(
    toolbelt,
    (session, out) => broker.resolveFolder(session, out),
    (width, height) => openCaptureWindow(shell, width, height),
  )
  calls.toolbelt = (request) => jobs.request(request)
  calls.rasterizeDocument = documentRaster(shell)
  calls.appMenu = buildAppMenu(shell, { about: aboutPanelOptions(build, shell), logsFolder: logFolder })
  const updates = await startSelfUpdate(build, folder, shell, close.request)
  calls.updates = updates.updater.send
  updates.updater.onState((state) => bridge.tell('updateState', state))

  const bin = join(folder, 'bin')
  const { exit, text } = linkCommand(bin)
  // The studio works without its command line, so a link that fails is only worth a warning.
  if (exit !== 0) log.warn('desktop.command-line.failed', text)
  const agents = startAgentHost(broker, {
    program: AGENT_HOST_PROGRAM,
    places: {
      dataFolder: join(folder, 'agents'),
      logFolder,
      supportFolder: folder,
      bin,
      toolbelt: { bin: toolbelt.bin },
      ...(existsSync(SKILL_PACK) && { skillPack: SKILL_PACK }),
    },
    openLink: shell.openLink,
  })
  calls.agents = agents.request
  calls.agentRunLog = (runId) => findAgentRunLog(logFolder, runId)
  calls.agentAttention = handleAgentAttention(getWindow, shell).receive
  agents.onEvent((event) => bridge.tell('agentEvent', event))

  // The finally below also runs when the window can't be opened, so the shell, the server and the
  // agents don't stay behind.
  try {
    const { cookies } = server
    const opened = await shell.openWindow({
      url: STUDIO_ADDRESS,
      title: build.profileName,
      ...FIRST_SIZE,
      cookies,
    })
    // From here on getWindow answers with the window; before, calls through window?. did nothing.
    window = opened
    opened.onCloseRequest(close.request)
    opened.onDocument(() => {
      close.documentChanged()
      // The project that was open has gone with its page, and nobody else would answer for it.
      void agents.request({ op: 'attach', scope: null })
    })
    void updates.offerMove()
    // A listener takes away the signal's default of ending the process at once, so the page is
    // asked first, as with the close button.
    for (const signal of END_SIGNALS) process.on(signal, close.request)
    await new Promise<void>((closed) => opened.onClosed(closed))
  } finally {
    close.dispose()
    // Begun before the rest is closed but awaited last, so agents that are slow to end don't hold
    // up the release of the instance.
    const agentsClosed = agents.close()
    await Promise.all([shell.close(), server.close(), broker.reset()])
    instance.release()
    await agentsClosed
  }
  // Runs after the window, the server and the instance are gone, and is skipped when an error came
  // out of the block above.
  await updates.finish()
  return undefined
}

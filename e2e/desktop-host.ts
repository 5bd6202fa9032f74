import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type {
  AgentHostEvent,
  AgentHostRequest,
  AgentHostResult,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import type { NativeStorageRequest } from '@quobrix/desktop-bridge/native-storage'
import type { Page } from 'playwright-core'
import { afterAll, onTestFinished } from 'vitest'
import { reasonOf } from '@/base/text-error'
import { pageFilesOf } from '../desktop/shell/page-files'
import { WorkspaceBroker } from '../desktop/workspace/workspace-broker'

interface DesktopHost {
  /** Where the host keeps what it remembers. */
  home: string
  /** What the person picks next. */
  picks: string[]
  /** Without it the desktop has no assistant. */
  agents?(request: AgentHostRequest): AgentHostResult
}

/** Takes what is left to do when the page is no longer needed. */
export type AtEnd = (end: () => Promise<void>) => void

/** The home of a person, with an empty folder "Films". It goes with the tests of the file. */
export function homeOfTests(): string {
  const home = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-home-')))
  mkdirSync(join(home, 'Films'))
  afterAll(() => rmSync(home, { recursive: true, force: true }))
  return home
}

/** Puts the desktop's storage behind a page of the browser, from its next load on. The answer tells it of agents. */
export async function connectDesktop(
  page: Page,
  { home, picks, agents }: DesktopHost,
  atEnd: AtEnd = onTestFinished,
): Promise<(event: AgentHostEvent) => Promise<void>> {
  const { origin } = new URL(page.url())
  const files = pageFilesOf(await page.context().newCDPSession(page))
  const broker = new WorkspaceBroker({
    verifyUser: async () => 'local',
    realm: 'local',
    registryDirectory: join(home, 'registry'),
    fileAddress: `${origin}/disk/`,
    pickPaths: async () => picks.splice(0),
    pageFiles: () => files,
  })
  const answers: Promise<unknown>[] = []
  atEnd(async () => {
    await page.close() // it would go on saving
    await Promise.all(answers)
    await broker.reset()
  })
  await page.route('**/disk/**', async (route) => {
    const request = route.request()
    const response = await broker.read(new Request(request.url(), { headers: request.headers() }))
    await route.fulfill({
      status: response.status,
      headers: Object.fromEntries(response.headers),
      body: Buffer.from(await response.arrayBuffer()),
    })
  })
  await page.exposeFunction('askHost', (request: NativeStorageRequest, data?: string) => {
    const bytes = data === undefined ? {} : { data: new Uint8Array(Buffer.from(data, 'base64')) }
    const answered = broker.handle({ ...request, ...bytes }).then(
      (answer) => ({ answer }),
      (error: Error) => ({ failure: { name: error.name, ...reasonOf(error) } }),
    )
    answers.push(answered)
    return answered
  })
  if (agents) await page.exposeFunction('askAgents', agents)
  await page.addInitScript(() => {
    const { askHost, askAgents } = globalThis as unknown as {
      askHost(request: object, data?: string): Promise<{ answer?: unknown; failure?: object }>
      askAgents?(request: object): Promise<AgentHostResult>
    }
    const storage = async (request: NativeStorageRequest) => {
      const bytes = 'data' in request ? (request.data as unknown as { toBase64(): string }) : undefined
      // Within the request they would be spelled out number by number.
      const plain = bytes ? { ...request, data: null } : request
      const { answer, failure } = await askHost(plain, bytes?.toBase64())
      if (failure) throw failure
      return answer
    }
    const onAgentEvent = (listener: (event: AgentHostEvent) => void) => {
      const hear = (event: Event) => listener((event as CustomEvent<AgentHostEvent>).detail)
      addEventListener('agent-event', hear)
      return () => removeEventListener('agent-event', hear)
    }
    const quobrixDesktop = {
      storage,
      onBeforeClose: () => () => {},
      answerClose() {},
      announceReady() {},
      ...(askAgents && { agents: askAgents, onAgentEvent, agentAttention() {} }),
    }
    Object.assign(globalThis, { quobrixDesktop })
    // A first start would offer the models on the device.
    const settings = JSON.parse(localStorage.getItem('quobrix-studio-settings') ?? '{}')
    localStorage.setItem('quobrix-studio-settings', JSON.stringify({ ...settings, localAiSetupSeen: true }))
  })
  return (event) =>
    page.evaluate((detail) => void dispatchEvent(new CustomEvent('agent-event', { detail })), event)
}

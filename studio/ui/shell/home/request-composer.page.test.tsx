import type { AgentHostRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { startTranslation } from '@/locales/runtime'
import { currentAccount } from '@/storage/session'
import { MemoryHost } from '@/storage/workspace/memory-host-fixture'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { readCreationRecord } from '@/storage/workspace/project-files'
import { useProjectList } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'

const PROVIDER = {
  id: 'codex',
  label: 'Codex',
  location: 'local',
  status: 'ready',
  detail: { message: '' },
} as const
const INSTALLING = {
  ...PROVIDER,
  status: 'unavailable',
  detail: { message: 'Downloading a library.' },
  installing: true,
} as const

const asked: AgentHostRequest[] = []
let root: Root

beforeEach(async () => {
  asked.length = 0
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await openTestWorkspace()
  globalThis.quobrixDesktop = {
    async agents(request) {
      const isFirst = asked.length === 0
      asked.push(request)
      const providers = [isFirst ? INSTALLING : PROVIDER]
      return { ok: true, ...(request.op === 'discover' && { providers }) }
    },
    onAgentEvent: () => () => {},
  } satisfies Partial<DesktopBridge> as unknown as DesktopBridge
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  globalThis.quobrixDesktop = undefined
})

async function renderComposer(): Promise<void> {
  const { default: RequestComposer } = await import('./composer/request-composer')
  root.render(<RequestComposer onUseQuickTools={() => {}} />)
}

test('a request reaches the agent with its settings, in a project of the wanted frame', async () => {
  await renderComposer()
  const notice = page.getByTestId('no-agent')
  await expect.element(notice).toHaveTextContent(/^Downloading a library\.The quick tools/)
  await expect.element(notice).not.toBeInTheDocument()
  const prompt = page.getByRole('textbox', { name: 'Your request' })
  await prompt.click()
  await userEvent.keyboard('{Tab}')
  await expect.element(prompt).toHaveValue('Cut my interview down to two minutes')
  await prompt.fill('Show the harbour.')

  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name: 'Length' }).click()
  await page.getByRole('menuitemradio', { name: 'About 1:00' }).click()
  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name: 'Frame' }).click()
  await page.getByRole('menuitemradio', { name: '9:16' }).click()
  await page.getByRole('button', { name: 'Remove Length' }).click()
  await page.getByRole('button', { name: 'Show what is sent' }).click()
  const sent = 'Show the harbour.\n\n@frame: 1080 × 1920 [vertical]'
  expect(page.getByTestId('sends-preview-text').element().textContent).toBe(sent)

  await prompt.click()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(asked.map(({ op }) => op)).toContain('start'))
  const start = asked.find((request) => request.op === 'start')!
  expect(start.request).toMatchObject({ prompt: sent, providerId: 'codex' })

  const project = useProjectList.getState().projects.find(({ id }) => id === start.request.scope.projectId)!
  expect(project).toMatchObject({ name: 'Show the harbour.', metadata: { width: 1080, height: 1920 } })
  expect(await readCreationRecord(project.id)).toMatchObject({
    request: { prompt: sent, quickstart: 'custom' },
  })
})

test('a folder without media is refused where it is chosen', async () => {
  const host = new MemoryHost()
  host.account = { ...host.account, ...currentAccount() }
  globalThis.quobrixDesktop!.storage = async (request) =>
    request.op === 'pick' ? [host.root] : host.storage(request)
  await renderComposer()
  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name: 'Add a folder' }).click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('No supported media was found in this folder.')
  await page.getByRole('textbox', { name: 'Your request' }).fill('Make a teaser of our trip')
  await page.getByRole('button', { name: 'Send' }).click()
  await vi.waitFor(() => expect(asked.map(({ op }) => op)).toContain('start'))
})

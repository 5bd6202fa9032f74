import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { StandInHost } from '@/conversation/session/agent-host-fixture'
import { startTranslation } from '@/locales/runtime'
import { currentAccount } from '@/storage/session'
import { MemoryHost } from '@/storage/workspace/memory-host-fixture'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { readCreationRecord } from '@/storage/workspace/project-files'
import { useProjectList } from '@/storage/workspace/project-list'
import '@/ui/kit/theme.css'

let agents: StandInHost
let root: Root

beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await openTestWorkspace()
  agents = new StandInHost()
  globalThis.quobrixDesktop = agents.bridge
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  globalThis.quobrixDesktop = undefined
})

/**
 * The import runs after `beforeEach` has set the language, the workspace and the desktop bridge,
 * so the composer finds them in place.
 */
async function renderComposer(): Promise<void> {
  const { default: RequestComposer } = await import('./composer/request-composer')
  root.render(<RequestComposer onUseQuickTools={() => {}} />)
}

test('a request reaches the agent with its settings, in a project of the wanted frame', async () => {
  const detail = { message: 'Downloading a library.' }
  const installing = { ...readyAgent(), status: 'unavailable', detail, installing: true } as const
  // Overrides the host's answer to `discover`, so that the composer starts with no usable agent.
  agents.answers.discover = { ok: true, providers: [installing] }
  await renderComposer()
  const notice = page.getByTestId('no-agent')
  await expect.element(notice).toHaveTextContent(/^Downloading a library\.The quick tools/)
  // Without the override the host gives its usual answer. Nothing is clicked in between, so the
  // notice has to go by itself.
  delete agents.answers.discover
  await expect.element(notice).not.toBeInTheDocument()
  const prompt = page.getByRole('textbox', { name: 'Your request' })
  await prompt.click()
  // Tab in the empty prompt takes over the suggested text; `fill` then replaces it with the
  // request that the rest of the test expects.
  await userEvent.keyboard('{Tab}')
  await expect.element(prompt).toHaveValue('Cut my interview down to two minutes')
  await prompt.fill('Show the harbour.')

  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name: 'Length' }).click()
  await page.getByRole('menuitemradio', { name: 'About 1:00' }).click()
  await page.getByRole('button', { name: 'Add a setting' }).click()
  await page.getByRole('menuitem', { name: 'Frame' }).click()
  await page.getByRole('menuitemradio', { name: '9:16' }).click()
  // Length is set and then removed to show that a removed setting leaves no line in what is sent;
  // only the frame remains, with 9:16 written as 1080 × 1920.
  await page.getByRole('button', { name: 'Remove Length' }).click()
  await page.getByRole('button', { name: 'Show what is sent' }).click()
  const sent = 'Show the harbour.\n\n@frame: 1080 × 1920 [vertical]'
  expect(page.getByTestId('sends-preview-text').element().textContent).toBe(sent)

  await prompt.click()
  await userEvent.keyboard('{Enter}')
  // Resolves with the request that the host was given, whose prompt must equal the preview word
  // for word.
  const request = await agents.started()
  expect(request).toMatchObject({ prompt: sent, providerId: 'codex' })

  // Looked up by the project id in the request's scope, which ties the agent's run to the project
  // that was created.
  const project = useProjectList.getState().projects.find(({ id }) => id === request.scope.projectId)!
  expect(project).toMatchObject({ name: 'Show the harbour.', metadata: { width: 1080, height: 1920 } })
  expect(await readCreationRecord(project.id)).toMatchObject({
    request: { prompt: sent, quickstart: 'custom' },
  })
})

test('a folder without media is refused where it is chosen', async () => {
  const host = new MemoryHost()
  // The current account is spread last, so its fields win over those of the memory host.
  host.account = { ...host.account, ...currentAccount() }
  // Only the folder dialog is answered here, with the host's root as the picked folder; other
  // storage requests go on to the memory host.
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
  // There is no assertion on the request; the test passes once the agent has been started despite
  // the refusal.
  await agents.started()
})

/*
 * Drives the account page, the avatar and the problem report through the DOM, the way a person
 * would. Each test renders into a fresh root and may put a partial desktop bridge on the global
 * object. The helpers at the end wait and retry, because what was rendered or clicked may show
 * only later. Buttons and elements are looked for in the whole document, texts only inside the
 * host.
 */
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import type { ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StudioSettingsStore } from '@/base/settings'
import type { ConversationEntry } from '@/conversation/records'
import { startTranslation } from '@/locales/runtime'
import { Dialog } from '@/ui/kit/dialog'
import { ProblemReportDialog } from '../start/problem-report-dialog'
import { AccountAvatar } from './account-avatar'
import { AccountPage } from './account-page'

let host: HTMLElement
let root: Root

beforeEach(async () => {
  // Has to be set before the translation starts, since the tests look for English texts.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
})

afterEach(() => {
  // Unmounts while the host is still in the page, so that effects clean up before the bridge and
  // the mocks are taken away.
  root.unmount()
  host.remove()
  globalThis.quobrixDesktop = undefined
  vi.restoreAllMocks()
})

test('full access is on only after a second word', async () => {
  offerBridge({ agents: vi.fn() })
  show(<AccountPage tab="agents" onTabChange={() => {}} />)
  // Reads the store anew at each call; a value taken once would go stale after the first click.
  const isOn = () => StudioSettingsStore.getState().keepFullAccess
  const toggle = await find<HTMLButtonElement>('[role="switch"]')

  toggle.click()
  await press('Cancel')
  // After Cancel neither the stored setting nor the switch may have moved.
  expect([isOn(), toggle.ariaChecked]).toEqual([false, 'false'])
  toggle.click()
  await press('Turn on Full access')
  await vi.waitFor(() => expect([isOn(), toggle.ariaChecked]).toEqual([true, 'true']))
  // Turning it off asks nothing, so the store is checked at once, without a wait.
  toggle.click()
  expect(isOn()).toBe(false)
})

test('the app is updated from the settings', async () => {
  // Replaced by the listener that the app passes to onState; from then on the test can push update
  // states as the desktop would.
  let report = (_: UpdateState) => {}
  const send = vi.fn(async ({ op }: { op: string }): Promise<UpdateState> => {
    // The answer to an install never comes, which leaves the button waiting long enough to be
    // checked. Any other operation answers idle.
    return op === 'install' ? new Promise(() => {}) : { status: 'idle', automatic: false }
  })
  const onState = (listener: typeof report) => {
    report = listener
    return () => {}
  }
  offerBridge({ updates: { send, onState } })
  show(<AccountPage tab="general" onTabChange={() => {}} />)
  await sees('Automatic updates are off.')
  await press('Check for updates')
  expect(send).toHaveBeenLastCalledWith({ op: 'check' })

  report({ status: 'downloading' })
  await sees('You can keep working')
  expect((await button('Downloading')).disabled).toBe(true)
  report({ status: 'ready', version: '2.1' })
  await sees('Version 2.1 is downloaded')
  await press('Restart to update')
  expect((await button('Saving and restarting')).disabled).toBe(true)
  expect(send).toHaveBeenLastCalledWith({ op: 'install' })
})

test('initials stand in for a picture that does not load, until there is another one', async () => {
  // Both calls render into the same root, so the avatar keeps its state and only the picture
  // changes.
  const showPicture = (image: string) => show(<AccountAvatar name="Ada King Lovelace" image={image} />)
  showPicture('/missing.png')
  // The first and the last of the three names give the initials.
  await sees('AL')
  // A data URL is absolute, so `src` gives back the very same string; a relative path would come
  // back resolved against the page.
  const picture = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  showPicture(picture)
  expect((await find<HTMLImageElement>('img')).src).toBe(picture)
})

test('a report holds what was written only when the person says so, and never a path', async () => {
  // Makes a new Response for each call, as a body can be read only once.
  const serve = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response('{}'))
  const entries: ConversationEntry[] = [
    { id: '1', kind: 'message', role: 'user', text: 'Import /home/ada/wedding.mp4' },
    {
      id: '2',
      kind: 'history',
      title: 'Import',
      tool: 'import',
      status: 'failed',
      summary: 'No wedding.mp4',
      changedItemIds: [],
    },
  ]
  const onClose = vi.fn()
  show(
    <Dialog open>
      <ProblemReportDialog runId="run" providerId="codex" readEntries={() => entries} onClose={onClose} />
    </Dialog>,
  )
  // Looks at the latest request, so after the second report it answers with that one.
  const sent = () => JSON.parse(String(serve.mock.lastCall?.[1]?.body)).steps
  await press('Send report')
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  // Text, title and summary are left out, because both entries name the file there.
  const facts = [
    { kind: 'message', role: 'user' },
    { kind: 'history', tool: 'import', status: 'failed' },
  ]
  expect(sent()).toEqual(facts)

  const choice = await find('[role="checkbox"]')
  choice.click()
  await vi.waitFor(() => expect(choice.ariaChecked).toBe('true'))
  await press('Send report')
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledTimes(2))
  // With the box ticked the text goes along, but the path in it is replaced.
  expect(sent()[0]).toEqual({ ...facts[0], text: 'Import <path>' })
})

function show(content: ReactNode): void {
  root.render(content)
}

function offerBridge(members: Partial<DesktopBridge>): void {
  globalThis.quobrixDesktop = members as DesktopBridge
}

/**
 * The thrown error is what makes waitFor try again; the last one is reported when time runs out.
 */
function find<T extends HTMLElement>(selector: string): Promise<T> {
  return vi.waitFor(() => {
    const element = document.querySelector<T>(selector)
    if (!element) throw new Error(`Nothing matches ${selector}`)
    return element
  })
}

/**
 * The name must be the whole text of the button, not a part of it.
 */
function button(name: string): Promise<HTMLButtonElement> {
  return vi.waitFor(() => {
    const found = [...document.querySelectorAll('button')].find((one) => one.textContent === name)
    if (!found) throw new Error(`No button "${name}"`)
    return found
  })
}

async function press(name: string): Promise<void> {
  const found = await button(name)
  found.click()
}

/**
 * A part of the text is enough here, unlike for buttons.
 */
async function sees(text: string): Promise<void> {
  await vi.waitFor(() => expect(host.textContent).toContain(text))
}

/*
 * Opens the real project menu, first without a desktop bridge and then with a faked one, and
 * compares the rows by their English labels. The bridge is put in place between two openings,
 * which works because the desktop rows look for it when they render. Rendering and opening are not
 * wrapped in `act`, so the helpers wait for the page to catch up.
 */
import type { AppMenuState } from '@quobrix/desktop-bridge/app-menu'
import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { DesktopUpdateStore } from '../start/desktop-updates'
import { ProjectMenu } from './project-menu'
import { updaterMenuItems } from './updater-menu-items'

const host = document.createElement('div')
const root = createRoot(host)

// Language and texts have to be there before rendering, since rows are found by their labels.
beforeEach(async () => {
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  document.body.append(host)
  root.render(<ProjectMenu onExport={() => {}} onShowShortcuts={() => {}} />)
})

afterEach(() => {
  globalThis.quobrixDesktop = undefined
})

test('the desktop window has here what others have in the menu of the system', async () => {
  expect(await openMenu()).not.toContain('About Quobrix Studio')
  rows()[0]!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

  let hasCommandLine = false
  // Remembers the installation, so that the next question about the state gets a different answer.
  const appMenu = vi.fn(async (command: string): Promise<AppMenuState> => {
    if (command === 'install-command-line') hasCommandLine = true
    return { hasCommandLine }
  })
  globalThis.quobrixDesktop = { appMenu } as unknown as DesktopBridge
  const label = (state: UpdateState) => updaterMenuItems(state).map((item) => item.label)
  expect(label({ status: 'unavailable' })).toEqual([])
  expect(label({ status: 'needs-move' })).toEqual(['Move to Applications folder…'])
  expect(label({ status: 'ready' })).toEqual(['Restart to update'])
  expect(label({ status: 'error' })).toEqual(['Check for updates…'])
  DesktopUpdateStore.setState({ state: { status: 'ready', version: '2.1' } })
  expect((await openMenu()).slice(-4)).toEqual([
    'About Quobrix Studio',
    'Restart to update to 2.1',
    'Install the quobrix command…',
    'Show agent logs',
  ])
  row('Install the quobrix command…').click()
  expect(appMenu).toHaveBeenLastCalledWith('install-command-line')
  // The command's own answer does not change the row; the menu has to be opened again to ask for
  // the state. Until that arrives the row still reads as before, hence the wait.
  await openMenu()
  await vi.waitFor(() => row('Uninstall the quobrix command'))
})

async function openMenu(): Promise<string[]> {
  // A menu that is still closing would otherwise pass for the new one, and its old rows would be
  // returned.
  await vi.waitFor(() => expect(document.querySelector('[role="menuitem"]')).toBeNull())
  await vi.waitFor(() => expect(host.querySelector('button')).not.toBeNull())
  // The button opens its menu on `pointerdown`, so a mere `click()` would not do.
  host.querySelector('button')!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0 }))
  return vi.waitFor(() => {
    const labels = rows().map((item) => item.textContent ?? '')
    // Throwing makes `vi.waitFor` try again until there are rows.
    if (labels.length === 0) throw new Error('The menu is closed')
    return labels
  })
}

function rows(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]
}

function row(label: string): HTMLElement {
  const found = rows().find(({ textContent }) => textContent === label)
  if (!found) throw new Error(`No row "${label}"`)
  return found
}

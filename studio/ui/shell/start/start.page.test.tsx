/*
 * Checks in a real browser how the start shell guards the page and shows its notices: blocked zoom
 * and file drops, dialogs out of reach behind a hidden app, where toasts lie, and the offer of a
 * new build. Each test gets a fresh `#root` element and mounts what it needs there. The tests
 * share one document, its address and the state of the imported modules, so each ends its own
 * guards and unmounts its own root. What appears late is awaited with `vi.waitFor`.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { notices } from '@/base/notices'
import { startTranslation } from '@/locales/runtime'
import { Dialog, DialogContent, DialogHeading } from '@/ui/kit/dialog'
import '@/ui/kit/theme.css'
import { blockBrowserZoom } from './block-zoom'
import { blockFileDrops } from './file-drops'
import { useHiddenPortals } from './hide-app'
import { presentNoticeAsToast } from './notice-toasts'
import Toaster from './toaster'
import { checkForAppUpdate } from './update-notice'

let host: HTMLElement

beforeEach(async () => {
  // Stored before the translation starts, because the tests below look for buttons by their
  // English words.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  host = document.body.appendChild(document.createElement('div'))
  host.id = 'root'
})

afterEach(() => {
  vi.restoreAllMocks()
  host.remove()
})

test('the browser does not zoom, but keeps its other keys', () => {
  const end = blockBrowserZoom()
  // `dispatchEvent` returns false once a listener has called `preventDefault` on a cancelable
  // event, so the negation reads as "the page stopped the browser".
  const isCancelled = (event: Event) => !document.body.dispatchEvent(event)
  const key = (init: KeyboardEventInit) =>
    isCancelled(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }))
  expect(key({ key: '+', ctrlKey: true })).toBe(true)
  expect(key({ key: '0', metaKey: true })).toBe(true)
  // Ctrl+S and a plain plus must pass: only a zoom key together with Ctrl or Meta is held back.
  expect(key({ key: 's', ctrlKey: true })).toBe(false)
  expect(key({ key: '+' })).toBe(false)
  expect(isCancelled(new WheelEvent('wheel', { bubbles: true, cancelable: true, metaKey: true }))).toBe(true)
  // After the guard has ended, the same Ctrl and plus must reach the browser again, which shows
  // that its listener is gone.
  end()
  expect(key({ key: '+', ctrlKey: true })).toBe(false)
})

test('a file that nobody takes does not open in place of the page', () => {
  const end = blockFileDrops()
  const isCancelled = (type: string, target: Element, kind: string) => {
    const event = new DragEvent(type, { bubbles: true, cancelable: true })
    Object.defineProperty(event, 'dataTransfer', { value: { types: [kind], dropEffect: 'copy' } })
    return !target.dispatchEvent(event)
  }
  // A file input takes dropped files by itself, so the guard has to leave events on it alone.
  const chooser = host.appendChild(Object.assign(document.createElement('input'), { type: 'file' }))
  for (const type of ['dragover', 'drop']) {
    expect(isCancelled(type, host, 'Files')).toBe(true)
    expect(isCancelled(type, host, 'text/plain')).toBe(false)
    expect(isCancelled(type, chooser, 'Files')).toBe(false)
  }
  end()
  expect(isCancelled('drop', host, 'Files')).toBe(false)
})

test('a dialog that opens while the app is hidden is out of reach until the app is back', async () => {
  const root = createRoot(host)
  const [open, locked] = [document.createElement('div'), document.createElement('div')]
  // Inert before the app is hidden, so it must still be inert afterwards: coming back may undo
  // only what hiding has done.
  locked.inert = true
  root.render(<HiddenApp isHidden />)
  // The elements are added only once the body carries the mark, so that they count as opened while
  // the app is hidden.
  await vi.waitFor(() => expect(document.body.dataset.appHidden).toBe(''))
  document.body.append(open, locked)
  await vi.waitFor(() => expect(open.inert).toBe(true))
  expect(getComputedStyle(open).visibility).toBe('hidden')
  root.render(<HiddenApp isHidden={false} />)
  await vi.waitFor(() => expect(open.inert).toBe(false))
  expect(locked.inert).toBe(true)
  root.unmount()
  open.remove()
  locked.remove()
})

test('a notice leaves the title and the close button of a wide dialog free', async () => {
  // A dialog 820 pixels wide leaves 204 of the 1024 beside it, so a notice at the top centre would
  // cover its heading. The toaster moves to the bottom left while a dialog is open.
  await page.viewport(1024, 640)
  const root = createRoot(host)
  root.render(
    <>
      <Toaster />
      <Dialog open>
        <DialogContent style={{ width: 820, height: 480 }}>
          <DialogHeading title="Blueprints" />
        </DialogContent>
      </Dialog>
    </>,
  )
  await presentNoticeAsToast({
    id: 'saved',
    kind: 'info',
    title: 'The project was saved under another name.',
  })
  const place = (selector: string) => document.querySelector(selector)!.getBoundingClientRect()
  await vi.waitFor(() => expect(place('[data-sonner-toast]').width).toBeGreaterThan(0))
  // Asked repeatedly, since the toast may still be on its way to its place when it first has a
  // width.
  await vi.waitFor(() =>
    expect(place('[data-sonner-toast]').top).toBeGreaterThan(place('[data-slot="dialog-header"]').bottom),
  )
  root.unmount()
})

test('a notice that names thousands of files keeps its button within reach', async () => {
  const root = createRoot(host)
  root.render(<Toaster />)
  await presentNoticeAsToast({
    id: 'missing',
    kind: 'warning',
    title: '5000 files cannot be found',
    description: Array.from({ length: 5000 }, (_, at) => `C${at}.mp4`).join(', '),
    action: { label: 'Locate…', onClick() {} },
  })
  await vi.waitFor(() =>
    expect(document.querySelector('[data-sonner-toast][data-mounted=true]')).not.toBeNull(),
  )
  const toast = document.querySelector('[data-sonner-toast]')!
  // The toast slides in, so its button is measured only after the animations have finished;
  // earlier numbers would belong to a place on the way.
  await Promise.all(toast.getAnimations().map(({ finished }) => finished))
  const { top, bottom } = toast.querySelector('[data-action]')!.getBoundingClientRect()
  expect(top).toBeGreaterThan(0)
  expect(bottom).toBeLessThan(innerHeight)
  root.unmount()
})

test('a new build is offered until its work is saved or the person declines', async () => {
  const root = createRoot(host)
  root.render(<Toaster />)
  // The mocked page reads this at each request, so a new value here acts as a new release. Each
  // request also gets its own `Response`, because a body can be read only once.
  let build = 'second'
  const fetchPage = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => new Response(`<script type="module" src="/assets/${build}.js"></script>`))
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)

  // The first call fetches; the second and third find it busy and only ask for another look. Three
  // calls therefore make two requests, and the first promise settles after both.
  await Promise.all([checkForAppUpdate(), checkForAppUpdate(), checkForAppUpdate()])
  expect(fetchPage).toHaveBeenCalledTimes(2)
  await vi.waitFor(() => expect(button('Save and reload')).toBeDefined())

  const failed = vi.spyOn(notices, 'error').mockReturnValue()
  const path = location.href
  // The address names a project that was never opened, so the save before the reload fails. The
  // page must then stay, and the offer with it.
  history.replaceState(null, '', '/editor/never-opened')
  button('Save and reload')!.click()
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith('The project could not be saved'))
  history.replaceState(null, '', path)
  expect(button('Save and reload')).toBeDefined()

  // Closing the toast marks `/assets/second.js` as answered, so the next check stays silent. The
  // third build has another script name and is offered again.
  document.querySelector<HTMLElement>('[data-close-button]')!.click()
  await vi.waitFor(() => expect(button('Save and reload')).toBeUndefined())
  await checkForAppUpdate()
  expect(button('Save and reload')).toBeUndefined()
  build = 'third'
  await checkForAppUpdate()
  await vi.waitFor(() => expect(button('Save and reload')).toBeDefined())
  root.unmount()
})

/**
 * Gives the hook a component to live in, so a test can hide and show the app by rendering it with
 * another `isHidden`.
 */
function HiddenApp({ isHidden }: { isHidden: boolean }) {
  useHiddenPortals(isHidden)
  return null
}

/*
 * Drives the gate through one long session with a fake sign-in query: signed out, signed in,
 * offline, expired and finally leaving. The steps build on each other, because the typed value
 * must survive each hiding in between.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'
import { startTranslation } from '@/locales/runtime'
import { registerSessionSaver, requestSessionSwitch } from '@/storage/session-switch'
import { SessionGate } from './session-gate'
import { type SessionQuery, signInClient } from './sign-in-client'

const refetch = vi.fn(async () => {})
const SIGNED_IN: SessionQuery = {
  data: { user: { id: 'me', name: 'Me', onboardedAt: 1 }, session: { expiresAt: Date.now() + 3_600_000 } },
  isPending: false,
  error: null,
  refetch,
}
/**
 * Stands in for the answer of the sign-in service. Each `setState` redraws the gate, since the
 * mocked `useSession` reads this store through a hook.
 */
const QueryStore = createStore<SessionQuery>(() => ({ ...SIGNED_IN, data: null, isPending: true }))

let host: HTMLElement
let root: Root

beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  vi.spyOn(signInClient, 'useSession').mockImplementation(() => useStore(QueryStore, (query) => query))
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  host = document.body.appendChild(document.createElement('div'))
  host.id = 'root'
  root = createRoot(host)
})

// Unmounting comes first, so the effects of the gate are cleaned up while its element still
// exists.
afterEach(() => {
  root.unmount()
  host.remove()
  vi.restoreAllMocks()
})

test('the app shows to a signed-in person, stays mounted while hidden, and is left in order', async () => {
  const seen = (text: string) => vi.waitFor(() => expect(host.textContent).toContain(text))
  const app = () => host.querySelector<HTMLInputElement>('input[name="work"]')
  root.render(
    <SessionGate>
      <input name="work" />
    </SessionGate>,
  )
  QueryStore.setState({ data: null, isPending: false })
  await seen('Google')
  expect(app()).toBeNull()

  QueryStore.setState(SIGNED_IN)
  await vi.waitFor(() => expect(app()?.checkVisibility()).toBe(true))
  // Written straight into the element, so it would be gone if the gate ever mounted a new input.
  app()!.value = 'unsaved'

  // Only the error is set; the data stays, as for a known person whose connection drops.
  QueryStore.setState({ error: new Error('no network') })
  await seen('Quobrix can’t be reached')
  expect(app()?.checkVisibility()).toBe(false)
  // Being invisible isn't enough: the hidden app must not take focus or input either.
  expect(app()?.closest('[inert]')).not.toBeNull()
  buttonNamed('Try again').click()
  expect(refetch).toHaveBeenCalledOnce()
  QueryStore.setState({ error: null })
  await vi.waitFor(() => expect(app()?.checkVisibility()).toBe(true))

  // Runs out after 200 ms. The mocked `refetch` brings no new session, so the screen stays until
  // the test supplies one.
  const session = { expiresAt: Date.now() + 200 }
  QueryStore.setState({ data: { ...SIGNED_IN.data!, session } })
  await seen('Quobrix can’t be reached')
  // A later `expiresAt` alone ends the expired state.
  QueryStore.setState(SIGNED_IN)
  await vi.waitFor(() => expect(app()?.checkVisibility()).toBe(true))
  expect(app()?.value).toBe('unsaved')

  // With the saver failing, the switch stops and asks; `complete` runs only after the person gives
  // up the unsaved work.
  registerSessionSaver({ flush: () => Promise.reject(new Error('disk full')) })
  const complete = vi.fn()
  await requestSessionSwitch({ reason: 'sign-out', complete })
  await seen('Before you leave')
  expect(host.querySelector('[role="alert"]')?.textContent).toContain('could not be saved')
  expect(app()?.checkVisibility()).toBe(false)
  buttonNamed('Leave without saving').click()
  await vi.waitFor(() => expect(complete).toHaveBeenCalledOnce())
})

function buttonNamed(name: string): HTMLButtonElement {
  return [...host.querySelectorAll('button')].find(({ textContent }) => textContent === name)!
}

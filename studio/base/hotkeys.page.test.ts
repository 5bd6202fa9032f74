/*
 * Presses real keys in a browser page and counts which bound commands run. The page is built anew
 * for each test with a field, a button and a modal dialog, because where the focus is decides who
 * gets a key. Bindings and key overrides outlast a test unless undone, so both are cleared after
 * each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { bindHotkey } from './hotkeys'
import { StudioSettingsStore } from './settings'

const releases: (() => void)[] = []
const bind: typeof bindHotkey = (...args) => {
  const release = bindHotkey(...args)
  releases.push(release)
  return release
}

beforeEach(() => {
  document.body.innerHTML = '<input><button>Play</button><div aria-modal="true"><button>OK</button></div>'
})
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so the next test starts with none.
  for (const release of releases.splice(0)) release()
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', {})
})

test('a press runs the command bound last, by the key that the person chose', async () => {
  const below = vi.fn()
  const above = vi.fn()
  bind('DELETE', below)
  const release = bind('DELETE', above)
  await userEvent.keyboard('{Backspace}')
  // From here on the lower binding is the top one. The next Backspace still reaches nobody, as the
  // override has moved the command to `mod+x`.
  release()
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', { DELETE: 'mod+x' })
  await userEvent.keyboard('{Backspace}')
  await userEvent.keyboard('{Control>}x{/Control}')
  expect([above.mock.calls.length, below.mock.calls.length]).toEqual([1, 1])
})

test('typing and modal dialogs keep their keys, except from commands that work everywhere', async () => {
  const play = vi.fn()
  const save = vi.fn()
  bind('PLAY_PAUSE', play)
  bind('SAVE', save, { inFormFields: true })
  for (const place of document.querySelectorAll<HTMLElement>('input, [aria-modal] button')) {
    place.focus()
    await userEvent.keyboard(' ')
    await userEvent.keyboard('{Control>}s{/Control}')
  }
  expect(play).not.toHaveBeenCalled()
  expect(save).toHaveBeenCalledTimes(2)
})

test('a list that has just been chosen from keeps its keys, but leaves undo to the editor', async () => {
  const [play, undo] = [vi.fn(), vi.fn()]
  bind('PLAY_PAUSE', play)
  bind('UNDO', undo)
  const list = document.querySelector('button')!
  list.setAttribute('role', 'combobox')
  list.focus()
  // The leading space stays with the list; only Control with z gets through.
  await userEvent.keyboard(' {Control>}z{/Control}')
  expect([play.mock.calls.length, undo.mock.calls.length]).toEqual([0, 1])
})

test('space presses a button that the keyboard reached, and plays after one was clicked', async () => {
  const play = vi.fn()
  const press = vi.fn()
  const button = document.querySelector('button')!
  button.addEventListener('click', press)
  bind('PLAY_PAUSE', play)
  await userEvent.click(button)
  await userEvent.keyboard(' ')
  // The one press is the click itself; the space went to playback.
  expect([play.mock.calls.length, press.mock.calls.length]).toEqual([1, 1])
  button.blur()
  document.querySelector('input')!.focus()
  // Tab goes from the field to the button after it, so the space now clicks it a second time.
  await userEvent.keyboard('{Tab} ')
  expect([play.mock.calls.length, press.mock.calls.length]).toEqual([1, 2])
})

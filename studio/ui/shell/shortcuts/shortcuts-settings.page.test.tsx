/*
 * Drives the whole shortcuts dialog in a real browser page with English texts. Each test starts
 * from a freshly rendered dialog without overrides, and checks both what is on screen and what the
 * settings then hold. The settings store and the mock for closing are shared between tests, so
 * they are reset around each one.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { hotkeyBinding } from '@/base/hotkeys'
import { StudioSettingsStore } from '@/base/settings'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { ShortcutsDialog } from '../editor/shortcuts-dialog'

let root: Root
const setOpen = vi.fn()

beforeEach(async () => {
  // Set before translation starts, because the tests find buttons by their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  // The store outlives a test, so keys bound by the one before would otherwise still be there.
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', {})
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<ShortcutsDialog open onOpenChange={setOpen} />)
  // Waits for the first render, so that no test acts on an empty page.
  await expect.element(page.getByRole('dialog', { name: 'Keyboard shortcuts' })).toBeVisible()
})

afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
  setOpen.mockReset()
})

// The press lands in the corner of the page, outside the dialog.
test('a press beside the dialog leaves it open, its cross closes it', async () => {
  await userEvent.click(document.body, { position: { x: 4, y: 4 }, force: true })
  expect(setOpen).not.toHaveBeenCalled()
  await page.getByRole('button', { name: 'Close', exact: true }).click()
  expect(setOpen).toHaveBeenCalledExactlyOnceWith(false)
})

test('a key that another command has changes hands only when the person says so', async () => {
  const razor = page.getByRole('button', { name: 'Razor tool: C', exact: true })
  await razor.last().click()
  await userEvent.keyboard('{Escape}')
  // Escape ends the wait for a key without changing the binding, and doesn't reach the dialog,
  // which would have closed.
  expect([hotkeyBinding('RAZOR_TOOL'), setOpen.mock.calls.length]).toEqual(['c', 0])

  await razor.last().click()
  // B is free, so it is bound at once and without a question.
  await userEvent.keyboard('b')
  await expect.element(page.getByRole('button', { name: 'Razor tool: B', exact: true })).toBeVisible()

  await page.getByRole('button', { name: 'Razor tool: B', exact: true }).click()
  await userEvent.keyboard('s')
  await expect.element(page.getByText('S already belongs to “Split under the pointer”.')).toBeVisible()
  // The question alone changes nothing: both commands still have their keys.
  expect([hotkeyBinding('RAZOR_TOOL'), hotkeyBinding('SPLIT_AT_CURSOR')]).toEqual(['b', 's'])
  await page.getByRole('button', { name: 'Replace' }).click()
  // The command that loses its key ends up with none, not with its default.
  expect([hotkeyBinding('RAZOR_TOOL'), hotkeyBinding('SPLIT_AT_CURSOR')]).toEqual(['s', ''])
})

// BLADE_TOOL counts as both imported and remapped, as it ends up on RAZOR_TOOL, while NOTHING is
// ignored.
test('a preset is shown before it is applied, and can be taken back', async () => {
  StudioSettingsStore.getState().setSetting('hotkeyOverrides', { SAVE: 'f2' })
  const preset = {
    schema: 'quobrix-studio-hotkeys',
    version: 3,
    overrides: { BLADE_TOOL: 'b', NOTHING: 'x' },
  }
  choosePreset(JSON.stringify(preset))
  await expect.element(page.getByText('1 mapped to other commands')).toBeVisible()
  // The preview is already on screen here, yet the person's own key is untouched.
  expect(StudioSettingsStore.getState().hotkeyOverrides).toEqual({ SAVE: 'f2' })

  await page.getByRole('button', { name: 'Apply' }).click()
  // SAVE is gone because an import replaces the overrides as a whole.
  expect(StudioSettingsStore.getState().hotkeyOverrides).toEqual({ RAZOR_TOOL: 'b' })
  const report = '1 command imported - 1 mapped to other commands - 1 ignored - Version 3'
  await expect.element(page.getByText(report)).toBeVisible()
  await page.getByRole('button', { name: 'Undo', exact: true }).click()
  expect(StudioSettingsStore.getState().hotkeyOverrides).toEqual({ SAVE: 'f2' })
})

test('the drawn keyboard finds the command of a key', async () => {
  await page.getByRole('button', { name: 'K: Stop the shuttle' }).click()
  // The choice shows only after React has rendered again, hence the waiting.
  await vi.waitFor(() => expect(chosenCommand()).toBe('SHUTTLE_STOP'))
  // The modifier is drawn on both sides of the space bar, so the first is taken. Once it is
  // pressed, the same K stands for another command.
  await page.getByRole('button', { name: 'Ctrl', exact: true }).first().click()
  await page.getByRole('button', { name: 'K: Split at the playhead' }).click()
  await vi.waitFor(() => expect(chosenCommand()).toBe('SPLIT_AT_PLAYHEAD'))
})

function chosenCommand(): string | undefined {
  return document.querySelector<HTMLElement>('[data-command][data-chosen]')?.dataset.command
}

/**
 * Stands in for the file picker, which a page can't operate. The field accepts only a FileList,
 * and DataTransfer is a way to make one.
 */
function choosePreset(text: string): void {
  const files = new DataTransfer()
  files.items.add(new File([text], 'keys.json', { type: 'application/json' }))
  const field = document.querySelector<HTMLInputElement>('input[type=file]')!
  field.files = files.files
  // Setting files by script fires no event, and React hears this one only if it bubbles up to its
  // root.
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

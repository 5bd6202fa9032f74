/*
 * Checks in a browser that inspector fields keep what was entered. Each case takes one field of a
 * selected rectangle and combines the ways of entering a value with the ways of leaving the field,
 * then tests that Escape discards typing. The values change from step to step, so a leftover of
 * the previous step cannot pass for the new one.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Locator, page, userEvent } from 'vitest/browser'
import { createShapeItem } from '@/document/core/new-items'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { openInspector } from './inspector-fixture'

const PLACE = { trackId: 'V1', from: 0, durationInFrames: 100, canvasWidth: 1920, canvasHeight: 1080 }

let close: () => void
let clipboard: HTMLInputElement

beforeEach(async () => {
  // Set before the inspector opens, because the fields are found by their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  close = await openInspector()
  clipboard = document.body.appendChild(document.createElement('input'))
  const shape = createShapeItem({ ...PLACE, shapeType: 'rectangle' })
  fillTimeline({ items: [{ ...shape, strokeWidth: 4, strokeColor: '#ff0000' }] })
  SelectionStore.getState().selectItems([shape.id])
})
afterEach(() => close())

const ENTER = {
  type: (text: string) => userEvent.keyboard(text),
  // Copying has to happen while the helper input holds the selection; only then is the field
  // clicked, so that the paste lands there.
  async paste(text: string, field: Locator) {
    clipboard.value = text
    clipboard.select()
    await userEvent.copy()
    await userEvent.click(field)
    await userEvent.paste()
  },
  step: () => userEvent.keyboard('{ArrowUp}'),
}
const LEAVE = {
  Enter: () => userEvent.keyboard('{Enter}'),
  Tab: () => userEvent.keyboard('{Tab}'),
  'a click elsewhere': () => userEvent.click(page.getByRole('heading', { level: 2 })),
}

test.each([
  ['a keyed number', 'spinbutton', 'Rotation', ['21', '22', '23']],
  ['one of a pair', 'spinbutton', 'Position X', ['31', '32', '33']],
  ['the number of a slider', 'spinbutton', 'Opacity', ['41', '42', '43']],
  ['a number without keys', 'spinbutton', 'Width', ['51', '52', '53']],
  ['a colour', 'textbox', 'Color', ['112233', '223344', '334455']],
] as const)(
  '%s stays as it was entered, however one leaves it; Escape brings the last one back',
  async (_, role, name, texts) => {
    const field = page.getByRole(role, { name, exact: true }).first()
    const shown = () => (field.element() as HTMLInputElement).value
    await expect.element(field).toBeVisible()
    for (const [at, leave] of Object.values(LEAVE).entries()) {
      for (const [how, enter] of Object.entries(ENTER)) {
        // Arrow steps are for number fields only.
        if (how === 'step' && role === 'textbox') continue
        // In the first round typing uses the second text and pasting the first; in the last round
        // typing uses the first and pasting the third. Neighbouring entries therefore always
        // differ.
        const text = how === 'paste' ? texts[at]! : texts[(at + 1) % 3]!
        await userEvent.click(field)
        await enter(text, field)
        // The result of a step is not known beforehand, so it is read from the field before
        // leaving.
        const entered = how === 'step' ? shown() : text
        await leave()
        // The word boundary lets a unit follow but no further digit: `21` matches `21°` and not
        // `210`. Polling allows for a value that settles after the field is left.
        await expect.poll(shown).toMatch(new RegExp(`^${entered}\\b`, 'i'))
      }
    }
    // For the colour the kept value is `334455`, while `223344` is typed and dropped, so an Escape
    // that committed would be noticed.
    const kept = shown()
    await userEvent.click(field)
    await userEvent.keyboard(`${texts[1]}{Escape}`)
    await expect.poll(shown).toBe(kept)
  },
)

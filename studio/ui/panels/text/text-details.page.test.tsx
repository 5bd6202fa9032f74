/*
 * Drives the clip inspector in a real browser with clicks and key presses, then checks what
 * arrived in the stored item. Before each test the timeline is filled anew with one text clip, the
 * clip is selected and the inspector is mounted; afterwards it is taken down again. The controls
 * are found by their English labels, and the results are read from the stores and not from the
 * screen wherever the document itself matters. Some tests also compare the undo stack with a fixed
 * number, which holds only if it is empty when the test begins.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { TextItem } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { ClipInspector } from '../inspector/clip-inspector'
import { TextRangeStore } from './text-range'

let root: Root

/**
 * Looks the item up at each call, so that an assertion after an edit sees the item as the store
 * has it then and not an earlier copy.
 */
const title = () => ItemsStore.getState().itemById.get('title') as TextItem
/**
 * The number of undo steps shows that a click or a committed entry makes exactly one, and that a
 * refused entry makes none.
 */
const steps = () => HistoryStore.getState().undoStack.length
/**
 * The match is exact because names are otherwise found as parts of longer ones, and several
 * sections here begin with the word “Text”.
 */
const section = (name: string) => page.getByRole('region', { name, exact: true })
/** Sections stay as the test before has left them. */
async function open(name: string): Promise<void> {
  const head = section(name).getByRole('button', { name, exact: true })
  await expect.element(head).toBeVisible()
  // The header toggles, so clicking it blindly would close a section that is already open.
  if (head.element().getAttribute('aria-expanded') !== 'true') await userEvent.click(head)
}

beforeAll(async () => {
  // The texts have to be there before the first render, since the queries look for translated
  // labels and not for keys.
  await startTranslation()
  await loadEditorTexts()
})
beforeEach(async () => {
  // As high as the host below, so that long sections can be clicked without scrolling.
  await page.viewport(400, 2400)
  const box = { x: 0, y: 0, width: 800, height: 200, rotation: 0, opacity: 1 }
  // The text holds a number with a thousands separator, two decimals and words on both sides,
  // which the counter test takes apart.
  fillTimeline({
    items: [
      makeClip('title', 'V1', 0, 90, {
        type: 'text',
        text: 'Save 1,250.50 today',
        fontFamily: 'Inter',
        fontSize: 60,
        transform: box,
      }),
    ],
  })
  // The marked range lives in a store outside the component, so unmounting alone would let it
  // reach into the next test.
  TextRangeStore.setState({ range: null })
  SelectionStore.getState().selectItems(['title'])
  const host = document.body.appendChild(document.createElement('div'))
  // The narrow width matters to the first test, which measures whether a long label still fits its
  // select.
  Object.assign(host.style, { width: '284px', height: '2400px' })
  root = createRoot(host)
  root.render(<ClipInspector />)
  // React renders after this call has returned, so the tests may only begin once the text field is
  // visible.
  await expect.element(page.getByRole('textbox', { name: 'Text' })).toBeVisible()
})
afterEach(() => {
  // React has to take its own nodes away before the body is emptied; emptying it also removes
  // whatever was added next to the host.
  root.unmount()
  document.body.replaceChildren()
})

test('a long choice can be read without opening it', async () => {
  await open('Text box')
  await userEvent.click(page.getByRole('combobox', { name: 'Writing' }))
  await userEvent.click(page.getByRole('option', { name: 'In columns from the right' }))
  const chosen = page
    .getByRole('combobox', { name: 'Writing' })
    .getByText('In columns from the right')
    .element()
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = chosen.closest(
    '[data-slot="select-value"]',
  )!
  // Content that overflows makes the scroll size larger than the client size, so equal pairs mean
  // that nothing is cut off in either direction.
  expect([scrollWidth, scrollHeight]).toEqual([clientWidth, clientHeight])
})

test('marked letters get a look of their own, and give it up again', async () => {
  await userEvent.click(page.getByRole('textbox', { name: 'Text' }))
  // From the start of the text, four steps to the right with Shift held mark “Save”, and the name
  // of the styling group quotes just these letters.
  await userEvent.keyboard('{Home}{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}')
  const marked = page.getByRole('group', { name: 'Styling “Save”' })
  await userEvent.click(marked.getByRole('button', { name: 'Italic' }))
  // The spans together still make up the whole text, and the rest has no style of its own. The
  // layout `inline` tells them from spans that stand for separate lines.
  expect(title()).toMatchObject({
    spanLayout: 'inline',
    textSpans: [{ text: 'Save', fontStyle: 'italic' }, { text: ' 1,250.50 today' }],
  })
  await userEvent.click(marked.getByRole('button', { name: 'Clear style' }))
  // Clearing takes the spans away altogether and doesn't leave one plain span behind. The two
  // clicks make two undo steps.
  expect([title().textSpans, steps()]).toEqual([undefined, 2])
})

test('the number in the text counts', async () => {
  await open('Counter')
  await userEvent.click(page.getByRole('switch', { name: 'Count' }))
  // “1,250.50” is read as 1250.5 without its comma, and the two digits after the point become
  // `decimals`. The words around it keep their spaces as prefix and suffix.
  expect(title().textCounter).toEqual({ value: 1250.5, decimals: 2, prefix: 'Save ', suffix: ' today' })
  const prefix = page.getByRole('textbox', { name: 'Before' })
  await userEvent.fill(prefix, 'Only')
  await userEvent.keyboard('{Enter}')
  expect(title().textCounter?.prefix).toBe('Only')
  // Enter has committed “Only” but left the focus in the field, so these keys are added to it.
  // Escape then drops what wasn't committed and leaves the field, which is why the stored prefix
  // is still “Only” and the body has the focus.
  await userEvent.keyboard(' now')
  await expect.element(prefix).toHaveValue('Only now')
  await userEvent.keyboard('{Escape}')
  expect([title().textCounter?.prefix, document.activeElement]).toEqual(['Only', document.body])
})

test('other words from a frame on are typed there, and the first ones stay', async () => {
  // The playhead decides from which frame the new words apply, so it has to be moved before the
  // button is clicked.
  PlaybackStore.getState().setCurrentFrame(30)
  await userEvent.click(page.getByRole('button', { name: 'Other words from here on' }))
  await userEvent.fill(page.getByRole('textbox', { name: 'Text' }), 'Sold out')
  await userEvent.keyboard('{Enter}')
  expect(title()).toMatchObject({
    text: 'Save 1,250.50 today',
    textChanges: [{ frame: 30, text: 'Sold out' }],
  })
  // Back at the start the field shows the first words again, and there is no changing to other
  // words there.
  PlaybackStore.getState().setCurrentFrame(0)
  await expect.element(page.getByRole('textbox', { name: 'Text' })).toHaveValue('Save 1,250.50 today')
  await expect.element(page.getByRole('button', { name: 'Other words from here on' })).toBeDisabled()
})

describe('a path', () => {
  test('of one’s own goes on from an arc, and a preset keeps only which way it runs', async () => {
    const shape = page.getByRole('combobox', { name: 'Path' })
    await open('Text on a path')
    await userEvent.click(shape)
    await userEvent.click(page.getByRole('option', { name: 'Custom' }))
    // The text had no path, so the custom one is made from the arc that `pathPatch` falls back to,
    // and it has to arrive with several points.
    expect(title().textPath).toMatchObject({ shape: 'custom' })
    expect(title().textPath!.vertices!.length).toBeGreaterThan(1)
    await userEvent.click(page.getByRole('switch', { name: 'Other direction' }))
    await userEvent.click(shape)
    await userEvent.click(page.getByRole('option', { name: 'Wave' }))
    // The comparison covers the whole path, so vertices left over from the custom one would fail
    // here.
    expect(title().textPath).toEqual({ shape: 'wave', reversed: true })
  })

  test('gives the box back that it narrowed, unless somebody has changed it since', async () => {
    const shape = page.getByRole('combobox', { name: 'Path' })
    const choose = async (name: string) => {
      await userEvent.click(shape)
      await userEvent.click(page.getByRole('option', { name }))
    }
    // Wide enough for the circle to narrow it, which the test needs to see a difference at all.
    const straight = { ...title().transform!, width: 1536, y: 270 }
    updateItem('title', { transform: straight })
    await open('Text on a path')
    // Three bent boxes follow each other. Each has to lead back to the straight box and not to the
    // bent one before it.
    for (const name of ['Circle', 'Custom', 'Circle']) await choose(name)
    expect(title().transform!.width).toBeLessThan(1536)
    await choose('None')
    expect(title().transform).toEqual(straight)
    await choose('Circle')
    // Spreading makes a new transform object for which no straight box is remembered, so “None”
    // has to leave the turned box as it is.
    const turned = { ...title().transform!, rotation: 10 }
    updateItem('title', { transform: turned })
    await choose('None')
    expect(title().transform).toEqual(turned)
  })
})

test('an animator takes properties and selectors, and no script that fails', async () => {
  await userEvent.click(page.getByRole('button', { name: 'Add animator' }))
  await userEvent.click(page.getByRole('combobox', { name: 'Property' }))
  await userEvent.click(page.getByRole('option', { name: 'Blur' }))
  await userEvent.click(page.getByRole('combobox', { name: 'Selector' }))
  await userEvent.click(page.getByRole('option', { name: 'Expression' }))
  const amount = page.getByRole('textbox', { name: 'Amount' })
  // An expression that breaks off after the operator. Leaving the field tries to commit it, and
  // the field is marked as invalid instead.
  await userEvent.fill(amount, 'textIndex *')
  await userEvent.tab()
  await expect.element(amount).toHaveAttribute('aria-invalid', 'true')
  await userEvent.fill(amount, 'textIndex * 10')
  await userEvent.tab()
  // Nobody chose the stagger selector or the blur of 10 here; a new animator and a new property
  // bring them along.
  expect(title().textAnimators).toMatchObject([
    {
      properties: { blur: 10 },
      selectors: [{ type: 'stagger' }, { type: 'expression', amount: 'textIndex * 10' }],
    },
  ])
  // One step each for the animator, the property, the selector and the valid expression; the
  // broken one adds none.
  expect(steps()).toBe(4)
})

test('a font feature is switched for all texts by what the first one has', async () => {
  await open('Font features')
  await userEvent.click(page.getByRole('button', { name: 'Kerning' }))
  // Nothing was stored and kerning counted as on, so the first click has to write an explicit 0.
  expect(title().fontFeatures).toEqual({ kern: 0 })
})

test('a font axis that the text had left alone is stepped in its field', async () => {
  await open('Font features')
  const weight = section('Font features').getByRole('spinbutton', { name: 'Weight' })
  await userEvent.click(weight)
  // The first press turns an unset axis into a stored one. If the field were mounted anew at that
  // moment, it would lose the focus and the second press, and the value would stop at 401.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  await expect.element(weight).toHaveFocus()
  await expect.element(weight).toHaveValue('402')
  expect(title().fontAxes).toEqual({ wght: 402 })
})

test('the animation of a text keeps its place in the inspector, where it is timed and taken off', async () => {
  await open('Text animation')
  const rows = section('Text animation')
  await userEvent.click(rows.getByRole('button', { name: 'Cascade' }))
  await userEvent.fill(rows.getByRole('spinbutton', { name: 'Duration' }), '40')
  await userEvent.keyboard('{Enter}')
  await userEvent.click(rows.getByRole('button', { name: 'Out', exact: true }))
  await userEvent.click(rows.getByRole('button', { name: 'Sink' }))
  // The new duration is merged into the preset's slot, whose stagger of 2 frames stays, and
  // filling `out` leaves `in` alone.
  expect(title().textMotion).toMatchObject({
    in: { presetId: 'cascade', durationFrames: 40, staggerFrames: 2 },
    out: { presetId: 'sink' },
  })
  await userEvent.click(rows.getByRole('button', { name: 'Remove Sink' }))
  // The emptied slot loses its key. The four steps are Cascade, the duration, Sink and its
  // removal; changing to the other slot isn't an edit.
  expect([Object.keys(title().textMotion ?? {}), steps()]).toEqual([['in'], 4])
})

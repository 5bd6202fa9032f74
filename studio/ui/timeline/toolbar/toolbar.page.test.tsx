/*
 * Drives the toolbar in a real browser page with the document's stores behind it. Each test puts
 * sequences or points into the stores, renders the strip, acts on it by role and name as a user
 * would, and then checks the stores or the page. The stores outlive a test, so the clip, the
 * compositions and the tabs are set afresh before each one. Results that may arrive after an
 * action has returned are polled.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createSequence } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import '@/ui/kit/theme.css'
import { TimelineToolbar, type TimelineToolbarProps } from './timeline-toolbar'

let root: Root
let host: HTMLElement

const tab = (name: string) => page.getByRole('tab', { name })
const names = () =>
  TopLevelSequencesStore.getState().topLevelSequenceIds.map(
    (id) => CompositionsStore.getState().getComposition(id)?.name,
  )
/**
 * Null while the main timeline is open.
 */
const openSequence = () => CompositionNavigationStore.getState().activeCompositionId

async function render(props: Partial<TimelineToolbarProps> = {}): Promise<void> {
  root.render(<TimelineToolbar fps={30} totalFrames={300} trackRows={null} {...props} />)
  // `root.render` returns before the page is drawn, so the tests wait for the strip here.
  await expect.element(page.getByRole('toolbar')).toBeVisible()
}

beforeEach(async () => {
  // Wide enough to show the groups, and it undoes the narrow viewport that one of the tests leaves
  // behind.
  await page.viewport(1200, 500)
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 300)] })
  CompositionsStore.getState().setCompositions([])
  TopLevelSequencesStore.getState().setTopLevelSequenceIds([])
  host = document.body.appendChild(document.createElement('div'))
  // Pinned to the bottom at full width: the strip follows the viewport's width, and menus have
  // room to open above it.
  host.style.cssText = 'position:fixed; inset:auto 0 0'
  root = createRoot(host)
})
afterEach(() => {
  // Unmounts while the nodes are still in the document, so that React takes down its own tree
  // before the body is emptied.
  root.unmount()
  document.body.replaceChildren()
})

test('sequences are opened, renamed and closed by their tabs', async () => {
  const intro = createSequence('Intro', false)
  createSequence('Outro', false)
  await render()
  await userEvent.click(tab('Intro'))
  await expect.poll(openSequence).toBe(intro)

  await userEvent.dblClick(tab('Intro'))
  const field = page.getByRole('textbox')
  // A name of blanks is not accepted, so the old one has to survive Enter.
  await userEvent.fill(field, '   ')
  await userEvent.keyboard('{Enter}')
  expect(names()).toEqual(['Intro', 'Outro'])
  await userEvent.dblClick(tab('Intro'))
  // The field is not emptied first, so this also shows that typing replaces the old name. Of the
  // 81 letters, 80 are kept.
  await userEvent.keyboard(`${'x'.repeat(81)}{Enter}`)
  expect(names()).toEqual(['x'.repeat(80), 'Outro'])

  await userEvent.keyboard('{ArrowRight}')
  // A name given as a string matches part of the text, so 'xxx' finds the tab with 80 letters. The
  // click makes sure that the tab to be closed is the open one.
  await userEvent.click(tab('xxx'))
  await userEvent.click(page.getByRole('button', { name: /^Close xxx/ }))
  await expect.poll(names).toEqual(['Outro'])
  // The closed tab stood first, so its right neighbour, 'Outro', opens in its place and is now the
  // first id.
  expect(openSequence()).toBe(TopLevelSequencesStore.getState().topLevelSequenceIds[0])
})

test('the menu of a tab makes a copy beside it and renames it', async () => {
  createSequence('Intro', false)
  createSequence('Outro', false)
  await render()
  await userEvent.click(tab('Intro'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: /duplicate/i }))
  // The copy goes right behind its source, not to the end of the row.
  await expect.poll(names).toEqual(['Intro', 'Intro copy 1', 'Outro'])
  await userEvent.click(tab('Outro'), { button: 'right' })
  await userEvent.click(page.getByRole('menuitem', { name: /rename/i }))
  await userEvent.fill(page.getByRole('textbox'), 'Credits')
  await userEvent.keyboard('{Enter}')
  expect(names().at(-1)).toBe('Credits')
})

test('a tab that is dragged changes its place and does not open', async () => {
  for (const name of ['One', 'Two', 'Three']) createSequence(name, false)
  await render()
  await userEvent.dragAndDrop(tab('One'), tab('Three'))
  // Without 'One' the row is 'Two', 'Three'; dropped on 'Three', it goes in at place 2, behind
  // both.
  await expect.poll(names).toEqual(['Two', 'Three', 'One'])
  // The drag ends with a release over a tab, which must not count as a click that opens it.
  expect(openSequence()).toBeNull()
})

test('a narrow strip moves its controls into the menu', async () => {
  await render()
  expect(page.getByRole('button', { name: /snapping/i }).elements()).toHaveLength(1)
  // At 300 pixels at most 134 are left beside the centre, less than the 190 that the 'snap' group
  // needs.
  await page.viewport(300, 500)
  await expect.poll(() => page.getByRole('button', { name: /snapping/i }).elements().length).toBe(0)
  // The overflow menu's trigger comes last in the strip, so it is found by place and not by name.
  await userEvent.click(page.getByRole('button').last())
  await expect.element(page.getByRole('menuitemcheckbox', { name: /snapping/i })).toBeVisible()
  // `render` passes no `zoomHandlers`, which leaves this command disabled.
  await expect.element(page.getByRole('menuitem', { name: /Zoom to fit/ })).toHaveAttribute('data-disabled')
  await expect
    .element(page.getByRole('menuitem', { name: /Split/ }))
    .toHaveAttribute('aria-keyshortcuts', 'Ctrl+K')
})

test('a composition is trimmed to its points, once both are set', async () => {
  const id = createSequence('Card', false)
  CompositionsStore.getState().updateComposition(id, { editorKind: 'composite-2d', durationInFrames: 300 })
  CompositionNavigationStore.getState().enterComposition(id)
  ItemsStore.getState().setItems([makeClip('layer', 'V1', 0, 300)])
  const trim = page.getByRole('menuitem', { name: /Trim composition/ })
  await render()
  await userEvent.click(page.getByRole('button').last())
  await expect.element(trim).toHaveAttribute('data-disabled')
  // Closes the menu, so that the next press on its trigger opens it again.
  await userEvent.keyboard('{Escape}')
  MarkersStore.getState().setInOutPoints(60, 200)
  await userEvent.click(page.getByRole('button').last())
  await userEvent.click(trim)
  // The length is the out point less the in point: 200 - 60 = 140.
  expect(CompositionsStore.getState().getComposition(id)?.durationInFrames).toBe(140)
})

test('the timeline is cleared only after an answer, and stays so', async () => {
  // The ellipsis belongs to the menu's row; the button that confirms in the dialog has the same
  // words without it.
  const clear = page.getByRole('menuitem', { name: 'Clear timeline…' })
  const count = () => ItemsStore.getState().items.length
  await render()
  await userEvent.click(page.getByRole('button').last())
  await userEvent.click(clear)
  await userEvent.click(page.getByRole('button', { name: 'Cancel' }))
  // Cancelling leaves the one clip from `beforeEach` in place.
  expect(count()).toBe(1)
  await userEvent.click(page.getByRole('button').last())
  await userEvent.click(clear)
  await userEvent.click(page.getByRole('button', { name: 'Clear timeline' }))
  // The cleared timeline also has to be marked as changed.
  expect([count(), useTimelineStore.getState().isDirty]).toEqual([0, true])
  await userEvent.click(page.getByRole('button').last())
  // With no items left there is nothing to clear, so the row is disabled.
  await expect.element(clear).toHaveAttribute('data-disabled')
})

test('a span with one point reaches to the end, and can be asked about', async () => {
  const ask = vi.fn()
  const item = (name: RegExp) => page.getByRole('menuitem', { name })
  await render({ onAskAboutSpan: ask })
  await userEvent.click(page.getByRole('button').last())
  // Neither point is set yet, so there is no span to ask about.
  await expect.element(item(/ask about/i)).toHaveAttribute('data-disabled')
  // The in point is taken from the playhead, so this frame is the start expected below.
  PlaybackStore.getState().setCurrentFrame(120)
  await userEvent.click(item(/Set in point/))
  expect(MarkersStore.getState().inPoint).toBe(120)
  await userEvent.click(page.getByRole('button').last())
  await userEvent.click(item(/ask about/i))
  // No out point was set, so the end is the `totalFrames` of 300 that `render` passes.
  expect(ask).toHaveBeenCalledWith({ start: 120, end: 300 })
})

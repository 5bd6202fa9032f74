/*
 * Drives the arrange dialog in a browser page: open it, choose an arrangement, move boxes, apply,
 * and read the clips' x from the store. The row is mounted by itself, without the inspector, so
 * texts and theme are loaded here. The texts loaded in the first test serve the second as well, so
 * the first has to run before it.
 */
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { ArrangeRow } from './arrange-row'

test('clips change places by a drag of their boxes, or with the arrow keys', async () => {
  // Set before the translation starts, since the buttons are found by their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  await page.viewport(900, 900)
  const items = ['a', 'b', 'c'].map((id, at) =>
    makeClip(id, 'V1', 100 * at, 100 * at + 100, { label: id, sourceWidth: 1920, sourceHeight: 1080 }),
  )
  fillTimeline({ items })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<ArrangeRow items={items} />)
  // A clip without a transform counts as standing at 0.
  const xOf = (id: string) => ItemsStore.getState().itemById.get(id)!.transform?.x ?? 0
  const box = (name: string) => page.getByRole('button', { name, exact: true })

  await userEvent.click(page.getByRole('button', { name: 'Choose the places…' }))
  await userEvent.click(page.getByRole('radio', { name: 'Side by side' }))
  // The two boxes swap: a, b, c becomes c, b, a. Moving a in behind c would give b, c, a instead.
  await userEvent.dragAndDrop(box('a'), box('c'))
  await userEvent.click(page.getByRole('button', { name: 'Apply' }))
  // Sorting by x checks the order from left to right without fixing any distances.
  expect(['c', 'b', 'a'].toSorted((one, other) => xOf(one) - xOf(other))).toEqual(['c', 'b', 'a'])
  // The middle one of three stands at 0, so x is measured from the centre.
  expect(xOf('b')).toBe(0)
  // A single undo has to take back the whole arrangement.
  stepEditorHistory('undo')
  expect(xOf('a')).toBe(0)

  await userEvent.click(page.getByRole('button', { name: 'Choose the places…' }))
  await userEvent.click(page.getByRole('radio', { name: 'Side by side' }))
  ;(box('b').element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowLeft}')
  await userEvent.click(page.getByRole('button', { name: 'Apply' }))
  // The arrow key swapped b with its left neighbour, so a now holds the middle place at 0.
  expect(xOf('b')).toBeLessThan(xOf('a'))
  expect(xOf('a')).toBe(0)
  // A row left mounted would give the next test two buttons of the same name.
  root.unmount()
})

test('hundreds of clips all get their boxes, and move with another arrangement', async () => {
  const items = Array.from({ length: 250 }, (_, at) => makeClip(`${at}`, 'V1', 100 * at, 100 * at + 100))
  fillTimeline({ items })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(<ArrangeRow items={items} />)
  const boxes = () => [...document.querySelectorAll<HTMLElement>('.quobrix-arrange-box')]
  // Boxes in one row share their `top`, so the number of distinct values is the number of rows.
  const rows = () => new Set(boxes().map((box) => box.style.top)).size

  await userEvent.click(page.getByRole('button', { name: 'Choose the places…' }))
  // 16 rows suit a square grid: 15 × 15 = 225 is too few for 250 boxes, 16 × 16 = 256 is enough.
  await expect.poll(() => [boxes().length, rows()]).toEqual([250, 16])
  await userEvent.click(page.getByRole('radio', { name: 'Side by side' }))
  await expect.poll(rows).toBe(1)
  root.unmount()
})

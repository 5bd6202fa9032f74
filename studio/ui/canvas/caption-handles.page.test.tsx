/*
 * Drives the caption handles in a rendered page with real pointer and key events, then reads the
 * stored items, the boxes and the undo stack. The cases cover captions placed together, a line
 * with its own place, and captions that offer no handles. Each opens its own project, and the
 * gizmos are removed afterwards.
 */
import { act } from 'react'
import { afterEach, beforeAll, expect, it } from 'vitest'
import { HistoryStore } from '@/document/core/history'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem } from '@/document/records'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import { makeSolid } from '@/render/frame/frame-fixture'
import { itemOf, openTestProject } from '@/render/preview/open-project-fixture'
import { loadFonts } from '@/text/fonts/loading'
import { drag, find, findAll, middleOf, PROJECT, pressKey, removeGizmos, showGizmos } from './gizmo-fixture'

// The boxes are as large as their measured words, so the font has to be there before a test reads
// a size.
beforeAll(() => loadFonts(['Inter'], [700]))
afterEach(removeGizmos)

/**
 * The words come after the fields and so cannot be overridden by them; text and times can.
 */
const cue = (id: string, fields = {}) => ({
  id,
  startSeconds: 0,
  endSeconds: 2,
  text: id,
  ...fields,
  words: [{ id, text: id, startSeconds: 0, endSeconds: 2 }],
})

const makeCaptions = (id: string, fields = {}) =>
  makeSolid(id, '', {
    ...defaultCaptionStyle(PROJECT.width, PROJECT.height),
    type: 'subtitle',
    source: { type: 'subtitle-import' },
    captionPresentation: { recipeId: 'plain-subtitle', recipeVersion: 1 },
    cues: [cue('hello')],
    ...fields,
  })

const captionOf = (id: string) => itemOf(id) as CaptionItem

it('moves and scales the captions by their words, as one undo step each', async () => {
  openTestProject(PROJECT, { items: [makeCaptions('captions')] })
  await showGizmos()
  const box = find('[data-gizmo="caption"]')
  const before = middleOf(box)
  // Two pointer steps, yet one undo step: what counts is the last point, 32 to the right and 36
  // up.
  await drag(
    box,
    [
      [10, 5],
      [32, -36],
    ],
    { ctrlKey: true },
  )
  // The canvas is shown at half size, so 32 and 36 px on screen are 64 and 72 px of the canvas,
  // which make 10 percent of 640 and 20 percent of 360.
  expect(captionOf('captions').captionPresentation!.position).toEqual({ xPercent: 60, yPercent: 55 })
  expect(middleOf(box).x).toBeCloseTo(before.x + 32, 1)
  expect(middleOf(box).y).toBeCloseTo(before.y - 36, 1)
  expect(SelectionStore.getState().selectedItemIds).toEqual(['captions'])

  const { width, height } = box.getBoundingClientRect()
  // Scaling runs from the centre. The corner lies half a width and half a height away from it, so
  // pulling it as far again doubles the scale. The handle exists because the first drag selected
  // the captions.
  await drag(find('[data-handle="se"]'), [[width / 2, height / 2]])
  expect(captionOf('captions').captionPresentation!.canvasScale).toBeCloseTo(2, 1)
  expect(box.getBoundingClientRect().width).toBeCloseTo(2 * width, 0)
  await drag(find('[data-handle="se"]'), [[5000, 3000]])
  // However far the pointer goes, the scale stops at exactly 10.
  expect(captionOf('captions').captionPresentation!.canvasScale).toBe(10)
  expect(HistoryStore.getState().undoStack).toHaveLength(3)
})

it('moves a line with a place of its own alone, until all follow it', async () => {
  const own = cue('own', { presentation: { positionXPercent: 40 } })
  const items = [
    makeCaptions('captions', { cues: [own, cue('other', { startSeconds: 3, endSeconds: 4 })] }),
    makeCaptions('more', { from: 200, trackId: 'V2' }),
  ]
  openTestProject(PROJECT, { items })
  await showGizmos()
  await act(() => SelectionStore.getState().selectItems(['captions']))
  await pressKey(find('[data-gizmo="caption"]'), 'ArrowRight', { shiftKey: true })
  const { cues, captionPresentation } = captionOf('captions')
  // The step is 10 px of a 640 px width, 1.5625 percent, and 41.5625 is rounded to three places.
  // The other line gets no presentation at all.
  expect(cues.map(({ presentation }) => presentation?.positionXPercent)).toEqual([41.563, undefined])
  expect(captionPresentation!.position).toBeUndefined()

  await act(() => find('[data-gizmo="caption-apply-project"]').click())
  for (const id of ['captions', 'more']) {
    // The item that starts at frame 200 is off screen and still follows. Nudge and button make the
    // two undo steps.
    expect(captionOf(id).captionPresentation!.position).toEqual({ xPercent: 41.563, yPercent: 75 })
  }
  expect(HistoryStore.getState().undoStack).toHaveLength(2)
})

it('has no handles for lines that say nothing, and leaves the picture below the text of a file free', async () => {
  const text = { cues: [{ id: 'a', startSeconds: 0, endSeconds: 2, text: 'From a file' }] }
  const items = [
    makeCaptions('hidden', { cues: [cue('hidden', { hidden: true })] }),
    makeCaptions('file', { ...text, captionPresentation: undefined, trackId: 'V2' }),
  ]
  openTestProject(PROJECT, { items })
  await showGizmos()
  // One item has just a hidden line, the other no captionPresentation and no selection, so neither
  // puts a box on the picture.
  expect(findAll('[data-item-id]')).toEqual([])
  await act(() => SelectionStore.getState().selectItems(['file']))
  await drag(find('[data-gizmo="selectable-item"]'), [[0, -10]], { ctrlKey: true })
  // Once selected, the file's text moves like any layer: 10 px up on screen are 20 px of the
  // canvas, stored in its transform.
  expect(captionOf('file').transform!.y).toBe(
    defaultCaptionStyle(PROJECT.width, PROJECT.height).transform!.y - 20,
  )
})

/*
 * Runs the colour page in a browser beside the viewer and the scopes, and judges it by the pixels
 * drawn and by what the stores hold. The setup puts two grey clips of 100 frames on one track,
 * selects the first and waits until its grey is on screen, so a test starts from a drawn picture.
 * Drawing comes some time after an edit, which is why pixels are polled through shows, while the
 * undo stack and the effects of a clip are read at once.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { createSolidItem } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { editorLayoutCssVariables } from '@/ui/shell/editor/layout-metrics'
import { Viewer } from '@/ui/shell/editor/viewer'
import { wireEdits } from '@/wire-edits'
import { ColorPage } from './color-page'
import { ColorScopesMonitor } from './color-scopes-monitor'

let root: Root

const button = (name: string) => page.getByRole('button', { name, exact: true })
const wheel = (name: string) => page.getByRole('slider', { name, exact: true })
const gradeOf = (id: string) => {
  const { effects = [] } = ItemsStore.getState().itemById.get(id)!
  return effects.map(({ effect }) => effect)
}
/**
 * Compared with an earlier reading, so steps that are already on the stack do not matter.
 */
const steps = () => HistoryStore.getState().undoStack.length

/** In the middle of what the viewer shows. */
function shownPixel(): number[] {
  const screen = document.querySelector<HTMLCanvasElement>('.quobrix-viewer-picture canvas')!
  const copy = new OffscreenCanvas(1, 1).getContext('2d')!
  // The shift brings the centre onto the only pixel of the copy: a canvas of 1920 by 1080 is drawn
  // at -960, -540, so its pixel 960, 540 lands on 0, 0.
  copy.drawImage(screen, -screen.width / 2, -screen.height / 2)
  return [...copy.getImageData(0, 0, 1, 1).data.slice(0, 3)]
}
/**
 * Tries again until the check stops throwing, as the picture follows an edit with a delay.
 */
const shows = (check: (pixel: number[]) => void) => vi.waitFor(() => check(shownPixel()))

/** The right edge of a wheel pulls toward blue and magenta, the left one toward yellow and green. */
async function dragWheel(name: string, x: number, release = true) {
  const element = wheel(name).element()
  const { left, top, width, height } = element.getBoundingClientRect()
  const at = (shift: number) => ({
    clientX: left + width / 2 + shift,
    clientY: top + height / 2,
    pointerId: 1,
    button: 0,
    bubbles: true,
  })
  // Dispatched events make no active pointer, and the browser's own method throws for a pointer id
  // that is not active.
  element.setPointerCapture = () => {}
  element.dispatchEvent(new PointerEvent('pointerdown', at(0)))
  // With x at 40 the moves are 20 and 40 px from the centre, both past the 2 px at which the wheel
  // begins a drag.
  element.dispatchEvent(new PointerEvent('pointermove', at(x / 2)))
  element.dispatchEvent(new PointerEvent('pointermove', at(x)))
  // Without the release the drag stays open, so a test can look at the state in the middle of it.
  if (release) element.dispatchEvent(new PointerEvent('pointerup', at(x)))
}

beforeEach(async () => {
  // Set before translation starts, because the tests find the controls by their English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  wireEdits()
  await page.viewport(1440, 900)
  const placement = { durationInFrames: 100, canvasWidth: 1920, canvasHeight: 1080 }
  const solid = (id: string, from: number) => ({
    ...createSolidItem({ ...placement, trackId: 'V1', from }),
    id,
    label: id,
    fillColor: '#808080',
  })
  // The second clip starts at frame 100, where the first one ends, so frame 0 shows only the
  // first.
  fillTimeline({ items: [solid('first', 0), solid('second', 100)] })
  PlaybackStore.getState().setCurrentFrame(0)
  SelectionStore.getState().selectItems(['first'])
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <div style={{ ...editorLayoutCssVariables(), position: 'fixed', inset: 4, display: 'grid', gap: 6 }}>
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 560px', height: 420 }}>
        <Viewer />
        <ColorScopesMonitor onClose={() => {}} />
      </div>
      <div style={{ height: 460 }}>
        <ColorPage />
      </div>
    </div>,
  )
  // Hex 80 is 128, and without a grade the fill must come through unchanged.
  await shows((pixel) => expect(pixel).toEqual([128, 128, 128]))
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a wheel tints the picture while it is dragged, and the whole drag is one step', async () => {
  const before = steps()
  await dragWheel('Offset', 40, false)
  await shows(([, green, blue]) => expect(blue! - green!).toBeGreaterThan(20))
  // The tint is on screen, yet the stored clip still has no effect: a live change is not written
  // to the clip before the commit.
  expect(gradeOf('first')).toEqual([])
  await dragWheel('Offset', 40)
  await shows(([, green, blue]) => expect(blue! - green!).toBeGreaterThan(20))
  expect(steps()).toBe(before + 1)
  await wheel('Offset').dblClick()
  await shows((pixel) => expect(pixel).toEqual([128, 128, 128]))
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect(gradeOf('first')).toEqual([])
})

test('the arrow keys turn a wheel, as one step until they are released', async () => {
  const before = steps()
  wheel('Gain').element().focus()
  // The key goes down three times and up once. Moves are live and only the release commits, hence
  // a single step.
  await userEvent.keyboard('{Shift>}{ArrowRight>3/}{/Shift}')
  expect(steps()).toBe(before + 1)
  // Shift makes a step 0.02 * 5 = 0.1, and three of them to the right give 0.3.
  expect(Number(gradeOf('first')[0]!.params.highlightsAmount)).toBeCloseTo(0.3, 2)
  await userEvent.keyboard('{Delete}')
  // A reset by key brings the amount to 0 but leaves the effect on the clip.
  expect(gradeOf('first')[0]!.params.highlightsAmount).toBe(0)
})

test('a grade is copied to another clip, and a look and a LUT change the picture', async () => {
  await button('Looks').click()
  await button('Noir').click()
  // A second press on the same look takes it off again, and the third puts it back for the copy.
  await button('Noir').click()
  expect(gradeOf('first')).toEqual([])
  await button('Noir').click()
  await shows((pixel) => expect(new Set(pixel).size).toBe(1))
  await button('Copy grade').click()
  await page.getByRole('button', { name: /V1 .*second/ }).click()
  // Selects both clips, so the paste reaches the second along with the first.
  await userEvent.keyboard('{Control>}a{/Control}')
  await button('Paste grade').click()
  expect(gradeOf('second')).toEqual(gradeOf('first'))
  // The plain click on the second tile moved the playhead from 0 to the start of that clip;
  // selecting all left it there.
  expect(PlaybackStore.getState().currentFrame).toBe(100)
  await page.getByRole('button', { name: /V1 .*second/ }).click()
  await button('Remove the grade').click()
  expect(gradeOf('second')).toEqual([])

  // The bits of the index are red, green and blue, with red changing fastest as in a cube file.
  // Counting down from 7 gives black the entry 1 1 1 and white 0 0 0, so each corner maps to its
  // opposite.
  const inverted = [7, 6, 5, 4, 3, 2, 1, 0].map((at) => [at & 1, (at >> 1) & 1, at >> 2].join(' '))
  const file = new File([`LUT_3D_SIZE 2\n${inverted.join('\n')}`], 'inverted.cube')
  ItemsStore.getState()._updateItem('second', { fillColor: '#203040' })
  await userEvent.upload(document.querySelector('.quobrix-grade-toolbar input')!, file)
  // Hex 20, 30 and 40 are 32, 48 and 64; taken from 255 they leave 223, 207 and 191.
  await shows((pixel) => expect(pixel).toEqual([223, 207, 191]))
})

test('of a long film only the clips near the view are built', async () => {
  const film = Array.from({ length: 500 }, (_, at) => makeClip(`clip ${at}`, 'V1', at * 10, at * 10 + 10))
  fillTimeline({ items: film })
  const tiles = () => [...document.querySelectorAll<HTMLElement>('.quobrix-clip-tile')]
  await expect.poll(() => tiles().length).toBeGreaterThan(5)
  // The page is 1432 px wide and a tile with its gap takes 128, so about 12 are in view and 3 more
  // are built past the edge.
  expect(tiles().length).toBeLessThan(30)
  const strip = tiles()[0]!.parentElement!
  strip.scrollLeft = strip.scrollWidth
  // The text runs the place, counted from 1, into the label, counted from 0.
  await expect.poll(() => tiles().at(-1)?.textContent).toContain('500clip 499')
  expect(tiles().length).toBeLessThan(30)
})

test('the scopes follow the picture', async () => {
  // Takes the middle column of the waveform and finds its greenest row, as a share of the height
  // from the top.
  const litRow = () => {
    const canvas = document.querySelector<HTMLCanvasElement>('[data-scope="waveform"]')!
    const { data } = canvas.getContext('2d')!.getImageData(Math.floor(canvas.width / 2), 0, 1, canvas.height)
    const greens = Array.from({ length: canvas.height }, (_, row) => data[4 * row + 1]!)
    return greens.indexOf(Math.max(...greens)) / canvas.height
  }
  // Grey 128 of 255 is half of full level, so the trace lies halfway down.
  await vi.waitFor(() => expect(litRow()).toBeCloseTo(0.5, 1))
  ItemsStore.getState()._updateItem('first', { fillColor: '#e6e6e6' })
  // Hex e6 is 230, about 0.9 of full level, which is 0.1 from the top.
  await vi.waitFor(() => expect(litRow()).toBeCloseTo(0.1, 1))
})

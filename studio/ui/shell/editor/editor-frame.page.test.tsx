/*
 * Runs parts of the editor in a real browser page, where layout, focus and pointer events are the
 * browser's own. One test drags and steps the side columns through the small Columns stand.
 * Another lets a save fail and follows it through the toast to a retry that succeeds. The last
 * checks whether an arrow key goes to the slider or to the playhead.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { flushSessionSavers } from '@/storage/session-switch'
import { Slider } from '@/ui/kit/slider'
import '@/ui/kit/theme.css'
import Toaster from '../start/toaster'
import { finishLeftProject, saveLeftProject } from './autosave'
import './editor-workspace.css'
import { EditorLayoutStore } from './layout-store'
import { SidePanelResizeHandle } from './side-panel-resize-handle'
import { useEditorHotkeys } from './use-editor-hotkeys'

let root: Root

beforeEach(async () => {
  // Comes before the translation starts, since the tests find elements by their English words.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a side column is as wide as its edge is dragged or stepped, within its bounds', async () => {
  root.render(<Columns />)
  await dragBy('Resize panel', 50)
  expect(EditorLayoutStore.getState().panelWidth).toBe(350)
  // The assistant's handle works the other way round: 50 to the right makes it narrower, from 330
  // to 280. Dragging 500 to the left would give 780, which is held at the maximum of 600.
  await dragBy('Resize assistant', 50)
  expect(EditorLayoutStore.getState().assistantPanelWidth).toBe(280)
  await dragBy('Resize assistant', -500)
  expect(EditorLayoutStore.getState().assistantPanelWidth).toBe(600)

  page.getByRole('separator', { name: 'Resize panel' }).element().focus()
  // One step is 16 pixels, from 350 to 366. Home goes to the minimum of 272, where a further step
  // to the left changes nothing, and Enter clears the stored width.
  await userEvent.keyboard('{ArrowRight}')
  expect(EditorLayoutStore.getState().panelWidth).toBe(366)
  await userEvent.keyboard('{Home}{ArrowLeft}')
  expect(EditorLayoutStore.getState().panelWidth).toBe(272)
  await userEvent.keyboard('{Enter}')
  expect(EditorLayoutStore.getState().panelWidth).toBeNull()
})

test('a project that was left unsaved is kept until a later try succeeds', async () => {
  root.render(<Toaster />)
  let isFull = true
  const flush = vi.fn(async () => {
    if (isFull) throw new Error('The disk is full')
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Resolves although the save failed, as the failure is told in a toast. The two calls below
  // reject instead: each tries once more, and their callers must know that the changes are not on
  // disk.
  await saveLeftProject('left', 'Harbour', flush)
  await expect.element(page.getByText('Could not save “Harbour”')).toBeVisible()
  await expect(finishLeftProject('left')).rejects.toThrow('The disk is full')
  await expect(flushSessionSavers()).rejects.toThrow('The disk is full')

  isFull = false
  await page.getByRole('button', { name: 'Retry' }).click()
  await vi.waitFor(() => expect(document.body.textContent).not.toContain('Harbour'))
  // Counted after the retry has succeeded. The project is then forgotten and its saver
  // unregistered, so neither call below may flush again.
  const tries = flush.mock.calls.length
  await finishLeftProject('left')
  await flushSessionSavers()
  expect(flush).toHaveBeenCalledTimes(tries)
})

test('the arrow keys mean a slider only while the keyboard has reached it', async () => {
  const change = vi.fn()
  root.render(<EditorWithSlider onCommit={change} />)
  const slider = page.getByRole('slider', { name: 'Opacity' })
  await slider.click()
  await userEvent.keyboard('{ArrowRight}')
  expect(PlaybackStore.getState().currentFrame).toBe(1)
  // The value stays at 50, as the parent never changes it, so a step of the slider would commit
  // 51. That no such commit came shows that the key went to the playhead alone.
  expect(change).not.toHaveBeenCalledWith(51)

  // Focus that did not come from the pointer turns the same key over to the slider, and the
  // playhead stays at frame 1.
  slider.element().focus()
  await userEvent.keyboard('{ArrowRight}')
  expect(change).toHaveBeenLastCalledWith(51)
  expect(PlaybackStore.getState().currentFrame).toBe(1)
})

function EditorWithSlider({ onCommit }: { onCommit(value: number): void }) {
  useEditorHotkeys({})
  return <Slider label="Opacity" value={50} onLiveChange={() => {}} onCommit={onCommit} />
}

function Columns() {
  // The fallbacks are the starting widths that the drags above count from, 300 and 330.
  const panel = useStore(EditorLayoutStore, (state) => state.panelWidth ?? 300)
  const assistant = useStore(EditorLayoutStore, (state) => state.assistantPanelWidth ?? 330)
  return (
    <>
      <div style={{ position: 'absolute', left: 0, top: 0, height: 80, width: panel }}>
        <SidePanelResizeHandle
          panel="panel"
          width={panel}
          minWidth={272}
          maxWidth={500}
          label="Resize panel"
        />
      </div>
      <div style={{ position: 'absolute', left: 700, top: 0, height: 80, width: 1 }}>
        <SidePanelResizeHandle
          panel="assistant"
          width={assistant}
          minWidth={280}
          maxWidth={600}
          label="Resize assistant"
        />
      </div>
    </>
  )
}

async function dragBy(label: string, distance: number): Promise<void> {
  // Rendering is not finished when root.render returns, so the handle is waited for.
  const handle = await vi.waitFor(() => page.getByRole('separator', { name: label }).element())
  const { left, top } = handle.getBoundingClientRect()
  const at = (x: number) => ({ bubbles: true, pointerId: 1, button: 0, clientX: x, clientY: top + 5 })
  // The browser throws when asked to capture a pointer that is not really down, and these events
  // are made by script.
  handle.setPointerCapture = () => {}
  handle.dispatchEvent(new PointerEvent('pointerdown', at(left)))
  handle.dispatchEvent(new PointerEvent('pointermove', at(left + distance)))
  handle.dispatchEvent(new PointerEvent('pointerup', at(left + distance)))
  // Gives React a frame to draw the new width, from which the next drag starts.
  await new Promise(requestAnimationFrame)
}

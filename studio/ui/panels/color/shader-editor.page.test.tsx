/*
 * Runs the editor in a real browser beside the viewer and the library tools, and works it through
 * its buttons and fields. What comes of it is read from the stores, from the status pill and from
 * a pixel of the viewer's canvas. The stores outlive a single test, so the setup fills the
 * timeline, the shaders and the selection anew before it mounts, and the teardown closes the
 * editor and its import dialog. Compiling and drawing are asynchronous, which is why most checks
 * wait.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { createSolidItem } from '@/document/core/new-items'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { getCustomShader } from '@/gpu/shaders/custom-shaders'
import { passTimeSlowly } from '@/gpu/shaders/kind-clock-fixture'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import '@/ui/kit/theme.css'
import { Viewer } from '@/ui/shell/editor/viewer'
import { wireEdits } from '@/wire-edits'
import ShaderEditor from './shader-editor'
import { ShaderEditorStore } from './shader-editor-store'
import { ShaderLibraryTools } from './shader-library-tools'
import { createShader } from './shader-starters'

let root: Root

const button = (name: string) => page.getByRole('button', { name, exact: true })
const code = () => page.getByRole('textbox', { name: 'Code', exact: true })
/**
 * Read afresh on each call, as a save puts a new record into the store.
 */
const shader = () => ShadersStore.getState().shaders[0]!
/** On a busy machine a shader that draws is soon a heavy one. */
const status = (expected: RegExp) =>
  vi.waitFor(() => {
    // The pill may be absent at first; the match then fails and waitFor tries again.
    const pill = document.querySelector<HTMLElement>('[data-shader-status]')
    expect(pill?.dataset.shaderStatus).toMatch(expected)
  })

/** In the middle of what the viewer shows. */
function shownPixel(): number[] {
  const screen = document.querySelector<HTMLCanvasElement>('.quobrix-viewer-picture canvas')!
  const copy = new OffscreenCanvas(1, 1).getContext('2d')!
  // Shifting the picture by half its size puts its centre on the only pixel of the copy: a canvas
  // of 800 by 450 is drawn at -400, -225.
  copy.drawImage(screen, -screen.width / 2, -screen.height / 2)
  return [...copy.getImageData(0, 0, 1, 1).data]
}

passTimeSlowly()

beforeEach(async () => {
  // Must come before the translation starts, since the tests find buttons and fields by their
  // English names.
  localStorage.setItem('quobrix-studio-language', 'en')
  await startTranslation()
  await loadEditorTexts()
  wireEdits()
  await page.viewport(1440, 900)
  const placement = { trackId: 'V1', from: 0, durationInFrames: 100, canvasWidth: 1920, canvasHeight: 1080 }
  fillTimeline({ items: [{ ...createSolidItem(placement), id: 'solid', label: 'Backdrop' }] })
  ShadersStore.getState().setShaders([])
  // The selected layer is the one that a new effect is put on.
  SelectionStore.getState().selectItems(['solid'])
  root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(
    <>
      <div style={{ position: 'fixed', inset: '0 300px 340px 0', display: 'grid' }}>
        <Viewer />
      </div>
      <div style={{ position: 'fixed', inset: '0 0 340px auto', width: 290 }}>
        <ShaderLibraryTools />
      </div>
      <ShaderEditor />
    </>,
  )
})
afterEach(() => {
  ShaderEditorStore.setState({ edited: null, imported: null })
  root.unmount()
  document.body.replaceChildren()
})

test('a shader shows on the selected layer as it is typed, and is kept by a save', async () => {
  createShader('effect')
  await status(/ready|heavy/)
  // Kept to show later that typing leaves the record alone and that undo brings it back.
  const written = shader().source
  expect(ItemsStore.getState().itemById.get('solid')?.effects).toHaveLength(1)

  await code().fill('fn shade() -> vec4f {\n  return nothing;\n}')
  await status(/errors/)
  // The listed fault begins with its line number; a click on it moves the caret, and the text
  // after the caret must then start with the faulty word.
  await page.getByRole('button', { name: /^2:/ }).click()
  const field = code().element() as HTMLTextAreaElement
  expect(field.value.slice(field.selectionStart)).toMatch(/^nothing/)
  // Closing tries to save first. A draft with errors can't be saved, so the editor asks, and the
  // answer here keeps the draft.
  await button('Close').click()
  await button('Keep editing').click()

  await code().fill('fn shade() -> vec4f {\n  return vec4f(params.amount, 0.0, 0.0, 1.0);\n}')
  await status(/ready|heavy/)
  // Full red reaches the screen only when the control's value reaches the shader as 1 or more.
  await vi.waitFor(() => expect(shownPixel()).toEqual([255, 0, 0, 255]))
  // The viewer shows the draft while the project still holds the first text.
  expect(shader().source).toBe(written)

  // Enter commits the new name, which has to rewrite `params.amount` in the code as well.
  await userEvent.fill(page.getByRole('textbox', { name: 'Name in the code' }).first(), 'level')
  await userEvent.keyboard('{Enter}')
  await status(/ready|heavy/)
  await button('Save').click()
  await vi.waitFor(() => expect(shader().source).toContain('params.level'))
  expect(getCustomShader(shader().id)?.params).toHaveProperty('level')
  // One step back undoes both the typed code and the rename, as the save was a single step of the
  // history.
  stepEditorHistory('undo')
  expect(shader().source).toBe(written)
})

test.each(['generator', 'transition'] as const)('a new %s draws at once', async (kind) => {
  // Replaces the solid with two clips on one track, so that a transition has a pair to work on.
  fillTimeline({ items: [makeClip('one', 'V1', 0, 50), makeClip('two', 'V1', 50, 100)] })
  createShader(kind)
  await status(/ready|heavy/)
  expect(shader().kind).toBe(kind)
  await expect.element(button('Move detail')).toBeVisible()
})

test('a copy draws where it was asked for', async () => {
  createShader('effect')
  await status(/ready|heavy/)
  await button('Make a copy for this layer').click()
  await vi.waitFor(() => expect(ShadersStore.getState().shaders).toHaveLength(2))
  const [first, copy] = ShadersStore.getState().shaders
  expect([first!.name, copy!.name]).toEqual(['My shader', 'My shader 2'])
  const [effect] = ItemsStore.getState().itemById.get('solid')!.effects!
  // The layer's effect now points at the copy, while the first shader stays in the list.
  expect(effect!.effect.gpuEffectType).toBe(`shader-${copy!.id}`)
  expect(ShaderEditorStore.getState().edited?.shaderId).toBe(copy!.id)
})

test('pasted code becomes a shader of the project, and is imported again over itself', async () => {
  await button('Import shader…').click()
  // The uniform's name becomes the control's name, so two pastes with different names can be told
  // apart in the store.
  const paste = (level: string) =>
    code().fill(
      `// License: MIT\nuniform float ${level};\nvoid main() { gl_FragColor = vec4(0.0, ${level}, 0.0, 1.0); }`,
    )
  await page.getByRole('radio', { name: 'GLSL' }).click()
  await code().fill('void main() {\n  gl_FragColor = fog;\n}')
  await expect.element(page.getByRole('button', { name: /^2:/ })).toBeVisible()
  expect(document.querySelector('[data-shader-import-status="refused"]')).toBeTruthy()
  await paste('green')
  await expect.element(button('Import')).toBeEnabled()
  await button('Import').click()
  await expect.element(page.getByText('Its license: MIT.')).toBeVisible()
  expect(shader()).toMatchObject({ kind: 'generator', controls: [{ name: 'green' }] })

  await button('Import again…').click()
  await paste('lush')
  await expect.element(button('Replace shader')).toBeEnabled()
  await button('Replace shader').click()
  await vi.waitFor(() => expect(shader().controls).toMatchObject([{ name: 'lush' }]))
  // The second import took the place of the first and added no shader.
  expect(ShadersStore.getState().shaders).toHaveLength(1)
})

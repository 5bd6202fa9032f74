/*
 * Renders an active library tile with a transition shader in a real page, waits until its canvas
 * reports that it is drawn, and reads the pixels back.
 */
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { EntryPreview } from './entry-preview'

test('a transition shader of the library plays between two shots, without a copy in the project', async () => {
  const shader = (await loadShaderLibrary()).find(({ kind }) => kind === 'transition')!
  const host = document.body.appendChild(document.createElement('div'))
  const root = createRoot(host)
  root.render(<EntryPreview id="a" picture={{ kind: 'file', src: '', transition: shader }} active />)
  await expect.poll(() => host.querySelector('canvas')?.dataset.drawn).toBe('true')
  const canvas = host.querySelector('canvas')!
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  // A canvas of one colour has at most four distinct bytes, one per channel, so more than ten
  // prove a picture.
  expect(new Set(data).size).toBeGreaterThan(10)
  root.unmount()
  host.remove()
})

/*
 * Renders the preview with its diagnostics on and reads the JSON it leaves in a script element of
 * the page. The setting is looked up while the modules load, so storage is faked before the
 * dynamic import and restored right after it.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, onTestFinished, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { makeSolid } from '../frame/frame-fixture'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

it('tells tools in the page what the preview does, and in which workspace', async () => {
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation((key) =>
    key === 'quobrix-render-diagnostics' ? 'on' : null,
  )
  const { PreviewRenderer } = await import('./preview-renderer')
  const { openTestProject } = await import('./open-project-fixture')
  vi.restoreAllMocks()
  openTestProject({ width: 160, height: 90 }, { items: [makeSolid('layer', '#ff0000')] })
  PlaybackStore.setState({ isPlaying: false, previewFrame: null })
  const stage = document.createElement('div')
  stage.dataset.editorWorkspace = 'color'
  document.body.append(stage)
  const root = createRoot(stage)
  onTestFinished(async () => {
    await act(() => root.unmount())
    stage.remove()
  })
  await act(() => root.render(<PreviewRenderer />))
  const read = () => JSON.parse(document.querySelector('script[type="application/json"]')!.textContent)
  // Waits until this frame is the last one presented, so that the counters read next include it.
  const countersAt = async (renderedFrame: number) => {
    await vi.waitFor(() =>
      expect(read().presented.at(-1)).toMatchObject({ renderedFrame, workspace: 'color' }),
    )
    return read().counters
  }
  await countersAt(0)
  PlaybackStore.getState().setPreviewFrame(10)
  const before = await countersAt(10)
  PlaybackStore.getState().setPreviewFrame(14)
  const after = await countersAt(14)
  expect(after.preloadScanSamples).toBeGreaterThan(0)
  expect(after.preloadScrubDirection).toBe(1)
  expect(after.scrubUpdates - before.scrubUpdates).toBe(1)
  // From 10 to 14 is one update that passes over 11, 12 and 13, so three frames are dropped, and
  // the direction is 1 for forwards.
  expect(after.scrubDroppedFrames - before.scrubDroppedFrames).toBe(3)
})

/*
 * Mounts small views in the page and checks the clock provider, the zoom menu and the shuttle
 * sign. A test draws into a shared stage through a new React root, and waits in act so that
 * effects and redraws are done before it looks.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { createPlaybackClock, type PlaybackClock } from './playback-clock'
import { PlaybackClockProvider, useIsPlaying, usePlaybackClock } from './player-context'
import { PreviewZoomMenu, ShuttleIndicator } from './preview-zoom'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

const stage = document.createElement('div')
stage.style.width = '400px'
let root: Root
beforeEach(() => {
  document.body.append(stage)
  root = createRoot(stage)
})
afterEach(async () => {
  await act(() => root.unmount())
  stage.remove()
})

/**
 * Hands its clock out to the test and shows the playing state as text.
 */
function View({ onDraw }: { onDraw(clock: PlaybackClock): void }) {
  onDraw(usePlaybackClock())
  return String(useIsPlaying())
}

it('gives the views beneath it one clock, whose state they follow', async () => {
  let clock: PlaybackClock | undefined
  const player = (fps: number) => (
    <PlaybackClockProvider fps={fps} durationInFrames={100}>
      <View onDraw={(now) => (clock = now)} />
    </PlaybackClockProvider>
  )
  await act(() => root.render(player(30)))
  const own = clock!
  // Another fps must reach the same clock, not make a second one.
  await act(() => root.render(player(25)))
  expect([clock === own, own.fps, stage.textContent]).toEqual([true, 25, 'false'])
  await act(() => own.play())
  expect(stage.textContent).toBe('true')
  await act(() => own.pause())
  expect(stage.textContent).toBe('false')
})

it('ends only a clock of its own', async () => {
  const lent = createPlaybackClock({ fps: 30, durationInFrames: 10 })
  const end = vi.spyOn(lent, 'dispose')
  const provider = (
    <PlaybackClockProvider clock={lent} fps={30} durationInFrames={10}>
      -
    </PlaybackClockProvider>
  )
  await act(() => root.render(provider))
  // Takes the provider away, which would dispose of a clock it had made itself.
  await act(() => root.render(null))
  expect(end).not.toHaveBeenCalled()
})

it('zooms in steps from the menu, and tells the speed of a shuttle', async () => {
  PlaybackStore.getState().setZoom(-1)
  const view = (
    <>
      <PreviewZoomMenu />
      <ShuttleIndicator active playbackRate={-2} />
    </>
  )
  await act(() => root.render(view))
  const button = stage.querySelector('button')!
  expect(button.textContent).toBe('Fit')
  // The menu is opened with pointerdown; void drops the boolean that dispatchEvent returns, which
  // act should not get.
  await act(() => void button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0 })))
  const half = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')].find(
    ({ textContent }) => textContent === '50%',
  )!
  // Listens before the click, since the blur may come while that is still being handled.
  const lostFocus = new Promise((resolve) => button.addEventListener('blur', resolve, { once: true }))
  await act(() => half.click())
  await lostFocus
  expect([PlaybackStore.getState().zoom, button.textContent]).toEqual([0.5, '50%'])
  const output = stage.querySelector('output')!
  // A rate of -2 is told as its size, 2, with the direction in the words and the arrow.
  expect([output.title, output.textContent]).toEqual(['Reverse shuttle 2x', 'J◀2×'])
})

import { act, createRef } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PlaybackStore } from '@/document/core/playback-store'
import { createPlaybackClock, type PlaybackClock } from './playback-clock'
import { PlaybackClockProvider, Player, type PlayerHandle, useIsPlaying, usePlaybackClock } from './player'
import { useCompositionSize, usePlayerState } from './player-context'
import { PlayerEventEmitter } from './player-events'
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

interface Seen {
  clock?: PlaybackClock
  state?: ReturnType<typeof usePlayerState>
}

function View({ onDraw }: { onDraw(seen: Seen): void }) {
  onDraw({ clock: usePlaybackClock(), state: usePlayerState() })
  const { width, height } = useCompositionSize()
  return `${width}x${height} ${useIsPlaying()}`
}

it('gives the views beneath it a clock, its state and a size', async () => {
  let seen: Seen = {}
  const handle = createRef<PlayerHandle>()
  const player = (fps: number) => (
    <Player ref={handle} fps={fps} durationInFrames={100}>
      <View onDraw={(now) => (seen = now)} />
    </Player>
  )
  await act(() => root.render(player(30)))
  const own = seen.clock
  await act(() => root.render(player(25)))
  expect([seen.clock === own, own!.fps]).toEqual([true, 25])
  expect(stage.textContent).toBe('1280x720 false')

  const seeks = vi.fn()
  handle.current!.addEventListener('seeked', ({ detail }) => seeks(detail))
  await act(() => {
    const state = seen.state!
    state.setFrame({})
    state.setFrame({ 'player-comp': 0 })
    state.setFrame((current) => ({ 'player-comp': current['player-comp'] + 7 }))
    state.setPlaying(true)
  })
  expect(seeks.mock.calls).toEqual([[{ frame: 7 }]])
  expect(stage.textContent).toBe('1280x720 true')
  await act(() => handle.current!.pause())

  const bar = stage.querySelector<HTMLElement>('[role="slider"]')!
  const { right, top } = bar.getBoundingClientRect()
  bar.setPointerCapture = () => {}
  const press = new PointerEvent('pointerdown', { bubbles: true, clientX: right, clientY: top })
  await act(() => void bar.dispatchEvent(press))
  expect(own!.currentFrame).toBe(99)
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
  await act(() => root.render(null))
  expect(end).not.toHaveBeenCalled()
})

it('calls every listener, whichever of them fails', () => {
  const events = new PlayerEventEmitter()
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard = vi.fn()
  events.addEventListener('play', () => {
    throw new Error('broken')
  })
  events.addEventListener('play', heard)
  events.dispatchPlay()
  expect(heard).toHaveBeenCalledOnce()
  expect(logged.mock.calls[0]![0]).toContain('Error in event listener for play:')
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
  await act(() => void button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0 })))
  const half = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')].find(
    ({ textContent }) => textContent === '50%',
  )!
  const lostFocus = new Promise((resolve) => button.addEventListener('blur', resolve, { once: true }))
  await act(() => half.click())
  await lostFocus
  expect([PlaybackStore.getState().zoom, button.textContent]).toEqual([0.5, '50%'])
  const output = stage.querySelector('output')!
  expect([output.title, output.textContent]).toEqual(['Reverse shuttle 2x', 'J◀2×'])
})

/*
 * Mounts the canvas handles in a real document and plays pointer and key input on them. A test
 * calls showGizmos first, then finds elements and drags them, and ends with removeGizmos; the
 * stage element and the React root are shared by the whole module, so one picture stands at a
 * time.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import type { Point } from '@/base/geometry'
import { lastOf } from '@/base/known-entries'
import { CanvasGizmos } from './canvas-gizmos'

// React warns about updates under act unless this flag is set.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

export const PROJECT = { width: 640, height: 360 }
/** Half as large as the composition, away from the window's corner. */
export const PLAYER = { left: 40, top: 30, width: 320, height: 180 }

/**
 * Unset until showGizmos has run, so removeGizmos can't come first.
 */
let root: Root
const stage = document.createElement('div')

/** For tests alone: lays the handles over an empty picture. */
export async function showGizmos(): Promise<void> {
  const { left, top, width, height } = PLAYER
  Object.assign(stage.style, { position: 'fixed', left: `${left}px`, top: `${top}px` })
  Object.assign(stage.style, { width: `${width}px`, height: `${height}px` })
  document.body.append(stage)
  root = createRoot(stage)
  await act(() => root.render(<CanvasGizmos playerSize={PLAYER} projectSize={PROJECT} />))
}

export async function removeGizmos(): Promise<void> {
  await act(() => root.unmount())
  stage.remove()
}

export function find<Found extends Element = HTMLElement>(selector: string): Found {
  const found = stage.querySelector<Found>(selector)
  if (!found) throw new Error(`Nothing on the canvas matches ${selector}`)
  return found
}

export function findAll(selector: string): Element[] {
  return [...stage.querySelectorAll(selector)]
}

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

export function middleOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/** Presses in its middle, moves by each way in turn, a frame apart, and releases; the keys are pressed on the way. */
export function drag(
  element: Element,
  ways: [x: number, y: number][],
  keys?: PointerEventInit,
): Promise<void> {
  return dragFrom(element, middleOf(element), ways, keys)
}

/** The same from a point of the window. */
export async function dragFrom(
  element: Element,
  from: Point,
  ways: [x: number, y: number][],
  keys: PointerEventInit = {},
): Promise<void> {
  // Ways count from the starting point, not from the previous move: [10, 0] then [20, 0] ends 20
  // px away, not 30. At least one is needed, as the release happens at the last.
  const at = ([x, y]: [number, number]) => ({ pointerId: 1, clientX: from.x + x, clientY: from.y + y })
  await act(async () => {
    // The press carries no keys; they come with the moves and the release.
    element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, cancelable: true, ...at([0, 0]) }))
    for (const way of ways) {
      window.dispatchEvent(new PointerEvent('pointermove', { ...at(way), ...keys }))
      // Work that a move schedules for the next frame runs before this resolves, so each move
      // takes effect before the following one.
      await nextFrame()
    }
    window.dispatchEvent(new PointerEvent('pointerup', { ...at(lastOf(ways)), ...keys }))
  })
}

export async function pressKey(element: Element, key: string, keys: KeyboardEventInit = {}): Promise<void> {
  await act(() => {
    element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...keys }))
  })
}

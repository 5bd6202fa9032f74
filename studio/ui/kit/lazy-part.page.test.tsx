/*
 * Draws lazy parts in a browser page and checks what they show before and after loading, and after
 * a failed load.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { ErrorBoundary } from '../shell/start/error-boundary'
import { type LazyPart, lazyPart } from './lazy-part'

function draw(Part: LazyPart<object>): HTMLElement {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  // Cleans up after each test, so that a search of the page by role finds only what its own test
  // drew.
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  // Makes the first drawing stand before this returns, so that a test can read it without waiting.
  flushSync(() =>
    root.render(
      <ErrorBoundary level="feature">
        <Part />
      </ErrorBoundary>,
    ),
  )
  return place
}

test('a part stands at once when it was loaded ahead, and follows its placeholder otherwise', async () => {
  const Panel = lazyPart(
    async () => () => 'panel',
    () => 'coming',
  )
  const early = draw(Panel)
  expect(early.textContent).toBe('coming')
  await Panel.load()
  expect(draw(Panel).textContent).toBe('panel')
  // The early drawing follows through a state change of its own, hence the polling.
  await expect.poll(() => early.textContent).toBe('panel')
})

test('a part that could not be fetched is fetched anew', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const fetchPart = vi.fn(async () => () => 'panel')
  // Only the first fetch fails; the click has the part drawn again, which fetches a second time.
  fetchPart.mockRejectedValueOnce(new Error('Offline'))
  const place = draw(lazyPart(fetchPart))
  await page.getByRole('button').click()
  await expect.poll(() => place.textContent).toBe('panel')
})

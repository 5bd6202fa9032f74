/*
 * Checks that a notice reaches the listeners of its family and no others, even when one listener
 * throws.
 */
import { expect, it, vi } from 'vitest'
import { notifyFontFamiliesLoaded, subscribeFontFamiliesLoaded } from './load-notices'

it('tells everybody who waits for a family, also after one of them has failed', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const [waiting, elsewhere] = [vi.fn(), vi.fn()]
  // The failing listener is added first and hears every family, so it throws before the others are
  // called.
  const ends = [
    subscribeFontFamiliesLoaded(() => {
      throw new Error('gone')
    }),
    subscribeFontFamiliesLoaded(waiting, ['Inter']),
    subscribeFontFamiliesLoaded(elsewhere, ['Lora']),
  ]
  notifyFontFamiliesLoaded(['Inter'])
  for (const end of ends) end()
  expect(waiting).toHaveBeenCalledOnce()
  expect(elsewhere).not.toHaveBeenCalled()
})

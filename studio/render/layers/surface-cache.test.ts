/*
 * Puts bare sizes through the cache to see which surfaces stay, then compares the keys of requests
 * that differ in one respect at a time.
 */
import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { retainedSources } from '@/gpu/compositing/retained-sources'
import { notifyFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { makeSolid } from '../frame/frame-fixture'
import type { LayerDrawRequest } from '../records'
import { ItemSurfaceCache, itemSurfaceKey } from './surface-cache'

/** 40 bytes a px of width. */
const surface = (width: number) => ({ width, height: 10 }) as OffscreenCanvas

it('keeps a picture that is asked for again, and one more a slot on trial', () => {
  // Two surfaces of 160 bytes fit in 400, three don't.
  const cache = new ItemSurfaceCache(400)
  const [first, second, third] = [surface(4), surface(4), surface(4)]
  cache.put('first', first, 'slot')
  cache.put('second', second, 'slot')
  // The second took the slot from the first, which nobody had asked for. This get keeps the second
  // and frees the slot, so the third can't replace it.
  expect([cache.get('first'), cache.get('second')]).toEqual([undefined, second])
  cache.put('third', third, 'slot')
  expect([cache.get('second'), retainedSources.has(second), retainedSources.has(third)]).toEqual([
    second,
    true,
    false,
  ])

  // Room is made from the one that was asked for longest ago.
  cache.put('large', surface(5), 'other')
  // The large one takes 200 bytes, which makes 520; without the third 360 are left. The second
  // stays because the get above moved it to the end.
  expect([cache.get('third'), cache.get('second')]).toEqual([undefined, second])
  // At 440 bytes it exceeds the whole limit, so nothing is evicted for it.
  cache.put('too large', surface(11), 'other')
  expect(cache.get('too large')).toBeUndefined()
  cache.clear()
  expect(retainedSources.has(second)).toBe(false)
})

it('takes layers for one picture that differ in place, rotation and opacity alone', () => {
  const rctx = { canvasSettings: { width: 320, height: 180 } } as LayerDrawRequest['rctx']
  const item = makeSolid('a', '#ffffff')
  const keyOf = (transform: object, shown: TimelineItem = item) =>
    itemSurfaceKey({
      item: shown,
      transform: { ...item.transform!, ...transform },
      rctx,
      options: {},
    } as LayerDrawRequest)
  expect(keyOf({ x: 50, rotation: 20, opacity: 0.5 })).toBe(keyOf({}))
  expect(keyOf({ width: 50 })).not.toBe(keyOf({}))
  // A copy with equal fields is another object and gets another number.
  expect(keyOf({}, { ...item })).not.toBe(keyOf({}))
  const title = { ...item, type: 'text' } as TimelineItem
  const inStandIn = [keyOf({}, item), keyOf({}, title)]
  notifyFontFamiliesLoaded(['inter'])
  expect([keyOf({}, item), keyOf({}, title)].map((key, at) => key === inStandIn[at])).toEqual([true, false])
  expect(keyOf({}, makeSolid('b', '', { trackMatte: { itemId: 'a', mode: 'alpha' } }))).toBeNull()
})

/*
 * Fills small caches with strings or objects and collects in a list what `onEvict` reports. The
 * size of a string is its length, so the totals can be added up by hand.
 */
import { expect, test } from 'vitest'
import { LruCache } from './lru-cache'

test('the value used longest ago leaves first, and each value leaves once', () => {
  const left: string[] = []
  const cache = new LruCache<string, string>({
    maxBytes: 6,
    sizeOf: (value) => value.length,
    onEvict: (value) => left.push(value),
  })
  cache.set('a', 'aa')
  cache.set('b', 'bb')
  cache.set('c', 'cc')
  // Reading a moves it behind c, so b is the oldest when d brings the total to 8.
  cache.get('a')
  cache.set('d', 'dd')
  expect(left).toEqual(['bb'])
  // The total falls from 6 to 4 without aa, then rises to 7 with AAA. So aa is told first, and cc
  // goes after it to leave 5.
  cache.set('a', 'AAA')
  expect(left).toEqual(['bb', 'aa', 'cc'])
  expect(cache.bytes).toBe(5)
  cache.clear()
  expect(left.toSorted()).toEqual(['AAA', 'aa', 'bb', 'cc', 'dd'])
  expect(cache.bytes).toBe(0)
})

test('what was just stored stays usable, even when it is too large alone', () => {
  const cache = new LruCache<string, string>({ maxBytes: 3, sizeOf: (value) => value.length })
  cache.set('a', 'aa')
  cache.set('b', 'bbbbbb')
  expect(cache.get('b')).toBe('bbbbbb')
  expect(cache.has('a')).toBe(false)
})

test('storing the same value again does not give it away', () => {
  const left: object[] = []
  const cache = new LruCache<string, object>({ maxEntries: 2, onEvict: (value) => left.push(value) })
  const texture = {}
  cache.set('a', texture)
  cache.set('a', texture)
  expect(left).toEqual([])
})

/*
 * Checks which size `readSvgSize` takes: rounded pixels, the view box where a side is missing or
 * in percent, and null when neither serves.
 */
import { expect, it } from 'vitest'
import { readSvgSize } from './media-probe'

it.each<[string, [number, number] | null]>([
  ['<svg width="100.4" height=\'50px\' viewBox="0 0 1 1">', [100, 50]],
  ['<?xml?><!-- x --><svg viewBox="0,0 30.6 20"><svg width="1" height="1"/>', [31, 20]],
  ['<svg width="100%" height="50" viewBox="0 0 30 20">', [30, 20]],
  ['<svg stroke-width="3" height="5">', null],
])('reads the size of %s', (text, size) => {
  expect(readSvgSize(text)).toEqual(size && { width: size[0], height: size[1] })
})

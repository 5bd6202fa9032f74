/*
 * Checks text on paths, growing boxes and vertical writing with a measurer that only does sums, so
 * expected places can be worked out by hand. At a font size of 20 a letter is 10 px wide, and the
 * helper for paths lays out eight of them in a box of 200 by 200 unless a case says otherwise. Box
 * cases ask for the needed extent first and then grow the box to it.
 */
import { expect, it } from 'vitest'
import type { TextItem, TextPath } from '@/document/records'
import { notifyFontFamiliesLoaded } from '../fonts/load-notices'
import type { TextMeasurer } from '../records'
import { textItem } from '../test-fonts/text-fixture'
import { sampleTextPath } from './path-geometry'
import { growBox, neededBoxExtent } from './text-box'
import { layoutText } from './text-layout'
import { placePathOnCanvas, setTextPath } from './text-path'
import {
  isUprightInVertical,
  setWritingMode,
  splitClustersForColumns,
  verticalOrientationOf,
} from './vertical'

/** Every letter is half as wide as its font is large. */
const measurer: TextMeasurer = {
  // Spreading counts code points, so a letter outside the basic plane counts once; the spacing is
  // added after every letter, the last included.
  measure: (text, cssFont, letterSpacing) => [...text].length * (sizeOf(cssFont) / 2 + letterSpacing),
  fontMetrics: (cssFont) => ({ ascent: sizeOf(cssFont) * 0.8, descent: sizeOf(cssFont) * 0.2 }),
}
/**
 * Takes the digits right before px, so font sizes have to be whole numbers.
 */
const sizeOf = (cssFont: string) => Number(/(\d+)px/.exec(cssFont)![1])

const onPath = (textPath: TextPath, fields: Partial<TextItem> = {}) =>
  layoutText(textItem({ text: 'abcdefgh', fontSize: 20, textPath, ...fields }), 200, 200, measurer)

it('centres a text on the top of its circle', () => {
  const { lines, path } = onPath({ shape: 'circle' }, { text: 'abc', textAlign: 'center' })
  // The circle starts at its bottom, so half its length is the top: the second of three centred
  // letters stands there, at the middle of the box and unturned.
  const [, middle] = lines[0]!.onPath!.clusters
  expect(middle!.point.x).toBeCloseTo(100, 0)
  expect(middle!.point.y).toBeLessThan(40)
  expect(middle!.angle).toBeCloseTo(0, 1)
  expect(path).toMatchObject({ closed: true, hidden: 0 })
})

it('keeps a circle on the canvas, however wide its box and wherever it stands', () => {
  const circle = textItem({ text: 'abc', fontSize: 20, textPath: { shape: 'circle' } })
  const transform = { x: 0, y: 300, width: 1536, height: 300, rotation: 0, opacity: 1 }
  const item = { ...circle, transform }
  const placed = placePathOnCanvas(item, { width: 1920, height: 1080 }, measurer)!
  const extent = neededBoxExtent(item, placed.width, placed.height, measurer)!
  // Placing alone doesn't settle the height; the box has to grow by the extent that its letters
  // need.
  const { y, height } = growBox(item, placed, extent)
  expect(height).toBeCloseTo(1080 * 0.9, 0)
  // The transform's y is the box's centre counted from the middle of the canvas, so half of 1080
  // is the limit for either edge.
  expect(Math.abs(y) + height / 2).toBeLessThanOrEqual(540)
})

it('sets a reversed circle inside its bottom from left to right', () => {
  const { lines } = onPath({ shape: 'circle', reversed: true }, { text: 'abc', textAlign: 'center' })
  // Reversed, the way begins at the top and passes the bottom towards the right, so the letters
  // there still read from left to right.
  const clusters = lines[0]!.onPath!.clusters
  expect(clusters[1]!.point.y).toBeGreaterThan(100)
  expect(clusters[2]!.point.x).toBeGreaterThan(clusters[0]!.point.x)
})

it('hides letters that find no room on a closed path and counts those past the ends of an open one', () => {
  // A hundred clusters of 10 px are 1000 px, more than the 628 px round a circle as wide as the
  // box.
  const long = onPath({ shape: 'circle' }, { text: 'word '.repeat(20) })
  expect(long.path!.hidden).toBeGreaterThan(0)
  const [line] = long.lines
  // The clusters that were placed are those before the first hidden one, each 10 px wide.
  expect(line!.onPath!.visibleTo).toBeCloseTo(line!.onPath!.clusters.length * 10, 5)

  const shifted = onPath({ shape: 'arc', bend: 0 }, { textPathOffset: -10 })
  expect(shifted.path!.pastEnds).toBe(2)
  expect(shifted.lines[0]!.onPath!.clusters[0]!.point.x).toBeLessThan(0)
})

it('grows a box anew once it gets narrower, and once a font has arrived', () => {
  const item = textItem({ text: 'ab cd', fontSize: 20, textPadding: 0 })
  let widthOfLetters = 1
  const late: TextMeasurer = {
    ...measurer,
    // Reads the variable at each call, so widths change while the measurer stays the same object,
    // as when a font arrives late.
    measure: (...asked) => widthOfLetters * measurer.measure(...asked),
  }
  const extentAt = (width: number) => neededBoxExtent(item, width, 20, late)!
  const oneLine = extentAt(100)
  // The text is 50 px wide: one line at 100, two at 30. Only the latest answer is stored, so going
  // back to 100 measures again.
  expect([extentAt(30) / oneLine, extentAt(100)]).toEqual([2, oneLine])
  widthOfLetters = 3
  // The last question was also for 100, with the same item, height and measurer; without this
  // notice the stored extent of one line would come back. At triple width the text takes 150 px
  // and breaks.
  notifyFontFamiliesLoaded(['Late'])
  expect(extentAt(100) / oneLine).toBe(2)
})

it('spreads a justified text over its path, and grows only the box of a preset', () => {
  const straight = onPath({ shape: 'arc', bend: 0 }, { textAlign: 'justify' })
  const places = straight.lines[0]!.onPath!.clusters.map(({ point }) => point.x)
  // The 120 px left over go into 7 gaps, so the middles of the outer letters end up 5 px from the
  // ends of the path.
  expect(places[0]).toBeCloseTo(5, 3)
  expect(places.at(-1)).toBeCloseTo(195, 3)

  const extentOf = (textPath: TextPath) =>
    neededBoxExtent(textItem({ text: 'abc', textPath }), 200, 20, measurer)
  expect(extentOf({ shape: 'circle' })).toBeGreaterThan(180)
  const vertices = [
    [0, 0],
    [1, 1],
  ].map(([x = 0, y = 0]) => ({
    position: [x, y] as [number, number],
    inHandle: [0, 0] as [number, number],
    outHandle: [0, 0] as [number, number],
  }))
  // Vertices are shares of the box, so a custom path follows the box and asks for no height of its
  // own.
  expect(extentOf({ shape: 'custom', vertices })).toBeNull()
  expect(onPath({ shape: 'custom', vertices }).path!.length).toBeCloseTo(Math.hypot(200, 200), 0)
})

it('falls back to straight lines on a path without length', () => {
  const point = { x: 5, y: 5 }
  // At 0.0005 px the curve is long enough to be sampled, but the whole path stays under the least
  // length of 0.001.
  const curve = { from: point, control1: point, control2: point, to: { x: 5.0005, y: 5 } }
  expect(sampleTextPath({ geometry: [curve], closed: false })).toBeNull()
  const { path, lines } = onPath({ shape: 'custom', vertices: [] })
  expect(path).toBeUndefined()
  expect(lines).toHaveLength(1)
  // The key has to be present with undefined, so that spreading the result over an item clears its
  // path.
  expect(setTextPath(textItem({ textPath: { shape: 'arc' } }), null)).toHaveProperty('textPath', undefined)
})

it.each([
  ['middle', { y: 0, height: 100, anchorY: 50 }],
  ['top', { y: 25, height: 100, anchorY: 25 }],
  ['bottom', { y: -25, height: 100, anchorY: 75 }],
] as const)('grows a box aligned to the %s without moving its text or its pivot', (verticalAlign, grown) => {
  const transform = { x: 0, y: 0, width: 200, height: 50, rotation: 30, opacity: 1 }
  // The box grows by 50, and the share above the text is 25, 0 or 50. That share moves the anchor
  // down within the box while y makes up for it: in all three cases y - height / 2 + anchorY stays
  // 0.
  expect(growBox(textItem({ verticalAlign }), transform, 100)).toMatchObject(grown)
})

it('tells which letters stand upright in columns', () => {
  expect(
    ['A', '漢', '。', '（', 'ー'].map((letter) => verticalOrientationOf(letter.codePointAt(0)!)),
  ).toEqual(['R', 'U', 'Tu', 'Tr', 'Tr'])
  // The same bracket is turned or upright depending on the last argument alone.
  expect(isUprightInVertical('（', 'mixed', false)).toBe(false)
  expect(isUprightInVertical('（', 'mixed', true)).toBe(true)
  // A digit with its keycap sign is judged as one cluster, not by the digit that it begins with.
  expect(isUprightInVertical('1\uFE0F\u20E3', 'mixed', false)).toBe(true)
  expect(isUprightInVertical('漢', 'sideways', true)).toBe(false)
})

it('lets short runs of digits share a cell and leaves long ones alone', () => {
  const textsOf = (text: string) => splitClustersForColumns(text, 2).map((cluster) => cluster.text)
  // Four digits exceed the limit of 2, so they get a cell each and aren't split into pairs.
  expect(textsOf('12月2026')).toEqual(['12', '月', '2', '0', '2', '6'])
})

it('turns a box that was shaped for the other way of writing', () => {
  const transform = { x: 0, y: 0, width: 400, height: 100, anchorX: 100, rotation: 0, opacity: 1 }
  // The anchor keeps its share of the width: 100 of 400 becomes 25 of 100.
  expect(setWritingMode(textItem({ transform }), 'vertical-rl')).toMatchObject({
    writingMode: 'vertical-rl',
    transform: { width: 100, height: 400, anchorX: 25 },
  })
  const tall = { ...transform, width: 100, height: 400 }
  // A box that is already tall keeps its transform, so the result has no such key at all.
  expect(setWritingMode(textItem({ transform: tall }), 'vertical-rl')).toEqual({ writingMode: 'vertical-rl' })
  expect(
    setWritingMode(textItem({ transform: tall, writingMode: 'vertical-lr' }), 'horizontal-tb'),
  ).toMatchObject({
    writingMode: undefined,
    transform: { width: 400, height: 100 },
  })
})

/*
 * Checks the drawing of the ruler and the playhead in a real page, where canvas pixels and scroll
 * positions can be read back. The painting functions are called directly with round numbers, so
 * that expected places can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { fillTimeline } from '@/document/core/timeline-fixture'
import { rulerTickInterval } from '@/editing/interaction/ruler-intervals'
import { positionPlayhead } from './playhead'
import { paintRulerTile, placeRulerLabels, type RulerLabels } from './ruler-painting'

test('labels are kept while the view scrolls and move with the scale', () => {
  fillTimeline({ items: [] })
  const ruler = document.createElement('div')
  const labels: RulerLabels = { byIndex: new Map() }
  const texts = () => Array.from(ruler.children, (label) => label.textContent)
  placeRulerLabels(ruler, labels, 0, 0, 100, '30')
  expect(texts().slice(0, 3)).toEqual(['00:00', '00:01', '00:02'])
  // A width of 0 counts as 1000 px, and 200 more are added: 1200 px at 100 px a second are the
  // labels 0 to 12.
  expect(texts()).toHaveLength(13)

  const third = labels.byIndex.get(3)!
  // The range now starts 200 px before the view, at 200 px, so label 2 is the first. Label 1 goes
  // and label 3 stays the same element.
  placeRulerLabels(ruler, labels, 400, 500, 100, '30')
  expect([labels.byIndex.get(3), labels.byIndex.has(1), third.style.left]).toEqual([third, false, '306px'])
  // The interval is now half a second, so index 3 means 1.5 seconds: 270 px and the offset of 6.
  placeRulerLabels(ruler, labels, 400, 500, 180, '30')
  expect([third.style.left, third.textContent]).toEqual(['276px', '00:01:15'])
})

test('the last tile is as narrow as what is left of the timeline', () => {
  const tile = document.createElement('canvas')
  paintRulerTile(tile, 2, 1000, 24, rulerTickInterval(100), (seconds) => seconds * 100, 2350)
  expect(tile.style.width).toBe('350px')
  const pixels = tile.getContext('2d')!.getImageData(0, 0, tile.width, tile.height).data
  // The fourth byte of each pixel is its opacity.
  const opacityAt = (x: number, y: number) => pixels[(y * tile.width + x) * 4 + 3]!
  const ratio = Math.min(2, devicePixelRatio)
  // The major tick of second 21 stands at 2100, which is 100 in this tile. At 110 there is no tick
  // at all.
  expect(opacityAt(100 * ratio, 20 * ratio)).toBeGreaterThan(opacityAt(125 * ratio, 22 * ratio))
  expect(opacityAt(110 * ratio, 22 * ratio)).toBe(0)
})

test.each([
  ['before the view', 10, 500, '6px'],
  ['in the view', 600, 600, ''],
  ['behind the view', 5000, 899, '-6px'],
  ['behind the end', 950, 899, '-6px'],
])('the playhead %s keeps its whole head in view', (_case, frame, x, lean) => {
  const scrollContainer = document.body.appendChild(document.createElement('div'))
  const line = document.createElement('div')
  // The hidden scroll bar and the fixed width give a view of exactly 400 px, which reaches from
  // 500 to 899.
  Object.assign(scrollContainer.style, { width: '400px', overflow: 'auto', scrollbarWidth: 'none' })
  scrollContainer.innerHTML = '<div style="width: 3000px; height: 10px"></div>'
  scrollContainer.scrollLeft = 500
  positionPlayhead({
    scrollContainer,
    frame,
    maxFrame: 2000,
    // One pixel per frame: frame 10 waits at the left edge, 600 stays where it is, and both 950
    // and 5000 stop at 899. At an edge the head leans by its full 6 px.
    frameToPixels: (at) => at,
    playheadElements: [line],
  })
  expect(line.style.transform).toBe(`translateX(${x}px)`)
  expect(line.style.getPropertyValue('--playhead-lean')).toBe(lean)
  scrollContainer.remove()
})
